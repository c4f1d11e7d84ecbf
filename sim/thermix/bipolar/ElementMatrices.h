#pragma once

#include "ThermixExport.h"

namespace kx {

/// The matrices of one trilinear brick. Bits 0, 1 and 2 of a corner's number choose the upper end along x, y and z.
struct THERMIX_EXPORT ElementMatrices
{
    ElementMatrices();

    /// Fills the stiffness. False, changing nothing, when a side is 0.
    bool setElementSize(float hx, float hy, float hz);

    float stiffness[8][8] = {};
    /// Of the unit cube.
    float mass[8][8];
};
} // namespace kx
