/*
 * Adds up the curves of its input list point by point into a list of a single curve.
 */
#include "CurveArithmetic.h"

namespace kx {

KX_CLASS_SOURCE(CurveArithmetic)

CurveArithmetic::CurveArithmetic() : CurveModule("inCurveList", "outCurve")
{
    addFields<StringField>("operatorType");
    handleNotificationOn();
}

Curves CurveArithmetic::calculate() const
{
    Curves sum;
    for (const CurveData& curve : curvesAt("inCurveList")) {
        // The first curve starts the sum and lends it its x values; each shorter curve that
        // follows cuts the sum to its own length.
        sum = {sum.empty() ? curve : combine(sum[0], curve, false)};
    }
    return sum;
}

} // namespace kx
