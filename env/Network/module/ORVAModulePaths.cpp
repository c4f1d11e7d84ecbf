// Where a module lies, and the variables in its file names.

#include "ORVABasics.h"
#include "ORVAModule.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"

QString ORVAModule::localPath() const
{
    if (!_tree) {
        return {};
    }
    const ORVATree* external = _tree->findLocal(QStringLiteral("externalDefinition"));
    return orvaStringRemoveLastPathComponent(external ? external->getValue() : _tree->getFile());
}

QString ORVAModule::networkPath() const
{
    return _owner ? _owner->localPath() : QString();
}

QMap<QString, QString> ORVAModule::pathVariables() const
{
    QMap<QString, QString> variables = {
        {QStringLiteral("LOCAL"), localPath()},
        {QStringLiteral("MODULES"), orvaPrefs->variable(QStringLiteral("ModulePath"))}};
    const QString network = networkPath();
    if (!network.isEmpty()) {
        variables.insert(QStringLiteral("NETWORK"), network);
    }
    return variables;
}

QString ORVAModule::expandFilename(const QString& file)
{
    return orvaPrefs->expandFilename(file, pathVariables());
}

QString ORVAModule::unexpandFilename(const QString& file)
{
    QMap<QString, QString> variables = pathVariables();
    // A network without a file has the working directory, which is another one once it is saved or started again.
    if (_owner && _owner->filename().isEmpty()) {
        variables.remove(QStringLiteral("NETWORK"));
    }
    return orvaPrefs->unexpandFilename(file, variables);
}

QString ORVAModule::libraryName() const
{
    const ORVATree* dll = _tree->findLocalNoCase(QStringLiteral("dll"));
    return dll ? dll->getValue() : QString();
}
