#include "gnTextureBrick.h"

#include "gnAllocate.h"
#include "gnFailure.h"
#include "gnGLState.h"
#include "gnMask.h"
#include "gnTextureStack.h"
#include "gnView.h"

#include <algorithm>
#include <cfloat>
#include <chrono>
#include <climits>
#include <cmath>
#include <cstring>
#include <strings.h>

namespace {

/// The axes of the volume that run along the width and the height of a slice.
constexpr int widthAxisOf[3] = {2, 0, 0};
constexpr int heightAxisOf[3] = {1, 2, 1};

constexpr float wholeBrick[3] = {1, 1, 1};

/// The brightness of a voxel without a face, or whose face the light just touches.
constexpr std::uint8_t unlit = 128;
/// A face is where the values fall by more than noise does.
constexpr float leastFall = 16;

} // namespace

/// A rectangle to be drawn across an axis.
struct gnTextureBrick::Slice
{
    int axis;
    float position;
    const gnBBox& voxels;
};

gnTextureBrick::gnTextureBrick(
    const std::uint8_t* data, const Triple& extents, const Triple& origin, const Triple& size)
    : _data(data), _extents(extents), _origin(origin), _size(size)
{
    for (int axis = 0; axis < 3; ++axis) {
        if (!data || origin[axis] >= extents[axis] || size[axis] < 3) {
            _texels = {};
            return;
        }
        _texels[axis] = int(std::min(extents[axis] - origin[axis] + 2, size[axis]));
    }
}

gnTextureBrick::gnTextureBrick(
    const std::uint8_t* data, const unsigned extents[3], const unsigned origin[3], const unsigned size[3])
    : gnTextureBrick(
          data, extents[0], extents[1], extents[2], origin[0], origin[1], origin[2], size[0], size[1], size[2])
{
}

gnTextureBrick::gnTextureBrick(
    const std::uint8_t* data, unsigned extentX, unsigned extentY, unsigned extentZ, unsigned originX, unsigned originY,
    unsigned originZ, unsigned sizeX, unsigned sizeY, unsigned sizeZ)
    : gnTextureBrick(
          data, Triple{extentX, extentY, extentZ}, Triple{originX, originY, originZ}, Triple{sizeX, sizeY, sizeZ})
{
}

gnTextureBrick::gnTextureBrick(const gnTextureBrick& other) = default;
gnTextureBrick& gnTextureBrick::operator=(const gnTextureBrick& other) = default;
gnTextureBrick::~gnTextureBrick() = default;

// Hardware

GN_TBR_MACHINES gnTextureBrick::getMachineType()
{
    return getMachineType(reinterpret_cast<const char*>(glGetString(GL_RENDERER)));
}

GN_TBR_MACHINES gnTextureBrick::getMachineType(const char* renderer)
{
    if (!renderer) {
        std::fputs(
            "Warning in gnTextureBrick::getMachineType: Rendering context probably not "
            "valid while testing machine type!\n",
            stderr);
        return GN_TBR_NO_MACHINE;
    }
    static constexpr std::pair<const char*, GN_TBR_MACHINES> prefixes[] = {
        {"IR", GN_TBR_IR},
        {"RE", GN_TBR_RE},
        {"IMPACT", GN_TBR_IMPACT},
        {"CRI", GN_TBR_GENERIC},
        {"GeForce", GN_TBR_PALETTED},
        {"Quad", GN_TBR_PALETTED},
        {"ELSA GLADIA", GN_TBR_PALETTED},
        {"wcgdrv", GN_TBR_WCGDRV}};
    for (const auto& [prefix, machine] : prefixes) {
        if (strncasecmp(renderer, prefix, std::strlen(prefix)) == 0) {
            return machine == GN_TBR_PALETTED && !GLEW_EXT_paletted_texture ? GN_TBR_GENERIC : machine;
        }
    }
    return std::getenv("GN_GEFORCE") ? GN_TBR_PALETTED : GN_TBR_GENERIC;
}

bool gnTextureBrick::is3DMachine(GN_TBR_MACHINES machine)
{
    return (machine >= GN_TBR_IR && machine <= GN_TBR_IMPACT) || machine == GN_TBR_WCGDRV ||
           machine == GN_TBR_PALETTED_3D;
}

GN_TBR_MACHINES gnTextureBrick::getMachine()
{
    if (_machine == GN_TBR_NO_MACHINE) {
        _machine = getMachineType();
    }
    return _machine;
}

// Place

void gnTextureBrick::getBrickOrigin(unsigned origin[3]) const
{
    std::copy(_origin.begin(), _origin.end(), origin);
}

void gnTextureBrick::getBrickSize(unsigned size[3]) const
{
    std::copy(_size.begin(), _size.end(), size);
}

void gnTextureBrick::getShownArea(int area[3][2]) const
{
    for (int axis = 0; axis < 3; ++axis) {
        area[axis][0] = int(_origin[axis]) - isEmpty();
        area[axis][1] = area[axis][0] + std::max(_texels[axis] - 2, 0);
    }
}

short gnTextureBrick::checkOverlap(const gnBBox& box) const
{
    int area[3][2];
    getShownArea(area);
    return box.checkOverlap(gnBBox(area));
}

void gnTextureBrick::setCallback(int event, Callback function, void* userData)
{
    _callbacks.set(event, function, userData, "gnTextureBrick::setCallback");
    _params.markDirty(1);
}

void gnTextureBrick::getCallback(int event, Callback* function, void** userData) const
{
    _callbacks.get(event, function, userData, "gnTextureBrick::getCallback");
}

void gnTextureBrick::executeCB(GN_TBR_CALLBACKS event, void* callData)
{
    const auto& slot = _callbacks.at(event, "gnTextureBrick::executeCB");
    if (slot.function) {
        slot.function(this, slot.userData, callData, event);
    }
}

// Copies of the voxels

void gnTextureBrick::freeBrickData()
{
    for (Stack& stack : _stacks) {
        stack.freeCopies();
    }
}

const gnMask* gnTextureBrick::getFittingMask() const
{
    const gnMask* mask = _params.getMaskVolume();
    if (!mask) {
        return nullptr;
    }
    const Triple size{mask->getSizeX(), mask->getSizeY(), mask->getSizeZ()};
    for (int axis = 0; axis < 3; ++axis) {
        if (_downScale[axis] == 0 || size[axis] / _downScale[axis] != _extents[axis]) {
            return nullptr;
        }
    }
    return mask;
}

int gnTextureBrick::getVoxel(int axis, int texel) const
{
    // Beyond the volume its edge repeats.
    return std::clamp(int(_origin[axis]) - 1 + texel, 0, int(_extents[axis]) - 1);
}

void gnTextureBrick::copyVoxels(std::vector<std::uint8_t>& voxels) const
{
    const int width = _texels[0];
    std::uint8_t* row = voxels.data();
    for (int k = 0; k < _texels[2]; ++k) {
        for (int j = 0; j < _texels[1]; ++j, row += width) {
            const std::uint8_t* source =
                _data + _extents[0] * (getVoxel(1, j) + std::size_t(_extents[1]) * getVoxel(2, k));
            row[0] = source[getVoxel(0, 0)];
            std::memcpy(row + 1, source + _origin[0], width - 2);
            row[width - 1] = source[getVoxel(0, width - 1)];
        }
    }
}

void gnTextureBrick::copyLights(std::vector<std::uint8_t>& lights) const
{
    const float longitude = _params.getShadingLongitude() * float(2 * M_PI);
    const float latitude = _params.getShadingLatitude() * float(2 * M_PI);
    const float towardsLight[3] = {
        std::cos(longitude) * std::cos(latitude), std::sin(longitude) * std::cos(latitude), -std::sin(latitude)};
    float sizes[3];
    for (int axis = 0; axis < 3; ++axis) {
        sizes[axis] = std::max(_params.getVoxelSize()[axis] * float(_downScale[axis]), FLT_MIN);
    }
    const float smallest = std::min({sizes[0], sizes[1], sizes[2]});
    const auto rowAt = [this](int y, int z) {
        const std::size_t inside = std::clamp(z, 0, int(_extents[2]) - 1);
        return _data + _extents[0] * (std::clamp(y, 0, int(_extents[1]) - 1) + _extents[1] * inside);
    };

    std::uint8_t* light = lights.data();
    for (int k = 0; k < _texels[2]; ++k) {
        for (int j = 0; j < _texels[1]; ++j) {
            const int y = getVoxel(1, j);
            const int z = getVoxel(2, k);
            const std::uint8_t* const rows[5] = {
                rowAt(y, z), rowAt(y - 1, z), rowAt(y + 1, z), rowAt(y, z - 1), rowAt(y, z + 1)};
            for (int i = 0; i < _texels[0]; ++i) {
                const int x = getVoxel(0, i);
                const int falls[3] = {
                    rows[0][std::max(x - 1, 0)] - rows[0][std::min(x + 1, int(_extents[0]) - 1)],
                    rows[1][x] - rows[2][x], rows[3][x] - rows[4][x]};
                float squares = leastFall * leastFall;
                float lit = 0;
                for (int axis = 0; axis < 3; ++axis) {
                    const float fall = float(falls[axis]) * smallest / sizes[axis];
                    squares += fall * fall;
                    lit += fall * towardsLight[axis];
                }
                *light++ = std::uint8_t(float(unlit) + 127 * lit / std::sqrt(squares));
            }
        }
    }
}

void gnTextureBrick::hideVoxels(Stack& stack) const
{
    const gnMask* mask = getFittingMask();
    if (!mask) {
        return;
    }
    const std::uint16_t hidingBits = _params.getMaskMask();
    const std::uint8_t substitute = std::uint8_t(_params.getZeroElement());
    std::size_t index = 0;
    for (int k = 0; k < _texels[2]; ++k) {
        for (int j = 0; j < _texels[1]; ++j) {
            const unsigned y = getVoxel(1, j) * _downScale[1];
            const unsigned z = getVoxel(2, k) * _downScale[2];
            for (int i = 0; i < _texels[0]; ++i, ++index) {
                if (!mask->invMaskTest(getVoxel(0, i) * _downScale[0], y, z, hidingBits)) {
                    continue;
                }
                stack.voxels[index] = substitute;
                if (substitute == 0) {
                    stack.lights.resize(stack.voxels.size(), unlit);
                    stack.lights[index] = 0;
                }
            }
        }
    }
}

void gnTextureBrick::rearrange(
    int axis, const std::vector<std::uint8_t>& source, std::vector<std::uint8_t>& target) const
{
    const std::size_t nx = _texels[0];
    const std::size_t ny = _texels[1];
    const std::size_t nz = _texels[2];
    target.resize(source.size());
    // One plane of constant y at a time, gathered first: its rows lie a power of two apart, which caches bear badly.
    std::vector<std::uint8_t> scratch(axis == 0 ? nx * nz : 0);
    for (std::size_t y = 0; y < ny && !source.empty(); ++y) {
        std::uint8_t* plane = axis == 0 ? scratch.data() : &target[y * nx * nz];
        for (std::size_t z = 0; z < nz; ++z) {
            std::memcpy(plane + z * nx, &source[nx * (y + ny * z)], nx);
        }
        for (std::size_t x = 0; axis == 0 && x < nx; ++x) {
            std::uint8_t* row = &target[nz * (y + ny * x)];
#pragma GCC unroll 8
            for (std::size_t z = 0; z < nz; ++z) {
                row[z] = plane[x + z * nx];
            }
        }
    }
}

void gnTextureBrick::loadBrickData(int axis)
{
    Stack& stack = _stacks[axis];
    if (!stack.voxels.empty()) {
        return;
    }
    if (axis != 2) {
        loadBrickData(2);
    }
    executeCB(GN_TBR_LOAD_START, nullptr);
    if (axis == 2) {
        stack.voxels.resize(std::size_t(_texels[0]) * _texels[1] * _texels[2]);
        copyVoxels(stack.voxels);
        if (_params.isShadingOn()) {
            stack.lights.resize(stack.voxels.size());
            copyLights(stack.lights);
        }
        hideVoxels(stack);
    } else {
        rearrange(axis, _stacks[2].voxels, stack.voxels);
        rearrange(axis, _stacks[2].lights, stack.lights);
    }
    executeCB(GN_TBR_LOAD_END, nullptr);
}

// Textures

void gnTextureBrick::removeTextures()
{
    for (Stack& stack : _stacks) {
        stack = Stack();
    }
    _params.markDirty(1);
}

bool gnTextureBrick::defineTextures(int axis, bool partial, int& budget)
{
    executeCB(GN_TBR_DEFINE_START, nullptr);
    if (partial && budget < 1) {
        return true;
    }
    if (getMachine() == GN_TBR_NO_MACHINE) {
        gnAbort("gnTextureBrick::defineTextures: Error: Wrong texture machine mode.\n");
    }
    const int width = _texels[widthAxisOf[axis]];
    const int height = _texels[heightAxisOf[axis]];
    std::unique_ptr<gnTextureStack>& textures = _stacks[axis].textures;
    const bool isNew = !textures;
    if (isNew) {
        gnAllocateOrExit("gnTextureBrick::defineTextures: Not enough memory.", [&] {
            textures = std::make_unique<gnTextureStack>(width, height, _texels[axis] - 2, _origin[axis], _params);
        });
    }
    // A stack that is not drawn keeps its table: with voxels that are no cubes, each axis has one of its own.
    if (isNew || !partial) {
        textures->setTable(_table, gnNeutralColor());
    }
    if (textures->isComplete()) {
        return true;
    }

    bool hasMemory;
    do {
        const auto start = std::chrono::steady_clock::now();
        hasMemory = gnOrNothing([&] {
            loadBrickData(axis);
            const Stack& stack = _stacks[axis];
            const std::size_t border = std::size_t(width) * height;
            return textures->fill(
                &stack.voxels[border], stack.lights.empty() ? nullptr : &stack.lights[border], partial ? 1 : INT_MAX);
        });
        if (partial) {
            const auto elapsed = (std::chrono::steady_clock::now() - start) / std::chrono::milliseconds(1);
            budget = int(std::max<std::int64_t>(budget - elapsed - 1, 0));
        }
    } while (hasMemory && budget > 0 && !textures->isComplete());
    executeCB(GN_TBR_DEFINE_END, nullptr);
    return hasMemory;
}

bool gnTextureBrick::isPrepared(short direction) const
{
    const std::unique_ptr<gnTextureStack>& textures = _stacks[gnView::sliceAxisOf(direction)].textures;
    return getDrawnVoxels(wholeBrick).isInvalid() ||
           (textures && textures->isComplete() && !_params.isReloadTextureOn() && !_params.isUpdateTextureLutOn());
}

bool gnTextureBrick::hasMemory(short direction) const
{
    const Stack& stack = _stacks[gnView::sliceAxisOf(direction)];
    return isPrepared(direction) ||
           (!_params.isReloadTextureOn() && stack.textures && stack.textures->isComplete() && !stack.voxels.empty());
}

bool gnTextureBrick::prepare(short direction)
{
    const auto isElsewhere = [](const Stack& stack) { return stack.textures && !stack.textures->isInCurrentContext(); };
    if (_params.isReloadTextureOn() || std::any_of(_stacks.begin(), _stacks.end(), isElsewhere)) {
        removeTextures();
        _params.markReloadTextures(0);
    }
    const gnAttribGuard guard(GL_TEXTURE_BIT);
    int budget = 0;
    return getDrawnVoxels(wholeBrick).isInvalid() || defineTextures(gnView::sliceAxisOf(direction), false, budget);
}

void gnTextureBrick::preload(int axis, int& budget)
{
    // While the table is being edited, preloading is in vain.
    if (_params.isUpdateTextureLutOn()) {
        return;
    }
    for (int other : {axis == 1 ? 2 : 1, axis == 0 ? 2 : 0}) {
        if (_params.isPartial2DPreloadOn() && !defineTextures(other, true, budget)) {
            _stacks[other] = Stack();
            budget = 0;
        }
    }
    const auto isComplete = [](const Stack& stack) { return stack.textures && stack.textures->isComplete(); };
    if (_saveMemory && std::all_of(_stacks.begin(), _stacks.end(), isComplete)) {
        // The drawn stack's copy stays, so that the next table shows at once.
        for (int other = 0; other < 3; ++other) {
            if (other != axis) {
                _stacks[other].freeCopies();
            }
        }
    }
}

// Drawing

gnBBox gnTextureBrick::getDrawnVoxels(const float scale[3]) const
{
    const gnBBox subVolume = _params.getSubVolume();
    int drawn[3][2];
    for (int axis = 0; axis < 3; ++axis) {
        const auto voxelOf = [&](int texel) {
            const float scaled = std::fmin(std::fmax(scale[axis] * float(texel), 1), float(_texels[axis] - 1));
            return int(_origin[axis]) - 1 + int(scaled);
        };
        drawn[axis][0] = std::max(voxelOf(1), subVolume.getMin(axis));
        drawn[axis][1] = std::min(voxelOf(_texels[axis] - 1), subVolume.getMax(axis));
    }
    return gnBBox(drawn);
}

void gnTextureBrick::draw(short direction, float scaleX, float scaleY, float scaleZ, int& budget)
{
    const float scale[3] = {scaleX, scaleY, scaleZ};
    draw(direction, scale, budget);
}

void gnTextureBrick::draw(short direction, const float scale[3], int& budget)
{
    if (isEmpty()) {
        return;
    }
    const gnBBox drawn = getDrawnVoxels(scale);
    if (!drawn.isInvalid() && !gnView::isDirection(direction)) {
        gnAbort("gnTextureBrick::draw(): No such direction (%d)\n", direction);
    }
    if (!prepare(direction)) {
        std::fputs(outOfMemory, stderr);
        removeTextures();
        return;
    }
    if (drawn.isInvalid()) {
        return;
    }

    {
        const gnAttribGuard guard(GL_TEXTURE_BIT | GL_ENABLE_BIT | GL_CURRENT_BIT);
        preload(gnView::sliceAxisOf(direction), budget);
        executeCB(GN_TBR_DRAW_START, nullptr);
        drawSlices(direction, drawn);
    }
    // So that a break comes between bricks that are drawn, and not between bricks that are merely queued.
    glFinish();
    executeCB(GN_TBR_DRAW_END, nullptr);
    _params.markAll(0, 0, 0);
}

std::vector<double> gnTextureBrick::getSlicePositions(short direction, const gnBBox& drawn) const
{
    const int axis = gnView::sliceAxisOf(direction);
    const std::int64_t perVoxel = std::int64_t(_params.getInterpolSlices()[axis]) + 1;
    std::vector<double> positions;
    for (int voxel = drawn.getMin(axis); voxel < drawn.getMax(axis); ++voxel) {
        for (std::int64_t i = 0; i < perVoxel; ++i) {
            positions.push_back(voxel + (double(i) + 0.5) / double(perVoxel));
        }
    }

    // In perspective the eye can lie between the slices and see those on both sides.
    const gnView view;
    auto aboveEye = gnView::runsUpwards(direction) ? positions.end() : positions.begin();
    if (view.isPerspective() && !std::isnan(view.getEye(axis))) {
        aboveEye = std::upper_bound(positions.begin(), positions.end(), view.getEye(axis));
    }
    std::reverse(aboveEye, positions.end());
    return positions;
}

void gnTextureBrick::getFilters(unsigned& minification, unsigned& magnification) const
{
    magnification = _params.isLinear() || _params.isMipMappingOn() ? GL_LINEAR : GL_NEAREST;
    minification = _params.isMipMappingOn() ? GL_LINEAR_MIPMAP_LINEAR : magnification;
}

void gnTextureBrick::drawSlices(short direction, const gnBBox& drawn)
{
    const int axis = gnView::sliceAxisOf(direction);
    const std::vector<double> positions = getSlicePositions(direction, drawn);
    unsigned minification;
    unsigned magnification;
    getFilters(minification, magnification);

    for (GLenum disturbing : {GL_CULL_FACE, GL_TEXTURE_3D, GL_TEXTURE_CUBE_MAP, GL_TEXTURE_GEN_S, GL_TEXTURE_GEN_T}) {
        glDisable(disturbing);
    }
    glEnable(GL_TEXTURE_2D);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    const gnMatrixGuard textureMatrix(GL_TEXTURE);
    glLoadIdentity();

    for (double position : positions) {
        glBindTexture(GL_TEXTURE_2D, _stacks[axis].textures->getTexture(int(position) - int(_origin[axis])));
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GLint(minification));
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GLint(magnification));
        const Slice slice{axis, float(position), drawn};
        glColor4ub(255, 255, 255, 255);
        drawQuad(slice);
    }
}

void gnTextureBrick::drawQuad(const Slice& slice) const
{
    const int s = widthAxisOf[slice.axis];
    const int t = heightAxisOf[slice.axis];
    const auto emitCorner = [&](int alongS, int alongT) {
        glTexCoord2f(
            float(alongS - int(_origin[s]) + 1) / float(_texels[s]),
            float(alongT - int(_origin[t]) + 1) / float(_texels[t]));
        float vertex[3];
        vertex[slice.axis] = slice.position;
        vertex[s] = float(alongS);
        vertex[t] = float(alongT);
        glVertex3fv(vertex);
    };
    glBegin(GL_POLYGON);
    emitCorner(slice.voxels.getMin(s), slice.voxels.getMin(t));
    emitCorner(slice.voxels.getMax(s), slice.voxels.getMin(t));
    emitCorner(slice.voxels.getMax(s), slice.voxels.getMax(t));
    emitCorner(slice.voxels.getMin(s), slice.voxels.getMax(t));
    glEnd();
}
