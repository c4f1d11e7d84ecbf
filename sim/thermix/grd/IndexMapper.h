#pragma once

#include "grd/Element.h"
#include "ThermixExport.h"

namespace grd {

/// Numbers the nodes of a grid.
class THERMIX_EXPORT IndexMapper
{
public:
    virtual ~IndexMapper() = default;

    virtual int globalIndex(const Element& node) const = 0;
    /// Bits 0, 1 and 2 of the local index choose the element's upper end along x, y and z.
    virtual int localToGlobal(const Element& element, int localIndex) const = 0;
};
} // namespace grd
