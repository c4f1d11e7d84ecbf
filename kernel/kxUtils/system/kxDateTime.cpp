/*
 * Holds a moment as the days since 1 January of year 0 and the seconds within that day, and
 * computes years, months and hours from this pair when asked. The setters turn their parts into
 * the pair, and normalize() carries seconds outside the day into the days, so comparisons and
 * differences need no calendar. Calendar work rests on daysBeforeYear() and its inverse yearOf().
 * Texts are written by format() and read through a pattern for sscanf that set() builds.
 */
#include "kxDateTime.h"
#include "kxGuard.h"
#include "kxTraceBuffer.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <limits>
#include <string>

namespace kx {
namespace {

const char* const defaultFormat = "%Y-%m-%d %H:%M:%S";
const double secondsPerDay = 86400;
const int daysPer400Years = 146097;

struct Division
{
    int quotient;
    int remainder;
};

// Rounds towards minus infinity, so that the remainder is never negative.
Division floorDivide(int dividend, int divisor)
{
    // Division truncates towards zero: -1 by 12 gives 0 and -1, corrected here to -1 and 11. The
    // divisor must be positive.
    Division result{dividend / divisor, dividend % divisor};
    if (result.remainder < 0) {
        --result.quotient;
        result.remainder += divisor;
    }
    return result;
}

// Days from 1 January of year 0 to 1 January of a year.
int daysBeforeYear(int year)
{
    const Division cycle = floorDivide(year, 400);
    const int y = cycle.remainder;
    // Counts the leap years among 0 to y - 1: multiples of 4, less multiples of 100, plus year 0
    // again. For y = 101 that is 26 - 2 + 1 = 25. For y = 0 the + 1 would count a year that has
    // not passed.
    const int leapDays = y == 0 ? 0 : (y + 3) / 4 - (y + 99) / 100 + 1;
    return cycle.quotient * daysPer400Years + y * 365 + leapDays;
}

int yearOf(int linDays)
{
    const Division cycle = floorDivide(linDays, daysPer400Years);
    // At most one too many, since leap days only push a year's start back.
    int year = cycle.quotient * 400 + cycle.remainder / 365;
    // Day 365 is 31 December of year 0: 365 / 365 guesses year 1, which starts at 366, so one step
    // back gives 0.
    while (daysBeforeYear(year) > linDays) {
        --year;
    }
    return year;
}

// Reports and then throws the code. Inside a reportExceptions() body the guard adds its own report
// before the code reaches the caller.
[[noreturn]] void throwBadPointer(int line)
{
    KXPrintAndNotifyFatal(__FILE__, line, KX_BAD_POINTER_OR_0);
    throw KX_BAD_POINTER_OR_0;
}

void appendNumber(std::string& text, int number, int minDigits)
{
    const std::string digits = std::to_string(std::abs(number));
    if (number < 0) {
        text += '-';
    }
    // The sign counts towards the width, as in printf: -5 with minDigits 4 becomes "-005".
    text.append(size_t(std::max(0, minDigits - int(digits.size()) - (number < 0))), '0');
    text += digits;
}

// A code that is not known here, %T among them, is copied with its percent sign; a lone percent
// sign at the end is dropped.
std::string format(const DateTime& time, const char* pattern)
{
    int year, month, day, hour, minute;
    double second;
    time.get(&year, &month, &day, &hour, &minute, &second);

    std::string text;
    text.reserve(32);
    for (const char* c = pattern ? pattern : defaultFormat; *c; ++c) {
        if (*c != '%') {
            text += *c;
            continue;
        }
        if (!*++c) {
            break;
        }
        switch (*c) {
        case 'Y':
            appendNumber(text, year, 4);
            break;
        case 'y':
            appendNumber(text, year % 100, 2);
            break;
        case 'm':
            appendNumber(text, month, 2);
            break;
        case 'D':
        case 'd':
            appendNumber(text, day, 2);
            break;
        case 'H':
        case 'h':
            appendNumber(text, hour, 2);
            break;
        case 'M':
            appendNumber(text, minute, 2);
            break;
        case 'S':
        case 's':
            // Cut off, not rounded, so 59.9 is written as 59 and never as 60.
            appendNumber(text, int(second), 2);
            break;
        case '%':
            text += '%';
            break;
        default:
            text += '%';
            text += *c;
        }
    }
    return text;
}
} // namespace

DateTime::DateTime(int year, int month, int day, int hour, int minute, double second)
{
    set(year, month, day, hour, minute, second);
}

DateTime::DateTime(int linDays, double linSeconds)
{
    set(linDays, linSeconds);
}

DateTime::DateTime(const char* text, const char* pattern)
{
    set(text, pattern);
}

bool DateTime::set(int year, int month, int day, int hour, int minute, double second)
{
    // The date comes first, because setHMS() adds days carried from the time to _days, which
    // setYMD() would overwrite. Both results are stored before they are combined, so a wrong date
    // does not keep the time from being set.
    const bool isValidDate = setYMD(year, month, day);
    const bool isValidTime = setHMS(hour, minute, second);
    return isValidDate && isValidTime;
}

bool DateTime::set(int linDays, double linSeconds)
{
    _days = linDays;
    _seconds = linSeconds;
    normalize();
    return linSeconds >= 0 && linSeconds < secondsPerDay;
}

// Translates the pattern for sscanf: "%Y%m%d" becomes "%4d%2d%2d", whose widths let "20240131" be
// read without separators. Fields that are not named or not reached keep their defaults, which
// make up 1 January of year 0, and the result is stored even when false is returned. Text behind
// the last field is not looked at.
bool DateTime::set(const char* text, const char* pattern)
{
    KX_TRACE("DateTime::set( )");
    return reportExceptions(__FILE__, __LINE__, [&] {
        struct Fields
        {
            int year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0, millisecond = 0;
        } fields;
        const int maxFields = 7;
        int unused = 0;
        int* targets[maxFields] = {&unused, &unused, &unused, &unused, &unused, &unused, &unused};
        int numFields = 0;
        bool isValid = true;
        std::string scanPattern;
        for (const char* c = pattern ? pattern : defaultFormat; *c && isValid; ++c) {
            if (*c != '%') {
                scanPattern += *c;
                continue;
            }
            int* target = nullptr;
            const char* field = "%2d";
            switch (*++c) {
            case 'Y':
            case 'y':
                target = &fields.year;
                field = "%4d";
                break;
            case 'm':
                target = &fields.month;
                break;
            case 'D':
            case 'd':
                target = &fields.day;
                break;
            case 'H':
            case 'h':
                target = &fields.hour;
                break;
            case 'M':
                target = &fields.minute;
                break;
            case 'S':
            case 's':
                target = &fields.second;
                break;
            case 'T':
            case 't':
                target = &fields.millisecond;
                // Any number of digits, taken as a count of milliseconds: "5" is 0.005 seconds.
                field = "%d";
                break;
            case '%':
                scanPattern += "%%";
                continue;
            }
            if (target && numFields < maxFields) {
                scanPattern += field;
                targets[numFields++] = target;
            } else {
                isValid = false;
                // The pattern ended behind a percent sign; the loop's ++c would step past the
                // terminating 0.
                if (!*c) {
                    break;
                }
            }
        }
        if (numFields > 0 && !text) {
            throwBadPointer(__LINE__);
        }
        if (isValid) {
            // numFields is tested first, as text may still be null when there are no fields.
            isValid = numFields > 0 && std::sscanf(
                                           text, scanPattern.c_str(), targets[0], targets[1], targets[2], targets[3],
                                           targets[4], targets[5], targets[6]) == numFields;
        }
        return set(fields.year, fields.month, fields.day, fields.hour, fields.minute,
                   fields.second + fields.millisecond / 1000.0) &&
               isValid;
    });
}

bool DateTime::setYMD(int year, int month, int day)
{
    KX_TRACE("DateTime::setYMD( )");
    // Day 0 is the last day of the month before, and valid as long as the first would be.
    const int checkedDay = day == 0 ? 1 : day;
    const bool isValid = validYMD(year, month, checkedDay);
    // Months outside 1 to 12 move the year: month 14 of 2023 gives 13 = 1 * 12 + 1, so February
    // 2024, and month 0 gives December of the year before.
    const Division months = floorDivide(month - 1, 12);
    year += months.quotient;
    _days = daysBeforeYear(year);
    for (int m = 1; m <= months.remainder; ++m) {
        _days += daysOfMonth(m, year);
    }
    // A day beyond the month runs on: 30 February 2023 adds 31 + 29 days to the start of the year,
    // which is 2 March.
    _days += checkedDay - 1;
    if (day == 0 && isValid) {
        --_days;
    }
    return isValid;
}

bool DateTime::setHMS(int hour, int minute, double second)
{
    // 24:00:00 becomes 0:00 of the next day and returns false, since normalize() adds the carry to
    // the current _days.
    _seconds = hour * 3600.0 + minute * 60.0 + second;
    normalize();
    return validHMS(hour, minute, second);
}

DateTime& DateTime::now()
{
    KX_TRACE("DateTime::now( )");
    return reportExceptions(__FILE__, __LINE__, [&]() -> DateTime& {
        using namespace std::chrono;
        const auto time = time_point_cast<milliseconds>(system_clock::now());
        const std::time_t seconds = system_clock::to_time_t(time);
        // Floods of reports ask many times a second.
        static thread_local std::time_t knownSeconds = -1;
        // One pair per thread needs no lock. The calendar part is worked out once per second, and
        // the milliseconds are added on each call.
        static thread_local DateTime knownTime;
        if (seconds != knownSeconds) {
            std::tm local;
            if (!localtime_r(&seconds, &local)) {
                throwBadPointer(__LINE__);
            }
            knownTime.set(
                local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec);
            knownSeconds = seconds;
        }
        *this = knownTime;
        // No normalize() is needed: knownTime holds whole seconds up to 86399, and less than one
        // is added.
        _seconds += double(time.time_since_epoch().count() % 1000) / 1000;
        return *this;
    });
}

void DateTime::get(int* year, int* month, int* day, int* hour, int* minute, double* second) const
{
    getYMD(year, month, day);
    getHMS(hour, minute, second);
}

void DateTime::getYMD(int* year, int* month, int* day) const
{
    KX_TRACE("DateTime::getYMD( )");
    const int y = yearOf(_days);
    int m = 1;
    // Counted from 0: in 2024, day 60 loses 31 and 29 and leaves 0, which is 1 March.
    int d = _days - daysBeforeYear(y);
    while (d >= daysOfMonth(m, y)) {
        d -= daysOfMonth(m++, y);
    }
    if (year) {
        *year = y;
    }
    if (month) {
        *month = m;
    }
    if (day) {
        *day = d + 1;
    }
}

void DateTime::getHMS(int* hour, int* minute, double* second) const
{
    KX_TRACE("DateTime::getHMS( )");
    // All parts come from one whole number of minutes, so they fit together: 3725.5 seconds give
    // 62 minutes, hence 1 hour, 2 minutes and 5.5 seconds.
    const int minutes = int(std::floor(_seconds / 60));
    if (hour) {
        *hour = minutes / 60;
    }
    if (minute) {
        *minute = minutes % 60;
    }
    if (second) {
        *second = _seconds - minutes * 60.0;
    }
}

void DateTime::get(char* buffer, size_t size, const char* pattern) const
{
    KX_TRACE("DateTime::get( )");
    reportExceptions(__FILE__, __LINE__, [&] {
        if (!buffer) {
            throwBadPointer(__LINE__);
        }
        if (size > 0) {
            // copy() adds no terminating 0 but returns the count it copied, at most size - 1,
            // which is where the 0 goes. Longer text is cut.
            buffer[format(*this, pattern).copy(buffer, size - 1)] = 0;
        }
    });
}

void DateTime::get(char* buffer, const char* pattern) const
{
    get(buffer, std::numeric_limits<size_t>::max(), pattern);
}

int DateTime::year() const
{
    return yearOf(_days);
}

int DateTime::month() const
{
    int month;
    getYMD(nullptr, &month, nullptr);
    return month;
}

int DateTime::day() const
{
    int day;
    getYMD(nullptr, nullptr, &day);
    return day;
}

int DateTime::hour() const
{
    return int(_seconds / 3600);
}

int DateTime::minute() const
{
    return int(_seconds / 60) % 60;
}

double DateTime::second() const
{
    return std::fmod(_seconds, 60);
}

int DateTime::dayInYear() const
{
    return _days - daysBeforeYear(year());
}

int DateTime::daysOfMonth() const
{
    int year, month;
    getYMD(&year, &month, nullptr);
    return daysOfMonth(month, year);
}

// The month must be 1 to 12, for it indexes the table unchecked; validYMD() tests it before
// calling.
int DateTime::daysOfMonth(int month, int year)
{
    static const int days[12] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    return month == 2 && isLeapYear(year) ? 29 : days[month - 1];
}

int DateTime::daysOfYear() const
{
    return daysOfYear(year());
}

int DateTime::daysOfYear(int year)
{
    return isLeapYear(year) ? 366 : 365;
}

bool DateTime::isLeapYear() const
{
    return isLeapYear(year());
}

bool DateTime::isLeapYear(int year)
{
    return year % 400 == 0 || (year % 4 == 0 && year % 100 != 0);
}

bool DateTime::validYMD(int year, int month, int day)
{
    return month >= 1 && month <= 12 && day >= 1 && day <= daysOfMonth(month, year);
}

bool DateTime::validHMS(int hour, int minute, double second)
{
    return hour >= 0 && hour < 24 && minute >= 0 && minute < 60 && second >= 0 && second < 60;
}

double DateTime::daysSince(const DateTime& other) const
{
    // Subtracted as doubles, since the difference of two int day numbers can overflow.
    return double(_days) - other._days + (_seconds - other._seconds) / secondsPerDay;
}

double DateTime::secondsSince(const DateTime& other) const
{
    return (double(_days) - other._days) * secondsPerDay + (_seconds - other._seconds);
}

void DateTime::addDays(int days)
{
    _days += days;
}

void DateTime::addDays(double days)
{
    const double whole = std::floor(days);
    // Whole days are rounded down, so the rest is never negative: -0.25 becomes -1 day and 64800
    // seconds.
    _days += int(whole);
    addSeconds((days - whole) * secondsPerDay);
}

void DateTime::addSeconds(double seconds)
{
    _seconds += seconds;
    normalize();
}

// Keeps _seconds from 0 to below 86400, on which the comparisons and the hour and minute getters
// depend: -1 becomes 86399 on the day before.
void DateTime::normalize()
{
    const double days = std::floor(_seconds / secondsPerDay);
    _days += int(days);
    _seconds -= days * secondsPerDay;
    // A tiny bit before midnight is rounded to the whole day.
    if (_seconds >= secondsPerDay) {
        // With -1e-20 a day is first taken away, and adding 86400 then rounds to exactly 86400;
        // the day is given back here.
        ++_days;
        _seconds = 0;
    }
}

bool DateTime::operator==(const DateTime& other) const
{
    return _days == other._days && std::fabs(_seconds - other._seconds) < 2.220446049250313e-19;
}

bool DateTime::operator<(const DateTime& other) const
{
    return _days != other._days ? _days < other._days : _seconds < other._seconds;
}
} // namespace kx
