#pragma once

#include "CurveModule.h"

namespace kx {

/// The curves whose indices "selectCurvesFld" lists, separated by commas. An index without a curve is skipped.
class SelectCurves : public CurveModule
{
    KX_CLASS(SelectCurves, BaseOp)
public:
    SelectCurves();

protected:
    Curves calculate() const override;
};

} // namespace kx
