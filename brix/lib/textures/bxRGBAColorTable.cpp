#include "bxRGBAColorTable.h"

#include "bxBits.h"
#include "bxException.h"

#include <algorithm>
#include <cmath>

bxRGBAColorTable::bxRGBAColorTable(int width, int height, int depth, const float* entries) : _numRows(height)
{
    if (!bxImage::setup(
            4, Float, std::max(256, 1 << bxCeilLog2(width)), 1 << bxCeilLog2(height), 1 << bxCeilLog2(depth))) {
        throw bxOutOfMemoryException();
    }
    fillImage(0);
    for (int row = 0; entries && row < height * depth; ++row, entries += 4 * width) {
        float* target = getRow<float>(row % height, row / height);
        std::copy_n(entries, 4 * width, target);
        for (int x = width; x < getWidth(); ++x) {
            std::copy_n(entries + 4 * (width - 1), 4, target + 4 * x);
        }
    }
}

bool bxRGBAColorTable::isRising() const
{
    const float* const values = getDataPtr();
    size_t i = 4;
    while (is1D() && i < 4 * getNumEntries() && values[i] >= values[i - 4]) {
        ++i;
    }
    return i == 4 * getNumEntries();
}

const uint32_t* bxRGBAColorTable::getPackedUInt32DataPtr()
{
    if (_packed.empty()) {
        _packed.resize(getNumEntries());
        const float* entries = getDataPtr();
        for (size_t i = 0; i < 4 * _packed.size(); ++i) {
            const float value = entries[i] > 0 ? std::min(entries[i], 1.f) : 0;
            _packed[i / 4] |= uint32_t(value * 255) << 8 * (i % 4);
        }
    }
    return _packed.data();
}

bxColorTablePointer bxRGBAColorTable::resizeToWidth(int width) const
{
    const bxColorTablePointer table = new bxRGBAColorTable(width, getHeight(), getDepth(), nullptr);
    table->_numRows = _numRows;
    const double stride = double(getWidth() - 1) / std::max(1, (1 << bxCeilLog2(width)) - 1);
    for (int row = 0; row < getHeight() * getDepth(); ++row) {
        const int y = row % getHeight(), z = row / getHeight();
        for (int x = 0; x < table->getWidth(); ++x) {
            const long source = std::min<long>(std::lround(x * stride), getWidth() - 1);
            std::copy_n(getRow<float>(y, z) + 4 * source, 4, table->getRow<float>(y, z) + 4 * x);
        }
    }
    return table;
}
