#include "ReferenceRayCaster.h"

#include <algorithm>

namespace {

using Settings = bxVolumeRenderSettings;

Vec toVec(const float* three)
{
    return {three[0], three[1], three[2]};
}

Vec scaledBy(const Vec& v, const Vec& factors)
{
    return {v[0] * factors[0], v[1] * factors[1], v[2] * factors[2]};
}

/// Weighs the voxels around a place: 1 is the nearest, 2 linear, 4 a cubic B-spline.
template <class Fetch> auto interpolate(const Vec& place, int width, Fetch fetch)
{
    int first[3];
    double weights[3][4];
    for (int axis = 0; axis < 3; ++axis) {
        const double start = place[axis] - (width - 1) / 2.0;
        first[axis] = int(std::floor(start));
        for (int i = 0; i < width; ++i) {
            const double d = std::abs(first[axis] + i + 0.5 - place[axis]);
            const double spline = d < 1 ? 2.0 / 3 - d * d + d * d * d / 2 : (2 - d) * (2 - d) * (2 - d) / 6;
            weights[axis][i] = width == 1 ? 1 : width == 2 ? 1 - d : spline;
        }
    }
    decltype(fetch(0, 0, 0)) sum = {};
    for (int z = 0; z < width; ++z) {
        for (int y = 0; y < width; ++y) {
            for (int x = 0; x < width; ++x) {
                sum = sum +
                      fetch(first[0] + x, first[1] + y, first[2] + z) * (weights[0][x] * weights[1][y] * weights[2][z]);
            }
        }
    }
    return sum;
}

/// As the card has it: with the opacity of one step, in eight bits.
class RoundedTable
{
public:
    RoundedTable(const Table& table, double step, bool roundsDown) : _width(table.width), _height(table.height)
    {
        for (size_t i = 0; i < table.entries.size(); i += 4) {
            Color color = {
                table.entries[i], table.entries[i + 1], table.entries[i + 2],
                1 - std::pow(1.0 - table.entries[i + 3], step)};
            for (double& channel : color) {
                channel = std::floor(channel * 255 + (roundsDown ? 1e-5 : 0.5)) / 255;
            }
            _entries.push_back(color);
        }
    }

    /// There is an entry for each value of the voxels.
    Color lookUp(double value, double row = 0) const
    {
        const auto entry = [&](int x, int y) {
            return _entries[std::min(y, _height - 1) * _width + std::min(x, _width - 1)];
        };
        const auto inRow = [&](int y) {
            return entry(int(value), y) * (1 - value + int(value)) + entry(int(value) + 1, y) * (value - int(value));
        };
        return _height == 1 ? inRow(0)
                            : inRow(int(row)) * (1 - row + int(row)) + inRow(int(row) + 1) * (row - int(row));
    }

private:
    int _width, _height;
    std::vector<Color> _entries;
};

class RayCaster
{
public:
    RayCaster(const Scene& scene, const ReferenceMethod& method);
    Color castRay(int x, int y) const;

private:
    void placeSlices();
    void computeGradients();
    /// The distances from the eye at which the ray is sampled, farthest first.
    std::vector<double> getSampleDistances(const Vec& origin, const Vec& direction) const;
    bool isShown(const Vec& place) const;
    /// The tag behind the first clip plane is another one, and the plane does not cut.
    bool hasClipEffect() const;
    /// Inside the layers' geometry or not, if there are layers. Null where none of the volumes is.
    std::optional<Color> shade(const Vec& place, bool isInsideLayers) const;
    double sampleOther(const Grid& grid, const Vec& place, int width, int channel = 0) const;
    double getMaskShare(const Vec& place) const;
    Color getVoxel(int x, int y, int z) const;
    Color classify(const Vec& place, double tag) const;
    Color getGradient(const Vec& place) const;
    Color illuminate(const Color& color, const Vec& place, int tag) const;
    Vec toGradientSpace(const Vec& eyeDirection) const;
    void combineOthers(Color& result, const Vec& place) const;
    void blend(Color& target, const Color& source) const;

    const Scene& _scene;
    const Settings& _settings;
    const ReferenceMethod _method;
    const int _t;
    const bool _isLit = isLit(_scene);
    /// Slices are the planes normal . x = _firstPlane + i * _step.
    Vec _normal = {};
    double _firstPlane = 0;
    double _step = 1;
    /// The length of table opacity that a sample stands for.
    double _opacityStep = 1;
    std::vector<RoundedTable> _tables;
    std::vector<Color> _gradients;
    /// From the rise over one voxel to that over one side of the shortest.
    Vec _slopeScale;
    /// Where light travels and the eye looks, along the voxel axes but in the world's proportions.
    Vec _lights[3], _halfVectors[3], _toneLight, _sight;
};

RayCaster::RayCaster(const Scene& scene, const ReferenceMethod& method)
    : _scene(scene), _settings(scene.settings), _method(method),
      _t(_settings.currentTimePoint < scene.volume.numTimePoints ? _settings.currentTimePoint : 0)
{
    placeSlices();
    _tables.emplace_back(scene.table, _opacityStep, method.classifiesFirst);
    for (const OtherVolume& other : scene.others) {
        _tables.emplace_back(other.table, _opacityStep, false);
    }

    const Vec& size = scene.voxelSize;
    const double shortest = std::min({size[0], size[1], size[2]});
    _slopeScale = {shortest / size[0], shortest / size[1], shortest / size[2]};
    _sight = toGradientSpace({0, 0, -1});
    const bxVolumeIlluminationSettings& light = _settings.illuminationSettings;
    for (int i = 0; i < 3; ++i) {
        const double phi = light.directionalLights[i].phi, rho = light.directionalLights[i].rho;
        _lights[i] = toGradientSpace({std::cos(phi) * std::sin(rho), std::sin(phi) * std::sin(rho), -std::cos(rho)});
        _halfVectors[i] = unit(_lights[i] + _sight);
    }
    _toneLight = toGradientSpace({-std::sin(light.toneShading.angle), -std::cos(light.toneShading.angle), 0});

    if (_isLit && !method.onTheFlyGradients) {
        computeGradients();
    }
}

Vec RayCaster::toGradientSpace(const Vec& eyeDirection) const
{
    const Vec d = _scene.toVoxels(eyeDirection) - _scene.toVoxels({});
    return unit(scaledBy(d, _scene.voxelSize));
}

void RayCaster::placeSlices()
{
    const auto depth = [&](const Vec& voxel) { return _scene.toEyeSpace({})[2] - _scene.toEyeSpace(voxel)[2]; };
    const Vec depthPerVoxel = {depth({1, 0, 0}), depth({0, 1, 0}), depth({0, 0, 1})};
    const Vec ray = unit(_scene.toVoxels({0, 0, -1}) - _scene.toVoxels({}));
    const float(*lastPlane)[4] = _settings.clipPlanes + std::max(_settings.numClipPlanes - 1, 0);
    _normal = unit(depthPerVoxel);
    if (_method.axisParallel) {
        const auto axis =
            std::max_element(ray.begin(), ray.end(), [](double a, double b) { return std::abs(a) < std::abs(b); }) -
            ray.begin();
        _normal = {};
        _normal[axis] = 1;
        _firstPlane = 0.5;
    } else if (_settings.slabMode && std::abs(dot(toVec(*lastPlane), ray)) > 0.7) {
        _normal = toVec(*lastPlane);
        for (int i = _settings.numClipPlanes - 2; i < _settings.numClipPlanes; ++i) {
            _firstPlane += dot(_normal, toVec(_settings.clipPlanes[i])) * _settings.clipPlanes[i][3] / 2;
        }
    } else {
        // The table's opacity is that of a voxel, or of its shortest side in the world.
        const auto& [x, y, z] = _scene.voxelSize;
        const double lengthOfVoxel =
            _settings.correctAnisotropy ? std::sqrt(dot(depthPerVoxel, depthPerVoxel)) / std::min({x, y, z}) : 1;
        _step = 1 / (_settings.renderQuality.samplingRate * lengthOfVoxel);
        _firstPlane = dot(_normal, _scene.toVoxels({}) - Vec{0.5, 0.5, 0.5} * _scene.padSize);
        _opacityStep = _settings.correctAlpha && _settings.numDrawPlanes == 0 ? _step * lengthOfVoxel : 1;
    }
}

void RayCaster::computeGradients()
{
    const Grid& grid = _scene.volume;
    for (int i = 0; i < grid.size[0] * grid.size[1] * grid.size[2]; ++i) {
        const int x = i % grid.size[0], y = i / grid.size[0] % grid.size[1], z = i / grid.size[0] / grid.size[1];
        Vec sum = {};
        for (int n = 0; n < 27; ++n) {
            const int dx = n % 3 - 1, dy = n / 3 % 3 - 1, dz = n / 9 - 1;
            static const double weights[] = {0, 6, 3, 1};
            sum = sum + Vec{1.0 * dx, 1.0 * dy, 1.0 * dz} *
                            (weights[dx * dx + dy * dy + dz * dz] * grid.at(x + dx, y + dy, z + dz, 0, _t));
        }
        sum = scaledBy(sum, _slopeScale);
        const double magnitude = (std::abs(sum[0]) + std::abs(sum[1]) + std::abs(sum[2])) / (44.0 * grid.maxValue);
        sum = unit(sum);
        _gradients.push_back(
            {sum[0], sum[1], sum[2], _scene.magnitudes ? _scene.magnitudes.at(x, y, z) / 255.0 : magnitude});
    }
}

Color RayCaster::getGradient(const Vec& place) const
{
    const auto& size = _scene.volume.size;
    Color gradient = {};
    if (_method.onTheFlyGradients) {
        for (int axis = 0; axis < 3; ++axis) {
            Vec step = {};
            step[axis] = 1;
            gradient[axis] =
                (sampleOther(_scene.volume, place + step, 2) - sampleOther(_scene.volume, place - step, 2)) /
                _scene.volume.maxValue;
        }
        const Vec slopes = scaledBy({gradient[0], gradient[1], gradient[2]}, _slopeScale);
        gradient = {slopes[0], slopes[1], slopes[2], std::sqrt(dot(slopes, slopes)) / 2};
    } else {
        gradient = interpolate(place, 2, [&](int x, int y, int z) {
            return _gradients
                [(std::clamp(z, 0, size[2] - 1) * size[1] + std::clamp(y, 0, size[1] - 1)) * size[0] +
                 std::clamp(x, 0, size[0] - 1)];
        });
    }
    const Vec direction = unit({gradient[0], gradient[1], gradient[2]});
    return {direction[0], direction[1], direction[2], gradient[3]};
}

double RayCaster::sampleOther(const Grid& grid, const Vec& place, int width, int channel) const
{
    const bool hasOwnPlace = grid.origin != Vec{};
    return interpolate((place - grid.origin) * (1 / grid.spacing), width, [&](int x, int y, int z) {
        const bool isOutside = std::min({x, y, z}) < 0 || x >= grid.size[0] || y >= grid.size[1] || z >= grid.size[2];
        return hasOwnPlace && isOutside ? 0.0 : grid.at(x, y, z, channel, _t);
    });
}

double RayCaster::getMaskShare(const Vec& place) const
{
    const bxMaskVolumeProperties& mask = _settings.maskVolumeProperties;
    const double value = sampleOther(_scene.mask, place, mask.interpolate ? 2 : 1) / 255;
    return mask.binary ? value >= mask.binaryThreshold : value;
}

/// Its colour if it has one, and the index into the table.
Color RayCaster::getVoxel(int x, int y, int z) const
{
    const Grid& grid = _scene.volume;
    if (grid.numChannels == 1) {
        return {0, 0, 0, double(grid.at(x, y, z, 0, _t))};
    }
    const int red = grid.at(x, y, z, 0, _t), green = grid.at(x, y, z, 1, _t), blue = grid.at(x, y, z, 2, _t);
    return {red / 255.0, green / 255.0, blue / 255.0, double((red + green + blue) / 3)};
}

Color RayCaster::classify(const Vec& place, double tag) const
{
    const auto lookUp = [&](const Color& voxel) {
        Color color = _tables[0].lookUp(voxel[3], tag);
        if (_scene.customEffect) {
            _scene.customEffect(color, voxel[3] / _scene.volume.maxValue);
        }
        return _scene.volume.numChannels == 1 ? color : Color{voxel[0], voxel[1], voxel[2], color[3]};
    };
    const auto classified = [&](int x, int y, int z) { return lookUp(getVoxel(x, y, z)); };
    const bxFilterMode filter = _settings.filterVolumeData;
    if (_method.classifiesFirst) {
        return interpolate(place, filter == FilterNearest ? 1 : 2, classified);
    }
    if (filter == FilterLinearPreClass) {
        return interpolate(place, 2, classified);
    }
    return lookUp(interpolate(
        place,
        filter == FilterNearest ? 1
        : filter == FilterCubic ? 4
                                : 2,
        [&](int x, int y, int z) { return getVoxel(x, y, z); }));
}

Color RayCaster::illuminate(const Color& color, const Vec& place, int tag) const
{
    const bxVolumeIlluminationSettings& settings = _settings.illuminationSettings;
    const bxTaggedObjectsProperties& objects = _settings.taggedObjectsProperties;
    const auto weight = [&](int effect) {
        return !objects.enabled ? 1 : tag < objects.numObjects ? objects.parameters[tag][effect] / 255.0 : 0;
    };
    const Color gradient = getGradient(place);
    const Vec normal = {gradient[0], gradient[1], gradient[2]}, own = {color[0], color[1], color[2]};

    Vec sum = own * settings.material.ambient;
    for (int i = 0; i < (objects.enabled ? 2 : 3); ++i) {
        const bxDirectionalLightProperties& light = settings.directionalLights[i];
        const double diffuse =
            std::max(0.0, dot(normal, _lights[i])) * light.diffuseIntensity * settings.material.diffuse;
        const double highlight =
            light.enabled ? std::pow(std::max(0.0, dot(normal, _halfVectors[i])), settings.material.specularity) : 0;
        for (int channel = 0; light.enabled && channel < 3; ++channel) {
            sum[channel] += weight(i) * (diffuse * own[channel] * light.color[channel] +
                                         highlight * light.specularIntensity * settings.material.specular);
        }
    }
    if (const bxToneShadingProperties& tone = settings.toneShading; tone.enabled) {
        const double warmth = (dot(normal, _toneLight) + 1) / 2;
        sum = sum + ((own * tone.warmDiffuse + toVec(tone.warmColor)) * warmth +
                     (own * tone.coldDiffuse + toVec(tone.coldColor)) * (1 - warmth)) *
                        weight(2);
    }

    const bxBoundaryEnhancementSettings& boundary = settings.boundaryEnhancement;
    const bxSilhouetteEnhancementSettings& silhouette = settings.silhouetteEnhancement;
    double factor =
        boundary.enabled ? boundary.factor * std::pow(gradient[3] + boundary.gradientBias, boundary.exponent) : 1;
    factor *= silhouette.enabled
                  ? silhouette.factor * std::pow(std::max(0.0, 1 - std::abs(dot(normal, _sight))), silhouette.exponent)
                  : 1;
    factor += boundary.enabled || silhouette.enabled ? settings.enhancementAlphaMix : 0;
    return {sum[0], sum[1], sum[2], std::min(1.0, color[3] * (1 + (factor - 1) * weight(3)))};
}

void RayCaster::combineOthers(Color& result, const Vec& place) const
{
    for (size_t i = 0; i < _scene.others.size(); ++i) {
        const Grid& grid = _scene.others[i].grid;
        const auto sample = [&](int channel) { return sampleOther(grid, place, 2, channel); };
        Color color = _tables[i + 1].lookUp(sample(0));
        if (grid.numChannels == 3) {
            color = Color{sample(0), sample(1), sample(2), 0} * (1 / 255.0);
            color[3] = _tables[i + 1].lookUp((color[0] + color[1] + color[2]) * 255 / 3)[3];
        }
        const double opacity = result[3];
        const bool isWeighted = _settings.blendMode == Settings::Blend || _scene.others[i].combineMode == CombineBlend;
        for (int channel = 0; channel < 4; ++channel) {
            const double share = color[channel] * (channel < 3 && isWeighted ? color[3] : 1);
            const double byMode[] = {
                result[channel] + (1 - opacity) * share, result[channel] + share, std::max(result[channel], share)};
            result[channel] = byMode[_scene.others[i].combineMode];
        }
    }
}

bool RayCaster::hasClipEffect() const
{
    const bxTaggedObjectsProperties& objects = _settings.taggedObjectsProperties;
    return objects.enabled && objects.clipPlaneEffect != objects.CLIP_EFFECT_OFF && _settings.numClipPlanes > 0;
}

std::optional<Color> RayCaster::shade(const Vec& place, bool isInsideLayers) const
{
    double tag = _scene.tags ? sampleOther(_scene.tags, place, 1) : 0;
    Color factors = {1, 1, 1, 1};
    const auto applySides = [&](const bxInsideOutsideProperties& sides, double inside) {
        tag += sides.tagMode == sides.SetAsTagValue
                   ? inside * sides.insideTagValue + (1 - inside) * sides.outsideTagValue
                   : 0;
        for (int c = 0; sides.modifyRGBA && c < 4; ++c) {
            factors[c] *= inside * (c < 3 ? sides.insideColor[c] : sides.insideAlpha) +
                          (1 - inside) * (c < 3 ? sides.outsideColor[c] : sides.outsideAlpha);
        }
    };
    if (_scene.mask && _settings.maskVolumeProperties.mask) {
        applySides(_settings.maskVolumeProperties, getMaskShare(place));
    }
    if (!_scene.layers.empty()) {
        applySides(_scene.layerProperties, isInsideLayers);
    }
    const bxTaggedObjectsProperties& objects = _settings.taggedObjectsProperties;
    if (hasClipEffect() && dot(toVec(_settings.clipPlanes[0]), place) < _settings.clipPlanes[0][3]) {
        tag = objects.clipPlaneEffectValue + (objects.clipPlaneEffect == objects.CLIP_EFFECT_ADD_OFFSET ? tag : 0);
    }

    Color color =
        classify(place, _settings.scaleTagDataToLutHeight ? std::max(0.0, tag / 255 * _scene.table.height - 0.5) : tag);
    for (int channel = 0; channel < 4; ++channel) {
        color[channel] *= factors[3] > 0 ? factors[channel] : 0;
    }
    if (_isLit && color[3] > 0) {
        color = illuminate(color, place, int(std::lround(tag)));
    }
    for (int channel = 0; _settings.blendMode == Settings::Blend && channel < 3; ++channel) {
        color[channel] *= color[3];
    }
    combineOthers(color, place);
    return factors[3] > 0 || color != Color{} ? std::optional(color) : std::nullopt;
}

bool RayCaster::isShown(const Vec& place) const
{
    for (int axis = 0; axis < 3; ++axis) {
        if (place[axis] < std::max(0, _settings.subVolume[axis]) ||
            place[axis] >= std::min(_scene.volume.size[axis], _settings.subVolume[axis + 3])) {
            return false;
        }
    }
    for (int i = hasClipEffect(); i < _settings.numClipPlanes; ++i) {
        if (dot(toVec(_settings.clipPlanes[i]), place) < _settings.clipPlanes[i][3]) {
            return false;
        }
    }
    return true;
}

std::vector<double> RayCaster::getSampleDistances(const Vec& origin, const Vec& direction) const
{
    std::vector<double> distances;
    const auto meet = [&](const Vec& normal, double plane) {
        const double distance = (plane - dot(normal, origin)) / dot(normal, direction);
        if (distance >= _scene.camera.nearPlane && distance <= _scene.camera.farPlane &&
            isShown(origin + direction * distance)) {
            distances.push_back(distance);
        }
    };
    for (int i = 0; i < _settings.numDrawPlanes; ++i) {
        meet(toVec(_settings.drawPlanes[i]), _settings.drawPlanes[i][3]);
    }
    const auto& size = _scene.volume.size;
    const Vec half = {size[0] / 2.0, size[1] / 2.0, size[2] / 2.0};
    const double middle = std::round((dot(_normal, half) - _firstPlane) / _step),
                 reach = std::ceil(std::sqrt(dot(half, half)) / _step) + 1;
    for (double i = middle - reach; _settings.numDrawPlanes == 0 && i <= middle + reach; ++i) {
        meet(_normal, _firstPlane + i * _step);
    }
    std::sort(distances.rbegin(), distances.rend());
    return distances;
}

void RayCaster::blend(Color& target, const Color& source) const
{
    for (int channel = 0; channel < 4; ++channel) {
        const double s = std::min(source[channel], 1.0), t = target[channel];
        const double over = source[3] > 0 ? s + (1 - std::min(source[3], 1.0)) * t : t;
        const double byMode[] = {over, std::max(s, t), std::min(s, t), s + t, t - s, s - t};
        target[channel] = byMode[_settings.blendMode];
    }
}

Color RayCaster::castRay(int x, int y) const
{
    const double screenX = (x + 0.5) / _scene.pictureSize * 2 - 1, screenY = (y + 0.5) / _scene.pictureSize * 2 - 1;
    const Vec origin = _scene.toVoxels(_scene.getEyePoint(screenX, screenY, 0));
    const Vec direction = _scene.toVoxels(_scene.getEyePoint(screenX, screenY, 1)) - origin;
    const Color& tint = _scene.layerColor;

    Color pixel = _scene.background;
    int numLayersInFront = int(_scene.layers.size());
    const auto passLayersBehind = [&](double depth) {
        for (; numLayersInFront > 0 && _scene.layers[numLayersInFront - 1](x, y) >= depth; --numLayersInFront) {
            if (_scene.layers[numLayersInFront - 1](x, y) < 1 && _scene.layerProperties.drawLayers) {
                blend(pixel, Color{tint[0], tint[1], tint[2], 1} * tint[3]);
            }
        }
    };
    for (const double distance : getSampleDistances(origin, direction)) {
        const double depth = _scene.getWindowDepth(distance);
        passLayersBehind(depth);
        if (!_scene.wall || !_settings.zbuffer || depth <= _scene.wall(x, y)) {
            if (const std::optional<Color> color = shade(origin + direction * distance, numLayersInFront % 2)) {
                blend(pixel, *color);
            }
        }
    }
    passLayersBehind(0);
    return pixel;
}

} // namespace

Picture castReferenceRays(const Scene& scene, const ReferenceMethod& method)
{
    const RayCaster caster(scene, method);
    Picture picture;
    for (int pixel = 0; pixel < scene.pictureSize * scene.pictureSize; ++pixel) {
        picture.push_back(caster.castRay(pixel % scene.pictureSize, pixel / scene.pictureSize));
    }
    return picture;
}
