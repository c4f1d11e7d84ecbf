#include "DicomTagList.h"

#include "DicomTexts.h"
#include "ElemdictFormat.h"

#include <algorithm>
#include <climits>
#include <cstdint>
#include <cstring>
#include <utility>

namespace {

constexpr int characterSetKey = 0x00080005;
constexpr int patientNameKey = 0x00100010;
constexpr int patientIdKey = 0x00100020;
constexpr int birthDateKey = 0x00100030;

/// As whole numbers, floats or doubles.
bool isPixelData(int key)
{
    return key == 0x7FE00010 || key == 0x7FE00008 || key == 0x7FE00009;
}

/// Scanners write up to hundreds of kilobytes of them into each slice, which only their own programs can read.
bool isPrivateBinary(const BasalttagDirEntry& entry)
{
    const bool isPrivate = entry.tag & 0x10000;
    const std::string representation = {char(entry.formatType), char(entry.formatType >> 8)};
    return isPrivate && (representation == "OB" || representation == "OW" || representation == "UN");
}

bool isDeletionMarker(const DicomTag& tag)
{
    return tag.getSize() == -1;
}

size_t byteCountOf(const BasalttagDirEntry& entry)
{
    return size_t(std::max<int64_t>(0, (int64_t(entry.count) * entry.bits + 7) / 8));
}

std::string_view carriedValueOf(const BasalttagDirEntry& entry)
{
    return {static_cast<const char*>(entry.data), entry.data ? byteCountOf(entry) : 0};
}

/// Every value starts where a double can.
size_t roomFor(std::string_view value)
{
    return (value.size() + sizeof(double) - 1) / sizeof(double) * sizeof(double);
}

/// One character for each of the text, not for each of its bytes.
std::string fitForFileName(const std::string& text, size_t lengthLimit)
{
    std::string safe;
    for (const char c : text) {
        if ((c & 0xC0) != 0x80) {
            safe += (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ? c : '_';
        }
    }
    return lengthLimit ? safe.substr(0, lengthLimit) : safe;
}

} // namespace

/// A file as the image file library has it open.
class DicomTagList::File
{
public:
    File() = default;
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    ~File()
    {
        const auto release = [](Basalthandle handle, int (*function)(Basalthandle), const char* call) {
            if (handle) {
                Elemdict::reported(function(handle), call);
            }
        };
        release(_image, BasaltendImageRead, "BasaltendImageRead(image)");
        release(_imageSet, BasaltdeleteImageParset, "BasaltdeleteImageParset(imgParset)");
        release(_formatSet, BasaltdeleteFormatParset, "BasaltdeleteFormatParset(fmtParset)");
        release(_file, BasaltcloseDeleteFile, "BasaltcloseDeleteFile(inFile)");
    }

    /// 0 or an error, never a warning.
    int open(const char* name)
    {
        using Elemdict::reported;
        const Basalthandle format = Elemdict::dicomFormat();
        if (!format) {
            return kBasalterrUnknownFormat;
        }
        const bool isOpen =
            succeeds(reported(BasaltnewImageParset(&_imageSet), "BasaltnewImageParset(&imgParset)")) &&
            succeeds(reported(BasaltnewFormatParset(&_formatSet), "BasaltnewFormatParset(&fmtParset)")) &&
            succeeds(reported(
                BasaltsetFormatFlags(_formatSet, kBasaltfmtFlagNoImage),
                "BasaltsetFormatFlags(fmtParset, kBasaltfmtFlagNoImage )")) &&
            succeeds(BasaltsetFormatName(_formatSet, "DICOM")) &&
            succeeds(BasaltnewFileByName(&_file, name, kBasaltaccessRead)) &&
            succeeds(BasaltnewImageRead(&_image, _file, _imageSet, _formatSet));
        if (!isOpen) {
            return _error;
        }
        // The named format is only the first that is tried.
        if (BasaltgetImageModule(_image) != format) {
            return kBasalterrUnknownFormat;
        }
        int count = 0;
        if (succeeds(BasaltreadImageTagDir(_image, 0, &count, nullptr)) && count > 0) {
            _entries.resize(size_t(count));
            succeeds(BasaltreadImageTagDir(_image, count, nullptr, _entries.data()));
        }
        return _error;
    }

    const std::vector<BasalttagDirEntry>& entries() const { return _entries; }

    std::string characterSet() const
    {
        const auto found = std::find_if(_entries.begin(), _entries.end(), [](const BasalttagDirEntry& entry) {
            return entry.tag == characterSetKey;
        });
        return found == _entries.end() ? std::string() : std::string(carriedValueOf(*found));
    }

    /// A value that the directory doesn't carry; empty when there is none to be had.
    std::string fetch(const BasalttagDirEntry& entry) const
    {
        std::string value(byteCountOf(entry) <= INT_MAX ? byteCountOf(entry) : 0, '\0');
        int length = 0;
        const int result = BasaltgetTagData(_image, entry.tag, int(value.size()), &length, value.data());
        value.resize(BasaltisFailure(result) ? 0 : size_t(length));
        return value;
    }

private:
    bool succeeds(int result)
    {
        _error = BasaltisFailure(result) ? result : 0;
        return !_error;
    }

    Basalthandle _imageSet = nullptr;
    Basalthandle _formatSet = nullptr;
    Basalthandle _file = nullptr;
    Basalthandle _image = nullptr;
    std::vector<BasalttagDirEntry> _entries;
    int _error = 0;
};

DicomTagList::DicomTagList(const DicomTagList* parent) : _parent(parent)
{
    if (_parent) {
        _parent->ref();
    }
}

DicomTagList::DicomTagList(const char* fileName, int count, const int* keys)
{
    init(fileName, count, keys);
}

DicomTagList::DicomTagList(const char* fileName, const std::vector<int>& keys)
{
    // An empty vector's null would ask for all tags.
    const int none = 0;
    init(fileName, int(keys.size()), keys.empty() ? &none : keys.data());
}

DicomTagList::~DicomTagList()
{
    clear();
}

void DicomTagList::clear()
{
    _tags.clear();
    _tagsOfFile.clear();
    _valuesOfFile.clear();
    _fileName.clear();
    if (_parent) {
        std::exchange(_parent, nullptr)->unref();
    }
}

int DicomTagList::init(const char* fileName, int count, const int* keys)
{
    clear();
    _identity = FileIdentity(std::string(fileName));
    File file;
    if (const int error = file.open(fileName)) {
        return error;
    }
    _fileName = fileName;
    readTags(file, std::max(count, 0), keys);
    return 0;
}

void DicomTagList::readTags(const File& file, int count, const int* keys)
{
    const std::string characterSet = file.characterSet();
    const auto isWanted = [&](int key) { return !keys || std::find(keys, keys + count, key) != keys + count; };
    const auto valueOf = [&](const BasalttagDirEntry& entry) {
        const bool isLeftOut = !keys && (isPixelData(entry.tag) || isPrivateBinary(entry));
        return isLeftOut ? std::string_view() : carriedValueOf(entry);
    };
    size_t tagCount = 0, byteCount = 0;
    for (const BasalttagDirEntry& entry : file.entries()) {
        if (isWanted(entry.tag)) {
            ++tagCount;
            byteCount += roomFor(valueOf(entry));
        }
    }
    _tags.reserve(tagCount);
    _tagsOfFile.reserve(tagCount);
    _valuesOfFile.resize(byteCount);
    unsigned char* unused = _valuesOfFile.data();
    for (const BasalttagDirEntry& entry : file.entries()) {
        if (!isWanted(entry.tag)) {
            continue;
        }
        DicomTag& tag = _tagsOfFile.emplace_back(entry.tag, entry.formatType, nullptr);
        if (const std::string_view value = valueOf(entry); !value.empty()) {
            std::memcpy(unused, value.data(), value.size());
            tag._data = unused;
            tag._size = int(value.size());
            unused += roomFor(value);
        } else if (keys && !entry.data) {
            tag.setBytes(file.fetch(entry));
        }
        if (tag.isString() && !DicomTexts::isPlain(tag.bytes())) {
            tag.setBytes(DicomTexts::toUTF8(tag.bytes(), characterSet, tag.getVR()).text);
        }
        _tags.push_back({entry.tag, &tag, nullptr});
    }
    const auto isBefore = [](const Entry& one, const Entry& other) { return one.key < other.key; };
    if (!std::is_sorted(_tags.begin(), _tags.end(), isBefore)) {
        std::stable_sort(_tags.begin(), _tags.end(), isBefore);
    }
}

size_t DicomTagList::placeOf(int key) const
{
    const auto isBefore = [key](const Entry& entry) { return entry.key < key; };
    return size_t(std::partition_point(_tags.begin(), _tags.end(), isBefore) - _tags.begin());
}

void DicomTagList::addTag(DicomTag* tag)
{
    if (!tag) {
        return;
    }
    Entry entry{tag->getKey(), tag, std::unique_ptr<DicomTag>(tag)};
    const auto place = _tags.begin() + ptrdiff_t(placeOf(entry.key));
    if (place != _tags.end() && place->key == entry.key) {
        *place = std::move(entry);
    } else {
        _tags.insert(place, std::move(entry));
    }
}

DicomTag* DicomTagList::addTag(int key, const char* vr, const char* value)
{
    addTag(new DicomTag(key, vr, value));
    return byKeyOwned(key);
}

DicomTag* DicomTagList::addTag(int key, int vr, const char* value)
{
    addTag(new DicomTag(key, vr, value));
    return byKeyOwned(key);
}

void DicomTagList::deleteTag(int key)
{
    addTag(key, nullptr)->setData(-1, nullptr);
}

DicomTagList::SubsetFlag DicomTagList::getSubsetFlag(TagListSubset subset) const
{
    if (_parent && subset != OwnTags) {
        return OverParent;
    }
    return subset == ChangedTags ? Nothing : OwnOnly;
}

const DicomTag* DicomTagList::byKey(int key, TagListSubset subset) const
{
    const SubsetFlag flag = getSubsetFlag(subset);
    if (flag == Nothing) {
        return nullptr;
    }
    if (const size_t place = placeOf(key); place < _tags.size() && _tags[place].key == key) {
        return isDeletionMarker(*_tags[place].tag) ? nullptr : _tags[place].tag;
    }
    return flag == OverParent ? _parent->byKey(key, subset) : nullptr;
}

const DicomTag* DicomTagList::byName(const char* name, TagListSubset subset) const
{
    const int key = DicomTag::getKeyByName(name);
    return key ? byKey(key, subset) : nullptr;
}

void DicomTagList::getKeyList(std::vector<int>& keys, TagListSubset subset, bool withDeleted) const
{
    keys = getKeyList(subset, withDeleted);
}

std::vector<int> DicomTagList::getKeyList(TagListSubset subset, bool withDeleted) const
{
    const SubsetFlag flag = getSubsetFlag(subset);
    std::vector<int> keys;
    if (flag == Nothing) {
        return keys;
    }
    keys.reserve(getNumEntries());
    for (const Entry& entry : _tags) {
        if (withDeleted || !isDeletionMarker(*entry.tag)) {
            keys.push_back(entry.key);
        }
    }
    if (flag == OverParent) {
        for (const int key : _parent->getKeyList(subset, withDeleted)) {
            if (const size_t place = placeOf(key); place == _tags.size() || _tags[place].key != key) {
                keys.push_back(key);
            }
        }
        std::sort(keys.begin(), keys.end());
    }
    return keys;
}

int DicomTagList::compare(const DicomTagList* other, const std::vector<int>& keys, double eps) const
{
    for (const int key : keys) {
        const DicomTag* const own = byKey(key);
        const DicomTag* const others = other->byKey(key);
        if (const int order = own && others ? own->compare(others, eps) : bool(own) - bool(others)) {
            return order;
        }
    }
    return 0;
}

std::string DicomTagList::getPatientIdName(unsigned int lengthLimit, bool shortName) const
{
    const DicomTag* const name = byKey(patientNameKey);
    const DicomTag* const id = byKey(patientIdKey);
    return (name ? fitForFileName(name->getString(), shortName ? 3 : lengthLimit) : "PAT") + '_' +
           (id ? fitForFileName(id->getString(), lengthLimit) : "000");
}

std::string DicomTagList::getPatientsBirthDateAnon() const
{
    const DicomTag* const date = byKey(birthDateKey);
    return (date ? date->getString().substr(0, 4) : "2006") + "0101";
}

void DicomTagList::print(TagListSubset subset) const
{
    for (const int key : getKeyList(subset)) {
        byKey(key)->print();
    }
}
