/*
 * Sorts octree nodes into hidden and visible against the planes set beforehand. cull walks down
 * from the root through cullSubtree, which asks locate about each box and goes below only those
 * that are cut. The flags stay on the nodes between calls, while the two volume sums start anew.
 */
#include "bxFrustumNodeCuller.h"

#include "bxNodeVisitors.h"

namespace {

int countCornersBehind(const bxFloatBox& box, const SMLPlane& plane)
{
    int count = 0;
    for (int i = 0; i < 8; ++i) {
        const bxFloat3 corner = box.getCorner(i);
        count += plane.Distance({corner.x, corner.y, corner.z}) < 0;
    }
    return count;
}

} // namespace

float bxFrustumNodeCuller::cull(bxRenderDataOctreeNode* root)
{
    _culledVolume = 0;
    _visibleVolume = 0;
    cullSubtree(*root);
    return _visibleVolume ? float(double(_visibleVolume) / double(_visibleVolume + _culledVolume)) : 0;
}

bool bxFrustumNodeCuller::isPointOutside(const SMLVec3f& point) const
{
    return std::any_of(_frustumPlanes.begin(), _frustumPlanes.end(), [&](const SMLPlane& plane) {
        return plane.Distance(point) >= 0;
    });
}

bxFrustumNodeCuller::Place bxFrustumNodeCuller::locate(const bxRenderDataOctreeNode& node) const
{
    const bxFloatBox box(bxIntBox(node.getValidBox().min, node.getValidBox().max + _padding * node.getStep()));
    int fewestKept = 8;
    // The plane that keeps the fewest corners decides: 8 kept by one and 3 by another give 3, so
    // the node lies across. 0 means that a single plane shuts out the whole box.
    for (const SMLPlane& plane : _frustumPlanes) {
        fewestKept = std::min(fewestKept, countCornersBehind(box, plane));
    }
    for (const SMLPlane& plane : _clipPlanes) {
        fewestKept = std::min(fewestKept, 8 - countCornersBehind(box, plane));
    }
    if (fewestKept == 0) {
        return Place::Outside;
    }
    if (_drawPlanes.empty()) {
        return fewestKept == 8 ? Place::Inside : Place::Across;
    }
    const bool isCut = std::any_of(_drawPlanes.begin(), _drawPlanes.end(), [&](const SMLPlane& plane) {
        return countCornersBehind(box, plane) % 8 != 0;
    });
    return isCut ? Place::Across : Place::Outside;
}

bool bxFrustumNodeCuller::cullSubtree(bxRenderDataOctreeNode& node)
{
    if (!node.hasFlag(bxNodeFlag::inVOI)) {
        return true;
    }
    // Counted in leaves of a full subtree: level 2 gives 1 << 6 = 64.
    const uint64_t volume = uint64_t(1) << 3 * node.getLevel();
    const Place place = locate(node);
    if (place == Place::Inside) {
        if (node.hasFlag(bxNodeFlag::culled) || !node.hasFlag(bxNodeFlag::subtreeVisible)) {
            const bxCullNodeVisitor visitor(&node, false);
        }
        _visibleVolume += volume;
        return false;
    }

    bool isHidden = place == Place::Outside;
    if (isHidden || !node.hasChildren()) {
        (isHidden ? _culledVolume : _visibleVolume) += volume;
    } else {
        isHidden = true;
        for (int i = 0; i < node.numChildren; ++i) {
            // The &= still calls the children after a visible one, because the call also sets
            // their flags and adds their volume.
            isHidden &= cullSubtree(*node.getChild(i));
        }
    }
    node.setFlags(bxNodeFlag::culled, isHidden);
    // If this stayed set, a later call that finds the node inside would skip the subtree and leave
    // its culled parts hidden.
    node.setFlags(bxNodeFlag::subtreeVisible, false);
    return isHidden;
}
