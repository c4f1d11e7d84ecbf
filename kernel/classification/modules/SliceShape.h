#pragma once

#include "SliceReader.h"

namespace kx {

/// What the areas of its materials don't tell about a slice of a patient. Areas are in cm².
struct SliceShape
{
    float enclosed = 0;  ///< tissue with bone on both sides, in its row and in its column: a brain
    float even = 0;      ///< what is dense and much like its neighbour, as organs are and noise is not
    bool isPair = false; ///< the two largest pieces are of like size, and each has bone
    bool touchesBorder = false;
};

/// Of the slice that was read last.
SliceShape shapeOf(const SliceReader& slice);

} // namespace kx
