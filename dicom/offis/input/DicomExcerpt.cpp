#include "DicomExcerpt.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

namespace {

const int64_t preambleSize = 132;
const uint32_t metaLengthId = 0x00020000;
const uint32_t transferSyntaxId = 0x00020010;
const uint32_t pixelDataId = 0x7fe00010;
const uint32_t itemId = 0xfffee000;
const uint32_t itemEndId = 0xfffee00d;
const uint32_t sequenceEndId = 0xfffee0dd;
const uint32_t undefinedLength = 0xffffffff;

uint32_t numberAt(const unsigned char* bytes)
{
    return uint32_t(bytes[0] | bytes[1] << 8 | bytes[2] << 16) | uint32_t(bytes[3]) << 24;
}

uint32_t idAt(const unsigned char* bytes)
{
    return numberAt(bytes) << 16 | numberAt(bytes) >> 16;
}

bool isListed(std::string_view list, const unsigned char* representation)
{
    const std::string_view name(reinterpret_cast<const char*>(representation), 2);
    for (size_t i = 0; i < list.size(); i += 3) {
        if (list.substr(i, 2) == name) {
            return true;
        }
    }
    return false;
}

/// Walks through a file. An end of -1 stands for whatever is not as it should be.
class Walk
{
public:
    explicit Walk(DicomInput& file) : _file(file), _size(file.size()) {}

    bool read(int64_t at, int64_t count) { return _file.read(reinterpret_cast<char*>(_bytes), count, at) == count; }
    uint32_t id() const { return idAt(_bytes); }

    int64_t endOfElement(int64_t at, int depth = 0)
    {
        if (!read(at, 8)) {
            return -1;
        }
        const uint32_t element = id();
        const bool isSequence = isListed("SQ", _bytes + 4);
        uint32_t length = 0;
        if (isListed("AE AS AT CS DA DS DT FD FL IS LO LT PN SH SL SS ST TM UI UL US", _bytes + 4)) {
            length = numberAt(_bytes + 4) >> 16;
            at += 8;
        } else if (isSequence || isListed("OB OD OF OL OV OW SV UC UN UR UT UV", _bytes + 4)) {
            if (!read(at + 8, 4)) {
                return -1;
            }
            length = numberAt(_bytes);
            at += 12;
        } else {
            return -1;
        }
        if (length != undefinedLength && (length % 2 != 0 || length > _size - at)) {
            return -1;
        }
        if (isSequence) {
            return endOfSequence(at, length, depth + 1);
        }
        return length != undefinedLength ? at + length : element == pixelDataId && depth == 0 ? _size : -1;
    }

    /// DCMTK goes by the length that the first element states.
    bool endsMetaHeader(const DicomSpan& first, int64_t end)
    {
        return first.id == metaLengthId && first.end - first.start == 12 && read(first.start + 8, 4) &&
               numberAt(_bytes) == end - first.end;
    }

    bool hasUsualSyntax(const DicomSpan& span)
    {
        const int64_t size = span.end - span.start - 8;
        char text[64];
        if (size < 0 || size > int64_t(sizeof text) || _file.read(text, size, span.start + 8) != size) {
            return false;
        }
        const std::string uid(text, strnlen(text, size_t(size)));
        const std::string all = "1.2.840.10008.1.2.";
        return uid == all + "1" || uid == all + "5" || uid.compare(0, all.size() + 2, all + "4.") == 0;
    }

private:
    /// DCMTK goes by the lengths of what is inside, so these must agree with those outside.
    int64_t endOfSequence(int64_t at, uint32_t length, int depth)
    {
        const int64_t end = length == undefinedLength ? _size : at + length;
        while (at < end && depth < 16 && read(at, 8)) {
            at += 8;
            if (id() == sequenceEndId && length == undefinedLength) {
                return at;
            }
            if (id() != itemId || (at = endOfItem(at, numberAt(_bytes + 4), depth)) < 0) {
                return -1;
            }
        }
        return length != undefinedLength && at == end ? end : -1;
    }

    int64_t endOfItem(int64_t at, uint32_t length, int depth)
    {
        const int64_t end = length == undefinedLength ? _size : at + length;
        while (at >= 0 && at < end && read(at, 8)) {
            if (id() == itemEndId && length == undefinedLength) {
                return at + 8;
            }
            at = endOfElement(at, depth);
        }
        return length != undefinedLength && at == end ? end : -1;
    }

    DicomInput& _file;
    const int64_t _size;
    unsigned char _bytes[8] = {};
};
} // namespace

std::vector<DicomSpan> spansOf(DicomInput& file)
{
    std::vector<DicomSpan> spans;
    char mark[4];
    if (file.read(mark, sizeof mark, preambleSize - 4) != sizeof mark || std::memcmp(mark, "DICM", 4) != 0) {
        return {};
    }
    Walk walk(file);
    bool hasUsualSyntax = false;
    for (int64_t at = preambleSize; at < file.size();) {
        if (file.skipPadding(at) == file.size()) {
            break;
        }
        if (!walk.read(at, 8)) {
            return {};
        }
        const uint32_t id = walk.id();
        const int64_t end = walk.endOfElement(at);
        if (end < 0 || (!spans.empty() && id <= spans.back().id)) {
            return {};
        }
        spans.push_back({id, at, end});
        hasUsualSyntax |= id == transferSyntaxId && walk.hasUsualSyntax(spans.back());
        at = end;
    }
    const auto dataSet =
        std::find_if(spans.begin(), spans.end(), [](const DicomSpan& span) { return span.id >> 16 > 2; });
    const bool isUsual = hasUsualSyntax && dataSet != spans.end() && walk.endsMetaHeader(spans.front(), dataSet->start);
    return isUsual ? spans : std::vector<DicomSpan>();
}

DicomExcerpt::DicomExcerpt(const std::shared_ptr<DicomInput>& file, const std::vector<DicomSpan>& spans) : _file(file)
{
    _pieces.push_back({0, 0, preambleSize});
    for (const DicomSpan& span : spans) {
        Piece& last = _pieces.back();
        const int64_t size = span.end - span.start;
        if (last.start + last.size == span.start) {
            last.size += size;
        } else {
            _pieces.push_back({last.position + last.size, span.start, size});
        }
    }
    _size = _pieces.back().position + _pieces.back().size;
}

int64_t DicomExcerpt::readFile(char* buffer, int64_t length, int64_t position)
{
    auto piece = std::upper_bound(
        _pieces.begin(), _pieces.end(), position, [](int64_t at, const Piece& other) { return at < other.position; });
    int64_t done = 0;
    for (--piece; done < length && piece != _pieces.end(); ++piece) {
        const int64_t inside = position + done - piece->position;
        const int64_t wanted = std::min(length - done, piece->size - inside);
        const int64_t count = _file->read(buffer + done, wanted, piece->start + inside);
        done += count;
        if (count < wanted) {
            break;
        }
    }
    return done;
}
