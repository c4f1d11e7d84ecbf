#pragma once

#include "TTuple3.h"

/// The voxels from min up to, but without, max.
template <class T> struct TBox3D
{
    using Tuple = TTuple3<T>;

    constexpr TBox3D() = default;
    constexpr TBox3D(const Tuple& start, const Tuple& end) : min(start), max(end) {}
    constexpr TBox3D(T x0, T y0, T z0, T x1, T y1, T z1) : min(x0, y0, z0), max(x1, y1, z1) {}
    template <class Other> constexpr explicit TBox3D(const TBox3D<Other>& other) : min(other.min), max(other.max) {}

    bool operator==(const TBox3D& other) const { return min == other.min && max == other.max; }
    bool operator!=(const TBox3D& other) const { return !(*this == other); }

    bool isEmpty() const { return max.x <= min.x || max.y <= min.y || max.z <= min.z; }
    Tuple getExtent() const { return max - min; }
    bxFloat3 getCenter() const { return (bxFloat3(min) + bxFloat3(max)) / 2; }
    /// Bits 0, 1 and 2 of the index choose the upper end in x, y and z.
    bxFloat3 getCorner(int index) const
    {
        return bxFloat3(Tuple(index & 1 ? max.x : min.x, index & 2 ? max.y : min.y, index & 4 ? max.z : min.z));
    }

    /// Empty, but not necessarily zero, when they don't meet.
    TBox3D intersection(const TBox3D& other) const
    {
        return {Tuple::maximum(min, other.min), Tuple::minimum(max, other.max)};
    }
    /// The box that many levels coarser; both ends round down.
    TBox3D operator>>(int levels) const { return {min >> levels, max >> levels}; }

    Tuple min;
    Tuple max;
};

using bxIntBox = TBox3D<int>;
using bxFloatBox = TBox3D<float>;
