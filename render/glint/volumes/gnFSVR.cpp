/*
 * Casts rays through an 8-bit volume on the CPU and merges the result with the pixels already in
 * the frame buffer. render() clips the wanted box to the volume, gets a camera for it and turns
 * the table into premultiplied colours. castRays then fills an array of cells, tile by tile on
 * several threads, with colour, remaining transparency and depth range. drawPixMap reads back the
 * scene, samples the cells for each pixel, merges by depth and draws the pixels. It has to run
 * last, as it needs the finished cells.
 */
#include "gnFSVR.h"

#include "gnColor4f.h"
#include "gnForEachPart.h"
#include "gnGLState.h"
#include "gnMask.h"
#include "gnOutputs.h"
#include "gnRayCamera.h"
#include "kxWorkers.h"

#include <algorithm>
#include <cfloat>
#include <climits>
#include <cmath>

namespace {

using Float4 = float __attribute__((vector_size(16)));
using Int4 = std::int32_t __attribute__((vector_size(16)));

/// What a cell's ray has met.
struct RayCell
{
    Float4 color{0, 0, 0, 1}; ///< premultiplied, and the transparency
    float nearest = FLT_MAX;  ///< depths of the first and the last visible voxel
    float farthest = -FLT_MAX;
};

/// Per value: the premultiplied colour, and the opacity below 0.
using RayColors = std::array<Float4, 256>;

struct RayVolume
{
    const std::uint8_t* voxels;
    const std::uint16_t* mask; ///< may be null
    std::uint16_t hidingBits;
    std::array<unsigned, 3> size;
};

/// As the camera's ray.
struct FastRay
{
    Float4 first{};
    Float4 step{};
    Float4 color{0, 0, 0, 1};
    int begin = 0;
    int end = 0;
    // Starts above farthest, which marks a ray that has met nothing visible.
    int nearest = INT_MAX; ///< the first and the last visible sample
    int farthest = 0;
};

constexpr int tileSide = 16;

RayColors makeColors(const float* table, bool color, bool mip, double exponent)
{
    RayColors colors;
    for (Float4& entry : colors) {
        const auto channel = [table](int i) { return table[i] > 0 ? std::min(table[i], 1.0f) : 0; };
        // A maximum does not add up, so it needs no correction.
        const float alpha = mip ? channel(3) : float(1 - std::pow(1 - double(channel(3)), exponent));
        // The opacity is stored negated so that one vector operation in takeSample does both
        // colour and transparency. The exponent is the sample distance: an opacity of 0.5 becomes
        // 1 - 0.5 * 0.5 = 0.75 at distance 2. Without color, red fills all three channels.
        entry = Float4{channel(0), channel(color ? 1 : 0), channel(color ? 2 : 0), -1} * alpha;
        table += 4;
    }
    return colors;
}

Int4 voxelAt(const FastRay& ray, int sample)
{
    // Computed from the start each time, so rounding errors do not add up along the ray. The
    // conversion cuts off the fraction.
    return __builtin_convertvector(ray.first + ray.step * float(sample), Int4);
}

FastRay prepareRay(const RayVolume& volume, const gnRayCamera::Ray& exact)
{
    FastRay ray;
    for (int axis = 0; axis < 3; ++axis) {
        ray.first[axis] = float(exact.first[axis]);
        ray.step[axis] = float(exact.step[axis]);
    }
    ray.begin = int(exact.begin);
    ray.end = int(exact.end);
    // At a face, rounding may put a sample outside.
    const auto isOutside = [&](int sample) {
        const Int4 voxel = voxelAt(ray, sample);
        bool outside = false;
        for (int axis = 0; axis < 3; ++axis) {
            // As unsigned, a negative index becomes huge, so one comparison covers both ends.
            outside |= unsigned(voxel[axis]) >= volume.size[axis];
        }
        return outside;
    };
    // Trimming the two ends is enough: each coordinate only rises or only falls along the ray, so
    // samples between two inside ones are inside too. takeSample relies on this, as it reads
    // without a check.
    while (ray.begin < ray.end && isOutside(ray.begin)) {
        ++ray.begin;
    }
    while (ray.begin < ray.end && isOutside(ray.end - 1)) {
        --ray.end;
    }
    return ray;
}

template <bool mip> void takeSample(const RayVolume& volume, const RayColors& colors, int sample, FastRay& ray)
{
    const Int4 voxel = voxelAt(ray, sample);
    const std::size_t row = unsigned(voxel[1]) + volume.size[1] * std::size_t(unsigned(voxel[2]));
    const std::size_t index = unsigned(voxel[0]) + volume.size[0] * row;
    if (volume.mask && volume.mask[index] & volume.hidingBits) {
        return;
    }
    const Float4 color = colors[volume.voxels[index]];
    if constexpr (mip) {
        // Channel by channel. The fourth stays at its initial 1, since the table holds no positive
        // value there; mergeCell replaces it.
        ray.color = ray.color > color ? ray.color : color;
    } else if (color[3] < 0) {
        // The fourth component turns from T into T - alpha * T: with an opacity of 0.25 it goes
        // from 1 to 0.75 and then 0.5625. Colours are weighted by the T in front of them, which
        // requires samples to come from front to back.
        ray.color += color * ray.color[3];
        ray.nearest = std::min(ray.nearest, sample);
        ray.farthest = sample;
        constexpr float invisible = 0.001f;
        // Ends the ray once less than a thousandth shines through; castTile tests end before each
        // further sample.
        ray.end = ray.color[3] < invisible ? sample : ray.end;
    }
}

/// Squares of cells that are independent of each other. Within one all rays advance together, as their voxels lie close
/// to each other.
template <bool mip>
void castTile(
    const RayVolume& volume, const RayColors& colors, const gnRayCamera& camera, int left, int bottom, RayCell* cells)
{
    const int right = std::min(left + tileSide, camera.getCells(0));
    const int top = std::min(bottom + tileSide, camera.getCells(1));
    std::vector<FastRay> rays;
    rays.reserve(tileSide * tileSide);
    int begin = INT_MAX;
    int end = 0;
    for (int y = bottom; y < top; ++y) {
        for (int x = left; x < right; ++x) {
            const FastRay& ray = rays.emplace_back(prepareRay(volume, camera.getRay(x, y)));
            begin = std::min(begin, ray.begin);
            end = std::max(end, ray.end);
        }
    }
    // begin and end span the whole tile, so each ray still has to check its own range.
    for (int sample = begin; sample < end; ++sample) {
        for (FastRay& ray : rays) {
            if (sample >= ray.begin && sample < ray.end) {
                takeSample<mip>(volume, colors, sample, ray);
            }
        }
    }

    // Walks along with the loops, which must visit the cells in the same order as those that
    // filled rays.
    const FastRay* ray = rays.data();
    for (int y = bottom; y < top; ++y) {
        for (int x = left; x < right; ++x, ++ray) {
            // Tiles do not overlap, so threads write to different cells and need no lock.
            RayCell& cell = cells[x + std::size_t(camera.getCells(0)) * y];
            cell.color = ray->color;
            if (ray->nearest <= ray->farthest) {
                // The depth is taken from the ray in double precision, not from its float copy.
                const gnRayCamera::Ray exact = camera.getRay(x, y);
                cell.nearest = camera.getDepth(exact.first + exact.step * double(ray->nearest));
                cell.farthest = camera.getDepth(exact.first + exact.step * double(ray->farthest));
            }
        }
    }
}

std::vector<RayCell> castRays(const RayVolume& volume, const RayColors& colors, const gnRayCamera& camera, bool mip)
{
    std::vector<RayCell> cells(std::size_t(camera.getCells(0)) * camera.getCells(1));
    // Rounds up: 100 cells make (100 + 15) / 16 = 7 tiles, the last of them 4 cells wide.
    const auto countTiles = [&](int axis) { return std::size_t(camera.getCells(axis) + tileSide - 1) / tileSide; };
    const std::size_t tilesInRow = countTiles(0);
    kx::Workers::get().run(kx::Workers::numCores(), tilesInRow * countTiles(1), [&](std::size_t tile, int) {
        const int left = int(tile % tilesInRow) * tileSide;
        const int bottom = int(tile / tilesInRow) * tileSide;
        (mip ? castTile<true> : castTile<false>)(volume, colors, camera, left, bottom, cells.data());
    });
    return cells;
}

RayCell lineInter(float t, const RayCell& a, const RayCell& b)
{
    // Colours blend, but the depth ranges are united. An empty cell leaves the other's range as it
    // is, thanks to its extreme initial values.
    return {a.color + (b.color - a.color) * t, std::min(a.nearest, b.nearest), std::max(a.farthest, b.farthest)};
}

RayCell sampleCells(const std::vector<RayCell>& cells, const gnRayCamera& camera, int x, int y, bool interpolate)
{
    // Interpolation runs between the centres of cells.
    const auto position = [&](int axis, int pixel) {
        const double cell = (pixel + 0.5) * camera.getCellsPerPixel();
        // The upper limit leaves room for the neighbours that interpolation reads: with 4 cells it
        // is 2.5, which uses cells 2 and 3. An axis needs at least 2 cells, or the limits would
        // cross. At half a cell per pixel, pixel 4 lies at 2.25, or 1.75 when interpolating: cells
        // 1 and 2, the latter weighing 0.75.
        return std::clamp(interpolate ? cell - 0.5 : cell, 0.0, camera.getCells(axis) - 1.5);
    };
    const double u = position(0, x);
    const double v = position(1, y);
    const RayCell* lower = &cells[std::size_t(u) + camera.getCells(0) * std::size_t(v)];
    if (!interpolate) {
        return *lower;
    }
    const RayCell* upper = lower + camera.getCells(0);
    const float right = float(u - std::floor(u));
    return lineInter(
        float(v - std::floor(v)), lineInter(right, lower[0], lower[1]), lineInter(right, upper[0], upper[1]));
}

Float4 mergeCell(Float4 pixel, float sceneDepth, const RayCell& cell, bool mip)
{
    Float4 color = cell.color;
    if (mip) {
        color[3] = std::max({color[0], color[1], color[2]});
        return pixel > color ? pixel : color;
    }
    // An empty cell has nearest at FLT_MAX, so it also leaves the pixel unchanged here.
    if (sceneDepth < cell.nearest) {
        return pixel;
    }
    color[3] = 1 - cell.color[3];
    // The colour is premultiplied already, so only the scene is scaled: colour 0.3 with
    // transparency 0.4 over a pixel of 1 gives 0.7.
    return sceneDepth >= cell.farthest ? color + cell.color[3] * pixel : (pixel + color) / 2;
}

void drawPixMap(const std::vector<RayCell>& cells, const gnRayCamera& camera, bool mip, bool interpolate)
{
    const gnAttribGuard guard(GL_ENABLE_BIT | GL_PIXEL_MODE_BIT | GL_CURRENT_BIT);
    const gnTightUnpacking unpacking;
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    // The vectors below have exactly width times height elements; a leftover row length or skip
    // would make glReadPixels write beyond them.
    for (GLenum name : {GL_PACK_ROW_LENGTH, GL_PACK_SKIP_ROWS, GL_PACK_SKIP_PIXELS, GL_PACK_SWAP_BYTES}) {
        glPixelStorei(name, 0);
    }
    GLint viewport[4] = {};
    glGetIntegerv(GL_VIEWPORT, viewport);
    const int left = viewport[0] + camera.getAreaStart(0);
    const int bottom = viewport[1] + camera.getAreaStart(1);
    const int width = camera.getAreaSize(0);
    const int height = camera.getAreaSize(1);
    std::vector<std::array<std::uint8_t, 4>> pixels(std::size_t(width) * height);
    // 1 is the far end of the depth range, so where no depths are read the scene counts as lying
    // behind the volume.
    std::vector<float> depths(pixels.size(), 1.0f);
    glReadPixels(left, bottom, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    GLint depthBits = 0;
    glGetIntegerv(GL_DEPTH_BITS, &depthBits);
    if (!mip && depthBits > 0 && glIsEnabled(GL_DEPTH_TEST)) {
        glReadPixels(left, bottom, width, height, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
    }

    gnForEachPart(pixels.size(), [&](std::size_t first, std::size_t end) {
        for (std::size_t i = first; i < end; ++i) {
            auto& bytes = pixels[i];
            const Float4 scene = Float4{float(bytes[0]), float(bytes[1]), float(bytes[2]), float(bytes[3])} / 255;
            const RayCell cell = sampleCells(cells, camera, int(i % width), int(i / width), interpolate);
            const Float4 merged = mergeCell(scene, depths[i], cell, mip) * 255 + 0.5f;
            for (int channel = 0; channel < 4; ++channel) {
                // The added 0.5 rounds, as the conversion truncates; the minimum keeps 255.5 from
                // leaving the range of a byte.
                bytes[channel] = std::uint8_t(std::min(merged[channel], 255.0f));
            }
        }
    });

    // glDrawPixels makes fragments that pass through these stages. The scene is already merged
    // into the pixels, so blending or testing them again would falsify the result.
    for (GLenum name : {GL_DEPTH_TEST, GL_BLEND, GL_ALPHA_TEST, GL_FOG, GL_TEXTURE_1D, GL_TEXTURE_2D, GL_TEXTURE_3D}) {
        glDisable(name);
    }
    glPixelZoom(1, 1);
    // Sets the raster position in window coordinates, independent of the current matrices.
    glWindowPos2i(left, bottom);
    glDrawPixels(width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
}

} // namespace

gnFSVR::~gnFSVR() = default;

void gnFSVR::setVolume(unsigned sizeX, unsigned sizeY, unsigned sizeZ, const std::uint8_t* voxels)
{
    _size = {sizeX, sizeY, sizeZ};
    _voxels = voxels;
    _params.setSubVolume(0, int(sizeX), 0, int(sizeY), 0, int(sizeZ));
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
    for (std::size_t i = 0; i < _table.size(); ++i) {
        // Byte 0 of a word is red and byte 3 the opacity: 0x80ff0000 gives blue 1 and opacity 128
        // / 255, about 0.5.
        _table[i] = float(packed[i / 4] >> i % 4 * 8 & 0xff) / 255;
    }
}

void gnFSVR::setLUT(const float rgba[1024])
{
    std::copy_n(rgba, _table.size(), _table.begin());
}

void gnFSVR::getLUT(std::uint32_t packed[256]) const
{
    for (std::size_t i = 0; i < _table.size(); i += 4) {
        packed[i / 4] = gnColor4f(&_table[i]).getPacked();
    }
}

void gnFSVR::render(short color, short mip, short interpolate)
{
    const gnBBox wanted = _params.getSubVolume();
    int drawn[3][2];
    for (int axis = 0; axis < 3; ++axis) {
        // The wanted box may reach beyond the volume; if nothing of it remains, the check below
        // ends the call.
        drawn[axis][0] = std::max(wanted.getMin(axis), 0);
        drawn[axis][1] = std::min(wanted.getMax(axis), int(_size[axis]));
    }
    if (!_voxels || gnBBox(drawn).isInvalid()) {
        return;
    }
    const gnMask* mask = _params.getMaskVolume();
    const bool isMasked = mask && mask->hasSize(_size[0], _size[1], _size[2]);
    const RayVolume volume{_voxels, isMasked ? mask->getMaskData() : nullptr, _params.getMaskMask(), _size};
    const int viewport[2] = {int(_width), int(_height)};
    const std::optional<gnRayCamera> camera = gnRayCamera::find(gnBBox(drawn), std::max(_step, 1u), viewport);
    if (!camera) {
        return;
    }
    // An exponent of 1 leaves the opacities of the table as they are.
    const double distance = _params.isAlphaAdjustOn() ? camera->getSampleDistance(_params.getVoxelSize()) : 1;
    const RayColors colors = makeColors(_table.data(), color, mip, distance);
    drawPixMap(castRays(volume, colors, *camera, mip), *camera, mip, interpolate);
}
