/*
 * Keeps one creator for each class name; self() is null before init() and after cleanup().
 */
#include "ORVAScriptWrapperFactory.h"

ORVAScriptWrapperFactory* ORVAScriptWrapperFactory::_self = nullptr;

void ORVAScriptWrapperFactory::init()
{
    if (!_self) {
        _self = new ORVAScriptWrapperFactory;
    }
}

void ORVAScriptWrapperFactory::cleanup()
{
    delete _self;
    _self = nullptr;
}

void ORVAScriptWrapperFactory::addWrapper(const QString& className, ORVAScriptWrapperCreatorBase* creator)
{
    _creators[className].reset(creator);
}

QObject* ORVAScriptWrapperFactory::create(const QString& className, void* object)
{
    // An unknown name yields an empty pointer and adds no entry to the map.
    const auto creator = _creators.value(className);
    return creator ? creator->create(className, object) : nullptr;
}
