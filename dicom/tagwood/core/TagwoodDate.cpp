#include "TagwoodDate.h"

#include "TagwoodUtils.h"

#include <cstdlib>

using Tagwood::Date;
using Tagwood::DateTime;
using Tagwood::Time;

namespace Tagwood_Utils {

namespace {

int numberAt(const std::string& digits, size_t at)
{
    return (digits[at] - '0') * 10 + digits[at + 1] - '0';
}

double fractionOf(const std::string& digits)
{
    double fraction = 0;
    for (auto digit = digits.rbegin(); digit != digits.rend(); ++digit) {
        fraction = (fraction + (*digit - '0')) / 10;
    }
    return fraction;
}

/// Without the offset from UTC that may follow: 20080920101530.25+0100
std::string withoutOffset(const std::string& text)
{
    const size_t sign = text.find_last_of("+-");
    return sign != std::string::npos && digitsOnly(text.substr(sign), false).size() == 4 ? text.substr(0, sign) : text;
}
} // namespace

Date toDate(const std::string& text)
{
    const unsigned long number = strtoul(digitsOnly(text, false).c_str(), nullptr, 10);
    return Date(int(number / 10000), int(number / 100 % 100), int(number % 100));
}

Time toTime(const std::string& text)
{
    std::string digits = digitsOnly(beforeFractionPart(text), false);
    if (digits.size() % 2) {
        digits.insert(0, "0"); // 9:30
    }
    digits.resize(6, '0');
    Time time(numberAt(digits, 0), numberAt(digits, 2), numberAt(digits, 4), 0);
    time.fraction = fractionOf(digitsOnly(afterFractionPart(text), false));
    return time;
}

DateTime toDateTime(const std::string& text)
{
    const std::string local = withoutOffset(text);
    std::string digits = digitsOnly(beforeFractionPart(local), false);
    const std::string fraction = digits.size() > 8 ? afterFractionPart(local) : std::string();
    digits.resize(14, '0');
    return DateTime(toDate(digits.substr(0, 8)), toTime(digits.substr(8) + '.' + fraction));
}

std::string toString(const Date& date)
{
    char text[16];
    snprintf(text, sizeof text, "%04u%02u%02u", date.year, date.month, date.day);
    return text;
}

std::string toString(const Time& time)
{
    char text[32];
    const unsigned microseconds = unsigned(time.fraction * 1000000);
    int length = snprintf(text, sizeof text, "%02u%02u%02u", time.hour, time.minute, time.second);
    if (microseconds) {
        length += snprintf(text + length, sizeof text - size_t(length), ".%06u", microseconds);
        while (text[length - 1] == '0') {
            --length;
        }
    }
    return std::string(text, size_t(length));
}

std::string toString(const DateTime& dateTime)
{
    return toString(dateTime.first) + toString(dateTime.second);
}
} // namespace Tagwood_Utils
