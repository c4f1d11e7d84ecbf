#include "ORVANetworkChanges.h"

#include "ORVAField.h"
#include "ORVAFieldMonitor.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAMacroModule.h"
#include "ORVANetwork.h"
#include "ORVAUndoManager.h"

#include <algorithm>
#include <QEvent>
#include <QGuiApplication>
#include <QWidget>
#include <utility>

namespace {
constexpr int settlingTime = 300; // ms
}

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
    _settling.setSingleShot(true);
    _settling.setInterval(settlingTime);
    connect(&_settling, &QTimer::timeout, this, [this] {
        if (QGuiApplication::mouseButtons() != Qt::NoButton) {
            _settling.start();
        } else {
            compareValues();
        }
    });
    if (const ORVAGlobalEventFilter* events = ORVAGlobalEventFilter::self()) {
        connect(events, &ORVAGlobalEventFilter::panelUsed, this, &ORVANetworkChanges::panelUsed);
    }
}

ORVANetworkChanges::~ORVANetworkChanges()
{
    if (ORVAFieldMonitor* monitor = ORVAFieldMonitor::self()) {
        monitor->removeFieldChangedFromGUIObserver(this);
    }
}

bool ORVANetworkChanges::hasChanged()
{
    const ORVAUndoManager* const undo = _network ? _network->undoManager() : nullptr;
    if (undo && undo->hasChanged()) {
        return true;
    }
    if (!_hasUnrecordedChange && _settling.isActive()) {
        compareValues();
    }
    return _hasUnrecordedChange;
}

void ORVANetworkChanges::setChanged()
{
    _hasUnrecordedChange = true;
    emit changed();
}

void ORVANetworkChanges::clear()
{
    _hasUnrecordedChange = false;
    _settling.stop();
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
    if (holds(field->owner())) {
        setChanged();
    }
}

/// A field deep inside a macro may be stored with it.
bool ORVANetworkChanges::holds(ORVAFieldOwner* module) const
{
    for (; module && module->owner(); module = module->owner()->owner()) {
        if (module->owner() == _network) {
            return true;
        }
    }
    return false;
}

void ORVANetworkChanges::panelUsed(ORVAModule* module)
{
    if (!_network || !(holds(module) || module == _network->owner())) {
        return;
    }
    if (!_settling.isActive()) {
        _values = storedValues();
    }
    _settling.start();
}

void ORVANetworkChanges::compareValues()
{
    _settling.stop();
    if (_network && std::exchange(_values, {}) != storedValues()) {
        setChanged();
    }
}

QStringList ORVANetworkChanges::storedValues() const
{
    QStringList values;
    for (ORVAModule* module : _network->modules()) {
        for (ORVAField* field : module->parameterFields()) {
            if (field->needsToBeStored()) {
                values += field->stringValue();
            }
        }
        const ORVATreePtr inner = new ORVATree(QStringLiteral("module"));
        module->storeMacroModulePersistentFields(inner);
        for (const ORVATree* section : inner->children()) {
            for (const ORVATree* field : section->children()) {
                values += field->getValue();
            }
        }
    }
    return values;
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
