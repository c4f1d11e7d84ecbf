#include "gnMeshPiece.h"

#include <utility>

void gnPlaneVertices::clear()
{
    if (_count > 0) {
        std::fill(_entries.begin(), _entries.end(), Entry());
        _count = 0;
    }
}

void gnPlaneVertices::grow()
{
    const std::vector<Entry> former = std::exchange(_entries, std::vector<Entry>(2 * _entries.size()));
    _count = 0;
    for (const Entry& entry : former) {
        if (entry.place != noPlace) {
            at(entry.place) = entry.vertex;
        }
    }
}

gnMeshPieceMaker::gnMeshPieceMaker(const gnCubeGrid& grid, size_t expectedVertices)
    : _grid(grid), _width(grid.numCubes(0) + 1)
{
    _vertices.reserve(expectedVertices);
    _triangles.reserve(2 * expectedVertices);
}

void gnMeshPieceMaker::startPiece()
{
    _piece = {};
    _piece.vertices = {&_vertices, _vertices.size(), 0};
    _piece.triangles = {&_triangles, _triangles.size(), 0};
    _layer = -2;
}

void gnMeshPieceMaker::startCube(const gnCubeGrid::Triple& position)
{
    const gnCubeGrid::Triple number = _grid.numberOf(position);
    if (number[2] != _layer) {
        if (number[2] != _layer + 1) {
            _planes[number[2] & 1].clear();
        }
        _planes[(number[2] + 1) & 1].clear();
        _layer = number[2];
    }
    for (gnPlaneVertices& plane : _planes) {
        plane.makeRoom();
    }
    _position = position;
    _place = size_t(number[0]) + _width * size_t(number[1]);
}

void gnMeshPieceMaker::addTriangle(const Corner& a, const Corner& b, const Corner& c)
{
    if (gnTMesh::hasArea(a.point, b.point, c.point)) {
        _triangles.push_back({numberOf(a), numberOf(b), numberOf(c)});
    } else if (!(a.point == b.point || b.point == c.point || c.point == a.point)) {
        _piece.flatTriangles.push_back({a.point, b.point, c.point});
    }
}

unsigned gnMeshPieceMaker::numberOf(const Corner& corner)
{
    if (*corner.vertex == gnTMesh::noVertex) {
        *corner.vertex = unsigned(_vertices.size() - _piece.vertices.first);
        _vertices.push_back({_grid.cornerOf(_position, 0), corner.point});
    }
    return *corner.vertex;
}

gnMeshPiece gnMeshPieceMaker::finishPiece(float bottom)
{
    _piece.vertices.count = _vertices.size() - _piece.vertices.first;
    _piece.triangles.count = _triangles.size() - _piece.triangles.first;
    _piece.bottom = bottom;
    return std::move(_piece);
}
