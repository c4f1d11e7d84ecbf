#include "gnRestrictedDrawing.h"

#include "gnMask.h"
#include "gnOutputs.h"

void gnRestrictedDrawing::setBreakCallback(BreakCallback callback, void* userData)
{
    _breakCallback = callback;
    _breakData = userData;
}

void gnRestrictedDrawing::getBreakCallback(BreakCallback* callback, void** userData) const
{
    gnStore(callback, _breakCallback);
    gnStore(userData, _breakData);
}

bool gnRestrictedDrawing::isVisible(const gnComponents<3>& point) const
{
    for (int axis = 0; _subVolumeOn && axis < 3; ++axis) {
        if (point[axis] < float(_subVolume.getMin(axis)) - 0.5f ||
            point[axis] >= float(_subVolume.getMax(axis)) + 0.5f) {
            return false;
        }
    }
    const float x = point.x() + 0.5f, y = point.y() + 0.5f, z = point.z() + 0.5f;
    return !_mask || !_mask->isInside(x, y, z) || !_mask->invMaskTest(unsigned(x), unsigned(y), unsigned(z), _maskMask);
}

float gnRestrictedDrawing::nextBorder(int axis, float place) const
{
    float next = INFINITY;
    const auto consider = [&](float border) { next = border > place ? std::min(next, border) : next; };
    if (_subVolumeOn) {
        consider(float(_subVolume.getMin(axis)) - 0.5f);
        consider(float(_subVolume.getMax(axis)) + 0.5f);
    }
    if (_mask) {
        const unsigned extents[] = {_mask->getSizeX(), _mask->getSizeY(), _mask->getSizeZ()};
        consider(std::clamp(std::floor(place + 0.5f) + 0.5f, -0.5f, float(extents[axis]) - 0.5f));
    }
    return next;
}

bool gnRestrictedDrawing::mayBePartlyVisible(const std::array<gnPoint3d, 3>& triangle) const
{
    gnPoint3d low, high;
    for (int axis = 0; axis < 3; ++axis) {
        low[axis] = std::min({triangle[0][axis], triangle[1][axis], triangle[2][axis]});
        high[axis] = std::max({triangle[0][axis], triangle[1][axis], triangle[2][axis]});
    }
    const bool isLowVisible = isVisible(low);
    for (float z = low.z(); z <= high.z(); z = nextBorder(2, z)) {
        for (float y = low.y(); y <= high.y(); y = nextBorder(1, y)) {
            for (float x = low.x(); x <= high.x(); x = nextBorder(0, x)) {
                if (isVisible(gnPoint3d(x, y, z)) != isLowVisible) {
                    return true;
                }
            }
        }
    }
    return false;
}
