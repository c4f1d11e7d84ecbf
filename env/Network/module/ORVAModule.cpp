#include "ORVAModule.h"

#include "ORVABasics.h"
#include "ORVACoreServices.h"
#include "ORVAEnumField.h"
#include "ORVAFieldFactory.h"
#include "ORVAFieldListener.h"
#include "ORVAFieldSynchronizer.h"
#include "ORVAFileWatch.h"
#include "ORVAImageField.h"
#include "ORVAInstanceNameValidator.h"
#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVAModuleGroup.h"
#include "ORVAModuleVisual.h"
#include "ORVAModuleWindowController.h"
#include "ORVANetwork.h"
#include "ORVANetworkCommands.h"
#include "ORVAPrefs.h"
#include "ORVAScriptContext.h"
#include "ORVAUndoManager.h"
#include "ScriptWatch.h"

#include <QAction>
#include <QApplication>
#include <QInputDialog>
#include <QScopedValueRollback>

#include <exception>

namespace {

template <class Function> struct Hook
{
    Function callback = nullptr;
    void* userData = nullptr;
};

Hook<ORVAModuleCreateVisualCB> createVisualHook;
Hook<ORVAModuleCreateWindowControllerCB> createWindowControllerHook;

/// Numbers for names that type1 to type19 did not serve; one never comes twice in a process.
int nextNameNumber = 20;

/// They wait for the event loop.
QList<QPointer<ORVAModule>> removedByScripts;

} // namespace

ORVAModule::ORVAModule(ORVANetwork* network) : ORVAFieldOwner(network), _owner(network)
{
    _parameters.setUseHash();
    _birth = ScriptWatch::lastRun();
}

ORVAModule::~ORVAModule()
{
    _instanceNameObserver.clear();
    if (_group) {
        _group->removeModule(this);
    }
    if (_owner) {
        _owner->forgetModule(this);
    }
    _fileWatch.reset();
    delete _scriptContext;
    removeFieldSynchronizers();
    _visual.reset();
    _windowController.reset();
    // The fields die with QObject's children, when the module can no longer be told of their disconnection.
    for (QObject* child : children()) {
        if (auto* field = qobject_cast<ORVAField*>(child)) {
            field->disconnectAll();
            field->setOwner(nullptr);
        }
    }
}

void ORVAModule::cleanupModule()
{
    removeModuleScriptHandlers();
    removeFieldListeners();
    _parameters.removeValidators();
    _parameters.disconnectAll();
    _inputs.disconnectAll();
    _outputs.disconnectAll();
}

void ORVAModule::setModuleCreateVisualCB(ORVAModuleCreateVisualCB callback, void* userData)
{
    createVisualHook = {callback, userData};
}

void ORVAModule::setModuleCreateWindowControllerCB(ORVAModuleCreateWindowControllerCB callback, void* userData)
{
    createWindowControllerHook = {callback, userData};
}

// --- setup and life --------------------------------------------------------------------------------------------------

bool ORVAModule::setup(const QString&, ORVATree*)
{
    return true;
}

void ORVAModule::setupInternalName(ORVATree* stored)
{
    const ORVATree* fields = stored ? stored->findLocal(QStringLiteral("fields")) : nullptr;
    if (const ORVATree* name = fields ? fields->findLocal(QStringLiteral("instanceName")) : nullptr) {
        setObjectName(name->getValue());
    }
}

void ORVAModule::commonSetup(ORVATree* stored)
{
    _restoringFromTree = stored != nullptr;
    _inSetup = true;
    createOwnFields();
    setupInterfaceFields();
    restoreFieldsFromTree(stored);
    setupFieldSettings(stored);
    restoreInternalsFromTree(stored);
    if (_visual) {
        _visual->createConnectors();
        _visual->updateLayout();
    }
    _restoringFromTree = false;
    _inSetup = false;
}

void ORVAModule::setupFinished()
{
    emit moduleWakeup();
    if (ORVANetwork::creationStackDepth() == 0) {
        emitParentWakeup();
    }
}

void ORVAModule::emitParentWakeup()
{
    emit parentWakeup();
}

void ORVAModule::createOwnFields()
{
    bool caseWarning = false;
    _instanceNameField = lookupOwnField(QStringLiteral("instanceName"), caseWarning);
    if (!_instanceNameField) {
        int kind = 0;
        _instanceNameField = createField(QStringLiteral("string"), kind);
        if (!_instanceNameField) {
            return;
        }
        _instanceNameField->setObjectName(QStringLiteral("instanceName"));
        _instanceNameField->setOwner(this);
        _parameters.prepend(_instanceNameField);
    }
    _instanceNameField->setOnlySource();
    _instanceNameObserver.observe(_instanceNameField, [this] { instanceNameFieldChanged(); });
}

ORVAField* ORVAModule::createField(const QString& typeName, int& kind)
{
    ORVAFieldCreatorBase* creator = ORVAFieldFactory::getCreator(typeName);
    if (!creator) {
        creator = ORVAFieldFactory::getCreator(QStringLiteral("string"));
    }
    if (!creator) {
        return nullptr;
    }
    kind = creator->fieldKind;
    return creator->newField(this);
}

void ORVAModule::willBeRemoved()
{
    ORVAField* lastClicked = ORVANetwork::lastClickedOutputField();
    if (lastClicked && lastClicked->owner() == this) {
        ORVANetwork::setLastClickedOutputField(nullptr);
    }
    forceWindowsClosed();
    _parameters.disconnectAllUndoable();
    _inputs.disconnectAllInputsUndoable();
    _outputs.disconnectAllOutputsUndoable();
    emit moduleRemoving();
}

bool ORVAModule::isRemoved() const
{
    // The module around a document is in no network.
    return _owner && (!_inNetwork || (parent() && parent()->isRemoved()));
}

void ORVAModule::deleteYourself()
{
    const QString name = fullName();
    try {
        emit moduleFinalize();
        // Listeners on the fields of others must not run any more, though the module lives on for a moment.
        removeFieldListeners();
    } catch (const std::exception&) {
        orvaError("ORVAModule").escaped(QStringLiteral("exception thrown while deleting ") + name);
    }
    if (_owner && _owner->isClosing()) {
        delete this;
    } else {
        deleteLater();
        if (ScriptWatch::isRunning()) {
            if (!removedByScripts.isEmpty() && !removedByScripts.first()) {
                removedByScripts.removeAll(nullptr);
            }
            removedByScripts.append(this);
        }
    }
}

void ORVAModule::freeRemovedModules()
{
    // Whatever has called the script is older than it, and so can't be at work on a module that is younger.
    const quint64 run = ScriptWatch::innermostRun();
    for (const QPointer<ORVAModule>& module : std::exchange(removedByScripts, {})) {
        if (module && run != 0 && module->_birth >= run) {
            delete module;
        } else if (module) {
            removedByScripts.append(module);
        }
    }
}

void ORVAModule::remove()
{
    if (_owner) {
        _owner->removeModule(this);
    }
}

void ORVAModule::removeUndoable()
{
    if (_owner) {
        _owner->removeModuleUndoable(this);
    }
}

// --- definition ------------------------------------------------------------------------------------------------------

void ORVAModule::setTree(ORVATree* tree)
{
    _tree = tree;
}

void ORVAModule::setupTree()
{
    ORVAModuleDatabase* database = ORVAModuleDatabase::self();
    ORVATree* tree = database ? database->findUpdatedModule(_type) : nullptr;
    _valid = tree != nullptr;
    if (!tree) {
        tree = new ORVATree(QStringLiteral("InvalidModule"), _type);
        orvaError("ORVAModule").escaped(QStringLiteral("No database entry found for ") + _type);
    }
    setTree(tree);
}

ORVAFileWatch* ORVAModule::fileWatch()
{
    if (!_fileWatch) {
        _fileWatch = std::make_unique<ORVAFileWatch>();
    }
    return _fileWatch.get();
}

bool ORVAModule::loadLibrary(ORVATree* tree, bool force)
{
    const ORVATree* dll = tree ? tree->findLocalNoCase(QStringLiteral("dll")) : nullptr;
    if (!dll || (!force && orvaPrefs->isLibraryLoaded(dll->getValue()))) {
        return true;
    }
    if (orvaPrefs->loadLibrary(dll->getValue())) {
        return true;
    }
    orvaSemanticError(tree).escaped(QStringLiteral("LoadLibrary failed: ") + dll->getValue());
    return false;
}

bool ORVAModule::shouldReload()
{
    ORVAModuleDatabase* database = ORVAModuleDatabase::self();
    return (_tree && database && !database->isModuleTreeUpToDate(_tree)) || (_fileWatch && _fileWatch->hasChanged());
}

bool ORVAModule::reloadIfNeeded()
{
    static bool running = false;
    if (running || !orvaPrefs->variableIsTrue(QStringLiteral("AutoReload")) || !shouldReload()) {
        return false;
    }
    const QScopedValueRollback<bool> guard(running, true);
    reload();
    return true;
}

void ORVAModule::forceReload()
{
    if (ORVAModuleDatabase* database = ORVAModuleDatabase::self()) {
        database->forceModuleUpdate(_type);
    }
    fileWatch()->setHasChanged();
    reload();
}

void ORVAModule::internalReload()
{
    setupTree();
    setupInterfaceFields();
    setupFieldSettings(nullptr);
}

void ORVAModule::reload()
{
    if (_scriptContext && _scriptContext->isRunning()) {
        orvaWarning("ORVAModule") << "cannot reload while script interpreter is running";
        return;
    }
    if (isRemoved() || !ORVACoreServices::IDE()->mayReload(this)) {
        return;
    }
    const QScopedValueRollback<bool> reloading(_reloading, true);
    const auto pause = ORVAUndoManager::pause(_owner ? _owner->undoManager() : nullptr);
    const bool hadVisual = hasVisual();
    _visual.reset();
    forceWindowsClosed();
    emit moduleFinalize();
    if (isRemoved()) {
        return;
    }
    removeTimers();
    removeModuleScriptHandlers();
    removeFieldListeners();
    orvaPrefs->removeTranslator(_type);
    _parameters.removeValidators();
    {
        // Inner modules wait for the end of the reload with their parentWakeup.
        const ORVANetwork::CreationScope creating;
        internalReload();
        for (ORVAModule* module : _owner ? _owner->modules() : ORVAModuleList()) {
            module->_lost.restoreConnections();
        }
    }
    if (hadVisual) {
        visual();
    }
    setupFinished();
    reshowClosedWindows();
    _reloading = false;
    emit moduleReloaded();
}

void ORVAModule::setFrameTopLeft(int x, int y)
{
    _frame.moveTopLeft(QPoint(x, y));
    if (_owner) {
        _owner->redraw();
    }
}

void ORVAModule::setFrameCenter(int x, int y)
{
    QRect moved = _frame;
    moved.moveCenter(QPoint(x, y));
    setFrameTopLeft(moved.x(), moved.y());
}

// --- names -----------------------------------------------------------------------------------------------------------

void ORVAModule::setName(const QString& name)
{
    const QString oldName = objectName();
    QString newName = name;
    if (_instanceNameField) {
        if (!_updatingName) {
            const QScopedValueRollback<bool> guard(_updatingName, true);
            _instanceNameField->setStringValue(name);
        }
        newName = _instanceNameField->stringValue();
    }
    setObjectName(newName);
    if (_owner) {
        _owner->emitModuleInstanceNameChanged(this, oldName);
    }
    emit moduleInstanceNameChanged();
    updateLayout();
}

void ORVAModule::instanceNameFieldChanged()
{
    if (!_updatingName) {
        const QScopedValueRollback<bool> guard(_updatingName, true);
        setName(_instanceNameField->stringValue());
    }
}

bool ORVAModule::isNameAlreadyUsed(const QString& name) const
{
    ORVAModule* other = _owner ? _owner->lookupModule(name, false) : nullptr;
    return other && other != this;
}

QString ORVAModule::uniqueName(const QString& name, const QString& stem) const
{
    QString candidate = name;
    for (int i = 1; isNameAlreadyUsed(candidate); ++i) {
        if (i >= 20) {
            i = nextNameNumber++;
        }
        candidate = stem + QString::number(i);
    }
    return candidate;
}

void ORVAModule::setUniqueName()
{
    const QString name = uniqueName(objectName().isEmpty() ? _type : objectName(), _type);
    if (name != objectName()) {
        setName(name);
    }
}

void ORVAModule::setupInstanceNameValidatorAndUniqueName()
{
    if (!_instanceNameField) {
        return;
    }
    const QString name = _instanceNameField->stringValue();
    if (!name.isEmpty()) {
        setObjectName(name);
    } else if (!objectName().isEmpty()) {
        const QScopedValueRollback<bool> guard(_updatingName, true);
        _instanceNameField->setStringValue(objectName());
    }
    setUniqueName();
    _instanceNameField->setValidator(new ORVAInstanceNameValidator(_instanceNameField, this));
    _instanceNameField->setValueUndoable(true);
}

void ORVAModule::editInstanceNameWithRequester()
{
    bool ok = false;
    // Without an owner, some window managers hand the keys to a panel afterwards.
    const QString name = QInputDialog::getText(
        QApplication::activeWindow(), QStringLiteral("Orvane"), tr("Enter name for module %1").arg(_type),
        QLineEdit::Normal, objectName(), &ok);
    if (ok && !name.isEmpty()) {
        setName(name);
    }
}

QString ORVAModule::getDrawText() const
{
    const QString name = objectName();
    if (name.startsWith(_type)) {
        bool isNumber = false;
        name.midRef(_type.length()).toInt(&isNumber);
        if (isNumber || name.length() == _type.length()) {
            return name;
        }
    }
    return name + QLatin1Char('\n') + _type;
}

QString ORVAModule::toolTipInfo()
{
    const ORVATree* comment = _tree ? _tree->findLocalNoCase(QStringLiteral("comment")) : nullptr;
    return comment ? getDrawText() + QLatin1Char('\n') + comment->getValue() : getDrawText();
}

QString ORVAModule::fullName()
{
    return _type + QLatin1Char('(') + objectName() + QLatin1Char(')');
}

// --- place in the networks -------------------------------------------------------------------------------------------

void ORVAModule::setOwner(ORVANetwork* network)
{
    _owner = network;
}

ORVANetwork* ORVAModule::owner()
{
    return _owner;
}

ORVAMacroModule* ORVAModule::parent() const
{
    return _owner ? _owner->owner() : nullptr;
}

ORVANetwork* ORVAModule::network()
{
    return nullptr;
}

ORVAMacroModule* ORVAModule::applicationMacro()
{
    ORVAMacroModule* macro = parent();
    if (!macro) {
        macro = qobject_cast<ORVAMacroModule*>(this);
    }
    if (!macro) {
        orvaError("ORVAModule") << "applicationMacro() called and no macro found! should not happen!";
        return nullptr;
    }
    while (ORVAMacroModule* outer = macro->parent()) {
        macro = outer;
    }
    return macro;
}

bool ORVAModule::isRunningApplication()
{
    // Modules outside of any macro are asked as well, and are none.
    const bool hasMacro = parent() || qobject_cast<ORVAMacroModule*>(this);
    return hasMacro && applicationMacro()->_runningApplication;
}

QString ORVAModule::applicationStyle() const
{
    return _applicationStyle.isEmpty() ? _type : _applicationStyle;
}

bool ORVAModule::isSelected() const
{
    return _selected;
}

bool ORVAModule::isPersistent()
{
    return _persistent;
}

void ORVAModule::sendToModuleGroup(QAction* action)
{
    if (!_owner) {
        orvaWarning("ORVAModule") << "Network owner is NULL";
        return;
    }
    if (ORVAModuleGroup* target = _owner->moduleGroup(action->text())) {
        target->addModule(this);
    } else {
        orvaWarning("ORVAModule")
            .escaped(QStringLiteral("Network does not contain a module group named \"%1\"").arg(action->text()));
    }
}

void ORVAModule::removeFromModuleGroup()
{
    if (_group) {
        _group->removeModule(this);
    }
}

// --- inner network ---------------------------------------------------------------------------------------------------

ORVAModule* ORVAModule::module(const QString&)
{
    return nullptr;
}

bool ORVAModule::hasModule(const QString& name)
{
    return module(name) != nullptr;
}

QStringList ORVAModule::modules()
{
    QStringList names;
    if (const ORVANetwork* inner = network()) {
        for (const ORVAModule* module : inner->modules()) {
            names.append(module->name());
        }
    }
    return names;
}

ORVAModule* ORVAModule::addModule(const QString& name)
{
    ORVANetwork* inner = network();
    return inner ? inner->createModule(name) : nullptr;
}

ORVAModule* ORVAModule::addMacroModuleFromString(const QString& string)
{
    ORVANetwork* inner = network();
    return inner ? inner->createMacroModuleFromString(string) : nullptr;
}

ORVAModule* ORVAModule::addMacroModuleFromFile(const QString& file)
{
    ORVANetwork* inner = network();
    return inner ? inner->createMacroModuleFromFile(file) : nullptr;
}

void ORVAModule::clearCache()
{
    for (ORVAField* output : _outputs) {
        if (auto* image = qobject_cast<ORVAImageField*>(output)) {
            image->clear();
        }
    }
    if (ORVANetwork* inner = network()) {
        inner->clearCache();
    }
}

// --- field lookup ----------------------------------------------------------------------------------------------------

ORVAField* ORVAModule::lookupOwnField(const QString& name, bool& caseWarning) const
{
    ORVAField* similar = nullptr;
    for (const ORVAFieldList* list : {&_parameters, &_inputs, &_outputs}) {
        ORVAField* found = list->findFieldByName(name, caseWarning);
        if (found && !caseWarning) {
            return found;
        }
        similar = similar ? similar : found;
    }
    caseWarning = similar != nullptr;
    return similar;
}

ORVAField* ORVAModule::lookupField(const QString& name, bool& caseWarning, bool& deprecated)
{
    deprecated = false;
    if (ORVAField* found = lookupOwnField(name, caseWarning)) {
        return found;
    }
    if (ORVAField* found = ORVAFieldList::findGlobalField(name)) {
        return found;
    }
    const auto old = _deprecatedFieldNames.constFind(name.toLower());
    if (old == _deprecatedFieldNames.constEnd()) {
        return nullptr;
    }
    deprecated = true;
    return old->second;
}

ORVAField* ORVAModule::lookupField(const QString& name)
{
    bool caseWarning = false;
    bool deprecated = false;
    return lookupField(name, caseWarning, deprecated);
}

ORVAField* ORVAModule::lookupField(ORVATree* tree)
{
    return lookupField(tree->getValue(), tree);
}

ORVAField* ORVAModule::lookupField(const QString& name, ORVATree* tree)
{
    bool caseWarning = false;
    bool deprecated = false;
    ORVAField* found = lookupField(name, caseWarning, deprecated);
    if (found && caseWarning) {
        orvaSemanticWarning(tree) << "field name spelled wrong: " << orvaValString(name) << " , use "
                                  << orvaValString(found->getName()) << " instead";
    }
    if (found && deprecated) {
        orvaSemanticWarning(tree) << "deprecated field " << orvaValString(name) << " used, use new name "
                                  << orvaValString(found->getName()) << " instead";
    }
    return found;
}

ORVAField* ORVAModule::field(const QString& name)
{
    bool caseWarning = false;
    bool deprecated = false;
    ORVAField* found = lookupField(name, caseWarning, deprecated);
    if (!found) {
        orvaSemanticError(_tree) << "scripting: ctx.field() field not found " << orvaValString(name);
        return nullptr;
    }
    if (caseWarning) {
        orvaSemanticWarning(_tree) << "scripting: ctx.field() fieldname has wrong case: " << orvaValString(name)
                                   << " correct name: " << orvaValString(found->getName());
    }
    if (deprecated) {
        orvaSemanticWarning(_tree) << "scripting: ctx.field() fieldname is deprecated: " << orvaValString(name)
                                   << " use correct name: " << orvaValString(found->getName());
    }
    return found;
}

bool ORVAModule::hasField(const QString& name)
{
    return lookupField(name) != nullptr;
}

QStringList ORVAModule::inputs() const
{
    return _inputs.fieldNames();
}

QStringList ORVAModule::outputs() const
{
    return _outputs.fieldNames();
}

QStringList ORVAModule::parameters() const
{
    return _parameters.fieldNames();
}

void ORVAModule::addDeprecatedField(const QString& oldName, ORVAField* field)
{
    _deprecatedFieldNames.insert(oldName.toLower(), {oldName, field});
}

// --- connections and undoable changes --------------------------------------------------------------------------------

bool ORVAModule::connectField(const QString& dst, const QString& src)
{
    ORVAField* target = field(dst);
    ORVAField* source = field(src);
    if (!target || !source) {
        return false;
    }
    target->connectFromUndoable(source);
    return true;
}

bool ORVAModule::disconnectField(const QString& input)
{
    ORVAField* target = field(input);
    if (!target) {
        return false;
    }
    target->disconnectUndoable();
    return true;
}

bool ORVAModule::connectUndoable(ORVAField* field, ORVAField* source)
{
    auto inverse = std::make_unique<ORVAFieldDisconnectCmd>(field);
    if (!field->connectFrom(source)) {
        return false;
    }
    if (_owner && _owner->isRecording()) {
        _owner->undoManager()->addCommand(inverse.release());
    }
    return true;
}

void ORVAModule::disconnectUndoable(ORVAField* field, ORVAField* source)
{
    if (_owner && _owner->isRecording()) {
        _owner->undoManager()->addCommand(new ORVAFieldConnectCmd(field, source));
    }
    field->disconnect();
}

void ORVAModule::fieldSetStringValueUndoable(ORVAField* field, const QString& value)
{
    if (_owner && _owner->isRecording()) {
        if (!field->isSecret()) {
            _owner->undoManager()->addCommand(new ORVAFieldSetStringValue(field, field->stringValue()));
        }
        field->setChangedFromGUI(true);
    }
    field->setStringValue(value);
}

void ORVAModule::fieldConnected(ORVAField* field)
{
    if (_owner) {
        _owner->emitFieldConnected(field);
    }
}

void ORVAModule::fieldDisconnected(ORVAField* field)
{
    if (_owner) {
        _owner->emitFieldDisconnected(field);
    }
}

// --- drawing ---------------------------------------------------------------------------------------------------------

ORVAModuleVisual* ORVAModule::visual()
{
    if (!_visual) {
        createVisual();
        updateLayout();
    }
    return _visual.get();
}

void ORVAModule::createVisual()
{
    if (createVisualHook.callback) {
        _visual.reset(createVisualHook.callback(createVisualHook.userData, this));
    }
}

void ORVAModule::updateLayout()
{
    if (_visual) {
        _visual->updateLayout();
    }
}

ORVAModuleWindowController* ORVAModule::windowController()
{
    if (!_windowController && createWindowControllerHook.callback) {
        _windowController.reset(createWindowControllerHook.callback(createWindowControllerHook.userData, this));
    }
    return _windowController.get();
}

void* ORVAModule::internalModule()
{
    return nullptr;
}

void ORVAModule::log(const QString& msg)
{
    orvaInfo().escaped(fullName() + QStringLiteral(": ") + msg);
}

void ORVAModule::logHTML(const QString& msg)
{
    orvaInfo().escaped(fullName()) << ": " << msg;
}

#include "moc_ORVAModule.cpp"
