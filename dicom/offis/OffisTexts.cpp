#include "OffisTexts.h"

#include "TagwoodUnicode.h"
#include "TagwoodUtils.h"

#include <algorithm>
#include <cstring>

namespace Tagwood_OFFIS {

namespace {

bool isPlain(const std::string& text)
{
    return std::none_of(text.begin(), text.end(), [](char c) { return c < 0 || c == '\033'; });
}

/// For text that its character set doesn't know: every odd byte becomes a visible replacement.
std::string withReplacements(const std::string& text)
{
    std::string plain;
    for (char c : text) {
        plain += c < 0 || c == '\033' ? std::string("\xef\xbf\xbd") : std::string(1, c);
    }
    return plain;
}

bool startsWith(const std::string& text, size_t at, const char* start)
{
    return text.compare(at, strlen(start), start) == 0;
}

/// Japanese as DICOM has it, where escape sequences switch between one and two bytes a character, as EUC-JP.
std::string toEucJp(const std::string& text)
{
    struct Escape
    {
        const char* sequence;
        bool isDouble;
        const char* prefix; // of each character
    };
    static const Escape escapes[] = {
        {"\033(B", false, ""}, {"\033(J", false, ""},     {"\033)I", false, ""},
        {"\033$B", true, ""},  {"\033$(D", true, "\x8f"},
    };
    std::string euc;
    const Escape* current = &escapes[0];
    for (size_t at = 0; at < text.size();) {
        const auto escape = std::find_if(std::begin(escapes), std::end(escapes), [&](const Escape& candidate) {
            return startsWith(text, at, candidate.sequence);
        });
        if (escape != std::end(escapes)) {
            current = escape;
            at += strlen(escape->sequence);
        } else if (current->isDouble && at + 1 < text.size()) {
            euc += current->prefix;
            euc += char(text[at] | 0x80);
            euc += char(text[at + 1] | 0x80);
            at += 2;
        } else {
            if (text[at] < 0) {
                euc += '\x8e'; // half-width katakana
            }
            euc += text[at++];
        }
    }
    return euc;
}
} // namespace

OffisTexts::OffisTexts(const std::string& characterSet, bool toUTF8)
    : _characterSet(characterSet.empty() ? Tagwood_Unicode::defaultCharacterSet() : characterSet), _isToUTF8(toUTF8),
      _isLatin1(
          _characterSet == Tagwood_Unicode::defaultCharacterSet() ||
          _characterSet == Tagwood_Unicode::isoLatin1CharacterSet()),
      _isJapanese(false)
{
    for (const char* term : {"IR 13", "IR 87", "IR 159"}) {
        for (const std::string& set : Tagwood_Utils::split(_characterSet, '\\', true)) {
            _isJapanese |= set.size() > strlen(term) && set.substr(set.size() - strlen(term)) == term;
        }
    }
}

/// DCMTK's converter finds no Japanese encodings in the C library under the names that it knows.
bool OffisTexts::convertJapanese(std::string& text)
{
    if (!_isSelected) {
        _isSelected = _japaneseConverter.selectEncoding("EUC-JP", "UTF-8").good();
    }
    const std::string euc = toEucJp(text);
    OFString converted;
    if (!_isSelected || _japaneseConverter.convertString(euc.data(), euc.size(), converted).bad()) {
        return false;
    }
    text.assign(converted.data(), converted.size());
    return true;
}

bool OffisTexts::convert(DcmElement& element, std::string& text)
{
    if (_isJapanese) {
        return convertJapanese(text);
    }
    if (!_isSelected) {
        _isSelected = true;
        if (_converter.selectCharacterSet(_characterSet.c_str()).bad()) {
            Tagwood_Utils::logMessage("Unknown character set " + _characterSet, 1);
            _converter.clear();
        }
    }
    // The element knows at which characters its text starts anew.
    char* converted = nullptr;
    Uint32 length = 0;
    if (!_converter || element.convertCharacterSet(_converter).bad() || element.getString(converted, length).bad()) {
        return false;
    }
    text.assign(converted, length);
    return true;
}

std::string OffisTexts::textOf(DcmElement& element, bool isCoded)
{
    char* characters = nullptr;
    Uint32 length = 0;
    if (element.getString(characters, length).bad() || !characters) {
        return std::string();
    }
    std::string text(characters, length);
    if (!_isToUTF8 || !isCoded || isPlain(text) || _characterSet == Tagwood_Unicode::UTF8CharacterSet()) {
        return text;
    }
    if (_isLatin1) {
        return Tagwood_Unicode::latin1ToUTF8(text);
    }
    return convert(element, text) ? text : withReplacements(text);
}
} // namespace Tagwood_OFFIS
