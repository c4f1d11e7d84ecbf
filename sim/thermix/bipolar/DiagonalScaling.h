#pragma once

#include "alg/Op.h"

namespace kx {

/// The Jacobi preconditioner, on a diagonal that it does not own. Where that is 0 it gives 0: dry tissue does not
/// conduct, so whole rows of the potential's matrix vanish.
class THERMIX_EXPORT DiagonalScaling : public alg::Op<alg::Vector<float>>
{
public:
    explicit DiagonalScaling(const alg::Vector<float>& diagonal) : _diagonal(diagonal) {}

    void apply(const alg::Vector<float>& arg, alg::Vector<float>& dest) const override;
    void applyAdd(const alg::Vector<float>& arg, alg::Vector<float>& dest) const override;

private:
    const alg::Vector<float>& _diagonal;
};
} // namespace kx
