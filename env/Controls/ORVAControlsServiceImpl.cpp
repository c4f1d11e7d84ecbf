/*
 * Installs a service for the core whose menu bar request does nothing.
 */
#include "ORVAControlsServiceImpl.h"

#include "ORVACoreServices.h"

void ORVAControlsServiceImpl::init()
{
    ORVACoreServices::installControlsService(new ORVAControlsServiceImpl);
}

void ORVAControlsServiceImpl::reparentMenuBar(QWidget*) {}
