#pragma once

#include "TagwoodDict.h"

#include <mutex>
#include <unordered_map>

namespace Tagwood_OFFIS {

const Tagwood::TagId transferSyntaxId(0x0002, 0x0010);
const Tagwood::TagId characterSetId(0x0008, 0x0005);
const Tagwood::TagId pixelDataId(0x7fe0, 0x0010);

/// DCMTK's data dictionary.
class OffisDict : public Tagwood::Dict
{
public:
    std::string transferSyntaxText(Tagwood::TransferSyntax syntax) const override;
    Tagwood::TagInfo tagInfo(const std::string& name) const override;
    Tagwood::TagInfo tagInfo(const Tagwood::TagId& id) const override;
    bool containsTagId(const Tagwood::TagId& id) const override;
    bool containsTagName(const std::string& name) const override;

    static void registerSingleton();
};

/// Infos that the tags of many files share, by id and value representation.
class SharedInfos
{
public:
    /// Without a name when the dictionary has none.
    boost::shared_ptr<const Tagwood::TagInfo> infoFor(const Tagwood::TagId& id, Tagwood::Vr vr);

private:
    std::mutex _mutex;
    std::unordered_map<uint64_t, boost::shared_ptr<const Tagwood::TagInfo>> _infos;
};
} // namespace Tagwood_OFFIS
