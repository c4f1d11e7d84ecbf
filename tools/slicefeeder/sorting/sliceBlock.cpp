#include "sliceBlock.h"

#include <algorithm>
#include <cmath>

bool sliceBlock::addPosition(slicePosition* position)
{
    if (_positions.empty()) {
        _positions.push_back(position);
        _timePoints = position->timePoints();
        return true;
    }
    const double distance = position->mean() - lastPosition();
    const bool isEven = _positions.size() == 1 ||
                        (_maxSpacing - _tolerance <= distance && distance <= _minSpacing + _tolerance) ||
                        isEvenUpTo(position->mean());
    if (position == _positions.back() || position->timePoints() != _timePoints || !isEven) {
        return false;
    }
    _positions.push_back(position);
    includeSpacing(_positions.size() - 1);
    return true;
}

/// Whether all would lie next to their places in an even stack that ends there.
bool sliceBlock::isEvenUpTo(double end) const
{
    const double spacing = (end - firstPosition()) / double(_positions.size());
    double place = firstPosition();
    return std::all_of(_positions.begin(), _positions.end(), [&](const slicePosition* position) {
        const double offset = position->mean() - place;
        place += spacing;
        return std::abs(offset) <= _play * spacing;
    });
}

void sliceBlock::computeSpacing()
{
    _meanSpacing = _minSpacing = _maxSpacing = 0;
    for (size_t index = 1; index < _positions.size(); ++index) {
        includeSpacing(index);
    }
}

/// The spacings cover the positions before this one so far.
void sliceBlock::includeSpacing(size_t index)
{
    const double distance = _positions[index]->mean() - _positions[index - 1]->mean();
    _minSpacing = index == 1 ? distance : std::min(_minSpacing, distance);
    _maxSpacing = index == 1 ? distance : std::max(_maxSpacing, distance);
    _meanSpacing = (_positions[index]->mean() - firstPosition()) / double(index);
}

/// How many spacings make up the distance; -1 for no whole number. A far-off slice gives more than an int holds.
double sliceBlock::stepsIn(double distance) const
{
    const double steps = std::floor(distance / _meanSpacing + 0.5);
    return std::abs(distance - steps * _meanSpacing) <= _tolerance ? steps : -1;
}

int sliceBlock::mergeBlock(const sliceBlock& other, int maxMissing)
{
    const size_t count = other._positions.size();
    if (_positions.size() < 2 || count < 1 || count > _positions.size() || other._timePoints > _timePoints) {
        return -1;
    }
    const bool isAppended = lastPosition() <= other.firstPosition();
    if (!isAppended && other.lastPosition() > firstPosition()) {
        return -1;
    }
    // Outwards from this block.
    std::vector<slicePosition*> taken(other._positions.begin(), other._positions.end());
    if (!isAppended) {
        std::reverse(taken.begin(), taken.end());
    }
    const slicePosition* const border = isAppended ? _positions.back() : _positions.front();
    const bool isShared = taken.front() == border;
    const double gapSteps = stepsIn(std::abs(taken.front()->mean() - border->mean()));
    const double innerSteps = count > 1 ? stepsIn(other._meanSpacing) : 1;
    // Two positions cannot have one place in the grid: the images of one of them would vanish.
    if ((gapSteps < 1 && !isShared) || innerSteps < 1) {
        return -1;
    }

    const auto dummiesBefore = [&](size_t index) { return (index == 0 ? gapSteps : innerSteps) - 1; };
    double missing = 0;
    for (size_t index = isShared; index < count; ++index) {
        missing += dummiesBefore(index) * _timePoints + (_timePoints - taken[index]->timePoints());
    }
    if (missing > maxMissing) {
        return -1;
    }

    _dummyPosition.pad(_timePoints);
    const auto outerEnd = [&] { return isAppended ? _positions.end() : _positions.begin(); };
    for (size_t index = isShared; index < count; ++index) {
        _positions.insert(outerEnd(), size_t(dummiesBefore(index)), &_dummyPosition);
        _positions.insert(outerEnd(), taken[index]);
        taken[index]->pad(_timePoints);
    }
    return int(missing);
}

bool sliceBlock::popFront()
{
    if (!_positions.empty()) {
        _positions.pop_front();
        computeSpacing();
    }
    return !_positions.empty();
}

bool sliceBlock::popBack()
{
    if (!_positions.empty()) {
        _positions.pop_back();
        computeSpacing();
    }
    return !_positions.empty();
}
