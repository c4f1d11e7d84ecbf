/*
 * Divides a vector entry by entry by the diagonal. Adding goes through a temporary, because
 * apply() overwrites its destination.
 */
#include "bipolar/DiagonalScaling.h"

#include "alg/Kernels.h"

namespace kx {

void DiagonalScaling::apply(const alg::Vector<float>& arg, alg::Vector<float>& dest) const
{
    alg::kernels::divideOrZero(dest.data(), arg.data(), _diagonal.data(), arg.size());
}

void DiagonalScaling::applyAdd(const alg::Vector<float>& arg, alg::Vector<float>& dest) const
{
    alg::Vector<float> scaled(arg.size());
    apply(arg, scaled);
    dest += scaled;
}
} // namespace kx
