#pragma once

#include "gnCallbacks.h"
#include "gnNotCopied.h"
#include "gnTextureSettings.h"

#include <memory>
#include <vector>

class gnTextureStack;

/// Classes of graphics hardware. They differ in the size of their bricks; all draw stacks of 2-D textures.
enum GN_TBR_MACHINES : int {
    GN_TBR_NO_MACHINE = 0, ///< no current context
    GN_TBR_IR = 1,
    GN_TBR_RE = 2,
    GN_TBR_IMPACT = 3,
    GN_TBR_GENERIC = 4,
    GN_TBR_PALETTED = 5,
    GN_TBR_WCGDRV = 6,
    GN_TBR_PALETTED_3D = 7 ///< never detected
};

enum GN_TBR_CALLBACKS : int {
    GN_TBR_LOAD_START = 0, ///< copying voxels
    GN_TBR_LOAD_END = 1,
    GN_TBR_DEFINE_START = 2, ///< defining textures; where there is nothing to do, no end follows
    GN_TBR_DEFINE_END = 3,
    GN_TBR_DRAW_START = 4,
    GN_TBR_DRAW_END = 5
};

/// A box out of an 8-bit volume, drawn as a stack of textured slices. Voxel i covers i to i + 1.
///
/// A brick of size b at origin o shows the voxels from o to o + b - 3; the two further texels are a border from its
/// neighbours, so that filtering leaves no seam. The voxels stay the caller's. Textures are made when a frame first
/// needs them; a copy of a brick makes its own.
class GLINT_EXPORT gnTextureBrick : public gnTextureSettings
{
public:
    using Callback = void (*)(gnTextureBrick* brick, void* userData, void* callData, GN_TBR_CALLBACKS event);

    gnTextureBrick(
        const std::uint8_t* data, const unsigned extents[3], const unsigned origin[3], const unsigned size[3]);
    gnTextureBrick(
        const std::uint8_t* data, unsigned extentX, unsigned extentY, unsigned extentZ, unsigned originX,
        unsigned originY, unsigned originZ, unsigned sizeX, unsigned sizeY, unsigned sizeZ);
    gnTextureBrick(const gnTextureBrick& other);
    gnTextureBrick& operator=(const gnTextureBrick& other);
    virtual ~gnTextureBrick();

    /// By the name of the current context's renderer, and the variable GN_GEFORCE.
    static GN_TBR_MACHINES getMachineType();
    static GN_TBR_MACHINES getMachineType(const char* renderer);
    static bool is3DMachine(GN_TBR_MACHINES machine);
    /// Asks only once.
    GN_TBR_MACHINES getMachine();

    void updateRenderParams(const gnRenderParams* params) { _params.update(params, 1); }

    const std::uint8_t* getOrigVol() const { return _data; }
    void getBrickOrigin(unsigned origin[3]) const;
    void getBrickSize(unsigned size[3]) const;
    /// Per axis the first shown voxel, and the one behind the last.
    void getShownArea(int area[3][2]) const;
    /// Whether it shows no voxel at all.
    short isEmpty() const { return _texels[0] == 0; }
    short checkOverlap(const gnBBox& box) const;

    void setCallback(int event, Callback function, void* userData);
    void getCallback(int event, Callback* function, void** userData) const;
    void executeCB(GN_TBR_CALLBACKS event, void* callData);

    /// The next frame starts again from the volume and the mask.
    void removeTextures();
    void freeBrickData();

    /// Makes the textures that draw() needs, unless they are there. False when OpenGL has no memory left for them.
    bool prepare(short direction);
    bool isPrepared(short direction) const;
    /// Whether prepare() takes none: another table goes into the textures that are there.
    bool hasMemory(short direction) const;
    static constexpr const char* outOfMemory =
        "gnTextureBrick::draw(): Textures not valid (maybe not enough memory). Cannot draw.\n";
    /// Draws with the caller's blending; `direction` is one of gnView's, 1 to 6. A `scale` below 1 draws less of the
    /// brick. What preloading the other axes takes is subtracted from `budget`, in milliseconds.
    void draw(short direction, const float scale[3], int& budget);
    void draw(short direction, float scaleX, float scaleY, float scaleZ, int& budget);

private:
    struct Slice;

    struct Stack
    {
        /// The images of all slices, the border's too.
        std::vector<std::uint8_t> voxels;
        /// As gnTextureStack::fill() takes them. Empty where no voxel is hidden or lit.
        std::vector<std::uint8_t> lights;
        std::unique_ptr<gnTextureStack> textures;

        void freeCopies()
        {
            voxels = std::vector<std::uint8_t>();
            lights = std::vector<std::uint8_t>();
        }
    };

    gnTextureBrick(const std::uint8_t* data, const Triple& extents, const Triple& origin, const Triple& size);

    gnBBox getDrawnVoxels(const float scale[3]) const;
    const gnMask* getFittingMask() const;
    int getVoxel(int axis, int texel) const;
    void copyVoxels(std::vector<std::uint8_t>& voxels) const;
    void copyLights(std::vector<std::uint8_t>& lights) const;
    void hideVoxels(Stack& stack) const;
    void rearrange(int axis, const std::vector<std::uint8_t>& source, std::vector<std::uint8_t>& target) const;
    void loadBrickData(int axis);
    bool defineTextures(int axis, bool partial, int& budget);
    void preload(int axis, int& budget);
    std::vector<double> getSlicePositions(short direction, const gnBBox& drawn) const;
    void getFilters(unsigned& minification, unsigned& magnification) const;
    void drawSlices(short direction, const gnBBox& drawn);
    void drawQuad(const Slice& slice) const;

    const std::uint8_t* _data;
    Triple _extents;
    Triple _origin;
    Triple _size;
    /// The shown voxels and the border: less than the size where the volume ends in the brick.
    std::array<int, 3> _texels{};
    GN_TBR_MACHINES _machine = GN_TBR_NO_MACHINE;
    gnCallbacks<Callback, 6> _callbacks;
    gnNotCopied<std::array<Stack, 3>> _stacks;
};
