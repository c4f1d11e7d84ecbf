/*
 * Holds a file name and three switches that tell how the file is to be read or written. They are
 * set on construction, and no method here changes them afterwards.
 */
#pragma once

#include "TagwoodIOParameter.h"

namespace Tagwood_OFFIS {

class OffisParameter : public Tagwood::IOParameter
{
public:
    // For the prototype: an empty name and all switches off.
    OffisParameter() = default;
    OffisParameter(std::string fileName, bool forWriting, bool headerOnly, bool utf8)
        : _fileName(std::move(fileName)), _isForWriting(forWriting), _isHeaderOnly(headerOnly), _isUTF8(utf8)
    {
    }

    std::string fileName() const override { return _fileName; }
    bool isForWriting() const override { return _isForWriting; }
    bool isHeaderOnly() const override { return _isHeaderOnly; }
    bool isUTF8() const override { return _isUTF8; }
    boost::shared_ptr<IOParameter>
    cloneWith(std::string fileName, bool forWriting, bool headerOnly, bool utf8) const override;

    static void registerPrototype();

private:
    std::string _fileName;
    bool _isForWriting = false;
    bool _isHeaderOnly = false;
    bool _isUTF8 = false;
};
} // namespace Tagwood_OFFIS
