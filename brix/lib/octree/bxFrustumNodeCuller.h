#pragma once

#include "bxNodeCuller.h"
#include "SMLPlane.h"
#include "TTuple3.h"

#include <cstdint>
#include <vector>

/// Culls by three sets of planes, each of which may be empty.
class BRIXLIB_EXPORT bxFrustumNodeCuller : public bxNodeCuller
{
public:
    /// The normals point out of the view.
    void setFrustumPlanes(std::vector<SMLPlane> planes) { _frustumPlanes = std::move(planes); }
    /// The normals point to what is kept.
    void setClipPlanes(std::vector<SMLPlane> planes) { _clipPlanes = std::move(planes); }
    /// With any, only nodes that one of them cuts are visible.
    void setDrawPlanes(std::vector<SMLPlane> planes) { _drawPlanes = std::move(planes); }
    /// The volume's pad size: so many of its own voxels a node reaches beyond the upper end of its box.
    void setPadding(const bxInt3& padding) { _padding = padding; }

    float cull(bxRenderDataOctreeNode* root) override;
    /// Of the frustum.
    bool isPointOutside(const SMLVec3f& point) const override;

private:
    enum class Place { Outside, Across, Inside };

    Place locate(const bxRenderDataOctreeNode& node) const;
    /// True when nothing of it is visible.
    bool cullSubtree(bxRenderDataOctreeNode& node);

    std::vector<SMLPlane> _frustumPlanes;
    std::vector<SMLPlane> _clipPlanes;
    std::vector<SMLPlane> _drawPlanes;
    bxInt3 _padding;
    uint64_t _culledVolume = 0; ///< in leaves
    uint64_t _visibleVolume = 0;
};
