#include "BasaltchildImageIO.h"
#include "BasaltfileHandleBase.h"
#include "BasaltParsets.h"

#include <algorithm>

namespace {

template <class Work> int withImage(Basalthandle handle, const Work& work)
{
    if (const int error = BasaltbaseClass::check(handle, BasaltbaseClass::ImageIO)) {
        return error;
    }
    BasaltimageIO& image = *static_cast<BasaltimageIO*>(handle);
    return image.run([&] { return work(image); });
}

/// Stores a new image unless opening it fails.
template <class Open> int newImage(Basalthandle* handle, const Open& open)
{
    if (!handle) {
        return kBasalterrInvalidParameter;
    }
    return Basaltguard([&] {
        auto image = std::make_unique<BasaltimageIO>();
        const int result = image->run([&] { return open(*image); });
        if (!BasaltisFailure(result)) {
            *handle = image.release();
        }
        return result;
    });
}

int endImage(Basalthandle handle)
{
    const int result = withImage(handle, [](BasaltimageIO& image) { return image.end(); });
    if (BasaltbaseClass::check(handle, BasaltbaseClass::ImageIO) == 0) {
        delete handle;
    }
    return result;
}

/// Pixels one after another, each with its planes side by side.
struct DenseStrides
{
    int values[3];

    /// False when a row is too long.
    bool set(int width, int planes, int sampleSize)
    {
        const int64_t pixel = int64_t(sampleSize) * planes;
        const int64_t row = sampleSize ? pixel * width : (int64_t(width) + 7) / 8;
        if (pixel > INT32_MAX || row > INT32_MAX) {
            return false;
        }
        values[0] = sampleSize ? int(pixel) : 1;
        values[1] = int(row);
        values[2] = sampleSize;
        return true;
    }
};

int reportImage2D(Basalthandle set, int* width, int* height, int* planes, int* colorSpace, int* dataType, int* bitDepth)
{
    int dimensions = 0;
    int error = BasaltgetImageDim(set, &dimensions);
    if (!error && dimensions != 2) {
        error = kBasalterrBadDimension;
    }
    if (!error && width) {
        error = BasaltgetImageWidth(set, width);
    }
    if (!error && height) {
        error = BasaltgetImageHeight(set, height);
    }
    if (!error && planes) {
        error = BasaltgetImagePlanes(set, planes);
    }
    if (!error && colorSpace) {
        error = BasaltgetImageColorSpace(set, colorSpace);
    }
    if (!error && dataType) {
        error = BasaltgetImageDataType(set, dataType);
    }
    if (!error && bitDepth) {
        error = BasaltgetImageBitDepth(set, bitDepth);
    }
    return error;
}

} // namespace

int BasaltgetSampleSize(int bitDepth, int* bytes)
{
    if (!bytes) {
        return kBasalterrInvalidParameter;
    }
    if (bitDepth < 1 || bitDepth > 64) {
        return kBasalterrBadBitDepth;
    }
    *bytes = bitDepth == 1 ? 0 : bitDepth <= 8 ? 1 : bitDepth <= 16 ? 2 : bitDepth <= 32 ? 4 : 8;
    return 0;
}

int BasaltgetDataRange(int dataType, int bitDepth, int* minimum, int* maximum)
{
    if (bitDepth < 1 || bitDepth > 32 || (dataType == kBasaltdataSigned && bitDepth == 1)) {
        return kBasalterrBadBitDepth;
    }
    if (dataType != kBasaltdataUnsigned && dataType != kBasaltdataSigned) {
        return kBasalterrBadDataType;
    }
    const bool isSigned = dataType == kBasaltdataSigned;
    const int64_t count = int64_t(1) << bitDepth;
    if (minimum) {
        *minimum = int(isSigned ? -count / 2 : 0);
    }
    if (maximum) {
        *maximum = int(uint32_t(isSigned ? count / 2 - 1 : count - 1));
    }
    return 0;
}

int BasaltgetMinPlanes(int colorSpace, int* planes)
{
    if (!planes) {
        return kBasalterrInvalidParameter;
    }
    if (colorSpace < kBasaltcolorLuminance || colorSpace > kBasaltcolorRGB) {
        return kBasalterrBadColorSpace;
    }
    *planes = colorSpace == kBasaltcolorRGB ? 3 : 1;
    return 0;
}

int BasaltgetImageTotalMinMax(Basalthandle set, int* minimum, int* maximum)
{
    return withImageParset(set, [=](Basaltparset&) {
        int pairs = 0;
        if (const int error = BasaltgetImageMinMaxN(set, 0, &pairs, nullptr)) {
            return error;
        }
        if (pairs == 0) {
            return int(kBasalterrPropertyNotFound);
        }
        BasaltVector<int> values(size_t(pairs) * 2);
        if (const int error = BasaltgetImageMinMaxN(set, pairs, nullptr, values.data())) {
            return error;
        }
        int dataType = -1, bitDepth = 0;
        const bool isUnsigned = BasaltgetImageDataType(set, &dataType) == 0 && dataType == kBasaltdataUnsigned &&
                                BasaltgetImageBitDepth(set, &bitDepth) == 0 && bitDepth == 32;
        const auto isLess = [=](int a, int b) { return isUnsigned ? uint32_t(a) < uint32_t(b) : a < b; };
        int lowest = values[0], highest = values[1];
        for (size_t i = 2; i < values.size(); i += 2) {
            lowest = std::min(lowest, values[i], isLess);
            highest = std::max(highest, values[i + 1], isLess);
        }
        if (minimum) {
            *minimum = lowest;
        }
        if (maximum) {
            *maximum = highest;
        }
        return 0;
    });
}

int BasaltnewImageRead(Basalthandle* image, Basalthandle file, Basalthandle imageSet, Basalthandle formatSet)
{
    return newImage(image, [=](BasaltimageIO& one) { return one.openRead(file, imageSet, formatSet); });
}

int BasaltnewImageRead2D(
    Basalthandle* image, const char* fileName, int* width, int* height, int* planes, int* colorSpace, int* dataType,
    int* bitDepth)
{
    if (!image || !fileName || !*fileName) {
        return kBasalterrInvalidParameter;
    }
    Basalthandle imageSet = nullptr, formatSet = nullptr, file = nullptr, opened = nullptr;
    int error = BasaltnewImageParset(&imageSet);
    if (!error) {
        error = BasaltnewFormatParset(&formatSet);
    }
    if (!error) {
        error = BasaltnewFileByName(&file, fileName, kBasaltaccessRead);
    }
    const int condition = error ? error : BasaltnewImageRead(&opened, file, imageSet, formatSet);
    error = BasaltisFailure(condition) ? condition
                                       : reportImage2D(imageSet, width, height, planes, colorSpace, dataType, bitDepth);
    if (!error) {
        static_cast<BasaltimageIO*>(opened)->ownObjects();
        *image = opened;
        return condition;
    }
    if (opened) {
        BasaltendImageRead(opened);
    }
    BasaltdeleteImageParset(imageSet);
    BasaltdeleteFormatParset(formatSet);
    BasaltcloseDeleteFile(file);
    return error;
}

int BasaltendImageRead(Basalthandle image)
{
    if (BasaltbaseClass::check(image, BasaltbaseClass::ChildImageIO) != 0) {
        return endImage(image);
    }
    delete image;
    return 0;
}

int BasaltnewImageWrite(Basalthandle* image, Basalthandle file, Basalthandle imageSet, Basalthandle formatSet)
{
    return newImage(image, [=](BasaltimageIO& one) { return one.prepareWrite(file, imageSet, formatSet); });
}

int BasaltwriteImageHeader(Basalthandle image)
{
    return withImage(image, [](BasaltimageIO& one) { return one.writeHeader(); });
}

int BasaltendImageWrite(Basalthandle image)
{
    return endImage(image);
}

int BasaltsetBufferLayout(Basalthandle image, int randomAccess, const int* blockSize, const int* strides)
{
    return withImage(
        image, [=](BasaltimageIO& one) { return one.setBufferLayout(randomAccess != 0, blockSize, strides); });
}

int BasaltgetBufferLayout(Basalthandle image, int randomAccess, int* blockSize, int* strides, int* order)
{
    return withImage(
        image, [=](BasaltimageIO& one) { return one.getBufferLayout(randomAccess != 0, blockSize, strides, order); });
}

int BasaltreadImageBlock(Basalthandle image, void* data, const int* position, const int* size)
{
    return withImage(image, [=](BasaltimageIO& one) { return one.transferBlock(data, position, size); });
}

int BasaltwriteImageBlock(Basalthandle image, const void* data, const int* position, const int* size)
{
    return BasaltreadImageBlock(image, const_cast<void*>(data), position, size);
}

int BasaltgetNextBlockPos(Basalthandle image, int* position)
{
    const int error = BasaltbaseClass::check(image, BasaltbaseClass::ImageIO);
    return error ? error : static_cast<BasaltimageIO*>(image)->getNextBlockPos(position);
}

int BasaltreadImage(Basalthandle image, void* data, const int* size, const int* strides)
{
    if (!size) {
        return kBasalterrInvalidParameter;
    }
    return withImage(image, [=](BasaltimageIO& one) { return one.transferImage(data, size, strides); });
}

int BasaltreadImage2D(Basalthandle image, void* data, int width, int height, int planes, const int* strides)
{
    const int size[3] = {width, height, planes};
    return withImage(image, [&](BasaltimageIO& one) {
        if (!one.module()) {
            return int(kBasalterrNotInitialized);
        }
        const Basalthandle set = one.module()->getImageParset();
        int dimensions = 0, bitDepth = 0, sampleSize = 0;
        int error = BasaltgetImageDim(set, &dimensions);
        if (!error && dimensions != 2) {
            error = kBasalterrBadDimension;
        }
        if (strides || error) {
            return error ? error : one.transferImage(data, size, strides);
        }
        error = BasaltgetImageBitDepth(set, &bitDepth);
        if (!error) {
            error = BasaltgetSampleSize(bitDepth, &sampleSize);
        }
        DenseStrides dense;
        if (!error && !dense.set(width, planes, sampleSize)) {
            error = kBasalterrBadSize;
        }
        return error ? error : one.transferImage(data, size, dense.values);
    });
}

int BasaltwriteImage(
    Basalthandle file, const void* data, const int* strides, Basalthandle imageSet, Basalthandle formatSet)
{
    Basalthandle handle = nullptr;
    const int prepared = BasaltnewImageWrite(&handle, file, imageSet, formatSet);
    if (BasaltisFailure(prepared)) {
        return prepared;
    }
    const int error = withImage(handle, [=](BasaltimageIO& image) {
        const int failure = image.writeHeader();
        return failure ? failure : image.transferImage(const_cast<void*>(data), nullptr, strides);
    });
    if (!BasaltisFailure(error)) {
        return BasaltendImageWrite(handle);
    }
    static_cast<BasaltfileHandleBase*>(file)->fail();
    delete handle;
    return error;
}

int BasaltwriteImage2D(
    const char* fileName, const void* data, int width, int height, int colorSpace, int dataType, int bitDepth)
{
    if (!fileName || !data) {
        return kBasalterrInvalidParameter;
    }
    int sampleSize = 0;
    if (const int error = BasaltgetSampleSize(bitDepth, &sampleSize)) {
        return error;
    }
    if (bitDepth == 1 && colorSpace != kBasaltcolorLuminance && colorSpace != kBasaltcolorInverted) {
        return kBasalterrBadBitDepth;
    }
    Basalthandle imageSet = nullptr, formatSet = nullptr, file = nullptr;
    const char* format = nullptr;
    int planes = 0;
    DenseStrides strides;
    int error = BasaltmakeImageParset2D(&imageSet, width, height, colorSpace, dataType, bitDepth);
    if (!error) {
        error = BasaltgetImagePlanes(imageSet, &planes);
    }
    if (!error && !strides.set(width, planes, sampleSize)) {
        error = kBasalterrBadSize;
    }
    if (!error) {
        error = BasaltgetFilenameFormat(fileName, &format);
    }
    if (!error) {
        error = BasaltmakeFormatParset(&formatSet, format);
    }
    if (!error) {
        error = BasaltnewFileByName(&file, fileName, kBasaltaccessWrite);
    }
    if (!error) {
        error = BasaltwriteImage(file, data, strides.values, imageSet, formatSet);
    }
    BasaltcloseDeleteFile(file);
    BasaltdeleteFormatParset(formatSet);
    BasaltdeleteImageParset(imageSet);
    return error;
}
