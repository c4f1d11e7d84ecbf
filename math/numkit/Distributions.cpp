#include "Distributions.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace {

constexpr double NotANumber = std::numeric_limits<double>::quiet_NaN();
/// Beyond this many degrees of freedom the series get long, and those of F overflow in the end.
constexpr double MostForSeries = 200;

double probability(double value)
{
    return std::clamp(value, 0.0, 1.0);
}

/// 1 + the running products of q k / (k - b) for k = first, first + 2, ... up to last.
double series(double q, int first, int last, int b)
{
    double term = 1;
    double sum = 1;
    for (int k = first; k <= last; k += 2) {
        term *= q * k / (k - b);
        sum += term;
    }
    return sum;
}

// The terms are large and nearly cancel: long double keeps the digits for any int as degrees of freedom.
long double logBeta(long double a, long double b)
{
    return std::lgamma(a) + std::lgamma(b) - std::lgamma(a + b);
}

/// The continued fraction of the incomplete beta function, by the modified Lentz method.
double betaFraction(double a, double b, double x)
{
    const auto awayFromZero = [](double value) { return std::abs(value) < 1e-30 ? 1e-30 : value; };
    double c = 1;
    double d = 1 / awayFromZero(1 - (a + b) * x / (a + 1));
    double fraction = d;
    const auto extend = [&](double numerator) {
        d = 1 / awayFromZero(1 + numerator * d);
        c = awayFromZero(1 + numerator / c);
        fraction *= c * d;
        return c * d;
    };
    // It takes about sqrt(max(a, b)) rounds at worst, so the limit only rules out an endless loop.
    for (double m = 1; m < 1e6; ++m) {
        extend(m * (b - m) * x / ((a + 2 * m - 1) * (a + 2 * m)));
        const double factor = extend(-(a + m) * (a + b + m) * x / ((a + 2 * m) * (a + 2 * m + 1)));
        if (!(std::abs(factor - 1) > 1e-14)) {
            break;
        }
    }
    return fraction;
}

struct Tails
{
    static Tails fromLower(double p) { return {probability(p), probability(1 - p)}; }
    static Tails fromUpper(double p) { return {probability(1 - p), probability(p)}; }
    double lower;
    double upper;
};

/// The tails of F by the regularised incomplete beta function. A search asks one object many times.
class BetaTails
{
public:
    BetaTails(int d1, int d2) : _a(d2 / 2.0), _b(d1 / 2.0) {}

    Tails operator()(long double f)
    {
        if (!_logBeta) {
            _logBeta = logBeta(_a, _b);
        }
        // x and 1 - x are both made from their ratio, so neither loses digits.
        const long double odds = _b * f / _a;
        const double x = double(1 / (1 + odds));
        const double front = double(std::exp(-_a * std::log1p(odds) - _b * std::log1p(1 / odds) - *_logBeta));
        if (x < (_a + 1) / (_a + _b + 2)) {
            return Tails::fromUpper(front * betaFraction(_a, _b, x) / _a);
        }
        return Tails::fromLower(front * betaFraction(_b, _a, double(1 / (1 + 1 / odds))) / _b);
    }

private:
    double _a;
    double _b;
    std::optional<long double> _logBeta;
};

/// P(|T| < |t|) by the series in the angle atan(|t| / sqrt(n)), from the square of its tangent.
double centralMass(double tangentSquare, int n)
{
    const double cosineSquare = 1 / (1 + tangentSquare);
    const double sineSquare = 1 / (1 + 1 / tangentSquare);
    if (n % 2 == 0) {
        return std::sqrt(sineSquare) * series(cosineSquare, 1, n - 3, -1);
    }
    const double angle = std::atan(std::sqrt(tangentSquare));
    const double rest = n == 1 ? 0 : std::sqrt(sineSquare * cosineSquare) * series(cosineSquare, 2, n - 3, -1);
    return (angle + rest) / M_PI_2;
}

Tails seriesTails(double f, int d1, int d2)
{
    const double odds = d1 * f / d2;
    const double x = 1 / (1 + odds);
    const double y = 1 / (1 + 1 / odds);
    const int last = d1 + d2 - 4;
    if (d1 % 2 == 0) {
        return Tails::fromUpper(std::pow(x, d2 / 2.0) * series(y, d2, last, d2 - 2));
    }
    if (d2 % 2 == 0) {
        return Tails::fromLower(std::pow(y, d1 / 2.0) * series(x, d1, last, d1 - 2));
    }
    const double a = centralMass(odds, d2);
    if (d1 == 1) {
        return Tails::fromLower(a);
    }
    double c = 4 * series(y, d2 + 1, last, d2 - 2) * std::sqrt(y) * std::pow(x, d2 / 2.0) / M_PI;
    for (int k = 2; k <= (d2 - 1) / 2; ++k) {
        c *= k / (k - 0.5);
    }
    return Tails::fromLower(a - (d2 == 1 ? c / 2 : c));
}

// A tail that a series gives as 1 minus something has too few digits for a critical value once it is small.
double twoTailed(double t, int n, BetaTails& beta)
{
    if (n <= MostForSeries && std::abs(t) < 8) {
        const double p = 1 - centralMass(t * t / n, n);
        if (p > 1e-6) {
            return p;
        }
    }
    return beta(static_cast<long double>(t) * t).upper;
}

Tails fTails(double f, int d1, int d2, BetaTails& beta)
{
    if (d1 < 1 || d2 < 1) {
        return {NotANumber, NotANumber};
    }
    if (f <= 0) {
        return {0, 1};
    }
    if (double(d1) + d2 <= MostForSeries) {
        const Tails tails = seriesTails(f, d1, d2);
        if (tails.upper > 1e-3 || d1 % 2 == 0) {
            return tails;
        }
    }
    return beta(f);
}

double density(double t, int n, long double logOfBeta)
{
    const long double square = static_cast<long double>(t) * t;
    return double(std::exp(-logOfBeta - (n + 1.0) / 2 * std::log1p(square / n))) / std::sqrt(n);
}

/// The last multiple of 1 / pointsPerUnit at which a falling function is above the target.
template <class Function> double lastPointAbove(double target, double pointsPerUnit, Function&& function)
{
    if (std::isnan(target)) {
        return NotANumber;
    }
    if (target <= 0) {
        return HUGE_VAL;
    }
    const auto isAbove = [&](double point) { return function(point / pointsPerUnit) > target; };
    if (!isAbove(0)) {
        return 0;
    }
    double above = 0;
    double below = pointsPerUnit;
    while (isAbove(below)) {
        above = below;
        below *= 2;
    }
    if (std::isinf(below)) {
        return HUGE_VAL;
    }
    for (;;) {
        const double middle = std::floor(above / 2 + below / 2);
        if (middle <= above || middle >= below) {
            return above / pointsPerUnit;
        }
        (isAbove(middle) ? above : below) = middle;
    }
}
} // namespace

double tpdf(double t, int n)
{
    return n < 1 ? NotANumber : density(t, n, logBeta(n / 2.0, 0.5));
}

double tinvpdf(double y, int n)
{
    if (n < 1) {
        return NotANumber;
    }
    const long double logOfBeta = logBeta(n / 2.0, 0.5);
    return lastPointAbove(y, 1e5, [&](double t) { return density(t, n, logOfBeta); });
}

double tcdf(double t, int n)
{
    if (n < 1) {
        return NotANumber;
    }
    const double tail = (n <= MostForSeries ? probability(1 - centralMass(t * t / n, n)) : pValue_tTest(t, n)) / 2;
    return t >= 0 ? 1 - tail : tail;
}

// The square of t is distributed as F with 1 and n degrees of freedom.
double pValue_tTest(double t, int n)
{
    BetaTails beta(1, n);
    return n < 1 ? NotANumber : twoTailed(t, n, beta);
}

double critical_tValue(double p, int n)
{
    BetaTails beta(1, n);
    return n < 1 ? NotANumber : lastPointAbove(p, 1e6, [&](double t) { return twoTailed(t, n, beta); });
}

double fcdf(double f, int d1, int d2)
{
    BetaTails beta(d1, d2);
    return fTails(f, d1, d2, beta).lower;
}

double pValue_fTest(double f, int d1, int d2)
{
    BetaTails beta(d1, d2);
    return fTails(f, d1, d2, beta).upper;
}

double critical_fValue(double p, int d1, int d2)
{
    if (d1 < 1 || d2 < 1) {
        return NotANumber;
    }
    BetaTails beta(d1, d2);
    return lastPointAbove(p, 1e4, [&](double f) { return fTails(f, d1, d2, beta).upper; });
}
