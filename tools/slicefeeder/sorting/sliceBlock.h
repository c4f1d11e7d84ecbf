#pragma once

#include "slicePosition.h"

#include <deque>

/// A run of evenly spaced positions with equally many time points: what can be written as one image.
///
/// The positions belong to a slicePositionList. Neighbouring blocks may share the one between them.
class sliceBlock
{
public:
    /// Distances may differ by the tolerance, in mm. Or each slice may lie beside its place by that share of the
    /// distance: scanners round positions, and their tables have some play.
    sliceBlock(double tolerance, double play) : _tolerance(tolerance), _play(play) {}
    sliceBlock(const sliceBlock&) = delete;
    sliceBlock& operator=(const sliceBlock&) = delete;

    /// Appends a higher position. False when the block would not be regular then.
    bool addPosition(slicePosition* position);
    /// Takes over the positions of a block that continues this one, with missing slices where there are gaps. Gives
    /// their number, or -1 and changes nothing when the other doesn't fit or more than `maxMissing` would be needed.
    int mergeBlock(const sliceBlock& other, int maxMissing);
    /// False when the block is empty afterwards. Not for a block that has been merged.
    bool popFront();
    bool popBack();

    const std::deque<slicePosition*>& positions() const { return _positions; }
    int timePoints() const { return _timePoints; }
    /// The mean distance of neighbours; 0 for a single position.
    double spacing() const { return _meanSpacing; }
    double firstPosition() const { return _positions.empty() ? 0 : _positions.front()->mean(); }
    double lastPosition() const { return _positions.empty() ? 0 : _positions.back()->mean(); }

private:
    bool isEvenUpTo(double end) const;
    void computeSpacing();
    void includeSpacing(size_t index);
    double stepsIn(double distance) const;

    std::deque<slicePosition*> _positions;
    int _timePoints = 0;
    double _tolerance;
    double _play;
    double _meanSpacing = 0;
    double _minSpacing = 0;
    double _maxSpacing = 0;
    /// Stands for every missing position. It lies at 0, so no spacing may be taken from it.
    slicePosition _dummyPosition;
};
