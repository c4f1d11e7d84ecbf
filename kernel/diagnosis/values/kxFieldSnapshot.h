#pragma once

#include "kxRuntimeType.h"
#include "kxTypeDefs.h"

#include <string>

namespace kx {

/// One field as it was at some moment.
struct FieldSnapshot
{
    std::string value;
    std::string name;
    const RuntimeType* type = nullptr;
    KXint64 numEnumItems = 0;

    bool operator==(const FieldSnapshot& other) const
    {
        return value == other.value && name == other.name && type == other.type && numEnumItems == other.numEnumItems;
    }
};

} // namespace kx
