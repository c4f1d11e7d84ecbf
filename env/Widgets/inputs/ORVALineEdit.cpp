#include "ORVALineEdit.h"

#include "ORVAFlagGuard.h"

#include <QApplication>
#include <QCompleter>
#include <QKeyEvent>
#include <QPainter>
#include <QPointer>
#include <QRegularExpression>
#include <QScrollArea>
#include <QStyle>
#include <QStyleOptionFrame>

namespace {

/// Where Tab leads from the editor.
QWidget* neighbour(QWidget* editor, bool next)
{
    const auto takesTab = [editor](const QWidget* widget) {
        return widget->focusPolicy() & Qt::TabFocus && !widget->focusProxy() && widget->isEnabled() &&
               widget->isVisibleTo(editor->window());
    };
    QWidget* found = editor;
    do {
        found = next ? found->nextInFocusChain() : found->previousInFocusChain();
    } while (found != editor && !takesTab(found));
    return found;
}

} // namespace

ORVALineEdit::ORVALineEdit(QWidget* parent, int minimumLength, const QString& name)
    : QLineEdit(parent), _minimumLength(qMax(1, minimumLength))
{
    setObjectName(name);
    setMaxLength(1000000); // Qt cuts lists after 32,767 characters, and who changes one would lose the rest
    connect(this, &QLineEdit::returnPressed, this, &ORVALineEdit::adjustView);
    connect(this, &QLineEdit::textEdited, this, [this](const QString& text) {
        // Qt compares the numbers of steps that can be undone. Other text may have as many.
        if (isUndoAvailable() && !isModified() && text != _countingText) {
            setModified(true);
        }
    });
}

void ORVALineEdit::adjustView()
{
    if (_showLeftSide && hasFocus()) {
        setSelection(text().size(), -text().size()); // the next number takes its place
    } else if (_showLeftSide) {
        setCursorPosition(0);
    }
}

void ORVALineEdit::interrupt()
{
    // "-" may become a number. A dialog that opens upon the text interrupts again.
    if (_isHandingOver || !hasAcceptableInput()) {
        return;
    }
    _isInterrupted = true;
    const ORVAFlagGuard handingOver(this, _isHandingOver);
    emit lostFocus();
}

bool ORVALineEdit::says(const QString& value) const
{
    const auto capitals = _isInterrupted && !_isHandingOver ? Qt::CaseSensitive : Qt::CaseInsensitive;
    return text().simplified().compare(value.simplified(), capitals) == 0 || '"' + text() + '"' == value;
}

void ORVALineEdit::setText(const QString& text)
{
    if (text == this->text()) {
        return;
    }
    const bool keepsPlace = this->keepsPlace();
    const int start = hasSelectedText() ? selectionStart() : cursorPosition();
    const int end = start + selectedText().size();
    const bool isAtEnd = end == this->text().size();
    QLineEdit::setText(text);
    if (!keepsPlace) {
        adjustView();
        return;
    }
    // With the cursor at its start, a selection leaves the beginning of a long text in sight.
    setCursorPosition(isAtEnd ? text.size() : end);
    if (start < end) {
        cursorBackward(true, cursorPosition() - start);
    }
}

void ORVALineEdit::showNumber(const QString& number, Typed typed)
{
    // Never narrower again: the panel would move with every value.
    if (number.size() > qMax(_minimumLength, _longestNumber.size())) {
        _longestNumber = number;
        updateGeometry();
    }
    _number = number;
    _fittedNumber = fitted(number);
    _isHalfNumber = typed == Typed::Half;
    if (typed == Typed::Other) {
        setText(_fittedNumber);
    }
    setModified(false);
}

QString ORVALineEdit::fitted(const QString& number) const
{
    // All digits of a whole number may matter, and the user can scroll to them. Before the first layout the width means
    // nothing.
    const bool isWhole = !number.contains(QLatin1Char('.')) && !number.contains(QLatin1Char('e'));
    if (isWhole || number.size() <= _minimumLength || !(isVisible() || testAttribute(Qt::WA_Resized))) {
        return number;
    }
    constexpr int marginOfText = 2; // QLineEdit's own, on both sides
    QStyleOptionFrame option;
    initStyleOption(&option);
    const QRect contents = style()->subElementRect(QStyle::SE_LineEditContents, &option, this);
    const int room = contents.width() - 2 * marginOfText - 1;
    const auto fits = [&](const QString& text) { return fontMetrics().horizontalAdvance(text) <= room; };
    bool isNumber = false;
    const double value = number.toDouble(&isNumber);
    if (!isNumber || fits(number)) {
        return number;
    }
    static const QRegularExpression needless(QStringLiteral("(?<=e)\\+?(-?)0+"));
    for (int digits = 10; digits > 0; --digits) {
        const QString plain = QString::number(value, 'g', digits);
        const QString scientific = QString::number(value, 'e', digits - 1).replace(needless, QStringLiteral("\\1"));
        for (const QString& shorter : {plain, scientific}) {
            if (fits(shorter)) {
                return shorter;
            }
        }
    }
    return number;
}

void ORVALineEdit::showAllDigits()
{
    if (_number.isNull() || !showsNumber() || text() == _number) {
        return;
    }
    const bool isAllSelected = selectedText() == text();
    const int position = cursorPosition();
    _fittedNumber = _number;
    QLineEdit::setText(_number);
    setCursorPosition(position);
    if (isAllSelected) {
        selectAll();
    }
}

bool ORVALineEdit::focusNextPrevChild(bool next)
{
    const QPointer<ORVALineEdit> alive(this);
    const QPointer<QWidget> expected = neighbour(this, next);
    if (expected == this && isWaiting()) {
        clearFocus(); // the text counts after Tab, also where this is the only editor
    } else if (!QLineEdit::focusNextPrevChild(next)) {
        return false;
    }
    // The text may have shown, hidden or enabled the next editor. Where a script has chosen one, that stays.
    const QWidget* const reached = alive ? window()->focusWidget() : nullptr;
    if (alive && (!reached || (reached == expected && neighbour(this, next) != expected))) {
        QWidget* const other = neighbour(this, next);
        other->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        for (QWidget* around = other->parentWidget(); around; around = around->parentWidget()) {
            if (auto* const area = qobject_cast<QScrollArea*>(around)) {
                area->ensureWidgetVisible(other);
            }
        }
    }
    auto* const edit = alive ? qobject_cast<QLineEdit*>(window()->focusWidget()) : nullptr;
    if (edit && !edit->hasFocus()) {
        edit->selectAll(); // as Qt does, unless the text has opened a dialog
    }
    return true;
}

void ORVALineEdit::focusInEvent(QFocusEvent* event)
{
    // Not when only the window comes to the front.
    const Qt::FocusReason reason = event->reason();
    if (reason == Qt::MouseFocusReason || reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason) {
        showAllDigits();
    }
    const bool isByKey =
        reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason || reason == Qt::ShortcutFocusReason;
    if (_isInterrupted && isByKey) {
        deselect(); // He went elsewhere from the menu bar. Qt selects all only where nothing is selected.
    }
    QLineEdit::focusInEvent(event);
    if (reason == Qt::ActiveWindowFocusReason && !_isInterrupted && !isModified() && !hasSelectedText()) {
        adjustView(); // the first editor of a window that opens
    }
}

void ORVALineEdit::mousePressEvent(QMouseEvent* event)
{
    _doubleClick.reset();
    showAllDigits();
    QLineEdit::mousePressEvent(event);
    if (selectedText() == text()) {
        _doubleClick = event->pos(); // the third click, which took all
    }
}

/// Takes a whole number. For Qt its sign and its point end a word, and what is typed over a part makes another number.
void ORVALineEdit::mouseDoubleClickEvent(QMouseEvent* event)
{
    QLineEdit::mouseDoubleClickEvent(event);
    if (event->button() != Qt::LeftButton) {
        return;
    }
    _doubleClick = event->pos();
    // The point at the end of a sentence stays, and in a number's own editor a comma is its point.
    static const QRegularExpression wordsOfText(QStringLiteral("[^ ,\\[\\]]*[^ ,.\\[\\]]"));
    static const QRegularExpression wordsOfNumber(QStringLiteral("[^ ]+"));
    const QRegularExpression& words = _number.isNull() ? wordsOfText : wordsOfNumber;
    for (auto found = words.globalMatch(displayText()); found.hasNext();) {
        const QRegularExpressionMatch word = found.next();
        bool isNumber = false;
        word.capturedRef().toDouble(&isNumber);
        if (isNumber && word.capturedStart() < cursorPosition() && cursorPosition() <= word.capturedEnd()) {
            setSelection(word.capturedStart(), word.capturedLength());
            return;
        }
    }
    if (!_number.isNull()) {
        selectAll(); // with its unit
    }
}

void ORVALineEdit::mouseMoveEvent(QMouseEvent* event)
{
    // The hand moves a little during a double click. Qt would end the selection there.
    if (!_doubleClick || (event->pos() - *_doubleClick).manhattanLength() >= QApplication::startDragDistance()) {
        _doubleClick.reset();
        QLineEdit::mouseMoveEvent(event);
    }
}

void ORVALineEdit::resizeEvent(QResizeEvent* event)
{
    QLineEdit::resizeEvent(event);
    if (!_number.isNull() && showsNumber()) {
        showNumber(_number);
    }
}

void ORVALineEdit::setModified(bool on)
{
    if (!on) {
        _countingText = text();
    }
    if (on != isModified()) {
        QLineEdit::setModified(on);
        update();
    }
}

void ORVALineEdit::keyPressEvent(QKeyEvent* event)
{
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && !isReadOnly() && !hasAcceptableInput()) {
        event->accept();
        emit returnRefused();
        return;
    }
    const QString completion = isReturn && completer() ? completer()->currentCompletion() : QString();
    if (!completion.isEmpty() && completion != text()) {
        deselect(); // Qt would put the last completion in place of what is selected at the end
    }
    _isInterrupted = _isInterrupted && !isReturn;
    showAllDigits();
    QLineEdit::keyPressEvent(event);
}

void ORVALineEdit::paintEvent(QPaintEvent* event)
{
    QLineEdit::paintEvent(event);
    if ((isWaiting() || _isHalfNumber) && !isReadOnly()) {
        QPainter(this).fillRect(rect(), changeTint());
    }
}

void ORVALineEdit::focusOutEvent(QFocusEvent* event)
{
    // The edit's own context menu goes on with the text as it stands.
    const bool isInterrupted =
        event->reason() == Qt::ActiveWindowFocusReason || event->reason() == Qt::MenuBarFocusReason;
    const bool isLeft = event->reason() != Qt::PopupFocusReason && !isInterrupted;
    if (isLeft) {
        _isInterrupted = false;
        adjustView();
    }
    // For a menu bar Qt would drop the selection: what a box proposes as the rest, or the number to be replaced.
    QFocusEvent forWindow(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
    QLineEdit::focusOutEvent(isInterrupted && (completer() || _showLeftSide) ? &forWindow : event);
    if (isInterrupted) {
        interrupt();
    } else if (isLeft) {
        if (!_number.isNull() && !isModified()) {
            showNumber(_number);
        }
        emit lostFocus();
    }
}

void ORVALineEdit::dropEvent(QDropEvent* event)
{
    QLineEdit::dropEvent(event);
    // A text counts when the user leaves the line, and after a drag the other program's window may stay active.
    setFocus();
    if (!hasFocus()) {
        interrupt();
    }
}

QSize ORVALineEdit::sizeHint() const
{
    const QFontMetrics metrics = fontMetrics();
    // Rounded, a number would be another one.
    const int numberWidth = metrics.horizontalAdvance(_longestNumber + QLatin1Char('X'));
    const QSize contents(
        qMax(_minimumLength * metrics.horizontalAdvance(QLatin1Char('X')), numberWidth),
        metrics.ascent() + metrics.descent() + metrics.xHeight());
    QStyleOptionFrame option;
    initStyleOption(&option);
    return style()->sizeFromContents(QStyle::CT_LineEdit, &option, contents, this);
}

#include "moc_ORVALineEdit.cpp"
