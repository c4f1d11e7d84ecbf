/*
 * Inverts samples in place, to go between luminance and inverted luminance. A conversion object
 * does this for single blocks through convertBlock, while the flat functions take a whole image
 * and also update the color space in its image set. Both ways end in invertBlock, which picks the
 * sample type from the bit depth and lets invertSamples walk the dimensions.
 */
#include "BasaltcolorConversion.h"

namespace {

// Recurses from the last dimension down to dimension 0, where the samples are. The mask keeps
// unused high bits zero: with 12 bits, 0x123 becomes 0xedc.
template <class T>
void invertSamples(char* data, int dimensions, const int* size, const int* strides, T mask)
{
    const int last = dimensions - 1;
    char* position = data;
    for (int i = 0; i < size[last]; ++i, position += strides[last]) {
        if (last > 0)
            invertSamples(position, last, size, strides, mask);
        else
            *reinterpret_cast<T*>(position) = T(~*reinterpret_cast<T*>(position) & mask);
    }
}

int invertBlock(void* data, int dimensions, const int* size, const int* strides, int bitDepth)
{
    if (!data || dimensions < 1 || !size || !strides || bitDepth < 1 || bitDepth > 32)
        return kBasalterrInvalidParameter;
    char* const first = static_cast<char*>(data);
    // The shift is done in 64 bits, since a depth of 32 would be too far for a 32-bit value.
    const uint32_t mask = uint32_t((uint64_t(1) << bitDepth) - 1);
    if (bitDepth == 1) {
        BasaltVector<int> bytes(size, size + dimensions);
        // Samples of one bit are inverted as whole bytes, so 10 samples take 2 bytes, and the 6
        // spare bits turn as well.
        bytes[0] = int((int64_t(size[0]) + 7) / 8);
        invertSamples<uint8_t>(first, dimensions, bytes.data(), strides, 0xff);
    } else if (bitDepth <= 8) {
        invertSamples<uint8_t>(first, dimensions, size, strides, uint8_t(mask));
    } else if (bitDepth <= 16) {
        invertSamples<uint16_t>(first, dimensions, size, strides, uint16_t(mask));
    } else {
        invertSamples<uint32_t>(first, dimensions, size, strides, mask);
    }
    return 0;
}

}

void BasaltcolorConversion::convertBlock(void* data, const int* size, const int* strides) const
{
    invertBlock(data, _dimensions, size, strides, _bitDepth);
}

int BasaltcolorConversion::create(
    std::unique_ptr<BasaltcolorConversion>& conversion, int from, int to, int dimensions, int bitDepth)
{
    // An empty pointer together with 0 means that no conversion is needed.
    conversion.reset();
    if (from == to)
        return 0;
    // The sum is the same in both directions, so one test serves both.
    if (from + to != kBasaltcolorLuminance + kBasaltcolorInverted || from < 0 || to < 0)
        return kBasalterrBadColorSpace;
    if (bitDepth < 1 || bitDepth > 32)
        return kBasalterrBadBitDepth;
    conversion = std::make_unique<BasaltcolorConversion>(dimensions, bitDepth);
    return 0;
}

int BasaltinvertImage(void* data, const int* strides, Basalthandle imageSet)
{
    if (!data || !strides)
        return kBasalterrInvalidParameter;
    int colorSpace = 0, bitDepth = 0, dimensions = 0;
    int error = BasaltgetImageColorSpace(imageSet, &colorSpace);
    if (!error)
        error = BasaltgetImageBitDepth(imageSet, &bitDepth);
    if (!error)
        error = BasaltgetImageDim(imageSet, &dimensions);
    // An image set without dimensions has nothing to invert and counts as success.
    if (error || dimensions == 0)
        return error;
    error = Basaltguard([&] {
        BasaltVector<int> size(size_t(dimensions), 0);
        const int failure = BasaltgetImageSizeN(imageSet, dimensions, nullptr, size.data());
        return failure ? failure : invertBlock(data, dimensions, size.data(), strides, bitDepth);
    });
    // With other color spaces the samples are inverted, but the entry in the image set stays as it
    // is.
    if (error || (colorSpace != kBasaltcolorLuminance && colorSpace != kBasaltcolorInverted))
        return error;
    return BasaltsetImageColorSpace(imageSet, kBasaltcolorInverted - colorSpace);
}

int BasaltforceLuminanceImage(void* data, const int* strides, Basalthandle imageSet)
{
    int colorSpace = 0;
    const int error = BasaltgetImageColorSpace(imageSet, &colorSpace);
    return !error && colorSpace == kBasaltcolorInverted ? BasaltinvertImage(data, strides, imageSet) : error;
}
