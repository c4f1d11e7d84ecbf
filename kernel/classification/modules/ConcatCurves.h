#pragma once

#include "CurveModule.h"

namespace kx {

/// One list of curves after the other.
class ConcatCurves : public CurveModule
{
    KX_CLASS(ConcatCurves, BaseOp)
public:
    ConcatCurves();

protected:
    Curves calculate() const override;
};

} // namespace kx
