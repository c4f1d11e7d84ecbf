#pragma once

#include "BasaltMemory.h"

/// Steps through the unit blocks of a box, the first dimension of the order fastest.
class BasaltblockCounter
{
public:
    void setOrder(const BasaltVector<int>& order) { _order = order; }
    const BasaltVector<int>& order() const { return _order; }
    /// How large a unit block is; the counter then has as many dimensions.
    void setStep(const BasaltVector<int>& step);
    const BasaltVector<int>& step() const { return _step; }
    void setBox(const int* start, const int* size);

    const int* position() const { return _position.data(); }
    /// The last block of a dimension may be smaller.
    const int* size() const { return _size.data(); }
    /// False when there are no more blocks.
    bool increment();

private:
    void updateSize(size_t dimension);

    BasaltVector<int> _order, _step;
    BasaltVector<int64_t> _start, _end;
    BasaltVector<int> _position, _size;
};
