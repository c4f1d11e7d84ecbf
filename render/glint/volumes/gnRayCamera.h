#pragma once

#include "gnBBox.h"

#include <array>
#include <optional>
#include <vector>

/// How OpenGL's camera sees a volume: a ray for each cell of an array that lies over the volume in the picture.
///
/// All rays take their samples on the same planes, which face the eye. These lie so close that no ray passes a voxel,
/// so that thin walls stay closed also when the rays lie some voxels apart; from straight ahead that gives one sample a
/// voxel.
class gnRayCamera
{
public:
    /// A point (x, y, z, 1) of the volume, or a direction (x, y, z, 0).
    struct Vector
    {
        std::array<double, 4> values{};

        double& operator[](int i) { return values[i]; }
        double operator[](int i) const { return values[i]; }
        Vector operator+(const Vector& other) const;
        Vector operator-(const Vector& other) const { return *this + other * -1; }
        Vector operator*(double factor) const;
    };

    /// Sample k lies at first + k * step, for k from begin to before end.
    struct Ray
    {
        Vector first;
        Vector step;
        double begin = 0;
        double end = 0;
    };

    /// The box holds the voxels that are to be seen, without its maxima. Nothing when no pixel is covered.
    static std::optional<gnRayCamera> find(const gnBBox& box, unsigned step, const int viewport[2]);

    int getCells(int axis) const { return _cells[axis]; }
    /// The covered pixels, from the viewport's corner on.
    int getAreaStart(int axis) const { return _areaStart[axis]; }
    int getAreaSize(int axis) const { return _areaSize[axis]; }
    double getCellsPerPixel() const { return _cellsPerPixel; }

    /// Ends where the box, the view or a clip plane does.
    Ray getRay(int cellX, int cellY) const;
    /// As the depth buffer has it.
    float getDepth(const Vector& point) const;
    /// Between two samples in the picture's middle, for voxels of this size.
    double getSampleDistance(const float voxelSize[3]) const;

private:
    /// By its product with a point, one of the point's coordinates in the picture, or its side of a plane.
    using Measure = Vector;

    /// A point's place on it is its distance from the eye's plane.
    struct Line
    {
        Vector start;
        Vector direction;
    };

    gnRayCamera() = default;
    static double apply(const Measure& measure, const Vector& point);
    bool findArea(const gnBBox& box, const int viewport[2]);
    void placeCells(const gnBBox& box, unsigned step, const int viewport[2]);
    /// False for a matrix that has no use.
    bool placeSamples(const gnBBox& box);
    void findLimits(const gnBBox& box);
    Line findLine(double cellX, double cellY) const;

    float _modelView[4][4]{};
    float _toClip[4][4]{};
    bool _perspective = false;
    Measure _clipDepth;
    Measure _clipW;
    Measure _distance;
    Measure _cellAxes[2]; ///< homogeneous
    /// Only what none of them puts below 0 is seen.
    std::vector<Measure> _limits;

    int _areaStart[2]{};
    int _areaSize[2]{};
    int _cells[2]{};
    double _cellsPerPixel = 1;
    double _firstDistance = 0;
    double _spacing = 1;
    int _samples = 0;
};
