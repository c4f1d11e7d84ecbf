#pragma once

#include "GlintExport.h"
#include "gnLargeArray.h"
#include "gnVector.h"

class gnTMeshTriangle;

/// A corner that the triangles of a gnTMesh share. Its colour word has red in the highest byte, as in Inventor.
class GLINT_EXPORT gnTMeshVertex
{
public:
    using Triangles = gnLargeArray<gnTMeshTriangle>;

    gnTMeshVertex() = default;
    gnTMeshVertex(const gnPoint3d& origin, const gnPoint3d& point, uint32_t color)
        : _origin(origin), _point(point), _color(color)
    {
    }

    const gnPoint3d& pnt() const { return _point; }
    void pnt(const gnPoint3d& point);
    void pntxyz(float x, float y, float z) { pnt({x, y, z}); }
    /// The position of the cube that the vertex was found in.
    const gnPoint3d& origPnt() const { return _origin; }
    void origPnt(const gnPoint3d& origin);
    void origPntxyz(float x, float y, float z) { origPnt({x, y, z}); }

    /// The normal: the one that was given, or the mean of the triangles' by their areas, computed when first needed.
    const gnVector3d& vec(const Triangles& triangles) const;
    /// Holds until a point is set or a triangle added.
    void vec(const gnVector3d& normal);
    void vecxyz(float x, float y, float z) { vec(gnVector3d(x, y, z)); }
    void calcV(const Triangles& triangles) const;

    void setColor(uint32_t color) { _color = color; }
    uint32_t getColor() const { return _color; }
    /// For the caller's own use.
    void setWorkFlag(short flag) { _workFlag = flag; }
    short getWorkFlag() const { return _workFlag; }

    /// The list stays the vertex's.
    void getTriangleIndices(const unsigned** list, unsigned* count) const;
    /// Does nothing for a triangle that it knows. 0 when memory runs out.
    short addTriangle(unsigned index);

    /// These give OpenGL one vertex, between the caller's glBegin and glEnd.
    void draw(short coloring) const;
    void draw(uint32_t color) const;
    /// The two ends of the normal, for GL_LINES.
    void drawVector(const Triangles& triangles, float length, uint32_t color) const;

    bool operator==(const gnTMeshVertex& other) const { return *this == other._point; }
    bool operator==(const gnPoint3d& point) const { return _point.equals(point); }

private:
    friend class gnTMesh;

    enum class Normal : uint8_t { Unknown, Computed, Given };
    static constexpr unsigned fewTriangles = 8;

    const unsigned* triangleIndices() const { return _many.empty() ? _few : _many.data(); }
    /// addTriangle for one that the vertex can't know yet. Throws std::bad_alloc.
    void appendTriangle(unsigned index)
    {
        if (_triangleCount == fewTriangles) {
            _many.assign(_few, _few + fewTriangles);
        }
        (_triangleCount < fewTriangles ? _few[_triangleCount] : _many.emplace_back()) = index;
        ++_triangleCount;
        _normalState = Normal::Unknown;
    }
    void setNormalFromSum(gnVector3d sum) const
    {
        _normal = sum.length() > 1e-9f ? sum.norm() : sum;
        _normalState = Normal::Computed;
    }
    /// For smoothing, which keeps a normal that was given.
    void moveBy(const gnVector3d& displacement);

    gnPoint3d _origin;
    gnPoint3d _point;
    mutable gnVector3d _normal;
    uint32_t _color = 0;
    short _workFlag = 0;
    mutable Normal _normalState = Normal::Unknown;
    unsigned _triangleCount = 0;
    /// Nearly every vertex does without a list on the heap.
    unsigned _few[fewTriangles] = {};
    std::vector<unsigned> _many;
};
