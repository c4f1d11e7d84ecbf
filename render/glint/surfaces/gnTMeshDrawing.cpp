// gnTMesh in OpenGL.

#include "gnFailure.h"
#include "gnGLState.h"
#include "gnTMesh.h"

#include <numeric>

namespace {

constexpr size_t shapesPerBreakCheck = 10000;
constexpr size_t pointsPerBreakCheck = 30000;

} // namespace

void gnTMesh::draw(int modes, float size, short coloring) const
{
    if (modes & (TRIANGLE_NORMALS | OUTLINES | FILLED) && !drawTriangles(modes, size, coloring)) {
        return;
    }
    const auto drawPoint = [&](size_t i) {
        if (isVisible(_vertices[i].pnt())) {
            glNormal3fv((gnVector3d(_vertices[i].vec(_triangles)) *= _normalSign).data());
            _vertices[i].draw(coloring);
        }
    };
    if (modes & VERTICES && !drawInBatches(GL_POINTS, numVertices(), pointsPerBreakCheck, drawPoint)) {
        return;
    }
    if (modes & VERTEX_NORMALS) {
        const gnAttribGuard color(GL_CURRENT_BIT);
        drawInBatches(GL_LINES, numVertices(), shapesPerBreakCheck, [&](size_t i) {
            if (isVisible(_vertices[i].pnt())) {
                _vertices[i].drawVector(_triangles, size, 0xff0000ff);
            }
        });
    }
}

bool gnTMesh::drawTriangles(int modes, float size, short coloring) const
{
    const std::vector<unsigned> order = gnOrNothing([this] { return drawingOrder(); });
    const auto drawEach = [&](GLenum primitive, auto drawOne) {
        return drawInBatches(primitive, order.size(), shapesPerBreakCheck, [&](size_t i) {
            if (isTriangleVisible(_triangles[order[i]])) {
                drawOne(_triangles[order[i]]);
            }
        });
    };
    const gnAttribGuard attributes(GL_POLYGON_BIT | GL_CURRENT_BIT);
    glPolygonMode(GL_FRONT_AND_BACK, modes & OUTLINES ? GL_LINE : GL_FILL);
    const auto drawFace = [&](const gnTMeshTriangle& triangle) {
        triangle.draw(_vertices, _triangles, _normalSign, coloring);
    };
    if (modes & (OUTLINES | FILLED) && !drawEach(GL_TRIANGLES, drawFace)) {
        return false;
    }
    return !(modes & TRIANGLE_NORMALS) ||
           drawEach(GL_LINES, [&](const gnTMeshTriangle& triangle) { triangle.drawVector(size); });
}

bool gnTMesh::isTriangleVisible(const gnTMeshTriangle& triangle) const
{
    const auto isOutside = [this](unsigned corner) { return isOutsideSubVolume(_vertices[corner].pnt()); };
    return !isMasked(triangle.center()) &&
           std::none_of(triangle.corners().begin(), triangle.corners().end(), isOutside);
}

std::vector<unsigned> gnTMesh::drawingOrder() const
{
    std::vector<unsigned> order(_triangles.size());
    if (!_sortingOn) {
        std::iota(order.begin(), order.end(), 0);
        return order;
    }
    // Either kind of projection keeps the order of z as the eye sees it.
    float modelView[4][4];
    glGetFloatv(GL_MODELVIEW_MATRIX, modelView[0]);
    const gnVector3d towardsEye(modelView[0][2], modelView[1][2], modelView[2][2]);
    std::vector<std::pair<float, unsigned>> nearness(_triangles.size());
    for (unsigned i = 0; i < numTriangles(); ++i) {
        const float z = towardsEye.dot(_triangles[i].center());
        nearness[i] = {std::isnan(z) ? 0 : z, i};
    }
    std::sort(nearness.begin(), nearness.end());
    std::transform(nearness.begin(), nearness.end(), order.begin(), [](const auto& entry) { return entry.second; });
    return order;
}
