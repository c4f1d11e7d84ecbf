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
#include <Inventor/elements/SoMultiTextureEnabledElement.h>
#include <Inventor/elements/SoNormalBindingElement.h>
#include <Inventor/elements/SoNormalElement.h>
#include <Inventor/elements/SoOverrideElement.h>
#include <Inventor/elements/SoTextureCoordinateBindingElement.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/lists/SoFieldList.h>
#include <Inventor/misc/SoState.h>
#include <Inventor/nodes/SoNodes.h>
#include <Inventor/VRMLnodes/SoVRMLNodes.h>

#include <algorithm>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

namespace {

constexpr int _toTheLastPoint = -1;

/// Normals are bound by the same numbers.
using Binding = SoMaterialBindingElement::Binding;

template <class Node> const Node* as(const SoNode* node)
{
    return node && node->isOfType(Node::getClassTypeId()) ? static_cast<const Node*>(node) : nullptr;
}

template <class Element> bool has(SoState* state)
{
    return state->isElementEnabled(Element::getClassStackIndex());
}

template <class Shape, class... Others> constexpr bool _isAny = (std::is_same_v<Shape, Others> || ...);

/// What a shape makes of points that follow each other.
enum class Run { Points, Line, Face, Strip };

template <class Shape>
constexpr Run _runOf = _isAny<Shape, SoLineSet, SoIndexedLineSet, SoVRMLIndexedLineSet>   ? Run::Line
                       : _isAny<Shape, SoFaceSet, SoIndexedFaceSet, SoVRMLIndexedFaceSet> ? Run::Face
                       : _isAny<Shape, SoTriangleStripSet, SoIndexedTriangleStripSet>     ? Run::Strip
                                                                                          : Run::Points;

template <class Shape> constexpr bool _isGrid = _isAny<Shape, SoQuadMesh, SoVRMLElevationGrid>;

template <class Shape>
constexpr bool _isSpline = _isAny<Shape, SoNurbsCurve, SoNurbsSurface, SoIndexedNurbsCurve, SoIndexedNurbsSurface>;

template <class Shape>
constexpr bool _isIndexed =
    std::is_base_of_v<SoIndexedShape, Shape> || _isAny<Shape, SoVRMLIndexedFaceSet, SoVRMLIndexedLineSet>;

/// The points that a shape reads, and the numbers of colours or normals when each part, face or vertex has its own.
struct Demand
{
    void add(Run run, int64_t length)
    {
        const auto from = [length](int64_t first) { return std::max<int64_t>(length - first, 0); };
        parts += run == Run::Points ? length : run == Run::Line ? from(1) : 1;
        faces += run == Run::Points ? length : run == Run::Strip ? from(2) : 1;
        vertices += length;
        shortest = std::min(shortest, length);
    }

    int64_t of(int binding) const
    {
        return binding >= Binding::PER_VERTEX ? vertices : binding >= Binding::PER_FACE ? faces : parts;
    }

    int64_t parts = 0;
    int64_t faces = 0;
    int64_t vertices = 0;
    int64_t shortest = std::numeric_limits<int64_t>::max(); ///< run
    int64_t end = 0;                                        ///< of the points that are read
    int64_t places = 0;                                     ///< in the list of indices, up to the last point
};

Demand demandOf(int64_t rows, int64_t columns)
{
    return {rows - 1, (rows - 1) * (columns - 1), rows * columns, std::min(rows, columns), rows * columns};
}

Demand demandOf(Run run, const SoMFInt32& indices)
{
    Demand demand;
    int64_t length = 0;
    const int32_t* const first = indices.getValues(0);
    for (int i = 0; i < indices.getNum(); ++i) {
        if (first[i] < 0) {
            demand.add(run, std::exchange(length, 0));
        } else {
            ++length;
            demand.end = std::max<int64_t>(demand.end, int64_t(first[i]) + 1);
            demand.places = i + 1;
        }
    }
    if (length > 0) {
        demand.add(run, length);
    }
    return demand;
}

template <class Shape> Demand demandOf(const Shape* shape, int64_t points)
{
    if constexpr (std::is_same_v<Shape, SoQuadMesh>) {
        return demandOf(shape->verticesPerColumn.getValue(), shape->verticesPerRow.getValue());
    } else if constexpr (std::is_same_v<Shape, SoVRMLElevationGrid>) {
        return demandOf(shape->zDimension.getValue(), shape->xDimension.getValue());
    } else if constexpr (_isIndexed<Shape>) {
        return demandOf(_runOf<Shape>, shape->coordIndex);
    } else {
        Demand demand;
        const auto add = [&](int length) { demand.add(_runOf<Shape>, length == _toTheLastPoint ? points : length); };
        if constexpr (std::is_same_v<Shape, SoVRMLPointSet>) {
            add(_toTheLastPoint);
        } else if constexpr (std::is_base_of_v<SoPointSet, Shape>) {
            add(shape->numPoints.getValue());
        } else if (shape->numVertices.getNum() == 1) {
            add(shape->numVertices[0]);
        } else {
            for (int i = 0; i < shape->numVertices.getNum(); ++i) {
                demand.add(_runOf<Shape>, shape->numVertices[i]);
            }
        }
        demand.end = demand.vertices;
        return demand;
    }
}

/// How many points there are for a shape. What its own properties hold takes the place of what the scene said before.
template <class Shape> int64_t pointsFor(SoState* state, const Shape* shape)
{
    if constexpr (std::is_same_v<Shape, SoVRMLElevationGrid>) {
        return shape->height.getNum();
    } else if constexpr (std::is_base_of_v<SoVRMLGeometry, Shape>) {
        const auto* coordinates = as<SoVRMLCoordinate>(shape->coord.getValue());
        return coordinates ? coordinates->point.getNum() : -1;
    } else {
        int64_t points = SoCoordinateElement::getInstance(state)->getNum();
        if constexpr (std::is_base_of_v<SoVertexShape, Shape>) {
            const auto* own = as<SoVertexProperty>(shape->vertexProperty.getValue());
            points = own && own->vertex.getNum() > 0 ? own->vertex.getNum() : points;
        }
        if constexpr (std::is_base_of_v<SoNonIndexedShape, Shape>) {
            return shape->startIndex.getValue() < 0 ? -1 : points - shape->startIndex.getValue();
        }
        return points;
    }
}

/// A shape's \a own indices lead to its values, or else those of its points, or their order.
bool valuesFit(int binding, int values, const Demand& demand, const SoMFInt32* own)
{
    const bool isPerVertex = binding == Binding::PER_VERTEX_INDEXED;
    const bool isIndexed = isPerVertex || binding == Binding::PER_PART_INDEXED || binding == Binding::PER_FACE_INDEXED;
    if (!isIndexed || !own || own->getNum() == 0 || (*own)[0] < 0) {
        return (isPerVertex ? demand.end : demand.of(binding)) <= values;
    }
    const int64_t needed = isPerVertex ? demand.places : demand.of(binding);
    const int32_t* const first = own->getValues(0);
    return needed <= own->getNum() &&
           std::all_of(first, first + needed, [values](int32_t index) { return index >= -1 && index < values; });
}

/// Whether a VRML shape lacks the node of that name, or finds all values in it.
template <class Node, class Values>
bool nodeFits(const SoNode* shape, const std::string& name, Values values, const Demand& demand)
{
    const auto* const node = static_cast<const SoSFNode*>(shape->getField(name.c_str()));
    if (!node || !node->getValue()) {
        return true;
    }
    const auto* const isPerVertex = static_cast<const SoSFBool*>(shape->getField((name + "PerVertex").c_str()));
    const auto* const indices = static_cast<const SoMFInt32*>(shape->getField((name + "Index").c_str()));
    const int binding =
        isPerVertex && !isPerVertex->getValue() ? Binding::PER_FACE_INDEXED : Binding::PER_VERTEX_INDEXED;
    const auto* const holder = as<Node>(node->getValue());
    return holder && valuesFit(binding, (holder->*values).getNum(), demand, indices);
}

struct Unref
{
    void operator()(SoNode* node) const { node->unref(); }
};

/// The scene graph makes up normals from points with three coordinates only. Points with four become such ones once
/// for each change, in a node of their own: what the scene graph keeps of a shape holds as long as that node.
class FlatPoints
{
public:
    void set(SoState* state, const SoCoordinateElement* points)
    {
        if (!_node || _source != points->getNodeId()) {
            _source = points->getNodeId();
            _node.reset(new SoCoordinate3);
            _node->ref();
            _node->point.setNum(points->getNum());
            for (int i = 0; i < points->getNum(); ++i) {
                const SbVec4f& point = points->get4(i);
                // Without a weight it would be nowhere.
                _node->point.set1Value(i, point[3] == 0 ? SbVec3f(point.getValue()) : points->get3(i));
            }
        }
        SoCoordinateElement::set3(state, _node.get(), _node->point.getNum(), _node->point.getValues(0));
    }

private:
    std::unique_ptr<SoCoordinate3, Unref> _node;
    SbUniqueId _source = 0;
};

/// While it lives, colours and normals that don't suffice for each vertex or face count for the whole shape, and
/// texture coordinates that don't suffice are made up, or the textures are off. The scene graph would read on beyond
/// them. Lines and faces without the indices that they announce have values that follow each other.
class SufficientValues
{
public:
    SufficientValues(SoState* state, SoVertexShape* shape, const Demand& demand, FlatPoints& flat) : _state(state)
    {
        const auto* indexed = as<SoIndexedShape>(shape);
        const auto* own = as<SoVertexProperty>(shape->vertexProperty.getValue());
        if (const auto* points = SoCoordinateElement::getInstance(state); !points->is3D()) {
            push();
            flat.set(state, points);
        }
        const auto possibleBinding = [&](int binding, int values, const SoMFInt32* indices) {
            const bool lacksIndices =
                indexed && !as<SoIndexedPointSet>(shape) && (indices->getNum() == 0 || (*indices)[0] < 0);
            if (lacksIndices && binding == Binding::PER_PART_INDEXED) {
                binding = Binding::PER_PART;
            } else if (lacksIndices && binding == Binding::PER_FACE_INDEXED) {
                binding = Binding::PER_FACE;
            }
            const bool suffice =
                values == 0 || binding == Binding::OVERALL || valuesFit(binding, values, demand, indices);
            return suffice ? binding : int(Binding::OVERALL);
        };
        if (has<SoLazyElement>(state) && has<SoMaterialBindingElement>(state)) {
            const int ownColors = own ? own->orderedRGBA.getNum() : 0;
            const int binding = ownColors > 0 ? own->materialBinding.getValue() : SoMaterialBindingElement::get(state);
            const int possible = possibleBinding(
                binding, ownColors > 0 ? ownColors : SoLazyElement::getInstance(state)->getNumDiffuse(),
                indexed ? &indexed->materialIndex : nullptr);
            if (possible != binding) {
                push();
                SoMaterialBindingElement::set(state, shape, Binding(possible));
                SoOverrideElement::setMaterialBindingOverride(state, shape, TRUE);
            }
        }
        if (has<SoNormalElement>(state) && has<SoNormalBindingElement>(state)) {
            const int ownNormals = own ? own->normal.getNum() : 0;
            const int binding = ownNormals > 0 ? own->normalBinding.getValue() : SoNormalBindingElement::get(state);
            const int possible = possibleBinding(
                binding, ownNormals > 0 ? ownNormals : SoNormalElement::getInstance(state)->getNum(),
                indexed ? &indexed->normalIndex : nullptr);
            if (possible != binding) {
                push();
                SoNormalBindingElement::set(state, shape, SoNormalBindingElement::Binding(possible));
                SoOverrideElement::setNormalBindingOverride(state, shape, TRUE);
            }
        }
        if (has<SoMultiTextureCoordinateElement>(state) && has<SoMultiTextureEnabledElement>(state)) {
            const int binding =
                SoTextureCoordinateBindingElement::get(state) == SoTextureCoordinateBindingElement::PER_VERTEX_INDEXED
                    ? Binding::PER_VERTEX_INDEXED
                    : Binding::PER_VERTEX;
            const int ownCoordinates = own ? std::max(own->texCoord3.getNum(), own->texCoord.getNum()) : 0;
            int lastUnit = -1;
            const SbBool* isUsed = SoMultiTextureEnabledElement::getEnabledUnits(state, lastUnit);
            for (int unit = 0; unit <= lastUnit; ++unit) {
                const bool areOwn = ownCoordinates > 0 && unit == own->textureUnit[0];
                const int coordinates =
                    areOwn ? ownCoordinates : SoMultiTextureCoordinateElement::getInstance(state)->getNum(unit);
                if (!isUsed[unit] ||
                    possibleBinding(binding, coordinates, indexed ? &indexed->textureCoordIndex : nullptr) == binding) {
                    continue;
                }
                push();
                if (areOwn) {
                    SoMultiTextureEnabledElement::disableAll(state);
                    break;
                }
                SoMultiTextureCoordinateElement::setDefault(state, shape, unit);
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
};

/// A copy whose indices the scene graph can follow, unless it can follow the shape's own: markers have no ends, and a
/// line has two points.
template <class Shape> std::unique_ptr<Shape, Unref> followableCopy(const Shape* shape)
{
    constexpr bool isLine = _runOf<Shape> == Run::Line;
    constexpr bool areMarkers = std::is_same_v<Shape, SoIndexedMarkerSet>;
    if constexpr (_isIndexed<Shape> && (isLine || _runOf<Shape> == Run::Points)) {
        const int count = shape->coordIndex.getNum();
        const int32_t* const indices = shape->coordIndex.getValues(0);
        const auto isEnd = [&](int place) { return place < 0 || place >= count || indices[place] < 0; };
        bool isFine = true;
        std::vector<int> places;
        for (int i = 0; i < count; ++i) {
            const int times = isEnd(i) ? isLine && !isEnd(i - 1) : isLine && isEnd(i - 1) && isEnd(i + 1) ? 2 : 1;
            places.insert(places.end(), size_t(times), i);
            isFine = isFine && times == 1;
        }
        if constexpr (areMarkers) {
            isFine = isFine && shape->markerIndex.getNum() >= count;
        }
        if (isFine) {
            return nullptr;
        }
        std::unique_ptr<Shape, Unref> copy(new Shape);
        copy->ref();
        copy->copyFieldValues(shape);
        SoFieldList fields;
        copy->getFields(fields);
        for (int i = 0; i < fields.getLength(); ++i) {
            auto* const list = dynamic_cast<SoMFInt32*>(fields[i]);
            if (!list || list->getNum() == 0) {
                continue;
            }
            // Lists of that length go along with the indices. Of the markers the last one serves all that follow.
            const bool goesAlong = list->getNum() == count;
            if (goesAlong || (areMarkers && list == copy->getField("markerIndex"))) {
                std::vector<int32_t> values;
                for (size_t place = 0; place < places.size(); ++place) {
                    values.push_back((*list)[std::min(goesAlong ? places[place] : int(place), list->getNum() - 1)]);
                }
                list->setNum(0);
                list->setValues(0, int(values.size()), values.data());
            }
        }
        return copy;
    }
    return nullptr;
}

/// One direction of a curve or surface. Its order is what the knots are more than its points.
bool splineFits(int points, const SoMFFloat& knots)
{
    constexpr int highestOrder = 24; // OpenGL's utility library has no more
    const int order = knots.getNum() - points;
    const float* first = knots.getValues(0);
    return order >= 2 && order <= std::min(points, highestOrder) && std::is_sorted(first, first + knots.getNum());
}

template <class Spline> bool splineFits(const Spline* spline, int64_t points)
{
    if constexpr (_isAny<Spline, SoIndexedNurbsCurve, SoIndexedNurbsSurface>) {
        if (demandOf(Run::Points, spline->coordIndex).end > points) {
            return false;
        }
        points = spline->coordIndex.getNum();
    }
    if constexpr (_isAny<Spline, SoNurbsCurve, SoIndexedNurbsCurve>) {
        const int count = spline->numControlPoints.getValue();
        return count <= points && splineFits(count, spline->knotVector);
    } else {
        const int u = spline->numUControlPoints.getValue();
        const int v = spline->numVControlPoints.getValue();
        return splineFits(u, spline->uKnotVector) && splineFits(v, spline->vKnotVector) && int64_t(u) * v <= points;
    }
}

/// A marker for each point, the last one for all that follow.
bool areMarkers(const SoMFInt32& indices)
{
    const int32_t* first = indices.getValues(0);
    return indices.getNum() > 0 && std::all_of(first, first + indices.getNum(), [](int32_t index) {
               return index >= SoMarkerSet::NONE && index < SoMarkerSet::getNumDefinedMarkers();
           });
}

/// Traversal calls the nodes themselves, so each class gets a successor that looks first.
template <class Shape> class Guarded : public Shape
{
public:
    void GLRender(SoGLRenderAction* action) override
    {
        traverse(action, [action](Shape* shape) { shape->Shape::GLRender(action); });
    }
    void callback(SoCallbackAction* action) override
    {
        traverse(action, [action](Shape* shape) { shape->Shape::callback(action); });
    }
    void rayPick(SoRayPickAction* action) override
    {
        traverse(action, [action](Shape* shape) { shape->Shape::rayPick(action); });
    }
    void pick(SoPickAction* action) override
    {
        traverse(action, [action](Shape* shape) { shape->Shape::pick(action); });
    }
    void getBoundingBox(SoGetBoundingBoxAction* action) override
    {
        traverse(action, [action](Shape* shape) { shape->Shape::getBoundingBox(action); });
    }
    void getPrimitiveCount(SoGetPrimitiveCountAction* action) override
    {
        traverse(action, [action](Shape* shape) { shape->Shape::getPrimitiveCount(action); });
    }

private:
    template <class Draw> void traverse(SoAction* action, Draw draw)
    {
        SoState* const state = action->getState();
        const int64_t points = pointsFor<Shape>(state, this);
        if (_lookedAt != this->getNodeId() || _points != points) {
            _points = points;
            const bool wasFit = std::exchange(_isFit, lookAgain());
            _lookedAt = this->getNodeId();
            if (wasFit && !_isFit && SoCoordinateElement::getInstance(state)->getNum() > 0) {
                // Otherwise it only waits for its points.
                SoDebugError::postWarning(
                    "SceneBridge", "%s is left out, since its points, indices or counts don't fit each other.",
                    this->getTypeId().getName().getString());
            }
        }
        if (!_isFit) {
            return;
        }
        Shape* const shape = _copy ? _copy.get() : this;
        if constexpr (std::is_base_of_v<SoVertexShape, Shape>) {
            const SufficientValues values(state, shape, _demand, _flatPoints);
            draw(shape);
        } else {
            draw(shape);
        }
    }

    /// Once for each change, since it takes a look at all indices.
    bool lookAgain()
    {
        if constexpr (_isSpline<Shape>) {
            return splineFits<Shape>(this, _points);
        } else {
            _copy = followableCopy<Shape>(this);
            _demand = demandOf<Shape>(_copy ? _copy.get() : this, _points);
            constexpr bool isFull = _runOf<Shape> == Run::Strip || std::is_same_v<Shape, SoFaceSet>;
            bool isFit = _demand.end <= _points && _demand.shortest >= (isFull ? 3 : _isGrid<Shape> ? 2 : 0);
            if constexpr (_isAny<Shape, SoMarkerSet, SoIndexedMarkerSet>) {
                isFit = isFit && areMarkers(this->markerIndex);
            }
            if constexpr (std::is_base_of_v<SoVertexShape, Shape>) {
                isFit = isFit && isPossible(this, "vertexProperty", &this->vertexProperty);
            }
            if constexpr (std::is_base_of_v<SoVRMLGeometry, Shape>) {
                isFit = isFit && nodeFits<SoVRMLColor>(this, "color", &SoVRMLColor::color, _demand) &&
                        nodeFits<SoVRMLNormal>(this, "normal", &SoVRMLNormal::vector, _demand) &&
                        nodeFits<SoVRMLTextureCoordinate>(this, "texCoord", &SoVRMLTextureCoordinate::point, _demand);
            }
            return isFit;
        }
    }

    SbUniqueId _lookedAt = 0;
    int64_t _points = 0;
    Demand _demand;
    FlatPoints _flatPoints;
    std::unique_ptr<Shape, Unref> _copy;
    bool _isFit = true;
};

} // namespace

void guardShapes()
{
    replaceTypes<
        Guarded, SoPointSet, SoMarkerSet, SoLineSet, SoFaceSet, SoTriangleStripSet, SoQuadMesh, SoIndexedPointSet,
        SoIndexedMarkerSet, SoIndexedLineSet, SoIndexedFaceSet, SoIndexedTriangleStripSet, SoNurbsCurve, SoNurbsSurface,
        SoIndexedNurbsCurve, SoIndexedNurbsSurface, SoVRMLIndexedFaceSet, SoVRMLIndexedLineSet, SoVRMLPointSet,
        SoVRMLElevationGrid>();
}
