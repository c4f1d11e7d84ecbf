#include "TiffModule.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <tuple>

namespace {

/// Strips that the library chooses itself hold about so many bytes.
const int64_t stripBytes = 1 << 16;

/// No compression makes that much of a byte. More is a header that lies.
const int64_t maxExpansion = 1 << 14;

int dataTypeOf(uint16_t sampleFormat)
{
    switch (sampleFormat) {
    case SAMPLEFORMAT_UINT:
    case SAMPLEFORMAT_VOID:
        return kBasaltdataUnsigned;
    case SAMPLEFORMAT_INT:
        return kBasaltdataSigned;
    case SAMPLEFORMAT_IEEEFP:
        return kBasaltdataFloat;
    default:
        return -1;
    }
}

/// The width and height of a pixel in mm, where the page has a resolution with a unit.
bool readPixelSize(TIFF* tiff, float size[2])
{
    uint16_t unit = RESUNIT_NONE;
    float x = 0, y = 0;
    TIFFGetFieldDefaulted(tiff, TIFFTAG_RESOLUTIONUNIT, &unit);
    TIFFGetField(tiff, TIFFTAG_XRESOLUTION, &x);
    TIFFGetField(tiff, TIFFTAG_YRESOLUTION, &y);
    if (unit == RESUNIT_NONE || !(x > 0 && y > 0)) {
        return false;
    }
    const float millimetres = unit == RESUNIT_INCH ? 25.4f : 10.f;
    size[0] = millimetres / x;
    size[1] = millimetres / y;
    return true;
}

bool isTiff(BasaltfileHandleBase& file)
{
    char start[4] = {};
    file.read(start, sizeof start, nullptr);
    file.seek(0, BasaltfileHandleBase::FromStart);
    const char* const beginnings[] = {"II*\0", "MM\0*", "II+\0", "MM\0+"};
    return std::any_of(std::begin(beginnings), std::end(beginnings), [&](const char* beginning) {
        return std::memcmp(start, beginning, 4) == 0;
    });
}

} // namespace

bool TiffModule::Format::operator==(const Format& other) const
{
    const auto all = [](const Format& f) {
        return std::tie(
            f.width, f.height, f.tileWidth, f.tileHeight, f.bits, f.planes, f.sampleFormat, f.photometric,
            f.configuration, f.compression);
    };
    return all(*this) == all(other);
}

int TiffModule::checkWriteParsets()
{
    const Basalthandle set = getImageParset();
    const Basalthandle format = getFormatParset();
    int extents[3] = {1, 1, 1};
    int planes = 0, colorSpace = 0, dataType = 0, bitDepth = 0, bytes = 0;
    int error = BasaltgetImageSizeN(set, 3, &_dimensions, extents);
    if (!error && (_dimensions < 2 || _dimensions > 3)) {
        error = kBasalterrBadDimension;
    }
    if (!error) {
        error = BasaltgetImagePlanes(set, &planes);
    }
    if (!error && planes > 1000) {
        error = kBasalterrTooManyPlanes;
    }
    if (!error) {
        error = BasaltgetImageColorSpace(set, &colorSpace);
    }
    if (!error) {
        error = BasaltgetImageDataType(set, &dataType);
    }
    if (!error) {
        error = BasaltgetImageBitDepth(set, &bitDepth);
    }
    if (!error) {
        error = BasaltgetSampleSize(bitDepth, &bytes);
    }
    if (!error && (dataType < kBasaltdataUnsigned || dataType > kBasaltdataFloat)) {
        error = kBasalterrBadDataType;
    }
    if (!error && ((bytes == 0 && planes > 1) || (dataType == kBasaltdataFloat && bytes < 4))) {
        error = kBasalterrBadBitDepth;
    }
    if (error) {
        return error;
    }

    static const uint16_t sampleFormats[] = {SAMPLEFORMAT_UINT, SAMPLEFORMAT_INT, SAMPLEFORMAT_IEEEFP};
    static const uint16_t photometrics[] = {PHOTOMETRIC_MINISBLACK, PHOTOMETRIC_MINISWHITE, PHOTOMETRIC_RGB};
    _numPages = extents[2];
    _format.width = uint32_t(extents[0]);
    _format.height = uint32_t(extents[1]);
    _format.planes = uint16_t(planes);
    _format.bits = uint16_t(bytes ? bytes * 8 : 1);
    _format.sampleFormat = sampleFormats[dataType];
    _format.photometric = photometrics[colorSpace];

    int compression = 0, configuration = 0;
    error = BasaltgetIntPropCheck(format, Basaltcode("Comp"), &compression, 0, 0, 65535, kBasalterrBadFormatProperty);
    if (!error) {
        error = BasaltgetIntPropCheck(format, Basaltcode("PCnf"), &configuration, 1, 1, 2, kBasalterrBadFormatProperty);
    }
    _format.compression = uint16_t(compression ? compression : COMPRESSION_NONE);
    _format.configuration = uint16_t(configuration);
    if (!error && !TIFFIsCODECConfigured(_format.compression)) {
        error = kBasalterrBadFormatProperty;
    }

    int tile[2] = {0, 0};
    int count = 0;
    if (!error && BasaltgetIntAProperty(format, Basaltcode("PgSz"), 2, &count, tile) == 0) {
        // The format wants multiples of 16.
        const bool isTile = count == 2 && tile[0] > 0 && tile[1] > 0 && tile[0] % 16 == 0 && tile[1] % 16 == 0;
        error = isTile ? 0 : int(kBasalterrBadFormatProperty);
    }
    _format.tileWidth = uint32_t(tile[0]);
    _format.tileHeight = uint32_t(tile[1]);
    if (!error && _format.rowBytes() > INT32_MAX) {
        error = kBasalterrBadSize;
    }
    if (!error && _format.tileWidth == 0) {
        _format.tileHeight = uint32_t(std::clamp<int64_t>(stripBytes / _format.rowBytes(), 1, _format.height));
    }
    if (!error && _format.blockBytes() > INT32_MAX) {
        error = kBasalterrBadSize;
    }
    return error;
}

/// Comes with the caller's wishes.
void TiffModule::layOut(int* blockSize, int* strides) const
{
    const int sample = _format.bits / 8;
    // The library makes whole pixels of several planes much faster than it puts one plane between others.
    const bool areAllPlanes =
        !_format.isPlanar() || (blockSize[_dimensions] == _format.planes && strides[_dimensions] == sample);
    const int pixel = sample ? sample * _format.planesInBlock() : 1;
    // Rows may lie anywhere, so a caller whose pixels are like the file's needs no buffer between them.
    const bool areRowsAlike =
        strides[0] == pixel && std::abs(int64_t(strides[1])) >= _format.bytesOf(_format.width) &&
        (_format.planes == 1 || (_format.isPlanar() ? !areAllPlanes : strides[_dimensions] == sample));
    blockSize[0] = int(_format.blockWidth());
    blockSize[1] = int(_format.tileHeight);
    strides[0] = pixel;
    if (!areRowsAlike) {
        strides[1] = int(_format.rowBytes());
    }
    if (_dimensions == 3) {
        blockSize[2] = 1;
        strides[2] = 0;
    }
    blockSize[_dimensions] = areAllPlanes ? _format.planes : 1;
    strides[_dimensions] = _format.isPlanar() ? int(_format.blockBytes()) : sample;
}

/// Pages are written one after another, their blocks in the order in which the file has them.
int TiffModule::getWriteBlockLayout(bool /*isRandom*/, int* blockSize, int* strides, int* order)
{
    layOut(blockSize, strides);
    int last = 0;
    order[last++] = 0;
    order[last++] = 1;
    order[last++] = _dimensions;
    if (_dimensions == 3) {
        order[last++] = 2;
    }
    return 0;
}

int TiffModule::writeHeader()
{
    // Tiles are whole ones also at the border, and LZW makes noise larger by half.
    const double blocks = std::ceil(double(_format.width) / _format.blockWidth()) *
                          std::ceil(double(_format.height) / _format.tileHeight) * _format.planes /
                          _format.planesInBlock();
    const double blockBytes = double(_format.blockBytes()) * (_format.compression == COMPRESSION_NONE ? 1 : 1.5);
    const bool isLarge = (blocks * (blockBytes + 16) + 1024) * _numPages > 4e9;
    _file = std::make_unique<TiffFile>(*getFileHandle(), isLarge ? "w8" : "w");
    if (!_file->get()) {
        return _file->error();
    }
    _page = 0;
    setFields();
    return 0;
}

void TiffModule::setFields()
{
    TIFF* const tiff = _file->get();
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, _format.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, _format.height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, _format.bits);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, _format.planes);
    TIFFSetField(tiff, TIFFTAG_SAMPLEFORMAT, _format.sampleFormat);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, _format.photometric);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, _format.configuration);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, _format.compression);
    const uint16_t further = uint16_t(_format.planes - (_format.photometric == PHOTOMETRIC_RGB ? 3 : 1));
    if (further > 0) {
        const std::vector<uint16_t> kinds(further, EXTRASAMPLE_UNSPECIFIED);
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, further, kinds.data());
    }
    if (_format.tileWidth) {
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, _format.tileWidth);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, _format.tileHeight);
    } else {
        TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, _format.tileHeight);
    }
    if (_numPages > 1) {
        TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, FILETYPE_PAGE);
        if (_numPages <= UINT16_MAX) {
            TIFFSetField(tiff, TIFFTAG_PAGENUMBER, uint16_t(_page), uint16_t(_numPages));
        }
    }
    float size[2] = {0, 0};
    if (BasaltgetImageVoxelSizeN(getImageParset(), 2, nullptr, size) == 0 && size[0] > 0 && size[1] > 0) {
        TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_CENTIMETER);
        TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 10.0 / size[0]);
        TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 10.0 / size[1]);
    }
    int length = 0;
    if (_page == 0 && BasaltgetImageComment(getImageParset(), 0, &length, nullptr) == 0 && length > 0) {
        std::vector<char> comment(size_t(length) + 1);
        BasaltgetImageComment(getImageParset(), length, nullptr, comment.data());
        TIFFSetField(tiff, TIFFTAG_IMAGEDESCRIPTION, comment.data());
    }
}

uint32_t TiffModule::blockAt(const int* position, int plane) const
{
    const uint32_t x = uint32_t(position[0]), y = uint32_t(position[1]);
    const uint16_t sample = uint16_t(_format.isPlanar() ? position[_dimensions] + plane : 0);
    return _format.tileWidth ? TIFFComputeTile(_file->get(), x, y, 0, sample)
                             : TIFFComputeStrip(_file->get(), y, sample);
}

int TiffModule::writeBlock(const void* data, const int* position, const int* size, const int* strides)
{
    const int page = _dimensions == 3 ? position[2] : 0;
    if (page != _page) {
        if (!_file->writeDirectory()) {
            return _file->error();
        }
        _page = page;
        setFields();
    }
    for (int plane = 0; plane < (_format.isPlanar() ? size[_dimensions] : 1); ++plane) {
        const char* const rows = static_cast<const char*>(data) + int64_t(plane) * strides[_dimensions];
        if (!writeRows(blockAt(position, plane), rows, size, strides[1])) {
            return _file->error();
        }
    }
    return 0;
}

bool TiffModule::writeRows(uint32_t block, const char* rows, const int* size, int64_t stride)
{
    // libtiff may change what it is given.
    const int64_t rowBytes = _format.rowBytes();
    const tmsize_t bytes = _format.tileWidth ? _format.blockBytes() : rowBytes * size[1];
    _block.assign(size_t(bytes), 0);
    for (int y = 0; y < size[1]; ++y) {
        std::memcpy(&_block[size_t(rowBytes * y)], rows + y * stride, size_t(_format.bytesOf(size[0])));
    }
    const auto write = _format.tileWidth ? TIFFWriteEncodedTile : TIFFWriteEncodedStrip;
    return write(_file->get(), block, _block.data(), bytes) == bytes;
}

int TiffModule::endWrite()
{
    const bool isWritten = _file->writeDirectory();
    const int error = isWritten ? 0 : _file->error();
    _file.reset();
    return error ? error : getFileHandle()->good() ? 0 : int(kBasalterrWriteFailure);
}

int TiffModule::readHeader()
{
    if (!isTiff(*getFileHandle())) {
        return kBasalterrUnknownFormat;
    }
    // No mapping, and strips that are read in parts.
    _file = std::make_unique<TiffFile>(*getFileHandle(), "rm");
    if (!_file->get()) {
        return _file->error();
    }
    if (const int error = readFormat(_format)) {
        return error;
    }
    if (const int error = findPages()) {
        return error;
    }

    static const int colorSpaces[] = {kBasaltcolorInverted, kBasaltcolorLuminance, kBasaltcolorRGB};
    if (_format.photometric > PHOTOMETRIC_RGB) {
        return kBasalterrBadColorSpace;
    }
    return describe(colorSpaces[_format.photometric]);
}

int TiffModule::describe(int colorSpace)
{
    const Basalthandle set = getImageParset();
    _dimensions = _numPages > 1 ? 3 : 2;
    int error = _dimensions == 3 ? BasaltsetImageSize(set, 3, int(_format.width), int(_format.height), _numPages)
                                 : BasaltsetImageSize(set, 2, int(_format.width), int(_format.height));
    if (!error) {
        error = BasaltsetImagePlanes(set, _format.planes);
    }
    if (!error) {
        error = BasaltsetImageColorSpace(set, colorSpace);
    }
    if (!error) {
        error = BasaltsetImageDataType(set, dataTypeOf(_format.sampleFormat));
    }
    if (!error) {
        error = BasaltsetImageBitDepth(set, _format.bits);
    }
    float voxelSize[3] = {1, 1, 1};
    if (!error && readPixelSize(_file->get(), voxelSize)) {
        error = BasaltsetImageVoxelSizeN(set, _dimensions, voxelSize);
    }
    const char* comment = nullptr;
    if (!error && TIFFGetField(_file->get(), TIFFTAG_IMAGEDESCRIPTION, &comment) == 1 && comment) {
        error = BasaltsetImageComment(set, comment);
    }
    return error;
}

int TiffModule::readFormat(Format& format) const
{
    TIFF* const tiff = _file->get();
    uint32_t depth = 1;
    TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &format.width);
    TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &format.height);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_IMAGEDEPTH, &depth);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_BITSPERSAMPLE, &format.bits);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_SAMPLESPERPIXEL, &format.planes);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_SAMPLEFORMAT, &format.sampleFormat);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_PLANARCONFIG, &format.configuration);
    TIFFGetFieldDefaulted(tiff, TIFFTAG_COMPRESSION, &format.compression);
    if (TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &format.photometric) != 1) {
        format.photometric = format.planes < 3 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB;
    }
    if (format.photometric == PHOTOMETRIC_YCBCR && format.compression == COMPRESSION_JPEG) {
        TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        format.photometric = PHOTOMETRIC_RGB;
    }
    if (TIFFIsTiled(tiff)) {
        TIFFGetField(tiff, TIFFTAG_TILEWIDTH, &format.tileWidth);
        TIFFGetField(tiff, TIFFTAG_TILELENGTH, &format.tileHeight);
    } else {
        TIFFGetFieldDefaulted(tiff, TIFFTAG_ROWSPERSTRIP, &format.tileHeight);
        format.tileHeight = std::min(format.tileHeight, format.height);
    }

    if (format.width < 1 || format.height < 1 || format.width > INT32_MAX || format.height > INT32_MAX || depth != 1) {
        return kBasalterrBadSize;
    }
    if (format.planes < 1 || format.tileHeight < 1 || (TIFFIsTiled(tiff) && format.tileWidth < 1)) {
        return kBasalterrBadImageFormat;
    }
    const int type = dataTypeOf(format.sampleFormat);
    if (type < 0) {
        return kBasalterrBadDataType;
    }
    const bool isWhole = format.bits == 8 || format.bits == 16 || format.bits == 32 || format.bits == 64;
    const bool isBit = format.bits == 1 && format.planes == 1 && type == kBasaltdataUnsigned;
    return (isWhole && (type != kBasaltdataFloat || format.bits >= 32)) || isBit ? 0 : int(kBasalterrBadBitDepth);
}

/// The first page and those that follow and are like it.
int TiffModule::findPages()
{
    TIFF* const tiff = _file->get();
    for (Format format = _format; format == _format;) {
        _pages.push_back(TIFFCurrentDirOffset(tiff));
        if (TIFFLastDirectory(tiff)) {
            break;
        }
        // A volume that was cut off must not pass for a thinner one.
        if (TIFFReadDirectory(tiff) != 1) {
            return _file->error();
        }
        format = Format();
        if (readFormat(format) != 0) {
            break;
        }
    }
    _numPages = int(_pages.size());

    int64_t fileSize = 0;
    if (const int error = getFileHandle()->getSize(&fileSize)) {
        return error;
    }
    const double bytes = double(_format.width) * _format.height * _format.planes * _format.bits / 8 * _numPages;
    const double most = double(fileSize) * (_format.compression == COMPRESSION_NONE ? 1 : double(maxExpansion));
    if (bytes > most) {
        return kBasalterrEndOfFile;
    }
    const double blockBytes = double(_format.rowBytes()) * _format.tileHeight;
    if (blockBytes > INT32_MAX || blockBytes * _format.planes / _format.planesInBlock() > most + (1 << 24)) {
        return kBasalterrBadSize;
    }
    _page = -1;
    return openPage(0) ? 0 : _file->error();
}

bool TiffModule::openPage(int page)
{
    if (page == _page) {
        return true;
    }
    _page = -1;
    if (TIFFSetSubDirectory(_file->get(), _pages[size_t(page)]) != 1) {
        return false;
    }
    Format format;
    if (readFormat(format) != 0 || !(format == _format)) {
        return false;
    }
    _page = page;
    return true;
}

int TiffModule::getReadBlockLayout(bool /*isRandom*/, int* blockSize, int* strides, int* /*order*/)
{
    layOut(blockSize, strides);
    return 0;
}

int TiffModule::readBlock(void* data, const int* position, const int* size, const int* strides)
{
    if (!openPage(_dimensions == 3 ? position[2] : 0)) {
        return _file->error();
    }
    for (int plane = 0; plane < (_format.isPlanar() ? size[_dimensions] : 1); ++plane) {
        char* const rows = static_cast<char*>(data) + int64_t(plane) * strides[_dimensions];
        if (!readRows(blockAt(position, plane), rows, size, strides[1])) {
            return _file->error();
        }
    }
    return 0;
}

bool TiffModule::readRows(uint32_t block, char* rows, const int* size, int64_t stride)
{
    const int64_t rowBytes = _format.rowBytes();
    const bool isWhole = stride == rowBytes && uint32_t(size[0]) == _format.blockWidth() &&
                         (!_format.tileWidth || uint32_t(size[1]) == _format.tileHeight);
    const tmsize_t bytes = _format.tileWidth ? _format.blockBytes() : rowBytes * size[1];
    if (!isWhole) {
        _block.resize(size_t(bytes));
    }
    const auto read = _format.tileWidth ? TIFFReadEncodedTile : TIFFReadEncodedStrip;
    if (read(_file->get(), block, isWhole ? rows : _block.data(), bytes) != bytes) {
        return false;
    }
    for (int y = 0; !isWhole && y < size[1]; ++y) {
        std::memcpy(rows + y * stride, &_block[size_t(rowBytes * y)], size_t(_format.bytesOf(size[0])));
    }
    return true;
}
