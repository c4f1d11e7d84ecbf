#include "TagwoodTagInfo.h"

#include "TagwoodDict.h"
#include "TagwoodRecords.h"
#include "TagwoodUtils.h"

using Tagwood_Serialization::RecordType;

namespace Tagwood {

std::string toString(const Multiplicity& multiplicity)
{
    return std::to_string(multiplicity.first) + '-' + std::to_string(multiplicity.second);
}

TagInfo::TagInfo(const TagId& id, const std::string& name, const Vr& vr, const Multiplicity& multiplicity)
    : _id(id), _name(name), _vr(vr), _multiplicity(multiplicity)
{
}

TagInfo::TagInfo(const TagId& id, const Dict& dict)
    : _id(id), _name(dict.name(id)), _vr(dict.vr(id)), _multiplicity(dict.multiplicity(id))
{
}

bool TagInfo::isCodedString() const
{
    return _vr == LO || _vr == LT || _vr == PN || _vr == SH || _vr == ST || _vr == UT;
}

void TagInfo::toStream(std::ostream& stream) const
{
    _id.toStream(stream);
    Tagwood_Utils::toStream(stream, _name);
    Tagwood_Utils::toStream(stream, int(_vr));
    Tagwood_Utils::toStream(stream, _multiplicity.first);
    Tagwood_Utils::toStream(stream, _multiplicity.second);
}

void TagInfo::fromStream(std::istream& stream)
{
    _id.fromStream(stream);
    Tagwood_Utils::fromStream(stream, _name);
    int vr = UN;
    Tagwood_Utils::fromStream(stream, vr);
    _vr = vr >= AE && vr <= UN ? Vr(vr) : UN;
    Tagwood_Utils::fromStream(stream, _multiplicity.first);
    Tagwood_Utils::fromStream(stream, _multiplicity.second);
}

void TagInfo::serializeX(Tagwood_Serialization::Sink& sink) const
{
    _id.serializeX(sink);
    writeText(sink, _name);
    writeRecord(sink, RecordType::Enumeration, _vr);
    writeType(sink, RecordType::Pair);
    writeRecord(sink, RecordType::UInt, _multiplicity.first);
    writeRecord(sink, RecordType::UInt, _multiplicity.second);
}

void TagInfo::deserializeX(Tagwood_Serialization::Source& source)
{
    _id.deserializeX(source);
    _name = readText(source);
    const uint32_t vr = readRecord(source, RecordType::Enumeration);
    _vr = vr <= UN ? Vr(vr) : UN;
    readType(source, RecordType::Pair);
    _multiplicity.first = readRecord(source, RecordType::UInt);
    _multiplicity.second = readRecord(source, RecordType::UInt);
}
} // namespace Tagwood
