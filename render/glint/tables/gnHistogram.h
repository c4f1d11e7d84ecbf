#pragma once

#include "GlintExport.h"

#include <cstdint>
#include <vector>

/// Counts the values of an interval in bins of equal width. The right border belongs to the last bin.
class GLINT_EXPORT gnHistogram
{
public:
    explicit gnHistogram(double left = 0, double right = 1, int entries = -1) { reInit(left, right, entries); }
    virtual ~gnHistogram() = default;

    /// Empties it. Fewer entries than 1 mean one for each whole number, or 4097 for a span above 65535.
    void reInit(double left, double right, int entries);
    void init(double left, double right, int entries) { reInit(left, right, entries); }
    bool operator==(const gnHistogram& other) const;

    /// The bin, or -1 outside the interval.
    int getEntryForVal(double value) const;
    /// Adds to the value's bin; false outside the interval.
    bool changeMappedEntry(double value, int delta);

    int32_t* getTable() { return _counts.data(); }
    const int32_t* getTable() const { return _counts.data(); }
    int getNumEntries() const { return int(_counts.size()); }
    double getIntervalMin() const { return _left; }
    double getIntervalMax() const { return _right; }

    /// The least and the greatest count that changeMappedEntry ever left in a bin, and the last bins to have had them.
    double getMinNon0Value() const { return _minValue; }
    double getMaxValue() const { return _maxValue; }
    double getMinEntry() const { return _minEntry; }
    double getMaxEntry() const { return _maxEntry; }

    /// Draws a chart within (0, 0) to (1, 1): of low to high with useInterval, otherwise of everything.
    virtual void draw(double low, double high, bool useInterval) const;
    /// Writes a text file: comment lines that begin with "%", and the counts, 16 to a line.
    bool saveHist(const char* path) const;

private:
    std::vector<int32_t> _counts;
    double _left = 0;
    double _right = 0;
    int _minEntry = 0;
    int _maxEntry = 0;
    int32_t _minValue = 0;
    int32_t _maxValue = 0;
};
