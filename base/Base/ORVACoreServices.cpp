#include "ORVACoreServices.h"

ORVAIDEService::~ORVAIDEService() = default;

void ORVAIDEServiceDefault::processEvents() {}
void ORVAIDEServiceDefault::refreshGUI() {}
void ORVAIDEServiceDefault::sendEventToQuickSearch(QEvent*) {}
void ORVAIDEServiceDefault::openNetworkWindow(ORVAMacroModule*) {}
void ORVAIDEServiceDefault::closeNetworkWindow(ORVAMacroModule*) {}
bool ORVAIDEServiceDefault::mayReload(ORVAModule*)
{
    return true;
}
void ORVAIDEServiceDefault::showNetworkWindow(ORVANetwork*) {}
void ORVAIDEServiceDefault::activateNetworkWindowOf(ORVAModule*) {}
ORVAModule* ORVAIDEServiceDefault::openModule(const QString&)
{
    return nullptr;
}
void ORVAIDEServiceDefault::openInTextEditor(const QString&, ORVAModule*) {}
bool ORVAIDEServiceDefault::showHelpPage(const QString&)
{
    return false;
}
QWidget* ORVAIDEServiceDefault::mainWindow()
{
    return nullptr;
}
void ORVAIDEServiceDefault::restartWithOpenNetworks() {}
bool ORVAIDEServiceDefault::isActionChecked(const QString&)
{
    return false;
}
void ORVAIDEServiceDefault::setActionChecked(const QString&, bool) {}
void ORVAIDEServiceDefault::showMainWindow() {}
QMenu* ORVAIDEServiceDefault::createMenu(ORVATree*, QWidget*, QObject*, QHash<QString, QAction*>*, ORVAModule*, int)
{
    return nullptr;
}
void ORVAIDEServiceDefault::fillMenu(QMenu*, ORVATree*, QWidget*, QObject*, QHash<QString, QAction*>*, ORVAModule*, int)
{
}
void ORVAIDEServiceDefault::showPopupMenu(ORVATree*, ORVAModule*) {}
void ORVAIDEServiceDefault::runModuleTestWizard(const QStringList&) {}
void ORVAIDEServiceDefault::showStatusMessage(const QString&) {}
void ORVAIDEServiceDefault::showFieldContextMenu(ORVAField*) {}

ORVAControlsService::~ORVAControlsService() = default;

void ORVAControlsServiceDefault::reparentMenuBar(QWidget*) {}

// Raw pointers on purpose: what is installed at the end of the process may use libraries that are gone by then.
ORVAIDEService* ORVACoreServices::_ide = nullptr;
ORVAControlsService* ORVACoreServices::_controls = nullptr;

void ORVACoreServices::installIDEService(ORVAIDEService* service)
{
    if (_ide != service) {
        delete _ide;
    }
    _ide = service;
}

void ORVACoreServices::installControlsService(ORVAControlsService* service)
{
    if (_controls != service) {
        delete _controls;
    }
    _controls = service;
}

ORVAIDEService* ORVACoreServices::IDE()
{
    if (!_ide) {
        _ide = new ORVAIDEServiceDefault;
    }
    return _ide;
}

ORVAControlsService* ORVACoreServices::Controls()
{
    if (!_controls) {
        _controls = new ORVAControlsServiceDefault;
    }
    return _controls;
}
