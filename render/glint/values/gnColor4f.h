#pragma once

#include "gnPoint.h"

#include <cstdint>

/// Red, green, blue and alpha, nominally 0 to 1. Only the packed form is clamped.
///
/// A packed word has red in its lowest byte and alpha in its highest: in memory it is OpenGL's RGBA.
class gnColor4f : public gnPoint4d
{
public:
    using gnPoint4d::gnPoint4d;
    gnColor4f() = default;
    gnColor4f(const gnPoint4d& point) : gnPoint4d(point) {}

    float r() const { return x(); }
    float g() const { return y(); }
    float b() const { return z(); }

    /// A channel that is not a number gives 0.
    static uint32_t packChannel(float value) { return value > 0 ? uint32_t(std::min(value, 1.0f) * 255.999f) : 0; }

    uint32_t getPacked() const
    {
        return packChannel(r()) | packChannel(g()) << 8 | packChannel(b()) << 16 | packChannel(a()) << 24;
    }

    void setPacked(uint32_t word)
    {
        for (int i = 0; i < 4; ++i) {
            _values[i] = float(word >> 8 * i & 0xff) / 255.0f;
        }
    }
};

/// From a packed word to the order of meshes and shaders, which have red highest, or back.
inline uint32_t gnReverseChannels(uint32_t word)
{
    return __builtin_bswap32(word);
}
