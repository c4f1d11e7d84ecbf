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
    } else if (axial < _maximum - _tolerance || isBelow(axial)) {
        return false;
    }
    _records.push_back(record);
    _mean += (axial - _mean) / double(_records.size());
    _minimum = std::min(_minimum, axial);
    _maximum = std::max(_maximum, axial);
    return true;
}

void slicePosition::setTimePoints(const std::vector<size_t>& timePoints)
{
    std::map<size_t, slicefeederInfo*> ordered;
    for (size_t i = 0; i < timePoints.size(); ++i) {
        ordered.emplace(timePoints[i], _records[i]);
    }
    _records.clear();
    _timePointOf.clear();
    for (const auto& [timePoint, record] : ordered) {
        _records.push_back(record);
        _timePointOf.push_back(timePoint);
    }
}

void slicePosition::pad(int count)
{
    if (count <= timePoints()) {
        return;
    }
    const std::vector<slicefeederInfo*> records = std::exchange(_records, {});
    _records.resize(size_t(count), nullptr);
    const bool isKnown =
        _timePointOf.size() == records.size() &&
        std::all_of(_timePointOf.begin(), _timePointOf.end(), [&](size_t t) { return t < size_t(count); });
    for (size_t i = 0; i < records.size(); ++i) {
        _records[isKnown ? _timePointOf[i] : i] = records[i];
    }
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

void slicePositionList::alignTimePoints()
{
    const auto isRepeated = [](const auto& position) { return position->timePoints() > 1; };
    if (std::none_of(_positions.begin(), _positions.end(), isRepeated)) {
        return;
    }
    std::vector<std::vector<SliceGrid::Image>> images;
    for (const auto& position : _positions) {
        images.emplace_back();
        for (const slicefeederInfo* const record : position->records()) {
            SliceGrid::Image& image = images.back().emplace_back();
            for (const std::vector<uint32_t>& tags : {SliceGrid::timeTags, SliceGrid::groupTags}) {
                for (const uint32_t tag : tags) {
                    image.values.push_back(SliceGrid::valueOf(textOf(record->tags(), tag).value_or("")));
                }
            }
            image.instance = numberOf(record->tags(), dicomTags::InstanceNumber).value_or(0);
        }
    }
    const SliceGrid::TimePoints timePoints = SliceGrid::timePointsOf(images);
    _areTimePointsCertain = timePoints.areCertain;
    for (size_t p = 0; p < _positions.size(); ++p) {
        _positions[p]->setTimePoints(timePoints.ofPlaces[p]);
    }
}

std::vector<slicePositionList> slicePositionList::splitByTime() const
{
    const auto forEachRecord = [&](const auto& treat) {
        for (const auto& position : _positions) {
            for (size_t i = 0; i < position->records().size(); ++i) {
                if (slicefeederInfo* const record = position->records()[i]) {
                    treat(position->timePointOf(i), position->mean(), record);
                }
            }
        }
    };
    std::map<size_t, std::vector<double>> places;
    forEachRecord([&](size_t timePoint, double place, slicefeederInfo*) { places[timePoint].push_back(place); });
    const auto isBefore = [](const auto& one, const auto& other) {
        return one.size() == other.size() ? one < other : one.size() > other.size();
    };
    std::map<std::vector<double>, slicePositionList, decltype(isBefore)> found(isBefore);
    forEachRecord([&](size_t timePoint, double place, slicefeederInfo* record) {
        found.try_emplace(places[timePoint], _tolerance).first->second.add(record, place);
    });
    std::vector<slicePositionList> lists;
    for (auto& [ignored, list] : found) {
        lists.push_back(std::move(list));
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
