#pragma once

#include "SMLVec3f.h"

/// The points x with normal . x = d. The constructors bring the normal to length 1.
struct SMLPlane
{
    SMLPlane() = default;
    SMLPlane(const SMLVec3f& direction, const SMLVec3f& point) : normal(direction.Normalized()), d(normal.Dot(point)) {}
    /// The normal points along (b - a) x (c - a).
    SMLPlane(const SMLVec3f& a, const SMLVec3f& b, const SMLVec3f& c) : SMLPlane((b - a).Cross(c - a), a) {}

    /// Positive on the side that the normal points to.
    float Distance(const SMLVec3f& point) const { return normal.Dot(point) - d; }

    SMLVec3f normal;
    float d = 0;
};
