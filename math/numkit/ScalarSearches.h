#pragma once

#include "NumkitExport.h"

namespace Numkit {

/// A function of one variable, for the searches below. Only rootNewton() asks for the derivative.
class NUMKIT_EXPORT ScalarFunction
{
public:
    virtual ~ScalarFunction();
    virtual double value(const double* x) = 0;
    virtual double derivative(const double* x) = 0;
};
} // namespace Numkit

extern "C" {

/// Newton's method, until a step is at most 1e-8. `iterations` gets the number of steps, or maxIterations + 2 when the
/// derivative vanished.
NUMKIT_EXPORT void
rootNewton(double* x, int* iterations, double start, int maxIterations, Numkit::ScalarFunction* function);

/// The first lowest of start, start + step, ... short of the end. Gives the start when the step is 0 or leads away
/// from the end, or when the points are too many to count in an int.
NUMKIT_EXPORT void
findGlobalMin(double* x, double* value, double start, double end, double step, Numkit::ScalarFunction* function);

/// A local minimum between a and b, to 1e-6. Gives a unless a < b.
NUMKIT_EXPORT void
goldenSectionMinSearch(double* x, double* value, double a, double b, Numkit::ScalarFunction* function);
}
