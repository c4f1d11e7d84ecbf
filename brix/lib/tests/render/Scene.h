#pragma once

#include "bxVolumeRenderSettings.h"

#include <array>
#include <cmath>
#include <functional>
#include <optional>
#include <vector>

// What the renderer and the reference ray-caster are both asked to draw. Of Brixlib they share only the settings
// record, which has no code.

using Vec = std::array<double, 3>;
using Color = std::array<double, 4>;

template <size_t n> std::array<double, n> operator+(std::array<double, n> a, const std::array<double, n>& b)
{
    for (size_t i = 0; i < n; ++i) {
        a[i] += b[i];
    }
    return a;
}

template <size_t n> std::array<double, n> operator*(std::array<double, n> a, double factor)
{
    for (double& component : a) {
        component *= factor;
    }
    return a;
}

template <size_t n> std::array<double, n> operator-(const std::array<double, n>& a, const std::array<double, n>& b)
{
    return a + b * -1;
}

inline double dot(const Vec& a, const Vec& b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

inline Vec unit(const Vec& v)
{
    return dot(v, v) > 1e-20 ? v * (1 / std::sqrt(dot(v, v))) : Vec{};
}

/// Voxels in a plain array.
struct Grid
{
    /// From the voxel's centre and the channel or time point to a value from 0 to 1.
    using Formula = std::function<double(const Vec& place, int channel, int t)>;

    Grid() = default;
    Grid(std::array<int, 3> gridSize, int gridMaxValue, const Formula& formula, int channels = 1, int timePoints = 1);

    explicit operator bool() const { return !voxels.empty(); }
    /// The edge goes on beyond the grid.
    int at(int x, int y, int z, int channel = 0, int t = 0) const;

    std::array<int, 3> size = {};
    int maxValue = 255;
    int numChannels = 1;
    int numTimePoints = 1;
    /// Where its voxel 0 begins, and how wide its voxels are, in those of the intensity volume. With an origin
    /// it has a place of its own, and is 0 around it.
    Vec origin = {};
    double spacing = 1;
    std::vector<uint16_t> voxels;
};

struct Table
{
    Table() = default;
    /// From the value, which runs from 0 to 1, and the row.
    Table(int tableWidth, int tableHeight, const std::function<Color(double, int)>& formula);

    int width = 0;
    int height = 0;
    std::vector<float> entries;
};

struct OtherVolume
{
    Grid grid;
    Table table;
    std::string name;
    bxCombineMode combineMode = CombineBlend;
    bool isTransformed = false;
};

struct Camera
{
    /// Turns of the volume about y, then x.
    double yaw = 0.6;
    double pitch = -0.45;
    bool perspective = false;
    bool mirrored = false;
    /// From the volume's centre, and half of what the picture spans there.
    double distance = 200.13;
    double halfWidth = 50.3;
    double nearPlane = 2;
    double farPlane = 400;
    /// Where it looks instead of at the centre.
    std::optional<Vec> target;
};

struct Scene
{
    Vec toEyeSpace(const Vec& voxel) const;
    Vec toVoxels(const Vec& eye) const;
    /// In eye space, for screen coordinates from -1 to 1.
    Vec getEyePoint(double x, double y, double distance) const;
    double getWindowDepth(double distance) const;

    int pictureSize = 96;
    Color background = {0, 0, 0, 0};
    Camera camera;
    bxVolumeRenderSettings settings;

    Grid volume;
    Vec voxelSize = {1, 1, 1};
    int nodeSize = 20;
    int padSize = 1;
    Table table;
    Grid tags;
    Grid mask;
    Grid magnitudes;
    std::vector<OtherVolume> others;

    /// The window depth at a pixel, 1 for nothing: of opaque geometry, and of translucent layers.
    std::function<double(int x, int y)> wall;
    std::vector<std::function<double(int x, int y)>> layers;
    Color layerColor = {0.2, 0.4, 1, 0.4};
    bxDepthPeelProperties layerProperties;

    /// What a custom shader does to a classified sample.
    std::function<void(Color&, double value)> customEffect;
};

/// Red, green, blue and alpha, row by row from the bottom.
using Picture = std::vector<Color>;

/// Smooth and without symmetry. With haze it fills the grid up to its faces.
double phantom(const Vec& place, bool withHaze);
/// The 12-bit phantom with haze, seen obliquely at the finest level.
Scene plainScene();
/// Whether anything in it is computed from gradients.
bool isLit(const Scene& scene);
