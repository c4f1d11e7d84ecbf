#pragma once

#include <string>
#include <string_view>

namespace DicomTexts {

struct Converted
{
    std::string text;
    /// Some bytes mean nothing in the character set, and have become U+FFFD.
    bool isDamaged;
};

/// True for a text that is the same in every character set.
bool isPlain(std::string_view text);
/// The set as (0008,0005) says it, Latin-1 when it is empty; the value representation as its two letters.
Converted toUTF8(std::string_view text, const std::string& characterSet, std::string_view representation);
} // namespace DicomTexts
