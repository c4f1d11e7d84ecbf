#pragma once

#include "alg/Exception.h"
#include "alg/Vector.h"

#include <array>
#include <climits>
#include <iostream>

namespace grd {

/// A vector with three extents; x runs fastest.
template <class DataType> class THERMIX_EXPORT Array : public alg::Vector<DataType>
{
public:
    /// All zero. Throws alg::OutOfMemoryException, also for more entries than an int can count.
    Array(int16_t numX, int16_t numY, int16_t numZ)
        : alg::Vector<DataType>(entryCount(numX, numY, numZ)), _extents{numX, numY, numZ},
          _strides{1, numX, numX * numY}
    {
    }

    int numX() const { return _extents[0]; }
    int numY() const { return _extents[1]; }
    int numZ() const { return _extents[2]; }
    int stride(int axis) const { return _strides[axis]; }
    int index(int x, int y, int z) const { return x + _strides[1] * y + _strides[2] * z; }

    /// An index outside the array stores nothing and writes a line to the error stream.
    void set(int index, DataType value)
    {
        if (index < 0 || index >= this->size()) {
            std::cerr << "ERROR: Array3d:set : Index = " << index << " out of bounds. \n";
            return;
        }
        (*this)[index] = value;
    }

private:
    static int entryCount(int64_t numX, int64_t numY, int64_t numZ)
    {
        if (numX * numY * numZ > INT_MAX) {
            throw alg::OutOfMemoryException("No memory left in allocate for vector.", __FILE__, __LINE__);
        }
        return numX < 0 || numY < 0 || numZ < 0 ? 0 : int(numX * numY * numZ);
    }

    std::array<int16_t, 3> _extents;
    std::array<int, 3> _strides;
};

/// One number for each node of a grid, at the node's global index.
template <class DataType, class RealType = float> class THERMIX_EXPORT ScalarArray3d : public Array<DataType>
{
public:
    using Array<DataType>::Array;
};
} // namespace grd
