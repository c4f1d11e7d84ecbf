#include "OffisDict.h"

#include "OffisVr.h"
#include "TagwoodException.h"

#include "dcmtk/dcmdata/dcdicent.h"
#include "dcmtk/dcmdata/dcdict.h"

#include <boost/make_shared.hpp>

namespace Tagwood_OFFIS {

using namespace Tagwood;

namespace {

class DictionaryLock
{
public:
    DictionaryLock() : _dictionary(dcmDataDict.rdlock()) {}
    DictionaryLock(const DictionaryLock&) = delete;
    DictionaryLock& operator=(const DictionaryLock&) = delete;
    ~DictionaryLock() { dcmDataDict.rdunlock(); }

    const DcmDictEntry* find(const TagId& id) const
    {
        return _dictionary.findEntry(DcmTagKey(id.groupId(), id.elementId()), nullptr);
    }
    const DcmDictEntry* find(const std::string& name) const { return _dictionary.findEntry(name.c_str()); }

private:
    const DcmDataDictionary& _dictionary;
};

TagInfo infoFrom(const TagId& id, const DcmDictEntry& entry)
{
    return TagInfo(
        id, entry.getTagName(), vrFrom(entry.getEVR()),
        Multiplicity(uint32_t(entry.getVMMin()), uint32_t(entry.getVMMax())));
}
} // namespace

std::string OffisDict::transferSyntaxText(TransferSyntax syntax) const
{
    return DcmXfer(xferFrom(syntax)).getXferName();
}

TagInfo OffisDict::tagInfo(const std::string& name) const
{
    const DictionaryLock dictionary;
    const DcmDictEntry* entry = dictionary.find(name);
    if (!entry) {
        throw Exception("OffisDict::tagInfo", "unknown attribute " + name);
    }
    return infoFrom(TagId(entry->getGroup(), entry->getElement()), *entry);
}

TagInfo OffisDict::tagInfo(const TagId& id) const
{
    const DictionaryLock dictionary;
    const DcmDictEntry* entry = dictionary.find(id);
    if (!entry) {
        throw Exception("OffisDict::tagInfo", "unknown attribute " + id.toString());
    }
    return infoFrom(id, *entry);
}

bool OffisDict::containsTagId(const TagId& id) const
{
    return DictionaryLock().find(id);
}

bool OffisDict::containsTagName(const std::string& name) const
{
    return DictionaryLock().find(name);
}

void OffisDict::registerSingleton()
{
    setSingleton(boost::make_shared<OffisDict>());
}

boost::shared_ptr<const TagInfo> SharedInfos::infoFor(const TagId& id, Vr vr)
{
    const std::lock_guard<std::mutex> lock(_mutex);
    const uint64_t key = uint64_t(id.rawId()) << 8 | vr;
    const auto known = _infos.find(key);
    if (known != _infos.end()) {
        return known->second;
    }

    const DictionaryLock dictionary;
    const DcmDictEntry* entry = dictionary.find(id);
    TagInfo info = entry ? infoFrom(id, *entry) : TagInfo(id, std::string(), vr, Multiplicity(1, UINT32_MAX));
    info.setVr(vr);
    const boost::shared_ptr<const TagInfo> shared = boost::make_shared<TagInfo>(info);
    // Broken files could otherwise bring ever new ids.
    if (_infos.size() < 100000) {
        _infos.emplace(key, shared);
    }
    return shared;
}
} // namespace Tagwood_OFFIS
