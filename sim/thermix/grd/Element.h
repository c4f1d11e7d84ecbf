#pragma once

#include <cstdint>

namespace grd {

/// An element of a grid by its lowest corner, in steps of the finest level; or that node. Level 0 is the whole grid.
struct Element
{
    int16_t x;
    int16_t y;
    int16_t z;
    int16_t level;
};
} // namespace grd
