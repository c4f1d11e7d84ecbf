#pragma once

#include <initializer_list>

/// For getters with several results of which the caller may want only some.
template <typename Value, typename Source> void gnStore(Value* output, const Source& value)
{
    if (output) {
        *output = value;
    }
}

/// Stores values[0], values[1] and so on through those pointers that are not null.
template <typename Value, typename Values> void gnStoreEach(std::initializer_list<Value*> outputs, const Values& values)
{
    int index = 0;
    for (Value* output : outputs) {
        gnStore(output, values[index++]);
    }
}

/// For setters: the flag is raised when the value differs from the stored one.
template <typename Value, typename Flag> void gnChange(Value& stored, const Value& value, Flag& dirty)
{
    if (stored != value) {
        stored = value;
        dirty = 1;
    }
}
