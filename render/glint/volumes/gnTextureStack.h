#pragma once

#include "gnByteTable.h"
#include "gnTextureNames.h"

class gnRenderParams;

/// The slices of a brick along one axis, as 2-D textures with a table baked in.
///
/// Colouring before filtering keeps trace colours and the edges of masks free of fringes. Slices are filled in order,
/// so that the work can be spread over frames.
class gnTextureStack
{
public:
    /// The format is that of the parameters' texel mode and mip mapping.
    gnTextureStack(int width, int height, int slices, const gnRenderParams& params);

    bool isInCurrentContext() const { return _names.areCurrent(); }
    /// Another table than before empties the stack; the textures stay, to be filled again.
    void setTable(const gnByteTable& table);
    bool isComplete() const { return _filled == _slices; }
    /// Fills up to `count` more slices from `voxels`, which holds the images of all of them. Changes the binding.
    void fill(const std::uint8_t* voxels, int count);
    GLuint getTexture(int slice) const { return _names[slice]; }

private:
    template <class Texel> void fillWith(const std::array<Texel, 256>& colors, const std::uint8_t* voxels, int count);
    void upload(int slice, const void* texels);

    const int _width;
    const int _height;
    const int _slices;
    const bool _grey;
    const bool _half;
    const bool _mipMapped;
    gnTextureNames _names;
    gnByteTable _table{};
    int _defined = 0; ///< slices that have storage
    int _filled = 0;  ///< slices that show the table
};
