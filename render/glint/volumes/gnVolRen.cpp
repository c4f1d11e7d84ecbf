#include "gnVolRen.h"

#include "gnAllocate.h"
#include "gnFSVR.h"
#include "gnLookUpCore.h"
#include "gnMask.h"
#include "gnTextureNames.h"
#include "gnView.h"
#include "gnVoxelGrid.h"

#include <numeric>

namespace {

using VolumeExtents = std::array<unsigned, 3>;
using PointColor = std::optional<std::uint32_t>;

constexpr std::size_t lowResVoxelLimit = 2'000'000;
constexpr short alphaChannel = 3;

/// Reduces the longest axis further until the volume is small enough.
VolumeExtents chooseLowResFactors(const VolumeExtents& extents)
{
    VolumeExtents factors{1, 1, 1};
    do {
        const VolumeExtents reduced{extents[0] / factors[0], extents[1] / factors[1], extents[2] / factors[2]};
        ++factors[std::max_element(reduced.begin(), reduced.end()) - reduced.begin()];
    } while (std::size_t(extents[0] / factors[0]) * extents[1] / factors[1] * extents[2] / factors[2] >=
             lowResVoxelLimit);
    return factors;
}

/// The mean of each whole block of `factors` voxels.
std::vector<std::uint8_t>
reduceVolume(const std::uint8_t* voxels, const VolumeExtents& extents, const VolumeExtents& factors)
{
    const VolumeExtents reduced{extents[0] / factors[0], extents[1] / factors[1], extents[2] / factors[2]};
    const unsigned rowsPerBlock = factors[1] * factors[2];
    std::vector<std::uint8_t> means;
    means.reserve(std::size_t(reduced[0]) * reduced[1] * reduced[2]);
    std::vector<unsigned> sums;
    for (std::size_t line = 0; line < std::size_t(reduced[1]) * reduced[2]; ++line) {
        sums.assign(extents[0], 0);
        for (unsigned i = 0; i < rowsPerBlock; ++i) {
            const std::size_t y = line % reduced[1] * factors[1] + i % factors[1];
            const std::size_t z = line / reduced[1] * factors[2] + i / factors[1];
            std::transform(
                sums.begin(), sums.end(), voxels + extents[0] * (y + extents[1] * z), sums.begin(), std::plus());
        }
        for (std::size_t x = 0; x < reduced[0]; ++x) {
            const unsigned* block = &sums[x * factors[0]];
            means.push_back(std::accumulate(block, block + factors[0], 0u) / (factors[0] * rowsPerBlock));
        }
    }
    return means;
}

/// Never empty.
gnBBox reduceSubVolume(const gnBBox& box, const VolumeExtents& factors)
{
    int reduced[3][2];
    for (int axis = 0; axis < 3; ++axis) {
        int& low = reduced[axis][0] = box.getMin(axis) / int(factors[axis]);
        int& high = reduced[axis][1] = box.getMax(axis) / int(factors[axis]);
        if (low >= high && low > 0) {
            --low;
        } else if (low >= high) {
            ++high;
        }
    }
    return gnBBox(reduced);
}

} // namespace

gnVolRen::~gnVolRen() = default;

// Settings

void gnVolRen::setData(unsigned char* data, const int extents[3])
{
    _data = data;
    std::copy_n(extents, 3, _extents.begin());
    _params.setSubVolume(0, extents[0], 0, extents[1], 0, extents[2]);
    markDirty(1);
}

void gnVolRen::getData(unsigned char** data, int extents[3]) const
{
    gnStore(data, _data);
    std::copy(_extents.begin(), _extents.end(), extents);
}

void gnVolRen::updateData()
{
    _derived = Derived();
}

void gnVolRen::setLut(const gnLookUpCore* table)
{
    _lut = table && table->getBitWidth() == 8 ? table : nullptr;
    markDirty(1);
}

void gnVolRen::setRenderMode(GN_VOL_REN_RENDER_MODES mode)
{
    if (mode != _mode) {
        markDirty(1);
        _mode = mode;
    }
}

void gnVolRen::setTextureBrickSize(unsigned x, unsigned y, unsigned z)
{
    if (Triple{x, y, z} != _textureBrickSize) {
        markDirty(1);
        _textureBrickSize = {x, y, z};
    }
}

void gnVolRen::getTextureBrickSize(unsigned* x, unsigned* y, unsigned* z) const
{
    gnStoreEach({x, y, z}, _textureBrickSize);
}

// Callbacks

void gnVolRen::setBVCallback(int type, Callback function, void* userData)
{
    _callbacks.set(type, function, userData, "gnVolRen::setBVCallback");
    markDirty(1);
}

void gnVolRen::getBVCallback(int type, Callback* function, void** userData) const
{
    _callbacks.get(type, function, userData, "gnVolRen::getBVCallback");
}

void gnVolRen::executeCB(int type, void* callData, void* caller)
{
    const auto& slot = _callbacks.at(type, "gnVolRen::executeCB");
    if (slot.function) {
        slot.function(caller ? caller : this, slot.userData, callData);
    }
}

short gnVolRen::checkForBreakEvent()
{
    short stop = 0;
    executeCB(BreakCheck, &stop, nullptr);
    return stop;
}

void gnVolRen::localCheckForBreakEvent(
    gnTextureVolume*, gnTextureBrick*, void* userData, void* callData, GN_TVO_CALLBACKS)
{
    *static_cast<short*>(callData) = static_cast<gnVolRen*>(userData)->checkForBreakEvent();
}

// A frame

short gnVolRen::getMatrix(float matrix[4][4]) const
{
    return gnView().getMatrix(matrix);
}

void gnVolRen::computeDrawingDirection(short& direction, short& perspective) const
{
    const gnView view;
    perspective = view.isPerspective();
    direction = view.getDrawingDirection();
    if (direction == 0) {
        std::fputs(
            " Error in gnVolRen::computeDrawingDirection: Could not determine drawing direction.\n"
            " Probably the viewing or the model matrix is invalid. Using direction 0 instead.\n",
            stderr);
    }
}

short gnVolRen::draw(short useLowRes, int stepX, int stepY, int stepZ)
{
    gnTextureNames::deleteOrphans();
    if (!_data) {
        return 0;
    }
    short direction;
    short perspective;
    computeDrawingDirection(direction, perspective);
    if (direction == 0) {
        return 0;
    }
    GN_VOL_REN_RENDER_MODES mode = _mode;
    if (gnTextureBrick::getMachineType() == GN_TBR_NO_MACHINE && mode == GN_VOL_REN_RENDER_TEXTURE) {
        std::fputs("Warning inf gnVolRen::draw(): Hardware doesn't support 3D texturing.\n", stderr);
        mode = GN_VOL_REN_RENDER_POLY_GRID;
    }

    stepX = std::max(stepX, 1);
    stepY = std::max(stepY, 1);
    stepZ = std::max(stepZ, 1);
    gnRenderParams params = _params;
    if (params.getMaskVolume() && !params.getMaskVolume()->hasSize(_extents[0], _extents[1], _extents[2])) {
        params.setMaskVolume(nullptr);
    }
    gnLookUpCore table = _lut ? *_lut : gnLookUpCore(0, 8);
    if (params.isAlphaAdjustOn()) {
        const float way = gnView().getWayThroughLayer(direction, params.getVoxelSize());
        table.adjustAlphas(direction, float(stepX) * way, float(stepY) * way, float(stepZ) * way, alphaChannel);
    }
    _table = gnSliceTable(table);

    switch (mode) {
    case GN_VOL_REN_RENDER_POINTS:
        return drawVolume1(params, direction, stepX, stepY, stepZ);
    case GN_VOL_REN_RENDER_POINT_MASK:
        return drawVolumeOriginalMask(params, direction, stepX, stepY, stepZ);
    case GN_VOL_REN_RENDER_POINT_LUT_MASK:
        return drawVolumeLutMask(params, direction, stepX, stepY, stepZ);
    case GN_VOL_REN_RENDER_POINT_GRID:
    case GN_VOL_REN_RENDER_LINE_GRID:
    case GN_VOL_REN_RENDER_POLY_GRID:
        return drawVolume2(params, direction, stepX, stepY, stepZ);
    case GN_VOL_REN_RENDER_TEXTURE:
        return drawTextures(params, table, direction, useLowRes);
    case GN_VOL_REN_RENDER_FSVR_COLOR:
    case GN_VOL_REN_RENDER_FSVR_GREY:
        return drawVolumeFSVR(params, mode == GN_VOL_REN_RENDER_FSVR_COLOR, stepX, stepY, stepZ);
    }
    return 0;
}

// Points and grids

gnVoxelGrid gnVolRen::makeGrid(const gnRenderParams& params, short direction, const std::array<int, 3>& steps) const
{
    gnVoxelGrid grid({int(_extents[0]), int(_extents[1]), int(_extents[2])}, params.getSubVolume(), steps, direction);
    grid.setMask(params.getMaskVolume(), params.getMaskMask());
    return grid;
}

short gnVolRen::drawVolume1(const gnRenderParams& params, short direction, int stepX, int stepY, int stepZ)
{
    const auto colorAt = [this](std::size_t i, unsigned slice) { return _table.getColor(_data[i], slice); };
    return makeGrid(params, direction, {stepX, stepY, stepZ}).drawPoints(colorAt, [this] {
        return checkForBreakEvent();
    });
}

short gnVolRen::drawVolumeOriginalMask(const gnRenderParams& params, short direction, int stepX, int stepY, int stepZ)
{
    const auto colorAt = [this](std::size_t i, unsigned slice) {
        return _data[i] ? PointColor(_table.getColor(_data[i], slice)) : std::nullopt;
    };
    return makeGrid(params, direction, {stepX, stepY, stepZ}).drawPoints(colorAt, [this] {
        return checkForBreakEvent();
    });
}

short gnVolRen::drawVolumeLutMask(const gnRenderParams& params, short direction, int stepX, int stepY, int stepZ)
{
    const auto colorAt = [this](std::size_t i, unsigned slice) {
        const std::uint8_t red = _table.colors[_data[i]] & 0xff;
        return red ? PointColor(_table.getColor(red, slice)) : std::nullopt;
    };
    return makeGrid(params, direction, {stepX, stepY, stepZ}).drawPoints(colorAt, [this] {
        return checkForBreakEvent();
    });
}

short gnVolRen::drawVolume2(const gnRenderParams& params, short direction, int stepX, int stepY, int stepZ)
{
    const GLenum polygonMode = _mode == GN_VOL_REN_RENDER_POINT_GRID  ? GL_POINT
                               : _mode == GN_VOL_REN_RENDER_LINE_GRID ? GL_LINE
                                                                      : GL_FILL;
    const auto colorAt = [this](std::size_t i, unsigned slice) { return _table.getColor(_data[i], slice); };
    const gnVoxelGrid grid = makeGrid(params, direction, {stepX, stepY, stepZ});
    return grid.drawStrips(polygonMode, colorAt, [this] { return checkForBreakEvent(); });
}

// Software

short gnVolRen::drawVolumeFSVR(const gnRenderParams& params, short color, int stepX, int stepY, int stepZ)
{
    GLint viewport[4] = {};
    glGetIntegerv(GL_VIEWPORT, viewport);
    gnFSVR renderer(viewport[2], viewport[3]);
    renderer.setVolume(_extents[0], _extents[1], _extents[2], _data);
    renderer.updateRenderParams(&params);
    if (_lut) {
        renderer.setLUT(_lut->getLutDataPtr());
    }
    renderer.setStepSize(unsigned((std::int64_t(stepX) + stepY + stepZ) / 3));

    GLint equation = GL_FUNC_ADD;
    glGetIntegerv(GL_BLEND_EQUATION, &equation);
    if (equation != GL_FUNC_ADD && equation != GL_MAX) {
        std::fputs("gnVolRen::drawVolumeFSVR:: Warning: Rendering mode not supported!\n", stderr);
    }
    renderer.render(color, equation == GL_MAX, 0);
    return 0;
}

// Textures

short gnVolRen::drawTextures(gnRenderParams& params, gnLookUpCore& table, short direction, bool useLowRes)
{
    createTextureVolumes();
    const auto drawWith = [&](gnTextureVolume& volume) {
        volume.setLut(gnSliceTable(table));
        volume.updateRenderParams(&params, 0);
        return volume.draw();
    };
    if (!useLowRes || !_derived.lowRes) {
        const short interrupted = drawWith(*_derived.fullRes);
        if (!_derived.fullRes->isOutOfMemory() || !_derived.lowRes) {
            return interrupted;
        }
    }

    const Triple& factors = _derived.lowResFactors;
    if (params.isAlphaAdjustOn()) {
        table.adjustAlphas(direction, float(factors[0]), float(factors[1]), float(factors[2]), alphaChannel);
    }
    params.setSubVolume(reduceSubVolume(params.getSubVolume(), factors));
    const gnMatrixGuard modelView;
    glScalef(float(factors[0]), float(factors[1]), float(factors[2]));
    return drawWith(*_derived.lowRes);
}

void gnVolRen::createTextureVolumes()
{
    const unsigned automatic[3] = {};
    createLowResVolume();
    if (!_derived.lowRes && !_derived.lowResVoxels.empty()) {
        _derived.lowRes =
            std::make_unique<gnTextureVolume>(_derived.lowResVoxels.data(), _derived.lowResExtents.data(), automatic);
        _derived.lowRes->setDownScaleFactors(_derived.lowResFactors.data());
    }
    if (!_derived.fullRes) {
        _derived.fullRes = std::make_unique<gnTextureVolume>(_data, _extents.data(), automatic);
        _derived.fullRes->setCallback(GN_TVO_BREAK_CHECK, localCheckForBreakEvent, this);
    }
}

void gnVolRen::createLowResVolume()
{
    const std::size_t voxels = std::size_t(_extents[0]) * _extents[1] * _extents[2];
    if (!_data || !_derived.lowResVoxels.empty() || voxels <= lowResVoxelLimit) {
        return;
    }
    executeCB(LowResStart, nullptr, nullptr);
    const Triple factors = chooseLowResFactors(_extents);
    _derived.lowResFactors = factors;
    _derived.lowResExtents = {_extents[0] / factors[0], _extents[1] / factors[1], _extents[2] / factors[2]};
    gnAllocateOrExit("gnVolRen::create_interaction_texture: not enough memory.", [&] {
        _derived.lowResVoxels = reduceVolume(_data, _extents, factors);
    });
    executeCB(LowResEnd, nullptr, nullptr);
}
