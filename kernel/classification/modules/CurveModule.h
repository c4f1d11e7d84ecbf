#pragma once

#include "ClassifierModule.h"
#include "kxLists.h"

namespace kx {

using Curves = std::vector<CurveData>;

std::vector<float> xValues(const CurveData& curve);
std::vector<float> yValues(const CurveData& curve);
/// As long as the shorter of the two.
CurveData makeCurve(const std::vector<float>& x, const std::vector<float>& y);
/// Point by point, as far as both curves reach; x is that of the first.
CurveData combine(const CurveData& a, const CurveData& b, bool multiply);
/// Each value becomes the mean of those within `reach` places of it.
std::vector<float> movingMean(const std::vector<float>& values, size_t reach);

/// Makes a list of curves from others, anew whenever one of its fields changes.
///
/// While a change runs through a web of them, one input may be new and the other old, of another length, or null.
class CurveModule : public ClassifierModule
{
public:
    void handleNotification(Field* field) override;
    void activateAttachments() override;

protected:
    CurveModule(const char* inputNames, const char* outputName);

    virtual Curves calculate() const = 0;
    /// Empty for an open input.
    const Curves& curvesAt(const char* inputName) const;

private:
    ListOutput<CurveList> _output;
};

} // namespace kx
