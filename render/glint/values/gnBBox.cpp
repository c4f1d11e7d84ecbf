#include "gnBBox.h"

#include "gnOutputs.h"

#include <algorithm>

void gnBBox::getBox(int box[6]) const
{
    std::copy(_bounds.begin(), _bounds.end(), box);
}

void gnBBox::getBox(int* xMin, int* xMax, int* yMin, int* yMax, int* zMin, int* zMax) const
{
    gnStoreEach({xMin, xMax, yMin, yMax, zMin, zMax}, _bounds);
}

void gnBBox::expandBox(const gnBBox& other)
{
    if (other.isDefault()) {
        return;
    }
    if (isDefault()) {
        // The empty box's values are no bounds: indices may lie beyond them.
        _bounds = {other.x1(), other.x1(), other.y1(), other.y1(), other.z1(), other.z1()};
    }
    for (int axis = 0; axis < 3; ++axis) {
        _bounds[2 * axis] = std::min({getMin(axis), other.getMin(axis), other.getMax(axis)});
        _bounds[2 * axis + 1] = std::max({getMax(axis), other.getMin(axis), other.getMax(axis)});
    }
}

short gnBBox::checkOverlap(const gnBBox& other) const
{
    if (isDefault() || other.isDefault()) {
        return 0;
    }
    for (int axis = 0; axis < 3; ++axis) {
        const auto endsIn = [axis](const gnBBox& box, const gnBBox& range) {
            const auto inside = [&](int value) { return range.getMin(axis) <= value && value < range.getMax(axis); };
            return inside(box.getMin(axis)) || inside(box.getMax(axis));
        };
        if (!endsIn(*this, other) && !endsIn(other, *this)) {
            return 0;
        }
    }
    return 1;
}

void gnBBox::print(FILE* file) const
{
    std::fprintf(
        file, "Bounding box: _x1=%d, _x2=%d, _y1=%d, _y2=%d, _z1=%d, _z2=%d\n", x1(), x2(), y1(), y2(), z1(), z2());
}
