#pragma once

#include "bxBoxSlicer.h"
#include "bxProxyGeometry.h"
#include "bxVertexCache.h"

/// Turns nodes into the polygons on which their textures are sampled, and hands those to the render mode.
///
/// The slices of all nodes of a level lie in common planes, whole steps away from the viewing position.
class bxProxyGeometryGenerator
{
public:
    using Node = bxRenderDataOctreeNode;

    explicit bxProxyGeometryGenerator(bxVastcubeRenderer& renderer) : _renderer(renderer) {}

    /// Begins a pass.
    void setup(const SMLVec3f& viewingPosition);

    /// Gives the node its proxy geometry and the textures of these kinds of bxNodeData, and for drawing binds them.
    /// False when one can't be had.
    bool prepareNode(Node& node, unsigned kinds, bool isDrawn);
    /// Draws a node that was just prepared.
    void generateNodeGeometry(Node& node);

    /// Draws a box of the bound textures, whose texels are so many voxels wide: on the draw planes if there are any,
    /// else by rays or slices. The node is null for the whole volume.
    void drawBox(const Node* node, const bxFloatBox& box, int levelScale);

    /// Polygons are drawn in this order, at the latest by flush.
    void addPolygon(const Node* node, const SMLVec3f* vertices, int count, const float* texCoords = nullptr);
    void flush(const Node* node);

private:
    bxSliceStack getSlices(const bxBoxSlicer& slicer, int levelScale) const;
    void sliceNodeBox(const Node* node, const bxBoxSlicer& slicer, const bxSliceStack& slices);
    void drawPlaneSections(const Node* node, const bxFloatBox& box);

    bxVastcubeRenderer& _renderer;
    SMLVec3f _viewingPosition;
    bxVertexCache _cache;
};
