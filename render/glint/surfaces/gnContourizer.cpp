#include "gnContourizer.h"

#include "gnFailure.h"

#include <memory>
#include <string_view>

namespace {

/// The cube's corners that are A, B, C and D of the face in each set. A and D lie opposite each other.
constexpr int faceCorners[3][4] = {{0, 1, 2, 3}, {4, 5, 0, 1}, {4, 0, 6, 2}};

/// The segments, each from one edge to another, by A + 2 B + 4 C + 8 D with 1 for a corner inside.
/// In a saddle (6 and 9) the corners inside are kept apart.
constexpr std::string_view faceSegments[16] = {
    "",      "AB-CA",       "AB-BD", "BD-CA", "DC-CA", "AB-DC", "AB-BD DC-CA", "BD-DC",
    "BD-DC", "AB-CA BD-DC", "AB-DC", "DC-CA", "BD-CA", "AB-BD", "AB-CA",       ""};

} // namespace

gnContour* gnContourizer::perform(
    gnCubeCallback callback, void* userData, int sizeX, int sizeY, int sizeZ, float isoValue, const int steps[3], void*,
    const int strides[3]) const
{
    auto contour = gnOrNothing([] { return std::make_unique<gnContour>(); });
    if (!contour || !callback) {
        return nullptr;
    }
    const gnCubeGrid grid({sizeX, sizeY, sizeZ}, {steps[0], steps[1], steps[2]}, {strides[0], strides[1], strides[2]});
    bool ok = true;
    grid.forEachCube(callback, userData, [&](const gnCubeGrid::Cube& cube) {
        ok = ok && cutRectangle(*contour, grid, cube, isoValue);
    });
    return ok ? contour.release() : nullptr;
}

bool gnContourizer::cutRectangle(
    gnContour& contour, const gnCubeGrid& grid, const gnCubeGrid::Cube& cube, float isoValue)
{
    const unsigned inside = gnCubeGrid::cornersAbove(cube, isoValue);
    if (inside == 0 || inside == 255) {
        return true;
    }
    return addCuts(contour, 0, grid, cube, isoValue) && addCuts(contour, 1, grid, cube, isoValue) &&
           addCuts(contour, 2, grid, cube, isoValue);
}

bool gnContourizer::addCuts(
    gnContour& contour, unsigned set, const gnCubeGrid& grid, const gnCubeGrid::Cube& cube, float isoValue)
{
    const int* corners = faceCorners[set];
    unsigned inside = 0;
    for (int i = 0; i < 4; ++i) {
        inside |= unsigned(cube.values[corners[i]] > isoValue) << i;
    }
    const auto pointOn = [&](const char* edge) {
        return grid.crossing(cube, corners[edge[0] - 'A'], corners[edge[1] - 'A'], isoValue, lerp);
    };
    const std::string_view segments = faceSegments[inside];
    for (size_t at = 0; at < segments.size(); at += 6) {
        if (!contour.addEdge(set, pointOn(&segments[at]), pointOn(&segments[at + 3]))) {
            return false;
        }
    }
    return true;
}
