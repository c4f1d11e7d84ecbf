#pragma once

#include "ORVANetworkExport.h"

#include <QMap>
#include <QString>
#include <QStringList>

#include <memory>

class QObject;

/// Makes the objects through which scripts reach a native class; ORVAScriptWrapperFactory owns it.
class ORVANETWORK_EXPORT ORVAScriptWrapperCreatorBase
{
public:
    virtual ~ORVAScriptWrapperCreatorBase() = default;
    virtual QObject* create(const QString& className, void* object) = 0;
};

template <class Wrapper> class ORVAScriptWrapperCreator : public ORVAScriptWrapperCreatorBase
{
public:
    QObject* create(const QString&, void* object) override { return new Wrapper(object); }
};

/// The script wrappers of classes that are no QObjects, by class name.
class ORVANETWORK_EXPORT ORVAScriptWrapperFactory
{
public:
    static void init();
    static void cleanup();
    static ORVAScriptWrapperFactory* self() { return _self; }

    /// Takes the creator; one registered before for the class is deleted.
    void addWrapper(const QString& className, ORVAScriptWrapperCreatorBase* creator);
    /// Null when the class has no wrapper.
    QObject* create(const QString& className, void* object);
    QStringList wrappers() const { return _creators.keys(); }

private:
    static ORVAScriptWrapperFactory* _self;

    QMap<QString, std::shared_ptr<ORVAScriptWrapperCreatorBase>> _creators;
};
