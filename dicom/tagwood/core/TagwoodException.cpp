#include "TagwoodException.h"

#include <boost/make_shared.hpp>

namespace Tagwood {

Exception::Exception(const std::string& method) : _method(method) {}

Exception::Exception(const std::string& method, const std::string& description)
    : _method(method), _description(description)
{
}

Exception::Exception(const Exception& cause, const std::string& method)
    : _method(method), _cause(boost::make_shared<Exception>(cause))
{
}

Exception::Exception(const Exception& cause, const std::string& method, const std::string& description)
    : _method(method), _description(description), _cause(boost::make_shared<Exception>(cause))
{
}

Exception::~Exception() = default;

std::string Exception::toString() const
{
    std::string text = "in " + _method + " because of " + _description + "\n";
    if (_cause) {
        text += "caused by " + _cause->toString();
    }
    return text;
}
} // namespace Tagwood
