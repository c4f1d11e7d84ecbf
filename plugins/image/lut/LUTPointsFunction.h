#pragma once

#include "kxLUTFunction.h"

#include <array>
#include <string>
#include <vector>

namespace kx {

/// Linear between the points of a row and constant beyond them. A row without points is transparent.
class LUTPointsFunction : public LUTFunction
{
    KX_CLASS(LUTPointsFunction, LUTFunction)
public:
    /// Points of "value red green blue alpha [row]", parted by semicolons or line ends. Gives what is wrong with the
    /// text, and then keeps the points that it had.
    std::string setPoints(const std::string& text);

    int getHeight() const override { return int(_rows.size()); }
    int getDimensionality() const override { return _rows.size() > 1 ? 2 : 1; }

protected:
    bool renderLUTNative(LUTDataBase& data, LUTIterator& iterator) override;
    bool renderLUTRescaled(LUTDataBase& data, LUTIterator& iterator, double lowest, double highest) override;

private:
    using Color = std::array<double, 4>;
    struct Point
    {
        double value;
        Color color;
    };
    /// By rising value.
    using Row = std::vector<Point>;

    static Color getColor(const Row& row, double value);

    std::vector<Row> _rows{1};
};

} // namespace kx
