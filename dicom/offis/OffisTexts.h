#pragma once

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcelem.h"

#include <string>

namespace Tagwood_OFFIS {

/// Gives the texts of a data set as they are or as UTF-8.
///
/// Bytes that mean nothing in the character set become U+FFFD, and the log gets an error that names the tag.
class OffisTexts
{
public:
    /// The set as (0008,0005) says it.
    OffisTexts(const std::string& characterSet, bool toUTF8);

    std::string textOf(DcmElement& element, bool isCoded) const;
    const std::string& characterSet() const { return _characterSet; }
    bool isToUTF8() const { return _isToUTF8; }

private:
    std::string _characterSet;
    bool _isToUTF8;
};
} // namespace Tagwood_OFFIS
