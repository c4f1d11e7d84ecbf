/*
 * Keeps one registered reader as prototype and has it cloned for the dictionary of each caller.
 * setPrototype() must have run before the public create(), which throws otherwise.
 */
#include "TagwoodReader.h"

#include "TagwoodException.h"

namespace Tagwood {

boost::shared_ptr<const Reader> Reader::_prototype;

boost::shared_ptr<Reader> Reader::create(const boost::shared_ptr<const Dict>& dict)
{
    if (!_prototype) {
        throw Exception("Reader::create", "no DICOM reader is registered");
    }
    return create(_prototype, dict);
}

boost::shared_ptr<Reader>
Reader::create(const boost::shared_ptr<const Reader>& prototype, const boost::shared_ptr<const Dict>& dict)
{
    return prototype->cloneForDict(dict);
}

boost::shared_ptr<const Reader> Reader::prototype()
{
    return _prototype;
}

void Reader::setPrototype(boost::shared_ptr<const Reader> prototype)
{
    // The former prototype is released with the parameter.
    _prototype.swap(prototype);
}
} // namespace Tagwood
