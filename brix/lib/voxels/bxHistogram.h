#pragma once

#include "bxImage.h"

#include <vector>

/// How often the values of a volume occur, in 2^bits bins. Counts stop at 2^32 - 1.
class BRIXLIB_EXPORT bxHistogram : public bxReferenceCounted
{
public:
    static constexpr int maxBits = 16;

    explicit bxHistogram(int bits) : _bits(std::clamp(bits, 0, maxBits)), _bins(size_t(1) << _bits) {}

    int getBits() const { return _bits; }
    int getNumBins() const { return int(_bins.size()); }
    uint32_t* getBins() { return _bins.data(); }
    const uint32_t* getBins() const { return _bins.data(); }

    void clear() { std::fill(_bins.begin(), _bins.end(), 0); }
    /// A byte is its own bin, and of RGBA the alpha counts. Two-byte values are shifted right until the image's
    /// declared maximum has a bin. What lies beyond the last bin counts in it.
    void addImage(const bxImage& image);

private:
    int _bits;
    std::vector<uint32_t> _bins;
};
