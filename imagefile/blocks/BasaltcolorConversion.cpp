/*
 * Inverts samples in place by flipping the bits that the bit depth covers. inversionFor() picks
 * the class by depth; create() hands it out for work on blocks, while BasaltinvertImage() applies
 * it to a whole image and then switches the colour space recorded in the image set, so that data
 * and label stay in step.
 */
#include "BasaltcolorConversion.h"

#include <cstring>

namespace {

template <class T> class BasaltcolorInvert : public BasaltcolorConversion
{
public:
    // The shift is done in 64 bits, because a depth of 32 would be too far for a 32-bit one.
    BasaltcolorInvert(int dimensions, int bitDepth) : _dimensions(dimensions), _mask(T((uint64_t(1) << bitDepth) - 1))
    {
    }

    void convertBlock(void* data, const int* size, const int* strides) const override
    {
        invert(static_cast<char*>(data), _dimensions - 1, size[0], size, strides);
    }

protected:
    // Recurses from the outermost dimension down to 0. The width comes separately from size[0],
    // because one-bit data count bytes there, not samples.
    void invert(char* data, int dimension, int width, const int* size, const int* strides) const
    {
        if (dimension > 0) {
            for (int64_t i = 0; i < size[dimension]; ++i) {
                invert(data + i * strides[dimension], dimension - 1, width, size, strides);
            }
            return;
        }
        for (int64_t i = 0, stride = strides[0]; i < width; ++i) {
            T sample;
            // memcpy allows for samples at addresses that are not aligned for T.
            std::memcpy(&sample, data + i * stride, sizeof sample);
            // At a depth of 12 bits 0x0FF becomes 0xF00; the mask clears the four bits above.
            sample = T(~sample & _mask);
            std::memcpy(data + i * stride, &sample, sizeof sample);
        }
    }

    const int _dimensions;

private:
    const T _mask;
};

/// Eight samples in a byte.
class BasaltcolorBitInvert : public BasaltcolorInvert<uint8_t>
{
public:
    explicit BasaltcolorBitInvert(int dimensions) : BasaltcolorInvert(dimensions, 8) {}

    void convertBlock(void* data, const int* size, const int* strides) const override
    {
        // Nine samples take (9 + 7) / 8 = 2 bytes, and strides[0] is the distance from byte to
        // byte.
        invert(static_cast<char*>(data), _dimensions - 1, int((int64_t(size[0]) + 7) / 8), size, strides);
    }
};

/// Null for a depth that cannot be inverted.
std::unique_ptr<BasaltcolorConversion> inversionFor(int dimensions, int bitDepth)
{
    if (bitDepth < 1 || bitDepth > 32) {
        return nullptr;
    }
    if (bitDepth == 1) {
        return std::make_unique<BasaltcolorBitInvert>(dimensions);
    }
    if (bitDepth <= 8) {
        return std::make_unique<BasaltcolorInvert<uint8_t>>(dimensions, bitDepth);
    }
    if (bitDepth <= 16) {
        return std::make_unique<BasaltcolorInvert<uint16_t>>(dimensions, bitDepth);
    }
    return std::make_unique<BasaltcolorInvert<uint32_t>>(dimensions, bitDepth);
}
} // namespace

int BasaltcolorConversion::create(
    std::unique_ptr<BasaltcolorConversion>& conversion, int from, int to, int dimensions, int bitDepth)
{
    // Cleared first, so that after an error the caller holds no earlier conversion.
    conversion.reset();
    if (from == to) {
        return 0;
    }
    // The sum accepts the pair in either order; the sign tests rule out a negative value whose
    // partner makes up the same sum.
    if (from + to != kBasaltcolorLuminance + kBasaltcolorInverted || from < 0 || to < 0) {
        return kBasalterrBadColorSpace;
    }
    conversion = inversionFor(dimensions, bitDepth);
    return conversion ? 0 : int(kBasalterrBadBitDepth);
}

int BasaltinvertImage(void* data, const int* strides, Basalthandle imageSet)
{
    if (!data || !strides) {
        return kBasalterrInvalidParameter;
    }
    int colorSpace = 0, bitDepth = 0, dimensions = 0;
    int error = BasaltgetImageColorSpace(imageSet, &colorSpace);
    if (!error) {
        error = BasaltgetImageBitDepth(imageSet, &bitDepth);
    }
    if (!error) {
        error = BasaltgetImageDim(imageSet, &dimensions);
    }
    // An image without dimensions has nothing to invert and counts as a success.
    if (error || dimensions == 0) {
        return error;
    }
    error = Basaltguard([&] {
        BasaltVector<int> size(size_t(dimensions), 0);
        if (const int failure = BasaltgetImageSizeN(imageSet, dimensions, nullptr, size.data())) {
            return failure;
        }
        const std::unique_ptr<BasaltcolorConversion> inversion = inversionFor(dimensions, bitDepth);
        if (!inversion) {
            return int(kBasalterrInvalidParameter);
        }
        inversion->convertBlock(data, size.data(), strides);
        return 0;
    });
    // Images in other colour spaces are inverted too but keep their label, and a failed inversion
    // leaves the label alone.
    if (error || (colorSpace != kBasaltcolorLuminance && colorSpace != kBasaltcolorInverted)) {
        return error;
    }
    return BasaltsetImageColorSpace(imageSet, kBasaltcolorInverted - colorSpace);
}

int BasaltforceLuminanceImage(void* data, const int* strides, Basalthandle imageSet)
{
    int colorSpace = 0;
    const int error = BasaltgetImageColorSpace(imageSet, &colorSpace);
    // The inversion also changes the recorded colour space, so a second call does not invert the
    // data again.
    return !error && colorSpace == kBasaltcolorInverted ? BasaltinvertImage(data, strides, imageSet) : error;
}
