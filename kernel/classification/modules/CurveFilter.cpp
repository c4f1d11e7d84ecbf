/*
 * Smooths each curve of the input list on its own and keeps its x values. Of the fields added here
 * only "smoothingStrength" has an effect.
 */
#include "CurveFilter.h"

namespace kx {

KX_CLASS_SOURCE(CurveFilter)

CurveFilter::CurveFilter() : CurveModule("inCurves", "outCurves")
{
    addFields<BoolField>("enableParserOptimization onlyProcessMarkedInterval");
    addFields<FloatField>(
        "markerEnd markerStart parserExtValueA parserExtValueB parserExtValueC parserExtValueD smoothingStrength");
    addFields<StringField>("filterMode parserData parserErrorText parserExpression");
    handleNotificationOn();
}

Curves CurveFilter::calculate() const
{
    Curves smoothed;
    for (const CurveData& curve : curvesAt("inCurves")) {
        // A strength of 2 averages up to 5 points, 2.9 is cut to 2, and 0 or less leaves the
        // values as they are.
        smoothed.push_back(
            makeCurve(xValues(curve), movingMean(yValues(curve), size_t(count("smoothingStrength", 0)))));
    }
    return smoothed;
}

} // namespace kx
