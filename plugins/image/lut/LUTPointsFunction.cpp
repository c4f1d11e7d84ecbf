/*
 * Turns text into rows of colour points and fills lookup tables by linear interpolation between
 * them. setPoints() parses the text into _rows, which the render methods read through getColor().
 * That lookup relies on each row being sorted by value.
 */
#include "LUTPointsFunction.h"

#include <algorithm>
#include <cmath>
#include <sstream>

namespace kx {

KX_CLASS_SOURCE(LUTPointsFunction)

namespace {

/// Null for a sound point, or for blanks, which give no numbers.
const char* readPoint(const std::string& text, std::vector<double>& numbers)
{
    std::istringstream stream(text);
    stream.imbue(std::locale::classic());
    // Skipping blanks first lets trailing ones end the loop instead of failing as a number.
    while (!stream.eof() && !(stream >> std::ws).eof()) {
        if (!(stream >> numbers.emplace_back())) {
            return "has something that is no number";
        }
    }
    if (numbers.empty()) {
        return nullptr;
    }
    if (numbers.size() != 5 && numbers.size() != 6) {
        return "needs five or six numbers";
    }
    if (std::any_of(&numbers[1], &numbers[1] + 4, [](double c) { return c < 0 || c > 1; })) {
        return "has a colour or alpha outside 0 to 1";
    }
    // A missing sixth number becomes row 0.
    numbers.resize(6);
    const double row = numbers[5];
    return row < 0 || row > 255 || row != std::floor(row) ? "has a row that is not one of 0 to 255" : nullptr;
}

} // namespace

// Builds the rows aside and stores them only once every point is sound, so a fault leaves the
// earlier table in place. Blank points are skipped and not counted in the fault's number.
std::string LUTPointsFunction::setPoints(const std::string& text)
{
    std::vector<Row> rows(1);
    int count = 0;
    for (size_t start = 0, end = 0; start < text.size(); start = end + 1) {
        end = std::min(text.find_first_of(";\n", start), text.size());
        const std::string point = text.substr(start, end - start);
        std::vector<double> n;
        if (const char* fault = readPoint(point, n)) {
            return "Point " + std::to_string(count + 1) + " (" + point.substr(point.find_first_not_of(' ')) + ") " +
                   fault + ".";
        }
        if (!n.empty()) {
            ++count;
            rows.resize(std::max(rows.size(), size_t(n[5]) + 1));
            rows[size_t(n[5])].push_back({n[0], {n[1], n[2], n[3], n[4]}});
        }
    }
    for (Row& row : rows) {
        // Stable, so points of equal value keep their text order and form a hard step.
        std::stable_sort(row.begin(), row.end(), [](const Point& a, const Point& b) { return a.value < b.value; });
    }
    _rows = std::move(rows);
    changed();
    return {};
}

LUTPointsFunction::Color LUTPointsFunction::getColor(const Row& row, double value)
{
    if (row.empty()) {
        return {};
    }
    // Finds the first point above value, so the divisor below is never zero, even with duplicates.
    // Between points at 0 and 255, value 51 gives share 0.2.
    const auto next =
        std::upper_bound(row.begin(), row.end(), value, [](double v, const Point& point) { return v < point.value; });
    if (next == row.begin() || next == row.end()) {
        return (next == row.end() ? row.back() : row.front()).color;
    }
    const Point& before = next[-1];
    const double share = (value - before.value) / (next->value - before.value);
    Color color;
    for (size_t i = 0; i < 4; ++i) {
        color[i] = before.color[i] + share * (next->color[i] - before.color[i]);
    }
    return color;
}

bool LUTPointsFunction::renderLUTNative(LUTDataBase& data, LUTIterator& iterator)
{
    // With these bounds, points that are not relative are looked up by the table index itself.
    return renderLUTRescaled(data, iterator, data.getMinIndex(), data.getMaxIndex());
}

bool LUTPointsFunction::renderLUTRescaled(LUTDataBase& data, LUTIterator& iterator, double lowest, double highest)
{
    static const Row none;
    const Row& row = size_t(iterator.row) < _rows.size() ? _rows[size_t(iterator.row)] : none;
    const auto writeVoxel = KXTypeInfosTable[data.getDataType()].fromDouble;
    const double full = data.getMaxValueAsDouble();
    const double first = isRelative() ? 0 : lowest;
    // Relative points span 0 to 1 over the whole index range: for indices 0 to 255, position 51
    // gives 0.2. The minimum of 1 avoids dividing by zero in a one-entry table.
    const double step = ((isRelative() ? 1 : highest) - first) / std::max(data.getMaxIndex() - data.getMinIndex(), 1);
    for (; iterator.pos < iterator.end; ++iterator.pos, iterator.advance()) {
        const Color color = getColor(row, first + (iterator.pos - data.getMinIndex()) * step);
        for (size_t i = 0; i < 4; ++i) {
            writeVoxel(color[i] * full, iterator.out[i]);
        }
    }
    return true;
}

} // namespace kx
