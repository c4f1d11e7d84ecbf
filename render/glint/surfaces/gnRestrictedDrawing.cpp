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

bool gnRestrictedDrawing::mayBePartlyVisible(const gnPoint3d& low, const gnPoint3d& high) const
{
    for (int axis = 0; axis < 3; ++axis) {
        for (const float border : {_subVolume.getMin(axis) - 0.5f, _subVolume.getMax(axis) + 0.5f}) {
            if (_subVolumeOn && low[axis] < border && high[axis] >= border) {
                return true;
            }
        }
    }
    if (!_mask) {
        return false;
    }
    const gnPoint3d from(low.x() + 0.5f, low.y() + 0.5f, low.z() + 0.5f);
    const gnPoint3d to(high.x() + 0.5f, high.y() + 0.5f, high.z() + 0.5f);
    if (!_mask->isInside(from.x(), from.y(), from.z()) || !_mask->isInside(to.x(), to.y(), to.z())) {
        return true;
    }
    const auto isHidden = [this](int x, int y, int z) { return _mask->invMaskTest(x, y, z, _maskMask) != 0; };
    const bool isFirstHidden = isHidden(int(from.x()), int(from.y()), int(from.z()));
    for (int z = int(from.z()); z <= int(to.z()); ++z) {
        for (int y = int(from.y()); y <= int(to.y()); ++y) {
            for (int x = int(from.x()); x <= int(to.x()); ++x) {
                if (isHidden(x, y, z) != isFirstHidden) {
                    return true;
                }
            }
        }
    }
    return false;
}
