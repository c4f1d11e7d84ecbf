#include "ORVANetworkChanges.h"

#include "ORVAField.h"
#include "ORVAFieldMonitor.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAInventorModule.h"
#include "ORVAMacroModule.h"
#include "ORVANetwork.h"
#include "ORVAUndoManager.h"
#include "sceneBridge.h"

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
    // So that the first click need not read all of them.
    updateValues();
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
    if (_hasUnrecordedChange || !_network || !(holds(module) || module == _network->owner())) {
        return;
    }
    if (!_settling.isActive()) {
        updateValues();
    }
    _settling.start();
}

void ORVANetworkChanges::compareValues()
{
    _settling.stop();
    if (!_hasUnrecordedChange && _network && updateValues()) {
        setChanged();
    }
}

bool ORVANetworkChanges::updateValues()
{
    const auto before = std::exchange(_values, {});
    bool isDifferent = int(before.size()) != _network->modules().size();
    for (ORVAModule* module : _network->modules()) {
        const auto known = before.find(module);
        Values& now = _values[module] = valuesOf(module, known == before.end() ? Values() : known->second);
        isDifferent |= known == before.end() || now.texts != known->second.texts;
    }
    return isDifferent;
}

/// In large networks a click must not wait for the text of every field, so those of unchanged scene nodes are kept.
ORVANetworkChanges::Values ORVANetworkChanges::valuesOf(ORVAModule* module, const Values& before)
{
    Values values;
    if (qobject_cast<ORVAInventorModule*>(module) && module->internalModule()) {
        values.changeId = InvNodeGetChangeId(module->internalModule());
    }
    const ORVAFieldList& fields = module->parameterFields();
    const bool isNodeUnchanged =
        values.changeId != 0 && values.changeId == before.changeId && before.texts.size() == size_t(fields.size());
    for (ORVAField* field : fields) {
        if (isNodeUnchanged && field->inventorField()) {
            values.texts.push_back(before.texts[values.texts.size()]);
        } else {
            values.texts.push_back(field->needsToBeStored() ? field->stringValue() : QString());
        }
    }
    if (auto* macro = qobject_cast<ORVAMacroModule*>(module)) {
        for (const auto& inner : macro->persistentInnerFields(false)) {
            values.texts.push_back(inner.second->stringValue());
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
