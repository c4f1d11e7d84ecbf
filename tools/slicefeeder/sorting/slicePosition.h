#pragma once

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
    /// Tells to which time point each record belongs, and puts them in that order.
    void setTimePoints(const std::vector<size_t>& timePoints);
    size_t timePointOf(size_t record) const
    {
        return _timePointOf.size() == _records.size() ? _timePointOf[record] : record;
    }
    /// Puts missing slices where there is no record, up to that many time points.
    void pad(int count);

    const std::vector<slicefeederInfo*>& records() const { return _records; }
    int timePoints() const { return int(_records.size()); }
    double mean() const { return _mean; }
    /// Too low to take a record with that axial position.
    bool isBelow(double axialPosition) const { return _minimum + _tolerance < axialPosition; }

private:
    std::vector<slicefeederInfo*> _records;
    std::vector<size_t> _timePointOf;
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

    /// Finds the time points of all records.
    void alignTimePoints();
    /// Time points that have records at the same places stay together. A scan may have been stopped in its last one.
    std::vector<slicePositionList> splitByTime() const;
    bool areTimePointsCertain() const { return _areTimePointsCertain; }

    auto begin() const { return _positions.begin(); }
    auto end() const { return _positions.end(); }

private:
    std::vector<std::unique_ptr<slicePosition>> _positions;
    double _tolerance;
    bool _areTimePointsCertain = true;
};
