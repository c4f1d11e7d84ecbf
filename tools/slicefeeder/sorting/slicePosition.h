#pragma once

#include "SliceGrid.h"

#include <functional>
#include <memory>
#include <vector>

class slicefeederInfo;

/// The records that lie at one place along the normal, one for each time point. Null stands for a missing slice.
class slicePosition
{
public:
    explicit slicePosition(double tolerance = 0) : _tolerance(tolerance) {}

    /// False when the records would then lie farther apart than the tolerance.
    bool tryAdd(slicefeederInfo* record, double axialPosition);
    /// Wherever it lies.
    void append(slicefeederInfo* record) { _records.push_back(record); }
    /// Puts missing slices where there is no record, up to that many time points.
    void pad(int count);

    const std::vector<slicefeederInfo*>& records() const { return _records; }
    int timePoints() const { return int(_records.size()); }
    double mean() const { return _mean; }
    bool isAt(double axialPosition) const { return _maximum - _tolerance <= axialPosition && !isBelow(axialPosition); }
    /// Too low to take a record with that axial position.
    bool isBelow(double axialPosition) const { return _minimum + _tolerance < axialPosition; }

private:
    std::vector<slicefeederInfo*> _records;
    double _tolerance;
    double _mean = 0;
    double _minimum = 0;
    double _maximum = 0;
};

/// Owns the positions of a group of records, in ascending order.
class slicePositionList
{
public:
    explicit slicePositionList(double tolerance) : _tolerance(tolerance) {}

    /// To the first position that takes it, or to a new one.
    void add(slicefeederInfo* record, double axialPosition);
    /// Where it lies. Null is ignored.
    void add(slicefeederInfo* record);
    /// As a further time point of the first position, wherever it lies.
    void addUnchecked(slicefeederInfo* record);

    /// To which of them each record belongs.
    SliceGrid::TimePoints timePoints() const;
    /// Time points with records at the same places stay together. So do those that miss a few of many, if they make
    /// one regular block. Others are passes with a range of their own, or were stopped.
    std::vector<slicePositionList> splitByTime(
        const SliceGrid::TimePoints& timePoints, int maxMissing,
        const std::function<bool(const slicePositionList&)>& isRegular) const;

    auto begin() const { return _positions.begin(); }
    auto end() const { return _positions.end(); }

private:
    std::vector<std::unique_ptr<slicePosition>> _positions;
    double _tolerance;
};
