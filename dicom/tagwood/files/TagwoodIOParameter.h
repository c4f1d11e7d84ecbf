#pragma once

#include "TagwoodTagInfo.h"

#include <vector>

namespace Tagwood {

/// Which file to read or write, how, and which of the data set's tags. Empty lists and bounds select all.
class TAGWOOD_EXPORT IOParameter
{
public:
    using TagIdInterval = std::pair<boost::shared_ptr<TagId>, boost::shared_ptr<TagId>>;

    virtual std::string fileName() const = 0;
    virtual bool isForWriting() const = 0;
    /// Reading leaves out the pixel data (group 7fe0).
    virtual bool isHeaderOnly() const = 0;
    /// Reading converts texts to UTF-8, whatever character set the file has.
    virtual bool isUTF8() const = 0;
    virtual ~IOParameter() = default;
    virtual boost::shared_ptr<IOParameter>
    cloneWith(std::string fileName, bool forWriting, bool headerOnly, bool utf8) const = 0;

    static boost::shared_ptr<IOParameter> create(std::string fileName, bool forWriting, bool headerOnly, bool utf8);

    /// From the first id to before the second one.
    TagIdInterval& tagId_Interval() { return _interval; }
    const TagIdInterval& tagId_Interval() const { return _interval; }
    std::vector<TagId>& tag_Ids_ToIgnore() { return _idsToIgnore; }
    const std::vector<TagId>& tag_Ids_ToIgnore() const { return _idsToIgnore; }
    /// When not empty, these alone count and not the ones to ignore. So with the value representations.
    std::vector<TagId>& tag_Ids_ToProcess() { return _idsToProcess; }
    const std::vector<TagId>& tag_Ids_ToProcess() const { return _idsToProcess; }
    std::vector<Vr>& vrs_ToIgnore() { return _vrsToIgnore; }
    const std::vector<Vr>& vrs_ToIgnore() const { return _vrsToIgnore; }
    std::vector<Vr>& vrs_ToProcess() { return _vrsToProcess; }
    const std::vector<Vr>& vrs_ToProcess() const { return _vrsToProcess; }

    static bool processVR(const std::vector<Vr>& toIgnore, const std::vector<Vr>& toProcess, const Vr& vr);
    bool processVR(const Vr& vr) const;
    static bool processTagId(
        const std::vector<TagId>& toIgnore, const std::vector<TagId>& toProcess, const TagIdInterval& interval,
        const TagId& id);
    bool processTagId(const TagId& id) const;
    bool process(const TagInfo& info) const;

protected:
    IOParameter() = default;
    IOParameter(const IOParameter& other);
    IOParameter& operator=(const IOParameter& other);

    static boost::shared_ptr<const IOParameter> prototype();
    static void setPrototype(boost::shared_ptr<const IOParameter> prototype);

private:
    static boost::shared_ptr<const IOParameter> _prototype;

    TagIdInterval _interval;
    std::vector<TagId> _idsToIgnore;
    std::vector<TagId> _idsToProcess;
    std::vector<Vr> _vrsToIgnore;
    std::vector<Vr> _vrsToProcess;
};
} // namespace Tagwood
