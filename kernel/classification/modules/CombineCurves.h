#pragma once

#include "CurveModule.h"

namespace kx {

/// Two lists, curve by curve: their product in the mode "Muliply" (spelled so), else their sum. With one input open
/// the other passes.
class CombineCurves : public CurveModule
{
    KX_CLASS(CombineCurves, BaseOp)
public:
    CombineCurves();

protected:
    Curves calculate() const override;
};

} // namespace kx
