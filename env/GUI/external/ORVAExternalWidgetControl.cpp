/*
 * Joins a plug-in's adaptor to the control around it: the constructor sets the back pointer and
 * becomes the adaptor's parent, then setup and setupChildren delegate to it.
 */
#include "ORVAExternalWidgetControl.h"

#include "ORVAWidgetControlAdaptor.h"

ORVAExternalWidgetControl::ORVAExternalWidgetControl(ORVAWidgetControlAdaptor* adaptor) : _adaptor(adaptor)
{
    _expandX = true;
    _expandY = true;
    _adaptor->setWidgetControl(this);
    _adaptor->setParent(this);
}

void ORVAExternalWidgetControl::setup(QWidget* parent)
{
    _widget = _adaptor->createWidget(parent);
}

void ORVAExternalWidgetControl::setupChildren()
{
    _adaptor->createChildren();
}

#include "moc_ORVAExternalWidgetControl.cpp"
