/*
 * Fills the coordinates of a curve from float arrays and counts its complete points; the other
 * lists only get their class lines here.
 */
#include "kxLists.h"

#include <algorithm>

namespace kx {

KX_CLASS_SOURCE(ListBase)
KX_CLASS_SOURCE(XMarkerList)
KX_CLASS_SOURCE(PointList)
KX_CLASS_SOURCE(SphereList)
KX_CLASS_SOURCE(VectorList)
KX_CLASS_SOURCE(DiscList)
KX_CLASS_SOURCE(RasterFunction)
KX_CLASS_SOURCE(RasterFunctionList)
KX_CLASS_SOURCE(KeyFrameList)
KX_CLASS_SOURCE(CurveData)
KX_CLASS_SOURCE(CurveList)

namespace {

// Count 3 with stride 2 takes values 0, 2 and 4; a count of 0 empties the target.
void copyStrided(std::vector<float>& target, int count, const float* values, int stride)
{
    target.clear();
    for (int i = 0; i < count; ++i) {
        target.push_back(values[std::ptrdiff_t(i) * stride]);
    }
}

} // namespace

void CurveData::setX(int count, const float* values, int stride)
{
    copyStrided(_x, count, values, stride);
}

void CurveData::setY(int count, const float* values, int stride)
{
    copyStrided(_y, count, values, stride);
}

int CurveData::getNumPoints() const
{
    // Five x and three y make three points.
    return int(std::min(_x.size(), _y.size()));
}

} // namespace kx
