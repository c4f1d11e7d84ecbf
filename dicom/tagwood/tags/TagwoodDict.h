#pragma once

#include "TagwoodLoadLibraryDelegate.h"
#include "TagwoodTagInfo.h"
#include "TagwoodTransferSyntax.h"

namespace Tagwood {

/// A DICOM data dictionary: names, value representations and multiplicities of attributes.
///
/// The library has none of its own; Tagwood_OFFIS registers one while it is loaded. Lookups of unknown ids and names
/// throw Tagwood::Exception.
class TAGWOOD_EXPORT Dict
{
public:
    Dict() = default;
    Dict(const Dict&) = default;
    Dict& operator=(const Dict&) = default;
    virtual ~Dict() = default;

    /// Called once after a load on demand.
    virtual void postInitialize() const {}
    virtual std::string transferSyntaxText(TransferSyntax syntax) const = 0;
    virtual Vr vr(const TagId& id) const;
    virtual Multiplicity multiplicity(const TagId& id) const;
    virtual std::string name(const TagId& id) const;
    virtual TagId tagId(const std::string& name) const;
    virtual TagInfo tagInfo(const std::string& name) const = 0;
    virtual TagInfo tagInfo(const TagId& id) const = 0;
    virtual bool containsTagId(const TagId& id) const = 0;
    virtual bool containsTagName(const std::string& name) const = 0;

    bool isTagIdKnown(const TagId& id) const { return containsTagId(id); }
    bool isTagNameKnown(const std::string& name) const { return containsTagName(name); }

    /// The process's dictionary. Without one the loader is asked first; throws when that brought none.
    static boost::shared_ptr<const Dict> singleton(Tagwood_Utils::LoadLibraryDelegate* loader);

protected:
    static void setSingleton(boost::shared_ptr<const Dict> dict);

private:
    static boost::shared_ptr<const Dict> _singleton;
};
} // namespace Tagwood
