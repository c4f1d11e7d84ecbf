#include "ORVAIncrementalFindTool.h"

#include "ORVADarkColors.h"
#include "ORVAGlobalResources.h"
#include "ORVAPrefs.h"
#include "textSearch.h"

#include <QCheckBox>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTextBlock>
#include <QTextEdit>
#include <QToolButton>

namespace {

const QColor notFoundColor(255, 102, 102);

QToolButton* newFindButton(QWidget* parent, const char* image, const QString& text)
{
    auto* const button = new QToolButton(parent);
    button->setAutoRaise(true);
    button->setIcon(orvaIcon(ORVAGlobalResources::pixmap(QLatin1String(image))));
    button->setText(text);
    button->setToolButtonStyle(text.isEmpty() ? Qt::ToolButtonIconOnly : Qt::ToolButtonTextBesideIcon);
    return button;
}

} // namespace

ORVAIncrementalFindTool::ORVAIncrementalFindTool(QWidget* parent)
    : QFrame(parent), _lineEdit(new QLineEdit(this)), _caseSensitive(new QCheckBox(QStringLiteral("Case sensitive"))),
      _wholeWords(new QCheckBox(QStringLiteral("Whole words"))), _wrapped(new QLabel(this))
{
    setFrameStyle(QFrame::StyledPanel | QFrame::Raised);
    QToolButton* const close = newFindButton(this, "closetab.png", QString());
    QToolButton* const previous = newFindButton(this, "findPrev.png", QStringLiteral("Previous"));
    QToolButton* const next = newFindButton(this, "findNext.png", QStringLiteral("Next"));
    _lineEdit->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    _lineEdit->setMinimumWidth(150);
    _lineEdit->installEventFilter(this);
    _wrapped->setTextFormat(Qt::RichText);
    _wrapped->setScaledContents(true);
    _wrapped->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    _wrapped->setText(QStringLiteral("<img src='%1'/>&nbsp;Search wrapped")
                          .arg(orvaPrefs->getAbsImagePath(QStringLiteral("refresh.png")).toHtmlEscaped()));
    _wrapped->hide();

    auto* const row = new QHBoxLayout(this);
    row->setSpacing(4);
    row->setContentsMargins(0, 0, 0, 0);
    for (QWidget* widget :
         std::initializer_list<QWidget*>{close, _lineEdit, previous, next, _caseSensitive, _wholeWords, _wrapped}) {
        row->addWidget(widget);
    }
    row->addSpacerItem(new QSpacerItem(81, 21, QSizePolicy::Expanding, QSizePolicy::Minimum));

    connect(_lineEdit, &QLineEdit::returnPressed, this, &ORVAIncrementalFindTool::findNextNoFocusChange);
    connect(_lineEdit, &QLineEdit::textEdited, this, [this](const QString& text) { find(text); });
    connect(close, &QToolButton::clicked, this, &ORVAIncrementalFindTool::hideRequest);
    connect(previous, &QToolButton::clicked, this, &ORVAIncrementalFindTool::findPrev);
    connect(next, &QToolButton::clicked, this, &ORVAIncrementalFindTool::findNext);
}

void ORVAIncrementalFindTool::setTextEdit(QTextEdit* textEdit)
{
    _textEdit = textEdit;
}

void ORVAIncrementalFindTool::selectAll()
{
    _lineEdit->selectAll();
}

void ORVAIncrementalFindTool::focusTextEdit()
{
    if (_textEdit) {
        _textEdit->setFocus();
    }
}

void ORVAIncrementalFindTool::findPrev()
{
    find(_lineEdit->text(), false, true);
    focusTextEdit();
}

void ORVAIncrementalFindTool::findNext()
{
    findNextNoFocusChange();
    focusTextEdit();
}

void ORVAIncrementalFindTool::findNextNoFocusChange()
{
    find(_lineEdit->text(), true, false);
}

void ORVAIncrementalFindTool::find(const QString& searchString, bool forward, bool backward)
{
    if (!_textEdit) {
        return;
    }
    QTextCursor result = _textEdit->textCursor();
    result.setPosition(forward ? result.selectionEnd() : result.selectionStart());
    bool hasFailed = false;
    if (!searchString.isEmpty()) {
        QTextDocument::FindFlags flags;
        flags.setFlag(QTextDocument::FindBackward, backward);
        flags.setFlag(QTextDocument::FindCaseSensitively, _caseSensitive->isChecked());
        flags.setFlag(QTextDocument::FindWholeWords, _wholeWords->isChecked());
        const TextMatch match = findWrapping(searchString, result, flags);
        hasFailed = match.cursor.isNull();
        _wrapped->setVisible(match.isWrapped);
        if (!hasFailed) {
            result = match.cursor;
        }
    }
    if (!isVisible()) {
        emit showRequest();
    }
    scrollToPosition(_textEdit, result.position());
    _textEdit->setTextCursor(result);
    QPalette colors = _lineEdit->palette();
    colors.setColor(
        QPalette::Active, QPalette::Base,
        hasFailed ? orvaBackColor(notFoundColor) : QGuiApplication::palette().color(QPalette::Base));
    _lineEdit->setPalette(colors);
}

void ORVAIncrementalFindTool::scrollToPosition(QTextEdit* textEdit, int position)
{
    const int visibleLines = textEdit->height() / textEdit->fontMetrics().lineSpacing();
    QTextCursor cursor = textEdit->textCursor();
    position = qBound(0, position, textEdit->document()->characterCount() - 1);
    const int line = textEdit->document()->findBlock(position).blockNumber();
    const QTextBlock top = textEdit->document()->findBlockByNumber(qMax(0, line - qMax(0, visibleLines / 2 - 2)));

    // Coming from the end, the view stops with that block as its top line.
    cursor.movePosition(QTextCursor::End);
    textEdit->setTextCursor(cursor);
    for (const int place : {top.position(), position}) {
        cursor.setPosition(place);
        textEdit->setTextCursor(cursor);
    }
}

bool ORVAIncrementalFindTool::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != _lineEdit || event->type() != QEvent::KeyPress || !_textEdit) {
        return QFrame::eventFilter(watched, event);
    }
    const int key = static_cast<QKeyEvent*>(event)->key();
    const bool leaves = key == Qt::Key_Escape || key == Qt::Key_Tab || key == Qt::Key_Up || key == Qt::Key_Down ||
                        (key == Qt::Key_Right && _lineEdit->cursorPosition() == _lineEdit->text().length());
    if (leaves) {
        focusTextEdit();
    }
    return leaves;
}

#include "moc_ORVAIncrementalFindTool.cpp"
