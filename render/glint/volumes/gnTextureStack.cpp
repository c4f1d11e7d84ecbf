#include "gnTextureStack.h"

#include "gnGLState.h"
#include "gnRenderParams.h"

#include <algorithm>

gnTextureStack::gnTextureStack(int width, int height, int slices, unsigned firstSlice, const gnRenderParams& params)
    : _width(width), _height(height), _slices(slices), _firstSlice(firstSlice), _grey(params.isGrey()),
      _half(params.isHalf()), _mipMapped(params.isMipMappingOn()), _names(slices)
{
    if (!params.isShadingOn()) {
        _shades.fill({256, 256, 256});
        return;
    }
    const bool ambient = params.isAmbientShadingOn();
    const float* added = params.getShadeColor1();
    const float* embossed = params.getShadeColor2();
    for (std::size_t light = 0; light < _shades.size(); ++light) {
        const float factor = ambient ? params.getShadeFactor1() : params.getShadeFactor2();
        const float relief = 3 * factor * (float(light) - 128) / 127;
        for (int channel = 0; channel < 3; ++channel) {
            const float shade = ambient ? 1 + added[channel] * added[3] + relief * embossed[channel] : 1 + relief;
            _shades[light][channel] = std::uint16_t(std::clamp(shade, 0.0f, 16.0f) * 256);
        }
    }
}

void gnTextureStack::setTable(const gnSliceTable& table, std::uint32_t hiddenColor)
{
    if (table != _table || hiddenColor != _hiddenColor) {
        _table = table;
        _hiddenColor = hiddenColor;
        _filled = 0;
    }
}

std::uint32_t gnTextureStack::shade(std::uint32_t color, std::uint8_t light) const
{
    if (light == 0) {
        return _hiddenColor;
    }
    std::uint32_t shaded = color & 0xff000000;
    for (int channel = 0; channel < 3; ++channel) {
        const std::uint32_t value = (color >> 8 * channel & 0xff) * _shades[light][channel] / 256;
        shaded |= std::min(value, 255u) << 8 * channel;
    }
    return shaded;
}

bool gnTextureStack::fill(const std::uint8_t* voxels, const std::uint8_t* lights, int count)
{
    return _grey ? fillWith<std::uint16_t>(voxels, lights, count) : fillWith<std::uint32_t>(voxels, lights, count);
}

template <class Texel> bool gnTextureStack::fillWith(const std::uint8_t* voxels, const std::uint8_t* lights, int count)
{
    // Luminance and alpha, or all four.
    const auto texelOf = [](std::uint32_t color) {
        return Texel(sizeof(Texel) == 2 ? (color & 0xff) | color >> 24 << 8 : color);
    };
    const gnTightUnpacking unpacking;
    gnIsMemoryExhausted(); // by others
    const std::size_t size = std::size_t(_width) * _height;
    std::vector<Texel> image(size);
    for (; count > 0 && !isComplete(); --count) {
        const gnByteTable colors = _table.getColors(_firstSlice + _filled);
        const std::uint8_t* values = voxels + _filled * size;
        Texel* texels = image.data();
        if (lights) {
            const std::uint8_t* brightness = lights + _filled * size;
            for (std::size_t i = 0; i < size; ++i) {
                texels[i] = texelOf(shade(colors[values[i]], brightness[i]));
            }
        } else {
            std::array<Texel, 256> texelOfValue;
            std::transform(colors.begin(), colors.end(), texelOfValue.begin(), texelOf);
#pragma GCC unroll 8
            for (std::size_t i = 0; i < size; ++i) {
                texels[i] = texelOfValue[values[i]];
            }
        }
        upload(_filled++, texels);
    }
    return !gnIsMemoryExhausted();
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
