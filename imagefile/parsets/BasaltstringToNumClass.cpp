/*
 * Pulls numbers out of a text with std::from_chars. read moves _position on until parse accepts
 * something and leaves it behind that number, so repeated calls of next walk through the text. The
 * parse overload for the value's type settles what a number out of range becomes, and read
 * remembers an overflow without failing.
 */
#include "BasaltstringToNumClass.h"

#include <charconv>
#include <cstring>
#include <limits>

namespace {

bool isDigit(char c)
{
    return c >= '0' && c <= '9';
}

/// Whether a number that has no double is too small for one, and not too large.
bool isTiny(const char* text, const char* end)
{
    for (const char* c = text; c != end; ++c) {
        if (*c == 'e' || *c == 'E') {
            return c + 1 != end && c[1] == '-';
        }
    }
    // Without an exponent the front decides: 0 or a point means too small, another digit too
    // large.
    return text != end && (*text == '0' || *text == '.');
}

std::from_chars_result parse(const char* text, const char* end, int32_t& value)
{
    const std::from_chars_result result = std::from_chars(text, end, value);
    if (result.ec == std::errc::result_out_of_range) {
        // from_chars leaves the value alone when it is out of range, so the sign picks the limit.
        value = *text == '-' ? std::numeric_limits<int32_t>::min() : std::numeric_limits<int32_t>::max();
    }
    return result;
}

std::from_chars_result parse(const char* text, const char* end, double& value)
{
    const char* const digits = text + (*text == '-');
    // Not the words for infinity and for no number.
    if (digits != end && !isDigit(*digits) && !(*digits == '.' && digits + 1 != end && isDigit(digits[1]))) {
        return {text, std::errc::invalid_argument};
    }
    std::from_chars_result result = std::from_chars(text, end, value);
    if (result.ec == std::errc::result_out_of_range) {
        // 1e-999 becomes 0 and counts as a success. -1e999 becomes minus infinity and keeps its
        // error, which read turns into an overflow.
        const bool isZero = isTiny(digits, result.ptr);
        value = isZero ? 0 : std::numeric_limits<double>::infinity();
        value = *text == '-' ? -value : value;
        if (isZero) {
            result.ec = std::errc();
        }
    }
    return result;
}

} // namespace

BasaltstringToNumClass::BasaltstringToNumClass(const char* text, int length)
    : _position(text), _end(text + strnlen(text, size_t(length)))
{
}

template <class T> int BasaltstringToNumClass::read(T& value)
{
    for (; _position != _end; ++_position) {
        // from_chars takes no leading plus, so it is stepped over here. In "+-5" the plus is
        // passed over as other text, and the next round reads -5.
        const bool hasPlus = *_position == '+' && _position + 1 != _end && _position[1] != '-';
        const std::from_chars_result result = parse(_position + hasPlus, _end, value);
        if (result.ec == std::errc::invalid_argument) {
            continue;
        }
        _hasOverflow |= result.ec == std::errc::result_out_of_range;
        _position = result.ptr;
        return 0;
    }
    return kBasalterrBadTagType;
}

int BasaltstringToNumClass::next(int32_t& value)
{
    return read(value);
}

int BasaltstringToNumClass::next(double& value)
{
    return read(value);
}
