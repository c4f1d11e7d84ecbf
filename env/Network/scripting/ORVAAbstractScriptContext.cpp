/*
 * Holds the module as both QObject parent and owner, and gives the optional functions defaults
 * that report nothing found, so a language without command handlers need not override them.
 */
#include "ORVAAbstractScriptContext.h"

ORVAAbstractScriptContext::ORVAAbstractScriptContext(
    QObject* parent, const QList<QObject*>*, ORVAScriptWrapperFactory*, const QStringList&)
    : QObject(parent), _owner(parent)
{
}

QString ORVAAbstractScriptContext::getObjectSourceFileAndLine(const QString&)
{
    return {};
}

bool ORVAAbstractScriptContext::createCommandHandler(const QString&, const QString&, const QMap<QString, QString>&)
{
    return false;
}

QObject* ORVAAbstractScriptContext::commandHandler(const QString&)
{
    return nullptr;
}

#include "moc_ORVAAbstractScriptContext.cpp"
