#include "gnTextureStack.h"

#include "gnGLState.h"
#include "gnRenderParams.h"

#include <algorithm>

gnTextureStack::gnTextureStack(int width, int height, int slices, const gnRenderParams& params)
    : _width(width), _height(height), _slices(slices), _grey(params.isGrey()), _half(params.isHalf()),
      _mipMapped(params.isMipMappingOn()), _names(slices)
{
}

void gnTextureStack::setTable(const gnByteTable& table)
{
    if (table != _table) {
        _table = table;
        _filled = 0;
    }
}

void gnTextureStack::fill(const std::uint8_t* voxels, int count)
{
    if (!_grey) {
        fillWith(_table, voxels, count);
        return;
    }
    std::array<std::uint16_t, 256> redAndAlpha;
    std::transform(_table.begin(), _table.end(), redAndAlpha.begin(), [](std::uint32_t color) {
        return (color & 0xff) | (color >> 24) << 8;
    });
    fillWith(redAndAlpha, voxels, count);
}

template <class Texel>
void gnTextureStack::fillWith(const std::array<Texel, 256>& colors, const std::uint8_t* voxels, int count)
{
    const gnTightUnpacking unpacking;
    const std::size_t size = std::size_t(_width) * _height;
    std::vector<Texel> image(size);
    for (; count > 0 && !isComplete(); --count) {
        const std::uint8_t* values = voxels + _filled * size;
        Texel* texels = image.data();
#pragma GCC unroll 8
        for (std::size_t i = 0; i < size; ++i) {
            texels[i] = colors[values[i]];
        }
        upload(_filled++, texels);
    }
}

void gnTextureStack::upload(int slice, const void* texels)
{
    const GLenum layout = _grey ? GL_LUMINANCE_ALPHA : GL_RGBA;
    glBindTexture(GL_TEXTURE_2D, _names[slice]);
    if (slice < _defined) {
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, _width, _height, layout, GL_UNSIGNED_BYTE, texels);
        return;
    }
    static constexpr GLint formats[2][2] = {{GL_RGBA8, GL_RGBA4}, {GL_LUMINANCE8_ALPHA8, GL_LUMINANCE4_ALPHA4}};
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    // With the default filter a driver would reserve room for mip levels.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, _mipMapped ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_GENERATE_MIPMAP, _mipMapped);
    glTexImage2D(GL_TEXTURE_2D, 0, formats[_grey][_half], _width, _height, 0, layout, GL_UNSIGNED_BYTE, texels);
    ++_defined;
}
