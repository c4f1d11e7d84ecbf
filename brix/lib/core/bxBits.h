#pragma once

#include "SMLVec3f.h"

#include <cstdint>

/// The smallest b with 2^b >= n; 0 for n below 2.
constexpr int bxCeilLog2(int64_t n)
{
    return n < 2 ? 0 : 64 - __builtin_clzll(uint64_t(n - 1));
}

constexpr bool bxIsPowerOfTwo(int64_t n)
{
    return n > 0 && (n & (n - 1)) == 0;
}

/// 2^bxCeilLog2(maxValue) - 1. For a power of two that is one less than maxValue: whoever shifts or indexes by
/// this mask lets larger values count as the largest.
constexpr int bxGetValueMask(int maxValue)
{
    return int((int64_t(1) << bxCeilLog2(maxValue)) - 1);
}

/// 0, 2 or 4 when z, y or x is the largest component (ties go in that order), plus 1 when it is negative.
inline int bxGetMajorAxisDirection(const SMLVec3f& direction)
{
    const float x = std::abs(direction.x);
    const float y = std::abs(direction.y);
    const float z = std::abs(direction.z);
    const int axis = x > y && x > z ? 0 : y > z ? 1 : 2;
    return 2 * (2 - axis) + (direction[axis] < 0);
}
