#pragma once

namespace alg {

/// A vector of 2 or 3 elements, zero at first.
template <class DataType, int Size> class SmallVec
{
public:
    static const SmallVec zero;

    constexpr DataType& operator[](int index) { return _elements[index]; }
    constexpr const DataType& operator[](int index) const { return _elements[index]; }

private:
    DataType _elements[Size] = {};
};

template <class DataType, int Size> const SmallVec<DataType, Size> SmallVec<DataType, Size>::zero{};
} // namespace alg
