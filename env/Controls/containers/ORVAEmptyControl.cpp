#include "ORVAEmptyControl.h"

ORVAEmptyControl::ORVAEmptyControl()
{
    _expandX = true;
    _expandY = true;
}

void ORVAEmptyControl::setup(QWidget* parent)
{
    _widget = new QWidget(parent);
}

#include "moc_ORVAEmptyControl.cpp"
