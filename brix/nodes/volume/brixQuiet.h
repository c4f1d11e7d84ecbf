#pragma once

#include <Inventor/fields/SoFieldContainer.h>

/// While it lives, changes of the node's fields cause no new frame. Sensors on the fields still hear of them.
class brixQuiet
{
public:
    explicit brixQuiet(SoFieldContainer& node) : _node(node), _wasNotifying(node.enableNotify(FALSE)) {}
    ~brixQuiet() { _node.enableNotify(_wasNotifying); }
    brixQuiet(const brixQuiet&) = delete;

private:
    SoFieldContainer& _node;
    const SbBool _wasNotifying;
};

/// Notifies nobody when the field has the value already.
template <class Field, class Value> void brixSetIfOther(Field& field, const Value& value)
{
    if (!(field.getValue() == value)) {
        field.setValue(value);
    }
}
