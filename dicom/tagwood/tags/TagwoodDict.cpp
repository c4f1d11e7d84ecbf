/*
 * Answers lookups through the derived class's tagInfo and keeps the process's dictionary, which
 * singleton() has the loader bring when none is set.
 */
#include "TagwoodDict.h"

#include "TagwoodException.h"

namespace Tagwood_Utils {

void configLoadLibraries(LoadLibraryDelegate* loader)
{
    if (loader) {
        loader->loadLibraries();
    }
}
} // namespace Tagwood_Utils

namespace Tagwood {

boost::shared_ptr<const Dict> Dict::_singleton;

Vr Dict::vr(const TagId& id) const
{
    return tagInfo(id).vr();
}

Multiplicity Dict::multiplicity(const TagId& id) const
{
    return tagInfo(id).multiplicity();
}

std::string Dict::name(const TagId& id) const
{
    return tagInfo(id).name();
}

TagId Dict::tagId(const std::string& name) const
{
    return tagInfo(name).id();
}

boost::shared_ptr<const Dict> Dict::singleton(Tagwood_Utils::LoadLibraryDelegate* loader)
{
    if (!_singleton) {
        Tagwood_Utils::configLoadLibraries(loader);
        // Looked at again, since loading is expected to call setSingleton as a side effect.
        if (!_singleton) {
            throw Exception("Dict::singleton", "no DICOM dictionary is registered");
        }
        _singleton->postInitialize();
    }
    return _singleton;
}

void Dict::setSingleton(boost::shared_ptr<const Dict> dict)
{
    // The old dictionary lives on while callers hold it; null makes the next singleton() ask the
    // loader again.
    _singleton.swap(dict);
}
} // namespace Tagwood
