#include "InvMeshHandler.h"

#include "gnContour.h"
#include "gnTMesh.h"

#include <Inventor/errors/SoDebugError.h>
#include <Inventor/nodes/SoIndexedFaceSet.h>
#include <Inventor/nodes/SoIndexedLineSet.h>
#include <Inventor/nodes/SoMatrixTransform.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/nodes/SoVertexProperty.h>

#include <algorithm>
#include <new>

namespace {

/// Fills a field with an array of Glint's and frees that.
template <class Field, class Number> void takeArray(Field& field, Number* array, unsigned count)
{
    field.setNum(0);
    if (count > 0) {
        field.setValues(0, int(count), reinterpret_cast<decltype(field.getValues(0))>(array));
    }
    delete[] array;
}

template <class Field, class Number>
bool exportInto(
    Field& field, const gnTMesh& mesh, void (gnTMesh::*fill)(Number*) const, unsigned count, const char* name)
{
    field.setNum(0);
    try {
        field.setNum(int(count));
        (mesh.*fill)(reinterpret_cast<Number*>(field.startEditing()));
        field.finishEditing();
    } catch (const std::bad_alloc&) {
        field.setNum(0);
        SoDebugError::post(
            "Error in InvMeshHandler::addTMeshTree:", " Could not get %s array (not enough memory?)", name);
        return false;
    }
    return true;
}

bool emptyTree(SoGroup* group, const char* location)
{
    if (!group) {
        SoDebugError::post(location, "No valid child root. Ignoring call");
        return false;
    }
    group->removeAllChildren();
    return true;
}

} // namespace

InvMeshHandler::InvMeshHandler()
    : _root(new SoSwitch), _transform(new SoMatrixTransform), _complexitySwitch(new SoGlintComplexitySwitch)
{
    _root->ref();
    _root->whichChild = SO_SWITCH_ALL;
    _root->addChild(_transform);
    _root->addChild(_complexitySwitch);
    _complexitySwitch->addChild(new SoSeparator);
    _complexitySwitch->addChild(new SoSeparator);
    // Viewers ask for the box before their first frame.
    _complexitySwitch->whichChild = 1;
}

InvMeshHandler::~InvMeshHandler()
{
    _root->unref();
}

void InvMeshHandler::setMatrix(const float values[16])
{
    _transform->matrix = SbMatrix(reinterpret_cast<const SbMat*>(values));
}

void InvMeshHandler::setVisible(bool isVisible)
{
    SoGlintComplexitySwitch::setWhichChildQuietly(_root, isVisible ? SO_SWITCH_ALL : SO_SWITCH_NONE);
}

void InvMeshHandler::setLowResContour(gnContour* contour, short x, short y, short z)
{
    addContourTree(tree(0), contour, x, y, z);
}

void InvMeshHandler::setHighResContour(gnContour* contour, short x, short y, short z)
{
    addContourTree(tree(1), contour, x, y, z);
}

void InvMeshHandler::addTMeshTree(SoGroup* group, const gnTMesh* mesh)
{
    SOGLINT_TRACE(InvMeshHandler::addTMeshTree);
    if (!emptyTree(group, "InvMeshHandler::addTMeshTree:") || !mesh) {
        return;
    }
    auto* const vertices = new SoVertexProperty;
    auto* const faces = new SoIndexedFaceSet;
    group->addChild(vertices);
    group->addChild(faces);
    if (!exportInto(vertices->vertex, *mesh, &gnTMesh::fillVertices, mesh->numVertices(), "vertex") ||
        !exportInto(vertices->normal, *mesh, &gnTMesh::fillNormals, mesh->numVertices(), "normal") ||
        (_useColors &&
         !exportInto(vertices->orderedRGBA, *mesh, &gnTMesh::fillOrderedRGBA, mesh->numVertices(), "ordered RGBA"))) {
        return;
    }
    SbVec3f* const points = vertices->vertex.startEditing();
    std::for_each_n(points, vertices->vertex.getNum(), [this](SbVec3f& point) { point += _meshOrigin; });
    vertices->vertex.finishEditing();
    vertices->normalBinding = SoVertexProperty::PER_VERTEX_INDEXED;
    if (_useColors) {
        vertices->materialBinding = SoVertexProperty::PER_VERTEX_INDEXED;
    }
    exportInto(faces->coordIndex, *mesh, &gnTMesh::fillFaces, 4 * mesh->numTriangles(), "ordered face");
}

void InvMeshHandler::addContourTree(SoGroup* group, gnContour* contour, short x, short y, short z)
{
    SOGLINT_TRACE(InvMeshHandler::addContourTree);
    if (!emptyTree(group, "InvMeshHandler::addContourTree:") || !contour) {
        return;
    }
    auto* const vertices = new SoVertexProperty;
    auto* const lines = new SoIndexedLineSet;
    group->addChild(vertices);
    group->addChild(lines);
    float* points = nullptr;
    int* indices = nullptr;
    unsigned pointCount = 0, indexCount = 0;
    if (!contour->getVertexAndIndexArray(points, pointCount, indices, indexCount, x, y, z)) {
        SoDebugError::post(
            "Error in InvMeshHandler::addContourTree:", " Could not et vertex or index array (not enough memory?)");
        return;
    }
    takeArray(vertices->vertex, points, pointCount);
    takeArray(lines->coordIndex, indices, indexCount);
}
