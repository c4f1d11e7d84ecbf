#include "ORVASeparatorControl.h"

#include "ORVAEnumResolve.h"

ORVASeparatorControl::ORVASeparatorControl()
{
    _ignoreAutoLayout = true;
}

void ORVASeparatorControl::setup(QWidget* parent)
{
    static const QString* const directionTag = ORVATree::constString("direction");
    _frame = new QFrame(parent);
    _widget = _frame;
    _expandX = ORVAEnumResolve::orientation(constFindLocal(directionTag), Qt::Horizontal) == Qt::Horizontal;
    _expandY = !_expandX;
    _frame->setFrameShape(_expandX ? QFrame::HLine : QFrame::VLine);
    _frame->setFrameShadow(QFrame::Sunken);
    handleFrameTags();
}

#include "moc_ORVASeparatorControl.cpp"
