#pragma once

#include "kxBase.h"
#include "KXExport.h"
#include "kxMath.h"

#include <string>
#include <vector>

namespace kx {

/// What modules hand around as lists of things in an image. Most have a type and nothing in them.
class KX_EXPORT ListBase : public Base
{
    KX_CLASS(ListBase, Base)
};

#define KX_LIST(Name)                                                                                                  \
    class KX_EXPORT Name : public ListBase                                                                             \
    {                                                                                                                  \
        KX_CLASS(Name, ListBase)                                                                                       \
    };
KX_LIST(PointList)
KX_LIST(SphereList)
KX_LIST(VectorList)
KX_LIST(DiscList)
KX_LIST(RasterFunction)
KX_LIST(RasterFunctionList)
KX_LIST(KeyFrameList)
#undef KX_LIST

/// A named place in the world.
struct XMarker
{
    Tvec3 position;
    std::string name;
    int id = 0;
    int type = 0; ///< means what the list's maker says
};

class KX_EXPORT XMarkerList : public ListBase
{
    KX_CLASS(XMarkerList, ListBase)
public:
    std::vector<XMarker> items;
};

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

class KX_EXPORT CurveList : public ListBase
{
    KX_CLASS(CurveList, ListBase)
public:
    std::vector<CurveData> items;
};

} // namespace kx
