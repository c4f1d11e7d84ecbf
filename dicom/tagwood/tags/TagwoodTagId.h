#pragma once

#include "TagwoodSerialization.h"

#include <boost/shared_ptr.hpp>

#include <iosfwd>

namespace Tagwood {

/// The group of a tag in the high 16 bits, the element in the low ones. Numbers order like tags in files.
///
/// Trees have hundreds of tags, whose numbers take a sixth of the room of their ids.
class TagNumber
{
public:
    TagNumber() = default;
    explicit TagNumber(uint32_t rawId) : _rawId(rawId) {}

    bool operator==(const TagNumber& other) const { return _rawId == other._rawId; }
    bool operator!=(const TagNumber& other) const { return _rawId != other._rawId; }
    bool operator<(const TagNumber& other) const { return _rawId < other._rawId; }
    bool operator>(const TagNumber& other) const { return _rawId > other._rawId; }
    bool operator<=(const TagNumber& other) const { return _rawId <= other._rawId; }
    bool operator>=(const TagNumber& other) const { return _rawId >= other._rawId; }

    uint16_t groupId() const { return uint16_t(_rawId >> 16); }
    uint16_t elementId() const { return uint16_t(_rawId); }
    bool isPrivate() const { return groupId() & 1; }
    uint32_t rawId() const { return _rawId; }
    operator unsigned int() const { return _rawId; }

protected:
    uint32_t _rawId = 0;
};

/// The tag of a DICOM attribute.
class TAGWOOD_EXPORT TagId : public Tagwood_Serialization::Serializable,
                             public Tagwood_Serialization::Deserializable,
                             public TagNumber
{
public:
    TagId() = default;
    explicit TagId(uint32_t rawId) : TagNumber(rawId) {}
    TagId(const TagNumber& number) : TagNumber(number) {}
    TagId(uint16_t group, uint16_t element) : TagNumber(uint32_t(group) << 16 | element) {}
    /// Reads "(0028,0010)", also without parentheses, with blanks or with 0x. Throws without exactly one comma.
    explicit TagId(std::string text);
    TagId(const TagId& other) : Serializable(), Deserializable(), TagNumber(other) {}
    TagId& operator=(const TagId& other)
    {
        _rawId = other._rawId;
        return *this;
    }

    using TagNumber::rawId;
    uint32_t& rawId() { return _rawId; }
    operator unsigned int&() { return _rawId; }

    std::string toString() const;

    static boost::shared_ptr<TagId> create(uint32_t rawId);
    static boost::shared_ptr<TagId> create(uint16_t group, uint16_t element);
    static boost::shared_ptr<TagId> create(const TagId& other);
    static boost::shared_ptr<TagId> create(std::string text);

    void toStream(std::ostream& stream) const;
    void fromStream(std::istream& stream);
    void serializeX(Tagwood_Serialization::Sink& sink) const override;
    void deserializeX(Tagwood_Serialization::Source& source) override;
};
} // namespace Tagwood
