#pragma once

#include "grd/Element.h"
#include "ThermixExport.h"

namespace grd {

/// The work that a traversal does for each element. What it throws reaches the caller of the traversal.
class THERMIX_EXPORT Callback
{
public:
    virtual ~Callback() = default;
    virtual void exec(const Element& element) = 0;
};
} // namespace grd
