#include "gnTMeshVertex.h"

#include "gnFailure.h"
#include "gnOutputs.h"
#include "gnTMeshTriangle.h"

#include <GL/glew.h>

void gnTMeshVertex::pnt(const gnPoint3d& point)
{
    _point = point;
    _normalState = Normal::Unknown;
}

void gnTMeshVertex::origPnt(const gnPoint3d& origin)
{
    _origin = origin;
    _normalState = Normal::Unknown;
}

void gnTMeshVertex::moveBy(const gnVector3d& displacement)
{
    _point.add(displacement.x(), displacement.y(), displacement.z());
    if (_normalState == Normal::Computed) {
        _normalState = Normal::Unknown;
    }
}

const gnVector3d& gnTMeshVertex::vec(const Triangles& triangles) const
{
    calcV(triangles);
    return _normal;
}

void gnTMeshVertex::vec(const gnVector3d& normal)
{
    _normal = normal;
    _normalState = Normal::Given;
}

void gnTMeshVertex::calcV(const Triangles& triangles) const
{
    if (_normalState != Normal::Unknown) {
        return;
    }
    gnVector3d sum;
    std::for_each_n(triangleIndices(), _triangleCount, [&](unsigned index) { sum += triangles[index].vec(); });
    setNormalFromSum(sum);
}

void gnTMeshVertex::getTriangleIndices(const unsigned** list, unsigned* count) const
{
    gnStore(list, triangleIndices());
    gnStore(count, _triangleCount);
}

short gnTMeshVertex::addTriangle(unsigned index)
{
    if (std::count(triangleIndices(), triangleIndices() + _triangleCount, index)) {
        return 1;
    }
    return gnOrNothing([&]() -> short {
        appendTriangle(index);
        return 1;
    });
}

void gnTMeshVertex::draw(short coloring) const
{
    if (coloring) {
        draw(_color);
    } else {
        glVertex3fv(_point.data());
    }
}

void gnTMeshVertex::draw(uint32_t color) const
{
    glColor4ub(GLubyte(color >> 24), GLubyte(color >> 16), GLubyte(color >> 8), GLubyte(color));
    glVertex3fv(_point.data());
}

void gnTMeshVertex::drawVector(const Triangles& triangles, float length, uint32_t color) const
{
    gnVector3d tip = vec(triangles);
    (tip *= length) += _point;
    draw(color);
    glVertex3fv(tip.data());
}
