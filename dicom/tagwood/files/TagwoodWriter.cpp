/*
 * Hands out writers by cloning the registered prototype for a dictionary. create() throws until
 * setPrototype() has supplied one, and again once that was given null.
 */
#include "TagwoodWriter.h"

#include "TagwoodException.h"

namespace Tagwood {

boost::shared_ptr<const Writer> Writer::_prototype;

boost::shared_ptr<Writer> Writer::create(const boost::shared_ptr<const Dict>& dict)
{
    if (!_prototype) {
        throw Exception("Writer::create", "no DICOM writer is registered");
    }
    return _prototype->cloneForDict(dict);
}

boost::shared_ptr<const Writer> Writer::prototype()
{
    return _prototype;
}

void Writer::setPrototype(boost::shared_ptr<const Writer> prototype)
{
    _prototype.swap(prototype);
}
} // namespace Tagwood
