#pragma once

#include "ORVAField.h"

#include <functional>

/// Counts a field's changes and reacts to them. Must outlive the field or the test.
class FieldObserver
{
public:
    explicit FieldObserver(ORVAField* field, std::function<void(ORVAField*)> reaction = {})
        : _reaction(std::move(reaction))
    {
        field->addObserver(this, [](void* user, ORVAField* changed) {
            auto* const self = static_cast<FieldObserver*>(user);
            ++self->calls;
            if (self->_reaction) {
                self->_reaction(changed);
            }
        });
    }

    int calls = 0;

private:
    std::function<void(ORVAField*)> _reaction;
};
