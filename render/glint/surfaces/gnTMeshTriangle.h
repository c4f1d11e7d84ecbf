#pragma once

#include "gnTMeshVertex.h"

#include <array>

/// Three vertices of a gnTMesh, by their indices, and what follows from their positions.
class GLINT_EXPORT gnTMeshTriangle
{
public:
    using Vertices = gnLargeArray<gnTMeshVertex>;

    gnTMeshTriangle(const std::array<unsigned, 3>& corners, const Vertices& vertices) : _corners(corners)
    {
        recalcNormalAndArea(vertices);
    }
    gnTMeshTriangle(
        const std::array<unsigned, 3>& corners, const gnPoint3d& p1, const gnPoint3d& p2, const gnPoint3d& p3)
        : _corners(corners)
    {
        recalcNormalAndArea(p1, p2, p3);
    }

    const std::array<unsigned, 3>& corners() const { return _corners; }
    unsigned v1() const { return _corners[0]; }
    unsigned v2() const { return _corners[1]; }
    unsigned v3() const { return _corners[2]; }

    /// The normal by the right-hand rule, twice as long as the area is large.
    const gnVector3d& vec() const { return _normal; }
    gnVector3d vecN() const { return gnVector3d(_normal).norm(); }
    void setNormal(const gnVector3d& normal) { _normal = normal; }
    void setNormal(float x, float y, float z) { _normal = {x, y, z}; }
    const gnVector3d& center() const { return _center; }
    float area() const { return _area; }
    /// After vertices have moved; the centre too.
    void recalcNormalAndArea(const Vertices& vertices);

    /// Gives OpenGL the corners and their normals times the sign, between the caller's glBegin and glEnd.
    void draw(const Vertices& vertices, const gnTMeshVertex::Triangles& triangles, float sign, short coloring) const;
    /// The two ends of the normal times the size, for GL_LINES.
    void drawVector(float size) const;

    bool operator==(const gnTMeshTriangle& other) const { return _corners == other._corners; }

private:
    void recalcNormalAndArea(const gnPoint3d& p1, const gnPoint3d& p2, const gnPoint3d& p3);

    std::array<unsigned, 3> _corners;
    gnVector3d _normal;
    gnVector3d _center;
    float _area = 0;
};
