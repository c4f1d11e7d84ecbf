#include "SceneGuards.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGetPrimitiveCountAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/elements/SoCoordinateElement.h>
#include <Inventor/elements/SoMultiTextureCoordinateElement.h>
#include <Inventor/elements/SoNormalElement.h>
#include <Inventor/misc/SoState.h>
#include <Inventor/nodes/SoFaceSet.h>
#include <Inventor/nodes/SoIndexedFaceSet.h>
#include <Inventor/nodes/SoIndexedLineSet.h>
#include <Inventor/nodes/SoIndexedMarkerSet.h>
#include <Inventor/nodes/SoIndexedNurbsCurve.h>
#include <Inventor/nodes/SoIndexedNurbsSurface.h>
#include <Inventor/nodes/SoIndexedPointSet.h>
#include <Inventor/nodes/SoIndexedTriangleStripSet.h>
#include <Inventor/nodes/SoLineSet.h>
#include <Inventor/nodes/SoMarkerSet.h>
#include <Inventor/nodes/SoNurbsCurve.h>
#include <Inventor/nodes/SoNurbsSurface.h>
#include <Inventor/nodes/SoQuadMesh.h>
#include <Inventor/nodes/SoTriangleStripSet.h>
#include <Inventor/nodes/SoVertexProperty.h>
#include <Inventor/VRMLnodes/SoVRMLCoordinate.h>
#include <Inventor/VRMLnodes/SoVRMLIndexedFaceSet.h>
#include <Inventor/VRMLnodes/SoVRMLIndexedLineSet.h>

#include <algorithm>
#include <cstdint>

namespace {

constexpr int _toTheLastPoint = -1;

template <class Node> const Node* as(const SoNode* node)
{
    return node->isOfType(Node::getClassTypeId()) ? static_cast<const Node*>(node) : nullptr;
}

template <class Element> int numberIn(SoState* state)
{
    return state->isElementEnabled(Element::getClassStackIndex()) ? Element::getInstance(state)->getNum() : 0;
}

/// What a shape's own properties hold takes the place of what the scene said before it.
template <class Element, class Field> int available(SoState* state, const SoVertexShape* shape, Field property)
{
    const SoNode* own = shape->vertexProperty.getValue();
    const auto* properties = own ? as<SoVertexProperty>(own) : nullptr;
    const int count = properties ? (properties->*property).getNum() : 0;
    return count > 0 ? count : numberIn<Element>(state);
}

int pointsOf(SoState* state, const SoVertexShape* shape)
{
    return available<SoCoordinateElement>(state, shape, &SoVertexProperty::vertex);
}

bool areBelow(const SoMFInt32& indices, int end)
{
    const int32_t* first = indices.getValues(0);
    return std::all_of(first, first + indices.getNum(), [end](int32_t index) { return index < end; });
}

/// Whether there are so many: zero stands for those that the scene graph makes up itself.
bool areBelowIfGiven(const SoMFInt32& indices, int end)
{
    return end == 0 || areBelow(indices, end);
}

/// A marker for each point, the last one for all that follow.
bool areMarkers(const SoMFInt32& indices)
{
    return indices.getNum() > 0 && areBelow(indices, SoMarkerSet::getNumDefinedMarkers());
}

/// Runs of points one after the other, each at least so long.
bool runsFit(const SoMFInt32& counts, int64_t points, int shortest)
{
    if (counts.getNum() == 1 && counts[0] == _toTheLastPoint) {
        return points >= shortest;
    }
    for (int i = 0; i < counts.getNum(); ++i) {
        points -= counts[i];
        if (counts[i] < shortest || points < 0) {
            return false;
        }
    }
    return true;
}

bool fits(SoState* state, const SoNonIndexedShape* shape)
{
    const int64_t start = shape->startIndex.getValue();
    const int64_t points = pointsOf(state, shape) - start;
    if (start < 0 || points < 0) {
        return false;
    }
    if (const auto* markers = as<SoMarkerSet>(shape); markers && !areMarkers(markers->markerIndex)) {
        return false;
    }
    if (const auto* cloud = as<SoPointSet>(shape)) {
        return cloud->numPoints.getValue() >= _toTheLastPoint && cloud->numPoints.getValue() <= points;
    }
    if (const auto* lines = as<SoLineSet>(shape)) {
        return runsFit(lines->numVertices, points, 0);
    }
    if (const auto* faces = as<SoFaceSet>(shape)) {
        return runsFit(faces->numVertices, points, 3);
    }
    if (const auto* strips = as<SoTriangleStripSet>(shape)) {
        return runsFit(strips->numVertices, points, 3);
    }
    if (const auto* mesh = as<SoQuadMesh>(shape)) {
        const int64_t rows = mesh->verticesPerColumn.getValue();
        const int64_t columns = mesh->verticesPerRow.getValue();
        return rows > 1 && columns > 1 && rows * columns <= points;
    }
    return true;
}

bool fits(SoState* state, const SoIndexedShape* shape)
{
    if (const auto* markers = as<SoIndexedMarkerSet>(shape); markers && !areMarkers(markers->markerIndex)) {
        return false;
    }
    const int normals = available<SoNormalElement>(state, shape, &SoVertexProperty::normal);
    const int texture = available<SoMultiTextureCoordinateElement>(state, shape, &SoVertexProperty::texCoord);
    return areBelow(shape->coordIndex, pointsOf(state, shape)) && areBelowIfGiven(shape->normalIndex, normals) &&
           areBelowIfGiven(shape->textureCoordIndex, texture);
}

/// One direction of a curve or surface. Its order is what the knots are more than its points.
bool splineFits(int points, const SoMFFloat& knots)
{
    constexpr int highestOrder = 24; // OpenGL's utility library has no more
    const int order = knots.getNum() - points;
    const float* first = knots.getValues(0);
    return order >= 2 && order <= std::min(points, highestOrder) && std::is_sorted(first, first + knots.getNum());
}

template <class Curve> bool curveFits(const Curve* curve, int points)
{
    return curve->numControlPoints.getValue() <= points &&
           splineFits(curve->numControlPoints.getValue(), curve->knotVector);
}

template <class Surface> bool surfaceFits(const Surface* surface, int points)
{
    const int64_t u = surface->numUControlPoints.getValue();
    const int64_t v = surface->numVControlPoints.getValue();
    return splineFits(int(u), surface->uKnotVector) && splineFits(int(v), surface->vKnotVector) && u * v <= points;
}

template <class Shape> bool vrmlFits(const Shape* shape)
{
    const SoNode* own = shape->coord.getValue();
    const auto* coordinates = own ? as<SoVRMLCoordinate>(own) : nullptr;
    return coordinates && areBelow(shape->coordIndex, coordinates->point.getNum());
}

bool fits(SoState* state, const SoNode* node)
{
    if (const auto* shape = as<SoNonIndexedShape>(node)) {
        return fits(state, shape);
    }
    if (const auto* shape = as<SoIndexedShape>(node)) {
        return fits(state, shape);
    }
    if (const auto* shape = as<SoVRMLIndexedShape>(node)) {
        return vrmlFits(shape);
    }
    if (const auto* shape = as<SoVRMLIndexedLine>(node)) {
        return vrmlFits(shape);
    }
    const int points = numberIn<SoCoordinateElement>(state);
    if (const auto* curve = as<SoNurbsCurve>(node)) {
        return curveFits(curve, points);
    }
    if (const auto* surface = as<SoNurbsSurface>(node)) {
        return surfaceFits(surface, points);
    }
    if (const auto* curve = as<SoIndexedNurbsCurve>(node)) {
        return areBelow(curve->coordIndex, points) && curveFits(curve, curve->coordIndex.getNum());
    }
    if (const auto* surface = as<SoIndexedNurbsSurface>(node)) {
        return areBelow(surface->coordIndex, points) && surfaceFits(surface, surface->coordIndex.getNum());
    }
    return true;
}

/// Traversal calls the nodes themselves, so each class gets a successor that looks first.
template <class Shape> class Guarded : public Shape
{
public:
    static void* create() { return new Guarded; }

    void GLRender(SoGLRenderAction* action) override
    {
        if (fits(action->getState(), this)) {
            Shape::GLRender(action);
        }
    }
    void callback(SoCallbackAction* action) override
    {
        if (fits(action->getState(), this)) {
            Shape::callback(action);
        }
    }
    void rayPick(SoRayPickAction* action) override
    {
        if (fits(action->getState(), this)) {
            Shape::rayPick(action);
        }
    }
    void getBoundingBox(SoGetBoundingBoxAction* action) override
    {
        if (fits(action->getState(), this)) {
            Shape::getBoundingBox(action);
        }
    }
    void getPrimitiveCount(SoGetPrimitiveCountAction* action) override
    {

        if (fits(action->getState(), this)) {
            Shape::getPrimitiveCount(action);
        }
    }
};

template <class... Shapes> void guard()
{
    (SoType::overrideType(Shapes::getClassTypeId(), Guarded<Shapes>::create), ...);
}

} // namespace

void guardShapes()
{
    guard<
        SoPointSet, SoMarkerSet, SoLineSet, SoFaceSet, SoTriangleStripSet, SoQuadMesh, SoIndexedPointSet,
        SoIndexedMarkerSet, SoIndexedLineSet, SoIndexedFaceSet, SoIndexedTriangleStripSet, SoNurbsCurve, SoNurbsSurface,
        SoIndexedNurbsCurve, SoIndexedNurbsSurface, SoVRMLIndexedFaceSet, SoVRMLIndexedLineSet>();
}
