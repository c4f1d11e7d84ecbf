#pragma once

#include "ORVANetworkExport.h"

#include <QHash>
#include <QString>

#include <memory>

class ORVAModule;
class ORVAQtCommandHandler;

class ORVANETWORK_EXPORT ORVAQtCommandHandlerCreatorBase
{
public:
    virtual ORVAQtCommandHandler* create(ORVAModule* module) = 0;
    virtual ~ORVAQtCommandHandlerCreatorBase() = default;
};

/// The classes that a "CommandHandler" of type "qt" can name.
class ORVANETWORK_EXPORT ORVAQtCommandHandlerFactory
{
public:
    virtual ~ORVAQtCommandHandlerFactory() = default;

    static void init();
    static void cleanup();
    static ORVAQtCommandHandlerFactory* self() { return _self; }

    /// Takes the creator; one registered before for the class is deleted.
    void addCommandHandler(const QString& className, ORVAQtCommandHandlerCreatorBase* creator);
    bool hasCommandHandler(const QString& className) const;
    /// Null when the class is unknown.
    ORVAQtCommandHandler* createCommandHandler(const QString& className, ORVAModule* module);

private:
    static ORVAQtCommandHandlerFactory* _self;

    QHash<QString, std::shared_ptr<ORVAQtCommandHandlerCreatorBase>> _creators;
};
