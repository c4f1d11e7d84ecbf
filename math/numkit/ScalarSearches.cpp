/*
 * Searches a function of one variable for a root or a minimum by Newton steps, a scan of evenly
 * spaced points or golden-section narrowing, with no state kept between calls.
 */
#include "ScalarSearches.h"

#include <algorithm>
#include <climits>
#include <cmath>

Numkit::ScalarFunction::~ScalarFunction() = default;

void rootNewton(double* x, int* iterations, double start, int maxIterations, Numkit::ScalarFunction* function)
{
    constexpr double tiny = 1e-8;
    *x = start;
    *iterations = 0;
    for (double lastStep = 1; lastStep > tiny && *iterations < maxIterations; ++*iterations) {
        const double slope = function->derivative(x);
        // Negated so that a NaN slope stops here too. The cap below keeps the added 2 from
        // overflowing.
        if (!(std::abs(slope) > tiny)) {
            *iterations = std::min(maxIterations, INT_MAX - 2) + 2;
            return;
        }
        const double next = *x - function->value(x) / slope;
        lastStep = std::abs(next - *x);
        *x = next;
    }
}

void findGlobalMin(double* x, double* value, double start, double end, double step, Numkit::ScalarFunction* function)
{
    *x = start;
    *value = function->value(&start);
    // The half rounds to the nearest count: 0 to 1 by 0.25 gives 4.5, so 4 points, the last at
    // 0.75. A step of 0 gives infinity or NaN, which the negated test rejects.
    const double count = (end - start) / step + 0.5;
    if (!(count > 0 && count <= INT_MAX)) {
        return;
    }
    double point = start;
    for (int i = 1; i < int(count); ++i) {
        point += step;
        const double here = function->value(&point);
        if (here < *value) {
            *x = point;
            *value = here;
        }
    }
}

void goldenSectionMinSearch(double* x, double* value, double a, double b, Numkit::ScalarFunction* function)
{
    if (!(a < b)) {
        *x = a;
        *value = function->value(x);
        return;
    }
    // (1 - ratio)² equals ratio, so the inner point that is kept serves the next round, which
    // needs one new evaluation. Cutting 0 to 1 at 0.618 leaves 0.382 as the new x2.
    const double ratio = (3 - std::sqrt(5.0)) / 2;
    double x1 = a + ratio * (b - a);
    double x2 = a + (1 - ratio) * (b - a);
    double f1 = function->value(&x1);
    double f2 = function->value(&x2);
    // The limit on rounds ends the loop when a and b are so large that neighbouring doubles lie
    // more than 1e-6 apart.
    for (int round = 0; round < 200 && b - a > 1e-6; ++round) {
        if (f1 <= f2) {
            b = x2;
            x2 = x1;
            f2 = f1;
            x1 = a + ratio * (b - a);
            f1 = function->value(&x1);
        } else {
            a = x1;
            x1 = x2;
            f1 = f2;
            x2 = a + (1 - ratio) * (b - a);
            f2 = function->value(&x2);
        }
    }
    *x = (x1 + x2) / 2;
    *value = function->value(x);
}
