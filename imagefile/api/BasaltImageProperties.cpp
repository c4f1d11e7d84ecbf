#include "BasaltParsets.h"

namespace {

const int sizeCode = Basaltcode("Size");
const int planesCode = Basaltcode("Plns");
const int colorCode = Basaltcode("Colr");
const int typeCode = Basaltcode("DTyp");
const int bitsCode = Basaltcode("Bits");
const int alternativeColorCode = Basaltcode("ACol");
const int commentCode = Basaltcode("Cmnt");
const int minMaxCode = Basaltcode("MnMx");
const int tagListCode = Basaltcode("IDir");
const int tagDirCode = Basaltcode("FDir");
const int baseImageCode = Basaltcode("IBas");
const int voxelSizeCode = Basaltcode("VxSz");
const int voxelUnitCode = Basaltcode("VSUn");

/// Sets `factor` values for each dimension or plane, from an array or from the arguments of a call.
int setImageValues(Basalthandle set, int code, int type, int count, int factor, const void* values, va_list* arguments)
{
    return withImageParset(set, [=](Basaltparset& parset) {
        if (count < 1 || count > INT32_MAX / factor) {
            return int(kBasalterrInvalidParameter);
        }
        return arguments ? parset.addPropertyArgs(code, count * factor, type, *arguments)
                         : parset.addProperty(code, count * factor, type, values);
    });
}

int getImageValues(
    Basalthandle set, int code, int type, int maxCount, int factor, int* count, void* values, va_list* arguments)
{
    return withImageParset(set, [=](Basaltparset& parset) {
        if (maxCount < 0 || maxCount > INT32_MAX / factor) {
            return int(kBasalterrInvalidParameter);
        }
        int stored = 0;
        const int error = arguments ? parset.getPropertyArgs(code, maxCount * factor, type, &stored, *arguments)
                                    : parset.getProperty(code, maxCount * factor, type, &stored, values);
        if (!error && count) {
            *count = stored / factor;
        }
        return error;
    });
}

int getExtent(Basalthandle set, int dimension, int* extent)
{
    int dimensions = 0;
    int extents[3] = {};
    if (const int error = BasaltgetImageSizeN(set, 3, &dimensions, extents)) {
        return error;
    }
    if (dimension >= dimensions) {
        return kBasalterrPropertyNotFound;
    }
    if (!extent) {
        return kBasalterrInvalidParameter;
    }
    *extent = extents[dimension];
    return 0;
}

} // namespace

int BasaltmakeImageParset2D(Basalthandle* set, int width, int height, int colorSpace, int dataType, int bitDepth)
{
    int error = BasaltnewImageParset(set);
    int planes = 0;
    if (!error) {
        error = BasaltgetMinPlanes(colorSpace, &planes);
    }
    if (!error) {
        error = BasaltsetImageSize(*set, 2, width, height);
    }
    if (!error) {
        error = BasaltsetImageColorSpace(*set, colorSpace);
    }
    if (!error) {
        error = BasaltsetImagePlanes(*set, planes);
    }
    if (!error) {
        error = BasaltsetImageDataType(*set, dataType);
    }
    return error ? error : BasaltsetImageBitDepth(*set, bitDepth);
}

int BasaltsetImageSize(Basalthandle set, int dimensions, ...)
{
    va_list arguments;
    va_start(arguments, dimensions);
    const int error = setImageValues(set, sizeCode, kBasaltpropInt, dimensions, 1, nullptr, &arguments);
    va_end(arguments);
    return error;
}

int BasaltsetImageSizeN(Basalthandle set, int dimensions, const int* extents)
{
    return setImageValues(set, sizeCode, kBasaltpropInt, dimensions, 1, extents, nullptr);
}

int BasaltgetImageSize(Basalthandle set, int maxDimensions, int* dimensions, ...)
{
    va_list arguments;
    va_start(arguments, dimensions);
    const int error = getImageValues(set, sizeCode, kBasaltpropInt, maxDimensions, 1, dimensions, nullptr, &arguments);
    va_end(arguments);
    return error;
}

int BasaltgetImageSizeN(Basalthandle set, int maxDimensions, int* dimensions, int* extents)
{
    return getImageValues(set, sizeCode, kBasaltpropInt, maxDimensions, 1, dimensions, extents, nullptr);
}

int BasaltgetImageDim(Basalthandle set, int* dimensions)
{
    return BasaltgetImageSizeN(set, 0, dimensions, nullptr);
}

int BasaltgetImageWidth(Basalthandle set, int* width)
{
    return getExtent(set, 0, width);
}

int BasaltgetImageHeight(Basalthandle set, int* height)
{
    return getExtent(set, 1, height);
}

int BasaltgetImageDepth(Basalthandle set, int* depth)
{
    return getExtent(set, 2, depth);
}

int BasaltsetImagePlanes(Basalthandle set, int planes)
{
    return BasaltsetIntProperty(set, planesCode, planes);
}

int BasaltgetImagePlanes(Basalthandle set, int* planes)
{
    return BasaltgetIntProperty(set, planesCode, planes);
}

int BasaltsetImageColorSpace(Basalthandle set, int colorSpace)
{
    return BasaltsetIntProperty(set, colorCode, colorSpace);
}

int BasaltgetImageColorSpace(Basalthandle set, int* colorSpace)
{
    return BasaltgetIntProperty(set, colorCode, colorSpace);
}

int BasaltsetImageDataType(Basalthandle set, int dataType)
{
    return BasaltsetIntProperty(set, typeCode, dataType);
}

int BasaltgetImageDataType(Basalthandle set, int* dataType)
{
    return BasaltgetIntProperty(set, typeCode, dataType);
}

int BasaltsetImageBitDepth(Basalthandle set, int bitDepth)
{
    return BasaltsetIntProperty(set, bitsCode, bitDepth);
}

int BasaltgetImageBitDepth(Basalthandle set, int* bitDepth)
{
    return BasaltgetIntProperty(set, bitsCode, bitDepth);
}

int BasaltsetImageAltColor(Basalthandle set, int colorSpace)
{
    return BasaltsetIntProperty(set, alternativeColorCode, colorSpace);
}

int BasaltgetImageAltColor(Basalthandle set, int* colorSpace)
{
    return BasaltgetIntProperty(set, alternativeColorCode, colorSpace);
}

int BasaltsetImageVoxelSizeUnit(Basalthandle set, int unit)
{
    return BasaltsetIntProperty(set, voxelUnitCode, unit);
}

int BasaltgetImageVoxelSizeUnit(Basalthandle set, int* unit)
{
    return BasaltgetIntProperty(set, voxelUnitCode, unit);
}

int BasaltsetImageComment(Basalthandle set, const char* text)
{
    return BasaltsetCharProperty(set, commentCode, text);
}

int BasaltgetImageComment(Basalthandle set, int maxLength, int* length, char* text)
{
    return BasaltgetCharProperty(set, commentCode, maxLength, length, text);
}

int BasaltsetImageMinMax(Basalthandle set, int planes, ...)
{
    va_list arguments;
    va_start(arguments, planes);
    const int error = setImageValues(set, minMaxCode, kBasaltpropInt, planes, 2, nullptr, &arguments);
    va_end(arguments);
    return error;
}

int BasaltsetImageMinMaxN(Basalthandle set, int planes, const int* values)
{
    return setImageValues(set, minMaxCode, kBasaltpropInt, planes, 2, values, nullptr);
}

int BasaltgetImageMinMax(Basalthandle set, int planes, int* count, ...)
{
    va_list arguments;
    va_start(arguments, count);
    const int error = getImageValues(set, minMaxCode, kBasaltpropInt, planes, 2, count, nullptr, &arguments);
    va_end(arguments);
    return error;
}

int BasaltgetImageMinMaxN(Basalthandle set, int planes, int* count, int* values)
{
    return getImageValues(set, minMaxCode, kBasaltpropInt, planes, 2, count, values, nullptr);
}

int BasaltsetImageVoxelSize(Basalthandle set, int dimensions, ...)
{
    va_list arguments;
    va_start(arguments, dimensions);
    const int error = setImageValues(set, voxelSizeCode, kBasaltpropFloat, dimensions, 1, nullptr, &arguments);
    va_end(arguments);
    return error;
}

int BasaltsetImageVoxelSizeN(Basalthandle set, int dimensions, const float* sizes)
{
    return setImageValues(set, voxelSizeCode, kBasaltpropFloat, dimensions, 1, sizes, nullptr);
}

int BasaltgetImageVoxelSize(Basalthandle set, int maxDimensions, int* count, ...)
{
    va_list arguments;
    va_start(arguments, count);
    const int error =
        getImageValues(set, voxelSizeCode, kBasaltpropFloat, maxDimensions, 1, count, nullptr, &arguments);
    va_end(arguments);
    return error;
}

int BasaltgetImageVoxelSizeN(Basalthandle set, int maxDimensions, int* count, float* sizes)
{
    return getImageValues(set, voxelSizeCode, kBasaltpropFloat, maxDimensions, 1, count, sizes, nullptr);
}

int BasaltsetImageTagList(Basalthandle set, int count, const int* tags)
{
    return BasaltsetIntAProperty(set, tagListCode, count, tags);
}

int BasaltgetImageTagList(Basalthandle set, int maxCount, int* count, int* tags)
{
    return BasaltgetIntAProperty(set, tagListCode, maxCount, count, tags);
}

int BasaltsetImageTagDir(Basalthandle set, int count, const BasalttagDirEntry* entries)
{
    if (count > int(INT32_MAX / sizeof(BasalttagDirEntry))) {
        return kBasalterrInvalidParameter;
    }
    return BasaltsetByteAProperty(
        set, tagDirCode, count * int(sizeof(BasalttagDirEntry)), reinterpret_cast<const unsigned char*>(entries));
}

int BasaltgetImageTagDir(Basalthandle set, int maxCount, int* count, BasalttagDirEntry* entries)
{
    const int entrySize = int(sizeof(BasalttagDirEntry));
    int bytes = 0;
    int error =
        maxCount < 0 ? int(kBasalterrInvalidParameter) : BasaltgetByteAProperty(set, tagDirCode, 0, &bytes, nullptr);
    if (error) {
        return error;
    }
    if (bytes % entrySize != 0) {
        return kBasalterrDataTypeMismatch;
    }
    const int stored = bytes / entrySize;
    if (entries && maxCount > 0) {
        const int size = (maxCount < stored ? maxCount : stored) * entrySize;
        error = BasaltgetByteAProperty(set, tagDirCode, size, nullptr, reinterpret_cast<unsigned char*>(entries));
    }
    if (!error && count) {
        *count = stored;
    }
    return error;
}

// The property holds the image's serial number: the image may be gone before the set is used.

int BasaltsetBaseImage(Basalthandle set, Basalthandle image)
{
    if (const int error = BasaltbaseClass::check(image, BasaltbaseClass::ImageIO)) {
        return error;
    }
    const uint64_t serial = BasaltbaseClass::serialOf(image);
    return BasaltsetByteAProperty(
        set, baseImageCode, int(sizeof serial), reinterpret_cast<const unsigned char*>(&serial));
}

int BasaltgetBaseImage(Basalthandle set, Basalthandle* image)
{
    if (!image) {
        return kBasalterrInvalidParameter;
    }
    uint64_t serial = 0;
    const int error = BasaltgetByteAProperty(
        set, baseImageCode, int(sizeof serial), nullptr, reinterpret_cast<unsigned char*>(&serial));
    if (error) {
        return error;
    }
    *image = BasaltbaseClass::find(serial);
    return *image ? 0 : int(kBasalterrInvalidHandle);
}
