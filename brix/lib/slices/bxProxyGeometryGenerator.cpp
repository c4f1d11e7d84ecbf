/*
 * Turns the boxes of nodes into polygons and draws them with the shaders of the render mode. A
 * node needs prepareNode before generateNodeGeometry, which hands this object to the node's proxy
 * geometry to draw with. drawBox decides between plane sections, rays and slices; sections and
 * slices go through addPolygon into one shared vertex cache. Both of these paths flush before they
 * return, so the cache holds polygons of one node at a time.
 */
#include "bxProxyGeometryGenerator.h"

#include "bxDrawing.h"
#include "bxDynamicAPPGeometry.h"
#include "bxDynamicVPPGeometry.h"
#include "bxPlaneSections.h"
#include "bxRenderMode.h"
#include "bxVastcubeRenderer.h"

#include <cmath>

namespace {

double exactDot(const SMLVec3f& a, const SMLVec3f& b)
{
    // Two floats of 24 significant bits have a product of at most 48, which a double holds
    // exactly; only the sums can round.
    return double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z;
}

} // namespace

void bxProxyGeometryGenerator::setup(const SMLVec3f& viewingPosition)
{
    _viewingPosition = viewingPosition;
    _cache.reset();
}

bool bxProxyGeometryGenerator::prepareNode(Node& node, unsigned kinds, bool isDrawn)
{
    bxRenderData& data = node.getData();
    const bool uses3DTextures = _renderer.getRenderSettings().use3DTextures;
    if (!data.getProxyGeometry() && uses3DTextures) {
        data.setProxyGeometry(std::make_unique<bxDynamicVPPGeometry>());
    } else if (!data.getProxyGeometry()) {
        data.setProxyGeometry(std::make_unique<bxDynamicAPPGeometry>());
    }
    bxTexture* texture = data.getProxyGeometry()->prepareTextures(_renderer, node, kinds);
    // A null texture converts to false. When only preparing, the answer is just whether there is a
    // texture; transforms and binding are left for drawing.
    if (!texture || !isDrawn) {
        return texture;
    }
    if (uses3DTextures) {
        _renderer.getRenderMode().setupNodeTextureTransforms(node, kinds);
    }
    return texture->bind();
}

void bxProxyGeometryGenerator::generateNodeGeometry(Node& node)
{
    const bxDebugSettings& debug = _renderer.getRenderSettings().debugSettings;
    if (debug.showOctree) {
        static const float white[4] = {1, 1, 1, 1};
        bxDrawBoxOutline(node.getData().getVOIBox(), white);
    }
    // Draw planes show the volume even when showVolume is off. The node must have its proxy
    // geometry by now, as the pointer isn't checked.
    if (debug.showVolume || !_renderer.getView().drawPlanes.empty()) {
        node.getData().getProxyGeometry()->render(_renderer, node, *this);
        ++_renderer.getRenderStatistics().currentFrame()._numNodesRendered;
    }
}

void bxProxyGeometryGenerator::drawBox(const Node* node, const bxFloatBox& box, int levelScale)
{
    if (!_renderer.getView().drawPlanes.empty()) {
        drawPlaneSections(node, box);
        return;
    }
    const bxBoxSlicer slicer(box, _renderer.getSliceNormal());
    const bxSliceStack slices = getSlices(slicer, levelScale);
    if (_renderer.getRenderMode().castsRays()) {
        _renderer.getRenderMode().drawRayCastNode(node, box, slices);
    } else {
        sliceNodeBox(node, slicer, slices);
    }
}

bxSliceStack bxProxyGeometryGenerator::getSlices(const bxBoxSlicer& slicer, int levelScale) const
{
    bxSliceStack slices;
    slices.normal = _renderer.getSliceNormal();
    slices.origin = exactDot(slices.normal, _viewingPosition);
    slices.step = double(_renderer.getSliceDistance()) * levelScale;
    double reach = 1e15; // as far as doubles count in ones
    if (_renderer.isSlabMode()) {
        const auto getPlace = [&](const SMLPlane& plane) { return exactDot(slices.normal, plane.normal) * plane.d; };
        // The last two clip planes bound the slab, so there must be two. With places 10 and 15 the
        // origin is 12.5 and the reach 2, so five slices lie at 10.5 to 14.5, all between the
        // planes.
        const std::vector<SMLPlane>& planes = _renderer.getView().clipPlanes;
        const double a = getPlace(planes.rbegin()[0]), b = getPlace(planes.rbegin()[1]);
        slices.origin = (a + b) / 2;
        slices.step = 1;
        reach = std::min(std::floor(std::abs(b - a) / 2), reach);
    }
    // A slice more at each end costs nothing, and leaves it to the slicer alone which box a plane belongs to.
    const double first = std::max(std::floor((slicer.getMinDistance() - slices.origin) / slices.step), -reach);
    const double last = std::min(std::ceil((slicer.getMaxDistance() - slices.origin) / slices.step), reach);
    if (first <= last) {
        // The limit of 1e15 on either side also makes the numbers fit into 64-bit integers. An
        // empty range leaves first and last as they were constructed.
        slices.first = int64_t(first);
        slices.last = int64_t(last);
    }
    return slices;
}

void bxProxyGeometryGenerator::sliceNodeBox(const Node* node, const bxBoxSlicer& slicer, const bxSliceStack& slices)
{
    const bool isNearestFirst = _renderer.getRenderMode().drawsFrontToBack();
    // Counting from zero serves both directions: with first -2 and last 1 the order is -2, -1, 0,
    // 1 or the reverse.
    for (int64_t i = 0; i <= slices.last - slices.first; ++i) {
        SMLVec3f vertices[bxBoxSlicer::maxVertices];
        const int count = slicer.cut(slices.getDistance(isNearestFirst ? slices.first + i : slices.last - i), vertices);
        addPolygon(node, vertices, count);
    }
    flush(node);
}

void bxProxyGeometryGenerator::drawPlaneSections(const Node* node, const bxFloatBox& box)
{
    std::vector<std::vector<SMLVec3f>> polygons = bxGetPlaneSections(box, _renderer.getView());
    if (_renderer.getRenderMode().drawsFrontToBack()) {
        std::reverse(polygons.begin(), polygons.end());
    }
    for (const std::vector<SMLVec3f>& polygon : polygons) {
        addPolygon(node, polygon.data(), int(polygon.size()));
    }
    flush(node);
}

void bxProxyGeometryGenerator::addPolygon(const Node* node, const SMLVec3f* vertices, int count, const float* texCoords)
{
    // Flushing before adding keeps each polygon whole, though the cache may then pass its limit by
    // one polygon.
    if (_cache.isFull()) {
        flush(node);
    }
    _cache.addPolygon(vertices, count, texCoords);
}

void bxProxyGeometryGenerator::flush(const Node* node)
{
    // Without a shader the polygons are dropped, yet counted. The count must be read before reset
    // empties the cache.
    if (_renderer.getRenderMode().selectShader(node)) {
        _cache.draw();
    }
    bxFrameRecord& frame = _renderer.getRenderStatistics().currentFrame();
    ++frame._numGeometriesGenerated;
    frame._numTriangles += _cache.getNumPrimitives();
    _cache.reset();
}
