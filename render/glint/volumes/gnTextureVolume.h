#pragma once

#include "gnTextureBrick.h"

class gnView;

/// The first six are the bricks' events, handed on.
enum GN_TVO_CALLBACKS : int {
    GN_TVO_BRICK_LOAD_START = GN_TBR_LOAD_START,
    GN_TVO_BRICK_LOAD_END = GN_TBR_LOAD_END,
    GN_TVO_BRICK_DEFINE_START = GN_TBR_DEFINE_START,
    GN_TVO_BRICK_DEFINE_END = GN_TBR_DEFINE_END,
    GN_TVO_BRICK_DRAW_START = GN_TBR_DRAW_START,
    GN_TVO_BRICK_DRAW_END = GN_TBR_DRAW_END,
    GN_TVO_DRAW_START = 6,
    GN_TVO_DRAW_END = 7,   ///< also after a break
    GN_TVO_BREAK_CHECK = 8 ///< before each brick; the call data is a short, to be set for a break
};

/// An 8-bit volume of any size, cut into texture bricks that are drawn back to front.
///
/// The voxels stay the caller's. The bricks are made by the first frame, in a copy too. Nothing is drawn until the
/// parameters have a sub-volume. The texel mode and the preload switch are set in them directly.
class GLINT_EXPORT gnTextureVolume : public gnTextureSettings
{
public:
    using Callback = void (*)(
        gnTextureVolume* volume, gnTextureBrick* brick, void* userData, void* callData, GN_TVO_CALLBACKS event);

    /// With a brick size of 0 on any axis the hardware's class chooses, unless the variable GN_ONE_BRICK (any value) or
    /// GN_BRICK_SIZE ("x:y:z") is set.
    gnTextureVolume(const std::uint8_t* data, const unsigned extents[3], const unsigned brickSize[3]);
    gnTextureVolume(
        const std::uint8_t* data, unsigned extentX, unsigned extentY, unsigned extentZ, unsigned brickX,
        unsigned brickY, unsigned brickZ);
    gnTextureVolume(const gnTextureVolume&) = default;
    gnTextureVolume& operator=(const gnTextureVolume&) = default;
    virtual ~gnTextureVolume();

    void updateRenderParams(const gnRenderParams* params, short mergeFlags) { _params.update(params, mergeFlags); }

    const std::uint8_t* getOrigVol() const { return _data; }
    void getOrigSize(unsigned extents[3]) const;
    /// What was chosen shows after the first frame.
    void getBrickSize(unsigned size[3]) const { getBrickSize(size, size + 1, size + 2); }
    void getBrickSize(unsigned* x, unsigned* y, unsigned* z) const;

    void setCallback(int event, Callback function, void* userData);
    void getCallback(int event, Callback* function, void** userData) const;
    void executeCB(GN_TVO_CALLBACKS event, void* callData, gnTextureBrick* brick);
    /// The callback of every brick; its user data is the volume.
    static void transferCallback(gnTextureBrick* brick, void* userData, void* callData, GN_TBR_CALLBACKS event);

    void removeTextures();
    /// Drops the textures that show a part of the box, which is in the mask's coordinates. Frames do that themselves
    /// for what was drawn into the mask.
    void clearOverlappedTextureBricks(const gnBBox& box);

    /// Returns 1 after a break. Draws nothing, now and later, once OpenGL had no memory for the textures, and nothing
    /// until the system has enough again if that was short.
    short draw();
    bool isOutOfMemory() const { return _isOutOfMemory; }

private:
    Triple chooseBrickSize() const;
    unsigned getBrickCount(int axis) const;
    void createBrickArray();
    void followMask();
    std::vector<gnTextureBrick*> getBricksBackToFront(const gnView& view);
    short checkForBreak();
    std::uint64_t getSparedBytes() const;
    short prepareBricks(const std::vector<gnTextureBrick*>& bricks, short direction);
    void giveUp();
    short drawBricks();

    const std::uint8_t* _data;
    Triple _extents;
    Triple _brickSize;
    bool _isOutOfMemory = false;
    std::uint64_t _enoughBytes = 0; ///< of the system's memory for another attempt
    short _soleDirection = 0;       ///< the one for which all other textures have given way
    int _maskStamp = -1;            ///< the first of the mask's boxes that the bricks do not show yet
    gnCallbacks<Callback, 9> _callbacks;
    gnNotCopied<std::vector<gnTextureBrick>> _bricks; ///< x runs fastest
};
