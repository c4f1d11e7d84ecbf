#pragma once

#include "SMLVec3f.h"
#include "TTuple3.h"

/// Base of the walks that follow the view.
class bxOctreeTraverser
{
public:
    /// By the signs of a direction: bits 0, 1 and 2 of the row are set for a negative x, y and z.
    static constexpr int s_nodeOrder[8][8] = {
        {0, 1, 2, 3, 4, 5, 6, 7}, {1, 0, 5, 4, 3, 2, 7, 6}, {2, 3, 0, 1, 6, 7, 4, 5}, {3, 2, 7, 6, 1, 0, 5, 4},
        {4, 5, 0, 1, 6, 7, 2, 3}, {5, 7, 1, 3, 4, 6, 0, 2}, {6, 7, 2, 3, 4, 5, 0, 1}, {7, 6, 5, 4, 3, 2, 1, 0}};

    /// The eight children from back to front, for the direction towards the eye.
    static const int* getViewDependentNodeOrder(const SMLVec3f& direction)
    {
        return s_nodeOrder[(direction.x < 0) + 2 * (direction.y < 0) + 4 * (direction.z < 0)];
    }
    static const int* getViewDependentNodeOrder(const bxInt3& direction)
    {
        return getViewDependentNodeOrder(SMLVec3f(float(direction.x), float(direction.y), float(direction.z)));
    }

    virtual ~bxOctreeTraverser() = default;
};
