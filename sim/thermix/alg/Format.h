#pragma once

#include "ThermixExport.h"

#include <ios>
#include <string>

namespace alg {

/// Turns a value into a text for a column of numbers; this base as a fresh stream does. The locale plays no part, and
/// one object may serve several threads.
class THERMIX_EXPORT Format
{
public:
    virtual ~Format() = default;

    /// A rule as wide as the column.
    virtual std::string format(char c) const;
    virtual std::string format(int n) const;
    virtual std::string format(float x) const;
    virtual std::string format(double x) const;
    virtual std::string format(long double x) const;
};

/// A stream's width, precision, flags and fill. Zero is a bare 0, and an integer has no plus sign.
class THERMIX_EXPORT SimpleFormat : public Format
{
public:
    SimpleFormat(int width, int precision, std::ios::fmtflags flags, char fill);

    using Format::format;
    std::string format(char c) const override;
    std::string format(int n) const override;
    std::string format(double x) const override;

private:
    template <class Number> std::string write(Number number, std::ios::fmtflags without) const;

    int _width;
    int _precision;
    std::ios::fmtflags _flags;
    char _fill;
};

/// Fixed notation with aligned points; scientific, in the same width, for what is too large or too small for that.
class THERMIX_EXPORT MixedFormat : public Format
{
public:
    /// The columns before the point, sign included, are at least 2, the decimals at least 4.
    MixedFormat(int intWidth, int decimals);

    using Format::format;
    std::string format(char c) const override;
    std::string format(int n) const override;
    std::string format(double x) const override;

private:
    int _intWidth;
    int _decimals;
};

/// "+1.2345000000e+03"
THERMIX_EXPORT extern const SimpleFormat sciColumnFormat;
/// "+3.14 "
THERMIX_EXPORT extern const SimpleFormat fixedColumnFormat;
/// "000042"
THERMIX_EXPORT extern const SimpleFormat zeroPaddedFormat;
/// "  3.141593"
THERMIX_EXPORT extern const MixedFormat compactMixedFormat;
/// "       3.500000000000"
THERMIX_EXPORT extern const MixedFormat wideMixedFormat;
} // namespace alg
