#pragma once

#include "gnCubeGrid.h"
#include "gnTMesh.h"

/// The triangles of some layers of cubes, with the vertices in the order in which the triangles meet them.
struct gnMeshPiece
{
    struct Vertex
    {
        gnPoint3d origin;
        gnPoint3d point;
    };

    /// Those of an array's items that belong to the piece.
    template <typename Item> struct Items
    {
        const Item* begin() const { return array->data() + first; }
        const Item* end() const { return begin() + count; }
        const Item& operator[](size_t i) const { return begin()[i]; }

        const gnLargeArray<Item>* array = nullptr;
        size_t first = 0;
        size_t count = 0;
    };

    Items<Vertex> vertices;
    Items<std::array<unsigned, 3>> triangles;
    std::vector<gnTriVertex> flatTriangles;
    /// The height of the lowest plane. Only there the piece below can have the same vertices.
    float bottom = 0;
};

/// The vertices that lie in one plane of a grid or on the edges that lead up from there, by the place: an open hash
/// table.
class gnPlaneVertices
{
public:
    /// The number there, or noVertex to be replaced. The reference holds until the next makeRoom.
    unsigned& at(size_t place)
    {
        for (size_t slot = place * 0x9e3779b97f4a7c15 >> 32;; ++slot) {
            Entry& entry = _entries[slot & (_entries.size() - 1)];
            if (entry.place == place) {
                return entry.vertex;
            }
            if (entry.place == noPlace) {
                ++_count;
                entry.place = place;
                return entry.vertex;
            }
        }
    }
    /// For the edges and corners of one more cube.
    void makeRoom()
    {
        if (2 * (_count + 20) > _entries.size()) {
            grow();
        }
    }
    void clear();

private:
    static constexpr size_t noPlace = ~size_t(0);

    struct Entry
    {
        size_t place = noPlace;
        unsigned vertex = gnTMesh::noVertex;
    };

    void grow();

    std::vector<Entry> _entries{256};
    size_t _count = 0;
};

/// Makes one piece after the other from cubes in the grid's order, and keeps their vertices and triangles.
///
/// A vertex is known by the edge of the grid that it lies on or, at an edge's end, by that corner. That takes less time
/// than to look for its position.
class gnMeshPieceMaker
{
public:
    /// A corner of a triangle.
    struct Corner
    {
        gnPoint3d point;
        /// The vertex there, or noVertex as long as no triangle has needed it.
        unsigned* vertex;
    };

    /// Makes room for that many vertices: longer arrays would mean to copy and to touch fresh memory.
    gnMeshPieceMaker(const gnCubeGrid& grid, size_t expectedVertices);

    void startPiece();
    void startCube(const gnCubeGrid::Triple& position);
    /// The corner on the cube's edge between two of its corners; find() tells its position.
    template <typename Find> Corner cornerOn(int oneEnd, int otherEnd, Find find)
    {
        const auto [from, to] = std::minmax(oneEnd, otherEnd);
        unsigned& onEdge = vertexAt(from, from ^ to);
        if (onEdge != gnTMesh::noVertex) {
            return {_vertices[_piece.vertices.first + onEdge].point, &onEdge};
        }
        const gnPoint3d point = find();
        for (int end : {from, to}) {
            if (point.equals(_grid.cornerOf(_position, end))) {
                return {point, &vertexAt(end, 0)};
            }
        }
        return {point, &onEdge};
    }
    /// What gnTMesh::addTriangle does.
    void addTriangle(const Corner& a, const Corner& b, const Corner& c);
    gnMeshPiece finishPiece(float bottom);

private:
    /// For a cube's corner (direction 0), or the edge that leads from it along z (1), y (2) or x (4).
    unsigned& vertexAt(int corner, int direction)
    {
        const size_t place = _place + size_t(corner >> 2) + _width * size_t(corner >> 1 & 1);
        return _planes[(_layer + corner) & 1].at(4 * place + size_t(direction - direction / 4));
    }
    unsigned numberOf(const Corner& corner);

    const gnCubeGrid& _grid;
    size_t _width;
    gnLargeArray<gnMeshPiece::Vertex> _vertices;
    gnLargeArray<std::array<unsigned, 3>> _triangles;
    gnMeshPiece _piece;
    /// Below and above the layer, the even one first.
    gnPlaneVertices _planes[2];
    gnCubeGrid::Triple _position{};
    size_t _place = 0;
    int _layer = -2;
};
