/*
 * Implements the arithmetic of vectors on blocks borrowed from VectorBlockCache. A constructor
 * acquires a block or shares another vector's, the entry-wise operators work in place on that
 * storage, and the destructor gives back only an owned block. The length is fixed at construction,
 * so assignment copies entries and changes neither storage nor ownership.
 */
#include "alg/Vector.h"

#include "alg/Exception.h"
#include "alg/Kernels.h"
#include "alg/VectorBlockCache.h"

#include <algorithm>
#include <cmath>
#include <iostream>
#include <numeric>

namespace alg {

template <class T, class Real>
Vector<T, Real>::Vector(int size)
    : _size(std::max(size, 0)), _reserved(_size), _ownsData(true), _data(VectorBlockCache<T>::acquire(_reserved))
{
    // acquire() may hand back a block that still holds a former vector's entries.
    setZero();
}

// _ownsData must be initialised before _data, which depends on it, so the order of the members
// counts. The assignment then copies the entries of a deep copy and finds nothing to do for a flat
// one, whose pointer is the same.
template <class T, class Real>
Vector<T, Real>::Vector(const Vector& other, CopyFlag flag)
    : _size(other._size), _reserved(other._reserved), _ownsData(flag == DeepCopy),
      _data(_ownsData ? VectorBlockCache<T>::acquire(_reserved) : other._data)
{
    *this = other;
}

template <class T, class Real> Vector<T, Real>::~Vector()
{
    if (_ownsData) {
        // The count must be the one given to acquire(), since the cache files the block under that
        // length.
        VectorBlockCache<T>::release(_data, _reserved);
    }
}

template <class T, class Real> Vector<T, Real>& Vector<T, Real>::operator=(const Vector& other)
{
    if (_size != other._size) {
        throw Exception(
            "alg::Vector<DataType, RealType>::operator= : incompatible vector lengths!", __FILE__, __LINE__);
    }
    // Equal pointers mean self-assignment or a flat copy of the same entries. Assigning other
    // entries to a flat copy writes into the vector it views.
    if (_data != other._data) {
        std::copy(other.begin(), other.end(), _data);
    }
    return *this;
}

template <class T, class Real> T Vector<T, Real>::operator*(const Vector& other) const
{
    if (_size != other._size) {
        throw Exception("Vector::operator*: Vectorlengths not equal...", __FILE__, __LINE__);
    }
    if constexpr (std::is_same_v<T, float>) {
        return float(kernels::dot(_data, other._data, _size));
    } else {
        // The sum is kept in a byte and wraps at each step: {16, 16} times {16, 1} is 256 + 16,
        // which ends as 16.
        return std::inner_product(begin(), end(), other.begin(), T(0));
    }
}

template <class T, class Real> Vector<T, Real>& Vector<T, Real>::operator-=(T scalar)
{
    std::for_each(begin(), end(), [scalar](T& entry) { entry -= scalar; });
    return *this;
}

template <class T, class Real> Vector<T, Real>& Vector<T, Real>::operator-=(const Vector& other)
{
    if (_size != other._size) {
        throw Exception("dimensions don't match", "alg::Vector::operator-=");
    }
    std::transform(begin(), end(), other.begin(), begin(), std::minus<T>());
    return *this;
}

template <class T, class Real> Vector<T, Real>& Vector<T, Real>::operator+=(T scalar)
{
    std::for_each(begin(), end(), [scalar](T& entry) { entry += scalar; });
    return *this;
}

template <class T, class Real> Vector<T, Real>& Vector<T, Real>::operator+=(const Vector& other)
{
    if (_size != other._size) {
        throw Exception("dimensions don't match", "alg::Vector::operator+=");
    }
    std::transform(begin(), end(), other.begin(), begin(), std::plus<T>());
    return *this;
}

template <class T, class Real> Vector<T, Real>& Vector<T, Real>::operator*=(T scalar)
{
    std::for_each(begin(), end(), [scalar](T& entry) { entry *= scalar; });
    return *this;
}

template <class T, class Real> Vector<T, Real>& Vector<T, Real>::operator/=(T scalar)
{
    // Bytes divide as integers, 7 / 2 giving 3, and need a scalar other than 0.
    std::for_each(begin(), end(), [scalar](T& entry) { entry /= scalar; });
    return *this;
}

template <class T, class Real> bool Vector<T, Real>::operator==(const Vector& other) const
{
    // The size test comes first and keeps std::equal inside the other vector. It also makes the
    // comparison one-sided: {1, 2} equals {1, 2, 3}, but not the other way round.
    return _size <= other._size && std::equal(begin(), end(), other.begin());
}

template <class T, class Real> bool Vector<T, Real>::operator!=(const Vector& other) const
{
    return !(*this == other);
}

template <class T, class Real> void Vector<T, Real>::setAll(T value)
{
    std::fill(begin(), end(), value);
}

template <class T, class Real> void Vector<T, Real>::addMultiple(const Vector& other, Real factor)
{
    if (_size != other._size) {
        std::cerr << "ERROR in add: incompatible vectorlengths...\n";
        return;
    }
    using Sum = std::conditional_t<std::is_integral_v<T>, long long, double>;
    // Bytes go through long long, because converting a double beyond a byte's range directly is
    // undefined. So 250 + 2 * 10 = 270 becomes 14, and fractions are cut off toward zero.
    for (int i = 0; i < _size; ++i) {
        _data[i] = T(Sum(_data[i] + double(factor) * other._data[i]));
    }
}

template <class T, class Real> Real Vector<T, Real>::norm(Real p) const
{
    const auto sumOf = [this](auto term) {
        // Summing in double keeps the small terms of a long vector and holds the square of a large
        // float without overflow.
        return std::accumulate(begin(), end(), 0.0, [term](double sum, double entry) { return sum + term(entry); });
    };
    if (p == 0) {
        return Real(_size);
    }
    if (p == 1) {
        return Real(sumOf([](double entry) { return std::abs(entry); }));
    }
    if (p == 2) {
        return Real(std::sqrt(sumOf([](double entry) { return entry * entry; })));
    }
    // The absolute value is needed, as a negative base with a fractional power gives NaN. For p =
    // 3, {3, 4, 5} gives 27 + 64 + 125 = 216 and the norm 6.
    return Real(std::pow(sumOf([p](double entry) { return std::pow(std::abs(entry), p); }), 1.0 / p));
}

template class Vector<float>;
template class Vector<unsigned char>;
} // namespace alg
