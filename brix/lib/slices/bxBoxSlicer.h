#pragma once

#include "SMLVec3f.h"
#include "TBox3D.h"

#include <cstdint>

/// Parallel planes: normal . x = origin + i * step for i from first to last, nearest first.
struct bxSliceStack
{
    double getDistance(int64_t index) const { return origin + double(index) * step; }

    SMLVec3f normal;
    double origin = 0;
    double step = 1;
    int64_t first = 0;
    int64_t last = -1;
};

/// Cuts a box with planes of one normal.
///
/// Boxes that touch get exactly the same vertices on their common edges, so their polygons neither overlap nor leave a
/// gap. A plane in their common face cuts only the box that the normal points into.
class bxBoxSlicer
{
public:
    static constexpr int maxVertices = 6;

    bxBoxSlicer(const bxFloatBox& box, const SMLVec3f& normal);

    /// Of normal . x over the box.
    double getMinDistance() const;
    double getMaxDistance() const;
    /// Writes the polygon in the plane normal . x = distance, and returns the number of its vertices, which may be 0.
    int cut(double distance, SMLVec3f* vertices) const;

private:
    bxFloatBox _box;
    double _distances[8];
};
