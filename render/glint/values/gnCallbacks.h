#pragma once

#include "gnFailure.h"
#include "gnOutputs.h"

#include <array>

/// Numbered callbacks, each with its user's data. A number out of range aborts with a message that names `caller`.
template <class Function, int count> class gnCallbacks
{
public:
    struct Slot
    {
        Function function = nullptr;
        void* userData = nullptr;
    };

    void set(int number, Function function, void* userData, const char* caller)
    {
        _slots[checked(number, caller)] = {function, userData};
    }

    void get(int number, Function* function, void** userData, const char* caller) const
    {
        const Slot& slot = at(number, caller);
        gnStore(function, slot.function);
        gnStore(userData, slot.userData);
    }

    const Slot& at(int number, const char* caller) const { return _slots[checked(number, caller)]; }

private:
    static int checked(int number, const char* caller)
    {
        if (number < 0 || number >= count) {
            gnAbort("error in %s: unknown callback type %d selected.\n", caller, number);
        }
        return number;
    }

    std::array<Slot, count> _slots{};
};
