/*
 * Classifies voxels on the CPU: grey values are replaced by packed RGBA table entries, while
 * voxels that have a color get a new alpha. The image's layout decides the way: one- and two-byte
 * voxels share a loop that writes to the destination, and the remaining layout is copied first and
 * then changed in place.
 */
#include "bxApplyColorTable.h"

#include "bxBits.h"
#include "bxException.h"

#include <algorithm>
#include <cstring>

namespace {

template <class Voxel>
void lookUpVoxels(bxImage& destination, const bxImage& source, bxRGBAColorTable& table, int shift)
{
    const uint32_t* entries = table.getPackedUInt32DataPtr();
    const int last = table.getWidth() - 1;
    const Voxel* voxels = source.getRow<Voxel>(0, 0);
    std::transform(voxels, voxels + source.getNumPixels(), destination.getRow<uint32_t>(0, 0), [=](Voxel value) {
        // Values above the declared maximum take the last entry instead of reading past the table.
        return entries[std::min(value >> shift, last)];
    });
}

} // namespace

int bxGetColorTableShift(int maxValue, const bxRGBAColorTable& table)
{
    // A maximum of 4095 and 256 entries give 4096 / 256 = 16, hence a shift of 4. The sum is
    // 64-bit because maxValue + 1 could overflow an int.
    return bxCeilLog2((int64_t(maxValue) + 1) / table.getWidth());
}

bxImagePointer bxApplyColorTable(const bxImage& image, bxRGBAColorTable& table)
{
    const bxImagePointer colors = bxImage::alloc();
    return bxApplyColorTableInto(*colors, image, table) ? colors : bxImagePointer();
}

bool bxApplyColorTableInto(bxImage& destination, const bxImage& source, bxRGBAColorTable& table)
{
    if (source.getLayout() == bxImage::Layout::Other) {
        return false;
    }
    if (!destination.setup(4, bxImage::UInt8, source.getWidth(), source.getHeight(), source.getDepth())) {
        throw bxOutOfMemoryException();
    }
    destination.setMinMaxValue(0, 255);
    if (source.getLayout() == bxImage::Layout::OneByte) {
        lookUpVoxels<uint8_t>(destination, source, table, 0);
    } else if (source.getLayout() == bxImage::Layout::TwoBytes) {
        lookUpVoxels<uint16_t>(destination, source, table, bxGetColorTableShift(source.getMaxValue(), table));
    } else {
        std::memcpy(destination.getDataPtr(), source.getDataPtr(), source.getNumBytes());
        bxApplyColorTableInPlace(destination, table);
    }
    return true;
}

void bxApplyColorTableInPlace(bxImage& image, bxRGBAColorTable& table)
{
    const int numChannels = image.getNumChannels();
    if (image.getNumBytesPerChannel() != 1 || (numChannels != 2 && numChannels != 4)) {
        return;
    }
    const uint32_t* entries = table.getPackedUInt32DataPtr();
    uint8_t* bytes = image.getRow<uint8_t>(0, 0);
    // Starts at the last channel of the first voxel, so four channels visit bytes 3, 7, 11. The
    // byte is used as index unchecked, which needs a table of at least 256 entries.
    for (size_t i = numChannels - 1, end = image.getNumBytes(); i < end; i += numChannels) {
        bytes[i] = uint8_t(entries[bytes[i]] >> 24);
    }
}
