#include "ORVALabel.h"

#include <QCoreApplication>
#include <QEvent>

ORVALabel::ORVALabel(const QString& text, QWidget* parent) : QLabel(text, parent), _fullText(text) {}

void ORVALabel::setTrimMode(ORVAWidgetControl::_trim mode)
{
    _trimMode = mode;
    setFullText(_fullText);
}

bool ORVALabel::isTrimmed() const
{
    return _trimMode != ORVAWidgetControl::TrimNone && pixmap(Qt::ReturnByValue).isNull();
}

void ORVALabel::setFullText(const QString& text)
{
    _fullText = text;
    // Before the first layout the width means nothing.
    const bool hasWidth = testAttribute(Qt::WA_Resized) || isVisible();
    if (!hasWidth || !isTrimmed()) {
        setText(text);
    }
    if (hasWidth) {
        adaptText();
        makeRoom();
    }
}

/// Qt passes the new height on from one layout to the next, and a long computation may come in between.
void ORVALabel::makeRoom()
{
    if (!isVisible() || !hasHeightForWidth() || height() >= heightForWidth(width())) {
        return;
    }
    for (QWidget* around = parentWidget(); around; around = around->isWindow() ? nullptr : around->parentWidget()) {
        QCoreApplication::sendPostedEvents(around, QEvent::LayoutRequest);
    }
}

void ORVALabel::adaptText()
{
    if (isTrimmed()) {
        setText(ORVAWidgetControl::trimString(_fullText, this, _trimMode));
    } else if (!wordWrap() && width() < minimumSizeHint().width()) {
        setWordWrap(true);
        updateGeometry();
    }
}

void ORVALabel::setVisible(bool visible)
{
    if (visible) {
        adaptText();
    }
    QLabel::setVisible(visible);
}

void ORVALabel::resizeEvent(QResizeEvent* event)
{
    QLabel::resizeEvent(event);
    adaptText();
}

QSize ORVALabel::sizeHint() const
{
    QSize size = QLabel::sizeHint();
    if (isTrimmed()) {
        // Not from the base class's width, which follows the minimum width: containers would raise that again and
        // again.
        const int around = width() - contentsRect().width();
        size.setWidth(textWidth(_fullText + QLatin1Char('X')) + around + 2 * margin() + qMax(0, indent()));
    }
    return size;
}

QSize ORVALabel::minimumSizeHint() const
{
    QSize size = QLabel::minimumSizeHint();
    if (isTrimmed()) {
        size.setWidth(qMin(size.width(), textWidth(QStringLiteral("X...X"))));
    }
    return size;
}

int ORVALabel::heightForWidth(int width) const
{
    // Layouts ask for the width of the cell, which a narrow label does not fill.
    return QLabel::heightForWidth(qMin(width, maximumWidth()));
}

#include "moc_ORVALabel.cpp"
