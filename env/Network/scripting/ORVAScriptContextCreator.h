#pragma once

#include "ORVANetworkExport.h"

#include <QList>
#include <QString>
#include <QStringList>

class ORVAAbstractScriptContext;
class ORVAScriptWrapperFactory;
class QObject;

/// Makes the contexts of one script language; ORVAScriptContextFactory owns it.
class ORVANETWORK_EXPORT ORVAScriptContextCreatorBase
{
public:
    virtual ORVAAbstractScriptContext* create(
        QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
        const QStringList& importPaths) = 0;
    virtual ~ORVAScriptContextCreatorBase() = default;
};

template <class Context> class ORVAScriptContextCreator : public ORVAScriptContextCreatorBase
{
public:
    ORVAAbstractScriptContext* create(
        QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
        const QStringList& importPaths) override
    {
        return new Context(parent, globalObjects, wrapperFactory, importPaths);
    }
};

/// Stands in for a language until its library is loaded, which the first request does.
class ORVANETWORK_EXPORT ORVAScriptContextCreatorProxy : public ORVAScriptContextCreatorBase
{
public:
    ORVAScriptContextCreatorProxy(const QString& extension, const QString& library);
    ORVAAbstractScriptContext* create(
        QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
        const QStringList& importPaths) override;

private:
    QString _extension;
    QString _library;
};
