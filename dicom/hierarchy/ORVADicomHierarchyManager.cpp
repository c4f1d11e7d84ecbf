#include "ORVADicomHierarchyManager.h"

#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"

ORVADicomHierarchyManager* ORVADicomHierarchyManager::_self = nullptr;

ORVADicomHierarchyManager::ORVADicomHierarchyManager() : QObject(orvaGlobalParent())
{
    connect(
        ORVAPrefs::self(), &ORVAPrefs::globalTreeReloadedInternal, this, &ORVADicomHierarchyManager::updateGlobalTree);
}

void ORVADicomHierarchyManager::init()
{
    if (!_self) {
        _self = new ORVADicomHierarchyManager;
    }
}

void ORVADicomHierarchyManager::cleanup()
{
    delete std::exchange(_self, nullptr);
}

ORVADicomScope* ORVADicomHierarchyManager::getScope(const QString& name) const
{
    const int index = available().lastIndexOf(name);
    return index < 0 ? nullptr : _scopes[size_t(index)].get();
}

QStringList ORVADicomHierarchyManager::available() const
{
    QStringList names;
    for (const ORVADicomScope* scope : _scopes) {
        names.append(scope->name());
    }
    return names;
}

ORVASmartPtr<ORVADicomScope> ORVADicomHierarchyManager::parseScope(ORVATree* definition, int level)
{
    ORVASmartPtr<ORVADicomScope> scope = new ORVADicomScope(definition, level);
    for (ORVATree* child : definition->children()) {
        const QString tag = child->getName().toLower();
        if (tag == QLatin1String("tag")) {
            scope->addEntry(ORVADicomScopeEntry(child->getValue()));
        } else if (tag == QLatin1String("tree") && scope->childScope()) {
            orvaSemanticWarning(child) << "only one child tree allowed";
        } else if (tag == QLatin1String("tree")) {
            scope->setChildScope(parseScope(child, level + 1));
        }
    }
    return scope;
}

void ORVADicomHierarchyManager::updateGlobalTree()
{
    _scopes.clear();
    ORVATreeVector definitions;
    if (const ORVATree* global = ORVAPrefs::self()->globalTree()) {
        global->findAllLocal(definitions, QStringLiteral("DicomTree"), QString(), ORVATree::MatchName, false, false);
    }
    for (ORVATree* definition : definitions) {
        addScope(definition);
    }
}

#include "moc_ORVADicomHierarchyManager.cpp"
