// How a network finds out what a type name means, and makes a module of it.

#include "ORVAFile.h"
#include "ORVAInvalidModule.h"
#include "ORVAInventorModule.h"
#include "ORVAKXModule.h"
#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVANetwork.h"
#include "ORVAODLParser.h"
#include "ORVAPrefs.h"

#include <memory>

namespace {

/// Far above what people nest, far below what the stack bears.
constexpr int maximumNesting = 100;

bool isScriptPath(const QString& type)
{
    return type.endsWith(QLatin1String(".script"));
}

/// What a file names as a type must not reach out of the network's directory.
bool isPlainTypeName(const QString& type)
{
    return !type.contains(QLatin1Char('/')) && !type.contains(QLatin1Char('\\')) && !isScriptPath(type);
}

} // namespace

bool ORVANetwork::isMacroRefused(const QString& type, const QString& file)
{
    if (!_owner) {
        return false;
    }
    const QString definitionFile = ORVAMacroModule::resolvedFile(file);
    QStringList stack;
    bool recursive = false;
    for (ORVAMacroModule* macro = _owner; macro; macro = macro->parent()) {
        stack.append(macro->fullName());
        const bool same =
            macro->type() == type || (!definitionFile.isEmpty() && macro->definitionFile() == definitionFile);
        recursive = recursive || (same && macro->role() != ORVAMacroModule::NetworkMacro);
    }
    if (!recursive && stack.size() < maximumNesting) {
        return false;
    }
    if (recursive) {
        orvaError("ORVANetwork")
            .escaped(QStringLiteral("Tried to create MacroModule recursively, this is not possible: ") + type);
    } else {
        orvaError("ORVANetwork").escaped(QStringLiteral("MacroModules are nested too deeply to create ") + type);
    }
    orvaError("ORVANetwork").escaped(QStringLiteral("creation stack: ") + stack.join(QLatin1Char(',')));
    return true;
}

ORVAModule* ORVANetwork::makeModule(QString& type, bool createInvalid, bool hasMacroTree)
{
    if (hasMacroTree) {
        return isMacroRefused(QString(), QString()) ? nullptr : new ORVAMacroModule(this);
    }
    QString macroFile;
    if (isScriptPath(type)) {
        macroFile = type;
    } else if (const ORVATree* definition = ORVAModuleDatabase::self()->findUpdatedModule(type)) {
        type = definition->getValue();
        const QString& kind = definition->getName();
        if (kind == QLatin1String("KXModule")) {
            return new ORVAKXModule(this);
        }
        if (kind == QLatin1String("InventorModule")) {
            return new ORVAInventorModule(this);
        }
        if (kind != QLatin1String("MacroModule")) {
            orvaWarning("ORVANetwork").escaped(QStringLiteral("Module type not known: ") + kind);
            return nullptr;
        }
        const ORVATree* external = definition->findLocal(QStringLiteral("externalDefinition"));
        macroFile = external ? external->getValue() : QString();
    } else {
        macroFile = localPath() + QLatin1Char('/') + type + QLatin1String(".script");
        if (!ORVAFile::exists(macroFile)) {
            orvaError("ORVANetwork").escaped(QStringLiteral("Module not found in database or locally: ") + type);
            return createInvalid ? new ORVAInvalidModule(this) : nullptr;
        }
    }
    return isMacroRefused(type, macroFile) ? nullptr : new ORVAMacroModule(this);
}

ORVAModule* ORVANetwork::internalAddModule(
    const QString& type, ORVATree* stored, ORVAModuleNameTable* nameTable, bool createInvalid, ORVATree* macroTree,
    bool append)
{
    const CreationScope creating;
    if (nameTable && !isPlainTypeName(type)) {
        orvaError("ORVANetwork").escaped(QStringLiteral("A network file may not name a path as module type: ") + type);
        return nullptr;
    }
    QString moduleType = type;
    ORVAModule* module = makeModule(moduleType, createInvalid, macroTree != nullptr);
    if (!module) {
        return nullptr;
    }
    addModule(module, append);
    if (_visualsCreated) {
        module->visual();
    }
    if (macroTree) {
        if (macroTree->getValue().isEmpty()) {
            macroTree->setValue(type);
        }
        moduleType = macroTree->getValue();
        static_cast<ORVAMacroModule*>(module)->setExternalTree(macroTree);
    }
    module->setup(moduleType, stored);
    if (!module->_inNetwork) {
        // Its init command removed it.
        module->removeFieldListeners();
        return nullptr;
    }
    const ORVATree* fields = nameTable && stored ? stored->findLocalNoCase(QStringLiteral("fields")) : nullptr;
    if (const ORVATree* name = fields ? fields->findLocal(QStringLiteral("instanceName")) : nullptr) {
        nameTable->insert(name->getValue(), module);
    }
    enterModuleName(module);
    emit moduleAdded(module);
    return module;
}

ORVAModule* ORVANetwork::finishCreation(ORVAModule* module)
{
    if (module) {
        module->setupFinished();
        emitSelectionChanged();
    }
    return module;
}

void ORVANetwork::freeRemovedModules()
{
    // A script may still hold the network of a macro that it has removed.
    if (!_owner || !_owner->isRemoved()) {
        ORVAModule::freeRemovedModules();
    }
}

ORVAModule* ORVANetwork::createModule(const QString& name)
{
    return createModule(name, nullptr);
}

ORVAModule* ORVANetwork::createModule(const QString& name, ORVATree* stored)
{
    freeRemovedModules();
    return finishCreation(internalAddModule(name, stored, nullptr, false, nullptr, false));
}

ORVAModule* ORVANetwork::createMacroModuleFromFile(const QString& file)
{
    const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
    parser->parseORVAODL(file);
    const ORVATreePtr tree = parser->getTree();
    if (tree->count() == 0) {
        orvaError("ORVANetwork")
            .escaped(
                QStringLiteral("MacroFromFile could not be created because the file ") +
                (ORVAFile::exists(file) ? QStringLiteral("was empty/not readable: ")
                                        : QStringLiteral("does not exist: ")) +
                file);
        return nullptr;
    }
    tree->setFile(file);
    freeRemovedModules();
    return finishCreation(internalAddModule(QStringLiteral("MacroFromFile"), nullptr, nullptr, false, tree, false));
}

ORVAModule* ORVANetwork::createMacroModuleFromString(const QString& string)
{
    const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
    parser->parseORVAODLString(string);
    const ORVATreePtr tree = parser->getTree();
    if (tree->count() == 0) {
        orvaError("ORVANetwork") << "MacroFromString could not be created because the string contained no ODL tags";
        return nullptr;
    }
    freeRemovedModules();
    return finishCreation(internalAddModule(QStringLiteral("MacroFromString"), nullptr, nullptr, false, tree, false));
}
