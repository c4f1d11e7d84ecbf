#include "OffisTexts.h"

#include "TagwoodUnicode.h"
#include "TagwoodUtils.h"

#include <algorithm>

namespace Tagwood_OFFIS {

namespace {

bool isPlain(const char* text, Uint32 length)
{
    return std::none_of(text, text + length, [](char c) { return c < 0 || c == '\033'; });
}

/// For text that its character set doesn't know: every odd byte becomes a visible replacement.
std::string withReplacements(const std::string& text)
{
    std::string plain;
    for (char c : text)
        plain += c < 0 || c == '\033' ? std::string("\xef\xbf\xbd") : std::string(1, c);
    return plain;
}
} // namespace

OffisTexts::OffisTexts(const std::string& characterSet, bool toUTF8)
    : _characterSet(characterSet.empty() ? Tagwood_Unicode::defaultCharacterSet() : characterSet), _isToUTF8(toUTF8),
      _isLatin1(_characterSet == Tagwood_Unicode::defaultCharacterSet()
                || _characterSet == Tagwood_Unicode::isoLatin1CharacterSet())
{}

bool OffisTexts::convert(DcmElement& element)
{
    if (!_isSelected) {
        _isSelected = true;
        if (_converter.selectCharacterSet(_characterSet.c_str()).bad()) {
            Tagwood_Utils::logMessage("Unknown character set " + _characterSet, 1);
            _converter.clear();
        }
    }
    return _converter && element.convertCharacterSet(_converter).good();
}

std::string OffisTexts::textOf(DcmElement& element, bool isCoded)
{
    char* text = nullptr;
    Uint32 length = 0;
    if (element.getString(text, length).bad() || !text)
        return std::string();
    if (!_isToUTF8 || !isCoded || isPlain(text, length) || _characterSet == Tagwood_Unicode::UTF8CharacterSet())
        return std::string(text, length);
    const std::string original(text, length);
    if (_isLatin1)
        return Tagwood_Unicode::latin1ToUTF8(original);
    if (!convert(element))
        return withReplacements(original);
    element.getString(text, length);
    return std::string(text, length);
}
} // namespace Tagwood_OFFIS
