#pragma once

#include "kxBase.h"
#include "KXExport.h"

#include <vector>

namespace kx {

/// What modules hand around as lists of things in an image. They have a type and nothing in them yet.
class KX_EXPORT ListBase : public Base
{
    KX_CLASS(ListBase, Base)
};

#define KX_LIST(Name)                                                                                                  \
    class KX_EXPORT Name : public ListBase                                                                             \
    {                                                                                                                  \
        KX_CLASS(Name, ListBase)                                                                                       \
    };
KX_LIST(XMarkerList)
KX_LIST(PointList)
KX_LIST(SphereList)
KX_LIST(VectorList)
KX_LIST(DiscList)
KX_LIST(RasterFunction)
KX_LIST(RasterFunctionList)
KX_LIST(KeyFrameList)
#undef KX_LIST

/// The points of a curve, for diagrams.
class KX_EXPORT CurveData : public Base
{
    KX_CLASS(CurveData, Base)
public:
    /// Copies `count` values that lie `stride` apart.
    void setX(int count, const float* values, int stride = 1);
    void setY(int count, const float* values, int stride = 1);
    /// Points that have both coordinates.
    int getNumPoints() const;
    float getX(int i) const { return _x[size_t(i)]; }
    float getY(int i) const { return _y[size_t(i)]; }

private:
    std::vector<float> _x, _y;
};

} // namespace kx
