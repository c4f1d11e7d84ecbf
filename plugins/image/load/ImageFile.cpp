#include "ImageFile.h"

#include <algorithm>
#include <map>

namespace kx {

namespace {

/// Signed, unsigned and floating point samples of 1, 2, 4 and 8 bytes as the kernel's voxel types.
int voxelTypeOf(int dataType, int bytes)
{
    if (dataType == kBasaltdataFloat) {
        return bytes == 4 ? 6 : bytes == 8 ? 7 : -1;
    }
    const int isUnsigned = dataType == kBasaltdataUnsigned;
    return bytes <= 1 ? isUnsigned : bytes == 2 ? 2 + isUnsigned : bytes == 4 ? 4 + isUnsigned : -1;
}

void loadFormats()
{
    static const bool isDone = [] {
        Basaltinit(kBasaltverLibrary);
        BasaltloadModules(nullptr, nullptr);
        return true;
    }();
    (void)isDone;
}

} // namespace

std::string ImageFile::Error::reasonOf(int errorCode)
{
    static const std::map<int, const char*> reasons = {
        {kBasalterrFileNotFound, "there is no such file"},
        {kBasalterrAccessDenied, "no permission to read it"},
        {kBasalterrReadFailure, "the disk fails to deliver it"},
        {kBasalterrUnknownFormat, "not an image of a known format"},
        {kBasalterrEndOfFile, "cut off before its end"},
        {kBasalterrBadImageFormat, "damaged, or without an image"},
        {kBasalterrNotSupported, "compressed in a way that is not supported"},
        {kBasalterrBadColorSpace, "its kind of colours is not supported"},
        {kBasalterrBadBitDepth, "its number of bits for a pixel is not supported"},
        {kBasalterrBadDataType, "its type of pixels is not supported"},
    };
    if (const auto reason = reasons.find(errorCode); reason != reasons.end()) {
        return reason->second;
    }
    const char* const text = BasaltgetErrorString(errorCode);
    return text ? text : "error " + std::to_string(errorCode);
}

ImageFile::ImageFile(const std::string& name, Use use) : _name(name), _identity(name)
{
    loadFormats();
    try {
        open(use);
    } catch (...) {
        close();
        throw;
    }
}

ImageFile::~ImageFile()
{
    close();
}

void ImageFile::open(Use use)
{
    int error = BasaltnewImageParset(&_imageSet);
    if (!error) {
        error = BasaltnewFormatParset(&_formatSet);
    }
    if (!error) {
        error = BasaltsetFormatFlags(_formatSet, use == ForTags ? kBasaltfmtFlagHeaderOnly : 0);
    }
    if (!error) {
        error = BasaltnewFileByName(&_file, _name.c_str(), kBasaltaccessRead);
    }
    if (!error) {
        error = BasaltnewImageRead(&_image, _file, _imageSet, _formatSet);
        _isIncomplete = error == kBasalterrImageIncomplete;
    }
    if (!BasaltisFailure(error)) {
        error = describe(use);
        // Without rows it is a report or a directory, and nobody misses it.
        const int rowsTag = 0x00280010;
        if (error == kBasalterrPropertyNotFound && !numbers(rowsTag).empty()) {
            error = kBasalterrBadImageFormat;
        }
    }
    for (const int groups : {0x52009229, 0x52009230}) {
        _hasFunctionalGroups =
            _hasFunctionalGroups ||
            (isDicom() && !BasaltgetTagSize(_image, groups, nullptr, nullptr, nullptr, nullptr, nullptr));
    }
    if (!BasaltisFailure(error) && use != ForTags) {
        error = prepareReading();
    }
    if (BasaltisFailure(error)) {
        fail(error);
    }
}

void ImageFile::close()
{
    if (_image) {
        BasaltendImageRead(_image);
    }
    BasaltcloseDeleteFile(_file);
    BasaltdeleteFormatParset(_formatSet);
    BasaltdeleteImageParset(_imageSet);
    BasaltdeleteImageParset(_inverted);
}

void ImageFile::fail(int error) const
{
    throw Error(_name, error);
}

int ImageFile::describe(Use use)
{
    int dataType = 0, bytes = 0, colorSpace = 0;
    int error = BasaltgetImageSizeN(_imageSet, 3, &_dimensions, _extents);
    if (!error && _dimensions > 3) {
        error = kBasalterrBadDimension;
    }
    if (!error) {
        error = BasaltgetImagePlanes(_imageSet, &_planes);
    }
    if (!error) {
        error = BasaltgetImageDataType(_imageSet, &dataType);
    }
    if (!error) {
        error = BasaltgetImageBitDepth(_imageSet, &_bitDepth);
    }
    if (!error) {
        error = BasaltgetSampleSize(_bitDepth, &bytes);
    }
    if (!error) {
        error = BasaltgetImageColorSpace(_imageSet, &colorSpace);
    }
    if (error) {
        return error;
    }
    _voxelType = voxelTypeOf(dataType, bytes);
    if (_voxelType < 0) {
        return kBasalterrBadDataType;
    }
    // The stored values of DICOM images mean something, whichever of them is the brightest.
    if (colorSpace == kBasaltcolorInverted && dataType != kBasaltdataFloat && !isDicom() && use != ForStoredVoxels) {
        return BasaltmakeImageParset2D(
            &_inverted, width(), height(), kBasaltcolorInverted, dataType, std::max(_bitDepth, 2));
    }
    return 0;
}

int ImageFile::prepareReading()
{
    int bytes = 0;
    BasaltgetSampleSize(_bitDepth, &bytes);
    const int64_t row = bytes ? int64_t(bytes) * width() : (int64_t(width()) + 7) / 8;
    const int64_t plane = row * height();
    if (plane > INT32_MAX) {
        return kBasalterrBadSize;
    }
    int block[4] = {width(), height(), 1, 1};
    int strides[4] = {bytes ? bytes : 1, int(row), 0, 0};
    block[_dimensions] = _planes;
    strides[_dimensions] = int(plane);
    return BasaltsetBufferLayout(_image, 1, block, strides);
}

bool ImageFile::isDicom() const
{
    static const Basalthandle dicom = BasaltfindModuleByName("DICOM");
    return dicom && BasaltgetImageModule(_image) == dicom;
}

ImageFile::Axes ImageFile::axes() const
{
    int axes[3] = {frames(), 1, 1};
    BasaltgetIntAProperty(_imageSet, Basaltcode("Axes"), 3, nullptr, axes);
    return {axes[0], axes[1], axes[2]};
}

std::vector<float> ImageFile::voxelSize() const
{
    std::vector<float> size(3, 1);
    int count = 0;
    BasaltgetImageVoxelSizeN(_imageSet, 3, &count, size.data());
    size.resize(count == 3 ? 3 : 2);
    return size;
}

template <class Function> void ImageFile::withItem(const std::vector<int>& path, const Function& function) const
{
    if (!isDicom() || path.empty()) {
        return function(isDicom() && path.empty() ? _image : nullptr);
    }
    std::vector<Basalthandle> items{_image};
    int error = 0;
    for (size_t i = 0; i + 1 < path.size() && !error; i += 2) {
        Basalthandle item = nullptr;
        error = BasaltnewChildImageRead(&item, items.back(), path[i], path[i + 1]);
        if (item) {
            items.push_back(item);
        }
    }
    function(BasaltisFailure(error) ? nullptr : items.back());
    for (; items.size() > 1; items.pop_back()) {
        BasaltendImageRead(items.back());
    }
}

std::vector<float> ImageFile::numbers(int tag, const std::vector<int>& path) const
{
    std::vector<float> values(6);
    withItem(path, [&](Basalthandle item) {
        int count = 0, error = item ? 0 : kBasalterrPropertyNotFound;
        while (!BasaltisFailure(error)) {
            error = BasaltgetTagDataAsFloat(item, tag, int(values.size()), &count, values.data());
            if (count <= int(values.size())) {
                break;
            }
            values.resize(size_t(count));
        }
        values.resize(BasaltisFailure(error) ? 0 : size_t(std::max(count, 0)));
    });
    return values;
}

std::string ImageFile::text(int tag, const std::vector<int>& path) const
{
    std::string text;
    withItem(path, [&](Basalthandle item) {
        char buffer[256];
        int count = 0;
        if (item && !BasaltisFailure(BasaltgetTagDataAsString(item, tag, sizeof buffer, &count, buffer)) && count > 0) {
            text.assign(buffer, std::min(size_t(count) - 1, sizeof buffer - 1));
        }
    });
    return text;
}

void ImageFile::readFrame(int frame, void* voxels)
{
    int position[4] = {0, 0, 0, 0};
    int size[4] = {width(), height(), 1, 1};
    if (_dimensions == 3) {
        position[2] = frame;
    }
    size[_dimensions] = _planes;
    const int error = BasaltreadImageBlock(_image, voxels, position, size);
    if (BasaltisFailure(error)) {
        fail(error);
    }
    if (_bitDepth == 1) {
        return unpackBits(static_cast<unsigned char*>(voxels));
    }
    if (_inverted) {
        const int bytes = _voxelType < 2 ? 1 : _voxelType < 4 ? 2 : 4;
        const int strides[3] = {bytes, bytes * width(), 0};
        BasaltinvertImage(voxels, strides, _inverted);
        BasaltsetImageColorSpace(_inverted, kBasaltcolorInverted);
    }
}

/// From the end, since the bits lie in the front of the same memory.
void ImageFile::unpackBits(unsigned char* voxels) const
{
    const size_t rowBytes = (size_t(width()) + 7) / 8;
    for (size_t y = size_t(height()); y-- > 0;) {
        for (size_t x = size_t(width()); x-- > 0;) {
            voxels[y * size_t(width()) + x] = (voxels[y * rowBytes + x / 8] >> (7 - x % 8) & 1) ^ bool(_inverted);
        }
    }
}

} // namespace kx
