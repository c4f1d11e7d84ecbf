#pragma once

#include "TagwoodExport.h"

#include <cstdint>
#include <string>
#include <utility>

namespace Tagwood {

/// Parts that are not given are 0.
struct Date
{
    Date() = default;
    Date(int year_, int month_, int day_) : year(uint16_t(year_)), month(uint8_t(month_)), day(uint8_t(day_)) {}

    uint16_t year = 0;
    uint8_t month = 0;
    uint8_t day = 0;
};

struct Time
{
    Time() = default;
    Time(int hour_, int minute_, int second_, int milliseconds)
        : hour(uint8_t(hour_)), minute(uint8_t(minute_)), second(uint8_t(second_)), fraction(milliseconds / 1000.0)
    {
    }

    uint8_t hour = 0;
    uint8_t minute = 0;
    uint8_t second = 0;
    double fraction = 0; ///< of a second
};

using DateTime = std::pair<Date, Time>;
} // namespace Tagwood

/// Dates and times as DICOM writes them (DA, TM, DT). Text without digits gives zeros.
namespace Tagwood_Utils {

TAGWOOD_EXPORT Tagwood::Date toDate(const std::string& text);
TAGWOOD_EXPORT Tagwood::Time toTime(const std::string& text);
TAGWOOD_EXPORT Tagwood::DateTime toDateTime(const std::string& text);
TAGWOOD_EXPORT std::string toString(const Tagwood::Date& date);
TAGWOOD_EXPORT std::string toString(const Tagwood::Time& time);
TAGWOOD_EXPORT std::string toString(const Tagwood::DateTime& dateTime);
} // namespace Tagwood_Utils
