/*
 * Draws a node as a stack of textured rectangles across one axis, with one texture slot for each
 * axis. prepareTextures fills the slot that the view direction calls for, and render reads the
 * same slot, so it must follow a successful prepareTextures for the same direction. Each
 * rectangle's corners are turned into texels of the node and then into coordinates of the layer's
 * tile.
 */
#include "bxDynamicAPPGeometry.h"

#include "bxBits.h"
#include "bxProxyGeometryGenerator.h"
#include "bxRenderMode.h"
#include "bxVastcubeRenderer.h"

#include <cmath>

namespace {

/// Where along the axis the node's box has rectangles, rising.
std::vector<float> getLayerPlaces(const bxRenderDataOctreeNode& node, const bxIntBox& voi, int axis)
{
    const bxFloatBox& box = node.getData().getVOIBox();
    const float step = node.getStep();
    // The lowest voxel middle that is not below the box. With step 2 and a lower end of 3.5 it is
    // (ceil(1.25) + 0.5) * 2 = 5.
    float place = (std::ceil(box.min[axis] / step - 0.5f) + 0.5f) * step;
    // A volume of interest that is thinner than a coarse voxel may miss all their middles.
    if (voi.getExtent()[axis] < step) {
        place = voi.getCenter()[axis];
    }
    std::vector<float> places;
    // The lower end counts and the upper one does not, so a place on the border of two boxes is
    // taken by one of them.
    for (; place >= box.min[axis] && place < box.max[axis]; place += step) {
        places.push_back(place);
    }
    return places;
}

/// At the volume's lower border the first half texel is a strip of its own, over which the coordinate stays the same.
std::vector<float> getStripBorders(const bxRenderDataOctreeNode& node, int axis)
{
    const bxFloatBox& box = node.getData().getVOIBox();
    const float firstCentre = node.getBox().min[axis] + node.getStep() / 2.f;
    if (box.min[axis] < firstCentre && firstCentre < box.max[axis]) {
        // Two strips: a box from 0 to 8 with step 1, in a node that starts at 0, gives 0, 0.5 and
        // 8. Had the box started at 2, one strip would do.
        return {box.min[axis], firstCentre, box.max[axis]};
    }
    return {box.min[axis], box.max[axis]};
}

} // namespace

bxTexture* bxDynamicAPPGeometry::prepareTextures(bxVastcubeRenderer& renderer, bxRenderDataOctreeNode& node, unsigned)
{
    // Both directions along an axis share a slot, since the same layers serve for either.
    const int axisMode = bxGetMajorAxisDirection(renderer.getView().viewDirection) / 2;
    bxPointer<bxSlicedTexture>& texture = _textures[axisMode];
    if (!texture || texture->needsUpload()) {
        const bxImagePointer image = renderer.getVolumeData()->getNodeImage(&node);
        // Without an image the slot becomes null, which also drops an outdated texture, and the
        // next call tries again.
        texture = image ? bxCreateSlicedTexture(*image, axisMode, renderer.getRenderMode().getColorTableForNode(node))
                        : nullptr;
    }
    if (!texture) {
        return nullptr;
    }
    // Set on every call, so a changed filter setting also reaches a texture that is kept.
    texture->setFilterTexture(renderer.getRenderMode().getFilterIntensityTextures());
    return texture->makeResident() ? texture.get() : nullptr;
}

void bxDynamicAPPGeometry::render(
    bxVastcubeRenderer& renderer, bxRenderDataOctreeNode& node, bxProxyGeometryGenerator& generator)
{
    // Stacks of rectangles have nothing to put on another plane.
    if (!renderer.getView().drawPlanes.empty()) {
        return;
    }
    const int direction = bxGetMajorAxisDirection(renderer.getView().viewDirection);
    const bxSlicedTexture& texture = *_textures[direction / 2];
    // Directions 0 and 1 run along z, 2 and 3 along y, 4 and 5 along x. The other two axes become
    // u and v in rising order.
    const int axis = 2 - direction / 2, uAxis = axis == 0 ? 1 : 0, vAxis = axis == 2 ? 1 : 2;
    const auto toTexels = [&](float place, int along) { return (place - node.getBox().min[along]) / node.getStep(); };

    std::vector<float> places = getLayerPlaces(node, renderer.getVolumeData()->getVOI(), axis);
    if (direction % 2 == 0) {
        std::reverse(places.begin(), places.end());
    }
    const std::vector<float> us = getStripBorders(node, uAxis), vs = getStripBorders(node, vAxis);
    const size_t numColumns = us.size() - 1, numRectangles = numColumns * (vs.size() - 1);
    for (const float place : places) {
        // In a node that starts at 10 with step 2, place 15 is at texel 2.5, which is in layer 2.
        const int tile = int(toTexels(place, axis));
        for (size_t rectangle = 0; rectangle < numRectangles; ++rectangle) {
            SMLVec3f vertices[4];
            float texCoords[4][2];
            for (int corner = 0; corner < 4; ++corner) {
                SMLVec3f& vertex = vertices[corner];
                vertex[axis] = place;
                // Corners 1 and 2 take the upper u, corners 2 and 3 the upper v, so the four go
                // round the rectangle. With two columns, rectangle 3 is column 1 of row 1.
                vertex[uAxis] = us[rectangle % numColumns + (corner == 1 || corner == 2)];
                vertex[vAxis] = vs[rectangle / numColumns + corner / 2];
                texCoords[corner][0] = texture.getTileTexCoord(tile, 0, toTexels(vertex[uAxis], uAxis));
                texCoords[corner][1] = texture.getTileTexCoord(tile, 1, toTexels(vertex[vAxis], vAxis));
            }
            generator.addPolygon(&node, vertices, 4, &texCoords[0][0]);
        }
    }
    generator.flush(&node);
}

uint64_t bxDynamicAPPGeometry::getNumTextureBytes() const
{
    uint64_t bytes = 0;
    for (const bxPointer<bxSlicedTexture>& texture : _textures) {
        // Slots filled for earlier view directions are kept, so up to three textures add up.
        bytes += texture ? texture->getNumBytes() : 0;
    }
    return bytes;
}
