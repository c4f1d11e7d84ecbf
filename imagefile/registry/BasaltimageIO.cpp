/*
 * Takes an image through reading or writing. openRead and prepareWrite check the handles and have
 * BasaltformatModuleFind choose a module; when writing, writeHeader must follow before data can
 * count, and end finishes the module and closes the file. loadProperties fills _extents, whose
 * last element is the number of planes, and _sampleSize from the image set. Tags copied from a
 * base image are listed in the image set while their buffers belong to this object, so
 * removeCopiedTags takes the entries out before it frees the buffers.
 */
#include "BasaltimageIO.h"

#include "BasaltblockShape.h"
#include "BasaltfileHandleBase.h"
#include "BasaltformatModuleFind.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace {

/// More would not even have an address. Headers say anything.
const double maxSamples = double(INT64_MAX / 16);

/// Whether a value is above another one, as samples of that type and depth.
bool isAbove(int value, int other, int dataType, int bitDepth)
{
    // Values come as int, so an unsigned sample of 32 bits beyond INT32_MAX looks negative: -1 is
    // 4294967295 and thus above 1. Smaller depths fit into an int.
    const bool isUnsigned = dataType == kBasaltdataUnsigned && bitDepth == 32;
    return isUnsigned ? uint32_t(value) > uint32_t(other) : value > other;
}

} // namespace

BasaltimageIO::~BasaltimageIO()
{
    // This needs the image set, so it comes before the set may be deleted.
    removeCopiedTags();
    if (!_ownsObjects) {
        return;
    }
    // The module was given the sets and the file, so it goes before them.
    _module.reset();
    BasaltdeleteImageParset(_imageSet);
    BasaltdeleteFormatParset(_formatSet);
    BasaltcloseDeleteFile(_file);
}

int BasaltimageIO::checkParsets(
    Basalthandle file, Basalthandle imageSet, Basalthandle formatSet, int accessMode, int accessError)
{
    int error = check(imageSet, ImageParset);
    if (!error) {
        error = check(formatSet, FormatParset);
    }
    if (!error) {
        error = check(file, FileHandle);
    }
    // The cast relies on check having found a file handle, so the order of these tests matters.
    if (!error && static_cast<BasaltfileHandleBase*>(file)->getAccessMode() != accessMode) {
        error = accessError;
    }
    if (error) {
        return error;
    }
    // The members are set only when all checks have passed, so a refused handle is not kept.
    _imageSet = imageSet;
    _formatSet = formatSet;
    _file = static_cast<BasaltfileHandleBase*>(file);
    return 0;
}

int BasaltimageIO::openRead(Basalthandle file, Basalthandle imageSet, Basalthandle formatSet)
{
    int error = checkParsets(file, imageSet, formatSet, kBasaltaccessRead, kBasalterrNoReadAccess);
    if (error) {
        return error;
    }
    error = _file->open();
    if (!error) {
        BasaltformatModuleFind finder(_imageSet, _formatSet);
        error = finder.findForRead(*_file);
        _module = finder.takeModule();
    }
    // The flags are looked up after the search, since the chosen module may have changed the
    // format set while it read the header.
    if (!error && BasalttestFormatFlags(_formatSet, kBasaltfmtFlagReadDirectory)) {
        error = readTagList();
    }
    if (!error && !BasalttestFormatFlags(_formatSet, kBasaltfmtFlagHeaderOnly)) {
        error = loadProperties();
        // Files without an image have tags, too.
        if (BasalttestFormatFlags(_formatSet, kBasaltfmtFlagNoImage)) {
            error = 0;
        }
    }
    if (error) {
        // The module goes first, as it still refers to the open file.
        _module.reset();
        _file->close();
    }
    return error;
}

int BasaltimageIO::readTagList()
{
    int count = 0;
    // The first call has no buffer and only asks for the number of tags; the second one fills them
    // in.
    if (const int error = _module->getTagList(nullptr, 0, &count, nullptr, 0)) {
        return error;
    }
    Ints tags(size_t(std::max(count, 0)));
    const int error = count > 0 ? _module->getTagList(nullptr, count, &count, tags.data(), 0) : 0;
    return error ? error : BasaltsetImageTagList(_imageSet, int(tags.size()), tags.data());
}

int BasaltimageIO::prepareWrite(Basalthandle file, Basalthandle imageSet, Basalthandle formatSet)
{
    // Must be set before loadProperties, which checks minimum and maximum only for writing.
    _isWriting = true;
    int error = checkParsets(file, imageSet, formatSet, kBasaltaccessWrite, kBasalterrNoWriteAccess);
    if (!error) {
        error = loadProperties();
    }
    if (error) {
        return error;
    }
    BasaltformatModuleFind finder(_imageSet, _formatSet);
    error = finder.findForWrite();
    _module = finder.takeModule();
    // The module was kept in this case. What remains is to set up the conversion from the image's
    // colour space to the alternative one. The index of the planes in _extents is passed too: 2
    // for an image of two dimensions.
    if (error == kBasalterrAlternativeColorSpace) {
        int from = 0, to = 0, bitDepth = 0;
        error = BasaltgetImageColorSpace(_imageSet, &from);
        if (!error) {
            error = BasaltgetImageAltColor(_imageSet, &to);
        }
        if (!error) {
            error = BasaltgetImageBitDepth(_imageSet, &bitDepth);
        }
        if (!error) {
            error = BasaltcolorConversion::create(_colorConversion, from, to, int(_extents.size()) - 1, bitDepth);
        }
    }
    // Comes last because the base image's module entry is compared with the one chosen here.
    return error ? error : copyBaseTags();
}

/// Extents, planes and sample size. Refuses an image that has none.
int BasaltimageIO::loadProperties()
{
    int dimensions = 0;
    int error = BasaltgetImageDim(_imageSet, &dimensions);
    if (error) {
        return error;
    }
    if (dimensions < 1 || dimensions > BasaltblockShape::maxImageDimensions) {
        return kBasalterrBadDimension;
    }
    // One element more than there are dimensions, for the planes.
    Ints extents(size_t(dimensions) + 1);
    int colorSpace = 0, minPlanes = 0, dataType = 0, bitDepth = 0, sampleSize = 0;
    if ((error = BasaltgetImageSizeN(_imageSet, dimensions, nullptr, extents.data()))) {
        return error;
    }
    // The last element is left out, as the planes are still 0 here. They are checked against
    // minPlanes below.
    if (*std::min_element(extents.begin(), extents.end() - 1) < 1) {
        return kBasalterrBadSize;
    }
    if ((error = BasaltgetImagePlanes(_imageSet, &extents.back())) ||
        (error = BasaltgetImageColorSpace(_imageSet, &colorSpace)) ||
        (error = BasaltgetMinPlanes(colorSpace, &minPlanes))) {
        return error;
    }
    if (extents.back() < minPlanes) {
        return kBasalterrTooFewPlanes;
    }
    // The start value 1.0 makes the product a double, which can't wrap around: three extents of
    // 2^31 - 1 already give about 2^93, far more than an int64_t holds.
    if (std::accumulate(extents.begin(), extents.end(), 1.0, std::multiplies<>()) > maxSamples) {
        return kBasalterrBadSize;
    }
    if ((error = BasaltgetImageDataType(_imageSet, &dataType)) ||
        (error = BasaltgetImageBitDepth(_imageSet, &bitDepth)) ||
        (error = BasaltgetSampleSize(bitDepth, &sampleSize))) {
        return error;
    }
    // Nothing is stored until all values have been read. writeHeader takes empty _extents as a
    // sign that this didn't happen.
    _extents = extents;
    _sampleSize = sampleSize;
    return _isWriting && dataType != kBasaltdataFloat ? checkMinMax(dataType, bitDepth) : 0;
}

int BasaltimageIO::checkMinMax(int dataType, int bitDepth) const
{
    int pairs = 0;
    // A set without these values, or one that can't give them, has nothing to check.
    if (BasaltgetImageMinMaxN(_imageSet, 0, &pairs, nullptr) != 0 || pairs == 0) {
        return 0;
    }
    // One pair serves the whole image, otherwise there is one for each plane: with 3 planes, 1 or
    // 3 pairs pass and 2 don't.
    if (pairs != 1 && pairs != _extents.back()) {
        return kBasalterrBadMinMaxCount;
    }
    Ints values(size_t(pairs) * 2);
    if (const int error = BasaltgetImageMinMaxN(_imageSet, pairs, nullptr, values.data())) {
        return error;
    }
    int lowest = INT32_MIN, highest = INT32_MAX;
    // With 32 bits an int can't be out of range, so only the order within a pair is checked then.
    if (bitDepth < 32) {
        if (const int error = BasaltgetDataRange(dataType, bitDepth, &lowest, &highest)) {
            return error;
        }
    }
    for (size_t i = 0; i < values.size(); i += 2) {
        // As the pair is in order, comparing its minimum with lowest and its maximum with highest
        // covers both values.
        if (isAbove(values[i], values[i + 1], dataType, bitDepth) ||
            (bitDepth < 32 && (values[i] < lowest || values[i + 1] > highest))) {
            return kBasalterrBadMinMax;
        }
    }
    return 0;
}

/// The tags of the image that this one is made from go into the file too, unless the caller gives them anew.
int BasaltimageIO::copyBaseTags()
{
    Basalthandle handle = nullptr;
    int error = BasaltgetBaseImage(_imageSet, &handle);
    if (error) {
        return error == kBasalterrPropertyNotFound ? 0 : error;
    }
    if ((error = check(handle, ImageIO))) {
        return error;
    }
    BasaltimageIO& base = *static_cast<BasaltimageIO*>(handle);
    // The base must still have its module, which end takes away, and it must come from the same
    // entry, since the copied entries carry that module's own moduleValue.
    if (!base.module() || base.entry() != entry()) {
        return kBasalterrBadImageProperty;
    }

    int count = 0;
    if ((error = base.module()->getTagList(nullptr, 0, &count, nullptr, 1))) {
        return error;
    }
    Ints tags(size_t(std::max(count, 0)));
    if (count > 0 && (error = base.module()->getTagList(nullptr, count, nullptr, tags.data(), 1))) {
        return error;
    }
    int own = 0;
    // A set without a tag directory is no error; own then stays 0.
    error = BasaltgetImageTagDir(_imageSet, 0, &own, nullptr);
    if (error && error != kBasalterrPropertyNotFound) {
        return error;
    }
    BasaltVector<BasalttagDirEntry> entries(static_cast<size_t>(own));
    if (own > 0 && (error = BasaltgetImageTagDir(_imageSet, own, nullptr, entries.data()))) {
        return error;
    }
    // With room for all tags made here, the push_back calls in copyBaseTag need no memory, so a
    // buffer just released to _copiedTags can't get lost.
    entries.reserve(entries.size() + tags.size());
    _copiedTags.reserve(tags.size());
    Ints ownTags;
    for (const BasalttagDirEntry& one : entries) {
        ownTags.push_back(one.tag);
    }
    // Sorted for the binary search, which keeps a tag of the caller from being replaced by the
    // base's.
    std::sort(ownTags.begin(), ownTags.end());
    for (const int tag : tags) {
        if (!std::binary_search(ownTags.begin(), ownTags.end(), tag) &&
            (error = copyBaseTag(*base.module(), tag, entries))) {
            return error;
        }
    }
    // When nothing was copied, the caller's directory is left untouched.
    return _copiedTags.empty() ? 0 : BasaltsetImageTagDir(_imageSet, int(entries.size()), entries.data());
}

/// Leaves out a tag that cannot be read.
int BasaltimageIO::copyBaseTag(BasaltmoduleBase& base, int tag, BasaltVector<BasalttagDirEntry>& entries)
{
    BasalttagDirEntry entry{tag, 0, 0, 0, 0, 0, nullptr};
    if (base.getTagSize(nullptr, tag, &entry.count, &entry.type, &entry.bits, &entry.moduleValue, &entry.formatType) !=
        0) {
        return 0;
    }
    // Bits are rounded up to whole bytes for each element: 10 elements of 12 bits take 2 * 10 = 20
    // bytes.
    const int64_t size = (int64_t(entry.bits) + 7) / 8 * entry.count;
    // The upper limit lets the size pass as an int, even with the extra byte added below.
    if (entry.bits < 0 || size < 0 || size >= INT32_MAX) {
        return 0;
    }
    BasaltBuffer data(static_cast<char*>(Basaltnew(size_t(size) + 1)));
    int done = 0;
    if (base.getTagData(nullptr, tag, int(size), &done, data.get()) != 0) {
        return 0;
    }
    // The reported length is forced into the buffer's range and the rest is zeroed, including the
    // extra byte. If 15 of 20 bytes came, the last 6 of 21 are zero, so a text always ends.
    const size_t filled = size_t(std::clamp<int64_t>(done, 0, size));
    std::memset(data.get() + filled, 0, size_t(size) + 1 - filled);
    entry.data = data.get();
    entries.push_back(entry);
    _copiedTags.push_back({tag, data.release()});
    return 0;
}

void BasaltimageIO::removeCopiedTags()
{
    if (_copiedTags.empty()) {
        return;
    }
    int count = 0;
    // The caller may have deleted the image set in the meantime, so its handle is checked again.
    if (check(_imageSet, ImageParset) == 0 && BasaltgetImageTagDir(_imageSet, 0, &count, nullptr) == 0 && count > 0) {
        // The vectors can throw, and the destructor, which also calls this, must not let an
        // exception out.
        Basaltguard([&] {
            BasaltVector<BasalttagDirEntry> entries(static_cast<size_t>(count));
            BasaltgetImageTagDir(_imageSet, count, nullptr, entries.data());
            BasaltVector<void*> copies;
            for (const CopiedTag& copy : _copiedTags) {
                copies.push_back(copy.data);
            }
            std::sort(copies.begin(), copies.end());
            // Compares the data pointers and not the tags, so an entry that the caller has since
            // set under the same tag stays.
            const auto isCopy = [&](const BasalttagDirEntry& one) {
                return std::binary_search(copies.begin(), copies.end(), one.data);
            };
            entries.erase(std::remove_if(entries.begin(), entries.end(), isCopy), entries.end());
            return BasaltsetImageTagDir(_imageSet, int(entries.size()), entries.data());
        });
    }
    for (const CopiedTag& copy : _copiedTags) {
        Basaltdelete(copy.data);
    }
    // end and the destructor both come here; the empty list makes the second call do nothing.
    _copiedTags.clear();
}

int BasaltimageIO::writeHeader()
{
    if (!_module || _extents.empty() || !_file || !_isWriting) {
        return kBasalterrNotInitialized;
    }
    if (const int error = _file->open()) {
        return error;
    }
    _isFileOpened = true;
    // Incomplete until end has counted the units, so a write that stops early keeps the mark.
    _file->setIncomplete(true);
    _module->setFileHandle(_file);
    const int error = _module->writeHeader();
    _isHeaderWritten = !error;
    if (error) {
        _file->fail();
    }
    return error;
}

int BasaltimageIO::end()
{
    if (!_module || !_file) {
        return kBasalterrNotInitialized;
    }
    int error = 0;
    if (_isWriting) {
        // Blocks in any order may have come twice, but too few are too few.
        const bool isIncomplete = _isRandom ? _unitsWritten < totalUnits() : _nextUnit != totalUnits();
        // In order, too many units are as wrong as too few. In random order, 12 writes for 10
        // units pass, as some may be repeats. The module is told before endWrite, while it can
        // still act on it.
        if (_isHeaderWritten && !_isRandom && isIncomplete) {
            _module->setCondition(BasaltmoduleBase::ImageIncomplete);
        }
        _file->setIncomplete(isIncomplete);
        // Without a header, or after an earlier write error, endWrite is skipped and that error is
        // reported.
        error = _isHeaderWritten ? _writeError : int(kBasalterrNotInitialized);
        if (!error) {
            error = Basaltguard([&] { return _module->endWrite(); });
        }
        // The copied tags have to last through endWrite, where the module may still use them.
        removeCopiedTags();
        if (BasaltisFailure(error) && _isFileOpened) {
            _file->fail();
        }
    } else {
        error = Basaltguard([&] { return _module->endRead(); });
    }
    // The condition is read from the module, so it must be taken before the module goes.
    takeCondition();
    _module.reset();
    // When writing, the file is opened only by writeHeader; without that there is nothing to
    // close.
    const int closeError = _isWriting && !_isFileOpened ? 0 : _file->close();
    // A failure from finishing outranks one from closing, while a code that is no failure gives
    // way to a close error.
    return BasaltisFailure(error) || !closeError ? error : closeError;
}

void BasaltimageIO::takeCondition()
{
    if (_module) {
        _lastCondition = _module->getConditionError();
    }
}
