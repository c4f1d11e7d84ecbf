#include "ORVANetworkCommands.h"

#include "ORVAField.h"
#include "ORVAFieldOwner.h"
#include "ORVAInventorModule.h"
#include "ORVAModuleGroup.h"
#include "ORVANetwork.h"
#include "ORVASoNodeField.h"

ORVAFieldConnectCmd::ORVAFieldConnectCmd(ORVAField* field, ORVAField* source) : _field(field), _source(source) {}

void ORVAFieldConnectCmd::execute()
{
    if (_field && _source) {
        _field->connectFromUndoable(_source);
    }
}

ORVAFieldDisconnectCmd::ORVAFieldDisconnectCmd(ORVAField* field) : _field(field)
{
    if (field->needsToBeStored() && !field->isSecret()) {
        _value = field->stringValue();
    }
}

void ORVAFieldDisconnectCmd::execute()
{
    if (_field) {
        _field->disconnectUndoable();
    }
    if (_field && _value) {
        _field->setStringValue(*_value);
    }
}

ORVAFieldSetStringValue::ORVAFieldSetStringValue(ORVAField* field, const QString& value) : _field(field), _value(value)
{
}

void ORVAFieldSetStringValue::execute()
{
    if (!_field) {
        return;
    }
    if (!_field->isValueUndoable() && _field->owner()) {
        _field->owner()->fieldSetStringValueUndoable(_field, _value);
    } else {
        // The field itself goes through its owner.
        _field->setStringValue(_value);
    }
}

ORVAFieldConnectAtIndexCmd::ORVAFieldConnectAtIndexCmd(ORVAField* source, ORVAInventorModule* module, int index)
    : _source(source), _module(module), _index(index)
{
}

void ORVAFieldConnectAtIndexCmd::execute()
{
    if (_source && _module && _index >= 0 && _index < _module->inputFields().size()) {
        _module->inputFields().at(_index)->connectFromUndoable(_source);
    }
}

ORVARemoveChildCmd::ORVARemoveChildCmd(ORVAField* source, ORVAInventorModule* module, int child)
    : _source(source), _module(module), _child(child)
{
}

void ORVARemoveChildCmd::execute()
{
    if (!_source || !_module) {
        return;
    }
    // Changes without undo may have moved it.
    if (_child < _module->getNumChildren() && _module->childAtIndex(_child)->connectedField() == _source) {
        _module->removeChildAtIndex(_child);
    } else {
        _module->removeChild(_source);
    }
}

ORVAAddModuleCmd::ORVAAddModuleCmd(ORVAModule* module, ORVANetwork* network)
    : _module(module), _network(network), _group(module->group())
{
}

ORVAAddModuleCmd::~ORVAAddModuleCmd()
{
    if (_module) {
        _module->deleteYourself();
    }
}

void ORVAAddModuleCmd::execute()
{
    if (!_module || !_network) {
        return;
    }
    ORVAModule* module = _module;
    _module.clear();
    _network->addModuleFromUndoManager(module);
    if (_group) {
        _group->addModule(module);
    }
}

ORVARemoveModuleCmd::ORVARemoveModuleCmd(ORVAModule* module, ORVANetwork* network) : _module(module), _network(network)
{
}

void ORVARemoveModuleCmd::execute()
{
    if (_module && _network) {
        _network->internalRemoveModule(_module, true);
    }
}
