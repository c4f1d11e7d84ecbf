#include "gnHistogram.h"

#include "gnAllocate.h"
#include "gnGLState.h"
#include "gnTools.h"

#include <fstream>
#include <locale>
#include <tuple>

namespace {

/// In rising order, and never empty.
std::pair<double, double> properInterval(double a, double b)
{
    if (a == b) {
        b = std::max(a + 1e-9, std::nextafter(a, HUGE_VAL));
    }
    return {std::min(a, b), std::max(a, b)};
}

} // namespace

void gnHistogram::reInit(double left, double right, int entries)
{
    std::tie(_left, _right) = properInterval(left, right);
    _minEntry = _maxEntry = 0;
    _minValue = INT32_MAX;
    _maxValue = INT32_MIN;
    if (entries < 1) {
        const double span = _right - _left;
        entries = int(span <= 65535 ? span : 4096) + 1;
    }
    gnAllocateOrExit("Error in gnHistogram::reInit: Not enough memory.", [&] { _counts.assign(entries, 0); });
}

bool gnHistogram::operator==(const gnHistogram& other) const
{
    const auto fields = [](const gnHistogram& h) {
        return std::tie(h._left, h._right, h._minEntry, h._maxEntry, h._minValue, h._maxValue, h._counts);
    };
    return fields(*this) == fields(other);
}

int gnHistogram::getEntryForVal(double value) const
{
    const double share = (value - _left) / (_right - _left);
    return share >= 0 && share <= 1 ? std::min(int(share * getNumEntries()), getNumEntries() - 1) : -1;
}

bool gnHistogram::changeMappedEntry(double value, int delta)
{
    const int entry = getEntryForVal(value);
    if (entry < 0) {
        return false;
    }
    int32_t& count = _counts[entry];
    count = int32_t(std::clamp<int64_t>(int64_t(count) + delta, INT32_MIN, INT32_MAX));
    if (count <= _minValue) {
        _minValue = count;
        _minEntry = entry;
    }
    if (count >= _maxValue) {
        _maxValue = count;
        _maxEntry = entry;
    }
    return true;
}

void gnHistogram::draw(double low, double high, bool useInterval) const
{
    std::tie(low, high) = useInterval ? properInterval(low, high) : std::pair(_left, _right);
    if (!(low <= _right && high >= _left)) {
        return;
    }
    low = std::max(low, _left);
    const int first = std::max(getEntryForVal(low), 0);
    const int last = std::max(getEntryForVal(std::min(high, _right)), first);
    const int32_t largest = useInterval ? *std::max_element(&_counts[first], &_counts[last] + 1) : _maxValue;
    if (!useInterval && _minValue > _maxValue) {
        return;
    }
    // 1 where there is a bin for each whole number.
    const double binStep = (_right - _left) / std::max(getNumEntries() - 1, 1);

    const gnAttribGuard attributes(GL_ALL_ATTRIB_BITS);
    const gnMatrixGuard modelView;
    glDisable(GL_LIGHTING);
    glDisable(GL_DEPTH_TEST);
    glLineWidth(1);
    glOrtho(-1, 1, -1, 1, -10, 10);
    const unsigned flags = gnTools::STEMS | gnTools::AXES | gnTools::MEAN_Y | gnTools::STATISTICS_LABELS |
                           gnTools::DEVIATION_Y | gnTools::MEDIAN;
    gnTools::draw(
        {0.1f, 0.2f}, {0.7f, 0.7f}, {float(low), 0}, {float((last - first) * binStep), float(largest)}, &_counts[first],
        last - first + 1, gnTools::INT32, nullptr, 0, gnTools::PACKED_COLORS, flags, {0.005f, 0.005f}, {1, 1},
        {1, 0.8f, 1, 0.9f}, {0.8f, 1, 1, 0.8f}, {1, 0.5f, 1, 1}, {1, 0.5f, 0.5f, 1}, {1, 1, 1, 0.2f},
        {0.5f, 1, 0.5f, 0.2f}, {0.5f, 1, 1, 1});
}

bool gnHistogram::saveHist(const char* path) const
{
    std::ofstream file(path ? path : "");
    file.imbue(std::locale::classic());
    file << "%Number of entries in histogram:    " << getNumEntries() << '\n'
         << "%Left border of histogram interval: " << _left << '\n'
         << "%Right border of histogram interval:" << _right << '\n'
         << "%An entry with the minimum value:   " << getMinEntry() << '\n'
         << "%An entry with the maximum value:   " << getMaxEntry() << '\n'
         << "%Minimum value != 0 in histogram:   " << getMinNon0Value() << '\n'
         << "%Maximum value in histogram:        " << getMaxValue() << '\n';
    for (int i = 0; i < getNumEntries(); ++i) {
        if (i % 256 == 0) {
            file << "%Entry #" << i << "-...:\n";
        }
        file << _counts[i] << (i % 16 == 15 ? " \n" : " ");
    }
    file << '\n';
    file.close();
    return !file.fail();
}
