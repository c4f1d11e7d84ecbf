/*
 * Cuts a box with a plane by looking up which of its edges are crossed. The constructor stores how
 * far each corner lies along the normal. For each plane, cut packs the corners above it into an
 * eight-bit number, which selects a list of edges from a table built on the first call, and
 * interpolates one vertex on each edge.
 */
#include "bxBoxSlicer.h"

#include <algorithm>
#include <array>
#include <vector>

namespace {

/// From its lower corner along an axis. The bits of a corner choose the upper end in x, y and z.
struct BoxEdge
{
    int getEnd() const { return start | 1 << axis; }
    bool sharesFaceWith(const BoxEdge& other) const
    {
        // Two edges share a face if their bits agree on an axis along which neither runs. Edges
        // along x from corners 0 and 2 agree in z; those from 0 and 6 agree in neither y nor z.
        const int free = 1 << axis | 1 << other.axis;
        return (~(start ^ other.start) & ~free & 7) != 0;
    }

    int start;
    int axis;
};

/// The edges between the corners in the set and the others, in order round the polygon.
std::vector<BoxEdge> findCutEdges(int cornersAbove)
{
    std::vector<BoxEdge> edges;
    for (int start = 0; start < 8; ++start) {
        for (int axis = 0; axis < 3; ++axis) {
            const BoxEdge edge = {start, axis};
            if ((cornersAbove >> start & 1) != (cornersAbove >> edge.getEnd() & 1) && edge.getEnd() != start) {
                edges.push_back(edge);
            }
        }
    }
    if (edges.size() > bxBoxSlicer::maxVertices) {
        return {}; // no plane parts the corners so
    }
    for (auto edge = edges.begin(); edges.end() - edge > 1; ++edge) {
        const auto next =
            std::find_if(edge + 1, edges.end(), [&](const BoxEdge& other) { return edge->sharesFaceWith(other); });
        // The edges form more than one ring, as when only the opposite corners 0 and 7 are above.
        if (next == edges.end()) {
            return {};
        }
        // Each side of the polygon lies in a face of the box, so neighbouring vertices must be on
        // edges that share one.
        std::iter_swap(edge + 1, next);
    }
    return edges;
}

} // namespace

bxBoxSlicer::bxBoxSlicer(const bxFloatBox& box, const SMLVec3f& normal) : _box(box)
{
    for (int index = 0; index < 8; ++index) {
        const bxFloat3 corner = box.getCorner(index);
        _distances[index] = double(normal.x) * corner.x + double(normal.y) * corner.y + double(normal.z) * corner.z;
    }
}

double bxBoxSlicer::getMinDistance() const
{
    return *std::min_element(_distances, _distances + 8);
}

double bxBoxSlicer::getMaxDistance() const
{
    return *std::max_element(_distances, _distances + 8);
}

int bxBoxSlicer::cut(double distance, SMLVec3f* vertices) const
{
    static const auto configurations = [] {
        std::array<std::vector<BoxEdge>, 256> table;
        for (int cornersAbove = 0; cornersAbove < 256; ++cornersAbove) {
            table[cornersAbove] = findCutEdges(cornersAbove);
        }
        return table;
    }();

    int cornersAbove = 0;
    for (int index = 0; index < 8; ++index) {
        // A corner on the plane is not above it: a box from 0 to 1 along the normal is cut at 0,
        // but not at 1.
        cornersAbove |= (_distances[index] > distance) << index;
    }
    int count = 0;
    for (const BoxEdge& edge : configurations[cornersAbove]) {
        // The ends lie on different sides, so the divisor is not 0. Distances 2 and 6 with a plane
        // at 3 give 0.25.
        const double share = (distance - _distances[edge.start]) / (_distances[edge.getEnd()] - _distances[edge.start]);
        bxFloat3 vertex = _box.getCorner(edge.start);
        vertex[edge.axis] = float(vertex[edge.axis] + share * (_box.max[edge.axis] - _box.min[edge.axis]));
        vertices[count++] = {vertex.x, vertex.y, vertex.z};
    }
    return count;
}
