#pragma once

#include "kxUtilsExport.h"

#include <cstddef>

namespace kx {

/// A date of the proleptic Gregorian calendar with a time of day.
///
/// Years are numbered astronomically: year 0 exists and is a leap year. Parts out of their range are carried over, so
/// 30 February is a day in March; the setters say whether the parts were valid. A format is a text with the codes
/// %Y %y %m %d %H %M %S and, for reading, %T for milliseconds; null stands for "%Y-%m-%d %H:%M:%S".
class KXUTILS_EXPORT DateTime
{
public:
    DateTime() = default;
    DateTime(int year, int month, int day, int hour, int minute, double second);
    DateTime(int linDays, double linSeconds);
    explicit DateTime(const char* text, const char* format = nullptr);

    bool set(int year, int month, int day, int hour, int minute, double second);
    bool set(int linDays, double linSeconds);
    bool set(const char* text, const char* format = nullptr);
    bool setYMD(int year, int month, int day);
    bool setHMS(int hour, int minute, double second);
    /// Local time with milliseconds.
    DateTime& now();

    void get(int* year, int* month, int* day, int* hour, int* minute, double* second) const;
    void getYMD(int* year, int* month, int* day) const;
    void getHMS(int* hour, int* minute, double* second) const;
    /// Writes at most size bytes with the terminating 0.
    void get(char* buffer, size_t size, const char* format) const;
    /// The buffer must be large enough; new code passes its size.
    void get(char* buffer, const char* format = nullptr) const;

    int year() const;
    int month() const;
    int day() const;
    int hour() const;
    int minute() const;
    double second() const;
    /// 0 for 1 January.
    int dayInYear() const;
    int daysOfMonth() const;
    static int daysOfMonth(int month, int year);
    int daysOfYear() const;
    static int daysOfYear(int year);
    bool isLeapYear() const;
    static bool isLeapYear(int year);
    static bool validYMD(int year, int month, int day);
    static bool validHMS(int hour, int minute, double second);

    /// Days since 1 January of year 0.
    int linDays() const { return _days; }
    /// Seconds since the start of the day.
    double linSeconds() const { return _seconds; }
    double daysSince(const DateTime& other) const;
    double secondsSince(const DateTime& other) const;

    void addDays(int days);
    void addDays(double days);
    void addSeconds(double seconds);

    /// True for the default value, which counts as empty.
    bool operator!() const { return _days == 0 && _seconds == 0; }
    operator const void*() const { return !*this ? nullptr : this; }

    bool operator==(const DateTime& other) const;
    bool operator!=(const DateTime& other) const { return !(*this == other); }
    bool operator<(const DateTime& other) const;
    bool operator<=(const DateTime& other) const { return !(other < *this); }
    bool operator>(const DateTime& other) const { return other < *this; }
    bool operator>=(const DateTime& other) const { return !(*this < other); }

private:
    void normalize();

    int _days = 0;
    double _seconds = 0;
};
} // namespace kx
