#pragma once

#include "gnTextureVolume.h"

class gnLookUpCore;
class gnVoxelGrid;

/// Scene files store these values.
enum GN_VOL_REN_RENDER_MODES : int {
    GN_VOL_REN_RENDER_POINTS = 0,
    GN_VOL_REN_RENDER_POINT_MASK = 1,     ///< without the voxels of value 0
    GN_VOL_REN_RENDER_POINT_LUT_MASK = 2, ///< the red of a voxel's entry is looked up once more; without red 0
    GN_VOL_REN_RENDER_POINT_GRID = 3,
    GN_VOL_REN_RENDER_LINE_GRID = 4,
    GN_VOL_REN_RENDER_POLY_GRID = 5,
    GN_VOL_REN_RENDER_TEXTURE = 6,
    GN_VOL_REN_RENDER_FSVR_COLOR = 7, ///< in software, without breaks
    GN_VOL_REN_RENDER_FSVR_GREY = 8
};

/// Draws one 8-bit volume through a lookup table, in the current context, with the caller's matrices and blending.
///
/// One unit is one voxel. Voxels, table and mask stay the caller's; the textures that the renderer makes from them live
/// until updateData(). A copy takes the settings and makes textures of its own.
class GLINT_EXPORT gnVolRen
{
public:
    using Callback = void (*)(void* caller, void* userData, void* callData);

    /// Callbacks 0 and 1 can be set too, but only executeCB() calls them.
    enum CallbackType : int {
        LowResStart = 2, ///< around computing the reduced volume
        LowResEnd = 3,
        BreakCheck = 4 ///< before each slice or brick; the call data is a short, to be set for a break
    };

    gnVolRen() = default;
    gnVolRen(const gnVolRen&) = default;
    gnVolRen& operator=(const gnVolRen&) = default;
    virtual ~gnVolRen();

    /// Setters raise the flag; only the caller lowers it.
    virtual void markDirty(short dirty) { _dirty = dirty; }
    virtual short isDirty() const { return _dirty; }

    virtual void setBVCallback(int type, Callback function, void* userData);
    virtual void getBVCallback(int type, Callback* function, void** userData) const;

    /// x runs fastest. The sub-volume becomes the whole volume. For other voxels than before, call updateData() too.
    virtual void setData(unsigned char* data, const int extents[3]);
    virtual void getData(unsigned char** data, int extents[3]) const;
    /// Frees all that was made from the voxels.
    virtual void updateData();

    /// A table that has not 8 bits counts as none, which is a grey ramp.
    virtual void setLut(const gnLookUpCore* table);
    virtual const gnLookUpCore* getLut() const { return _lut; }
    virtual void setRenderMode(GN_VOL_REN_RENDER_MODES mode);
    virtual int getRenderMode() const { return _mode; }
    virtual void updateRenderParams(const gnRenderParams* params) { _params.update(params, 1); }
    /// A mask of other extents than the volume's is ignored.
    virtual gnRenderParams* getRenderParams() { return &_params; }

    /// Only stored: texture volumes choose their bricks themselves.
    virtual void setTextureBrickSize(unsigned x, unsigned y, unsigned z);
    virtual void setTextureBrickSize(const unsigned size[3]) { setTextureBrickSize(size[0], size[1], size[2]); }
    virtual void getTextureBrickSize(unsigned* x, unsigned* y, unsigned* z) const;
    virtual void getTextureBrickSize(unsigned size[3]) const { getTextureBrickSize(size, size + 1, size + 2); }

    virtual short checkForBreakEvent();
    /// The callback sees `caller`, or else this renderer.
    virtual void executeCB(int type, void* callData, void* caller);
    /// The break check of a texture volume; its user data is the renderer.
    static void localCheckForBreakEvent(
        gnTextureVolume* volume, gnTextureBrick* brick, void* userData, void* callData, GN_TVO_CALLBACKS event);

    /// Draws every step-th voxel; steps below 1 count as 1. Textures show all voxels, or with `useLowRes` a reduced
    /// volume of less than two million, which no break stops. Returns 1 after a break.
    virtual short draw(short useLowRes, int stepX, int stepY, int stepZ);

protected:
    /// Both as gnView has them.
    virtual short getMatrix(float matrix[4][4]) const;
    virtual void computeDrawingDirection(short& direction, short& perspective) const;

    virtual short drawVolume1(const gnRenderParams& params, short direction, int stepX, int stepY, int stepZ);
    virtual short
    drawVolumeOriginalMask(const gnRenderParams& params, short direction, int stepX, int stepY, int stepZ);
    virtual short drawVolumeLutMask(const gnRenderParams& params, short direction, int stepX, int stepY, int stepZ);
    /// The three grid modes.
    virtual short drawVolume2(const gnRenderParams& params, short direction, int stepX, int stepY, int stepZ);
    virtual short drawVolumeFSVR(const gnRenderParams& params, short color, int stepX, int stepY, int stepZ);

    virtual void createTextureVolumes();
    virtual void createLowResVolume();

private:
    using Triple = std::array<unsigned, 3>;

    struct Derived
    {
        Triple lowResFactors{1, 1, 1};
        Triple lowResExtents{};
        std::vector<std::uint8_t> lowResVoxels;
        std::unique_ptr<gnTextureVolume> lowRes;
        std::unique_ptr<gnTextureVolume> fullRes;
    };

    gnVoxelGrid makeGrid(const gnRenderParams& params, short direction, const std::array<int, 3>& steps) const;
    short drawTextures(gnRenderParams& params, gnLookUpCore& table, short direction, bool useLowRes);

    unsigned char* _data = nullptr;
    Triple _extents{};
    short _dirty = 1;
    GN_VOL_REN_RENDER_MODES _mode = GN_VOL_REN_RENDER_POLY_GRID;
    const gnLookUpCore* _lut = nullptr;
    gnSliceTable _table; ///< of the current frame, with its opacities corrected
    gnRenderParams _params;
    Triple _textureBrickSize{};
    gnCallbacks<Callback, 5> _callbacks;
    gnNotCopied<Derived> _derived;
};
