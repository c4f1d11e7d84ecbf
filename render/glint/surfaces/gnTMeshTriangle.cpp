#include "gnTMeshTriangle.h"

#include <GL/glew.h>

void gnTMeshTriangle::recalcNormalAndArea(const Vertices& vertices)
{
    recalcNormalAndArea(vertices[v1()].pnt(), vertices[v2()].pnt(), vertices[v3()].pnt());
}

void gnTMeshTriangle::recalcNormalAndArea(const gnPoint3d& p1, const gnPoint3d& p2, const gnPoint3d& p3)
{
    _normal = gnVector3d(p1, p2).cross(gnVector3d(p1, p3));
    _area = _normal.length() / 2;
    _center = ((gnVector3d(p1) += p2) += p3) *= 0.33333334f;
}

void gnTMeshTriangle::draw(
    const Vertices& vertices, const gnTMeshVertex::Triangles& triangles, float sign, short coloring) const
{
    for (unsigned corner : _corners) {
        gnVector3d normal = vertices[corner].vec(triangles);
        glNormal3fv((normal *= sign).data());
        vertices[corner].draw(coloring);
    }
}

void gnTMeshTriangle::drawVector(float size) const
{
    gnVector3d tip = _normal;
    (tip *= size) += _center;
    glColor4ub(255, 0, 255, 255);
    glVertex3fv(_center.data());
    glColor4ub(255, 255, 255, 255);
    glVertex3fv(tip.data());
}
