#pragma once

#include "bxImage.h"

#include <array>

/// Which of 256 bins of values occur in an image.
struct bxValueSet
{
    void set(int bin) { words[bin / 32] |= 1u << (bin % 32); }
    bool contains(int bin) const { return words[bin / 32] >> (bin % 32) & 1; }
    void clear() { words = {}; }
    bool holdsOnlyZero() const { return words == std::array<uint32_t, 8>{1}; }

    bool intersects(const bxValueSet& other) const
    {
        uint32_t common = 0;
        for (size_t i = 0; i < words.size(); ++i) {
            common |= words[i] & other.words[i];
        }
        return common != 0;
    }

    bxValueSet& operator|=(const bxValueSet& other)
    {
        for (size_t i = 0; i < words.size(); ++i) {
            words[i] |= other.words[i];
        }
        return *this;
    }

    std::array<uint32_t, 8> words = {};
};

/// The bins and the extreme values (either may be null) of the voxels from start to end, as far as the image reaches.
///
/// A byte is its own bin, and of RGBA the alpha counts. Two-byte values are shifted right until the image's declared
/// maximum has 8 bits; larger ones count as that maximum.
BRIXLIB_EXPORT void bxComputeValueSet(
    const bxImage& image, const bxInt3& start, const bxInt3& end, bxValueSet& values, uint16_t* minValue = nullptr,
    uint16_t* maxValue = nullptr);
