#include "gnTextureVolume.h"

#include "gnAllocate.h"
#include "gnGLState.h"
#include "gnMask.h"
#include "gnTextureNames.h"
#include "gnView.h"
#include "kxSystemInfo.h"

#include <algorithm>
#include <malloc.h>
#include <numeric>
#include <optional>

namespace {

using BrickSize = std::array<unsigned, 3>;

constexpr unsigned smallestBrick = 32;
/// One texel on either side.
constexpr unsigned brickBorder = 2;
constexpr int preloadMillisecondsPerFrame = 150;
constexpr std::uint64_t mostSparedBytes = 256 << 20;

BrickSize brickSizeOf(GN_TBR_MACHINES machine, bool halfTexels)
{
    const unsigned twice = halfTexels ? 2 : 1;
    switch (machine) {
    case GN_TBR_IR:
        return {256, 128, 64};
    case GN_TBR_IMPACT:
        return {128, 64, 64 * twice};
    case GN_TBR_GENERIC:
        return {128 * twice, 128, 128};
    case GN_TBR_PALETTED:
    case GN_TBR_WCGDRV:
        return {256 * twice, 256, 128};
    default:
        return {128, 64, 64};
    }
}

std::optional<BrickSize> brickSizeFromEnvironment(const BrickSize& extents)
{
    BrickSize size{smallestBrick, smallestBrick, smallestBrick};
    if (std::getenv("GN_ONE_BRICK")) {
        for (int axis = 0; axis < 3; ++axis) {
            while (size[axis] <= (extents[axis] + brickBorder) / 2) {
                size[axis] *= 2;
            }
        }
        return size;
    }

    const char* text = std::getenv("GN_BRICK_SIZE");
    int wanted[3];
    char rest;
    if (!text || std::sscanf(text, "%9d:%9d:%9d %c", &wanted[0], &wanted[1], &wanted[2], &rest) != 3) {
        return std::nullopt;
    }
    for (int axis = 0; axis < 3; ++axis) {
        size[axis] = unsigned(std::max(wanted[axis], int(smallestBrick)));
        while (size[axis] - brickBorder > extents[axis] && size[axis] / 2 > 3) {
            size[axis] /= 2;
        }
    }
    return size;
}

/// The bricks along an axis, from both ends towards the one that is nearest to the eye.
std::vector<unsigned> bricksTowardsEye(unsigned count, float eyeInBricks)
{
    const unsigned nearest = eyeInBricks > 0 ? unsigned(std::min(eyeInBricks, float(count - 1))) : 0;
    std::vector<unsigned> order(count);
    std::iota(order.begin(), order.end(), 0);
    std::reverse(order.begin() + nearest, order.end());
    return order;
}

} // namespace

gnTextureVolume::gnTextureVolume(const std::uint8_t* data, const unsigned extents[3], const unsigned brickSize[3])
    : gnTextureVolume(data, extents[0], extents[1], extents[2], brickSize[0], brickSize[1], brickSize[2])
{
}

gnTextureVolume::gnTextureVolume(
    const std::uint8_t* data, unsigned extentX, unsigned extentY, unsigned extentZ, unsigned brickX, unsigned brickY,
    unsigned brickZ)
    : _data(data), _extents{extentX, extentY, extentZ}, _brickSize{brickX, brickY, brickZ}
{
}

gnTextureVolume::~gnTextureVolume() = default;

// Sizes and callbacks

void gnTextureVolume::getOrigSize(unsigned extents[3]) const
{
    std::copy(_extents.begin(), _extents.end(), extents);
}

void gnTextureVolume::getBrickSize(unsigned* x, unsigned* y, unsigned* z) const
{
    gnStoreEach({x, y, z}, _brickSize);
}

void gnTextureVolume::setCallback(int event, Callback function, void* userData)
{
    _callbacks.set(event, function, userData, "gnTextureVolume::setCallback");
    _params.markDirty(1);
}

void gnTextureVolume::getCallback(int event, Callback* function, void** userData) const
{
    _callbacks.get(event, function, userData, "gnTextureVolume::getCallback");
}

void gnTextureVolume::executeCB(GN_TVO_CALLBACKS event, void* callData, gnTextureBrick* brick)
{
    const auto& slot = _callbacks.at(event, "gnTextureVolume::executeCB");
    if (slot.function) {
        slot.function(this, brick, slot.userData, callData, event);
    }
}

void gnTextureVolume::transferCallback(gnTextureBrick* brick, void* userData, void* callData, GN_TBR_CALLBACKS event)
{
    static_cast<gnTextureVolume*>(userData)->executeCB(GN_TVO_CALLBACKS(event), callData, brick);
}

// Bricks

gnTextureVolume::Triple gnTextureVolume::chooseBrickSize() const
{
    Triple size = _brickSize;
    if (std::count(size.begin(), size.end(), 0u) > 0) {
        const GN_TBR_MACHINES machine = gnTextureBrick::getMachineType();
        size = brickSizeFromEnvironment(_extents).value_or(brickSizeOf(machine, _params.isHalf()));
        if (machine >= GN_TBR_IR && machine <= GN_TBR_IMPACT) {
            size = {std::min(size[0], 512u), std::min(size[1], 512u), std::min(size[2], 512u)};
        }
    }
    for (unsigned& edge : size) {
        edge = std::max(edge, brickBorder + 1);
    }
    return size;
}

unsigned gnTextureVolume::getBrickCount(int axis) const
{
    const unsigned shown = _brickSize[axis] - brickBorder;
    return _extents[axis] / shown + (_extents[axis] % shown != 0);
}

void gnTextureVolume::createBrickArray()
{
    _brickSize = chooseBrickSize();
    const std::size_t counts[3] = {getBrickCount(0), getBrickCount(1), getBrickCount(2)};
    const std::size_t total = counts[0] * counts[1] * counts[2];
    gnAllocateOrExit("gnTextureVolume::createBrickArray: Not enough memory.", [&] { _bricks.reserve(total); });

    for (std::size_t i = 0; i < total; ++i) {
        const std::size_t place[3] = {i % counts[0], i / counts[0] % counts[1], i / counts[0] / counts[1]};
        Triple origin;
        Triple size = _brickSize;
        for (int axis = 0; axis < 3; ++axis) {
            origin[axis] = unsigned(place[axis]) * (size[axis] - brickBorder);
            const unsigned needed = _extents[axis] - origin[axis] + brickBorder;
            if (needed < size[axis]) {
                for (size[axis] = smallestBrick; size[axis] < needed;) {
                    size[axis] *= 2;
                }
            }
        }
        gnTextureBrick& brick = _bricks.emplace_back(_data, _extents.data(), origin.data(), size.data());
        for (int event = GN_TBR_LOAD_START; event <= GN_TBR_DRAW_END; ++event) {
            brick.setCallback(event, transferCallback, this);
        }
    }
    _params.markDirty(1);
}

void gnTextureVolume::removeTextures()
{
    for (gnTextureBrick& brick : _bricks) {
        brick.removeTextures();
    }
    const gnMask* mask = _params.getMaskVolume();
    _maskStamp = mask ? mask->getMaskCompareCounter() + 1 : -1;
    _params.markAll(1, 1, 1);
}

void gnTextureVolume::clearOverlappedTextureBricks(const gnBBox& box)
{
    int scaled[3][2];
    for (int axis = 0; axis < 3; ++axis) {
        int& low = scaled[axis][0] = box.getMin(axis);
        int& high = scaled[axis][1] = box.getMax(axis);
        const int factor = int(_downScale[axis]);
        if (factor > 1) {
            low = std::max(low / factor - 1, 0);
            high = std::max(high / factor + 1, low + 1);
        }
    }
    for (gnTextureBrick& brick : _bricks) {
        if (brick.checkOverlap(gnBBox(scaled))) {
            brick.removeTextures();
        }
    }
    _params.markDirty(1);
}

void gnTextureVolume::followMask()
{
    const gnMask* mask = _params.getMaskVolume();
    if (!mask) {
        return;
    }
    const int next = mask->getMaskCompareCounter() + 1;
    if (next < _maskStamp) {
        // The stack never shrinks: this is another mask at the former one's address.
        _params.markReloadTextures(1);
    } else if (const gnBBox changed = mask->getBBoxSince(_maskStamp); !changed.isDefault()) {
        clearOverlappedTextureBricks(changed);
    }
    _maskStamp = next;
}

// Drawing

std::vector<gnTextureBrick*> gnTextureVolume::getBricksBackToFront(const gnView& view)
{
    // In a regular grid a brick can only hide those that are at least as far from the eye on every axis. That holds for
    // any matrix, and for an eye inside the volume.
    std::vector<unsigned> orders[3];
    for (int axis = 0; axis < 3; ++axis) {
        orders[axis] = bricksTowardsEye(getBrickCount(axis), view.getEye(axis) / float(_brickSize[axis] - brickBorder));
    }
    std::vector<gnTextureBrick*> bricks;
    for (std::size_t z : orders[2]) {
        for (std::size_t y : orders[1]) {
            for (std::size_t x : orders[0]) {
                bricks.push_back(&_bricks[x + orders[0].size() * (y + orders[1].size() * z)]);
            }
        }
    }
    return bricks;
}

short gnTextureVolume::draw()
{
    gnTextureNames::deleteOrphans();
    if (_data && _bricks.empty()) {
        createBrickArray();
    }
    _isOutOfMemory = _isOutOfMemory && kx::SystemInfo::getFreeMemory() <= _enoughBytes;
    if (_bricks.empty() || _isOutOfMemory) {
        return 0;
    }
    executeCB(GN_TVO_DRAW_START, nullptr, nullptr);
    followMask();
    const short interrupted = drawBricks();
    executeCB(GN_TVO_DRAW_END, nullptr, nullptr);
    return interrupted;
}

short gnTextureVolume::checkForBreak()
{
    short stop = 0;
    executeCB(GN_TVO_BREAK_CHECK, &stop, nullptr);
    return stop;
}

/// Textures may lie in the system's memory, which would rather end the program than refuse them. A small volume needs
/// little of it.
std::uint64_t gnTextureVolume::getSparedBytes() const
{
    return std::min(std::uint64_t(4) * _extents[0] * _extents[1] * _extents[2], mostSparedBytes);
}

/// Returns 1 after a break.
short gnTextureVolume::prepareBricks(const std::vector<gnTextureBrick*>& bricks, short direction)
{
    if (_soleDirection != direction) {
        _soleDirection = 0;
    }
    for (;;) {
        // The second attempt may go on in later frames.
        const bool isSecondAttempt = _soleDirection != 0;
        const std::uint64_t spared = getSparedBytes() / (isSecondAttempt ? 2 : 1);
        short stop = 0;
        bool hasTextures = true;
        const auto failed = std::find_if(bricks.begin(), bricks.end(), [&](gnTextureBrick* brick) {
            const bool hasMemory = brick->hasMemory(direction);
            stop = !brick->isPrepared(direction) && checkForBreak();
            hasTextures = stop || brick->prepare(direction);
            return stop || !hasTextures || !(hasMemory || kx::SystemInfo::hasFreeMemory(spared));
        });
        if (stop) {
            return stop;
        }
        if (failed == bricks.end()) {
            _enoughBytes = 0;
            return 0;
        }
        if (isSecondAttempt) {
            giveUp();
            // About what an axis takes, and more than was not enough. What OpenGL has is not known.
            const std::uint64_t bytesPerVoxel = _params.isShadingOn() ? 8 : 6;
            const std::uint64_t needed = bytesPerVoxel * _extents[0] * _extents[1] * _extents[2];
            const std::uint64_t tooFew = std::max({needed, _enoughBytes, kx::SystemInfo::getFreeMemory()});
            _enoughBytes = hasTextures ? tooFew + getSparedBytes() : UINT64_MAX;
            return 0;
        }
        // The textures of the other axes give way first.
        removeTextures();
        // This frame loads them anew, and the next need not.
        _params.markAll(0, 0, 0);
        _soleDirection = direction;
    }
}

void gnTextureVolume::giveUp()
{
    std::fputs(gnTextureBrick::outOfMemory, stderr);
    _isOutOfMemory = true;
    removeTextures();
    malloc_trim(0);
}

short gnTextureVolume::drawBricks()
{
    const gnView view;
    const short direction = view.getDrawingDirection();
    if (direction == 0) {
        return 0;
    }
    const std::vector<gnTextureBrick*> bricks = getBricksBackToFront(view);
    for (gnTextureBrick* brick : bricks) {
        brick->setTextureSettings(*this);
        brick->updateRenderParams(&_params);
        brick->getRenderParams()->setTexelMode(_params.getTexelMode());
        brick->getRenderParams()->setPartial2DPreload(_params.isPartial2DPreloadOn());
    }
    // The bricks have the flags now, and keep them until they are drawn.
    _params.markAll(0, 0, 0);
    const auto isPrepared = [&](const gnTextureBrick* brick) { return brick->isPrepared(direction); };
    const bool isLoading = !std::all_of(bricks.begin(), bricks.end(), isPrepared);
    // First all textures, then the first slice: a picture without some bricks could not be made good.
    if (prepareBricks(bricks, direction)) {
        return 1;
    }
    int budget = 0;
    if (kx::SystemInfo::getFreeMemory() > 2 * getSparedBytes()) {
        budget = preloadMillisecondsPerFrame;
        _soleDirection = 0;
    }
    for (gnTextureBrick* brick : bricks) {
        if (_isOutOfMemory) {
            return 0;
        }
        if (checkForBreak()) {
            return 1;
        }
        brick->draw(direction, 1, 1, 1, budget);
    }
    // Some drivers notice only now.
    if (isLoading && gnIsMemoryExhausted()) {
        giveUp();
        _enoughBytes = UINT64_MAX;
    }
    return 0;
}
