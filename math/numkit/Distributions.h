#pragma once

#include "NumkitExport.h"

// Student's t distribution with n degrees of freedom, and the F distribution with d1 and d2.
//
// Degrees of freedom below 1, and NaN, give NaN. The inverses give the last point of a grid at which their function is
// still above the target: infinity for a target of 0 or less, and 0 for one that is reached at 0.
extern "C" {

NUMKIT_EXPORT double tpdf(double t, int n);
/// The t >= 0 at which the density falls to y, on a grid of 1e-5.
NUMKIT_EXPORT double tinvpdf(double y, int n);
/// P(T <= t)
NUMKIT_EXPORT double tcdf(double t, int n);
/// P(|T| >= |t|)
NUMKIT_EXPORT double pValue_tTest(double t, int n);
/// The |t| whose two-tailed p-value is p, on a grid of 1e-6.
NUMKIT_EXPORT double critical_tValue(double p, int n);

/// P(F <= f)
NUMKIT_EXPORT double fcdf(double f, int d1, int d2);
/// P(F >= f)
NUMKIT_EXPORT double pValue_fTest(double f, int d1, int d2);
/// The f whose upper tail is p, on a grid of 1e-4.
NUMKIT_EXPORT double critical_fValue(double p, int d1, int d2);
}
