#include "TagwoodTagId.h"

#include "TagwoodException.h"
#include "TagwoodRecords.h"
#include "TagwoodUtils.h"

#include <boost/make_shared.hpp>

#include <algorithm>

using Tagwood_Serialization::RecordType;

namespace Tagwood {

namespace {
uint16_t hexadecimalPart(const std::string& text)
{
    uint32_t number = 0;
    for (char digit : Tagwood_Utils::digitsOnly(text, true)) {
        number = number << 4 | uint32_t(digit <= '9' ? digit - '0' : (digit | 0x20) - 'a' + 10);
    }
    return uint16_t(number);
}
} // namespace

TagId::TagId(std::string text)
{
    const size_t comma = text.find(',');
    if (comma == std::string::npos || text.find(',', comma + 1) != std::string::npos) {
        throw Exception("TagId::TagId", "cannot convert to tagid tidstr was " + text);
    }
    *this = TagId(hexadecimalPart(text.substr(0, comma)), hexadecimalPart(text.substr(comma + 1)));
}

std::string TagId::toString() const
{
    char text[16];
    snprintf(text, sizeof text, "(%04x,%04x)", groupId(), elementId());
    return text;
}

boost::shared_ptr<TagId> TagId::create(uint32_t rawId)
{
    return boost::make_shared<TagId>(rawId);
}

boost::shared_ptr<TagId> TagId::create(uint16_t group, uint16_t element)
{
    return boost::make_shared<TagId>(group, element);
}

boost::shared_ptr<TagId> TagId::create(const TagId& other)
{
    return boost::make_shared<TagId>(other);
}

boost::shared_ptr<TagId> TagId::create(std::string text)
{
    return boost::make_shared<TagId>(text);
}

void TagId::toStream(std::ostream& stream) const
{
    Tagwood_Utils::toStream(stream, _rawId);
}

void TagId::fromStream(std::istream& stream)
{
    Tagwood_Utils::fromStream(stream, _rawId);
}

void TagId::serializeX(Tagwood_Serialization::Sink& sink) const
{
    writeRecord(sink, RecordType::UInt, _rawId);
}

void TagId::deserializeX(Tagwood_Serialization::Source& source)
{
    _rawId = readRecord(source, RecordType::UInt);
}
} // namespace Tagwood
