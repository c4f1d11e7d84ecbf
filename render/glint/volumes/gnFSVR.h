#pragma once

#include "GlintExport.h"
#include "gnByteTable.h"
#include "gnRenderParams.h"

/// Renders an 8-bit volume in software and merges it into the current frame buffer.
///
/// Rays are cast on all cores, for an array of about the volume's resolution, so the cost hardly depends on the
/// window's size. What the scene has drawn in front of the visible voxels hides them; what lies within them is mixed
/// half and half. Clip planes cut, and without the depth test the volume lies on top. Voxel i covers i to i + 1. The
/// voxels stay the caller's.
class GLINT_EXPORT gnFSVR
{
public:
    /// The size of the viewport.
    gnFSVR(unsigned width, unsigned height) : _width(width), _height(height) { setLUT(gnGreyRamp().data()); }
    gnFSVR(const gnFSVR&) = default;
    gnFSVR& operator=(const gnFSVR&) = default;
    virtual ~gnFSVR();

    /// The sub-volume becomes the whole volume.
    void setVolume(unsigned sizeX, unsigned sizeY, unsigned sizeZ, const std::uint8_t* voxels);
    void getVolume(unsigned* sizeX, unsigned* sizeY, unsigned* sizeZ, const std::uint8_t** voxels) const;
    void getSize(unsigned* x, unsigned* y, unsigned* z) const;
    const std::uint8_t* getDataPointer() const { return _voxels; }
    /// How many voxels the rays lie apart; 0 counts as 1.
    void setStepSize(unsigned step) { _step = step; }
    unsigned getStepSize() const { return _step; }
    /// The table as 256 words, or as 256 times four floats: faint opacities need these.
    void setLUT(const std::uint32_t packed[256]);
    void setLUT(const float rgba[1024]);
    void getLUT(std::uint32_t packed[256]) const;
    /// Sub-volume, mask and the correction of opacities count. A mask of other extents than the volume's is ignored.
    void updateRenderParams(const gnRenderParams* params) { _params.update(params, 1); }

    /// Without `color` the table's red is the grey. `mip` takes maxima in place of compositing, and ignores the scene's
    /// depth. `interpolate` enlarges the array bilinearly.
    void render(short color, short mip, short interpolate);

private:
    std::array<unsigned, 3> _size{};
    const std::uint8_t* _voxels = nullptr;
    unsigned _step = 1;
    unsigned _width;
    unsigned _height;
    std::array<float, 1024> _table;
    gnRenderParams _params;
};
