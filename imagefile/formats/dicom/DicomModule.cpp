#include "DicomModule.h"

#include "BasaltfileHandleBase.h"
#include "DicomExcerpt.h"
#include "DicomTags.h"
#include "SliceGrid.h"

#include <algorithm>
#include <cstring>

namespace {

/// Longer values are left out of the directory; whoever wants one asks for it.
const size_t maxValueInDirectory = 1 << 16;

class HandleInput : public DicomInput
{
public:
    HandleInput(BasaltfileHandleBase& file, int64_t size) : _file(file), _size(size) {}
    int64_t size() const override { return _size; }

private:
    int64_t readFile(char* buffer, int64_t length, int64_t position) override
    {
        return _file.seek(position, BasaltfileHandleBase::FromStart) == 0 ? _file.readAll(buffer, length) : 0;
    }

    BasaltfileHandleBase& _file;
    const int64_t _size;
};

/// What the image, its place, its time point and its decoders need. Other tags tell of the patient and the acquisition,
/// and scanners write hundreds of private ones.
bool isOfImage(const DicomSpan& span)
{
    const uint32_t group = span.id >> 16;
    if (group % 2 == 0 && (group < 0x0010 || group == 0x0020 || group == 0x0028 || group >= 0x5000)) {
        return true;
    }
    const auto has = [&span](const std::vector<uint32_t>& tags) {
        return std::find(tags.begin(), tags.end(), span.id) != tags.end();
    };
    return has(SliceGrid::sizeTags) || has(SliceGrid::timeTags) || has(SliceGrid::groupTags);
}
} // namespace

/// Files without the preamble begin with an element of a low group, with its representation or a small length.
bool DicomModule::isDicom()
{
    unsigned char start[132];
    int count = 0;
    getFileHandle()->read(start, sizeof start, &count);
    if (count == sizeof start && std::memcmp(start + 128, "DICM", 4) == 0) {
        return true;
    }
    if (count < 12) {
        return false;
    }
    const bool isBigEndian = start[0] == 0;
    const int group = start[isBigEndian];
    const bool isFirstElement = start[!isBigEndian] == 0 && (group == 2 || group == 8);
    const bool hasRepresentation = std::isupper(start[4]) && std::isupper(start[5]);
    return isFirstElement && (hasRepresentation || (start[6] == 0 && start[7] == 0));
}

/// Passes for the file, but has the tags of the image alone. When they cannot be told apart without DCMTK, it is the
/// file itself.
std::shared_ptr<DicomInput> DicomModule::excerpt()
{
    std::vector<DicomSpan> spans = spansOf(*_input);
    const auto end = std::stable_partition(spans.begin(), spans.end(), isOfImage);
    for (auto span = end; span != spans.end(); ++span) {
        _leftOut.push_back(span->id);
    }
    spans.erase(end, spans.end());
    return _leftOut.empty() ? _input : std::make_shared<DicomExcerpt>(_input, spans);
}

DcmFileFormat& DicomModule::wholeFile()
{
    if (_leftOut.empty()) {
        return *_file;
    }
    if (!_wholeFile) {
        _wholeFile = std::make_unique<DcmFileFormat>();
        parseDicom(_input, *_wholeFile);
    }
    return *_wholeFile;
}

/// One that has the tag if there is any.
DcmFileFormat& DicomModule::fileWith(const BasaltrootPath* path, int tag)
{
    const int top = path && path->getLength() > 0 ? (*path)[0].first : tag;
    return std::binary_search(_leftOut.begin(), _leftOut.end(), uint32_t(top)) ? wholeFile() : *_file;
}

int DicomModule::readHeader()
{
    BasaltfileHandleBase& handle = *getFileHandle();
    if (!isDicom()) {
        return kBasalterrUnknownFormat;
    }
    int64_t size = 0;
    if (const int error = handle.getSize(&size)) {
        return error;
    }
    _input = std::make_shared<HandleInput>(handle, size);
    _file = std::make_unique<DcmFileFormat>();
    // Without an image all tags are wanted, and one pass for all is faster than a second one for the rest.
    const bool wantsImage = !(getFormatFlags() & kBasaltfmtFlagNoImage);
    const OFCondition condition = parseDicom(wantsImage ? excerpt() : _input, *_file);
    if (condition.bad() && !handle.good()) {
        return kBasalterrReadFailure;
    }
    if (condition.bad()) {
        return isCutShort(condition) ? kBasalterrEndOfFile : kBasalterrBadImageFormat;
    }
    _isSigned = hasSignedPixels(*_file->getDataset());

    _imageError = _pixels.describe(*_file->getDataset());
    if (!_imageError) {
        _imageError = _pixels.writeTo(getImageParset());
    }
    // Before anybody makes room for what the header promises.
    if (!_imageError) {
        _imageError = _pixels.check();
    }
    return getFormatFlags() & (kBasaltfmtFlagNoImage | kBasaltfmtFlagHeaderOnly) ? 0 : _imageError;
}

int DicomModule::getReadBlockLayout(bool /*isRandom*/, int* blockSize, int* strides, int* /*order*/)
{
    if (_imageError) {
        return _imageError;
    }
    int dimensions = 0;
    if (const int error = BasaltgetImageDim(getImageParset(), &dimensions)) {
        return error;
    }
    const int sample = _pixels.sampleSize();
    const int pixel = _pixels.isPlanar() ? sample : sample * _pixels.planes();
    blockSize[0] = _pixels.width();
    blockSize[1] = _pixels.height();
    strides[0] = pixel;
    strides[1] = pixel * _pixels.width();
    if (dimensions == 3) {
        blockSize[2] = 1;
    }
    blockSize[dimensions] = _pixels.planes();
    strides[dimensions] = _pixels.isPlanar() ? strides[1] * _pixels.height() : sample;
    return 0;
}

int DicomModule::readBlock(void* data, const int* position, const int* /*size*/, const int* /*strides*/)
{
    return _pixels.readFrame(_pixels.frames() > 1 ? position[2] : 0, data);
}

BasalttagDirEntry DicomModule::entryOf(DcmElement& element) const
{
    const DicomTags::Type type = DicomTags::typeOf(representationOf(element, _isSigned));
    BasalttagDirEntry entry{DicomTags::idOf(element), 0, type.type, type.bits, 0, type.formatType, nullptr};
    if (element.ident() == EVR_SQ) {
        entry.moduleValue = int(static_cast<DcmSequenceOfItems&>(element).card());
    } else if (element.getLengthField() <= INT32_MAX) {
        entry.count = int(element.getLengthField() / Uint32(type.bits / 8));
    }
    return entry;
}

int DicomModule::getTagList(const BasaltrootPath* path, int capacity, int* count, int* tags, int /*flag*/)
{
    const std::vector<DcmElement*> elements = DicomTags::elementsOf(DicomTags::itemsOf(wholeFile(), path));
    for (int i = 0; tags && i < std::min(capacity, int(elements.size())); ++i) {
        tags[i] = DicomTags::idOf(*elements[size_t(i)]);
    }
    if (count) {
        *count = int(elements.size());
    }
    return 0;
}

int DicomModule::getTagSize(
    const BasaltrootPath* path, int tag, int* count, int* type, int* bits, int* moduleValue, int* formatType)
{
    DcmElement* const element = DicomTags::find(DicomTags::itemsOf(fileWith(path, tag), path), tag);
    if (!element) {
        return kBasalterrTagNotFound;
    }
    BasalttagDirEntry entry = entryOf(*element);
    std::string text;
    if (entry.type == kBasalttagText && DicomTags::readValue(*element, text)) {
        entry.count = int(text.size());
    }
    int* const targets[] = {count, type, bits, moduleValue, formatType};
    const int values[] = {entry.count, entry.type, entry.bits, entry.moduleValue, entry.formatType};
    for (int i = 0; i < 5; ++i) {
        if (targets[i]) {
            *targets[i] = values[i];
        }
    }
    return 0;
}

int DicomModule::getTagData(const BasaltrootPath* path, int tag, int size, int* done, void* buffer)
{
    DcmElement* const element = DicomTags::find(DicomTags::itemsOf(fileWith(path, tag), path), tag);
    if (!element) {
        return kBasalterrTagNotFound;
    }
    if (element->getLengthField() > INT32_MAX && element->getLengthField() != DCM_UndefinedLength) {
        return kBasalterrBadTagSize;
    }
    std::string value;
    if (!DicomTags::readValue(*element, value)) {
        return kBasalterrTagDataNotAvailable;
    }
    const size_t copied = std::min(value.size(), size_t(std::max(size, 0)));
    std::memcpy(buffer, value.data(), copied);
    if (done) {
        *done = int(copied);
    }
    return 0;
}

int DicomModule::readTagDirEntries(const BasaltrootPath* path, int capacity, int* count, BasalttagDirEntry* entries)
{
    const std::vector<DcmItem*> items = DicomTags::itemsOf(wholeFile(), path);
    if (items.empty()) {
        return kBasalterrTagNotFound;
    }
    const std::vector<DcmElement*> elements = DicomTags::elementsOf(items);
    if (count) {
        *count = int(elements.size());
    }
    for (int i = 0; entries && i < std::min(capacity, int(elements.size())); ++i) {
        DcmElement& element = *elements[size_t(i)];
        entries[i] = entryOf(element);
        std::string value;
        if (element.getLengthField() > maxValueInDirectory || !DicomTags::readValue(element, value)) {
            continue;
        }
        _values.push_back(std::move(value));
        entries[i].count = int(_values.back().size() / size_t(entries[i].bits / 8));
        entries[i].data = &_values.back()[0];
    }
    return 0;
}
