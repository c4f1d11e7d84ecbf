/*
 * Makes a single-line edit that asks for room for a number of characters and can go back to the
 * start of its text when editing ends. Return, the loss of focus and a new text from setText all
 * lead to adjustView, which moves the cursor only while the left side is wanted.
 */
#include "ORVALineEdit.h"

#include <QFocusEvent>
#include <QStyle>
#include <QStyleOptionFrame>

ORVALineEdit::ORVALineEdit(QWidget* parent, int minimumLength, const QString& name)
    : QLineEdit(parent), _minimumLength(qMax(1, minimumLength))
{
    setObjectName(name);
    connect(this, &QLineEdit::returnPressed, this, &ORVALineEdit::adjustView);
}

void ORVALineEdit::adjustView()
{
    if (_showLeftSide) {
        setCursorPosition(0);
    }
}

void ORVALineEdit::setText(const QString& text)
{
    if (text != this->text()) {
        QLineEdit::setText(text);
        // QLineEdit::setText leaves the cursor at the end, so the view is put right afterwards.
        adjustView();
    }
}

void ORVALineEdit::focusOutEvent(QFocusEvent* event)
{
    // The edit's own context menu goes on with the text as it stands.
    const bool isLeft = event->reason() != Qt::PopupFocusReason;
    if (isLeft) {
        adjustView();
    }
    QLineEdit::focusOutEvent(event);
    if (isLeft) {
        emit lostFocus();
    }
}

QSize ORVALineEdit::sizeHint() const
{
    const QFontMetrics metrics = fontMetrics();
    // For 20 characters and an X 8 pixels wide this asks for 160 pixels, to which the style adds
    // its frame.
    const QSize contents(
        _minimumLength * metrics.horizontalAdvance(QLatin1Char('X')),
        metrics.ascent() + metrics.descent() + metrics.xHeight());
    QStyleOptionFrame option;
    initStyleOption(&option);
    return style()->sizeFromContents(QStyle::CT_LineEdit, &option, contents, this);
}

#include "moc_ORVALineEdit.cpp"
