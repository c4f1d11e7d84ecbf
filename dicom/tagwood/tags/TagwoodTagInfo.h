#pragma once

#include "TagwoodTagId.h"
#include "TagwoodVr.h"

#include <utility>

namespace Tagwood {

class Dict;

/// The least and the greatest number of values.
using Multiplicity = std::pair<uint32_t, uint32_t>;

/// "1-3"
TAGWOOD_EXPORT std::string toString(const Multiplicity& multiplicity);

/// What is known about a DICOM attribute beside its values.
class TAGWOOD_EXPORT TagInfo : public Tagwood_Serialization::Serializable, public Tagwood_Serialization::Deserializable
{
public:
    TagInfo() = default;
    TagInfo(const TagId& id, const std::string& name, const Vr& vr, const Multiplicity& multiplicity);
    /// Throws what the dictionary throws for an unknown id.
    TagInfo(const TagId& id, const Dict& dict);

    const TagId& id() const { return _id; }
    /// The keyword; empty when the dictionary has none.
    const std::string name() const { return _name; }
    const Vr& vr() const { return _vr; }
    const Multiplicity& multiplicity() const { return _multiplicity; }

    void setId(const TagId& id) { _id = id; }
    void setName(const std::string& name) { _name = name; }
    void setVr(const Vr& vr) { _vr = vr; }
    void setMultiplicity(const Multiplicity& multiplicity) { _multiplicity = multiplicity; }

    /// Whether values are text in the data set's character set.
    bool isCodedString() const;

    void toStream(std::ostream& stream) const;
    void fromStream(std::istream& stream);
    void serializeX(Tagwood_Serialization::Sink& sink) const override;
    void deserializeX(Tagwood_Serialization::Source& source) override;

private:
    TagId _id;
    std::string _name;
    Vr _vr = UN;
    Multiplicity _multiplicity{0, 0};
};
} // namespace Tagwood
