#pragma once

#include "BrixlibExport.h"
#include "SMLVec3f.h"

class bxRenderDataOctreeNode;

/// Finds the nodes that can't be seen. Points and planes are in the voxels of the leaves.
class BRIXLIB_EXPORT bxNodeCuller
{
public:
    virtual ~bxNodeCuller() = default;

    /// Sets or clears bxNodeFlag::culled, and returns the visible fraction from 0 to 1. Below a node that is culled
    /// or not inVOI the flag means nothing.
    virtual float cull(bxRenderDataOctreeNode* root) = 0;
    virtual bool isPointOutside(const SMLVec3f& point) const = 0;
};
