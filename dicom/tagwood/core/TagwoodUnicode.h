#pragma once

#include "TagwoodExport.h"

#include <string>

/// Texts in the three character sets that the library converts, named by their DICOM terms.
namespace Tagwood_Unicode {

/// "ISO_IR 6", taken for Latin-1 in conversions.
TAGWOOD_EXPORT const std::string& defaultCharacterSet();
/// "ISO_IR 100"
TAGWOOD_EXPORT const std::string& isoLatin1CharacterSet();
/// "ISO_IR 192"
TAGWOOD_EXPORT const std::string& UTF8CharacterSet();

TAGWOOD_EXPORT std::string latin1ToUTF8(const std::string& text);
/// Characters that Latin-1 lacks become "?". Throws when the text ends inside a character.
TAGWOOD_EXPORT std::string UTF8toLatin1(const std::string& text);
TAGWOOD_EXPORT std::string defaultToUTF8(const std::string& text);

/// These throw for a character set that is none of the three.
TAGWOOD_EXPORT std::string toUTF8(const std::string& characterSet, const std::string& text);
TAGWOOD_EXPORT std::string toLatin1(const std::string& characterSet, const std::string& text);
TAGWOOD_EXPORT std::string toDefault(const std::string& characterSet, const std::string& text);

/// Whether it changed the text. False also for other character sets.
TAGWOOD_EXPORT bool convertCharacterSet(const std::string& from, const std::string& to, std::string& text);
} // namespace Tagwood_Unicode
