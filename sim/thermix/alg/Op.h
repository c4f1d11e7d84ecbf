#pragma once

#include "alg/Exception.h"
#include "alg/Vector.h"

namespace alg {

/// A linear operator. Argument and destination are different vectors of its dimension, which is not checked.
template <class ArgType, class DestType = ArgType> class THERMIX_EXPORT Op
{
public:
    virtual ~Op() = default;

    virtual void print() const { throw Exception("Print not possible on abstract class Op.", __FILE__, __LINE__); }
    virtual void operator()(const ArgType& arg, DestType& dest) const { apply(arg, dest); }
    virtual void apply(const ArgType& arg, DestType& dest) const
    {
        dest.setZero();
        applyAdd(arg, dest);
    }
    virtual void applyAdd(const ArgType& arg, DestType& dest) const = 0;
};

/// Marks the operators that apply an inverse.
template <class VectorType> class THERMIX_EXPORT InverseOp : public Op<VectorType>
{
};
} // namespace alg
