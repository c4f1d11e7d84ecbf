#include "gnGradShader.h"

#include "gnColor4f.h"
#include "gnMatrices.h"
#include "gnOutputs.h"
#include "gnTools.h"

#include <cstddef>

namespace {

constexpr int intensityBits = 9;
constexpr uint16_t intensityMask = 0x1ff;
constexpr float leastGradient = 0.001f;

/// A spiral about the x axis that turns by the golden angle from point to point.
gnGradientDirections spiralDirections()
{
    gnGradientDirections directions{};
    const int count = int(directions.size()) - 1;
    for (int i = 0; i < count; ++i) {
        const double x = (2 * i + 1.0) / count - 1;
        const double radius = std::sqrt(1 - x * x);
        const double angle = i * M_PI * (3 - std::sqrt(5.0));
        directions[i + 1] = {float(x), float(radius * std::cos(angle)), float(radius * std::sin(angle)), 0};
    }
    return directions;
}

gnGradientDirections byFallingZ(gnGradientDirections directions)
{
    std::sort(directions.begin() + 1, directions.end(), [](const auto& a, const auto& b) { return a[2] > b[2]; });
    return directions;
}

/// The answers of getGradientIndex from -1 to 1 on each axis, in steps of 1/16.
struct GradientSearchGrid
{
    GradientSearchGrid()
    {
        for (int i = 0; i < 33 * 33 * 33; ++i) {
            const int x = i / (33 * 33), y = i / 33 % 33, z = i % 33;
            gradIdxTab[x][y][z] = gnGradShader::getGradientIndex(x / 16.0f - 1, y / 16.0f - 1, z / 16.0f - 1);
        }
    }

    static const GradientSearchGrid& self()
    {
        static const GradientSearchGrid grid;
        return grid;
    }

    uint16_t gradIdxTab[33][33][33];
};

/// By the inverse, as voxels need not be cubes.
gnVector3d normalInView(const float direction[4], const float toVolume[4][4])
{
    float turned[4];
    gnMatrices::matMultP4d(toVolume, direction, turned);
    gnMatrices::normalizeVector3d(turned);
    return {turned[0], turned[1], turned[2]};
}

void rescaleToNineBits(uint16_t* data, int sizeX, int sizeY, int sizeZ)
{
    uint16_t least, most;
    gnTools::getStat(data, sizeX, sizeY, sizeZ, &least, &most, nullptr, nullptr);
    const float factor = 512.0f / float(most - least + 1);
    std::for_each_n(data, size_t(sizeX) * sizeY * sizeZ, [&](uint16_t& voxel) {
        voxel = uint16_t(factor * (voxel - least)) & intensityMask;
    });
}

} // namespace

const gnGradientDirections gnGradientMap = spiralDirections();
const gnGradientDirections gnGradientMap2 = byFallingZ(gnGradientMap);

// Settings

void gnGradShader::shadingOn(short on)
{
    gnChange(_shading, on, _dirty);
}

void gnGradShader::setAmbientColor(float r, float g, float b)
{
    _ambient = {r, g, b};
    markDirty(1);
}

void gnGradShader::getAmbientColor(float* r, float* g, float* b) const
{
    gnStoreEach({r, g, b}, _ambient);
}

void gnGradShader::setDiffuseColor(float r, float g, float b)
{
    _diffuse = {r, g, b};
    markDirty(1);
}

void gnGradShader::getDiffuseColor(float* r, float* g, float* b) const
{
    gnStoreEach({r, g, b}, _diffuse);
}

void gnGradShader::setSpecularColor(float r, float g, float b)
{
    _specular = {r, g, b};
    markDirty(1);
}

void gnGradShader::getSpecularColor(float* r, float* g, float* b) const
{
    gnStoreEach({r, g, b}, _specular);
}

void gnGradShader::setShininess(float shininess)
{
    _shininess = shininess;
    markDirty(1);
}

void gnGradShader::setLightSourceDir(float x, float y, float z)
{
    if (gnMatrices::normalizeVector3d(x, y, z)) {
        _light = {x, y, z};
        markDirty(1);
    }
}

void gnGradShader::getLightSourceDir(float* x, float* y, float* z) const
{
    gnStoreEach({x, y, z}, _light);
}

// Light

void gnGradShader::updateLUTLookup(const float matrix[16])
{
    _dirty = 0;
    _factors.clear();
    if (!_shading) {
        return;
    }
    float toVolume[4][4];
    gnMatrices::copy4dMatrix(gnMatrices::gnUnitMatrix, toVolume);
    gnMatrices::invert4dMatrix(reinterpret_cast<const float(*)[4]>(matrix), toVolume);
    const gnVector3d halfway = (gnVector3d(0, 0, 1) += _light) *= 0.5f;
    _summand = _ambient;
    for (const auto& direction : gnGradientMap) {
        const gnVector3d normal = normalInView(direction.data(), toVolume);
        const float highlight = normal.dot(halfway) > 0 ? std::pow(normal.dot(halfway), _shininess * 100) : 0;
        _factors.push_back((gnVector3d(_diffuse) *= normal.dot(_light)) += gnVector3d(_specular) *= highlight);
    }
}

uint32_t gnGradShader::shadedChannel(int direction, int channel, uint16_t value) const
{
    value &= intensityMask;
    if (_factors.empty() || channel == 3) {
        return uint32_t(value * 0.49999803f);
    }
    return gnColor4f::packChannel(_factors[direction][channel] * (value / 512.0f) + _summand[channel]);
}

void gnGradShader::shadeLut(uint32_t* out, const uint16_t* lut9) const
{
    for (int direction = 0; direction < numDirections; ++direction) {
        for (int intensity = 0; intensity < numIntensities; ++intensity) {
            const auto byte = [&](int channel) {
                return shadedChannel(direction, channel, lut9[4 * intensity + channel]);
            };
            *out++ = byte(0) << 24 | byte(1) << 16 | byte(2) << 8 | byte(3);
        }
    }
}

void gnGradShader::create9of16Lut(uint32_t* out, const uint16_t* lut9) const
{
    for (int i = 0; i < numDirections * numIntensities; ++i) {
        const uint16_t* entry = lut9 + 4 * (i % numIntensities);
        out[i] = uint32_t(entry[0]) << 24 | uint32_t(entry[1]) << 16 | uint32_t(entry[2]) << 8 | entry[3];
    }
}

// Gradients

uint16_t gnGradShader::getGradientIndex(float x, float y, float z)
{
    gnVector3d wanted(x, y, z);
    if (!(wanted.length() >= leastGradient)) {
        return 0;
    }
    wanted.normalize();
    constexpr float near = 0.275f;
    uint16_t first = 0;
    float firstDistance = 0;
    for (uint16_t i = 1; i < numDirections; ++i) {
        const gnVector3d off = gnVector3d(gnGradientMap[i][0], gnGradientMap[i][1], gnGradientMap[i][2]) -= wanted;
        if (off.x() > near) {
            break;
        }
        if (!(std::max({std::abs(off.x()), std::abs(off.y()), std::abs(off.z())}) < near)) {
            continue;
        }
        // The first improvement is good enough.
        if (first == 0) {
            first = i;
            firstDistance = off.length2();
        } else if (off.length2() < firstDistance) {
            return i;
        }
    }
    return first;
}

uint16_t gnGradShader::hashGradientIndex(float x, float y, float z)
{
    const float length = gnVector3d(x, y, z).length();
    if (length < leastGradient || !std::isfinite(length)) {
        return 0;
    }
    const auto cell = [length](float component) { return int(16 * (component / length + 1)); };
    return GradientSearchGrid::self().gradIdxTab[cell(x)][cell(y)][cell(z)];
}

void gnGradShader::createSearchTab()
{
    GradientSearchGrid::self();
}

void gnGradShader::codeGradients(uint16_t* data, int sizeX, int sizeY, int sizeZ, short rescale, uint16_t keepMask)
{
    if (std::min({sizeX, sizeY, sizeZ}) < 1) {
        return;
    }
    if (rescale) {
        rescaleToNineBits(data, sizeX, sizeY, sizeZ);
    }
    uint16_t* voxel = data;
    const auto fall = [&](int position, int size, ptrdiff_t stride) {
        return float(
            (voxel[position > 0 ? -stride : 0] & intensityMask) -
            (voxel[position + 1 < size ? stride : 0] & intensityMask));
    };
    for (int z = 0; z < sizeZ; ++z) {
        for (int y = 0; y < sizeY; ++y) {
            for (int x = 0; x < sizeX; ++x, ++voxel) {
                *voxel |= hashGradientIndex(
                              fall(x, sizeX, 1), fall(y, sizeY, sizeX), fall(z, sizeZ, ptrdiff_t(sizeX) * sizeY))
                          << intensityBits;
            }
        }
    }
    // Last: neighbours need the whole intensity.
    std::for_each(data, voxel, [keepMask](uint16_t& coded) { coded &= keepMask; });
}
