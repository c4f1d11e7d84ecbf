#include "ORVANetworkChanges.h"

#include "ORVAField.h"
#include "ORVAFieldMonitor.h"
#include "ORVAMacroModule.h"
#include "ORVANetwork.h"
#include "ORVAUndoManager.h"

#include <algorithm>
#include <QEvent>
#include <QWidget>

ORVANetworkChanges::ORVANetworkChanges(ORVANetwork* network, QWidget* view) : _network(network)
{
    if (const ORVAUndoManager* undo = network->undoManager()) {
        connect(undo, &ORVAUndoManager::undoRedoChanged, this, &ORVANetworkChanges::changed);
        connect(undo, &ORVAUndoManager::flagHasChanged, this, &ORVANetworkChanges::changed);
    } else {
        for (auto signal :
             {&ORVANetwork::moduleAdded, &ORVANetwork::moduleRemoving, &ORVANetwork::moduleInstanceNameChanged}) {
            connect(network, signal, this, &ORVANetworkChanges::setChanged);
        }
        for (auto signal : {&ORVANetwork::fieldConnected, &ORVANetwork::fieldDisconnected}) {
            connect(network, signal, this, &ORVANetworkChanges::setChanged);
        }
    }
    ORVAFieldMonitor::self()->addFieldChangedFromGUIObserver(this, SLOT(fieldChanged(ORVAField*)));
    view->installEventFilter(this);
}

ORVANetworkChanges::~ORVANetworkChanges()
{
    if (ORVAFieldMonitor* monitor = ORVAFieldMonitor::self()) {
        monitor->removeFieldChangedFromGUIObserver(this);
    }
}

bool ORVANetworkChanges::hasChanged() const
{
    const ORVAUndoManager* const undo = _network ? _network->undoManager() : nullptr;
    return _hasUnrecordedChange || (undo && undo->hasChanged());
}

void ORVANetworkChanges::setChanged()
{
    _hasUnrecordedChange = true;
    emit changed();
}

void ORVANetworkChanges::clear()
{
    _hasUnrecordedChange = false;
    if (ORVAUndoManager* undo = _network->undoManager()) {
        undo->clearChanged();
    }
    emit changed();
}

void ORVANetworkChanges::fieldChanged(ORVAField* field)
{
    if (field->isValueUndoable()) {
        return;
    }
    // A field deep inside a macro may be stored with it.
    for (ORVAFieldOwner* module = field->owner(); module && module->owner(); module = module->owner()->owner()) {
        if (module->owner() == _network) {
            setChanged();
            return;
        }
    }
}

bool ORVANetworkChanges::eventFilter(QObject*, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::KeyPress:
        notePlaces();
        break;
    case QEvent::MouseButtonRelease:
    case QEvent::KeyRelease:
    case QEvent::FocusOut:
        if (haveModulesMoved()) {
            setChanged();
        }
        _places.clear();
        break;
    default:
        break;
    }
    return false;
}

void ORVANetworkChanges::notePlaces()
{
    if (!_network || !_places.isEmpty()) {
        return;
    }
    for (const ORVAModule* module : _network->modules()) {
        _places.insert(module, module->frame().center());
    }
}

bool ORVANetworkChanges::haveModulesMoved() const
{
    const ORVAModuleList selected = _network ? _network->selectedModules() : ORVAModuleList();
    return std::any_of(selected.begin(), selected.end(), [this](const ORVAModule* module) {
        return _places.value(module, module->frame().center()) != module->frame().center();
    });
}

#include "moc_ORVANetworkChanges.cpp"
