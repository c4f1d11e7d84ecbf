/*
 * Turns numbers, texts and type codes into 32-bit little-endian fields and reads them back in the
 * same order. A record is a type code followed by a number, and readRecord throws when the code is
 * not the expected one. Small writes gather in BufferedSink until flush() hands them to the real
 * sink, and Nesting limits the depth per thread.
 */
#include "TagwoodRecords.h"

#include "TagwoodException.h"

#include <algorithm>
#include <cstring>

static_assert(__BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__, "values and records are written as they lie in memory");

namespace Tagwood_Serialization {

void Source::readTypeX(uint32_t expected)
{
    uint32_t type = 0;
    readX(&type, sizeof type);
    if (type != expected) {
        throw Tagwood::Exception("Source::readTypeX", "Wrong type code");
    }
}

void writeNumber(Sink& sink, uint32_t number)
{
    sink.writeX(&number, sizeof number);
}

void writeType(Sink& sink, RecordType type)
{
    writeNumber(sink, uint32_t(type));
}

void writeRecord(Sink& sink, RecordType type, uint32_t number)
{
    const uint32_t record[] = {uint32_t(type), number};
    sink.writeX(record, sizeof record);
}

void writeText(Sink& sink, const std::string& text)
{
    // Text ends at its first 0 byte: "AB\0C" is written with length 2, and readText cuts likewise.
    const uint32_t length = uint32_t(strlen(text.c_str()));
    writeRecord(sink, RecordType::Text, length);
    if (length) {
        sink.writeX(text.data(), length);
    }
}

void readType(Source& source, RecordType type)
{
    source.readTypeX(uint32_t(type));
}

uint32_t readNumber(Source& source)
{
    uint32_t number = 0;
    source.readX(&number, sizeof number);
    return number;
}

uint32_t readRecord(Source& source, RecordType type)
{
    readType(source, type);
    return readNumber(source);
}

std::string readText(Source& source)
{
    const std::vector<uint8_t> bytes = readBytes(source, readRecord(source, RecordType::Text));
    return std::string(bytes.begin(), std::find(bytes.begin(), bytes.end(), 0));
}

std::vector<uint8_t> readBytes(Source& source, uint32_t size)
{
    std::vector<uint8_t> bytes;
    while (bytes.size() < size) {
        const size_t have = bytes.size();
        // A block is 1 MiB, or as much as has arrived if that is more, up to the rest: 5 MiB come
        // as 1, 1, 2 and 1 MiB.
        const size_t block = std::min<size_t>(size - have, std::max<size_t>(have, 1 << 20));
        bytes.resize(have + block);
        source.readX(bytes.data() + have, unsigned(block));
    }
    return bytes;
}

void BufferedSink::writeX(const void* data, unsigned int size)
{
    const size_t limit = 1 << 16;
    // What waits goes out first, so that a piece above 65536 bytes, written past the buffer, keeps
    // its place in the order.
    if (_buffer.size() + size > limit) {
        flush();
    }
    if (size > limit) {
        _sink.writeX(data, size);
        return;
    }
    const uint8_t* bytes = static_cast<const uint8_t*>(data);
    _buffer.insert(_buffer.end(), bytes, bytes + size);
}

void BufferedSink::flush()
{
    if (!_buffer.empty()) {
        _sink.writeX(_buffer.data(), unsigned(_buffer.size()));
    }
    _buffer.clear();
}

thread_local int Nesting::_depth = 0;

void Nesting::check(const char* method) const
{
    if (isTooDeep()) {
        throw Tagwood::Exception(method, "sequences are nested deeper than 256 levels");
    }
}
} // namespace Tagwood_Serialization
