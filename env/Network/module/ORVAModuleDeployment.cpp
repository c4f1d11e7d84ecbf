// What must be delivered along with a module.

#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleDependency.h"
#include "ORVANetwork.h"
#include "ORVAUtils.h"

bool ORVAModule::checkForStdDistribution()
{
    bool isStandard = _tree->getFile().isEmpty() || _tree->getModuleDistrib() == QLatin1String("std");
    if (!isStandard) {
        orvaSemanticError(_tree).escaped(QStringLiteral("Non std module ") + _type);
    }
    ORVANetwork* inner = network();
    if (inner && !inner->checkForStdDistribution()) {
        isStandard = false;
        orvaSemanticError(_tree).escaped(QStringLiteral("used inside of ") + _type);
    }
    return isStandard;
}

void ORVAModule::collectInlineJavaScript(ORVATree* tree, ORVAModuleDependency& dependency)
{
    for (ORVATree* entry : tree->children()) {
        if (entry->count() > 0) {
            collectInlineJavaScript(entry, dependency);
        } else if (
            entry->getName().endsWith(QLatin1String("command"), Qt::CaseInsensitive) &&
            entry->getValue().startsWith(QLatin1String("js:"))) {
            dependency.addScriptFile(entry->getFile());
        }
    }
}

void ORVAModule::collectDependencies(ORVAModuleDependency& dependency)
{
    collectInlineJavaScript(_tree, dependency);
    const QString library = libraryName();
    if (!library.isEmpty()) {
        dependency.addDll(library);
    }
    if (!_tree->getFile().isEmpty()) {
        dependency.addDir(orvaStringRemoveLastPathComponent(_tree->getFile()));
    }
    dependency.addModule(_type);
    if (const ORVATree* commands = _tree->findLocalNoCase(QStringLiteral("Commands"))) {
        for (const ORVATree* entry : commands->children()) {
            if (orvaStringEqual(entry->getName(), QStringLiteral("source"))) {
                dependency.addDir(orvaStringRemoveLastPathComponent(entry->getValue()));
                dependency.addScriptFile(entry->getValue());
            }
        }
    }
    if (const ORVATree* deployment = _tree->findLocalNoCase(QStringLiteral("Deployment"))) {
        for (const ORVATree* entry : deployment->children()) {
            const QString& value = entry->getValue();
            if (entry->getName() == QLatin1String("directory")) {
                dependency.addDir(value);
            } else if (entry->getName() == QLatin1String("DLL")) {
                dependency.addDll(value);
            } else if (entry->getName() == QLatin1String("module") && !dependency.hasModule(value)) {
                ORVANetwork temporary(this);
                // The entry may spell the type in another way.
                ORVAModule* module = temporary.createModule(value);
                if (module && !dependency.hasModule(module->type())) {
                    module->collectDependencies(dependency);
                }
            }
        }
    }
    if (ORVANetwork* inner = network()) {
        inner->collectDependencies(dependency);
    }
}

QMap<QString, QVariant> ORVAModule::getDependency()
{
    ORVAModuleDependency dependency;
    collectDependencies(dependency);
    return {
        {QStringLiteral("dlls"), dependency.dlls()},
        {QStringLiteral("dirs"), dependency.dirs()},
        {QStringLiteral("modules"), dependency.modules()},
        {QStringLiteral("scriptFiles"), dependency.scriptFiles()}};
}
