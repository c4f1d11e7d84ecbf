#pragma once

#include "alg/Op.h"

#include <iosfwd>

namespace alg {

/// How a solve ended.
struct SolverResult
{
    enum Outcome {
        Converged,
        IterationLimit,
        /// A search direction without positive curvature: the operator is not positive definite, or all has
        /// underflowed.
        Breakdown,
        NotFinite
    };

    Outcome outcome;
    int iterations;
    /// Squared.
    double residual;
};

/// Solves op x = b for a symmetric positive operator by preconditioned conjugate gradients. It owns nothing.
template <class VectorType, class OpType = Op<VectorType>, class PrecondType = Op<VectorType>>
class THERMIX_EXPORT PCGInverse : public InverseOp<VectorType>
{
public:
    /// `epsilon` bounds the square of the residual's norm, absolutely. `out` gets a progress line for each iteration.
    PCGInverse(const OpType& op, const PrecondType& precond, std::ostream& out, double epsilon, int maxIter);

    /// Starts from the x that it is given.
    SolverResult solve(const VectorType& b, VectorType& x) const;
    void apply(const VectorType& b, VectorType& x) const override { solve(b, x); }
    /// Starts from dest, and adds the solution to it.
    void applyAdd(const VectorType& b, VectorType& dest) const override;

    bool quiet = false;

private:
    const OpType& _op;
    const PrecondType& _precond;
    std::ostream& _out;
    double _epsilon;
    int _maxIter;
};

extern template class PCGInverse<Vector<float>>;
} // namespace alg
