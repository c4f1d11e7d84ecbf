#pragma once

#include "gnSliceTable.h"
#include "gnTextureNames.h"

class gnRenderParams;

/// The slices of a brick along one axis, as 2-D textures with a table baked in.
///
/// Colouring before filtering keeps trace colours and the edges of masks free of fringes. Slices are filled in order,
/// so that the work can be spread over frames.
class gnTextureStack
{
public:
    /// The format is that of the parameters' texel mode and mip mapping. The volume counts the first slice as
    /// `firstSlice`.
    gnTextureStack(int width, int height, int slices, unsigned firstSlice, const gnRenderParams& params);

    bool isInCurrentContext() const { return _names.areCurrent(); }
    /// What hidden voxels show must leave the picture as it is. Another table than before empties the stack; the
    /// textures stay, to be filled again.
    void setTable(const gnSliceTable& table, std::uint32_t hiddenColor);
    bool isComplete() const { return _filled == _slices; }
    /// Fills up to `count` more slices from `voxels`, which holds the images of all of them. So does `lights`, unless
    /// it is null: there 0 hides a voxel, 1 is turned away from the light and 255 towards it. Changes the binding.
    /// False when OpenGL has no memory left.
    bool fill(const std::uint8_t* voxels, const std::uint8_t* lights, int count);
    GLuint getTexture(int slice) const { return _names[slice]; }

private:
    std::uint32_t shade(std::uint32_t color, std::uint8_t light) const;
    template <class Texel> bool fillWith(const std::uint8_t* voxels, const std::uint8_t* lights, int count);
    void upload(int slice, const void* texels);

    const int _width;
    const int _height;
    const int _slices;
    const unsigned _firstSlice;
    const bool _grey;
    const bool _half;
    const bool _mipMapped;
    /// Per brightness, factors in 256ths on red, green and blue.
    std::array<std::array<std::uint16_t, 3>, 256> _shades;
    gnTextureNames _names;
    gnSliceTable _table;
    std::uint32_t _hiddenColor = 0;
    int _defined = 0; ///< slices that have storage
    int _filled = 0;  ///< slices that show the table
};
