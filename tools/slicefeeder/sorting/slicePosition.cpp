#include "slicePosition.h"

#include "slicefeederInfo.h"

#include <algorithm>

bool slicePosition::tryAdd(slicefeederInfo* record, double axial)
{
    if (_records.empty()) {
        _minimum = _maximum = axial;
    } else if (axial < _maximum - _tolerance || isBelow(axial)) {
        return false;
    }
    _records.push_back(record);
    _mean += (axial - _mean) / double(_records.size());
    _minimum = std::min(_minimum, axial);
    _maximum = std::max(_maximum, axial);
    return true;
}

void slicePosition::pad(int count)
{
    _records.resize(size_t(std::max(count, timePoints())), nullptr);
}

void slicePositionList::add(slicefeederInfo* record)
{
    if (record) {
        add(record, record->axialPosition());
    }
}

void slicePositionList::add(slicefeederInfo* record, double axialPosition)
{
    // If this one lies too high, so do all that follow.
    const auto first = std::partition_point(
        _positions.begin(), _positions.end(), [&](const auto& position) { return position->isBelow(axialPosition); });
    if (first == _positions.end() || !(*first)->tryAdd(record, axialPosition)) {
        (*_positions.insert(first, std::make_unique<slicePosition>(_tolerance)))->tryAdd(record, axialPosition);
    }
}

void slicePositionList::addUnchecked(slicefeederInfo* record)
{
    if (_positions.empty()) {
        _positions.push_back(std::make_unique<slicePosition>());
    }
    _positions.front()->append(record);
}
