#pragma once

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcelem.h"
#include "dcmtk/dcmdata/dcspchrs.h"
#include "dcmtk/ofstd/ofchrenc.h"

#include <string>

namespace Tagwood_OFFIS {

/// Gives the texts of a data set as they are or as UTF-8.
class OffisTexts
{
public:
    /// The set as (0008,0005) says it.
    OffisTexts(const std::string& characterSet, bool toUTF8);

    std::string textOf(DcmElement& element, bool isCoded);
    const std::string& characterSet() const { return _characterSet; }
    bool isToUTF8() const { return _isToUTF8; }

private:
    bool convert(DcmElement& element, std::string& text);
    bool convertJapanese(std::string& text);

    std::string _characterSet;
    bool _isToUTF8;
    bool _isLatin1;
    bool _isJapanese;
    bool _isSelected = false;
    DcmSpecificCharacterSet _converter;
    OFCharacterEncoding _japaneseConverter;
};
} // namespace Tagwood_OFFIS
