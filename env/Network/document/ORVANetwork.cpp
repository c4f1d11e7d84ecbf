#include "ORVANetwork.h"

#include "ORVABasics.h"
#include "ORVAField.h"
#include "ORVAFieldListener.h"
#include "ORVAFile.h"
#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVAModuleGroup.h"
#include "ORVAModuleVisual.h"
#include "ORVANetworkCommands.h"
#include "ORVAPrefs.h"
#include "ORVASecureTimer.h"
#include "ORVASoNodeField.h"
#include "ORVAUndoManager.h"

#include <QDir>
#include <QFileInfo>
#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QTimer>

#include <algorithm>
#include <memory>

int ORVANetwork::_creationDepth = 0;
QPointer<ORVAField> ORVANetwork::_lastClickedOutputField;

namespace {

constexpr int undoSteps = 32;
constexpr int redrawDelay = 200;

/// Scripts call slots by name and need the types in their signatures.
void registerScriptTypes()
{
    static bool registered = false;
    if (std::exchange(registered, true)) {
        return;
    }
    qRegisterMetaType<ORVAModule*>();
    qRegisterMetaType<ORVAMacroModule*>();
    qRegisterMetaType<ORVANetwork*>();
    qRegisterMetaType<ORVAModuleGroup*>();
    qRegisterMetaType<ORVAFieldListener*>();
    qRegisterMetaType<ORVASoNodeField*>();
    qRegisterMetaType<ORVAUndoManager*>();
    qRegisterMetaType<ORVATree*>();
    qRegisterMetaType<ORVATreePtr>("ORVATreePtr");
    QMetaType::registerConverter<ORVATreePtr, ORVATree*>([](const ORVATreePtr& tree) -> ORVATree* { return tree; });
    qRegisterMetaType<ORVAModuleList>("ORVAModuleList");
    qRegisterMetaType<ORVAMacroModule::ORVAMacroRole>();
}

} // namespace

ORVANetwork::CreationScope::CreationScope()
{
    if (_creationDepth++ == 0 && qobject_cast<QGuiApplication*>(QCoreApplication::instance())) {
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    }
}

ORVANetwork::CreationScope::~CreationScope()
{
    if (--_creationDepth == 0 && qobject_cast<QGuiApplication*>(QCoreApplication::instance())) {
        QGuiApplication::restoreOverrideCursor();
    }
}

ORVANetwork::ORVANetwork(QObject* parent) : QObject(parent)
{
    registerScriptTypes();
    connect(orvaPrefs, &ORVAPrefs::globalTreeReloaded, this, &ORVANetwork::followGlobalTree);
    if (orvaPrefs->hasUndo()) {
        _undoManager = new ORVAUndoManager(this, undoSteps);
    }
}

ORVANetwork::~ORVANetwork()
{
    _closing = true;
    removeAllModules();
    // Modules removed before wait for the event loop; their network can't.
    qDeleteAll(findChildren<ORVAModule*>(QString(), Qt::FindDirectChildrenOnly));
}

void ORVANetwork::removeAllModules()
{
    if (_undoManager) {
        _undoManager->setEnabled(false);
        _undoManager->clear();
    }
    // A finalize command may remove others.
    const QVector<QPointer<ORVAModule>> modules(_modules.begin(), _modules.end());
    for (ORVAModule* module : modules) {
        internalRemoveModule(module, false);
    }
}

bool ORVANetwork::isRecording() const
{
    return _undoManager && _undoManager->isEnabled();
}

void ORVANetwork::setFilename(const QString& s)
{
    _filename = s.isEmpty() ? s : QFileInfo(s).absoluteFilePath();
    _fileTime = s.isEmpty() ? std::nullopt : ORVAFile::modificationTime(_filename);
    emit filenameChanged();
}

QString ORVANetwork::localPath() const
{
    return _filename.isEmpty() ? QDir::currentPath() : QFileInfo(_filename).absolutePath();
}

// --- lookup ----------------------------------------------------------------------------------------------------------

ORVAModule* ORVANetwork::lookupModule(const QString& name)
{
    const int dot = name.indexOf(QLatin1Char('.'));
    if (dot <= 0) {
        return _modulesByName.value(name);
    }
    ORVAModule* outer = _modulesByName.value(name.left(dot));
    return outer ? outer->module(name.mid(dot + 1)) : nullptr;
}

ORVAModule* ORVANetwork::lookupModule(const QString& name, bool onlySelected)
{
    ORVAModule* module = _modulesByName.value(name);
    return module && (!onlySelected || module->isSelected()) ? module : nullptr;
}

ORVAModule* ORVANetwork::moduleOfField(const QString& name, const ORVAModuleNameTable* nameTable) const
{
    const int dot = name.indexOf(QLatin1Char('.'));
    return dot < 0 ? nullptr : (nameTable ? *nameTable : _modulesByName).value(name.left(dot));
}

ORVAField* ORVANetwork::internalLookupField(
    const QString& name, bool& caseWarning, bool& deprecated, const ORVAModuleNameTable* nameTable)
{
    ORVAModule* module = moduleOfField(name, nameTable);
    return module ? module->lookupField(name.mid(name.indexOf(QLatin1Char('.')) + 1), caseWarning, deprecated)
                  : nullptr;
}

ORVAField* ORVANetwork::lookupField(const QString& name, bool& caseWarning, bool& deprecated)
{
    return internalLookupField(name, caseWarning, deprecated, nullptr);
}

ORVAModule* ORVANetwork::getModuleAt(const QPoint& p) const
{
    const auto hit = std::find_if(
        _modules.begin(), _modules.end(), [&p](const ORVAModule* module) { return module->frame().contains(p); });
    return hit == _modules.end() ? nullptr : *hit;
}

bool ORVANetwork::hasInvalidModules() const
{
    return std::any_of(_modules.begin(), _modules.end(), [](const ORVAModule* module) { return !module->isValid(); });
}

QRect ORVANetwork::getModulesUnionRect(bool useSelection) const
{
    QRect united;
    for (const ORVAModule* module : _modules) {
        if (!useSelection || module->isSelected()) {
            united = united.united(module->frame());
        }
    }
    return united;
}

void ORVANetwork::getConnectedParameterFields(QList<ORVAField*>& list)
{
    for (ORVAModule* module : qAsConst(_modules)) {
        for (ORVAField* field : module->parameterFields()) {
            if (field->isConnected()) {
                list.append(field);
            }
        }
    }
}

// --- adding ----------------------------------------------------------------------------------------------------------

void ORVANetwork::addModule(ORVAModule* module, bool append)
{
    if (isRecording()) {
        _undoManager->addCommand(new ORVARemoveModuleCmd(module, this));
    }
    if (append) {
        _modules.append(module);
    } else {
        _modules.prepend(module);
    }
    module->_inNetwork = true;
    enterModuleName(module);
}

void ORVANetwork::addModuleFromUndoManager(ORVAModule* module)
{
    // Before the module enters the index, where another one may bear its name by now.
    module->setUniqueName();
    addModule(module, false);
    module->resumeTimers();
    emit moduleAdded(module);
}

// --- names -----------------------------------------------------------------------------------------------------------

void ORVANetwork::enterModuleName(ORVAModule* module)
{
    const QString name = module->name();
    if (module->_inNetwork && !name.isEmpty() && !_modulesByName.contains(name)) {
        _modulesByName.insert(name, module);
    }
}

void ORVANetwork::leaveModuleName(ORVAModule* module, const QString& name)
{
    const auto entry = _modulesByName.find(name);
    if (entry != _modulesByName.end() && *entry == module) {
        _modulesByName.erase(entry);
    }
}

void ORVANetwork::emitModuleInstanceNameChanged(ORVAModule* module, const QString& oldName)
{
    leaveModuleName(module, oldName);
    enterModuleName(module);
    emit moduleInstanceNameChanged(module);
}

// --- removal ---------------------------------------------------------------------------------------------------------

bool ORVANetwork::announceRemoval(ORVAModule* module)
{
    if (!module || module->_owner != this || !module->_inNetwork || module->_leavingNetwork) {
        return false;
    }
    const QScopedValueRollback<bool> leaving(module->_leavingNetwork, true);
    emit moduleRemoving(module);
    module->willBeRemoved();
    return true;
}

void ORVANetwork::takeModule(ORVAModule* module)
{
    leaveModuleName(module, module->name());
    module->_inNetwork = false;
}

void ORVANetwork::forgetModule(ORVAModule* module)
{
    if (module->_inNetwork) {
        _modules.removeOne(module);
        takeModule(module);
    }
}

void ORVANetwork::disposeModule(ORVAModule* module, bool recorded)
{
    // The command remembers the group before the module leaves it.
    std::unique_ptr<ORVACommand> command;
    if (recorded) {
        command = std::make_unique<ORVAAddModuleCmd>(module, this);
    }
    module->removeFromModuleGroup();
    if (command) {
        _undoManager->addCommand(command.release());
    } else {
        module->deleteYourself();
    }
}

void ORVANetwork::internalRemoveModule(ORVAModule* module, bool undoable)
{
    const bool recorded = undoable && isRecording();
    const auto group = ORVAUndoManager::group(recorded ? _undoManager : nullptr);
    const auto pause = ORVAUndoManager::pause(recorded ? nullptr : _undoManager);
    if (!announceRemoval(module)) {
        return;
    }
    _modules.removeOne(module);
    takeModule(module);
    disposeModule(module, recorded);
    redraw();
}

void ORVANetwork::removeGroup(RemovedModules kind, bool undoable)
{
    const bool recorded = undoable && isRecording();
    const auto group = ORVAUndoManager::group(recorded ? _undoManager : nullptr);
    const auto pause = ORVAUndoManager::pause(recorded ? nullptr : _undoManager);
    ORVAModuleList removed;
    std::copy_if(_modules.begin(), _modules.end(), std::back_inserter(removed), [kind](ORVAModule* module) {
        return kind == RemovedModules::Selected ? module->isSelected() : !module->isPersistent();
    });
    for (ORVAModule* module : qAsConst(removed)) {
        if (announceRemoval(module)) {
            takeModule(module);
            disposeModule(module, recorded);
        }
    }
    _modules.erase(
        std::remove_if(_modules.begin(), _modules.end(), [](const ORVAModule* module) { return !module->_inNetwork; }),
        _modules.end());
    redraw();
}

void ORVANetwork::removeModule(ORVAModule* module)
{
    internalRemoveModule(module, false);
}

void ORVANetwork::removeModuleUndoable(ORVAModule* module)
{
    internalRemoveModule(module, true);
}

void ORVANetwork::removeNonPersistent()
{
    removeGroup(RemovedModules::NonPersistent, true);
}

void ORVANetwork::removeSelection(bool undoable)
{
    removeGroup(RemovedModules::Selected, undoable);
}

void ORVANetwork::clear()
{
    selectAll();
    removeSelection(true);
    clearUndoHistory();
}

// --- clipboard and undo ----------------------------------------------------------------------------------------------

void ORVANetwork::copySelection()
{
    orvaPrefs->setPasteTree(storeToTree(true));
}

void ORVANetwork::pasteSelection()
{
    if (ORVATree* tree = orvaPrefs->getPasteTree()) {
        addFromTree(tree, false);
    }
}

void ORVANetwork::cutSelection()
{
    const auto group = ORVAUndoManager::group(_undoManager);
    copySelection();
    removeGroup(RemovedModules::Selected, true);
}

void ORVANetwork::cloneSelection()
{
    const auto group = ORVAUndoManager::group(_undoManager);
    copySelection();
    pasteSelection();
    translateSelection(QPoint(16, 16));
}

void ORVANetwork::undo()
{
    if (_undoManager) {
        _undoManager->undo();
    }
    emitSelectionChanged();
}

void ORVANetwork::redo()
{
    if (_undoManager) {
        _undoManager->redo();
    }
    emitSelectionChanged();
}

void ORVANetwork::clearUndoHistory()
{
    if (_undoManager) {
        _undoManager->clear();
    }
}

// --- groups ----------------------------------------------------------------------------------------------------------

ORVAModuleGroup* ORVANetwork::appendModuleGroup(const QString& name)
{
    _moduleGroups.append(new ORVAModuleGroup(this, name));
    return _moduleGroups.last();
}

ORVAModuleGroup* ORVANetwork::moduleGroup(const QString& name)
{
    for (ORVAModuleGroup* group : qAsConst(_moduleGroups)) {
        if (group->objectName() == name) {
            return group;
        }
    }
    return nullptr;
}

// --- selection -------------------------------------------------------------------------------------------------------

ORVAModuleList ORVANetwork::selectedModules() const
{
    ORVAModuleList selected;
    std::copy_if(_modules.begin(), _modules.end(), std::back_inserter(selected), [](const ORVAModule* module) {
        return module->isSelected();
    });
    return selected;
}

bool ORVANetwork::hasSelection() const
{
    return std::any_of(_modules.begin(), _modules.end(), [](const ORVAModule* module) { return module->isSelected(); });
}

ORVAModule* ORVANetwork::getSingleSelectedModule() const
{
    const ORVAModuleList selected = selectedModules();
    return selected.size() == 1 ? selected.first() : nullptr;
}

void ORVANetwork::deselectAll()
{
    for (ORVAModule* module : qAsConst(_modules)) {
        module->setSelected(false);
    }
    emitSelectionChanged();
}

void ORVANetwork::selectAll()
{
    for (ORVAModule* module : qAsConst(_modules)) {
        module->setSelected(true);
    }
    emitSelectionChanged();
}

void ORVANetwork::invertSelection()
{
    for (ORVAModule* module : qAsConst(_modules)) {
        module->setSelected(!module->isSelected());
    }
    emitSelectionChanged();
}

void ORVANetwork::selectSingleModule(ORVAModule* module)
{
    for (ORVAModule* other : qAsConst(_modules)) {
        other->setSelected(other == module);
    }
    emitSelectionChanged();
}

void ORVANetwork::translateSelection(const QPoint& delta)
{
    for (ORVAModule* module : qAsConst(_modules)) {
        if (module->isSelected()) {
            module->setFrame(module->frame().translated(delta));
        }
    }
    redraw();
}

void ORVANetwork::snapSelectionToGrid()
{
    for (ORVAModule* module : selectedModules()) {
        if (ORVAModuleVisual* visual = module->visual()) {
            visual->snapToGrid();
        }
    }
}

// --- watch list ------------------------------------------------------------------------------------------------------

bool ORVANetwork::insertWatchField(ORVAField* field, ORVAField* before)
{
    if (!field) {
        return false;
    }
    removeWatchField(field, false);
    const int at = before ? _watchList.indexOf(before) : -1;
    _watchList.insert(at < 0 ? _watchList.size() : at, field);
    emit watchListChanged();
    return true;
}

bool ORVANetwork::removeWatchField(ORVAField* field, bool signal)
{
    const bool removed = _watchList.removeOne(field);
    if (removed && signal) {
        emit watchListChanged();
    }
    return removed;
}

void ORVANetwork::clearWatchList()
{
    _watchList.clear();
    _lostWatchFields.clear();
    emit watchListChanged();
}

void ORVANetwork::cleanupWatchList()
{
    _watchList.removeAll(QPointer<ORVAField>());
}

// --- the whole network -----------------------------------------------------------------------------------------------

void ORVANetwork::reloadAllModules()
{
    const ORVAModuleList modules = _modules;
    for (ORVAModule* module : modules) {
        module->reload();
    }
}

void ORVANetwork::followGlobalTree()
{
    // Inner networks are made anew by their macro module.
    if (_owner && (_owner->role() == ORVAMacroModule::DatabaseMacro || _owner->role() == ORVAMacroModule::LocalMacro)) {
        return;
    }
    for (ORVAModule* module : qAsConst(_modules)) {
        if (auto* macro = qobject_cast<ORVAMacroModule*>(module)) {
            macro->globalTreeUpdate();
        } else {
            ORVASecureTimer::singleShot(0, module, &ORVAModule::reload);
        }
    }
}

void ORVANetwork::reloadSelectedModules()
{
    for (ORVAModule* module : selectedModules()) {
        module->reload();
    }
}

void ORVANetwork::createVisuals()
{
    _visualsCreated = true;
    for (ORVAModule* module : qAsConst(_modules)) {
        module->visual();
    }
}

void ORVANetwork::updateLayout()
{
    for (ORVAModule* module : qAsConst(_modules)) {
        module->updateLayout();
    }
}

void ORVANetwork::reshowClosedWindows()
{
    const ORVAModuleList modules = _modules;
    for (ORVAModule* module : modules) {
        module->reshowClosedWindows();
    }
}

void ORVANetwork::closeAllWindowsRecursively()
{
    const ORVAModuleList modules = _modules;
    for (ORVAModule* module : modules) {
        module->forceWindowsClosed();
        if (ORVANetwork* inner = module->network()) {
            inner->closeAllWindowsRecursively();
        }
    }
}

void ORVANetwork::clearCache()
{
    for (ORVAModule* module : qAsConst(_modules)) {
        module->clearCache();
    }
}

bool ORVANetwork::checkForStdDistribution()
{
    bool isStandard = true;
    for (ORVAModule* module : qAsConst(_modules)) {
        isStandard = module->checkForStdDistribution() && isStandard;
    }
    return isStandard;
}

void ORVANetwork::collectDependencies(ORVAModuleDependency& dependency)
{
    for (ORVAModule* module : qAsConst(_modules)) {
        module->collectDependencies(dependency);
    }
}

// --- signals ---------------------------------------------------------------------------------------------------------

void ORVANetwork::redraw()
{
    if (!_redrawPending && _visualsCreated) {
        _redrawPending = true;
        QTimer::singleShot(redrawDelay, this, &ORVANetwork::emitNeedsRedraw);
    }
}

void ORVANetwork::emitNeedsRedraw()
{
    _redrawPending = false;
    emit needsRedraw();
}

void ORVANetwork::emitSelectionChanged()
{
    emit selectionChanged(this);
    redraw();
}

void ORVANetwork::emitFieldConnected(ORVAField* field)
{
    emit fieldConnected(field);
    redraw();
}

void ORVANetwork::emitFieldDisconnected(ORVAField* field)
{
    emit fieldDisconnected(field);
    redraw();
}

ORVAField* ORVANetwork::lastClickedOutputField()
{
    return _lastClickedOutputField;
}

void ORVANetwork::setLastClickedOutputField(ORVAField* field)
{
    _lastClickedOutputField = field;
    orvaPrefs->emitLastClickedOutputFieldChanged(field);
}

#include "moc_ORVANetwork.cpp"
