#include "OffisHeader.h"

#include <boost/make_shared.hpp>

#include <algorithm>

namespace Tagwood_OFFIS {

using namespace Tagwood;

namespace {

const int64_t usualBytes = 1 << 15;
const int64_t mostBytes = 1 << 20;
const uint32_t pixelGroups = 0x7fe00000;
/// Transfer syntax, character set and pixel representation.
const uint32_t idsForReading[] = {0x00020010, 0x00080005, 0x00280103};

bool isForReading(uint32_t id)
{
    return std::find(std::begin(idsForReading), std::end(idsForReading), id) != std::end(idsForReading);
}

/// Whether it names the owner of private tags in its group. That name may stand in remarks on them.
bool isOwner(uint32_t id)
{
    const uint32_t element = id & 0xffff;
    return id >> 16 & 1 && element >= 0x10 && element <= 0xff;
}

/// Up to the pixels.
int64_t sizeOfHeader(const std::vector<DicomSpan>& spans)
{
    const auto pixels =
        std::find_if(spans.begin(), spans.end(), [](const DicomSpan& span) { return span.id >= pixelGroups; });
    return pixels == spans.begin() ? 0 : std::prev(pixels)->end;
}

/// The tag with an id that is higher than those asked for before.
boost::shared_ptr<Tag> nextTag(const Tree::TagMap& tags, Tree::TagMap::const_iterator& at, const TagId& id)
{
    while (at != tags.end() && at->first < id) {
        ++at;
    }
    return at != tags.end() && at->first == id ? at->second : boost::shared_ptr<Tag>();
}
} // namespace

/// Both the elements and the tags must be of the bytes held, even if somebody writes to the file meanwhile: the next
/// file is compared with the bytes and gets the tags.
OffisHeader::OffisHeader(DicomInput& file)
{
    const std::string* bytes = &file.holdStart(usualBytes);
    _spans = spansOf(file);
    int64_t size = sizeOfHeader(_spans);
    if (size > usualBytes && size <= mostBytes) {
        bytes = &file.holdStart(size);
        _spans = spansOf(file);
        size = sizeOfHeader(_spans);
    }
    if (size <= int64_t(bytes->size())) {
        _bytes.assign(*bytes, 0, size_t(size));
    }
}

/// Empty behind the header.
std::string_view OffisHeader::bytesOf(const DicomSpan& span) const
{
    return span.end > int64_t(_bytes.size())
               ? std::string_view()
               : std::string_view(_bytes).substr(size_t(span.start), size_t(span.end - span.start));
}

std::vector<DicomSpan> OffisHeader::changesFrom(const OffisHeader& before)
{
    std::vector<DicomSpan> changes;
    std::vector<DicomSpan> owners; // in this group, where nothing has changed so far
    _isKnown.clear();
    ptrdiff_t numAlike = 0;
    auto other = before._spans.begin();
    for (const DicomSpan& span : _spans) {
        while (other != before._spans.end() && other->id < span.id) {
            ++other;
        }
        const std::string_view bytes = bytesOf(span);
        const bool isKnown =
            !bytes.empty() && other != before._spans.end() && other->id == span.id && before.bytesOf(*other) == bytes;
        _isKnown.push_back(isKnown);
        numAlike += isKnown && isForReading(span.id);
        if (!owners.empty() && owners.back().id >> 16 != span.id >> 16) {
            owners.clear();
        }
        if (isKnown && isOwner(span.id)) {
            owners.push_back(span);
        } else if (!isKnown || span.id >> 16 == 2 || isForReading(span.id)) {
            changes.insert(changes.end(), owners.begin(), owners.end());
            owners.clear();
            changes.push_back(span);
        }
    }
    const auto countForReading = [](const std::vector<DicomSpan>& spans) {
        return std::count_if(spans.begin(), spans.end(), [](const DicomSpan& span) { return isForReading(span.id); });
    };
    const bool areAlike = countForReading(_spans) == numAlike && countForReading(before._spans) == numAlike;
    return isComparable() && areAlike ? changes : std::vector<DicomSpan>();
}

boost::shared_ptr<Tree> OffisHeader::complete(Tree& changes, const OffisHeader& before) const
{
    const auto tree = boost::make_shared<Tree>();
    tree->setDict(changes.getDict());
    tree->tags().reserve(_spans.size());
    auto change = changes.tags().cbegin();
    auto known = before._tags.begin();
    for (size_t i = 0; i < _spans.size(); ++i) {
        const TagId id(_spans[i].id);
        // Not every element becomes a tag.
        if (const auto tag = _isKnown[i] ? nextTag(before._tags, known, id) : nextTag(changes.tags(), change, id)) {
            tree->addTag(id, tag);
        }
    }
    return tree;
}
} // namespace Tagwood_OFFIS
