/*
 * Registers a parameter object with default values as the prototype; cloneWith() builds each new
 * object from its arguments alone.
 */
#include "OffisParameter.h"

#include <boost/make_shared.hpp>

namespace Tagwood_OFFIS {

boost::shared_ptr<Tagwood::IOParameter>
OffisParameter::cloneWith(std::string fileName, bool forWriting, bool headerOnly, bool utf8) const
{
    return boost::make_shared<OffisParameter>(std::move(fileName), forWriting, headerOnly, utf8);
}

void OffisParameter::registerPrototype()
{
    setPrototype(boost::make_shared<OffisParameter>());
}
} // namespace Tagwood_OFFIS
