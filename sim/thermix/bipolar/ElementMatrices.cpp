#include "bipolar/ElementMatrices.h"

namespace kx {

// An entry depends only on the axes along which its two corners differ, which are the bits of i ^ j.

ElementMatrices::ElementMatrices()
{
    constexpr double divisors[8] = {27, 54, 54, 108, 54, 108, 108, 216};
    for (int i = 0; i < 8; ++i) {
        for (int j = 0; j < 8; ++j) {
            mass[i][j] = float(1 / divisors[i ^ j]);
        }
    }
}

bool ElementMatrices::setElementSize(float hx, float hy, float hz)
{
    if (hx == 0 || hy == 0 || hz == 0) {
        return false;
    }
    // Along each axis: the cross-section over the length.
    const double x = double(hy) * hz / hx;
    const double y = double(hx) * hz / hy;
    const double z = double(hx) * hy / hz;
    const double entries[8] = {
        (x + y + z) / 9,          // the same corner
        (y + z - 2 * x) / 18,     // x
        (x + z - 2 * y) / 18,     // y
        (z - 2 * x - 2 * y) / 36, // x and y
        (x + y - 2 * z) / 18,     // z
        (y - 2 * x - 2 * z) / 36, // x and z
        (x - 2 * y - 2 * z) / 36, // y and z
        -(x + y + z) / 36};
    for (int i = 0; i < 8; ++i) {
        for (int j = 0; j < 8; ++j) {
            stiffness[i][j] = float(entries[i ^ j]);
        }
    }
    return true;
}
} // namespace kx
