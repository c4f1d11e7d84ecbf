/*
 * Picks curves from a list in the order in which a text field names their indices.
 */
#include "SelectCurves.h"

#include "kxStringConversion.h"

namespace kx {

KX_CLASS_SOURCE(SelectCurves)

SelectCurves::SelectCurves() : CurveModule("inputCurveList", "outputCurveList")
{
    addFields<FloatField>("numInputCurvesFld");
    addFields<StringField>("inputCurveIDsFld selectCurvesFld");
    handleNotificationOn();
}

Curves SelectCurves::calculate() const
{
    const Curves& all = curvesAt("inputCurveList");
    const std::string indices = Tools::replace(field<StringField>("selectCurvesFld").getStringValue(), ",", " ");
    Curves selected;
    for (const KXint64 index : StringConversion::readIntegers(indices)) {
        // The cast makes a negative index huge, so this one test skips it too. The text "2,0,2"
        // gives the third, the first and again the third curve.
        if (size_t(index) < all.size()) {
            selected.push_back(all[size_t(index)]);
        }
    }
    return selected;
}

} // namespace kx
