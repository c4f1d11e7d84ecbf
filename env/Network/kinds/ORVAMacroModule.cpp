#include "ORVAMacroModule.h"

#include "ORVABasics.h"
#include "ORVACoreServices.h"
#include "ORVAField.h"
#include "ORVAFile.h"
#include "ORVAFileWatch.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVAModuleTreeTimeStamps.h"
#include "ORVAModuleVisual.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"
#include "ORVAScriptContext.h"
#include "ORVASecureTimer.h"

#include <QFileInfo>
#include <QMenu>
#include <QScopedValueRollback>
#include <utility>

namespace {

const QString macroModuleTag = QStringLiteral("MacroModule");
const QString externalDefinitionTag = QStringLiteral("externalDefinition");
const QString internalFieldsTag = QStringLiteral("internalFields");
const QString parentPrefix = QStringLiteral("parent:");

/// The definition of a macro module that lies in a script file.
ORVATreePtr definitionForFile(const QString& type, const QString& file)
{
    ORVATreePtr tree = new ORVATree(macroModuleTag, type, file);
    tree->addTree(externalDefinitionTag, file)->setFile(file);
    return tree;
}

} // namespace

ORVAMacroModule::ORVAMacroModule(ORVANetwork* network) : ORVAModule(network) {}

ORVAMacroModule::~ORVAMacroModule()
{
    cleanupModule();
    closeInternalNetwork();
    if (_ownsNetwork) {
        delete _network;
    } else if (_network && _network->owner() == this) {
        _network->setOwner(nullptr);
    }
}

QString ORVAMacroModule::resolvedFile(const QString& path)
{
    if (path.isEmpty()) {
        return path;
    }
    // Files in archives have no canonical path.
    const QFileInfo info(path);
    return info.exists() ? info.canonicalFilePath() : info.absoluteFilePath();
}

// --- setup -----------------------------------------------------------------------------------------------------------

bool ORVAMacroModule::setup(const QString& name, ORVATree* stored)
{
    setupInternalName(stored);
    _type = name;
    if (name.endsWith(QLatin1String(".script"))) {
        const QFileInfo file(name);
        _type = file.completeBaseName();
        _localDirectory = file.path();
        _persistent = false;
    }
    setupTree();
    _type = _tree->getValue();
    setupInnerNetwork();
    if (stored) {
        restoreMacroModulePersistentFields(stored);
    }
    commonSetup(stored);
    return _valid;
}

void ORVAMacroModule::setupTree()
{
    findDefinition();
    const ORVATree* external = _tree->findLocal(externalDefinitionTag);
    _definitionFile = external ? resolvedFile(external->getValue()) : QString();
}

void ORVAMacroModule::findDefinition()
{
    ORVAModuleDatabase* database = ORVAModuleDatabase::self();
    _timeStamps.reset();
    _valid = true;
    if (_hasExternalTree) {
        return;
    }
    if (_role == NetworkMacro) {
        const QString file = orvaReplaceExtensionOfFile(_network->filename(), QStringLiteral("script"));
        // Most documents have no script beside them.
        if (ORVAFile::exists(file)) {
            setTree(definitionForFile(getNetworkName(), file));
            database->expandTree(_tree);
        } else {
            setTree(new ORVATree(macroModuleTag, getNetworkName()));
        }
        orvaPrefs->runValidatorOnTree(_tree);
        updateMacroType();
        return;
    }
    if (_localDirectory.isEmpty()) {
        if (ORVATree* tree = database->findUpdatedModule(_type)) {
            _role = DatabaseMacro;
            setTree(tree);
            return;
        }
    }
    _role = LocalMacro;
    const QString directory = _localDirectory.isEmpty() ? networkPath() : _localDirectory;
    const QString file = directory + QLatin1Char('/') + _type + QLatin1String(".script");
    if (!ORVAFile::exists(file)) {
        _valid = false;
        setTree(new ORVATree(QStringLiteral("InvalidModule"), _type));
        orvaError("ORVAMacroModule")
            .escaped(QStringLiteral("Module %1 could not be resolved in database or locally!").arg(_type));
        return;
    }
    setTree(definitionForFile(_type, file));
    database->expandTree(_tree);
    if (!orvaPrefs->isReleaseOptimized()) {
        _timeStamps = std::make_unique<ORVAModuleTreeTimeStamps>(_tree);
    }
    orvaPrefs->runValidatorOnTree(_tree);
}

void ORVAMacroModule::setupInnerNetwork()
{
    if (keepsNetwork()) {
        return;
    }
    if (_network && _ownsNetwork) {
        deleteInnerNetwork();
    }
    // It has the texts of the modules inside, too.
    installTranslator();
    _network = new ORVANetwork(this);
    _network->setOwner(this);
    const ORVATree* scriptOnly = _tree->findLocal(QStringLiteral("scriptOnly"));
    _scriptOnly = scriptOnly && scriptOnly->boolValue();
    const ORVATree* external = _scriptOnly ? nullptr : _tree->findLocal(externalDefinitionTag);
    if (!external) {
        return;
    }
    const QString file = orvaReplaceExtensionOfFile(external->getValue(), QStringLiteral("orva"));
    if (!ORVAFile::exists(file)) {
        _network->markAsFragment();
        orvaSemanticError(_tree).escaped(
            QStringLiteral("Networkfile not found: '%1'. Did you forget to specify 'scriptOnly = yes' in the external "
                           "definition '%2'?")
                .arg(file, external->getValue()));
        return;
    }
    if (!_network->loadFromFile(file)) {
        _network->markAsFragment();
        orvaSemanticError(_tree).escaped(fullName() + QStringLiteral(" error loading internal network file: ") + file);
    }
    _network->setFilename(file);
}

void ORVAMacroModule::deleteInnerNetwork()
{
    if (!ORVAScriptContext::isAnyRunning()) {
        delete _network;
        return;
    }
    // The script that runs now may be one of the modules inside.
    _network->removeAllModules();
    _network->deleteLater();
    _network.clear();
}

void ORVAMacroModule::setInnerNetwork(ORVANetwork* network)
{
    if (!network) {
        return;
    }
    _role = NetworkMacro;
    _networkHandedOver = true;
    _ownsNetwork = false;
    _network = network;
    connect(network, &ORVANetwork::filenameChanged, this, &ORVAMacroModule::updateMacroType);
    _valid = true;
    network->setOwner(this);

    const ORVATreePtr tree = new ORVATree(macroModuleTag, getNetworkName());
    tree->setValid(true);
    if (!network->filename().isEmpty()) {
        tree->addTree(externalDefinitionTag, orvaReplaceExtensionOfFile(network->filename(), QStringLiteral("script")));
    }
    setTree(tree);
    createOwnFields();
    if (_visual) {
        _visual->createConnectors();
        updateLayout();
    }
    updateMacroType();
    _inSetup = false;
}

void ORVAMacroModule::setExternalTree(ORVATree* tree)
{
    if (!tree) {
        return;
    }
    _hasExternalTree = true;
    _persistent = false;
    tree->setName(macroModuleTag);
    setTree(tree);
    ORVAModuleDatabase::self()->expandTree(tree);
    orvaPrefs->runValidatorOnTree(tree);
    _role = ExternalMacro;
}

void ORVAMacroModule::setNonPersistent()
{
    _role = ExternalMacro;
}

QString ORVAMacroModule::getNetworkName() const
{
    const QString name = _network ? QFileInfo(_network->filename()).completeBaseName() : QString();
    return name.isEmpty() ? QStringLiteral("Untitled") : name;
}

void ORVAMacroModule::updateMacroType()
{
    _type = getNetworkName();
    if (_instanceNameField) {
        // A file may have any name, and nobody is to be asked for a better one.
        _instanceNameField->removeValidator();
    }
    setName(_type);
}

// --- reload ----------------------------------------------------------------------------------------------------------

void ORVAMacroModule::reload()
{
    if (_role != ExternalMacro) {
        ORVAModule::reload();
    }
}

void ORVAMacroModule::forceReload()
{
    if (_role != ExternalMacro) {
        ORVAModule::forceReload();
    }
}

bool ORVAMacroModule::shouldReload()
{
    switch (_role) {
    case NetworkMacro:
        return false;
    case LocalMacro:
        return (_timeStamps && _timeStamps->hasChanged()) || (_fileWatch && _fileWatch->hasChanged());
    default:
        return ORVAModule::shouldReload();
    }
}

void ORVAMacroModule::internalReload()
{
    if (!keepsNetwork()) {
        closeInternalNetwork();
    }
    for (const auto& [name, field] : persistentInnerFields()) {
        _lost.addValue(internalFieldsTag, new ORVATree(name, field->stringValue()));
    }
    setupTree();
    setupInnerNetwork();
    restoreMacroModulePersistentFields(_lost.record());
    setupInterfaceFields();
    setupFieldSettings(nullptr);
    if (_visual) {
        _visual->createConnectors();
    }
}

void ORVAMacroModule::globalTreeUpdate()
{
    if (_role == DatabaseMacro || _role == LocalMacro) {
        ORVASecureTimer::singleShot(0, this, &ORVAMacroModule::reload);
    }
}

void ORVAMacroModule::removeInterfaceFields()
{
    removeFieldListeners();
    removeFieldSynchronizers();
    for (ORVAFieldList* list : {&_inputs, &_outputs, &_parameters}) {
        ORVAFieldList taken;
        list->takeInterfaceFields(taken);
        taken.disconnectAll();
    }
    emit moduleReloaded();
}

// --- inner network ---------------------------------------------------------------------------------------------------

ORVANetwork* ORVAMacroModule::network()
{
    return _network;
}

ORVAField* ORVAMacroModule::lookupField(const QString& name, bool& caseWarning, bool& deprecated)
{
    if (_lookupInProgress) {
        return nullptr;
    }
    const QScopedValueRollback<bool> guard(_lookupInProgress, true);
    if (name.startsWith(parentPrefix)) {
        const QString outerName = name.mid(parentPrefix.size());
        if (ORVAMacroModule* outer = parent()) {
            return outer->lookupField(outerName, caseWarning, deprecated);
        }
        return _owner ? _owner->lookupField(outerName, caseWarning, deprecated) : nullptr;
    }
    if (!name.contains(QLatin1Char('.'))) {
        return ORVAModule::lookupField(name, caseWarning, deprecated);
    }
    return _network ? _network->lookupField(name, caseWarning, deprecated) : nullptr;
}

ORVAModule* ORVAMacroModule::module(const QString& name)
{
    if (!name.startsWith(parentPrefix)) {
        return _network ? _network->lookupModule(name) : nullptr;
    }
    const QString outerName = name.mid(parentPrefix.size());
    if (ORVAMacroModule* outer = parent()) {
        return outer->module(outerName);
    }
    return _owner ? _owner->lookupModule(outerName) : nullptr;
}

void ORVAMacroModule::emitParentWakeup()
{
    if (_network) {
        const ORVAModuleList inner = _network->modules();
        for (ORVAModule* module : inner) {
            module->emitParentWakeup();
        }
    }
    ORVAModule::emitParentWakeup();
}

void ORVAMacroModule::willBeRemoved()
{
    if (_network) {
        _network->closeAllWindowsRecursively();
    }
    closeInternalNetwork();
    ORVAModule::willBeRemoved();
}

void ORVAMacroModule::showInternalNetwork()
{
    ORVACoreServices::IDE()->openNetworkWindow(this);
}

void ORVAMacroModule::closeInternalNetwork()
{
    ORVACoreServices::IDE()->closeNetworkWindow(this);
}

void ORVAMacroModule::emitReloadRequestForActiveX()
{
    emit reloadRequestForActiveX();
}

// --- values of inner fields that are stored with the module ----------------------------------------------------------

std::vector<std::pair<QString, ORVAField*>> ORVAMacroModule::persistentInnerFields()
{
    std::vector<std::pair<QString, ORVAField*>> found;
    ORVATree* const persistence = _tree->findLocal(QStringLiteral("Persistence"));
    if (!persistence) {
        return found;
    }
    // Its own fields may still be missing while it is set up.
    const bool reportsErrors =
        !_inSetup && !_reloading && std::exchange(_checkedPersistence, persistence) != persistence;
    const auto reportError = [reportsErrors](const ORVATree* entry, const QString& message) {
        if (reportsErrors) {
            orvaSemanticError(entry).escaped(message);
        }
    };
    const auto findFields = [&](const ORVATree* fields, ORVAModule* module, const QString& prefix) {
        for (const QString& name : fields->getValue().split(ORVATree::listSeparator(), Qt::SkipEmptyParts)) {
            ORVAField* field = module->lookupField(name);
            if (!field) {
                reportError(fields, QStringLiteral("Field not found: ") + name);
            } else if (!field->needsToBeStored()) {
                reportError(fields, QStringLiteral("Field not saveable: ") + name);
            } else {
                found.emplace_back(prefix + name, field);
            }
        }
    };
    for (const ORVATree* entry : persistence->children()) {
        if (entry->getName() == QLatin1String("fields")) {
            findFields(entry, this, QString());
        } else if (entry->getName() == QLatin1String("Module")) {
            ORVAModule* inner = module(entry->getValue());
            if (!inner) {
                reportError(entry, QStringLiteral("Module not found"));
                continue;
            }
            for (const ORVATree* fields : entry->children()) {
                if (fields->getName() == QLatin1String("fields")) {
                    findFields(fields, inner, entry->getValue() + QLatin1Char('.'));
                }
            }
        }
    }
    return found;
}

void ORVAMacroModule::storeMacroModulePersistentFields(ORVATree* tree)
{
    if (!tree) {
        return;
    }
    ORVATree* stored = tree->addTree(internalFieldsTag);
    for (const auto& [name, field] : persistentInnerFields()) {
        stored->addTree(name, field->stringValue());
    }
}

void ORVAMacroModule::restoreMacroModulePersistentFields(ORVATree* tree)
{
    const ORVATree* stored = tree ? tree->findLocal(internalFieldsTag) : nullptr;
    if (!stored) {
        return;
    }
    const QList<ORVAField*> fields = storedInnerFields();
    for (const ORVATree* entry : stored->children()) {
        ORVAField* const field = lookupField(entry->getName());
        if (fields.contains(field)) {
            field->setStringValue(entry->getValue());
        }
    }
}

QList<ORVAField*> ORVAMacroModule::storedInnerFields()
{
    QList<ORVAField*> fields;
    for (const auto& [name, field] : persistentInnerFields()) {
        fields.append(field);
    }
    return fields;
}

// --- windows, menu, files --------------------------------------------------------------------------------------------

ORVATreePtr ORVAMacroModule::findWindowTreeWithName(const QString& name)
{
    // Opening a window may reload the module; the network stays as it is under it.
    const QScopedValueRollback<bool> keepNetwork(_dontReloadNetwork, true);
    return ORVAModule::findWindowTreeWithName(name);
}

QMenu* ORVAMacroModule::createContextMenu()
{
    QMenu* menu = ORVAModule::createContextMenu();
    menu->addSeparator();
    if (!_scriptOnly) {
        menu->addAction(tr("Show Internal Network"), this, &ORVAMacroModule::showInternalNetwork);
    }
    menu->addAction(tr("Open Macro Module Script File"), this, &ORVAMacroModule::openModuleScriptFile);
    if (!_scriptOnly) {
        menu->addAction(tr("Open Macro Module Network File"), this, &ORVAMacroModule::loadMacroModuleAsDocument);
    }
    return menu;
}

void ORVAMacroModule::openModuleScriptFile()
{
    if (const ORVATree* external = _tree->findLocal(externalDefinitionTag)) {
        orvaPrefs->openFileAtPath(external->getValue(), -1, this);
    } else {
        orvaSemanticError(_tree).escaped(fullName() + QStringLiteral(" has no .script file"));
    }
}

void ORVAMacroModule::loadMacroModuleAsDocument()
{
    if (const ORVATree* external = _tree->findLocal(externalDefinitionTag)) {
        orvaPrefs->openFileAtPath(orvaReplaceExtensionOfFile(external->getValue(), QStringLiteral("orva")));
    } else {
        orvaSemanticError(_tree).escaped(fullName() + QStringLiteral(" has no network (.orva) file"));
    }
}

#include "moc_ORVAMacroModule.cpp"
