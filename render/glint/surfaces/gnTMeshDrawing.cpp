// gnTMesh in OpenGL.

#include "gnColor4f.h"
#include "gnFailure.h"
#include "gnGLState.h"
#include "gnTMesh.h"

#include <numeric>

namespace {

constexpr size_t shapesPerBreakCheck = 10000;
constexpr size_t pointsPerBreakCheck = 30000;
constexpr size_t rememberedCorners = 8192;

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
    const bool needsOrder = _sortingOn || modes & TRIANGLE_NORMALS;
    const std::vector<unsigned> order =
        needsOrder ? gnOrNothing([this] { return drawingOrder(); }) : std::vector<unsigned>();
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
    if (modes & (OUTLINES | FILLED) && !(_sortingOn ? drawEach(GL_TRIANGLES, drawFace) : drawIndexedFaces(coloring))) {
        return false;
    }
    return !(modes & TRIANGLE_NORMALS) ||
           drawEach(GL_LINES, [&](const gnTMeshTriangle& triangle) { triangle.drawVector(size); });
}

/// Neighbours in the list share vertices, which are then lit once and not six times.
bool gnTMesh::drawIndexedFaces(short coloring) const
{
    struct Corner
    {
        gnPoint3d point;
        gnVector3d normal;
        uint32_t color;
    };
    std::vector<Corner> corners;
    std::vector<unsigned> indices;
    // Only a batch's own corners are gathered; a table by the low bits of their numbers finds most of them again.
    struct Seen
    {
        unsigned vertex = noVertex;
        unsigned corner = 0;
    };
    std::vector<Seen> seen;
    const auto cornerOf = [&](unsigned index) {
        Seen& entry = seen[index % rememberedCorners];
        if (entry.vertex != index) {
            const gnTMeshVertex& vertex = _vertices[index];
            entry = {index, unsigned(corners.size())};
            corners.push_back(
                {vertex.pnt(), gnVector3d(vertex.vec(_triangles)) *= _normalSign,
                 gnReverseChannels(vertex.getColor())});
        }
        return entry.corner;
    };
    const bool isRestricted = getMask() || subVolOn();
    return forEachBatch(_triangles.size(), shapesPerBreakCheck, [&](size_t start, size_t end) {
        corners.clear();
        indices.clear();
        seen.assign(rememberedCorners, {});
        for (size_t i = start; i < end; ++i) {
            if (!isRestricted || isTriangleVisible(_triangles[i])) {
                for (const unsigned vertex : _triangles[i].corners()) {
                    indices.push_back(cornerOf(vertex));
                }
            }
        }
        if (indices.empty()) {
            return;
        }
        glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
        glEnableClientState(GL_VERTEX_ARRAY);
        glEnableClientState(GL_NORMAL_ARRAY);
        glVertexPointer(3, GL_FLOAT, sizeof(Corner), &corners[0].point);
        glNormalPointer(GL_FLOAT, sizeof(Corner), &corners[0].normal);
        if (coloring) {
            glEnableClientState(GL_COLOR_ARRAY);
            glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(Corner), &corners[0].color);
        }
        glDrawElements(GL_TRIANGLES, GLsizei(indices.size()), GL_UNSIGNED_INT, indices.data());
        glPopClientAttrib();
    });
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
