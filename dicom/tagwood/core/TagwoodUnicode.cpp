#include "TagwoodUnicode.h"

#include "TagwoodException.h"

#include <cstdint>

namespace Tagwood_Unicode {

namespace {

int continuationBytes(uint8_t lead)
{
    return lead < 0xc0 ? 0 : lead < 0xe0 ? 1 : lead < 0xf0 ? 2 : lead < 0xf8 ? 3 : lead < 0xfc ? 4 : 5;
}
} // namespace

const std::string& defaultCharacterSet()
{
    static const std::string term = "ISO_IR 6";
    return term;
}

const std::string& isoLatin1CharacterSet()
{
    static const std::string term = "ISO_IR 100";
    return term;
}

const std::string& UTF8CharacterSet()
{
    static const std::string term = "ISO_IR 192";
    return term;
}

std::string latin1ToUTF8(const std::string& text)
{
    std::string utf8;
    utf8.reserve(text.size());
    for (char c : text) {
        const uint8_t byte = uint8_t(c);
        if (byte < 0x80) {
            utf8 += c;
        } else {
            utf8 += char(0xc0 | byte >> 6);
            utf8 += char(0x80 | (byte & 0x3f));
        }
    }
    return utf8;
}

std::string UTF8toLatin1(const std::string& text)
{
    // What the marks of lead and continuation bytes add up to.
    static const uint32_t offsets[] = {0, 0x3080, 0xe2080, 0x3c82080};

    std::string latin1;
    latin1.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        const int more = continuationBytes(uint8_t(text[at]));
        if (at + size_t(more) >= text.size()) {
            throw Tagwood::Exception("UTF8toLatin1", "source exhausted");
        }
        if (more > 3) {
            latin1 += '?';
            ++at;
            continue;
        }
        uint32_t code = 0;
        for (int i = 0; i <= more; ++i) {
            code = (code << 6) + uint8_t(text[at++]);
        }
        code -= offsets[more];
        latin1 += code < 256 ? char(code) : '?';
    }
    return latin1;
}

std::string defaultToUTF8(const std::string& text)
{
    return latin1ToUTF8(text);
}

std::string toUTF8(const std::string& characterSet, const std::string& text)
{
    if (characterSet == UTF8CharacterSet()) {
        return text;
    }
    if (characterSet == defaultCharacterSet() || characterSet == isoLatin1CharacterSet()) {
        return latin1ToUTF8(text);
    }
    throw Tagwood::Exception("toUTF8", "UNSUPPORTED CHARACTERSET " + characterSet);
}

std::string toLatin1(const std::string& characterSet, const std::string& text)
{
    if (characterSet == UTF8CharacterSet()) {
        return UTF8toLatin1(text);
    }
    if (characterSet == defaultCharacterSet() || characterSet == isoLatin1CharacterSet()) {
        return text;
    }
    throw Tagwood::Exception("toLatin1", "UNSUPPORTED CHARACTERSET " + characterSet);
}

std::string toDefault(const std::string& characterSet, const std::string& text)
{
    return toLatin1(characterSet, text);
}

bool convertCharacterSet(const std::string& from, const std::string& to, std::string& text)
{
    const auto isLatin1 = [](const std::string& set) {
        return set == defaultCharacterSet() || set == isoLatin1CharacterSet();
    };
    if (from == UTF8CharacterSet() && isLatin1(to)) {
        text = UTF8toLatin1(text);
    } else if (isLatin1(from) && to == UTF8CharacterSet()) {
        text = latin1ToUTF8(text);
    } else {
        return false;
    }
    return true;
}
} // namespace Tagwood_Unicode
