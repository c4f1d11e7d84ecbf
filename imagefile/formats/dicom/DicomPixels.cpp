#include "DicomPixels.h"

#include "dcmtk/dcmdata/dccodec.h"
#include "DicomFragments.h"
#include "DicomInput.h"

#include "dcmtk/dcmimage/diregist.h"
#include "dcmtk/dcmimgle/dcmimage.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>

namespace {

int valueOf(DcmItem& item, const DcmTagKey& key, int absent)
{
    Uint16 value = 0;
    return item.findAndGetUint16(key, value).good() ? value : absent;
}
} // namespace

int DicomPixels::describe(DcmDataset& dataSet)
{
    _dataSet = &dataSet;
    _source = Source::None;
    _width = valueOf(dataSet, DCM_Columns, 0);
    _height = valueOf(dataSet, DCM_Rows, 0);
    Sint32 frames = 0;
    _hasFrames = dataSet.findAndGetSint32(DCM_NumberOfFrames, frames).good() && frames > 1;
    _frames = _hasFrames ? int(frames) : 1;
    for (const DcmTagKey& key : {DCM_PixelData, DCM_FloatPixelData, DCM_DoubleFloatPixelData}) {
        if (!_element && dataSet.findAndGetElement(key, _element).bad()) {
            _element = nullptr;
        }
    }
    if (!_element) {
        return kBasalterrBadImageFormat;
    }
    if (_width < 1 || _height < 1) {
        return kBasalterrBadSize;
    }
    _fragments = DicomFragments::of(*_element);
    return describeSamples();
}

int DicomPixels::describeSamples()
{
    OFString colors;
    _dataSet->findAndGetOFString(DCM_PhotometricInterpretation, colors);
    _planes = valueOf(*_dataSet, DCM_SamplesPerPixel, 1);
    _allocatedBits = valueOf(*_dataSet, DCM_BitsAllocated, 0);
    _bitDepth = std::min(valueOf(*_dataSet, DCM_BitsStored, _allocatedBits), _allocatedBits);
    _lowestBit = valueOf(*_dataSet, DCM_HighBit, _bitDepth - 1) + 1 - _bitDepth;
    _dataType = hasSignedPixels(*_dataSet) ? kBasaltdataSigned : kBasaltdataUnsigned;
    _storedSamples = _planes;
    _isJpeg2000 = _fragments && DicomJpeg2000::isSyntax(_dataSet->getOriginalXfer());
    if (_isJpeg2000 && (colors == "YBR_RCT" || colors == "YBR_ICT")) {
        colors = "RGB"; // the decoder undoes these
    }
    // The JPEG decoders give whole pixels, whatever the header says.
    const bool isJpeg = _isJpeg2000 || (_fragments && DicomFragments::isJpeg(_dataSet->getOriginalXfer()));
    _isPlanar = _planes > 1 && valueOf(*_dataSet, DCM_PlanarConfiguration, 0) == 1 && !isJpeg;

    const DcmTagKey key = _element->getTag().getXTag();
    if (key != DCM_PixelData) {
        _source = Source::Numbers;
        _dataType = kBasaltdataFloat;
        _bitDepth = _allocatedBits = key == DCM_FloatPixelData ? 32 : 64;
        _sampleSize = _bitDepth / 8;
        return _planes == 1 ? 0 : int(kBasalterrTooManyPlanes);
    }
    // DCMTK makes another kind of element for a representation that pixels cannot have.
    if (!dynamic_cast<DcmPixelData*>(_element)) {
        return kBasalterrBadImageFormat;
    }
    const bool isGrey = colors.compare(0, 10, "MONOCHROME") == 0 || colors.empty();
    if (!isGrey && colors != "RGB") {
        return describeConvertedColors(colors);
    }
    if (_planes != (isGrey ? 1 : 3)) {
        return _planes < 3 ? kBasalterrTooFewPlanes : kBasalterrTooManyPlanes;
    }
    _colorSpace = !isGrey ? kBasaltcolorRGB : colors == "MONOCHROME1" ? kBasaltcolorInverted : kBasaltcolorLuminance;
    if (_allocatedBits == 1 && isGrey) {
        _source = Source::Bits;
        _bitDepth = 8;
        _sampleSize = 1;
        return 0;
    }
    _source = Source::Stored;
    _sampleSize = _allocatedBits / 8;
    const bool isWhole = _allocatedBits == 8 || _allocatedBits == 16 || _allocatedBits == 32;
    const bool isInside = _bitDepth > 0 && _lowestBit >= 0 && _lowestBit + _bitDepth <= _allocatedBits;
    return isWhole && isInside ? 0 : int(kBasalterrBadBitDepth);
}

/// The library takes the size of a sample from its depth, so 8 bits that are stored in 16 must pass for 16.
int DicomPixels::reportedDepth() const
{
    int bytes = 0;
    return BasaltgetSampleSize(_bitDepth, &bytes) == 0 && bytes == _sampleSize ? _bitDepth : _sampleSize * 8;
}

/// Palettes and colour differences. DCMTK turns them into red, green and blue.
int DicomPixels::describeConvertedColors(const OFString& colors)
{
    const bool isPalette = colors == "PALETTE COLOR";
    if (!isPalette && colors.compare(0, 4, "YBR_") != 0) {
        return kBasalterrBadColorSpace;
    }
    if (_planes != (isPalette ? 1 : 3)) {
        return _planes < 3 && !isPalette ? kBasalterrTooFewPlanes : kBasalterrTooManyPlanes;
    }
    if ((_allocatedBits != 8 && _allocatedBits != 16) || _bitDepth < 2) {
        return kBasalterrBadBitDepth;
    }
    if (colors.find("_422") != OFString_npos) {
        _storedSamples = 2; // two pixels share their colour
    }
    _source = Source::Converted;
    _colorSpace = kBasaltcolorRGB;
    _planes = 3;
    _dataType = kBasaltdataUnsigned;
    _isPlanar = false;
    if (isPalette) {
        Uint16 tableBits = 16;
        _dataSet->findAndGetUint16(DCM_RedPaletteColorLookupTableDescriptor, tableBits, 2);
        _bitDepth = tableBits > 8 ? 16 : 8;
    }
    _sampleSize = _bitDepth > 8 ? 2 : 1;
    return 0;
}

int DicomPixels::writeTo(Basalthandle imageSet) const
{
    int error = _hasFrames ? BasaltsetImageSize(imageSet, 3, _width, _height, _frames)
                           : BasaltsetImageSize(imageSet, 2, _width, _height);
    if (!error) {
        error = BasaltsetImagePlanes(imageSet, _planes);
    }
    if (!error) {
        error = BasaltsetImageColorSpace(imageSet, _colorSpace);
    }
    if (!error) {
        error = BasaltsetImageDataType(imageSet, _dataType);
    }
    if (!error) {
        error = BasaltsetImageBitDepth(imageSet, reportedDepth());
    }
    Float64 spacing[2];
    const bool hasSpacing = _dataSet->findAndGetFloat64(DCM_PixelSpacing, spacing[0], 0).good() &&
                            _dataSet->findAndGetFloat64(DCM_PixelSpacing, spacing[1], 1).good() && spacing[0] > 0 &&
                            spacing[1] > 0;
    if (!error && hasSpacing) {
        error = BasaltsetImageVoxelSize(imageSet, 2, spacing[1], spacing[0]);
    }
    return error;
}

int DicomPixels::check() const
{
    if (frameSize() > INT32_MAX - 1) {
        return kBasalterrBadSize;
    }
    if (_fragments && !_isJpeg2000 &&
        !DcmCodecList::canChangeCoding(_dataSet->getOriginalXfer(), EXS_LittleEndianExplicit)) {
        return kBasalterrNotSupported;
    }
    // Behind the table of offsets each frame has at least one fragment.
    if (_fragments && uint64_t(_frames) >= _fragments->card()) {
        return kBasalterrBadImageFormat;
    }
    const double bits = double(_width) * _height * _frames * _storedSamples * _allocatedBits;
    const double most = !_fragments ? double(_element->getLengthField())
                        : hasRuns() ? double(DicomFragments::limitOfRuns(*_fragments))
                                    : HUGE_VAL;
    return bits <= 8 * most ? 0 : int(kBasalterrBadImageFormat);
}

bool DicomPixels::hasRuns() const
{
    return _fragments && _dataSet->getOriginalXfer() == EXS_RLELossless;
}

int DicomPixels::readFrame(int frame, void* buffer)
{
    if (_fragments && !_areFragmentsChecked) {
        if (!DicomFragments::areSafe(*_fragments, _dataSet->getOriginalXfer(), _cache)) {
            return kBasalterrBadImageFormat;
        }
        if (_fragments->card() > size_t(_frames) + 1) {
            _firstFragments = DicomFragments::findJpegFrames(*_fragments, _frames, _cache);
        }
    }
    _areFragmentsChecked = true;
    if (hasRuns() && !DicomFragments::areRunsWhole(*_fragments, frame, uint64_t(_width) * uint64_t(_height), _cache)) {
        return kBasalterrBadImageFormat;
    }
    switch (_source) {
    case Source::Stored:
        return readStored(frame, buffer);
    case Source::Bits:
        return readBits(frame, static_cast<unsigned char*>(buffer));
    case Source::Converted:
        return readConverted(frame, buffer);
    case Source::Numbers: {
        const Uint32 size = Uint32(frameSize());
        return _element->getPartialValue(buffer, Uint32(frame) * size, size, &_cache).good()
                   ? 0
                   : int(kBasalterrBadImageFormat);
    }
    case Source::None:
        break;
    }
    return kBasalterrBadImageFormat;
}

int DicomPixels::decodeWithDcmtk(int frame, void* buffer)
{
    // DCMTK wants room for whole words.
    const Uint32 size = Uint32(frameSize());
    std::vector<char> padded(size % 2 ? size + 1 : 0);
    void* const target = padded.empty() ? buffer : padded.data();
    OFString colors;
    if (frame != _nextFrame) {
        _nextFragment = size_t(frame) < _firstFragments.size() ? _firstFragments[size_t(frame)] : 0;
    }
    _nextFrame = frame + 1;
    DcmPixelData& pixels = static_cast<DcmPixelData&>(*_element);
    // The frame's own call wants more attributes than it takes to find stored samples.
    const OFCondition condition =
        _fragments ? pixels.getUncompressedFrame(
                         _dataSet, Uint32(frame), _nextFragment, target, size + size % 2, colors, &_cache)
                   : pixels.getPartialValue(target, Uint32(frame) * size, size, &_cache);
    if (condition.bad()) {
        return kBasalterrBadImageFormat;
    }
    if (!padded.empty()) {
        std::memcpy(buffer, padded.data(), size);
    }
    return 0;
}

/// As an uncompressed frame would be stored.
int DicomPixels::decodeJpeg2000(int frame, void* buffer)
{
    if (!_jpeg2000) {
        _jpeg2000.emplace(*_fragments, _frames, _cache);
    }
    const DicomJpeg2000::Shape shape{_width, _height, _storedSamples == 1 ? 1 : 3, _allocatedBits / 8};
    return _jpeg2000->decode(frame, shape, buffer) ? 0 : int(kBasalterrBadImageFormat);
}

int DicomPixels::readStored(int frame, void* buffer)
{
    const int error = _isJpeg2000 ? decodeJpeg2000(frame, buffer) : decodeWithDcmtk(frame, buffer);
    if (error || _bitDepth == _allocatedBits) {
        return error;
    }
    const int64_t count = frameSize() / _sampleSize;
    if (_sampleSize == 1) {
        dropForeignBits(static_cast<uint8_t*>(buffer), count);
    } else if (_sampleSize == 2) {
        dropForeignBits(static_cast<uint16_t*>(buffer), count);
    } else {
        dropForeignBits(static_cast<uint32_t*>(buffer), count);
    }
    return 0;
}

/// Bits beside those of the sample may hold anything, such as an overlay.
template <class T> void DicomPixels::dropForeignBits(T* samples, int64_t count) const
{
    const int lowest = _lowestBit;
    if (lowest > 0) {
        for (int64_t i = 0; i < count; ++i) {
            samples[i] = T(samples[i] >> lowest);
        }
    }
    const T mask = T((uint64_t(1) << _bitDepth) - 1);
    const T sign = T(_dataType == kBasaltdataSigned ? uint64_t(1) << (_bitDepth - 1) : 0);
    for (int64_t i = 0; i < count; ++i) {
        samples[i] = T(((samples[i] & mask) ^ sign) - sign);
    }
}

/// Frames follow one another without a gap, the lowest bit of a byte first.
int DicomPixels::readBits(int frame, unsigned char* buffer)
{
    const int64_t count = int64_t(_width) * _height;
    const int64_t first = count * frame;
    const Uint32 start = Uint32(first / 8);
    std::vector<unsigned char> bytes(size_t((first + count + 7) / 8 - start));
    if (_fragments || _element->getPartialValue(bytes.data(), start, Uint32(bytes.size()), &_cache).bad()) {
        return kBasalterrBadImageFormat;
    }
    for (int64_t i = 0; i < count; ++i) {
        const int64_t bit = first % 8 + i;
        buffer[i] = bytes[size_t(bit / 8)] >> (bit % 8) & 1;
    }
    return 0;
}

int DicomPixels::readConverted(int frame, void* buffer)
{
    if (!_isJpeg2000) {
        return convertColors(*_dataSet, _dataSet->getOriginalXfer(), frame, buffer);
    }
    // DCMTK gets a data set of this frame alone, decoded.
    const size_t bytes = size_t(_width) * size_t(_height) * (_storedSamples == 1 ? 1 : 3) * size_t(_allocatedBits / 8);
    std::vector<Uint16> words((bytes + 1) / 2);
    if (const int error = decodeJpeg2000(frame, words.data())) {
        return error;
    }
    DcmDataset plain;
    for (DcmObject* element = nullptr; (element = _dataSet->nextInContainer(element));) {
        if (element->getGTag() == DCM_Rows.getGroup() && element->getTag() != DCM_NumberOfFrames) {
            plain.insert(static_cast<DcmElement*>(element->clone()), OFTrue);
        }
    }
    if (_storedSamples == 2) {
        plain.putAndInsertString(DCM_PhotometricInterpretation, "YBR_FULL"); // each pixel has its colour by now
    }
    plain.putAndInsertUint16(DCM_PlanarConfiguration, 0);
    plain.putAndInsertUint16Array(DCM_PixelData, words.data(), words.size());
    return convertColors(plain, EXS_LittleEndianExplicit, 0, buffer);
}

int DicomPixels::convertColors(DcmDataset& dataSet, E_TransferSyntax syntax, int frame, void* buffer) const
{
    DicomImage image(&dataSet, syntax, CIF_UsePartialAccessToPixelData, static_cast<unsigned long>(frame), 1);
    const bool isRead = image.getStatus() == EIS_Normal && int(image.getWidth()) == _width &&
                        int(image.getHeight()) == _height &&
                        image.getOutputData(buffer, static_cast<unsigned long>(frameSize()), _bitDepth);
    return isRead ? 0 : int(kBasalterrBadImageFormat);
}
