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

bool gnRestrictedDrawing::isMasked(const gnComponents<3>& point) const
{
    return _mask && _mask->isInside(point.x(), point.y(), point.z()) &&
           _mask->invMaskTest(unsigned(point.x()), unsigned(point.y()), unsigned(point.z()), _maskMask);
}

bool gnRestrictedDrawing::isOutsideSubVolume(const gnPoint3d& point) const
{
    for (int axis = 0; _subVolumeOn && axis < 3; ++axis) {
        if (point[axis] < float(_subVolume.getMin(axis)) || point[axis] > float(_subVolume.getMax(axis))) {
            return true;
        }
    }
    return false;
}
