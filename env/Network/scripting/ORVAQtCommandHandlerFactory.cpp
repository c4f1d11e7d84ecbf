/*
 * Keeps one shared table of creators by class name, from which the script language "qt" makes its
 * command handlers. self() is null before init() and after cleanup(), which also drops the
 * creators; init() may then run again.
 */
#include "ORVAQtCommandHandlerFactory.h"

#include "ORVAModule.h"
#include "ORVAQtCommandHandler.h"

ORVAQtCommandHandlerFactory* ORVAQtCommandHandlerFactory::_self = nullptr;

ORVAQtCommandHandler::ORVAQtCommandHandler(ORVAModule* module) : QObject(module), _module(module) {}

void ORVAQtCommandHandlerFactory::init()
{
    if (!_self) {
        _self = new ORVAQtCommandHandlerFactory;
    }
}

void ORVAQtCommandHandlerFactory::cleanup()
{
    delete _self;
    _self = nullptr;
}

void ORVAQtCommandHandlerFactory::addCommandHandler(const QString& className, ORVAQtCommandHandlerCreatorBase* creator)
{
    _creators[className].reset(creator);
}

bool ORVAQtCommandHandlerFactory::hasCommandHandler(const QString& className) const
{
    return _creators.value(className) != nullptr;
}

ORVAQtCommandHandler* ORVAQtCommandHandlerFactory::createCommandHandler(const QString& className, ORVAModule* module)
{
    // The copied shared pointer keeps the creator alive during create(), even if its class is
    // registered anew meanwhile.
    const auto creator = _creators.value(className);
    return creator ? creator->create(module) : nullptr;
}

#include "moc_ORVAQtCommandHandler.cpp"
