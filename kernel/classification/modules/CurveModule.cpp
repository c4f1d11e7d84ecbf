/*
 * Holds the arithmetic on curves and the base of the modules that use it. A change of a field
 * makes the module calculate its whole list anew and set it at the output, which tells the modules
 * connected there to do the same.
 */
#include "CurveModule.h"

#include <numeric>

namespace kx {

namespace {

std::vector<float> coordinates(const CurveData& curve, float (CurveData::*get)(int) const)
{
    std::vector<float> values(size_t(curve.getNumPoints()));
    for (size_t i = 0; i < values.size(); ++i) {
        values[i] = (curve.*get)(int(i));
    }
    return values;
}

} // namespace

std::vector<float> xValues(const CurveData& curve)
{
    return coordinates(curve, &CurveData::getX);
}

std::vector<float> yValues(const CurveData& curve)
{
    return coordinates(curve, &CurveData::getY);
}

CurveData makeCurve(const std::vector<float>& x, const std::vector<float>& y)
{
    CurveData curve;
    curve.setX(int(x.size()), x.data());
    curve.setY(int(y.size()), y.data());
    return curve;
}

CurveData combine(const CurveData& a, const CurveData& b, bool multiply)
{
    std::vector<float> y(size_t(std::min(a.getNumPoints(), b.getNumPoints())));
    for (int i = 0; i < int(y.size()); ++i) {
        y[size_t(i)] = multiply ? a.getY(i) * b.getY(i) : a.getY(i) + b.getY(i);
    }
    // x may still be longer than y here, and makeCurve cuts it: curves of 100 and 80 points give
    // 80.
    return makeCurve(xValues(a), y);
}

std::vector<float> movingMean(const std::vector<float>& values, size_t reach)
{
    std::vector<float> means(values.size());
    for (size_t i = 0; i < values.size(); ++i) {
        // The window is cut at both ends and always holds the value itself, so there is no
        // division by zero. Of 10 values with a reach of 2, the first is averaged over 0 to 2, the
        // sixth over 3 to 7 and the last over 7 to 9.
        const float* const first = values.data() + i - std::min(i, reach);
        const float* const end = values.data() + std::min(values.size(), i + reach + 1);
        means[i] = float(std::accumulate(first, end, 0.0) / double(end - first));
    }
    return means;
}

// Notifications stay off until the derived constructor turns them on, since calculate is pure
// virtual here and the derived class still has fields to add.
CurveModule::CurveModule(const char* inputNames, const char* outputName)
    : ClassifierModule(0, 0), _output(*this, outputName)
{
    addFields<BaseField>(inputNames);
}

void CurveModule::handleNotification(Field* changed)
{
    // The output's own change is passed over, or setting the list would start another calculation
    // from within.
    if (!_output.isField(changed)) {
        _output.set(calculate());
    }
}

void CurveModule::activateAttachments()
{
    BaseOp::activateAttachments();
    _output.set(calculate());
}

const Curves& CurveModule::curvesAt(const char* inputName) const
{
    // Lives as long as the program, so that the reference returned for an open input stays valid.
    static const Curves none;
    const CurveList* const list = objectAt<CurveList>(inputName);
    return list ? list->items : none;
}

} // namespace kx
