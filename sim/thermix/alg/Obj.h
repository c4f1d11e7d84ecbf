#pragma once

#include "ThermixExport.h"

namespace alg {

/// The root of the value classes.
class THERMIX_EXPORT Obj
{
public:
    virtual ~Obj() = default;
    virtual void dummy() {}
};
} // namespace alg
