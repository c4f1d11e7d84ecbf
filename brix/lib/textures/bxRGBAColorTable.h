#pragma once

#include "bxImage.h"

#include <vector>

/// A transfer function: red, green, blue and opacity as floats, by value (x), tag (y) and a third index (z).
///
/// All three sizes are powers of two, the width at least 256.
class BRIXLIB_EXPORT bxRGBAColorTable : public bxImage
{
public:
    /// Rows are continued with their last entry; further rows and layers are 0, as is all without entries.
    /// Throws bxOutOfMemoryException.
    bxRGBAColorTable(int width, int height, int depth, const float* entries);

    bool is1D() const { return getHeight() == 1 && getDepth() == 1; }
    bool is2D() const { return getHeight() > 1 && getDepth() == 1; }
    bool is3D() const { return getDepth() > 1; }
    /// Whether it has one row, in which no greater value has less of a colour or of opacity.
    bool isRising() const;
    size_t getNumEntries() const { return getNumPixels(); }
    /// Those that it was made from; the height is the next power of two.
    int getNumRows() const { return _numRows; }

    float* getDataPtr() { return static_cast<float*>(bxImage::getDataPtr()); }
    const float* getDataPtr() const { return static_cast<const float*>(bxImage::getDataPtr()); }
    /// A byte for each channel, rounded down, red the lowest.
    const uint32_t* getPackedUInt32DataPtr();
    /// To be called after writing to the entries.
    void changed() { _packed.clear(); }

    /// A new table of the nearest entries.
    bxPointer<bxRGBAColorTable> resizeToWidth(int width) const;

private:
    int _numRows;
    std::vector<uint32_t> _packed;
};

using bxColorTablePointer = bxPointer<bxRGBAColorTable>;
