#pragma once

#include "gnContour.h"
#include "gnCubeGrid.h"

/// Finds the iso-lines of a volume on the three lower faces of each of its cubes. Voxel i lies at the point i.
class GLINT_EXPORT gnContourizer
{
public:
    virtual ~gnContourizer() = default;

    /// A new contour, the caller's, between the values above the iso value and the others; null without a callback or
    /// without memory. The strides are only passed to the callback, and make its offsets.
    gnContour* perform(
        gnCubeCallback callback, void* userData, int sizeX, int sizeY, int sizeZ, float isoValue, const int steps[3],
        void* reserved, const int strides[3]) const;

private:
    static bool cutRectangle(gnContour& contour, const gnCubeGrid& grid, const gnCubeGrid::Cube& cube, float isoValue);
    static bool
    addCuts(gnContour& contour, unsigned set, const gnCubeGrid& grid, const gnCubeGrid::Cube& cube, float isoValue);
    /// Keeps a crossing off the corners, where lines from several edges would meet.
    static float lerp(float share) { return std::clamp(share, 0.001f, 0.999f); }
};
