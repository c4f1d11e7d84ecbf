/*
 * Answers a frame's size hints from values set by others, or else from QFrame.
 */
#include "ORVAAccessibleSizeHint.h"

ORVAAccessibleSizeHint::~ORVAAccessibleSizeHint() = default;

ORVAAccessibleSizeHintFrame::ORVAAccessibleSizeHintFrame(QWidget* parent) : QFrame(parent) {}

QSize ORVAAccessibleSizeHintFrame::sizeHint() const
{
    return _hint.isValid() ? _hint : QFrame::sizeHint();
}

QSize ORVAAccessibleSizeHintFrame::minimumSizeHint() const
{
    const QSize minimum = _minimumHint.isValid() ? _minimumHint : QFrame::minimumSizeHint();
    // Taken side by side: 200 x 50 against a hint of 120 x 80 gives 120 x 50.
    return _compare ? minimum.boundedTo(sizeHint()) : minimum;
}

#include "moc_ORVAAccessibleSizeHint.cpp"
