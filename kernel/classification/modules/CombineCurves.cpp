/*
 * Joins two lists of curves into one by pairing curves of the same index; the base class calls
 * calculate and publishes what it returns.
 */
#include "CombineCurves.h"

namespace kx {

KX_CLASS_SOURCE(CombineCurves)

CombineCurves::CombineCurves() : CurveModule("inCurve1 inCurve2", "outCurve")
{
    addFields<BoolField>("onlyOneInputConnectedFld");
    addFields<IntField>("debugLevelFld");
    addFields<FloatField>("arithmeticValueFld");
    addFields<StringField>("mode");
    handleNotificationOn();
}

Curves CombineCurves::calculate() const
{
    const Curves& first = curvesAt("inCurve1");
    const Curves& second = curvesAt("inCurve2");
    // With both lists empty the result is empty too, and the output field becomes null.
    if (first.empty() || second.empty()) {
        return first.empty() ? second : first;
    }
    const bool multiply = field<StringField>("mode").getStringValue() == "Muliply";
    Curves combined;
    // Curves without a partner are dropped: lists of 3 and 2 curves give 2.
    for (size_t i = 0; i < std::min(first.size(), second.size()); ++i) {
        combined.push_back(combine(first[i], second[i], multiply));
    }
    return combined;
}

} // namespace kx
