#pragma once

#include "gnBBox.h"
#include "gnCallbacks.h"
#include "gnGradShader.h"
#include "gnLookUpArray16.h"

#include <optional>

class gnMask;
class gnVoxelGrid;

enum GN_GRAD_REN_RENDER_MODES : int {
    GN_GRAD_REN_RENDER_POINTS = 0,
    GN_GRAD_REN_RENDER_POINT_MASK = 1,     ///< points where the value is not 0
    GN_GRAD_REN_RENDER_POINT_LUT_MASK = 2, ///< points where the colour word is not 0
    GN_GRAD_REN_RENDER_POLY_GRID = 3       ///< filled quad strips
};

/// Draws a 16-bit volume from back to front as points or strips, for the caller's blending to sum up. Voxel i lies at
/// the point i. Its label chooses a row of a lookup array, and its value the colour in that row.
///
/// Volumes, tables, mask and shader stay the caller's. A setter that changes something marks the renderer dirty.
class GLINT_EXPORT gnGradRen
{
public:
    using Callback = void (*)(void* caller, void* userData, void* callData);
    /// The callback that is asked before each slice. It sets the short in its call data to stop the frame.
    static constexpr int breakCheck = 2;

    virtual ~gnGradRen() = default;

    virtual void markDirty(short dirty) { _dirty = dirty; }
    virtual short isDirty() const { return _dirty; }

    /// The sub-set becomes the whole volume. Labels of another size are dropped.
    virtual void setData(const uint16_t* values, const int size[3]);
    virtual void getData(const uint16_t** values, int size[3]) const;
    /// Refuses labels of another size than the data's. Without labels all voxels have label 0.
    virtual void setSegVol(const uint16_t* labels, const int size[3]);
    virtual void getSegVol(const uint16_t** labels, int size[3]) const;
    virtual const uint16_t* getSegVol() const { return _labels; }
    /// The maxima are exclusive. An empty range aborts the process.
    virtual void setSubSet(int x1, int x2, int y1, int y2, int z1, int z2);
    virtual void getSubSet(int* x1, int* x2, int* y1, int* y2, int* z1, int* z2) const;
    /// Hides the voxels that have one of the mask mask's bits. A mask of another size hides nothing.
    virtual void setMask(gnMask* mask) { gnChange(_mask, mask, _dirty); }
    virtual gnMask* getMask() const { return _mask; }
    virtual void setMaskMask(uint16_t bits) { gnChange(_maskMask, bits, _dirty); }
    virtual uint16_t getMaskMask() const { return _maskMask; }
    virtual void setRenderMode(GN_GRAD_REN_RENDER_MODES mode) { gnChange(_mode, mode, _dirty); }
    virtual GN_GRAD_REN_RENDER_MODES getRenderMode() const { return _mode; }

    /// Each table makes the row of the label that is its identifier, for voxels coded by gnGradShader.
    virtual void setLuts(gnLookUpTable9** tables, unsigned count);
    virtual void getLuts(gnLookUpTable9*** tables, unsigned* count) const;
    /// Lights those rows. Without one they are not lit.
    virtual void setShader(gnGradShader* shader);
    virtual gnGradShader* getShader() const { return _userShader; }
    /// Makes those rows without light even if there is a shader.
    virtual void dataIs9Of16On(short on) { gnChange(_is9Of16, on, _dirty); }
    virtual short isDataIs9Of16On() const { return _is9Of16; }
    /// Ready rows, which take the place of the tables; null for none.
    virtual void setUserLut(gnLookUpArray16* array);
    virtual gnLookUpArray16* getUserLut() const { return _userRows; }

    /// These two have no effect on the picture.
    virtual void alphaAdjustOn(short on) { gnChange(_alphaAdjust, on, _dirty); }
    virtual short isAlphaAdjustOn() const { return _alphaAdjust; }
    virtual void setVoxelSize(float x, float y, float z) { gnChange(_voxelSize, {x, y, z}, _dirty); }
    virtual void getVoxelSize(float* x, float* y, float* z) const { gnStoreEach({x, y, z}, _voxelSize); }

    /// A type outside 0 to 2 aborts the process.
    virtual void setGVCallback(int type, Callback callback, void* userData);
    virtual void getGVCallback(int type, Callback* callback, void** userData) const;
    /// The callback sees the caller, or else this renderer.
    virtual void executeCB(int type, void* callData, void* caller);
    virtual short checkForBreakEvent();
    /// A break callback for others that work for a renderer: it asks the one that it is given as the caller.
    static void localCheckForBreakEvent(void* renderer, void* userData, void* callData);

    /// Draws every step-th voxel; steps below 1 count as 1. Gives 1 after a break.
    virtual short draw(short, int stepX, int stepY, int stepZ);
    /// Shows the coded voxels as points, with short lines along their gradients.
    virtual void renderGradients();
    /// The view as gnView tells it.
    virtual short getMatrix(float matrix[16]) const;
    virtual void computeDrawingDirection(short& direction, short& perspective) const;

protected:
    /// Makes the rows from the tables, unless there are ready ones.
    virtual void updateLUT();
    virtual short render(const gnVoxelGrid& grid);

private:
    const gnLookUpArray16& rows() const { return _userRows ? *_userRows : *_ownRows; }

    short _dirty = 1;
    const uint16_t* _values = nullptr;
    const uint16_t* _labels = nullptr;
    std::array<int, 3> _size{};
    gnBBox _subSet{0, 0, 0, 0, 0, 0};
    gnMask* _mask = nullptr;
    uint16_t _maskMask = 1;
    GN_GRAD_REN_RENDER_MODES _mode = GN_GRAD_REN_RENDER_POLY_GRID;
    gnLookUpTable9** _tables = nullptr;
    unsigned _tableCount = 0;
    gnGradShader* _userShader = nullptr;
    short _is9Of16 = 0;
    gnLookUpArray16* _userRows = nullptr;
    /// Made when first needed.
    std::optional<gnLookUpArray16> _ownRows;
    short _alphaAdjust = 1;
    gnPoint3d _voxelSize{1, 1, 1};
    gnCallbacks<Callback, 3> _callbacks;
};
