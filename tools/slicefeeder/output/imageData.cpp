#include "imageData.h"

#include "basaltOutImage.h"
#include "dicomTags.h"
#include "runOptions.h"
#include "slicefeederInfo.h"
#include "tagHelpers.h"

#include <algorithm>
#include <limits>
#include <tuple>

namespace {

const int assumedMaximum = 4095;

/// False when a value has no equal there.
template <typename Sample>
bool convertSamples(Sample* samples, size_t count, const imageData::Rescale& from, const imageData::Rescale& to)
{
    const double lowest = std::numeric_limits<Sample>::min();
    const double highest = std::numeric_limits<Sample>::max();
    const double factor = from.slope / to.slope;
    const double offset = (from.intercept - to.intercept) / to.slope;
    // Of the smaller step. The tags have few digits, so that whole numbers come out a little off.
    const double tolerance = 0.01 * std::min(std::abs(factor), 1.0);
    bool isExact = true;
    for (size_t i = 0; i < count; ++i) {
        const double value = samples[i] * factor + offset;
        const double whole = std::min(std::max(std::nearbyint(value), lowest), highest);
        isExact &= std::abs(value - whole) <= tolerance;
        samples[i] = Sample(whole);
    }
    return isExact;
}

} // namespace

std::optional<imageData::Rescale> imageData::Rescale::of(const slicefeederInfo& record)
{
    const std::optional<double> slope = numberOf(record.tags(), dicomTags::RescaleSlope);
    const std::optional<double> intercept = numberOf(record.tags(), dicomTags::RescaleIntercept);
    const bool isUsable = slope && intercept && *slope != 0 && std::isfinite(*slope) && std::isfinite(*intercept);
    return isUsable ? std::optional(Rescale{*slope, *intercept}) : std::nullopt;
}

bool imageData::Shape::operator==(const Shape& other) const
{
    return std::tie(ndim, size, dataType, sampleSize) ==
           std::tie(other.ndim, other.size, other.dataType, other.sampleSize);
}

imageData::imageData(const blockInfo& block, int verbosity, problemCount& problems)
    : _block(block), _verbosity(verbosity), _problems(problems), _nFrames(block.nFrames())
{
    check(BasaltnewImageParset(&_imgparset), "BasaltnewImageParset(&imgparset)");
    check(BasaltnewFormatParset(&_fmtparset), "BasaltnewFormatParset(&fmtparset)");
    if (_verbosity) {
        information() << "read image block from " << _nFrames << " DICOM file" << plural(_nFrames) << '\n';
    }
    _isDescribed = describe();
}

imageData::~imageData()
{
    check(BasaltdeleteImageParset(_imgparset), "BasaltdeleteImageParset(imgparset)");
    check(BasaltdeleteFormatParset(_fmtparset), "BasaltdeleteFormatParset(fmtparset)");
}

/// True for a call of the library that went well.
bool imageData::check(int code, const char* call, sourceLocation location)
{
    if (code) {
        printFailedCall(_problems.error(), call, code, location);
    }
    return code == 0;
}

bool imageData::refuse(const char* reason)
{
    _problems.error() << reason << '\n';
    return false;
}

// --- what the image is like ------------------------------------------------------------------------------------------

bool imageData::describe()
{
    if (!_block.firstInfo()) {
        return refuse("imageData(): !firstFileName || nFrames() < 1");
    }
    const std::string& firstFileName = _block.firstInfo()->fileName();
    if (_verbosity > 1) {
        information() << "load image format from <" << firstFileName << ">\n";
    }
    const basaltImage first(firstFileName);
    if (first.result()) {
        return refuse("imageData(): new basaltImage(firstFileName, result) failed");
    }
    _shape = shapeOf(first);
    copyDescription(first);
    if (_shape.dataType != kBasaltdataUnsigned && _shape.dataType != kBasaltdataSigned) {
        _problems.warning() << "imageData() - datatype " << _shape.dataType
                            << " not supported (only int16 and uint16)\n";
    }
    if (_shape.size[0] < 1 || _shape.size[1] < 1) {
        return refuse("imageData(): xsize < 1 || ysize < 1");
    }
    return _shape.sampleSize ? layOut() : refuse("imageData(): !samplesize");
}

imageData::Shape imageData::shapeOf(const basaltImage& file)
{
    Shape shape;
    int bitDepth = 0;
    const Basalthandle set = file.imgparset();
    check(BasaltgetImageDataType(set, &shape.dataType), "BasaltgetImageDataType(e->imgparset, &datatype)");
    check(
        BasaltgetImageSizeN(set, 4, &shape.ndim, shape.size.data()),
        "BasaltgetImageSizeN(e->imgparset, ndim, &ndim, size)");
    check(BasaltgetImagePlanes(set, &shape.size[3]), "BasaltgetImagePlanes(e->imgparset, size+3)");
    check(BasaltgetImageBitDepth(set, &bitDepth), "BasaltgetImageBitDepth(e->imgparset, &bitDepth)");
    check(BasaltgetSampleSize(bitDepth, &shape.sampleSize), "BasaltgetSampleSize(bitDepth, &sampleSize)");
    return shape;
}

void imageData::copyDescription(const basaltImage& file)
{
    int colorSpace = 0;
    int bitDepth = 0;
    check(BasaltcopyParset(file.fmtparset(), _fmtparset), "BasaltcopyParset(e->fmtparset, fmtparset)");
    check(
        BasaltgetImageColorSpace(file.imgparset(), &colorSpace), "BasaltgetImageColorSpace(e->imgparset, &colorSpace)");
    check(BasaltsetImageColorSpace(_imgparset, colorSpace), "BasaltsetImageColorSpace(imgparset, colorSpace)");
    check(BasaltsetImageDataType(_imgparset, _shape.dataType), "BasaltsetImageDataType(imgparset, datatype)");
    check(
        BasaltsetImageSizeN(_imgparset, std::min(_shape.ndim, 4), _shape.size.data()),
        "BasaltsetImageSizeN(imgparset, ndim, size)");
    check(BasaltsetImagePlanes(_imgparset, _shape.size[3]), "BasaltsetImagePlanes(imgparset, size[3])");
    BasaltgetImageBitDepth(file.imgparset(), &bitDepth);
    check(BasaltsetImageBitDepth(_imgparset, bitDepth), "BasaltsetImageBitDepth(imgparset, bitDepth)");

    // The library refuses a range that the samples cannot reach.
    int lowest = 0;
    int highest = 0;
    const bool isNarrow = _shape.sampleSize <= 2 && !BasaltgetDataRange(_shape.dataType, bitDepth, &lowest, &highest);
    check(
        BasaltsetImageMinMax(_imgparset, 1, 0, isNarrow ? std::min(highest, assumedMaximum) : assumedMaximum),
        "BasaltsetImageMinMax(imgparset, 1, 0, 4095)");
}

bool imageData::layOut()
{
    const auto [width, height, framesInFile, planes] = _shape.size;
    const int sample = _shape.sampleSize;
    _frameBytes = size_t(width) * size_t(height) * size_t(planes) * size_t(sample);
    if (_frameBytes > INT32_MAX) {
        return refuse("imageData(): a frame is larger than 2 GB");
    }
    const int pixel = sample * planes;
    if (_shape.ndim == 2) {
        _size = {width, height, planes, planes};
        _stride = {pixel, pixel * width, sample, sample};
        const int extents[] = {width, height, _nFrames};
        return _nFrames == 1 ||
               check(BasaltsetImageSizeN(_imgparset, 3, extents), "BasaltsetImageSizeN(imgparset, 3, size)");
    }
    if (_shape.ndim != 3) {
        return refuse("imageData(): !(ndim == 2 || (ndim == 3 && nplanes == 1))");
    }
    if (_nFrames > 1) {
        return refuse("imageData(): Series/concatenations of multiframe images currently not supported.");
    }
    _problems.warning() << "Converting single multiframe image without supporting enhanced DICOM tags.\n";
    _size = _shape.size;
    _stride = {pixel, pixel * width, int(_frameBytes), sample};
    _nFrames = framesInFile;
    return true;
}

bool imageData::isWritable()
{
    bool isFit = _isDescribed;
    const bool isWhole = _shape.dataType == kBasaltdataUnsigned || _shape.dataType == kBasaltdataSigned;
    if (!isWhole || _shape.sampleSize < 1 || _shape.sampleSize > 2) {
        isFit = refuse("imageData :: composeTiff() - (u)int16 and (u)int8 only.");
    }
    if (_shape.ndim < 2 || _shape.ndim > 3) {
        isFit = refuse("imageData :: composeTiff() - ndim < 2 || ndim > 3");
    }
    return isFit;
}

// --- writing it ------------------------------------------------------------------------------------------------------

bool imageData::prepare(bool measures)
{
    if (!isWritable() || !clearBuffer()) {
        return false;
    }
    _measures = measures;
    if (measures) {
        compareRescales();
    }
    return true;
}

bool imageData::composeTiff(const std::string& outname, int compression, const std::function<void()>& beforeItAppears)
{
    basaltOutImage outImage;
    if (!check(
            outImage.open(outname + ".tif", _imgparset, _stride.data(), compression),
            "outImage.open((string(outname)+\".tif\").c_str(), imgparset, stride, tiffcomp)")) {
        return false;
    }
    const bool isCompressed =
        compression == runOptions::lzwCompression || compression == runOptions::packBitsCompression;
    detail() << "save " << (isCompressed ? "compressed " : "") << "image to <" << outname << ".tif>\n";
    if (!_measures) {
        _imgmax = assumedMaximum;
    }
    if (!writeFrames(outImage)) {
        return false;
    }
    _buffer.reset();
    finishRange();
    beforeItAppears();
    return check(outImage.close(), "outImage.close()");
}

bool imageData::hasOwnRescales() const
{
    const auto rescaleOf = [&](const slicefeederInfo* record) {
        const std::optional<Rescale> own = Rescale::of(*record);
        return (own && rescaledTo() ? Rescale::of(*rescaledTo()) : own).value_or(Rescale{1, 0});
    };
    const std::vector<slicefeederInfo*> records = _block.records();
    return std::any_of(records.begin(), records.end(), [&](const slicefeederInfo* record) {
        return !(rescaleOf(record) == rescaleOf(records.front()));
    });
}

/// New memory costs nothing until it is written to, whatever size a damaged header claims.
bool imageData::clearBuffer()
{
    _buffer.reset();
    _buffer.reset(static_cast<char*>(std::calloc(size_t(_shape.size[2]), _frameBytes)));
    return _buffer || refuse("imageData :: composeTiff() - out of memory");
}

/// Slices of PET often differ a thousandfold in their slopes. Those of CT differ in their intercepts at most.
void imageData::compareRescales()
{
    std::optional<Rescale> reference;
    for (const slicefeederInfo* const record : _block.records()) {
        const std::optional<Rescale> rescale = Rescale::of(*record);
        if (!rescale || rescale == reference) {
            continue;
        }
        if (!reference) {
            reference = rescale;
            _reference = record;
            continue;
        }
        _rescales = Rescales::Common;
        const basaltImage file(record->fileName());
        // What fails here fails again when the slice is written, and is reported then.
        const bool isRead = !file.result() && shapeOf(file) == _shape &&
                            !BasaltreadImage(file.image(), _buffer.get(), _size.data(), _stride.data());
        if (isRead && !bringToReference(*record)) {
            _rescales = Rescales::Own;
            return;
        }
    }
}

bool imageData::writeFrames(basaltOutImage& outImage)
{
    const char* const call = _shape.ndim == 2 ? "outImage.writeSlice(iSlice++, data)"
                                              : "outImage.writeSlice(iSlice++, data + stride[2] * i)";
    int slice = 0;
    for (int frame = 0; frame < _block.nFrames(); ++frame) {
        if (!loadSlice(frame % _block.nPositions(), frame / _block.nPositions())) {
            return false;
        }
        for (size_t i = 0; i < size_t(_shape.size[2]); ++i) {
            if (!check(outImage.writeSlice(slice++, _buffer.get() + i * _frameBytes), call)) {
                return false;
            }
        }
        if (_verbosity == 1) {
            std::cout << (_block.info(frame) ? '.' : 'X') << std::flush;
        }
    }
    if (_verbosity == 1) {
        std::cout << '\n';
    }
    return true;
}

bool imageData::loadSlice(int p, int t)
{
    const slicefeederInfo* const record = _block.info(p, t);
    if (!record) {
        if (_verbosity > 1) {
            detail() << "insert dummy (value: 0) for missing slice data.\n";
        }
        return clearBuffer();
    }
    if (_verbosity > 1) {
        detail() << "load image data (z:" << p << ",t:" << t << ") from <" << record->fileName() << ">\n";
    }
    const basaltImage file(record->fileName());
    if (file.result()) {
        return refuse("imageData(): basaltImage e(blockInfo->info(p,t)->fileName(), result)");
    }
    if (!(shapeOf(file) == _shape)) {
        _problems.error() << "<" << record->fileName() << "> differs from the first slice in size or sample type\n";
        return false;
    }
    const int code = BasaltreadImage(file.image(), _buffer.get(), _size.data(), _stride.data());
    if (!record->isUnchanged()) {
        _problems.error() << "<" << record->fileName() << "> has changed since its tags were read\n";
        return false;
    }
    if (!check(code, "BasaltreadImage(e.image, data, size, stride)")) {
        if (code != kBasalterrBadImageFormat) {
            return false;
        }
        _problems.warning() << "slice data undefined (p:" << p << ", t:" << t << ") - continuing with image load\n";
        return clearBuffer();
    }
    if (_rescales == Rescales::Common) {
        bringToReference(*record);
    }
    if (_measures) {
        measure();
    }
    return true;
}

/// Calls it with the samples in the buffer and their number.
template <typename Function> auto imageData::withSamples(Function function) const
{
    void* const samples = _buffer.get();
    const size_t count = _frameBytes / size_t(_shape.sampleSize) * size_t(_shape.size[2]);
    const bool isSigned = _shape.dataType == kBasaltdataSigned;
    if (_shape.sampleSize == 1) {
        return isSigned ? function(static_cast<int8_t*>(samples), count)
                        : function(static_cast<uint8_t*>(samples), count);
    }
    return isSigned ? function(static_cast<int16_t*>(samples), count)
                    : function(static_cast<uint16_t*>(samples), count);
}

/// False when that changed what a value means. A slice without a rescale stays as it is.
bool imageData::bringToReference(const slicefeederInfo& record)
{
    const std::optional<Rescale> from = Rescale::of(record);
    const std::optional<Rescale> to = Rescale::of(*_reference);
    return !from || *from == *to ||
           withSamples([&](auto* samples, size_t count) { return convertSamples(samples, count, *from, *to); });
}

void imageData::measure()
{
    const auto [lowest, highest] = withSamples([](const auto* samples, size_t count) {
        auto least = samples[0];
        auto most = samples[0];
        for (size_t i = 0; i < count; ++i) {
            least = std::min(least, samples[i]);
            most = std::max(most, samples[i]);
        }
        return std::pair<int, int>(least, most);
    });
    const bool isFirst = _imgmax < _imgmin;
    _imgmin = isFirst ? lowest : std::min(_imgmin, lowest);
    _imgmax = isFirst ? highest : std::max(_imgmax, highest);
}

void imageData::finishRange()
{
    if (_rescales == Rescales::Common) {
        _problems.warning() << "imageData :: composeTiff() - modality LUT rescale tags inconsistent, attempt to "
                               "correct by rescale of pixel values.\n";
    } else if (_rescales == Rescales::Own) {
        _problems.warning() << "imageData :: composeTiff() - modality LUT rescale tags inconsistent, and no common "
                               "rescale has all pixel values: they stay as stored, with the tags of each slice.\n";
    }
    if (_imgmax < _imgmin) {
        _imgmin = 0;
        _imgmax = assumedMaximum;
        _problems.warning() << "imageData :: composeTiff() - no proper imgmin and imgmax values found!\n";
    }
    check(BasaltsetImageMinMax(_imgparset, 1, _imgmin, _imgmax), "BasaltsetImageMinMax (imgparset, 1, imgmin, imgmax)");
}
