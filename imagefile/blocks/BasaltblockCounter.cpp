/*
 * Walks the unit blocks of a box like an odometer: a dimension that reaches its end falls back to
 * its start and the next one in the order advances. setStep() fixes the number of dimensions, so
 * it comes before setBox().
 */
#include "BasaltblockCounter.h"

#include <algorithm>

void BasaltblockCounter::setStep(const BasaltVector<int>& step)
{
    _step = step;
    _start.assign(step.size(), 0);
    _end = _start;
    _position.assign(step.size(), 0);
    _size = _position;
}

void BasaltblockCounter::setBox(const int* start, const int* size)
{
    for (size_t i = 0; i < _step.size(); ++i) {
        _start[i] = _position[i] = start[i];
        _end[i] = _start[i] + size[i];
        updateSize(i);
    }
}

void BasaltblockCounter::updateSize(size_t dimension)
{
    // A step of 4 in a box of 10 gives the sizes 4, 4 and 2.
    _size[dimension] = int(std::min<int64_t>(_step[dimension], _end[dimension] - _position[dimension]));
}

bool BasaltblockCounter::increment()
{
    for (const int d : _order) {
        const size_t dimension = size_t(d);
        const int64_t next = int64_t(_position[dimension]) + _step[dimension];
        const bool isBehind = next >= _end[dimension];
        _position[dimension] = int(isBehind ? _start[dimension] : next);
        updateSize(dimension);
        if (!isBehind) {
            return true;
        }
    }
    // By now every dimension in the order is back at its start.
    return false;
}
