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
    for (int axis = 0; _subVolumeOn && axis < 3; ++axis) {
        const float start = float(_subVolume.getMin(axis)) - 0.5f, end = float(_subVolume.getMax(axis)) + 0.5f;
        if (high[axis] < start || low[axis] >= end) {
            return false;
        }
        if ((low[axis] < start) != (high[axis] < start) || (low[axis] < end) != (high[axis] < end)) {
            return true;
        }
    }
    if (!_mask) {
        return false;
    }
    const unsigned extents[] = {_mask->getSizeX(), _mask->getSizeY(), _mask->getSizeZ()};
    int from[3], to[3];
    bool isWithin = true;
    for (int axis = 0; axis < 3; ++axis) {
        isWithin &= low[axis] >= -0.5f && high[axis] + 0.5f < float(extents[axis]);
    }
    if (!isWithin) {
        return true;
    }
    for (int axis = 0; axis < 3; ++axis) {
        from[axis] = int(low[axis] + 0.5f);
        to[axis] = int(high[axis] + 0.5f);
    }
    const bool isHidden = _mask->invMaskTest(unsigned(from[0]), unsigned(from[1]), unsigned(from[2]), _maskMask);
    for (int z = from[2]; z <= to[2]; ++z) {
        for (int y = from[1]; y <= to[1]; ++y) {
            for (int x = from[0]; x <= to[0]; ++x) {
                if (bool(_mask->invMaskTest(unsigned(x), unsigned(y), unsigned(z), _maskMask)) != isHidden) {
                    return true;
                }
            }
        }
    }
    return false;
}
