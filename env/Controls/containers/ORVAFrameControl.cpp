#include "ORVAFrameControl.h"

#include "ORVAEnumResolve.h"

#include <QFrame>

void ORVAFrameControl::handleFrameTags()
{
    static const QString* const shapeTag = ORVATree::constString("frameShape");
    static const QString* const shadowTag = ORVATree::constString("frameShadow");
    static const QString* const lineWidthTag = ORVATree::constString("frameLineWidth");
    static const QString* const midLineWidthTag = ORVATree::constString("frameMidLineWidth");

    if (ORVATree* shape = constFindLocal(shapeTag)) {
        _frame->setFrameShape(ORVAEnumResolve::shape(shape, QFrame::NoFrame));
    }
    if (ORVATree* shadow = constFindLocal(shadowTag)) {
        _frame->setFrameShadow(ORVAEnumResolve::shadow(shadow, QFrame::Plain));
    }
    if (ORVATree* width = constFindLocal(lineWidthTag)) {
        _frame->setLineWidth(width->scaledIntValue(_scaleFactor));
    }
    if (ORVATree* width = constFindLocal(midLineWidthTag)) {
        _frame->setMidLineWidth(width->scaledIntValue(_scaleFactor));
    }
    setupFrameMargin();
}

void ORVAFrameControl::setupFrameMargin()
{
    static const QString* const marginTag = ORVATree::constString("frameMargin");

    ORVATree* const margin = constFindLocal(marginTag);
    if (margin && _frame) {
        const int size = margin->scaledIntValue(_scaleFactor);
        _frame->ensurePolished();
        _frame->setContentsMargins(size, size, size, size);
    }
}

void ORVAFrameControl::postLayoutCall()
{
    // Each new style made the frame, not yet laid out, drop margins that it had no room for.
    setupFrameMargin();
    ORVASimpleWidgetControl::postLayoutCall();
}

#include "moc_ORVAFrameControl.cpp"
