/*
 * Brings a block into a simple form for copying: the constructor drops dimensions of size 1, sorts
 * the others as they come in and merges pairs until none fits. Callers look up a dimension with
 * find() or findRun(), take() it out for their own inner loop and walk the rest. take() moves
 * later entries down, so pointers found before it no longer hold.
 */
#include "BasaltblockShape.h"

#include <algorithm>
#include <cstdlib>

BasaltblockShape::BasaltblockShape(const int* size, const int* fromStrides, const int* toStrides, int count)
{
    const auto isFaster = [](const Dimension& one, const Dimension& other) {
        // The smaller stride of the two sides decides, so a dimension that is dense on either side
        // moves inwards.
        const int64_t mine = std::min(std::abs(one.from), std::abs(one.to));
        const int64_t its = std::min(std::abs(other.from), std::abs(other.to));
        return mine != its ? mine < its : one.size > other.size;
    };
    for (int i = 0; i < count; ++i) {
        if (size[i] == 1) {
            continue;
        }
        const Dimension added{size[i], fromStrides[i], toStrides[i]};
        int at = _count++;
        for (; at > 0 && isFaster(added, _dimensions[at - 1]); --at) {
            _dimensions[at] = _dimensions[at - 1];
        }
        _dimensions[at] = added;
    }
    while (mergeTwo()) {
    }
}

bool BasaltblockShape::mergeTwo()
{
    for (int i = 0; i < _count; ++i) {
        Dimension& inner = _dimensions[i];
        for (const Dimension& outer : *this) {
            // On both sides, 100 elements at stride 1 and 50 rows at stride 100 become 5000
            // elements at stride 1.
            if (&outer == &inner || outer.from != inner.from * inner.size || outer.to != inner.to * inner.size) {
                continue;
            }
            inner.size *= outer.size;
            take(&outer);
            return true;
        }
    }
    return false;
}

const BasaltblockShape::Dimension* BasaltblockShape::find(int64_t Dimension::* side, int64_t stride) const
{
    const Dimension* const found =
        std::find_if(begin(), end(), [=](const Dimension& one) { return one.*side == stride; });
    return found == end() ? nullptr : found;
}

const BasaltblockShape::Dimension* BasaltblockShape::findRun(int elementSize) const
{
    const Dimension* const found = find(&Dimension::from, elementSize);
    return found && found->to == elementSize ? found : nullptr;
}

BasaltblockShape::Dimension BasaltblockShape::take(const Dimension* dimension)
{
    // Size 1 and stride 0 let the caller's loop run once without moving.
    if (!dimension || dimension == end()) {
        return {1, 0, 0};
    }
    const Dimension taken = *dimension;
    std::copy(dimension + 1, end(), _dimensions + (dimension - begin()));
    --_count;
    return taken;
}
