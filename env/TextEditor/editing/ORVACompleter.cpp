#include "ORVACompleter.h"

#include "ORVAPlainText.h"

#include <QAbstractItemView>
#include <QAbstractProxyModel>
#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>
#include <QTextEdit>
#include <QTimer>
#include <QWindow>

namespace {

constexpr int completeAgainDelay = 10; // ms

QChar characterBeforeSelection(const QTextCursor& cursor)
{
    return cursor.document()->characterAt(cursor.selectionStart() - 1);
}

void selectRun(QTextCursor& cursor, bool (*belongs)(QChar))
{
    QTextDocument* const document = cursor.document();
    int start = cursor.position();
    int end = start;
    while (belongs(document->characterAt(start - 1))) {
        --start;
    }
    while (belongs(document->characterAt(end))) {
        ++end;
    }
    cursor = orvaSelectRange(document, start, end);
}

void selectQuotesToo(QTextCursor& cursor)
{
    const auto isQuote = [](QChar character) {
        return character == QLatin1Char('"') || character == QLatin1Char('\'');
    };
    QTextDocument* const document = cursor.document();
    const int start = cursor.selectionStart() - (isQuote(characterBeforeSelection(cursor)) ? 1 : 0);
    const int end = cursor.selectionEnd() + (isQuote(document->characterAt(cursor.selectionEnd())) ? 1 : 0);
    cursor = orvaSelectRange(document, start, end);
}

/// Selects what the text is to replace, and gives the text its quotes.
void prepareInsertion(ORVACompleterItem::CompletionType type, QTextCursor& cursor, QString& text)
{
    const QLatin1Char quote('"');
    const QChar before = characterBeforeSelection(cursor);
    switch (type) {
    case ORVACompleterItem::ModuleNameCompletion:
        if (ORVACompleter::isWordCharWithDots(before)) {
            ORVACompleter::selectCompleteWordWithDots(cursor);
        }
        break;
    case ORVACompleterItem::SubModuleNameCompletion:
    case ORVACompleterItem::FieldNameCompletion:
    case ORVACompleterItem::ControlNameCompletion:
        ORVACompleter::selectCompleteWordWithDots(cursor);
        selectQuotesToo(cursor);
        text = text.endsWith(QLatin1Char('.')) ? quote + text : QString(quote + text + quote);
        break;
    case ORVACompleterItem::ODLGroupTagCompletion:
    case ORVACompleterItem::ODLValueCompletion:
        if (ORVACompleter::isODLWordChar(before)) {
            ORVACompleter::selectCompleteWordForODLTag(cursor);
        }
        if (type == ORVACompleterItem::ODLValueCompletion && text.contains(QLatin1Char(' '))) {
            selectQuotesToo(cursor);
            text = quote + text + quote;
        }
        break;
    default:
        selectRun(cursor, ORVACompleter::isWordCharNoDots);
    }
}

} // namespace

ORVACompleter::ORVACompleter(QTextEdit* edit) : QCompleter(edit), _edit(edit), _items(new QStandardItemModel(this))
{
    setModel(_items);
    setWidget(edit);
    setCompletionMode(PopupCompletion);
    setCaseSensitivity(Qt::CaseInsensitive);
    connect(this, qOverload<const QModelIndex&>(&QCompleter::activated), this, &ORVACompleter::insertCompletion);
}

bool ORVACompleter::isWordCharNoDots(QChar character)
{
    return character.isLetterOrNumber() || character == QLatin1Char('_') || character == QLatin1Char('$');
}

bool ORVACompleter::isWordCharWithDots(QChar character)
{
    return isWordCharNoDots(character) || character == QLatin1Char('.');
}

bool ORVACompleter::isODLWordChar(QChar character)
{
    return isWordCharWithDots(character) || QLatin1String("#():/").contains(character);
}

void ORVACompleter::selectCompleteWordWithDots(QTextCursor& cursor)
{
    selectRun(cursor, isWordCharWithDots);
}

void ORVACompleter::selectCompleteWordForODLTag(QTextCursor& cursor)
{
    selectRun(cursor, isODLWordChar);
}

void ORVACompleter::setItemList(const QList<ORVACompleterItem*>& items)
{
    _items->clear();
    // All at once: the completer filters anew after each change.
    _items->appendColumn(QList<QStandardItem*>(items.begin(), items.end()));
}

void ORVACompleter::setStringList(ORVACompleterItem::CompletionType type, const QStringList& completions)
{
    QList<ORVACompleterItem*> items;
    for (const QString& completion : completions) {
        items += new ORVACompleterItem(type, completion);
    }
    setItemList(items);
}

void ORVACompleter::offer(const QString& prefix)
{
    if (isEmpty()) {
        hidePopup();
        return;
    }
    setCompletionPrefix(prefix);
    completeAtCursor();
}

void ORVACompleter::completeAtCursor()
{
    QTextCursor cursor = _edit->textCursor();
    selectRun(cursor, isWordCharNoDots);
    cursor.setPosition(cursor.selectionStart());
    QRect place = _edit->cursorRect(cursor).translated(0, 8);
    place.setWidth(popup()->sizeHintForColumn(0) + popup()->verticalScrollBar()->sizeHint().width());
    _wasShown = true;
    complete(place);
}

void ORVACompleter::hidePopup()
{
    // Asking for the popup would make one.
    if (_wasShown) {
        popup()->hide();
    }
}

bool ORVACompleter::handleKeyEvent(QKeyEvent* event)
{
    if (!_wasShown || !popup()->isVisible()) {
        return false;
    }
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!popup()->currentIndex().isValid() && (isReturn || event->key() == Qt::Key_Tab)) {
        hidePopup();
        // The popup opens by itself, so a line may end while it is there.
        if (isReturn) {
            return false;
        }
        insertCompletion(completionModel()->index(0, 0));
        event->accept();
        return true;
    }
    if (isReturn || event->key() == Qt::Key_Escape || event->key() == Qt::Key_Tab || event->key() == Qt::Key_Backtab) {
        // The base class takes the keys that the edit ignores.
        event->ignore();
        return true;
    }
    return false;
}

bool ORVACompleter::eventFilter(QObject* watched, QEvent* event)
{
    QWidget* const grabber = QWidget::mouseGrabber();
    // A dialog that opens meanwhile needs the mouse, too.
    const bool endsGrab = event->type() == QEvent::MouseButtonRelease || event->type() == QEvent::WindowBlocked;
    // A menu or new suggestions that opened meanwhile may have got the release.
    const bool focusReturns =
        event->type() == QEvent::FocusIn && static_cast<QFocusEvent*>(event)->reason() != Qt::MouseFocusReason;
    if ((endsGrab && watched == grabber) || (focusReturns && _edit->isAncestorOf(grabber))) {
        grabber->removeEventFilter(this);
        grabber->releaseMouse();
    }
    const bool isTaken = QCompleter::eventFilter(watched, event);
    // The base class closes the popup and keeps the click, after which the user would type at the old place.
    if (isTaken && event->type() == QEvent::MouseButtonPress) {
        const auto* const press = static_cast<QMouseEvent*>(event);
        QWidget* const window = _edit->window();
        QWidget* const hit = QApplication::widgetAt(press->globalPos());
        if (hit && hit->window() == window) {
            // The popup has given the mouse free. Without the release, which may come outside the window, they would go
            // on selecting and scrolling.
            const bool followsMouse = qobject_cast<QTextEdit*>(hit->parent()) || qobject_cast<QScrollBar*>(hit);
            if (followsMouse && press->button() == Qt::LeftButton) {
                hit->installEventFilter(this);
                hit->grabMouse();
            }
            // At once, since the release may be waiting.
            QMouseEvent again(
                press->type(), window->mapFromGlobal(press->globalPos()), press->globalPos(), press->button(),
                press->buttons(), press->modifiers());
            QCoreApplication::sendEvent(window->windowHandle(), &again);
        }
    }
    return isTaken;
}

void ORVACompleter::insertCompletion(const QModelIndex& index)
{
    const QModelIndex source = static_cast<QAbstractProxyModel*>(completionModel())->mapToSource(index);
    const auto* const item = static_cast<const ORVACompleterItem*>(_items->itemFromIndex(source));
    if (!item || item->completionType() == ORVACompleterItem::SignatureCompletion) {
        return;
    }
    if (item->completesAgain()) {
        QTimer::singleShot(completeAgainDelay, this, &ORVACompleter::completeAgain);
    }
    QString text = item->insertedText();
    const int behindCursor = item->cursorPosition() < 0 ? 0 : text.size() - item->cursorPosition();
    QTextCursor cursor = _edit->textCursor();
    cursor.clearSelection();
    prepareInsertion(item->completionType(), cursor, text);
    cursor.insertText(text);
    cursor.setPosition(cursor.position() - behindCursor);
    _edit->setTextCursor(cursor);
}

#include "moc_ORVACompleter.cpp"
