#include "slicePosition.h"

#include "dicomTags.h"
#include "slicefeederInfo.h"
#include "SliceGrid.h"
#include "tagHelpers.h"

#include <algorithm>
#include <map>
#include <utility>

bool slicePosition::tryAdd(slicefeederInfo* record, double axial)
{
    if (_records.empty()) {
        _minimum = _maximum = axial;
    } else if (!isAt(axial)) {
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
    _records.resize(std::max(size_t(count), _records.size()), nullptr);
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

SliceGrid::TimePoints slicePositionList::timePoints() const
{
    const bool areRepeated =
        std::any_of(begin(), end(), [](const auto& position) { return position->timePoints() > 1; });
    std::vector<std::vector<SliceGrid::Image>> images;
    for (const auto& position : _positions) {
        images.emplace_back(position->records().size());
        for (size_t i = 0; i < images.back().size() && areRepeated; ++i) {
            const Tagwood::Tree& tags = position->records()[i]->tags();
            images.back()[i] = {
                SliceGrid::valuesOf([&](uint32_t tag) { return textOf(tags, tag).value_or(""); }),
                numberOf(tags, dicomTags::InstanceNumber).value_or(0)};
        }
    }
    return SliceGrid::timePointsOf(images);
}

std::vector<slicePositionList> slicePositionList::splitByTime(
    const SliceGrid::TimePoints& timePoints, int maxMissing,
    const std::function<bool(const slicePositionList&)>& isRegular) const
{
    using Stack = std::map<size_t, slicefeederInfo*>; // by the index of the place
    std::map<size_t, Stack> stacks;                   // by time
    for (size_t place = 0; place < _positions.size(); ++place) {
        for (size_t i = 0; i < _positions[place]->records().size(); ++i) {
            stacks[timePoints.ofPlaces[place][i]][place] = _positions[place]->records()[i];
        }
    }
    const auto join = [&](const std::vector<Stack>& parts) {
        Stack places;
        for (const Stack& part : parts) {
            places.insert(part.begin(), part.end());
        }
        slicePositionList list(_tolerance);
        for (const auto& [place, ignored] : places) {
            slicePosition& position = *list._positions.emplace_back(std::make_unique<slicePosition>(_tolerance));
            for (const Stack& part : parts) {
                const auto found = part.find(place);
                position.tryAdd(found == part.end() ? nullptr : found->second, _positions[place]->mean());
            }
        }
        return list;
    };

    std::vector<slicePositionList> lists;
    while (!stacks.empty()) {
        const Stack largest = std::max_element(stacks.begin(), stacks.end(), [](auto& one, auto& other) {
                                  return one.second.size() < other.second.size();
                              })->second;
        const auto belongs = [&](const Stack& stack) {
            const size_t common = size_t(std::count_if(
                stack.begin(), stack.end(), [&](const auto& image) { return largest.count(image.first) > 0; }));
            const size_t missing = largest.size() + stack.size() - 2 * common;
            return missing == 0 ||
                   (missing <= std::min(size_t(maxMissing), common) && isRegular(join({largest, stack})));
        };
        std::vector<Stack> together;
        for (auto next = stacks.begin(); next != stacks.end();) {
            if (belongs(next->second)) {
                together.push_back(std::move(next->second));
                next = stacks.erase(next);
            } else {
                ++next;
            }
        }
        lists.push_back(join(together));
    }
    return lists;
}

void slicePositionList::addUnchecked(slicefeederInfo* record)
{
    if (_positions.empty()) {
        _positions.push_back(std::make_unique<slicePosition>());
    }
    _positions.front()->append(record);
}
