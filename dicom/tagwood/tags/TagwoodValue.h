#pragma once

#include "TagwoodSerialization.h"

#include <iosfwd>

namespace Tagwood {

/// The bytes of one value as its tag stores them. Null when there are none.
class TAGWOOD_EXPORT Value : public Tagwood_Serialization::Serializable, public Tagwood_Serialization::Deserializable
{
public:
    Value() = default;
    /// That many zero bytes.
    explicit Value(uint32_t size);
    Value(uint32_t size, const uint8_t* bytes);
    Value(const Value& other);
    Value(Value&& other) noexcept;
    Value& operator=(const Value& other);
    Value& operator=(Value&& other) noexcept;
    ~Value() override { purge(); }

    uint32_t size() const { return _size; }
    const uint8_t* data() const { return isInline() ? (_capacity ? _bytes : nullptr) : _buffer; }
    uint8_t* data() { return isInline() ? (_capacity ? _bytes : nullptr) : _buffer; }
    bool isNull() const { return _size == 0; }

    /// Makes the value null and frees its buffer.
    void purge();
    /// Keeps the bytes while the buffer is large enough, else the value becomes all zero.
    void setSize(uint32_t size);
    void setData(uint32_t size, const uint8_t* bytes);
    /// The characters and a zero byte.
    void setData(const std::string& text);

    bool operator==(const Value& other) const;
    bool operator!=(const Value& other) const { return !(*this == other); }

    void toStream(std::ostream& stream) const;
    void fromStream(std::istream& stream);
    void serializeX(Tagwood_Serialization::Sink& sink) const override;
    void deserializeX(Tagwood_Serialization::Source& source) override;

private:
    bool isInline() const { return _capacity <= sizeof(_bytes); }
    void allocate(uint32_t size);
    void take(Value& other);

    uint32_t _size = 0;
    uint32_t _capacity = 0;
    // Most values are short and need no memory of their own.
    union {
        uint8_t* _buffer;
        uint8_t _bytes[16];
    };
};
} // namespace Tagwood
