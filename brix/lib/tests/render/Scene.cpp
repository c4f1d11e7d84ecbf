#include "Scene.h"

#include <algorithm>

namespace {

void turn(Vec& v, int a, int b, double angle)
{
    const double first = v[a] * std::cos(angle) - v[b] * std::sin(angle);
    v[b] = v[a] * std::sin(angle) + v[b] * std::cos(angle);
    v[a] = first;
}

Vec getTarget(const Scene& scene)
{
    const auto& size = scene.volume.size;
    return scene.camera.target.value_or(Vec{size[0] / 2.0, size[1] / 2.0, size[2] / 2.0});
}

} // namespace

Grid::Grid(std::array<int, 3> gridSize, int gridMaxValue, const Formula& formula, int channels, int timePoints)
    : size(gridSize), maxValue(gridMaxValue), numChannels(channels), numTimePoints(timePoints)
{
    for (int block = 0; block < numChannels * numTimePoints; ++block) {
        for (int z = 0; z < size[2]; ++z) {
            for (int i = 0; i < size[0] * size[1]; ++i) {
                const double value =
                    formula({i % size[0] + 0.5, i / size[0] + 0.5, z + 0.5}, block % numChannels, block / numChannels);
                voxels.push_back(uint16_t(std::lround(std::clamp(value, 0.0, 1.0) * maxValue)));
            }
        }
    }
}

int Grid::at(int x, int y, int z, int channel, int t) const
{
    const size_t slice =
        size_t(std::min(t, numTimePoints - 1) * numChannels + channel) * size[2] + std::clamp(z, 0, size[2] - 1);
    return voxels[(slice * size[1] + std::clamp(y, 0, size[1] - 1)) * size[0] + std::clamp(x, 0, size[0] - 1)];
}

Table::Table(int tableWidth, int tableHeight, const std::function<Color(double, int)>& formula)
    : width(tableWidth), height(tableHeight)
{
    for (int i = 0; i < width * height; ++i) {
        const Color color = formula(double(i % width) / (width - 1), i / width);
        entries.insert(entries.end(), color.begin(), color.end());
    }
}

Vec Scene::toEyeSpace(const Vec& voxel) const
{
    Vec v = voxel - getTarget(*this);
    v = {v[0] * voxelSize[0] * (camera.mirrored ? -1 : 1), v[1] * voxelSize[1], v[2] * voxelSize[2]};
    turn(v, 2, 0, camera.yaw);
    turn(v, 1, 2, camera.pitch);
    return v - Vec{0, 0, camera.distance};
}

Vec Scene::toVoxels(const Vec& eye) const
{
    Vec v = eye + Vec{0, 0, camera.distance};
    turn(v, 1, 2, -camera.pitch);
    turn(v, 2, 0, -camera.yaw);
    return Vec{v[0] / voxelSize[0] * (camera.mirrored ? -1 : 1), v[1] / voxelSize[1], v[2] / voxelSize[2]} +
           getTarget(*this);
}

Vec Scene::getEyePoint(double x, double y, double distance) const
{
    const double half = camera.halfWidth * (camera.perspective ? distance / camera.distance : 1);
    return {x * half, y * half, -distance};
}

double Scene::getWindowDepth(double distance) const
{
    const double linear = (distance - camera.nearPlane) / (camera.farPlane - camera.nearPlane);
    return camera.perspective ? linear * camera.farPlane / distance : linear;
}

double phantom(const Vec& place, bool withHaze)
{
    const auto blob = [&](const Vec& centre, const Vec& radii) {
        const Vec d = {
            (place[0] - centre[0]) / radii[0], (place[1] - centre[1]) / radii[1], (place[2] - centre[2]) / radii[2]};
        return std::pow(std::max(0.0, 1 - dot(d, d)), 2);
    };
    const double haze = withHaze ? 0.1 + 0.001 * place[0] + 0.002 * place[2] : 0;
    return haze + 0.6 * blob({29, 27, 22}, {26, 24, 19}) + 0.7 * blob({51, 42, 17}, {15, 15, 13}) +
           0.45 * blob({19, 45, 30}, {13, 12, 11});
}

Scene plainScene()
{
    static const Grid volume({70, 61, 45}, 4095, [](const Vec& place, int, int) { return phantom(place, true); });
    Scene scene;
    scene.volume = volume;
    scene.table = Table(4096, 1, [](double v, int) {
        return Color{0.2 + 0.8 * v, 0.5 + 0.4 * std::sin(7 * v), 1 - v, 0.3 * v * v + 0.04 * v};
    });
    scene.settings.correctAlpha = true;
    scene.settings.renderQuality.qualityMode = 2;
    scene.settings.renderQuality.minimumLevel = 10;
    return scene;
}

bool isLit(const Scene& scene)
{
    const bxVolumeRenderSettings& settings = scene.settings;
    const bxVolumeIlluminationSettings& light = settings.illuminationSettings;
    const bool hasLight =
        std::any_of(light.directionalLights, light.directionalLights + 3, [](const auto& one) { return one.enabled; });
    return settings.renderMode == settings.Illuminated && settings.blendMode == settings.Blend &&
           (hasLight || light.toneShading.enabled || light.boundaryEnhancement.enabled ||
            light.silhouetteEnhancement.enabled);
}
