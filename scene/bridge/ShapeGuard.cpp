#include "SceneGuards.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGetPrimitiveCountAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/elements/SoCoordinateElement.h>
#include <Inventor/elements/SoLazyElement.h>
#include <Inventor/elements/SoMaterialBindingElement.h>
#include <Inventor/elements/SoMultiTextureCoordinateElement.h>
#include <Inventor/elements/SoNormalBindingElement.h>
#include <Inventor/elements/SoNormalElement.h>
#include <Inventor/elements/SoOverrideElement.h>
#include <Inventor/elements/SoTextureCoordinateBindingElement.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/lists/SoFieldList.h>
#include <Inventor/misc/SoState.h>
#include <Inventor/nodes/SoFaceSet.h>
#include <Inventor/nodes/SoImage.h>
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
#include <Inventor/nodes/SoTextureUnit.h>
#include <Inventor/nodes/SoTriangleStripSet.h>
#include <Inventor/nodes/SoVertexProperty.h>
#include <Inventor/VRMLnodes/SoVRMLColor.h>
#include <Inventor/VRMLnodes/SoVRMLCoordinate.h>
#include <Inventor/VRMLnodes/SoVRMLElevationGrid.h>
#include <Inventor/VRMLnodes/SoVRMLFontStyle.h>
#include <Inventor/VRMLnodes/SoVRMLIndexedFaceSet.h>
#include <Inventor/VRMLnodes/SoVRMLIndexedLineSet.h>
#include <Inventor/VRMLnodes/SoVRMLNormal.h>
#include <Inventor/VRMLnodes/SoVRMLPointSet.h>
#include <Inventor/VRMLnodes/SoVRMLText.h>
#include <Inventor/VRMLnodes/SoVRMLTextureCoordinate.h>

#include <algorithm>
#include <cstdint>
#include <limits>
#include <numeric>
#include <type_traits>
#include <utility>
#include <vector>

namespace {

constexpr int _toTheLastPoint = -1;

/// Normals are bound by the same numbers.
using Binding = SoMaterialBindingElement::Binding;

template <class Node> const Node* as(const SoNode* node)
{
    return node->isOfType(Node::getClassTypeId()) ? static_cast<const Node*>(node) : nullptr;
}

template <class Element> bool has(SoState* state)
{
    return state->isElementEnabled(Element::getClassStackIndex());
}

template <class Element> int numberIn(SoState* state)
{
    return has<Element>(state) ? Element::getInstance(state)->getNum() : 0;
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

/// A marker for each point, the last one for all that follow.
bool areMarkers(const SoMFInt32& indices)
{
    const int32_t* first = indices.getValues(0);
    const bool isAnyNegative =
        std::any_of(first, first + indices.getNum(), [](int32_t index) { return index < SoMarkerSet::NONE; });
    return indices.getNum() > 0 && !isAnyNegative && areBelow(indices, SoMarkerSet::getNumDefinedMarkers());
}

/// Where a shape's indices lead ahead of the points: markers have no ends, and a line has two points.
bool isStray(const int32_t* indices, int count, int place, bool isLine)
{
    const bool isStart = place == 0 || indices[place - 1] < 0;
    const bool isEnd = place + 1 == count || indices[place + 1] < 0;
    return isLine ? isStart && (isEnd || indices[place] < 0) : indices[place] < 0;
}

/// The places of those that can be followed. A single point becomes a line to itself.
std::vector<int> orderOf(const int32_t* indices, int count, bool areLines)
{
    std::vector<int> order;
    for (int i = 0; i < count; ++i) {
        const int times = !isStray(indices, count, i, areLines) ? 1 : areLines && indices[i] >= 0 ? 2 : 0;
        order.insert(order.end(), size_t(times), i);
    }
    return order;
}

void reorder(SoMFInt32& values, const std::vector<int>& order)
{
    std::vector<int32_t> ordered;
    for (const int place : order) {
        ordered.push_back(values[std::min(place, values.getNum() - 1)]);
    }
    values.setNum(0);
    values.setValues(0, int(ordered.size()), ordered.data());
}

/// What the scene graph draws of a shape: the shape itself, or a copy whose indices it can follow.
template <class Shape> class Drawable
{
public:
    explicit Drawable(Shape* shape) : _shape(shape)
    {
        constexpr bool areMarkers = std::is_same_v<Shape, SoIndexedMarkerSet>;
        constexpr bool areLines =
            std::is_same_v<Shape, SoIndexedLineSet> || std::is_same_v<Shape, SoVRMLIndexedLineSet>;
        if constexpr (areMarkers || areLines) {
            const int count = shape->coordIndex.getNum();
            const int32_t* indices = shape->coordIndex.getValues(0);
            bool isFine = true;
            for (int i = 0; i < count && isFine; ++i) {
                isFine = !isStray(indices, count, i, areLines);
            }
            if constexpr (areMarkers) {
                isFine = isFine && shape->markerIndex.getNum() >= count;
            }
            if (!isFine) {
                const std::vector<int> order = orderOf(indices, count, areLines);
                _shape = new Shape;
                _shape->copyFieldValues(shape);
                SoFieldList fields;
                _shape->getFields(fields);
                for (int i = 0; i < fields.getLength(); ++i) {
                    // Other lists of that length go along with the indices.
                    auto* list = dynamic_cast<SoMFInt32*>(fields[i]);
                    if (list && list->getNum() == count) {
                        reorder(*list, order);
                    }
                }
                if constexpr (areMarkers) {
                    std::vector<int> each(order.size());
                    std::iota(each.begin(), each.end(), 0);
                    reorder(_shape->markerIndex, each);
                }
            }
        }
        _shape->ref();
    }
    ~Drawable() { _shape->unref(); }
    Drawable(const Drawable&) = delete;
    Drawable& operator=(const Drawable&) = delete;

    Shape* operator->() const { return _shape; }

private:
    Shape* _shape;
};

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

bool countsFit(SoState* state, const SoNonIndexedShape* shape)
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

/// Whether so many points lie between the indices that end a run.
bool areRunsAtLeast(const SoMFInt32& indices, int shortest)
{
    const int32_t* first = indices.getValues(0);
    int length = 0;
    for (int i = 0; i < indices.getNum(); ++i) {
        if (first[i] >= 0) {
            ++length;
        } else if (std::exchange(length, 0) < shortest) {
            return false;
        }
    }
    return length == 0 || length >= shortest;
}

bool indicesFit(SoState* state, const SoIndexedShape* shape)
{
    if (const auto* markers = as<SoIndexedMarkerSet>(shape); markers && !areMarkers(markers->markerIndex)) {
        return false;
    }
    return areBelow(shape->coordIndex, pointsOf(state, shape)) &&
           (!as<SoIndexedTriangleStripSet>(shape) || areRunsAtLeast(shape->coordIndex, 3));
}

/// The numbers of values that a shape takes when each part, face or vertex has one of its own.
struct Demand
{
    Demand(const SoNode* shape, int64_t runs, int64_t points) : parts(runs), faces(runs), vertices(points)
    {
        if (shape->isOfType(SoIndexedLineSet::getClassTypeId()) || shape->isOfType(SoLineSet::getClassTypeId())) {
            parts = points - runs;
        } else if (
            shape->isOfType(SoIndexedTriangleStripSet::getClassTypeId()) ||
            shape->isOfType(SoTriangleStripSet::getClassTypeId())) {
            faces = points - 2 * runs;
        } else if (const auto* mesh = as<SoQuadMesh>(shape)) {
            parts = mesh->verticesPerColumn.getValue() - 1;
            faces = parts * (mesh->verticesPerRow.getValue() - 1);
        } else if (
            shape->isOfType(SoPointSet::getClassTypeId()) || shape->isOfType(SoIndexedPointSet::getClassTypeId())) {
            parts = faces = points;
        }
    }

    int64_t of(Binding binding) const
    {
        return binding >= Binding::PER_VERTEX ? vertices : binding >= Binding::PER_FACE ? faces : parts;
    }

    int64_t parts;
    int64_t faces;
    int64_t vertices;
};

Demand demandOf(const SoNode* shape, const SoMFInt32& places)
{
    int64_t runs = 0;
    int64_t points = 0;
    const int32_t* indices = places.getValues(0);
    for (int i = 0; i < places.getNum(); ++i) {
        runs += indices[i] >= 0 && (i == 0 || indices[i - 1] < 0);
        points += indices[i] >= 0;
    }
    return Demand(shape, runs, points);
}

/// Whether so many of a shape's own indices are there, and none leads beyond the values.
bool areEnough(const SoMFInt32& indices, int64_t needed, int values)
{
    const int32_t* first = indices.getValues(0);
    return needed <= indices.getNum() &&
           std::all_of(first, first + needed, [values](int32_t index) { return index >= -1 && index < values; });
}

/// For shapes with indices. Without own ones the values follow those of the points, or their order.
bool valuesFit(Binding binding, int values, const SoNode* shape, const SoMFInt32& places, const SoMFInt32& own)
{
    const bool hasOwn = own.getNum() > 0 && own[0] >= 0;
    if (binding == Binding::PER_VERTEX_INDEXED) {
        int needed = places.getNum();
        while (needed > 0 && places[needed - 1] < 0) {
            --needed;
        }
        return hasOwn ? areEnough(own, needed, values) : areBelow(places, values);
    }
    if (hasOwn && (binding == Binding::PER_PART_INDEXED || binding == Binding::PER_FACE_INDEXED)) {
        return areEnough(own, demandOf(shape, places).of(binding), values);
    }
    return places.getNum() <= values || demandOf(shape, places).of(binding) <= values;
}

bool valuesFit(Binding binding, int values, SoState* state, const SoVertexShape* shape, SoMFInt32 SoIndexedShape::*own)
{
    if (values == 0 || binding == Binding::OVERALL) {
        return true;
    }
    if (const auto* indexed = as<SoIndexedShape>(shape)) {
        return valuesFit(binding, values, shape, indexed->coordIndex, indexed->*own);
    }
    const auto* plain = as<SoNonIndexedShape>(shape);
    const int64_t points = plain ? pointsOf(state, shape) - plain->startIndex.getValue() : 0;
    if (points <= values) {
        return true;
    }
    const auto demand = [&](const SoMFInt32& counts) {
        const int32_t* first = counts.getValues(0);
        const bool isAll = counts.getNum() == 1 && counts[0] == _toTheLastPoint;
        return Demand(
            shape, counts.getNum(), isAll ? points : std::accumulate(first, first + counts.getNum(), int64_t(0)));
    };
    if (const auto* lines = as<SoLineSet>(shape)) {
        return demand(lines->numVertices).of(binding) <= values;
    }
    if (const auto* faces = as<SoFaceSet>(shape)) {
        return demand(faces->numVertices).of(binding) <= values;
    }
    if (const auto* strips = as<SoTriangleStripSet>(shape)) {
        return demand(strips->numVertices).of(binding) <= values;
    }
    if (const auto* mesh = as<SoQuadMesh>(shape)) {
        return Demand(shape, 1, int64_t(mesh->verticesPerColumn.getValue()) * mesh->verticesPerRow.getValue())
                   .of(binding) <= values;
    }
    const auto* cloud = as<SoPointSet>(shape);
    return cloud && cloud->numPoints.getValue() != _toTheLastPoint && cloud->numPoints.getValue() <= values;
}

/// While it lives, colours and normals that don't suffice for each vertex or face count for the whole shape, and
/// texture coordinates that don't suffice are made up. The scene graph would read on beyond them.
class SufficientValues
{
public:
    SufficientValues(SoState* state, SoNode* node) : _state(state)
    {
        const auto* shape = as<SoVertexShape>(node);
        if (!shape) {
            return;
        }
        if (const auto* points = SoCoordinateElement::getInstance(state); !points->is3D() && as<SoIndexedShape>(node)) {
            // The scene graph makes up normals from points with three coordinates only.
            for (int i = 0; i < points->getNum(); ++i) {
                _points.push_back(points->get3(i));
            }
            push();
            SoCoordinateElement::set3(state, node, int(_points.size()), _points.data());
        }
        const SoNode* own = shape->vertexProperty.getValue();
        const auto* properties = own ? as<SoVertexProperty>(own) : nullptr;
        if (has<SoLazyElement>(state) && has<SoMaterialBindingElement>(state)) {
            const int ownColors = properties ? properties->orderedRGBA.getNum() : 0;
            const int colors = ownColors > 0 ? ownColors : SoLazyElement::getInstance(state)->getNumDiffuse();
            const int binding =
                ownColors > 0 ? properties->materialBinding.getValue() : SoMaterialBindingElement::get(state);
            if (!valuesFit(Binding(binding), colors, state, shape, &SoIndexedShape::materialIndex)) {
                push();
                SoMaterialBindingElement::set(state, node, Binding::OVERALL);
                SoOverrideElement::setMaterialBindingOverride(state, node, TRUE);
            }
        }
        if (has<SoNormalElement>(state) && has<SoNormalBindingElement>(state)) {
            const int ownNormals = properties ? properties->normal.getNum() : 0;
            const int normals = ownNormals > 0 ? ownNormals : numberIn<SoNormalElement>(state);
            const int binding =
                ownNormals > 0 ? properties->normalBinding.getValue() : SoNormalBindingElement::get(state);
            if (!valuesFit(Binding(binding), normals, state, shape, &SoIndexedShape::normalIndex)) {
                push();
                SoNormalBindingElement::set(state, node, SoNormalBindingElement::OVERALL);
                SoOverrideElement::setNormalBindingOverride(state, node, TRUE);
            }
        }
        if (has<SoMultiTextureCoordinateElement>(state)) {
            const int coordinates = numberIn<SoMultiTextureCoordinateElement>(state);
            const bool isIndexed =
                SoTextureCoordinateBindingElement::get(state) == SoTextureCoordinateBindingElement::PER_VERTEX_INDEXED;
            const Binding binding = isIndexed ? Binding::PER_VERTEX_INDEXED : Binding::PER_VERTEX;
            if (!valuesFit(binding, coordinates, state, shape, &SoIndexedShape::textureCoordIndex)) {
                push();
                SoMultiTextureCoordinateElement::setDefault(state, node);
            }
        }
    }

    ~SufficientValues()
    {
        if (_isPushed) {
            _state->pop();
        }
    }

    SufficientValues(const SufficientValues&) = delete;
    SufficientValues& operator=(const SufficientValues&) = delete;

private:
    void push()
    {
        if (!std::exchange(_isPushed, true)) {
            _state->push();
        }
    }

    SoState* _state;
    bool _isPushed = false;
    std::vector<SbVec3f> _points;
};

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

/// The values of a node that a shape may lack.
template <class Node, class Field>
bool vrmlValuesFit(
    const SoSFNode& node, Field values, bool isPerVertex, const SoNode* shape, const SoMFInt32& places,
    const SoMFInt32& own)
{
    const auto* holder = node.getValue() ? as<Node>(node.getValue()) : nullptr;
    const Binding binding = isPerVertex ? Binding::PER_VERTEX_INDEXED : Binding::PER_FACE_INDEXED;
    return !holder || valuesFit(binding, (holder->*values).getNum(), shape, places, own);
}

template <class Shape> bool vrmlFits(const Shape* shape)
{
    const SoNode* own = shape->coord.getValue();
    const auto* coordinates = own ? as<SoVRMLCoordinate>(own) : nullptr;
    const SoMFInt32& places = shape->coordIndex;
    return coordinates && areBelow(places, coordinates->point.getNum()) &&
           vrmlValuesFit<SoVRMLColor>(
               shape->color, &SoVRMLColor::color, shape->colorPerVertex.getValue(), shape, places, shape->colorIndex);
}

bool vrmlFacesFit(const SoVRMLIndexedShape* shape)
{
    const SoMFInt32& places = shape->coordIndex;
    return vrmlFits(shape) &&
           vrmlValuesFit<SoVRMLNormal>(
               shape->normal, &SoVRMLNormal::vector, shape->normalPerVertex.getValue(), shape, places,
               shape->normalIndex) &&
           vrmlValuesFit<SoVRMLTextureCoordinate>(
               shape->texCoord, &SoVRMLTextureCoordinate::point, true, shape, places, shape->texCoordIndex);
}

bool vrmlPointsFit(const SoVRMLPointSet* shape)
{
    const SoNode* own = shape->coord.getValue();
    const SoNode* color = shape->color.getValue();
    const auto* coordinates = own ? as<SoVRMLCoordinate>(own) : nullptr;
    const auto* colors = color ? as<SoVRMLColor>(color) : nullptr;
    return coordinates && (!color || (colors && colors->color.getNum() >= coordinates->point.getNum()));
}

/// -1 stands for that of the picture itself.
bool isImageSide(int size)
{
    return size == -1 || (size > 0 && size <= std::numeric_limits<short>::max());
}

/// A value for each point or each field between them.
template <class Node, class Field>
bool gridValuesFit(const SoSFNode& node, Field values, bool isPerVertex, int64_t columns, int64_t rows)
{
    const auto* holder = node.getValue() ? as<Node>(node.getValue()) : nullptr;
    return holder ? (holder->*values).getNum() >= (isPerVertex ? columns * rows : (columns - 1) * (rows - 1))
                  : !node.getValue();
}

bool gridFits(const SoVRMLElevationGrid* grid)
{
    const int64_t columns = grid->xDimension.getValue();
    const int64_t rows = grid->zDimension.getValue();
    return columns > 1 && rows > 1 && columns * rows <= grid->height.getNum() &&
           gridValuesFit<SoVRMLColor>(
               grid->color, &SoVRMLColor::color, grid->colorPerVertex.getValue(), columns, rows) &&
           gridValuesFit<SoVRMLNormal>(
               grid->normal, &SoVRMLNormal::vector, grid->normalPerVertex.getValue(), columns, rows) &&
           gridValuesFit<SoVRMLTextureCoordinate>(grid->texCoord, &SoVRMLTextureCoordinate::point, true, columns, rows);
}

/// The scene graph takes a node for what belongs there.
template <class Expected> bool isNoneOr(const SoSFNode& node)
{
    return !node.getValue() || as<Expected>(node.getValue());
}

bool fits(SoState* state, const SoNode* node)
{
    if (const auto* shape = as<SoVertexShape>(node); shape && !isNoneOr<SoVertexProperty>(shape->vertexProperty)) {
        return false;
    }
    if (const auto* shape = as<SoNonIndexedShape>(node)) {
        return countsFit(state, shape);
    }
    if (const auto* shape = as<SoIndexedShape>(node)) {
        return indicesFit(state, shape);
    }
    if (const auto* shape = as<SoVRMLIndexedShape>(node)) {
        return vrmlFacesFit(shape);
    }
    if (const auto* shape = as<SoVRMLIndexedLine>(node)) {
        return vrmlFits(shape);
    }
    if (const auto* shape = as<SoVRMLPointSet>(node)) {
        return vrmlPointsFit(shape);
    }
    if (const auto* grid = as<SoVRMLElevationGrid>(node)) {
        return gridFits(grid);
    }
    if (const auto* text = as<SoVRMLText>(node)) {
        return isNoneOr<SoVRMLFontStyle>(text->fontStyle);
    }
    if (const auto* image = as<SoImage>(node)) {
        return isImageSide(image->width.getValue()) && isImageSide(image->height.getValue());
    }
    if (const auto* texture = as<SoTextureUnit>(node)) {
        return isTextureUnit(texture->unit.getValue());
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
        if (isFit(action)) {
            const SufficientValues values(action->getState(), this);
            Drawable<Shape>(this)->Shape::GLRender(action);
        }
    }
    void callback(SoCallbackAction* action) override
    {
        if (isFit(action)) {
            const SufficientValues values(action->getState(), this);
            Drawable<Shape>(this)->Shape::callback(action);
        }
    }
    void rayPick(SoRayPickAction* action) override
    {
        if (isFit(action)) {
            const SufficientValues values(action->getState(), this);
            Drawable<Shape>(this)->Shape::rayPick(action);
        }
    }
    void pick(SoPickAction* action) override
    {
        if (isFit(action)) {
            Drawable<Shape>(this)->Shape::pick(action);
        }
    }
    void getBoundingBox(SoGetBoundingBoxAction* action) override
    {
        if (isFit(action)) {
            Drawable<Shape>(this)->Shape::getBoundingBox(action);
        }
    }
    void getPrimitiveCount(SoGetPrimitiveCountAction* action) override
    {
        if (isFit(action)) {
            Drawable<Shape>(this)->Shape::getPrimitiveCount(action);
        }
    }

private:
    /// Tells once when a shape is left out, unless it only waits for its points.
    bool isFit(SoAction* action)
    {
        const bool wasFit = std::exchange(_isFit, fits(action->getState(), this));
        if (wasFit && !_isFit && numberIn<SoCoordinateElement>(action->getState()) > 0) {
            SoDebugError::postWarning(
                "SceneBridge", "%s is left out, since its points, indices or counts don't fit each other.",
                this->getTypeId().getName().getString());
        }
        return _isFit;
    }

    bool _isFit = true;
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
        SoIndexedNurbsCurve, SoIndexedNurbsSurface, SoVRMLIndexedFaceSet, SoVRMLIndexedLineSet, SoVRMLPointSet,
        SoVRMLElevationGrid, SoVRMLText, SoImage, SoTextureUnit>();
}
