/*
 * Appends the second input's curves to those of the first, keeping the order within both.
 */
#include "ConcatCurves.h"

namespace kx {

KX_CLASS_SOURCE(ConcatCurves)

ConcatCurves::ConcatCurves() : CurveModule("inCurves1 inCurves2", "outCurveList")
{
    handleNotificationOn();
}

Curves ConcatCurves::calculate() const
{
    // A copy, because curvesAt refers to a list that another module owns.
    Curves curves = curvesAt("inCurves1");
    const Curves& second = curvesAt("inCurves2");
    curves.insert(curves.end(), second.begin(), second.end());
    return curves;
}

} // namespace kx
