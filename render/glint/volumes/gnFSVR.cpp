#include "gnFSVR.h"

#include "gnGLState.h"
#include "gnMatrices.h"
#include "gnOutputs.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdio>
#include <optional>
#include <vector>

namespace {

using Float4 = float __attribute__((vector_size(16)));

struct SplatCell
{
    Float4 color{0, 0, 0, 1}; ///< premultiplied, and the transparency
    float nearest = FLT_MAX;
    float farthest = -FLT_MAX;
};

/// Per value, in the layout of a cell's colour.
using SplatColors = std::array<Float4, 256>;

/// The volume with the step that samples it.
struct SplatVolume
{
    const std::uint8_t* voxels;
    std::array<unsigned, 3> size;
    unsigned step;
};

/// Where a volume lands: on which pixels of the viewport, and in which cells of the projection array.
struct SplatProjection
{
    int areaStart[2];
    int areaSize[2];
    int cells[2];
    double cellsPerPixel;
    double firstCellPixel[2];
    /// Rows of the matrix from the volume to homogeneous (cell x, cell y, depth, w).
    Float4 toCells[4];
    /// Whether an axis of the volume leads away from the viewer.
    bool recedes[3];
};

/// The viewport's pixels that the corners of a volume span.
struct SplatSpan
{
    double low[2] = {HUGE_VAL, HUGE_VAL};
    double high[2] = {-HUGE_VAL, -HUGE_VAL};
    int cornersBeforeNearPlane = 0;
};

SplatSpan getCornerExtends(const float toClip[4][4], const std::array<unsigned, 3>& size, const int viewport[2])
{
    SplatSpan span;
    for (int corner = 0; corner < 8; ++corner) {
        const auto along = [&](int axis) { return float((corner >> axis & 1) * size[axis]); };
        float clip[4];
        gnMatrices::pMultMat4d(along(0), along(1), along(2), 1, toClip, clip);
        span.cornersBeforeNearPlane += clip[2] < -clip[3];
        for (int i = 0; i < 2; ++i) {
            const double pixel = (double(clip[i]) / clip[3] + 1) * viewport[i] / 2;
            span.low[i] = std::min(span.low[i], pixel);
            span.high[i] = std::max(span.high[i], pixel);
        }
    }
    return span;
}

bool isAffineSplat(const Float4 rows[4])
{
    return rows[0][3] == 0 && rows[1][3] == 0 && rows[2][3] == 0;
}

/// Nothing when no pixel is covered.
std::optional<SplatProjection> getProjectionAndArea(const SplatVolume& volume, const int viewport[2])
{
    float modelView[4][4] = {};
    float projection[4][4] = {};
    float toClip[4][4];
    glGetFloatv(GL_MODELVIEW_MATRIX, modelView[0]);
    glGetFloatv(GL_PROJECTION_MATRIX, projection[0]);
    gnMatrices::matrixMult4d(modelView, projection, toClip);
    const bool perspective = std::abs(projection[3][3]) < 1e-9f;

    SplatSpan span = getCornerExtends(toClip, volume.size, viewport);
    if (span.cornersBeforeNearPlane == 8) {
        return std::nullopt;
    }
    if (perspective && span.cornersBeforeNearPlane > 0) {
        // Corners so near, or behind the eye, don't tell what is covered.
        span = {{-0.5 * viewport[0], -0.5 * viewport[1]}, {1.5 * viewport[0], 1.5 * viewport[1]}};
    }
    const double width = span.high[0] - span.low[0];
    const double height = span.high[1] - span.low[1];
    if (!(width >= 1 && height >= 1 && std::isfinite(width + height))) {
        std::fputs("gnFSVR::getProjectionAndArea:: Warning:No valid area!\n", stderr);
        return std::nullopt;
    }

    // One corner close to the eye must not make the cells huge for all the rest.
    const double side =
        std::min(std::max(width, height), perspective ? 2.0 * std::max(viewport[0], viewport[1]) : HUGE_VAL);
    SplatProjection result{};
    result.cellsPerPixel = *std::max_element(volume.size.begin(), volume.size.end()) / (side * volume.step);
    for (int i = 0; i < 2; ++i) {
        const double start = std::max(std::floor(span.low[i]), 0.0);
        const double end = std::min(std::ceil(span.high[i]), double(viewport[i]));
        if (start >= end) {
            return std::nullopt;
        }
        result.areaStart[i] = int(start);
        result.areaSize[i] = int(end - start);
        // Cells are counted from the volume's corner wherever that lies, with a margin of one.
        const double skippedCells = std::floor((start - span.low[i]) * result.cellsPerPixel) - 1;
        result.firstCellPixel[i] = span.low[i] + skippedCells / result.cellsPerPixel;
        result.cells[i] = int(result.areaSize[i] * result.cellsPerPixel) + 4;
    }
    for (int row = 0; row < 4; ++row) {
        const float* clip = toClip[row];
        const auto cell = [&](int i) {
            const double pixel = (double(clip[i]) + clip[3]) * viewport[i] / 2;
            return float((pixel - result.firstCellPixel[i] * clip[3]) * result.cellsPerPixel);
        };
        result.toCells[row] = Float4{cell(0), cell(1), (clip[2] + clip[3]) / 2, clip[3]};
    }
    for (int axis = 0; axis < 3; ++axis) {
        result.recedes[axis] = toClip[axis][perspective ? 3 : 2] > 0;
    }
    return result;
}

SplatColors createLuts(const gnByteTable& table, bool color, bool mip)
{
    SplatColors colors;
    for (std::size_t value = 0; value < table.size(); ++value) {
        const float alpha = float(table[value] >> 24) / 256;
        for (int channel = 0; channel < 3; ++channel) {
            const float weighted = alpha * float(table[value] >> (color ? 8 * channel : 0) & 0xff);
            colors[value][channel] = mip ? std::trunc(weighted) / 255.9f : weighted / 256;
        }
        colors[value][3] = 1 - alpha;
    }
    return colors;
}

enum class SplatRule { BackToFront, FrontToBack, Maximum };

template <SplatRule rule> void splatVoxel(SplatCell& cell, Float4 color, float depth)
{
    if constexpr (rule == SplatRule::Maximum) {
        cell.color = cell.color > color ? cell.color : color;
        return;
    }
    const Float4 front = rule == SplatRule::BackToFront ? color : cell.color;
    const Float4 back = rule == SplatRule::BackToFront ? cell.color : color;
    // The small floor keeps long opaque runs out of the denormal numbers, which are slow.
    const Float4 floor{1e-9f, 1e-9f, 1e-9f, 1e-9f};
    cell.color = (front * Float4{1, 1, 1, 0} + floor) + front[3] * back;
    cell.nearest = std::min(cell.nearest, depth);
    cell.farthest = std::max(cell.farthest, depth);
}

template <SplatRule rule, bool affine>
void splatRows(
    const SplatVolume& volume, const SplatProjection& projection, const SplatColors& colors, SplatCell* cells)
{
    const float unit = affine ? 1 / projection.toCells[3][3] : 1;
    const Float4 alongX = projection.toCells[0] * unit;
    const Float4 alongY = projection.toCells[1] * unit;
    const Float4 alongZ = projection.toCells[2] * unit;
    const Float4 firstCentre = projection.toCells[3] * unit + (alongX + alongY + alongZ) * (float(volume.step) / 2);
    const Float4 limits{float(projection.cells[0]), float(projection.cells[1]), 1, 0};
    const std::size_t cellsPerRow = projection.cells[0];
    const std::size_t width = volume.size[0];
    const std::size_t step = volume.step;

    // x runs in memory order; y and z follow it towards the viewer, or away.
    const auto sample = [&](int axis, std::size_t position) {
        const std::size_t last = (volume.size[axis] - 1) / step * step;
        return projection.recedes[axis] == projection.recedes[0] ? position : last - position;
    };
    for (std::size_t k = 0; k < volume.size[2]; k += step) {
        for (std::size_t j = 0; j < volume.size[1]; j += step) {
            const std::size_t y = sample(1, j);
            const std::size_t z = sample(2, k);
            const std::uint8_t* row = volume.voxels + width * (y + volume.size[1] * z);
            const Float4 rowStart = firstCentre + alongY * float(y) + alongZ * float(z);
            for (std::size_t x = 0; x < width; x += step) {
                const Float4 homogeneous = rowStart + alongX * float(int(x));
                const Float4 p = affine ? homogeneous : homogeneous / homogeneous[3];
                if (p[0] >= 0 && p[0] < limits[0] && p[1] >= 0 && p[1] < limits[1] && p[2] >= 0 && p[2] <= 1 &&
                    (affine || homogeneous[3] > 0)) {
                    splatVoxel<rule>(cells[int(p[0]) + cellsPerRow * int(p[1])], colors[row[x]], p[2]);
                }
            }
        }
    }
}

template <SplatRule rule>
std::vector<SplatCell> splat(const SplatVolume& volume, const SplatProjection& projection, const SplatColors& colors)
{
    std::vector<SplatCell> cells(std::size_t(projection.cells[0]) * projection.cells[1]);
    const auto rows = isAffineSplat(projection.toCells) ? splatRows<rule, true> : splatRows<rule, false>;
    rows(volume, projection, colors, cells.data());
    return cells;
}

SplatCell lineInter(float t, const SplatCell& a, const SplatCell& b)
{
    return {a.color + (b.color - a.color) * t, std::min(a.nearest, b.nearest), std::max(a.farthest, b.farthest)};
}

SplatCell
sampleCells(const std::vector<SplatCell>& cells, const SplatProjection& projection, int x, int y, bool interpolate)
{
    // Interpolation runs between the centres of cells.
    const auto position = [&](int i, int pixel) {
        const double cell =
            (projection.areaStart[i] + pixel + 0.5 - projection.firstCellPixel[i]) * projection.cellsPerPixel;
        return std::clamp(interpolate ? cell - 0.5 : cell, 0.0, projection.cells[i] - 1.5);
    };
    const double u = position(0, x);
    const double v = position(1, y);
    const SplatCell* lower = &cells[std::size_t(u) + projection.cells[0] * std::size_t(v)];
    if (!interpolate) {
        return *lower;
    }
    const SplatCell* upper = lower + projection.cells[0];
    const float right = float(u - std::floor(u));
    return lineInter(
        float(v - std::floor(v)), lineInter(right, lower[0], lower[1]), lineInter(right, upper[0], upper[1]));
}

Float4 mergeCell(Float4 pixel, float sceneDepth, const SplatCell& cell, bool mip)
{
    Float4 color = cell.color;
    if (mip) {
        color[3] = std::max({color[0], color[1], color[2]});
        return pixel > color ? pixel : color;
    }
    if (sceneDepth < cell.nearest) {
        return pixel;
    }
    color[3] = 1 - cell.color[3];
    return sceneDepth >= cell.farthest ? color + cell.color[3] * pixel : (pixel + color) / 2;
}

void drawPixMap(const std::vector<SplatCell>& cells, const SplatProjection& projection, bool mip, bool interpolate)
{
    const gnAttribGuard guard(GL_ENABLE_BIT | GL_PIXEL_MODE_BIT | GL_CURRENT_BIT);
    const gnTightUnpacking unpacking;
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    for (GLenum name : {GL_PACK_ROW_LENGTH, GL_PACK_SKIP_ROWS, GL_PACK_SKIP_PIXELS, GL_PACK_SWAP_BYTES}) {
        glPixelStorei(name, 0);
    }
    GLint viewport[4] = {};
    glGetIntegerv(GL_VIEWPORT, viewport);
    const int left = viewport[0] + projection.areaStart[0];
    const int bottom = viewport[1] + projection.areaStart[1];
    const auto [width, height] = projection.areaSize;
    std::vector<std::array<std::uint8_t, 4>> pixels(std::size_t(width) * height);
    std::vector<float> depths(pixels.size(), 1.0f);
    glReadPixels(left, bottom, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    GLint depthBits = 0;
    glGetIntegerv(GL_DEPTH_BITS, &depthBits);
    if (!mip && depthBits > 0) {
        glReadPixels(left, bottom, width, height, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
    }

    for (std::size_t i = 0; i < pixels.size(); ++i) {
        auto& bytes = pixels[i];
        const Float4 scene = Float4{float(bytes[0]), float(bytes[1]), float(bytes[2]), float(bytes[3])} / 255;
        const SplatCell cell = sampleCells(cells, projection, int(i % width), int(i / width), interpolate);
        const Float4 merged = mergeCell(scene, depths[i], cell, mip) * 255 + 0.5f;
        for (int channel = 0; channel < 4; ++channel) {
            bytes[channel] = std::uint8_t(std::min(merged[channel], 255.0f));
        }
    }

    for (GLenum name : {GL_DEPTH_TEST, GL_BLEND, GL_ALPHA_TEST, GL_FOG, GL_TEXTURE_1D, GL_TEXTURE_2D, GL_TEXTURE_3D}) {
        glDisable(name);
    }
    glPixelZoom(1, 1);
    glWindowPos2i(left, bottom);
    glDrawPixels(width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
}

} // namespace

gnFSVR::~gnFSVR() = default;

void gnFSVR::setVolume(unsigned sizeX, unsigned sizeY, unsigned sizeZ, const std::uint8_t* voxels)
{
    _size = {sizeX, sizeY, sizeZ};
    _voxels = voxels;
}

void gnFSVR::getVolume(unsigned* sizeX, unsigned* sizeY, unsigned* sizeZ, const std::uint8_t** voxels) const
{
    getSize(sizeX, sizeY, sizeZ);
    gnStore(voxels, _voxels);
}

void gnFSVR::getSize(unsigned* x, unsigned* y, unsigned* z) const
{
    gnStoreEach({x, y, z}, _size);
}

void gnFSVR::setLUT(const std::uint32_t packed[256])
{
    std::copy_n(packed, _table.size(), _table.begin());
}

void gnFSVR::getLUT(std::uint32_t packed[256]) const
{
    std::copy(_table.begin(), _table.end(), packed);
}

void gnFSVR::render(short color, short mip, short interpolate)
{
    if (!_voxels) {
        return;
    }
    const SplatVolume volume{_voxels, _size, std::max(_step, 1u)};
    const int viewport[2] = {int(_width), int(_height)};
    const std::optional<SplatProjection> projection = getProjectionAndArea(volume, viewport);
    if (!projection) {
        return;
    }
    const auto splatAll = mip                      ? splat<SplatRule::Maximum>
                          : projection->recedes[0] ? splat<SplatRule::FrontToBack>
                                                   : splat<SplatRule::BackToFront>;
    drawPixMap(splatAll(volume, *projection, createLuts(_table, color, mip)), *projection, mip, interpolate);
}
