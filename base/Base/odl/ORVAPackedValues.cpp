/*
 * Packs many texts one after the other into a single byte array and reads one back by its offset.
 * append picks the shortest of three layouts: a length byte with Latin-1, a long header with
 * Latin-1, or a long header with big-endian UTF-16. takeBytes ends the filling, and read tells the
 * layouts apart by the first byte.
 */
#include "ORVAPackedValues.h"

#include <algorithm>
#include <cstring>

// A value begins with a byte: the number of its Latin-1 characters, or one of two marks that a 32-bit number of bytes
// follows.

namespace {

constexpr uint8_t longLatin1Mark = 0xFE;
constexpr uint8_t utf16Mark = 0xFF;
constexpr int longHeaderSize = 1 + sizeof(int32_t);
constexpr int mostPackedBytes = 1 << 30;

/// False when a character is none of Latin-1.
bool toLatin1(const ORVAPackedInput::Text& value, char* latin1)
{
    // Gathers the high bytes of all characters, so one test at the end suffices. What was written
    // before a failure is overwritten by the next layout.
    char highBytes = 0;
    for (int i = 0; i < value.size; i += 2) {
        highBytes |= value.begin[i];
        *latin1++ = value.begin[i + 1];
    }
    return highBytes == 0;
}

char* writeLongHeader(char* at, uint8_t mark, int32_t size)
{
    *at = static_cast<char>(mark);
    // Copied bytewise, as the number may lie at an odd address.
    std::memcpy(at + 1, &size, sizeof size);
    return at + longHeaderSize;
}

} // namespace

ORVAPackedValues::ORVAPackedValues(int64_t inputSize)
    : _bytes(static_cast<int>(std::clamp<int64_t>(inputSize, 1, mostPackedBytes)), Qt::Uninitialized)
{
}

uint32_t ORVAPackedValues::append(const ORVAPackedInput::Text& value)
{
    // Asks for room for the longest layout, since the shorter ones are tried in place.
    if (value.size > _bytes.size() - longHeaderSize - _size) {
        return 0;
    }
    const uint32_t offset = static_cast<uint32_t>(_size);
    char* const header = _bytes.data() + _size;
    const int length = value.size / 2;
    // Lengths 0 to 253 fit into the first byte. "abc" arrives as 6 bytes and takes 4.
    if (length < longLatin1Mark && toLatin1(value, header + 1)) {
        *header = static_cast<char>(length);
        _size += 1 + length;
    } else if (toLatin1(value, header + longHeaderSize)) {
        writeLongHeader(header, longLatin1Mark, length);
        _size += longHeaderSize + length;
    } else {
        std::memcpy(writeLongHeader(header, utf16Mark, value.size), value.begin, static_cast<size_t>(value.size));
        _size += longHeaderSize + value.size;
    }
    return offset;
}

QByteArray ORVAPackedValues::takeBytes()
{
    _bytes.resize(_size);
    _bytes.squeeze();
    return _bytes;
}

QString ORVAPackedValues::read(const QByteArray& bytes, uint32_t offset)
{
    // The offset must be one that append returned for these bytes, and not 0.
    const char* const at = bytes.constData() + offset;
    const uint8_t mark = static_cast<uint8_t>(*at);
    if (mark < longLatin1Mark) {
        return QString::fromLatin1(at + 1, mark);
    }
    int32_t size = 0;
    std::memcpy(&size, at + 1, sizeof size);
    const char* const value = at + longHeaderSize;
    return mark == utf16Mark ? ORVAPackedInput::Text{value, size}.toString() : QString::fromLatin1(value, size);
}
