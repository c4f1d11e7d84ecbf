#pragma once

#include "kxDataTypes.h"

#include <cstring>

/// One voxel of a type that the language has no name for: N bytes whose meaning record M of KXTypeInfosTable knows.
template <int N, int M> class KXTCarrierType
{
public:
    static const KXTypeInfo* getTypeInfo() { return &KXTypeInfosTable[M]; }
    static int getDataType() { return getTypeInfo()->dataType; }

    KXTCarrierType() { std::memcpy(_bytes, getTypeInfo()->defaultValue, size()); }
    KXTCarrierType(const KXTCarrierType& other) { std::memmove(_bytes, other._bytes, size()); }
    KXTCarrierType(double number) { getTypeInfo()->fromDouble(number, _bytes); }
    KXTCarrierType(int number) { getTypeInfo()->fromInt(number, _bytes); }

    KXTCarrierType& operator=(const KXTCarrierType& other)
    {
        std::memmove(_bytes, other._bytes, size());
        return *this;
    }
    KXTCarrierType& operator=(double number)
    {
        getTypeInfo()->fromDouble(number, _bytes);
        return *this;
    }
    KXTCarrierType& operator=(int number)
    {
        getTypeInfo()->fromInt(number, _bytes);
        return *this;
    }

    explicit operator double() const { return getTypeInfo()->toDouble(_bytes); }
    explicit operator long long() const { return getTypeInfo()->toInt(_bytes); }

    friend bool operator<(const KXTCarrierType& value, double number)
    {
        return getTypeInfo()->lessThan(value._bytes, number) != 0;
    }
    friend bool operator>(const KXTCarrierType& value, double number)
    {
        return getTypeInfo()->greaterThan(value._bytes, number) != 0;
    }
    friend double& operator+=(double& sum, const KXTCarrierType& value)
    {
        KXTCarrierType result;
        getTypeInfo()->add(sum, value._bytes, result._bytes);
        return sum = static_cast<double>(result);
    }

private:
    static size_t size() { return static_cast<size_t>(getTypeInfo()->byteSize); }

    alignas(4) unsigned char _bytes[N];
};

namespace kx {

/// Which voxel type id the carrier type T stands for.
template <class T> struct CarrierId
{
    static int get() { return T::getDataType(); }
};
template <> struct CarrierId<char>
{
    static int get() { return 0; }
};
template <> struct CarrierId<signed char>
{
    static int get() { return 0; }
};
template <> struct CarrierId<unsigned char>
{
    static int get() { return 1; }
};
template <> struct CarrierId<short>
{
    static int get() { return 2; }
};
template <> struct CarrierId<unsigned short>
{
    static int get() { return 3; }
};
template <> struct CarrierId<int>
{
    static int get() { return 4; }
};
template <> struct CarrierId<unsigned int>
{
    static int get() { return 5; }
};
template <> struct CarrierId<float>
{
    static int get() { return 6; }
};
template <> struct CarrierId<double>
{
    static int get() { return 7; }
};
template <> struct CarrierId<KXldouble>
{
    static int get() { return 8; }
};
template <> struct CarrierId<long long>
{
    static int get() { return 9; }
};

} // namespace kx
