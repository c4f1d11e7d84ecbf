/*
 * Stores the matrix as an array of row vectors, so m[i][j] picks row i and then element j; neither
 * index is checked.
 */
#pragma once

#include "alg/SmallVec.h"

namespace alg {

/// A square matrix of 2 or 3 rows, zero at first.
template <class DataType, int Size> class SmallMat
{
public:
    static const SmallMat zero;
    static const SmallMat identity;

    constexpr SmallVec<DataType, Size>& operator[](int row) { return _rows[row]; }
    constexpr const SmallVec<DataType, Size>& operator[](int row) const { return _rows[row]; }

private:
    // The elements start at zero, so only the diagonal is written. Being constexpr, it lets
    // identity be a compile-time constant for the built-in number types.
    static constexpr SmallMat makeIdentity()
    {
        SmallMat matrix;
        for (int i = 0; i < Size; ++i) {
            matrix[i][i] = 1;
        }
        return matrix;
    }

    SmallVec<DataType, Size> _rows[Size];
};

template <class DataType, int Size> const SmallMat<DataType, Size> SmallMat<DataType, Size>::zero{};
template <class DataType, int Size> const SmallMat<DataType, Size> SmallMat<DataType, Size>::identity = makeIdentity();
} // namespace alg
