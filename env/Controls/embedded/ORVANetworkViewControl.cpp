#include "ORVANetworkViewControl.h"

#include "ORVAGLNetworkView.h"
#include "ORVAMessage.h"
#include "ORVANetwork.h"
#include "ORVANetworkView.h"

#include <QEvent>

void ORVANetworkViewControl::setup(QWidget* parent)
{
    ORVAModule* shown = _module;
    if (ORVATree* name = findLocal(QStringLiteral("module"))) {
        if (ORVAModule* named = _module->module(name->getValue())) {
            shown = named;
        } else {
            orvaSemanticError(name) << "Module not found";
        }
    }
    if (!shown->network()) {
        orvaSemanticError(_tree) << "Module has no sub network";
    }
    _view = new ORVANetworkView(parent);
    _widget = _view;

    const auto showNetwork = [this, shown] {
        _view->setNetwork(shown->network());
        viewAll();
    };
    showNetwork();
    connect(shown, &ORVAModule::moduleReloaded, this, showNetwork);
    _view->glView()->installEventFilter(this);
}

bool ORVANetworkViewControl::eventFilter(QObject* watched, QEvent* event)
{
    // Only now does the view have the size that the modules must fit into.
    if (event->type() == QEvent::Show) {
        watched->removeEventFilter(this);
        viewAll();
    }
    return false;
}

void ORVANetworkViewControl::viewAll()
{
    _view->glView()->showAll();
}

void ORVANetworkViewControl::viewSelection()
{
    _view->glView()->showSelection();
}

void ORVANetworkViewControl::deselectAll()
{
    if (ORVANetwork* network = _view->network()) {
        network->deselectAll();
    }
}

void ORVANetworkViewControl::selectAll()
{
    if (ORVANetwork* network = _view->network()) {
        network->selectAll();
    }
}

void ORVANetworkViewControl::selectModule(ORVAModule* m)
{
    ORVANetwork* const network = _view->network();
    if (network && network->modules().contains(m)) {
        network->selectSingleModule(m);
    } else {
        deselectAll();
    }
}

#include "moc_ORVANetworkViewControl.cpp"
