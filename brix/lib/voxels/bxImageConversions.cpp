/*
 * Rearranges voxels between images: byte planes into interleaved voxels, boxes from one image into
 * another, 16-bit values into bytes, two images into one, and axes into another order. The plane
 * functions share interleavePlanes and differ in how they combine the bytes; both sub-image copies
 * share copyBox, which chooses between whole rows and single voxels. bxConvertTo8Bit and
 * bxCombineChannels set up their destination, while the plane and sub-image functions write into
 * voxels that must exist already. A failed format check gives no message: the void functions just
 * return, and bxPermuteImageAxes returns null.
 */
#include "bxImageConversions.h"

#include "bxBits.h"
#include "bxException.h"
#include "bxVoxelLoop.h"
#include "TBox3D.h"

#include <array>
#include <cstring>

namespace {

/// combine(first, planeSize) makes a voxel from its byte in the first plane.
template <class Voxel, class Combine>
void interleavePlanes(bxImage& destination, const bxImage& source, int numPlanes, Combine combine)
{
    // Also turns away a destination without voxels, which has 0 bytes per voxel.
    if (destination.getNumBytesPerVoxel() != int(sizeof(Voxel))) {
        return;
    }
    const size_t planeSize = destination.getDataStride().z;
    const size_t sliceSize = source.getDataStride().z * source.getNumBytesPerVoxel();
    // One source slice holds all planes of one destination slice. The loop stops before a slice
    // whose planes would reach past the source: three planes of 100 bytes in slices of 300 bytes,
    // five of them, allow z = 4 (1200 + 300 = 1500) but not z = 5.
    for (int z = 0; z < destination.getDepth() && z * sliceSize + numPlanes * planeSize <= source.getNumBytes(); ++z) {
        const uint8_t* const planes = source.getRow<uint8_t>(0, z);
        Voxel* const voxels = destination.getRow<Voxel>(0, z);
        for (size_t i = 0; i < planeSize; ++i) {
            voxels[i] = Voxel(combine(planes + i, planeSize));
        }
    }
}

struct RowLayout
{
    size_t rowStride;
    size_t sliceStride;
};

/// The rows of a brick are too short for a call of memcpy to pay. So they go in pieces of a size that the compiler
/// knows: two that overlap. A row is at least one piece long.
template <size_t piece>
KX_FAST_LOOP void copyRows(
    char* to, RowLayout toLayout, const char* from, RowLayout fromLayout, size_t rowSize, int numRows, int numSlices)
{
    for (int z = 0; z < numSlices; ++z) {
        char* toRow = to + z * toLayout.sliceStride;
        const char* fromRow = from + z * fromLayout.sliceStride;
        for (int y = 0; y < numRows; ++y, toRow += toLayout.rowStride, fromRow += fromLayout.rowStride) {
            // Given how copyBox picks the piece, this happens just for pieces of 64, with rows
            // over 128 bytes.
            if (rowSize > 2 * piece) {
                std::memcpy(toRow, fromRow, rowSize);
            } else {
                std::memcpy(toRow, fromRow, piece);
                // Ends exactly at the row's end, so nothing beyond the box is touched: 24 bytes in
                // pieces of 16 go as bytes 0-15 and 8-23.
                std::memcpy(toRow + rowSize - piece, fromRow + rowSize - piece, piece);
            }
        }
    }
}

// Both strides are in bytes. A step above 1 skips rows or slices; step.x has no effect here, which
// is why copyBox comes this way with step.x 1 alone.
RowLayout getRowLayout(const bxImage& image, const bxInt3& step)
{
    const auto stride = image.getDataStride() * TTuple3<int64_t>(step) * image.getNumBytesPerVoxel();
    return {size_t(stride.y), size_t(stride.z)};
}

template <class Voxel>
void copyVoxels(
    bxImage& destination, const bxImage& source, const bxInt3& sourceStart, const bxInt3& step, const bxIntBox& box,
    Voxel mask)
{
    const bxInt3 extent = box.getExtent();
    for (int z = 0; z < extent.z; ++z) {
        for (int y = 0; y < extent.y; ++y) {
            // The step applies to the source, while the destination is filled without gaps: with
            // sourceStart.x 5, step.x 2 and box.min.x 10, voxels 10, 11 and 12 come from 5, 7 and
            // 9.
            const Voxel* const from = source.getRow<Voxel>(sourceStart.y + y * step.y, sourceStart.z + z * step.z);
            Voxel* const to = destination.getRow<Voxel>(box.min.y + y, box.min.z + z) + box.min.x;
            for (int x = 0; x < extent.x; ++x) {
                to[x] = from[sourceStart.x + x * step.x] & mask;
            }
        }
    }
}

// box is in the destination's voxels. Nothing is clipped: the box must lie inside the destination,
// and sourceStart + (extent - 1) * step inside the source.
void copyBox(
    bxImage& destination, const bxImage& source, const bxInt3& sourceStart, const bxInt3& step, const bxIntBox& box,
    bool keepAlpha)
{
    if (box.isEmpty() || source.getLayout() != destination.getLayout()) {
        return;
    }
    bxWithVoxelType(source, [&](auto voxel) {
        using Voxel = decltype(voxel);
        const bool clearAlpha = bxIsRGBA<Voxel> && !keepAlpha;
        // Whole rows can be copied as bytes if their voxels are adjacent in the source and no bits
        // have to change.
        if (step.x != 1 || clearAlpha) {
            copyVoxels(destination, source, sourceStart, step, box, Voxel(clearAlpha ? 0x00ffffff : 0xffffffff));
            return;
        }
        const bxInt3 extent = box.getExtent();
        const size_t rowSize = extent.x * sizeof(Voxel);
        static constexpr std::array byPiece = {copyRows<1>,  copyRows<2>,  copyRows<4>, copyRows<8>,
                                               copyRows<16>, copyRows<32>, copyRows<64>};
        // Picks the largest piece below the row size, so that two of them cover it: 24 bytes give
        // 5 - 1 = 4, which is copyRows<16>. The clamp serves rows of one byte, and long rows,
        // which end at copyRows<64>.
        byPiece[std::clamp(bxCeilLog2(rowSize) - 1, 0, int(byPiece.size()) - 1)](
            static_cast<char*>(destination.getPixel(box.min.x, box.min.y, box.min.z)),
            getRowLayout(destination, bxInt3(1)),
            static_cast<const char*>(source.getPixel(sourceStart.x, sourceStart.y, sourceStart.z)),
            getRowLayout(source, step), rowSize, extent.y, extent.z);
    });
}

bool setupBytes(bxImage& image, int numChannels, const bxInt3& size)
{
    image.setMinMaxValue(0, 255);
    return image.setup(numChannels, bxImage::UInt8, size.x, size.y, size.z);
}

/// strides says how far a step along each of the source's axes leads in the destination.
template <class Voxel> void scatterVoxels(bxImage& destination, const bxImage& source, const TTuple3<int64_t>& strides)
{
    Voxel* const to = destination.getRow<Voxel>(0, 0);
    const Voxel* from = source.getRow<Voxel>(0, 0);
    const bxInt3 size = source.getSize();
    for (int z = 0; z < size.z; ++z) {
        for (int y = 0; y < size.y; ++y) {
            for (int x = 0; x < size.x; ++x) {
                // The source is read in memory order, and just the place of writing jumps.
                to[x * strides.x + y * strides.y + z * strides.z] = *from++;
            }
        }
    }
}

} // namespace

void bxInterleaveRGBPlanes(bxImage& destination, const bxImage& source)
{
    // Alpha becomes the mean of the three colours: 10, 20 and 60 give 30. The sum is an int, so it
    // doesn't wrap at 255.
    interleavePlanes<uint32_t>(destination, source, 3, [](const uint8_t* first, size_t plane) {
        return bxPackRGBA(*first, first[plane], first[2 * plane], (*first + first[plane] + first[2 * plane]) / 3);
    });
}

void bxInterleaveRGBAPlanes(bxImage& destination, const bxImage& source)
{
    interleavePlanes<uint32_t>(destination, source, 4, [](const uint8_t* first, size_t plane) {
        return bxPackRGBA(*first, first[plane], first[2 * plane], first[3 * plane]);
    });
}

void bxInterleaveLuminanceAlphaPlanes(bxImage& destination, const bxImage& source)
{
    // The first plane goes into all three colours, the second into alpha.
    interleavePlanes<uint32_t>(destination, source, 2, [](const uint8_t* first, size_t plane) {
        return bxPackRGBA(*first, *first, *first, first[plane]);
    });
}

void bxInterleaveBytePlanesTo16Bit(bxImage& destination, const bxImage& source)
{
    // The first plane has the low bytes: 0x34 there and 0x12 in the second make 0x1234.
    interleavePlanes<uint16_t>(
        destination, source, 2, [](const uint8_t* first, size_t plane) { return first[plane] << 8 | *first; });
}

void bxCopySubImage(
    bxImage& destination, const bxImage& source, const bxInt3& sourceStart, const bxInt3& sourceStep,
    const bxInt3& start, const bxInt3& end)
{
    copyBox(destination, source, sourceStart, sourceStep, {start, end}, true);
}

void bxCopySubImageRGB(
    bxImage& destination, const bxImage& source, const bxInt3& sourceStart, const bxInt3& sourceStep,
    const bxInt3& start, const bxInt3& end)
{
    // Copied RGBA voxels end with alpha 0; the alpha that the destination had there is lost too.
    // For the other formats this equals bxCopySubImage.
    copyBox(destination, source, sourceStart, sourceStep, {start, end}, false);
}

void bxClearSubImage(bxImage& image, const bxInt3& start, const bxInt3& end)
{
    // Three channels of one byte count as Layout::Other, but clearing needs no more than the
    // voxel's size, so they are let through.
    const bool isRGB = image.getNumChannels() == 3 && image.getNumBytesPerChannel() == 1;
    if (bxIntBox(start, end).isEmpty() || (image.getLayout() == bxImage::Layout::Other && !isRGB)) {
        return;
    }
    for (int z = start.z; z < end.z; ++z) {
        for (int y = start.y; y < end.y; ++y) {
            std::memset(image.getPixel(start.x, y, z), 0, size_t(end.x - start.x) * image.getNumBytesPerVoxel());
        }
    }
}

// destination must be another image than source, since setting it up frees its old voxels.
void bxConvertTo8Bit(bxImage& destination, const bxImage& source)
{
    const bool hasOneByte = source.getLayout() == bxImage::Layout::OneByte;
    if ((!hasOneByte && source.getLayout() != bxImage::Layout::TwoBytes) ||
        !setupBytes(destination, 1, source.getSize())) {
        return;
    }
    uint8_t* const to = destination.getRow<uint8_t>(0, 0);
    // Bytes are taken over unscaled, whatever maximum the source declares.
    if (hasOneByte) {
        std::memcpy(to, source.getDataPtr(), source.getNumBytes());
        return;
    }
    // A declared maximum of 4096 gives 255 / 4095, so 4095 becomes 255. The lower bound of 1
    // avoids a division by 0 or less when the maximum is 1 or smaller.
    const float factor = 255 / std::max(float(source.getMaxValue()) - 1, 1.0f);
    const uint16_t* const from = source.getRow<uint16_t>(0, 0);
    std::transform(from, from + source.getNumPixels(), to, [=](uint16_t value) {
        return uint8_t(bxRoundInto(value * factor, 255));
    });
}

void bxCombineChannels(bxImage& destination, const bxImage& first, const bxImage& second)
{
    const bool isKnown =
        first.getLayout() == bxImage::Layout::OneByte &&
        (second.getLayout() == bxImage::Layout::OneByte || second.getLayout() == bxImage::Layout::RGBA);
    // The setup comes last, so images that don't fit together leave the destination as it was.
    if (!isKnown || first.getSize() != second.getSize() || !setupBytes(destination, 2, first.getSize())) {
        return;
    }
    bxWithVoxelType(second, [&](auto voxel) {
        const uint8_t* const high = first.getRow<uint8_t>(0, 0);
        // Each pair of channels is written as one word: 0x12 from first and 0x34 from second make
        // 0x1234. On a little-endian machine the byte from second is thus channel 0.
        std::transform(
            high, high + first.getNumPixels(), second.getRow<decltype(voxel)>(0, 0), destination.getRow<uint16_t>(0, 0),
            [](uint8_t a, decltype(voxel) b) { return uint16_t(a << 8 | bxGetValue(b)); });
    });
}

void bxMergeIntoAlpha(const bxImage& values, bxImage& rgba)
{
    if (values.getNumChannels() != 1 || rgba.getLayout() != bxImage::Layout::RGBA ||
        values.getSize() != rgba.getSize()) {
        return;
    }
    bxWithVoxelType(values, [&](auto voxel) {
        // The value takes the top bits of the word. A byte keeps 24 bits and replaces alpha:
        // 0x11223344 with 0xff gives 0xff223344. Two bytes keep 16 and replace the channel below
        // alpha as well: 0xabcd gives 0xabcd3344.
        constexpr int numKeptBits = 32 - 8 * sizeof(voxel);
        uint32_t* const words = rgba.getRow<uint32_t>(0, 0);
        std::transform(
            words, words + rgba.getNumPixels(), values.getRow<decltype(voxel)>(0, 0), words,
            [](uint32_t word, uint32_t value) { return (word & ((1u << numKeptBits) - 1)) | value << numKeptBits; });
    });
}

bxImagePointer bxPermuteImageAxes(const bxImage& image, int axis)
{
    if (image.getLayout() == bxImage::Layout::Other || axis < 0 || axis > 2) {
        return {};
    }
    const bxInt3 size = image.getSize();
    // The result's slices lie across z, y or x of the image for axis 0, 1 or 2: a size of 4 x 5 x
    // 6 stays, becomes 4 x 6 x 5, or becomes 5 x 6 x 4.
    const bxImagePointer result = axis == 0   ? image.clone()
                                  : axis == 1 ? image.clone(size.x, size.z, size.y)
                                              : image.clone(size.y, size.z, size.x);
    if (!result) {
        throw bxOutOfMemoryException();
    }
    if (axis > 0) {
        const auto stride = result->getDataStride();
        // Must match the sizes chosen above. For axis 2 and 4 x 5 x 6 the result's strides are 1,
        // 5 and 30, so voxel (1, 2, 3) goes to 1 * 30 + 2 * 1 + 3 * 5 = 47, which is (2, 3, 1)
        // there.
        const auto strides = axis == 1 ? TTuple3(stride.x, stride.z, stride.y) : TTuple3(stride.z, stride.x, stride.y);
        bxWithVoxelType(image, [&](auto voxel) { scatterVoxels<decltype(voxel)>(*result, image, strides); });
    }
    return result;
}
