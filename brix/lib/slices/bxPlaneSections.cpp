#include "bxPlaneSections.h"

#include "bxBoxSlicer.h"

#include <algorithm>

namespace {

/// A polygon, with a digit for each plane so far that says where it lies as seen from the eye. Sorting by that number
/// is a walk through the tree of half-spaces.
struct SectionPiece
{
    enum Side { Near, Within, Far };

    std::vector<SMLVec3f> vertices;
    int order = 0;
};

/// The part of the polygon on the positive side of the plane, or on the negative one for a sign of -1.
std::vector<SMLVec3f> clipSection(const std::vector<SMLVec3f>& polygon, const SMLPlane& plane, float sign)
{
    std::vector<SMLVec3f> part;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const SMLVec3f& from = polygon[i];
        const SMLVec3f& to = polygon[(i + 1) % polygon.size()];
        const float fromDistance = plane.Distance(from), toDistance = plane.Distance(to);
        if (sign * fromDistance >= 0) {
            part.push_back(from);
        }
        if (fromDistance * toDistance < 0) {
            part.push_back(from + (to - from) * (fromDistance / (fromDistance - toDistance)));
        }
    }
    return part;
}

std::vector<SectionPiece> splitSections(const std::vector<SectionPiece>& pieces, const SMLPlane& plane, float eyeSide)
{
    std::vector<SectionPiece> parts;
    for (const auto& [vertices, order] : pieces) {
        if (std::all_of(vertices.begin(), vertices.end(), [&](const SMLVec3f& v) {
                return std::abs(plane.Distance(v)) < 0.01f;
            })) {
            parts.push_back({vertices, order * 3 + SectionPiece::Within});
            continue;
        }
        for (const auto& [sign, side] :
             {std::pair(eyeSide, SectionPiece::Near), std::pair(-eyeSide, SectionPiece::Far)}) {
            if (std::vector<SMLVec3f> part = clipSection(vertices, plane, sign); part.size() > 2) {
                parts.push_back({std::move(part), order * 3 + side});
            }
        }
    }
    return parts;
}

} // namespace

std::vector<std::vector<SMLVec3f>> bxGetPlaneSections(const bxFloatBox& box, const bxRenderView& view)
{
    std::vector<SectionPiece> pieces;
    std::vector<SMLPlane> cuttingPlanes;
    for (const SMLPlane& plane : view.drawPlanes) {
        SMLVec3f vertices[bxBoxSlicer::maxVertices];
        if (const int count = bxBoxSlicer(box, plane.normal).cut(plane.d, vertices)) {
            pieces.push_back({{vertices, vertices + count}});
            cuttingPlanes.push_back(plane);
        }
    }
    for (const SMLPlane& plane : cuttingPlanes) {
        const float eyeDistance =
            view.frustum.perspective ? plane.Distance(view.eyePosition) : -plane.normal.Dot(view.rayDirection);
        pieces = splitSections(pieces, plane, eyeDistance > 0 ? 1 : -1);
    }
    std::stable_sort(
        pieces.begin(), pieces.end(), [](const SectionPiece& a, const SectionPiece& b) { return a.order > b.order; });

    std::vector<std::vector<SMLVec3f>> polygons;
    for (SectionPiece& piece : pieces) {
        polygons.push_back(std::move(piece.vertices));
    }
    return polygons;
}
