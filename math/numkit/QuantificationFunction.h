#pragma once

#include "NumkitExport.h"

namespace Numkit {

/// A measure of the shape of a symmetric positive tensor, from its n eigenvalues in descending order.
///
/// Nothing sorts them, and eigenAnalysis() ascends. Where a denominator is 0 the result is the floating-point quotient.
class NUMKIT_EXPORT QuantificationFunction
{
public:
    virtual ~QuantificationFunction();

    virtual double value(const double* eigenvalues, int n) const = 0;
    /// With respect to eigenvalue k, from 0 to n - 1.
    virtual double derivative(const double* eigenvalues, int k, int n) const = 0;
    /// Does nothing for a measure without a parameter.
    virtual void setParameter(double parameter);
    /// The square root of HALF of g'Cg, with the gradient g: 0.707 of the usual propagated standard deviation.
    /// The covariance C of the eigenvalues is packed by the rows of its lower triangle.
    virtual double uncertainty(const double* eigenvalues, const double* covariance, int n) const;
};
} // namespace Numkit
