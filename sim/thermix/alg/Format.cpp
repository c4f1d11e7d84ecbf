/*
 * Builds each text in a fresh stream through classicText(). The overloads for float and long
 * double hand over to the virtual one for double, so a class that overrides that one serves them
 * too. SimpleFormat passes its settings to the stream, while MixedFormat rounds and chooses the
 * notation itself.
 */
#include "alg/Format.h"

#include "alg/ClassicText.h"

#include <algorithm>
#include <cmath>
#include <iomanip>

namespace alg {

const SimpleFormat sciColumnFormat(17, 10, std::ios::scientific | std::ios::left | std::ios::showpos, ' ');
const SimpleFormat fixedColumnFormat(6, 2, std::ios::fixed | std::ios::left | std::ios::showpos, ' ');
const SimpleFormat zeroPaddedFormat(6, 0, std::ios::fixed | std::ios::right, '0');
const MixedFormat compactMixedFormat(3, 6);
const MixedFormat wideMixedFormat(8, 12);

std::string Format::format(char c) const
{
    return {c};
}

std::string Format::format(int n) const
{
    return classicText(n);
}

std::string Format::format(float x) const
{
    return format(double(x));
}

std::string Format::format(double x) const
{
    return classicText(x);
}

std::string Format::format(long double x) const
{
    return format(double(x));
}

SimpleFormat::SimpleFormat(int width, int precision, std::ios::fmtflags flags, char fill)
    : _width(width), _precision(precision), _flags(flags), _fill(fill)
{
}

template <class Number> std::string SimpleFormat::write(Number number, std::ios::fmtflags without) const
{
    return classicText(
        std::setfill(_fill), std::setprecision(_precision), std::setiosflags(_flags & ~without), std::setw(_width),
        number);
}

std::string SimpleFormat::format(char c) const
{
    return std::string(size_t(_width), c);
}

std::string SimpleFormat::format(int n) const
{
    return write(n, std::ios::floatfield | std::ios::showpos);
}

std::string SimpleFormat::format(double x) const
{
    return x == 0 ? write(0, std::ios::floatfield) : write(x, {});
}

// The scientific form needs a sign and a digit before the point, and four columns for an exponent
// such as e-04; hence the minima.
MixedFormat::MixedFormat(int intWidth, int decimals)
    : _intWidth(std::max(intWidth, 2)), _decimals(std::max(decimals, 4))
{
}

std::string MixedFormat::format(char c) const
{
    return std::string(size_t(_intWidth) + _decimals + 1, c);
}

std::string MixedFormat::format(int n) const
{
    return classicText(std::setw(_intWidth), n, std::string(size_t(_decimals) + 1, ' '));
}

std::string MixedFormat::format(double x) const
{
    if (x == 0) {
        return format(0);
    }
    // The whole part is kept out of the scaling, where it would push out the last decimals.
    const double scale = std::pow(10.0, _decimals);
    double whole = 0;
    double units = std::round(std::modf(std::abs(x), &whole) * scale);
    // Rounding may carry: with six decimals, 2.9999999 gives 1000000 units, which become whole 3
    // and units 0.
    if (units == scale) {
        ++whole;
        units = 0;
    }
    // One column is kept for the sign, so compactMixedFormat takes whole parts below 100. Without
    // a whole part it asks for 1000 units, that is 0.001, since smaller values would keep too few
    // digits.
    if (whole < std::pow(10.0, _intWidth - 1) && (whole != 0 || units >= std::sqrt(scale))) {
        // copysign keeps the minus of -0.5, whose whole part is 0.
        return classicText(
            std::fixed, std::setprecision(0), std::setw(_intWidth), std::copysign(whole, x), '.', std::setfill('0'),
            std::setw(_decimals), units);
    }
    // compactMixedFormat writes 0.0005 as two blanks and 5.00e-04, ten columns as in fixed
    // notation.
    return classicText(
        std::string(_intWidth - (x < 0 ? 2 : 1), ' '), std::scientific, std::setprecision(_decimals - 4), x);
}
} // namespace alg
