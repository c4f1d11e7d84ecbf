#pragma once

#include "TagwoodExport.h"

#include <boost/shared_ptr.hpp>

#include <string>

namespace Tagwood {

/// The one exception of the DICOM library: where it was raised, why, and the exception that led to it, if any.
///
/// Not a std::exception. Thrown by value, caught by const reference.
class TAGWOOD_EXPORT Exception
{
public:
    explicit Exception(const std::string& method);
    Exception(const std::string& method, const std::string& description);
    Exception(const Exception& cause, const std::string& method);
    Exception(const Exception& cause, const std::string& method, const std::string& description);
    Exception(const Exception&) = default;
    Exception& operator=(const Exception&) = default;
    virtual ~Exception();

    const std::string& method() const { return _method; }
    const std::string& description() const { return _description; }
    const boost::shared_ptr<Exception>& cause() const { return _cause; }

    /// One line for this exception and one for each of its causes.
    std::string toString() const;

private:
    std::string _method;
    std::string _description;
    boost::shared_ptr<Exception> _cause;
};
} // namespace Tagwood
