/*
 * Holds the error texts and finds them by number. The number is not stored apart: it is read from
 * the brackets at the end of a text, so the order of the table doesn't matter. Plug-ins or callers
 * with a table in the same form can use the same search.
 */
#include "Basalt.h"

#include <cstdlib>
#include <cstring>

static const char* const errorStrings[] = {
    "Out of memory [101]",
    "Invalid handle [102]",
    "Invalid parameter [103]",
    "Not initialized [104]",
    "Wrong version [105]",
    "Not supported [106]",
    "Property not found [201]",
    "Invalid property [202]",
    "Data type mismatch [203]",
    "Bad image dimension [301]",
    "Bad image size [302]",
    "Too few image planes [303]",
    "Too many image planes [304]",
    "Bad image color space [305]",
    "Bad image data type [306]",
    "Bad image bit depth [307]",
    "Bad image min/max values [308]",
    "Bad image min/max count [309]",
    "Bad image property [310]",
    "Unknown image property [311]",
    "Missing image property [312]",
    "Alternative image color space [313]",
    "No format name [401]",
    "Unknown format [402]",
    "Bad format property [403]",
    "Unknown format property [404]",
    "End of file [501]",
    "File read failure [502]",
    "File write failure [503]",
    "No read access [504]",
    "No write access [505]",
    "Access denied [506]",
    "Disk full [507]",
    "Seek failure [508]",
    "Tell failure [509]",
    "File not open [510]",
    "File not found [511]",
    "Bad FFM parameter [601]",
    "No random access [701]",
    "No sequential access [702]",
    "Bad block position [703]",
    "Bad block size [704]",
    "Image incomplete [705]",
    "Bad image format [706]",
    "Tag not found [801]",
    "Tag data not available [802]",
    "Bad tag type [803]",
    "Bad tag size [804]",
    "Tag data overflow [805]",
    "Tag data roundoff [806]",
    "",
};

const char* const* BasaltgetErrorStrings()
{
    return errorStrings;
}

const char* BasaltgetErrorString(int code)
{
    return BasaltgetUserErrorString(code, errorStrings);
}

// The table must end with an empty string, as the loop has no other stop. Gives null for a code
// that is not in the table.
const char* BasaltgetUserErrorString(int code, const char* const* table)
{
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    for (; **table; ++table) {
        // The last bracket counts, so a text may contain others before it. Entries without a
        // number there are passed over; a minus sign is allowed.
        const char* const bracket = std::strrchr(*table, '[');
        if (!bracket || !(isDigit(bracket[1]) || (bracket[1] == '-' && isDigit(bracket[2])))) {
            continue;
        }
        // strtol stops at the closing bracket: "End of file [501]" gives 501.
        if (std::strtol(bracket + 1, nullptr, 10) == code) {
            return *table;
        }
    }
    return nullptr;
}

const char* BasaltlongChar2Str(int code)
{
    // One buffer serves all calls, so a result lasts until the next one. The fifth byte stays zero
    // and ends the text. Bytes keep their order in memory: on a little-endian machine 0x64636261
    // gives "abcd".
    static char text[5];
    std::memcpy(text, &code, 4);
    return text;
}
