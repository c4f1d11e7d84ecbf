#pragma once

#include "SMLRay.h"

#include <algorithm>

/// A volume that a ray may hit.
class SMLBound
{
public:
    virtual ~SMLBound() = default;

    /// Gives the distances from the ray's start at which it enters and leaves, 0 as entry for a start inside.
    /// On a miss both stay as they are.
    virtual bool probe(const SMLRay& ray, float& entry, float& exit) const = 0;
};

/// A box along the axes.
class SMLBoxBound : public SMLBound
{
public:
    SMLBoxBound(const SMLVec3f& centre, const SMLVec3f& halfExtents) : _centre(centre), _halfExtents(halfExtents)
    {
        ComputeMinMax();
    }

    void ComputeMinMax()
    {
        _min = _centre - _halfExtents;
        _max = _centre + _halfExtents;
    }

    bool probe(const SMLRay& ray, float& entry, float& exit) const override
    {
        float first = 0;
        float last = ray.length;
        for (int axis = 0; axis < 3; ++axis) {
            const float start = ray.start[axis];
            const float step = ray.direction[axis];
            if (std::isnan(start) || std::isnan(step) || (step == 0 && (start < _min[axis] || start > _max[axis]))) {
                return false;
            }
            if (step != 0) {
                const float toMin = (_min[axis] - start) / step;
                const float toMax = (_max[axis] - start) / step;
                first = std::max(first, std::min(toMin, toMax));
                last = std::min(last, std::max(toMin, toMax));
            }
        }
        if (!(first <= last)) {
            return false;
        }
        entry = first;
        exit = last;
        return true;
    }

private:
    SMLVec3f _centre;
    SMLVec3f _halfExtents;
    SMLVec3f _min;
    SMLVec3f _max;
};
