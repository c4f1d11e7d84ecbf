#pragma once

#include "CurveModule.h"

namespace kx {

/// The sum of all curves of a list.
class CurveArithmetic : public CurveModule
{
    KX_CLASS(CurveArithmetic, BaseOp)
public:
    CurveArithmetic();

protected:
    Curves calculate() const override;
};

} // namespace kx
