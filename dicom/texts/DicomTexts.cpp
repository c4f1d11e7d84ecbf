#include "DicomTexts.h"

#include <algorithm>
#include <iconv.h>

// DCMTK's own converter refuses a single "ISO 2022" term, and finds no Japanese in the C library.

namespace DicomTexts {

namespace {

constexpr char escapeCharacter = '\033';

/// A set of characters that an escape sequence calls into the lower or the upper half of the bytes.
struct Repertoire
{
    std::string_view term; ///< how its names end: "ISO_IR 100", "ISO 2022 IR 100"
    std::string_view escape;
    bool isUpper;
    size_t width;                 ///< bytes of a character
    const char* encoding;         ///< null for ASCII
    std::string_view prefix = {}; ///< of each character in that encoding
};

// clang-format off
constexpr Repertoire repertoires[] = {
    {"6",       "\033(B",  false, 1, nullptr},
    {"100",     "\033-A",  true,  1, "ISO-8859-1"},
    {"101",     "\033-B",  true,  1, "ISO-8859-2"},
    {"109",     "\033-C",  true,  1, "ISO-8859-3"},
    {"110",     "\033-D",  true,  1, "ISO-8859-4"},
    {"144",     "\033-L",  true,  1, "ISO-8859-5"},
    {"127",     "\033-G",  true,  1, "ISO-8859-6"},
    {"126",     "\033-F",  true,  1, "ISO-8859-7"},
    {"138",     "\033-H",  true,  1, "ISO-8859-8"},
    {"148",     "\033-M",  true,  1, "ISO-8859-9"},
    {"203",     "\033-b",  true,  1, "ISO-8859-15"},
    {"166",     "\033-T",  true,  1, "TIS-620"},
    {"13",      "\033)I",  true,  1, "SHIFT_JIS"},
    {"14",      "\033(J",  false, 1, nullptr}, // its yen sign separates values, like the backslash
    {"87",      "\033$B",  false, 2, "EUC-JP"},
    {"159",     "\033$(D", false, 2, "EUC-JP", "\x8f"},
    {"149",     "\033$)C", true,  2, "CP949"},
    {"58",      "\033$)A", true,  2, "GBK"},
    {"192",     "",        true,  1, "UTF-8"},
    {"GBK",     "",        true,  2, "GB18030"},
    {"GB18030", "",        true,  2, "GB18030"},
};
// clang-format on
constexpr const Repertoire* ascii = &repertoires[0];
constexpr const Repertoire* latin1 = &repertoires[1];

template <class Fits> const Repertoire* findRepertoire(Fits fits)
{
    const auto found = std::find_if(std::begin(repertoires), std::end(repertoires), fits);
    return found == std::end(repertoires) ? nullptr : found;
}

/// The last word of the first term, however its writer has spelled the rest.
std::string firstTermOf(const std::string& characterSet)
{
    std::string term = characterSet.substr(0, characterSet.find('\\'));
    term.erase(term.find_last_not_of(' ') + 1);
    return term.empty() ? std::string(ascii->term) : term.substr(term.find_last_of(" _-") + 1);
}

/// Appends the text as UTF-8. False, and nothing appended, when it isn't of that encoding.
bool appendConverted(std::string& result, std::string text, const char* encoding)
{
    const iconv_t converter = iconv_open("UTF-8", encoding);
    if (converter == reinterpret_cast<iconv_t>(-1)) {
        return false;
    }
    std::string converted(text.size() * 4, '\0');
    char* from = text.data();
    char* to = converted.data();
    size_t left = text.size(), room = converted.size();
    const bool isConverted = iconv(converter, &from, &left, &to, &room) != size_t(-1);
    iconv_close(converter);
    if (isConverted) {
        result.append(converted.data(), to);
    }
    return isConverted;
}

/// Reads one text whose escape sequences switch between repertoires.
class Iso2022Text
{
public:
    /// `first` is null when it is unknown. At each of the `delimiters` it holds again.
    Iso2022Text(const Repertoire* first, std::string_view delimiters)
        : _first(first), _delimiters(delimiters), _upper(first && !first->isUpper ? latin1 : first)
    {
    }

    std::string toUTF8(std::string_view text)
    {
        while (!text.empty()) {
            text.remove_prefix(text[0] == escapeCharacter ? readEscape(text) : readCharacter(text));
        }
        return _result;
    }
    bool isDamaged() const { return _isDamaged; }

private:
    size_t readEscape(std::string_view text)
    {
        const Repertoire* const called = findRepertoire([text](const Repertoire& one) {
            return !one.escape.empty() && text.substr(0, one.escape.size()) == one.escape;
        });
        if (!called) {
            return skipByte();
        }
        // Writers take a set of the upper half to bring ASCII along.
        _lower = called->isUpper ? ascii : called;
        _upper = called->isUpper ? called : _upper;
        return called->escape.size();
    }

    size_t readCharacter(std::string_view text)
    {
        const auto lead = static_cast<unsigned char>(text[0]);
        const Repertoire* const repertoire = lead >= 0x80 ? _upper : lead > ' ' ? _lower : ascii;
        if (!repertoire) {
            return skipByte();
        }
        if (!repertoire->encoding) {
            if (_first && _first->isUpper && _delimiters.find(text[0]) != _delimiters.npos) {
                _upper = _first;
            }
            _result += text[0];
            return 1;
        }
        // Shift JIS, GB 18030 and UTF-8 have wider characters, too.
        for (size_t width = repertoire->width; width <= (repertoire->isUpper ? 4 : 2); ++width) {
            std::string character(repertoire->prefix);
            for (const char byte : text.substr(0, width)) {
                character += repertoire->isUpper ? byte : char(byte | 0x80);
            }
            if (appendConverted(_result, character, repertoire->encoding)) {
                return std::min(width, text.size());
            }
        }
        return skipByte();
    }

    size_t skipByte()
    {
        _result += "\xef\xbf\xbd";
        _isDamaged = true;
        return 1;
    }

    const Repertoire* const _first;
    const std::string_view _delimiters;
    const Repertoire* _lower = ascii;
    const Repertoire* _upper;
    std::string _result;
    bool _isDamaged = false;
};

std::string_view delimitersOf(std::string_view representation)
{
    const bool isOneValue = representation == "LT" || representation == "ST" || representation == "UT";
    return representation == "PN" ? "\\^=" : isOneValue ? "\r\n\t\f" : "\\";
}

} // namespace

bool isPlain(std::string_view text)
{
    return std::none_of(text.begin(), text.end(), [](char c) { return (c & 0x80) || c == escapeCharacter; });
}

Converted toUTF8(std::string_view text, const std::string& characterSet, std::string_view representation)
{
    const std::string term = firstTermOf(characterSet);
    if (std::string same; term == "192" && appendConverted(same, std::string(text), "UTF-8")) {
        return {same, false};
    }
    Iso2022Text reader(
        findRepertoire([&term](const Repertoire& one) { return one.term == term; }), delimitersOf(representation));
    return {reader.toUTF8(text), reader.isDamaged()};
}
} // namespace DicomTexts
