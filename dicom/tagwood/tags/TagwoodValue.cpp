/*
 * Keeps up to 16 bytes inside the object and more in a heap buffer; the capacity alone tells which
 * member of the union is in use. Copies and readers fill a value through setData or allocate,
 * while moves hand the storage over. Size and capacity become zero together, and then data() gives
 * null. Stream and record each have a writer and a reader that must agree on the order of the
 * fields.
 */
#include "TagwoodValue.h"

#include "TagwoodException.h"
#include "TagwoodRecords.h"
#include "TagwoodUtils.h"

#include <cstring>
#include <istream>
#include <new>

using Tagwood_Serialization::RecordType;

namespace Tagwood {

Value::Value(uint32_t size)
{
    allocate(size);
}

Value::Value(uint32_t size, const uint8_t* bytes)
{
    setData(size, bytes);
}

Value::Value(const Value& other) : Serializable(), Deserializable()
{
    setData(other._size, other.data());
}

Value::Value(Value&& other) noexcept
{
    take(other);
}

Value& Value::operator=(const Value& other)
{
    if (this != &other) {
        setData(other._size, other.data());
    }
    return *this;
}

Value& Value::operator=(Value&& other) noexcept
{
    if (this != &other) {
        purge();
        take(other);
    }
    return *this;
}

// Frees nothing of its own, so the caller must be new or purged. The memcpy carries over whichever
// union member is in use, bytes or pointer. With capacity 0 the other value counts as inline, and
// its destructor leaves the buffer to this one.
void Value::take(Value& other)
{
    _size = other._size;
    _capacity = other._capacity;
    memcpy(_bytes, other._bytes, sizeof _bytes);
    other._size = other._capacity = 0;
}

void Value::purge()
{
    if (!isInline()) {
        delete[] _buffer;
    }
    _size = _capacity = 0;
}

void Value::allocate(uint32_t size)
{
    // Purged first, so that a failed allocation leaves a null value and no dangling pointer.
    purge();
    if (size > sizeof _bytes) {
        uint8_t* buffer = new (std::nothrow) uint8_t[size]();
        if (!buffer) {
            throw Exception("Value::allocate", "out of memory");
        }
        _buffer = buffer;
    } else {
        memset(_bytes, 0, sizeof _bytes);
    }
    _size = _capacity = size;
}

// The capacity stays when a value shrinks: with 20 bytes held, setSize(10) and then setSize(18)
// bring the old bytes 10 to 17 back, while setSize(21) starts anew with 21 zeros.
void Value::setSize(uint32_t size)
{
    if (size > _capacity) {
        allocate(size);
    } else if (size == 0) {
        purge();
    } else {
        _size = size;
    }
}

void Value::setData(uint32_t size, const uint8_t* bytes)
{
    setSize(size);
    if (size && bytes) {
        memcpy(data(), bytes, size);
    }
}

void Value::setData(const std::string& text)
{
    // The zero byte counts in the size: "ab" makes 3 bytes.
    setData(uint32_t(text.size() + 1), reinterpret_cast<const uint8_t*>(text.c_str()));
}

bool Value::operator==(const Value& other) const
{
    return _size == other._size && (_size == 0 || memcmp(data(), other.data(), _size) == 0);
}

void Value::toStream(std::ostream& stream) const
{
    Tagwood_Utils::toStream(stream, _capacity);
    Tagwood_Utils::toStream(stream, _size);
    Tagwood_Utils::toStream(stream, !isNull());
    Tagwood_Utils::toStream(stream, data(), _size);
}

void Value::fromStream(std::istream& stream)
{
    purge();
    uint32_t capacity = 0;
    uint32_t size = 0;
    bool holdsData = false;
    Tagwood_Utils::fromStream(stream, capacity);
    Tagwood_Utils::fromStream(stream, size);
    Tagwood_Utils::fromStream(stream, holdsData);
    if (!holdsData) {
        return;
    }
    // The size may be a lie: memory is taken as the bytes come in.
    std::string bytes;
    while (stream && bytes.size() < size) {
        const size_t have = bytes.size();
        // Grows by 1 MiB at first, then doubles: a size of 3 MiB is read in steps to 1, 2 and 3
        // MiB. A stream that ends early stops the loop, and the value stays null.
        bytes.resize(have + std::min<size_t>(size - have, std::max<size_t>(have, 1 << 20)));
        Tagwood_Utils::fromStream(stream, &bytes[have], unsigned(bytes.size() - have));
    }
    if (stream) {
        setData(size, reinterpret_cast<const uint8_t*>(bytes.data()));
    }
}

void Value::serializeX(Tagwood_Serialization::Sink& sink) const
{
    writeRecord(sink, RecordType::UInt, _size);
    writeRecord(sink, RecordType::UInt, _capacity);
    if (_size) {
        sink.writeX(data(), _size);
    }
}

void Value::deserializeX(Tagwood_Serialization::Source& source)
{
    purge();
    const uint32_t size = readRecord(source, RecordType::UInt);
    readRecord(source, RecordType::UInt); // the capacity that it had
    // Up to 1 MiB is allocated on the word of the record. Beyond that the value allocates after
    // readBytes has delivered the bytes.
    if (size <= 1 << 20) {
        allocate(size);
        if (size) {
            source.readX(data(), size);
        }
    } else {
        setData(size, readBytes(source, size).data());
    }
}
} // namespace Tagwood
