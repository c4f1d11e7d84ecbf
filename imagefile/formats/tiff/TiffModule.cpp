/*
 * Reads and writes images as TIFF through libtiff, with pages as the third dimension. For writing,
 * checkWriteParsets fills _format, writeHeader opens the file, writeBlock starts a new directory
 * when the page changes, and endWrite closes the last one. For reading, readHeader lists the
 * directories, picks the kind of page to deliver and checks its claimed size against the file;
 * readBlock then opens the page it needs and decodes. _format is what the caller sees, _pages
 * keeps how each page is stored, and _page is the directory that is open. layOut serves both
 * directions and needs a complete _format.
 */
#include "TiffModule.h"

#include "TiffDescription.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <string>
#include <tuple>

namespace {

/// Strips that the library chooses itself hold about so many bytes.
const int64_t stripBytes = 1 << 16;

/// No compression makes that much of a byte. More is a header that lies.
const int64_t maxExpansion = 1 << 14;

// Untyped samples count as unsigned. The -1 for all else, such as complex numbers, becomes
// kBasalterrBadDataType in readFormat.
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

std::string descriptionOf(TIFF* tiff)
{
    // The text belongs to libtiff and lasts no longer than the open directory, so a copy is
    // returned. A missing tag gives an empty string.
    const char* text = nullptr;
    return TIFFGetField(tiff, TIFFTAG_IMAGEDESCRIPTION, &text) == 1 && text ? text : "";
}

/// The edges of a voxel in mm. Returns how many of them are stated: all, those of a pixel, or none, which are 1 then.
int readVoxelSize(TIFF* tiff, const TiffDescription& description, float size[3])
{
    uint16_t resolutionUnit = RESUNIT_NONE;
    float resolution[2] = {};
    TIFFGetFieldDefaulted(tiff, TIFFTAG_RESOLUTIONUNIT, &resolutionUnit);
    TIFFGetField(tiff, TIFFTAG_XRESOLUTION, &resolution[0]);
    TIFFGetField(tiff, TIFFTAG_YRESOLUTION, &resolution[1]);
    // That of the page may be a mere default of the library that wrote it.
    const double unit = description.unit("unit", 0);
    // A unit in the description outranks that of the page. Without either, pageUnit is 0 and the
    // resolution tags are ignored, as they then give a ratio but no length. With inches, 254
    // pixels per unit make 25.4 / 254 = 0.1 mm.
    const double pageUnit = unit > 0 || resolutionUnit == RESUNIT_NONE ? unit
                            : resolutionUnit == RESUNIT_INCH           ? 25.4
                                                                       : 10;
    const bool hasResolution = pageUnit > 0 && resolution[0] > 0 && resolution[1] > 0;
    // Who states a unit leaves out a spacing of 1.
    const double stated = std::abs(description.number("spacing"));
    const double spacing = unit > 0 ? unit * (stated > 0 ? stated : 1) : stated;
    const char* const names[] = {"PhysicalSizeX", "PhysicalSizeY", "PhysicalSizeZ"};
    for (int i = 0; i < 3; ++i) {
        // An edge stated by name wins over the resolution tags and the spacing. Failing that, x
        // and y fall back to 1, but z to the spacing, which is 0 if nothing states it.
        const double own = description.number(names[i]) * description.unit(names[i] + std::string("Unit"), 1e-3);
        size[i] = float(own > 0 ? own : i == 2 ? spacing : hasResolution ? pageUnit / double(resolution[i]) : 1);
    }
    // Only z can be 0 here, so a positive one means that all three are known. A pixel of exactly 1
    // by 1 without a depth counts as not stated, which leaves the same size.
    return size[2] > 0 ? 3 : size[0] != 1 || size[1] != 1 ? 2 : 0;
}

bool canConvert(TIFF* tiff)
{
    char reason[1024];
    TIFFRGBAImage image;
    // The first call looks at the tags, while the second sets up the conversion and may still
    // refuse. Trying both is the way to learn whether convertPage can succeed. What Begin has
    // allocated must be released by End.
    const bool canBegin = TIFFRGBAImageOK(tiff, reason) && TIFFRGBAImageBegin(&image, tiff, 1, reason);
    if (canBegin) {
        TIFFRGBAImageEnd(&image);
    }
    return canBegin;
}

bool isTiff(BasaltfileHandleBase& file)
{
    // A file shorter than four bytes leaves zeros here, which match none of the beginnings. The
    // position goes back to the start because libtiff is to read the same header again.
    char start[4] = {};
    file.read(start, sizeof start, nullptr);
    file.seek(0, BasaltfileHandleBase::FromStart);
    // Little and big endian, each as classic TIFF (42, the asterisk) and as BigTIFF (43, the
    // plus). They contain zero bytes, so they are compared with memcmp and not as strings.
    const char* const beginnings[] = {"II*\0", "MM\0*", "II+\0", "MM\0+"};
    return std::any_of(std::begin(beginnings), std::end(beginnings), [&](const char* beginning) {
        return std::memcmp(start, beginning, 4) == 0;
    });
}

} // namespace

// Width and height are compared as stored, so a turned page is like other turned ones only.
// Compression, blocks, planar layout and the other orientations may differ; choosePages deals with
// those through _isMixed.
bool TiffModule::Format::isLike(const Format& other) const
{
    const auto kind = [](const Format& f) {
        return std::make_tuple(f.width, f.height, f.isTurned(), f.bits, f.planes, f.sampleFormat, f.photometric);
    };
    return kind(*this) == kind(other);
}

// Compares isPlanar() and not the tag itself, since the tag has no effect on pages of a single
// plane.
bool TiffModule::Format::hasBlocksOf(const Format& other) const
{
    return tileWidth == other.tileWidth && tileHeight == other.tileHeight && isPlanar() == other.isPlanar();
}

int TiffModule::checkWriteParsets()
{
    const Basalthandle set = getImageParset();
    const Basalthandle format = getFormatParset();
    // An extent that is not filled in stays 1, so a flat image ends up with one page.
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
    // The data type is the index into sampleFormats below, so it has to be in range before that
    // table is used.
    if (!error && (dataType < kBasaltdataUnsigned || dataType > kBasaltdataFloat)) {
        error = kBasalterrBadDataType;
    }
    // A sample size of 0 bytes stands for single bits. These are written with one plane only, and
    // floats need at least 4 bytes.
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
    // The width of a sample comes from its size in memory and not from the stated bit depth:
    // samples that take 2 bytes are written with 16 bits.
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
    // The tile size is optional. Without the property both numbers stay 0, which means strips; a
    // property that is there but doesn't fit is an error rather than a silent change to strips.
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
        // For strips, tileHeight holds the rows per strip. An RGB image of 8 bits and 1000 pixels
        // width has rows of 3000 bytes, so 65536 / 3000 gives 21 rows. A row longer than
        // stripBytes gives 0, which the clamp raises to 1.
        _format.tileHeight = uint32_t(std::clamp<int64_t>(stripBytes / _format.rowBytes(), 1, _format.height));
    }
    // Strides and block sizes are passed as int, so a whole block has to stay within that range.
    // Rows are checked before, as the strip height is derived from them.
    if (!error && _format.blockBytes() > INT32_MAX) {
        error = kBasalterrBadSize;
    }
    return error;
}

/// Comes with the caller's wishes.
void TiffModule::layOut(int* blockSize, int* strides) const
{
    // Both arrays hold the caller's wishes on entry and the answer on return, so whatever depends
    // on the wishes is worked out before the first element is overwritten. For single bits, sample
    // is 0.
    const int sample = _format.bits / 8;
    // The library makes whole pixels of several planes much faster than it puts one plane between others.
    const bool areAllPlanes =
        !_format.isPlanar() || (blockSize[_dimensions] == _format.planes && strides[_dimensions] == sample);
    // The step from one pixel to the next in x: for 3 planes of 16 bits it is 6 bytes when they
    // are interleaved and 2 when they are planar. Bits have no step in bytes and get 1.
    const int pixel = sample ? sample * _format.planesInBlock() : 1;
    // Rows may lie anywhere, so a caller whose pixels are like the file's needs no buffer between them.
    const bool areRowsAlike =
        strides[0] == pixel && std::abs(int64_t(strides[1])) >= _format.bytesOf(_format.width) &&
        (_format.planes == 1 || (_format.isPlanar() ? !areAllPlanes : strides[_dimensions] == sample));
    blockSize[0] = int(_format.blockWidth());
    blockSize[1] = int(_format.tileHeight);
    strides[0] = pixel;
    if (!areRowsAlike) {
        // Otherwise the rows are packed as in the file. If the caller's rows are alike, strides[1]
        // keeps its value, and writeRows and readRows must honour any stride, also a negative one.
        strides[1] = int(_format.rowBytes());
    }
    if (_dimensions == 3) {
        // A block lies within one page, so there is no step between pages.
        blockSize[2] = 1;
        strides[2] = 0;
    }
    blockSize[_dimensions] = areAllPlanes ? _format.planes : 1;
    // Planes of a planar file follow each other as complete blocks, and writeBlock and readBlock
    // step from one to the next by this stride. Interleaved ones are a sample apart.
    strides[_dimensions] = _format.isPlanar() ? int(_format.blockBytes()) : sample;
}

/// Pages are written one after another, their blocks in the order in which the file has them.
int TiffModule::getWriteBlockLayout(bool /*isRandom*/, int* blockSize, int* strides, int* order)
{
    layOut(blockSize, strides);
    int last = 0;
    // In three dimensions this gives 0, 1, 3, 2, so all planes of a page come before the next
    // page. writeBlock relies on that: it finishes a directory as soon as the page number changes
    // and doesn't go back to it.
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
    // Offsets in classic TIFF have 32 bits and end at about 4.29e9, so BigTIFF is chosen from an
    // estimate of 4e9 on. A page of 1024 x 1024 pixels of 16 bits has 32 strips of 65536 bytes and
    // counts as 2098688 bytes: 1900 such pages stay classic, 2000 become large. The choice has to
    // be made here, as the file can't change its kind later.
    const bool isLarge = (blocks * (blockBytes + 16) + 1024) * _numPages > 4e9;
    _file = std::make_unique<TiffFile>(*getFileHandle(), isLarge ? "w8" : "w");
    if (!_file->get()) {
        return _file->error();
    }
    // The first directory is now open for writing and needs its tags before any block.
    _page = 0;
    setFields();
    return 0;
}

// Tags belong to one directory and are gone once it is written. So this runs again for each page,
// before its first block.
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
    // Samples beyond the colours must be declared: RGB with 4 planes has 1 further sample, grey
    // with 4 planes has 3. The number of samples per pixel has to be set before, as libtiff checks
    // against it.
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
        // The tag holds two numbers of 16 bits. With more pages than 65535 it is left out, and the
        // order of the directories alone tells the pages.
        if (_numPages <= UINT16_MAX) {
            TIFFSetField(tiff, TIFFTAG_PAGENUMBER, uint16_t(_page), uint16_t(_numPages));
        }
    }
    float size[2] = {0, 0};
    // From mm per pixel to pixels per cm: 0.05 mm gives 10 / 0.05 = 200. Both edges must be
    // positive, or the division has no meaning and the tags are left out.
    if (BasaltgetImageVoxelSizeN(getImageParset(), 2, nullptr, size) == 0 && size[0] > 0 && size[1] > 0) {
        TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_CENTIMETER);
        TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 10.0 / size[0]);
        TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 10.0 / size[1]);
    }
    int length = 0;
    // The comment is written to the first page only, where readHeader looks for it. The first call
    // asks for the length, the second for the text; the extra byte is zero and ends the string.
    if (_page == 0 && BasaltgetImageComment(getImageParset(), 0, &length, nullptr) == 0 && length > 0) {
        std::vector<char> comment(size_t(length) + 1);
        BasaltgetImageComment(getImageParset(), length, nullptr, comment.data());
        TIFFSetField(tiff, TIFFTAG_IMAGEDESCRIPTION, comment.data());
    }
}

uint32_t TiffModule::blockAt(const int* position, int plane) const
{
    const uint32_t x = uint32_t(position[0]), y = uint32_t(position[1]);
    // Planar files number all blocks of one plane before those of the next. With 10 strips per
    // plane and 21 rows per strip, row 63 of plane 2 is in strip 2 * 10 + 3 = 23. Interleaved
    // files have one block for all planes, hence 0.
    const uint16_t sample = uint16_t(_format.isPlanar() ? position[_dimensions] + plane : 0);
    return _format.tileWidth ? TIFFComputeTile(_file->get(), x, y, 0, sample)
                             : TIFFComputeStrip(_file->get(), y, sample);
}

int TiffModule::writeBlock(const void* data, const int* position, const int* size, const int* strides)
{
    const int page = _dimensions == 3 ? position[2] : 0;
    // Another page number means that the current page is complete. Its directory must be written
    // before the tags of the next one are set.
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
    // A tile is written whole, also where it reaches beyond the image, while the last strip is cut
    // to the rows it has. Clearing the buffer first makes the padding zero instead of leftovers of
    // the previous block: at an image width of 100 and tiles of 64, the second tile has 36 pixels
    // of data and 28 of zeros.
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
    // writeBlock closes a page when the next one begins, so the last is still open here. The error
    // is fetched before reset() destroys the file object, and the handle is asked after it, so
    // that failures while closing count too.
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
    // Must be known before listPages, because readFormat decides by it whether a palette is
    // applied or ignored.
    _isMeasured = TiffDescription(descriptionOf(_file->get())).number("images") > 1;
    std::vector<Page> pages;
    if (const int error = listPages(pages)) {
        return error;
    }
    choosePages(std::move(pages));
    // An unreadable page matters only if it was chosen. One of another kind, or a dropped reduced
    // copy, doesn't stop the file from being read.
    for (const Page& page : _pages) {
        if (page.error) {
            return page.error;
        }
    }
    int64_t fileSize = 0;
    if (const int error = getFileHandle()->getSize(&fileSize)) {
        return error;
    }
    if (const int error = checkSizes(fileSize)) {
        return error;
    }
    // listPages has left the last directory open. findStack and describe read tags of the first
    // one, so it has to be opened before them.
    if (!openPage(0)) {
        return _file->error();
    }
    findStack(fileSize);

    // Indexed by the photometric tag: 0 is white for the least value, 1 black, 2 RGB. Higher
    // values are those that could not be converted, and they are refused before the lookup.
    static const int colorSpaces[] = {kBasaltcolorInverted, kBasaltcolorLuminance, kBasaltcolorRGB};
    if (_format.photometric > PHOTOMETRIC_RGB) {
        return kBasalterrBadColorSpace;
    }
    return describe(colorSpaces[_format.photometric]);
}

int TiffModule::describe(int colorSpace)
{
    const Basalthandle set = getImageParset();
    // By now findStack may have raised _numPages above the number of directories.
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
    const std::string comment = descriptionOf(_file->get());
    const TiffDescription description(comment);
    float voxelSize[3];
    const int numStated = readVoxelSize(_file->get(), description, voxelSize);
    // The tags describe the stored rows and columns. choosePages has already exchanged width and
    // height of such pages, so the edges of the voxel must follow.
    if (_format.isTurned()) {
        std::swap(voxelSize[0], voxelSize[1]);
    }
    if (!error && numStated > 0) {
        // A slice distance that is stated for a single page is left out.
        error = BasaltsetImageVoxelSizeN(set, std::min(numStated, _dimensions), voxelSize);
    }
    TiffDescription::Stack stack = description.stack(_numPages, _format.planes);
    if (!error && !stack.pages.empty()) {
        // The three counts go into the property only along with an order of pages. Counts without
        // one mean that the pages at hand don't match the description, which gives the warning.
        error = BasaltsetIntVProperty(set, Basaltcode("Axes"), 3, stack.slices, stack.times, stack.channels);
    } else if (stack.slices > 1 || stack.times > 1 || stack.channels > 1) {
        setCondition(ImageIncomplete);
    }
    _order = std::move(stack.pages);
    if (!error && !comment.empty()) {
        error = BasaltsetImageComment(set, comment.c_str());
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
    TIFFGetFieldDefaulted(tiff, TIFFTAG_ORIENTATION, &format.orientation);
    // Values outside 1 to 8 would confuse isTurned(), startsBelow() and startsRight(), which work
    // on the number and its bits.
    if (format.orientation < ORIENTATION_TOPLEFT || format.orientation > ORIENTATION_LEFTBOT) {
        format.orientation = ORIENTATION_TOPLEFT;
    }
    if (TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &format.photometric) != 1) {
        format.photometric = format.planes < 3 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB;
    }
    // Calling the indices grey values keeps the test below from sending this page through the
    // conversion to colours.
    if (_isMeasured && format.photometric == PHOTOMETRIC_PALETTE && format.bits == 8) {
        format.photometric = PHOTOMETRIC_MINISBLACK;
    }
    if (format.photometric == PHOTOMETRIC_YCBCR && format.compression == COMPRESSION_JPEG) {
        // Makes the library decode straight to RGB. The setting is needed for each directory that
        // is opened, which is one reason why openPage calls readFormat again.
        TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        format.photometric = PHOTOMETRIC_RGB;
    }
    if (TIFFIsTiled(tiff)) {
        TIFFGetField(tiff, TIFFTAG_TILEWIDTH, &format.tileWidth);
        TIFFGetField(tiff, TIFFTAG_TILELENGTH, &format.tileHeight);
    } else {
        TIFFGetFieldDefaulted(tiff, TIFFTAG_ROWSPERSTRIP, &format.tileHeight);
        // Without the tag, libtiff reports the largest 32-bit number, meaning one strip for the
        // whole page. Limiting it to the height keeps the block size real.
        format.tileHeight = std::min(format.tileHeight, format.height);
    }

    if (format.width < 1 || format.height < 1 || format.width > INT32_MAX || format.height > INT32_MAX || depth != 1) {
        return kBasalterrBadSize;
    }
    if (format.planes < 1 || format.tileHeight < 1 || (TIFFIsTiled(tiff) && format.tileWidth < 1)) {
        return kBasalterrBadImageFormat;
    }
    if (!TIFFIsCODECConfigured(format.compression)) {
        return kBasalterrNotSupported;
    }
    // Taken before the photometric value is replaced below. White and black for the least value
    // are the two kinds of grey; all above them give three planes.
    const bool hasColors = format.photometric > PHOTOMETRIC_MINISBLACK;
    // Grey of 2 or 4 bits is converted as well, since the test at the end accepts no such depth.
    // From here on the format describes the converted page: a single strip of 8-bit samples.
    // Compression stays as stored, because checkSizes judges by it.
    if ((format.photometric > PHOTOMETRIC_RGB || format.bits == 2 || format.bits == 4) && canConvert(tiff)) {
        format.isConverted = true;
        format.tileWidth = 0;
        format.tileHeight = format.height;
        format.bits = 8;
        format.planes = hasColors ? 3 : 1;
        format.sampleFormat = SAMPLEFORMAT_UINT;
        format.photometric = hasColors ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISBLACK;
        format.configuration = PLANARCONFIG_CONTIG;
    }
    const int type = dataTypeOf(format.sampleFormat);
    if (type < 0) {
        return kBasalterrBadDataType;
    }
    const bool isWhole = format.bits == 8 || format.bits == 16 || format.bits == 32 || format.bits == 64;
    const bool isBit = format.bits == 1 && format.planes == 1 && type == kBasaltdataUnsigned;
    // Floats begin at 32 bits, and single bits are accepted only as one unsigned plane.
    return (isWhole && (type != kBasaltdataFloat || format.bits >= 32)) || isBit ? 0 : int(kBasalterrBadBitDepth);
}

int TiffModule::listPages(std::vector<Page>& pages)
{
    TIFF* const tiff = _file->get();
    for (;;) {
        Page& page = pages.emplace_back();
        page.directory = TIFFCurrentDirOffset(tiff);
        // An error is kept with the page and doesn't end the listing, since the page may not be
        // wanted at all. The offset of the directory lets openPage return to it directly.
        page.error = readFormat(page.format);
        uint32_t type = 0;
        TIFFGetField(tiff, TIFFTAG_SUBFILETYPE, &type);
        page.isSlice = !(type & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK));
        if (TIFFLastDirectory(tiff)) {
            return 0;
        }
        // A volume that was cut off must not pass for a thinner one.
        if (TIFFReadDirectory(tiff) != 1) {
            return _file->error();
        }
    }
}

void TiffModule::choosePages(std::vector<Page> pages)
{
    const auto isNoSlice = [](const Page& page) { return !page.isSlice; };
    // If every page is marked as a copy or mask, they are all kept, so that there is something to
    // read.
    if (!std::all_of(pages.begin(), pages.end(), isNoSlice)) {
        pages.erase(std::remove_if(pages.begin(), pages.end(), isNoSlice), pages.end());
    }
    std::vector<std::pair<Format, double>> kinds; // with their pixels
    for (const Page& page : pages) {
        auto kind =
            std::find_if(kinds.begin(), kinds.end(), [&](const auto& one) { return one.first.isLike(page.format); });
        if (kind == kinds.end()) {
            kind = kinds.insert(kind, {page.format, 0});
        }
        // Kinds are weighed by pixels and not by pages: 100 slices of 512 x 512 have 26.2 million
        // and win over one picture of 4000 x 4000 with 16 million. Of equal kinds the one that
        // comes first in the file is taken.
        kind->second += double(page.format.width) * page.format.height;
    }
    _format = std::max_element(kinds.begin(), kinds.end(), [](const auto& one, const auto& other) {
                  return one.second < other.second;
              })->first;
    if (kinds.size() > 1) {
        setCondition(ImageIncomplete);
    }
    std::copy_if(pages.begin(), pages.end(), std::back_inserter(_pages), [this](const Page& page) {
        return page.format.isLike(_format);
    });
    _numPages = int(_pages.size());

    // Blocks can be handed out as stored only if all pages share their shape and begin at the
    // upper left. A converted page also counts as mixed, because the library makes it as a whole.
    _isMixed = !std::all_of(_pages.begin(), _pages.end(), [this](const Page& page) {
        return page.format.hasBlocksOf(_format) && page.format.orientation == ORIENTATION_TOPLEFT &&
               !page.format.isConverted;
    });
    // What the caller sees becomes one upright, interleaved block per page, while each entry of
    // _pages keeps its stored form for assemblePage. This has to come after the pages were picked,
    // as _format may no longer be like them.
    if (_isMixed) {
        if (_format.isTurned()) {
            std::swap(_format.width, _format.height);
        }
        _format.tileWidth = 0;
        _format.tileHeight = _format.height;
        _format.configuration = PLANARCONFIG_CONTIG;
    }
}

int TiffModule::checkSizes(int64_t fileSize) const
{
    // Conversion may make three bytes of a bit.
    int64_t expansion = 1;
    for (const Page& page : _pages) {
        const bool isCompressed = page.format.compression != COMPRESSION_NONE;
        // The largest factor of any page holds for the whole file, so one compressed page widens
        // the limit for all.
        expansion = std::max<int64_t>(expansion, isCompressed ? maxExpansion : page.format.isConverted ? 24 : 1);
    }
    // Computed as double, because the product of header values could overflow an integer. An
    // uncompressed RGB page of 1000 x 1000 with 8 bits needs 3000000 bytes, and a file of 2000000
    // is refused.
    const double bytes = double(_format.width) * _format.height * _format.planes * _format.bits / 8 * _numPages;
    const double most = double(fileSize) * double(expansion);
    if (bytes > most) {
        return kBasalterrEndOfFile;
    }
    const auto fits = [most](const Format& format) {
        const double blockBytes = double(format.rowBytes()) * format.tileHeight;
        // Tiles may be larger than the image, so the total above doesn't limit them. This keeps
        // the buffers for one block of each plane near what the file can hold, with 16 MiB to
        // spare for small files.
        return blockBytes <= INT32_MAX && blockBytes * format.planes / format.planesInBlock() <= most + (1 << 24);
    };
    const bool allFit =
        fits(_format) && std::all_of(_pages.begin(), _pages.end(), [&](const Page& page) { return fits(page.format); });
    return allFit ? 0 : int(kBasalterrBadSize);
}

/// The slices of a stack may lie behind the first one without directories of their own. That page is open.
void TiffModule::findStack(int64_t fileSize)
{
    TIFF* const tiff = _file->get();
    const double stated = TiffDescription(descriptionOf(tiff)).number("images");
    const int images = int(std::clamp(stated, 0., double(INT32_MAX)));
    if (images <= _numPages) {
        return;
    }
    const Format& own = _pages[0].format;
    // Computing where a slice lies works only for plain strips: with compression, slices would
    // differ in length, and further directories would contradict the idea of a single one.
    bool isStack = _numPages == 1 && !own.tileWidth && own.compression == COMPRESSION_NONE && !own.isConverted;
    const uint64_t start = TIFFGetStrileOffset(tiff, 0);
    const int64_t stride = own.rowBytes() * own.height * own.planes / own.planesInBlock();
    uint64_t next = start;
    // The strips must follow one another without gaps and in order. Only then does the same strip
    // of slice n lie n strides behind that of the first slice.
    for (uint32_t strip = 0; isStack && strip < TIFFNumberOfStrips(tiff); ++strip) {
        isStack = TIFFGetStrileOffset(tiff, strip) == next;
        next += TIFFGetStrileByteCount(tiff, strip);
    }
    const double end = double(start) + double(stride) * images;
    const uint64_t directory = _pages[0].directory;
    // The slices must end within the file, and the directory must not lie among them. For 100
    // slices of 512 x 512 with 16 bits from offset 8, the end is 8 + 100 * 524288 = 52428808. If a
    // test fails, the pages with directories are still read, with a warning.
    if (!isStack || end > double(fileSize) || (directory >= start && double(directory) < end)) {
        setCondition(ImageIncomplete);
        return;
    }
    _stackStride = stride;
    _numPages = images;
}

bool TiffModule::openPage(int page)
{
    if (page == _page) {
        return true;
    }
    // If anything below fails, no page counts as open, and the next call tries again instead of
    // trusting a half-read directory.
    _page = -1;
    const Page& wanted = _pages[size_t(page)];
    if (TIFFSetSubDirectory(_file->get(), wanted.directory) != 1) {
        return false;
    }
    Format format;
    // The sizes of all buffers rest on what readHeader found, so a directory that now reads
    // differently is refused. The comparison is with the stored format, as _format may have been
    // changed for mixed pages.
    if (readFormat(format) != 0 || !format.isLike(wanted.format) || !format.hasBlocksOf(wanted.format)) {
        return false;
    }
    _page = page;
    return true;
}

int TiffModule::getReadBlockLayout(bool /*isRandom*/, int* blockSize, int* strides, int* /*order*/)
{
    // The order is left as it is, because openPage can go to any page at any time.
    layOut(blockSize, strides);
    return 0;
}

int TiffModule::readBlock(void* data, const int* position, const int* size, const int* strides)
{
    int page = _dimensions == 3 ? position[2] : 0;
    // From the slice the caller asks for to the page in the file. In a stack the first directory
    // serves all pages, and decodeBlock adds the distance.
    page = _order.empty() ? page : _order[size_t(page)];
    if (!openPage(_stackStride ? 0 : page)) {
        return _file->error();
    }
    if (_isMixed) {
        return assemblePage(page, static_cast<char*>(data), strides[1]) ? 0 : _file->error();
    }
    for (int plane = 0; plane < (_format.isPlanar() ? size[_dimensions] : 1); ++plane) {
        char* const rows = static_cast<char*>(data) + int64_t(plane) * strides[_dimensions];
        if (!readRows(page, blockAt(position, plane), rows, size, strides[1])) {
            return _file->error();
        }
    }
    return 0;
}

bool TiffModule::decodeBlock(int page, uint32_t block, char* target, tmsize_t bytes)
{
    TIFF* const tiff = _file->get();
    if (!_stackStride) {
        return (TIFFIsTiled(tiff) ? TIFFReadEncodedTile : TIFFReadEncodedStrip)(tiff, block, target, bytes) == bytes;
    }
    // Without compression the stored and decoded sizes are equal, so one count serves both. The
    // bytes are read past libtiff, then given to it so that it still puts their byte and bit order
    // right.
    std::vector<char> stored(static_cast<size_t>(bytes));
    const int64_t position = int64_t(TIFFGetStrileOffset(tiff, block)) + page * _stackStride;
    return getFileHandle()->seek(position, BasaltfileHandleBase::FromStart) == 0 &&
           getFileHandle()->readAll(stored.data(), bytes) == bytes &&
           TIFFReadFromUserBuffer(tiff, block, stored.data(), bytes, target, bytes) == 1;
}

/// Fills the block with the open page, as it is stored.
bool TiffModule::convertPage()
{
    const Format& own = _pages[size_t(_page)].format;
    std::vector<uint32_t> colors(size_t(own.width) * own.height);
    const bool isRead =
        TIFFReadRGBAImageOriented(
            _file->get(), own.width, own.height, colors.data(), own.orientation, /*stopOnError*/ 1) == 1;
    for (size_t i = 0; i < _block.size(); ++i) {
        // The library packs a pixel with red in the lowest byte. With 3 planes, byte 7 is from
        // pixel 7 / 3 = 2, shifted by 7 % 3 * 8 = 8 bits, its green. With one plane the red byte
        // is the grey value. The caller must have given _block its size.
        _block[i] = char(colors[i / own.planes] >> i % own.planes * 8);
    }
    return isRead;
}

/// Puts all blocks of the open page together, the samples of a pixel side by side, and turns it upright.
bool TiffModule::assemblePage(int page, char* rows, int64_t stride)
{
    TIFF* const tiff = _file->get();
    const Format& own = _pages[size_t(_page)].format;
    // In bits: where the first stored pixel goes, and how far from it its neighbours.
    const int64_t pixel = int64_t(own.bits) * own.planes;
    int64_t origin = 0, right = pixel, down = stride * 8;
    if (own.startsRight()) {
        origin += right * (_format.width - 1);
        right = -right;
    }
    if (own.startsBelow()) {
        origin += down * (_format.height - 1);
        down = -down;
    }
    // Origin and steps were set for the upright picture; the swap makes them the steps along a
    // stored row and from row to row. Orientation 6 stored as 3 x 2 bytes becomes 2 wide and 3
    // high. At a stride of 2 bytes it starts at bit 8, the upper right, and after the swap goes 16
    // bits, one row down, per stored pixel and 8 bits to the left per stored row.
    if (own.isTurned()) {
        std::swap(right, down);
    }
    const auto place = [&](uint32_t x, uint32_t y, uint16_t plane) {
        // Blocks at the right and lower border are cut to the page, so that nothing is placed
        // outside the caller's rows. The buffer still holds a whole tile, as that is what gets
        // decoded.
        const uint32_t width = std::min(own.blockWidth(), own.width - x),
                       height = std::min(own.tileHeight, own.height - y);
        _block.resize(size_t(own.tileWidth ? own.blockBytes() : own.rowBytes() * height));
        const uint32_t block = own.tileWidth ? TIFFComputeTile(tiff, x, y, 0, plane) : TIFFComputeStrip(tiff, y, plane);
        if (own.isConverted ? !convertPage() : !decodeBlock(page, block, _block.data(), tmsize_t(_block.size()))) {
            return false;
        }
        for (uint32_t row = 0; row < height; ++row) {
            const char* const from = &_block[size_t(own.rowBytes() * row)];
            const int64_t first = origin + x * right + (y + row) * down + plane * own.bits;
            // Stored rows that run from left to right with whole pixels can be copied in one
            // piece. Planar samples and mirrored or turned rows go one by one.
            if (right == pixel && !own.isPlanar()) {
                std::memcpy(rows + first / 8, from, size_t(own.bytesOf(width)));
                continue;
            }
            for (uint32_t i = 0; i < width; ++i) {
                const int64_t to = first + i * right;
                // Copies one whole pixel, or one sample of a planar file. Single bits share their
                // byte with neighbours, so they are set or cleared one at a time, the highest bit
                // being the leftmost.
                if (pixel > 1) {
                    std::memcpy(rows + to / 8, from + i * own.bytesOf(1), size_t(own.bytesOf(1)));
                } else if (const int bit = 0x80 >> to % 8; from[i / 8] & 0x80 >> i % 8) {
                    rows[to / 8] = char(rows[to / 8] | bit);
                } else {
                    rows[to / 8] = char(rows[to / 8] & ~bit);
                }
            }
        }
        return true;
    };
    bool isRead = true;
    // Interleaved pages go through this once, planar ones once per plane. After the first failure
    // no further block is decoded.
    for (uint16_t plane = 0; plane < own.planes / own.planesInBlock(); ++plane) {
        for (uint32_t y = 0; isRead && y < own.height; y += own.tileHeight) {
            for (uint32_t x = 0; isRead && x < own.width; x += own.blockWidth()) {
                isRead = place(x, y, plane);
            }
        }
    }
    return isRead;
}

bool TiffModule::readRows(int page, uint32_t block, char* rows, const int* size, int64_t stride)
{
    const int64_t rowBytes = _format.rowBytes();
    // Decoding straight into the caller's memory needs packed rows and a full block. A tile at the
    // border is decoded whole and would write beyond the caller's rows, so it goes through _block.
    // A last strip with fewer rows is fine, as its byte count is reduced too.
    const bool isWhole = stride == rowBytes && uint32_t(size[0]) == _format.blockWidth() &&
                         (!_format.tileWidth || uint32_t(size[1]) == _format.tileHeight);
    const tmsize_t bytes = _format.tileWidth ? _format.blockBytes() : rowBytes * size[1];
    if (!isWhole) {
        _block.resize(size_t(bytes));
    }
    if (!decodeBlock(page, block, isWhole ? rows : _block.data(), bytes)) {
        return false;
    }
    // Copies the pixels within the image and leaves out the padding of the tile.
    for (int y = 0; !isWhole && y < size[1]; ++y) {
        std::memcpy(rows + y * stride, &_block[size_t(rowBytes * y)], size_t(_format.bytesOf(size[0])));
    }
    return true;
}
