/*
 * Propagates the covariance of the eigenvalues to a measure through the derivatives that its
 * subclass supplies.
 */
#include "QuantificationFunction.h"

#include <cmath>
#include <vector>

namespace Numkit {

QuantificationFunction::~QuantificationFunction() = default;

void QuantificationFunction::setParameter(double) {}

double QuantificationFunction::uncertainty(const double* eigenvalues, const double* covariance, int n) const
{
    std::vector<double> gradient;
    double variance = 0;
    for (int j = 0; j < n; ++j) {
        const double slope = derivative(eigenvalues, j, n);
        for (double earlier : gradient) {
            variance += *covariance++ * slope * earlier;
        }
        // Row j holds j mixed elements, then the diagonal one. Mixed elements stand for two in the
        // full matrix, so taking them once and halving the diagonal gives half of g'Cg.
        variance += *covariance++ * slope * slope / 2;
        gradient.push_back(slope);
    }
    return variance > 0 ? std::sqrt(variance) : 0;
}
} // namespace Numkit
