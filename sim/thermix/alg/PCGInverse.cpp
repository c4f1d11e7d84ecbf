/*
 * Improves x step by step along search directions built from the preconditioned residual. The
 * residual is held as op x - b, so a new direction subtracts its preconditioned form, and x and r
 * advance with the same positive step. Each round updates r from the product op p instead of
 * applying the operator to x again.
 */
#include "alg/PCGInverse.h"

#include "alg/Kernels.h"

#include <cmath>
#include <ostream>

namespace alg {

template <class V, class O, class P>
PCGInverse<V, O, P>::PCGInverse(const O& op, const P& precond, std::ostream& out, double epsilon, int maxIter)
    : _op(op), _precond(precond), _out(out), _epsilon(epsilon), _maxIter(maxIter)
{
}

template <class V, class O, class P> SolverResult PCGInverse<V, O, P>::solve(const V& b, V& x) const
{
    const int size = b.size();
    V r(size);
    V p(size);
    V q(size); // by turns op p and the preconditioned residual
    const auto dot = [size](const V& u, const V& v) { return kernels::dot(u.data(), v.data(), size); };

    _op.apply(x, r);
    r -= b;
    SolverResult result{SolverResult::Converged, 0, dot(r, r)};
    if (!quiet) {
        _out << 0 << " pcg-Iterationen, Residuum:" << result.residual << "                     \r";
    }

    double rz = 0;
    // A start that is already good enough returns after 0 iterations; a NaN or infinite residual
    // also ends the loop.
    while (result.residual > _epsilon && std::isfinite(result.residual)) {
        if (result.iterations >= _maxIter) {
            result.outcome = SolverResult::IterationLimit;
            break;
        }
        _precond.apply(r, q);
        const double previous = rz;
        rz = dot(r, q);
        kernels::scaleAndSubtract(p.data(), result.iterations == 0 ? 0 : float(rz / previous), q.data(), size);

        _op.apply(p, q);
        const double curvature = dot(p, q);
        // Tested before x changes, so x keeps the last iterate. The negated comparison also
        // catches NaN, and an rz of 0 would become the divisor of the next round.
        if (!(curvature > 0) || rz == 0) {
            result.outcome = std::isfinite(curvature) ? SolverResult::Breakdown : SolverResult::NotFinite;
            break;
        }
        result.residual = kernels::advance(x.data(), r.data(), p.data(), q.data(), float(rz / curvature), size);
        ++result.iterations;
        if (!quiet) {
            _out << result.iterations << " pcg-Iterationen  Residuum:" << result.residual << "             \r";
        }
    }
    // The loop also ends on such a residual, with the outcome still at Converged.
    if (!std::isfinite(result.residual)) {
        result.outcome = SolverResult::NotFinite;
    }
    if (!quiet) {
        _out << std::endl;
    }
    return result;
}

template <class V, class O, class P> void PCGInverse<V, O, P>::applyAdd(const V& b, V& dest) const
{
    // A copy, because dest must keep its old value for the sum.
    V solution(dest);
    apply(b, solution);
    dest += solution;
}

template class PCGInverse<Vector<float>>;
} // namespace alg
