// gnTMesh in OpenGL.

#include "gnColor4f.h"
#include "gnFailure.h"
#include "gnGLState.h"
#include "gnTMesh.h"

#include <array>
#include <functional>

namespace {

constexpr size_t shapesPerBreakCheck = 10000;
constexpr size_t pointsPerBreakCheck = 30000;
constexpr size_t rememberedCorners = 8192;

/// It begins as GL_N3F_V3F says.
struct Corner
{
    gnVector3d normal;
    gnPoint3d point;
    uint32_t color;
    /// Whether the line to the next corner was there before any cut. Outlines show only those.
    GLboolean isEdge;
};

using Polygon = std::vector<Corner>;

Corner cornerBetween(const Corner& from, const Corner& to, int axis, float place)
{
    const float share = (place - from.point[axis]) / (to.point[axis] - from.point[axis]);
    const auto mix = [share](float a, float b) { return a + share * (b - a); };
    Corner corner{{}, {}, 0, from.isEdge};
    for (int i = 0; i < 3; ++i) {
        corner.normal[i] = mix(from.normal[i], to.normal[i]);
        corner.point[i] = i == axis ? place : mix(from.point[i], to.point[i]);
    }
    for (int shift = 0; shift < 32; shift += 8) {
        corner.color |= uint32_t(mix(from.color >> shift & 255, to.color >> shift & 255) + 0.5f) << shift;
    }
    return corner;
}

/// The parts below and above a place on an axis.
std::array<Polygon, 2> cut(const Polygon& polygon, int axis, float place)
{
    std::array<Polygon, 2> parts;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Corner& corner = polygon[i];
        const Corner& next = polygon[(i + 1) % polygon.size()];
        const bool side = corner.point[axis] >= place;
        parts[side].push_back(corner);
        if (side != (next.point[axis] >= place)) {
            parts[!side].push_back(cornerBetween(corner, next, axis, place));
            parts[side].push_back(parts[!side].back());
            parts[side].back().isEdge = GL_FALSE;
        }
    }
    return parts;
}

void drawCorners(const std::vector<Corner>& corners, const std::vector<unsigned>& indices, short coloring)
{
    if (indices.empty()) {
        return;
    }
    glPushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    glInterleavedArrays(GL_N3F_V3F, sizeof(Corner), corners.data());
    glEnableClientState(GL_EDGE_FLAG_ARRAY);
    glEdgeFlagPointer(sizeof(Corner), &corners[0].isEdge);
    if (coloring) {
        glEnableClientState(GL_COLOR_ARRAY);
        glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(Corner), &corners[0].color);
    }
    glDrawElements(GL_TRIANGLES, GLsizei(indices.size()), GL_UNSIGNED_INT, indices.data());
    glPopClientAttrib();
}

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
    const gnAttribGuard attributes(GL_POLYGON_BIT | GL_CURRENT_BIT);
    glPolygonMode(GL_FRONT_AND_BACK, modes & OUTLINES ? GL_LINE : GL_FILL);
    if (modes & (OUTLINES | FILLED) && !drawFaces(coloring)) {
        return false;
    }
    return !(modes & TRIANGLE_NORMALS) ||
           drawInBatches(GL_LINES, _triangles.size(), shapesPerBreakCheck, [&](size_t i) {
               if (isVisible(_triangles[i].center())) {
                   _triangles[i].drawVector(size);
               }
           });
}

/// Neighbours in the list share vertices, which are then lit once and not six times.
bool gnTMesh::drawFaces(short coloring) const
{
    const std::vector<std::pair<float, unsigned>> order =
        _sortingOn ? gnOrNothing([this] { return drawingOrder(); }) : std::vector<std::pair<float, unsigned>>();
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
                {gnVector3d(vertex.vec(_triangles)) *= _normalSign, vertex.pnt(), gnReverseChannels(vertex.getColor()),
                 GL_TRUE});
        }
        return entry.corner;
    };
    const std::function<void(const Polygon&)> addVisibleParts = [&](const Polygon& polygon) {
        gnPoint3d start;
        for (int axis = 0; axis < 3; ++axis) {
            const auto isLower = [axis](const Corner& a, const Corner& b) { return a.point[axis] < b.point[axis]; };
            const auto [low, high] = std::minmax_element(polygon.begin(), polygon.end(), isLower);
            start[axis] = low->point[axis];
            const float border = nextBorder(axis, start[axis]);
            if (border < high->point[axis]) {
                for (const Polygon& part : cut(polygon, axis, border)) {
                    addVisibleParts(part);
                }
                return;
            }
        }
        // No border is left inside, so one point speaks for all.
        if (isVisible(start)) {
            for (size_t i = 2; i < polygon.size(); ++i) {
                Corner triangle[] = {polygon[0], polygon[i - 1], polygon[i]};
                triangle[0].isEdge &= i == 2;
                triangle[2].isEdge &= i + 1 == polygon.size();
                for (const Corner& corner : triangle) {
                    indices.push_back(unsigned(corners.size()));
                    corners.push_back(corner);
                }
            }
        }
    };
    const bool isRestricted = getMask() || subVolOn();
    return forEachBatch(_triangles.size(), shapesPerBreakCheck, [&](size_t start, size_t end) {
        corners.clear();
        indices.clear();
        seen.assign(rememberedCorners, {});
        for (size_t i = start; i < end; ++i) {
            const auto& [a, b, c] = _triangles[order.empty() ? i : order[i].second].corners();
            if (isRestricted && mayBePartlyVisible({_vertices[a].pnt(), _vertices[b].pnt(), _vertices[c].pnt()})) {
                addVisibleParts({corners[cornerOf(a)], corners[cornerOf(b)], corners[cornerOf(c)]});
            } else if (!isRestricted || isVisible(_vertices[a].pnt())) {
                for (const unsigned vertex : {a, b, c}) {
                    indices.push_back(cornerOf(vertex));
                }
            }
        }
        drawCorners(corners, indices, coloring);
    });
}

std::vector<std::pair<float, unsigned>> gnTMesh::drawingOrder() const
{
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
    return nearness;
}
