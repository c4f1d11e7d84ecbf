#pragma once

#include "CurveModule.h"

namespace kx {

/// A moving mean over "smoothingStrength" points to each side, and over fewer at a curve's ends.
class CurveFilter : public CurveModule
{
    KX_CLASS(CurveFilter, BaseOp)
public:
    CurveFilter();

protected:
    Curves calculate() const override;
};

} // namespace kx
