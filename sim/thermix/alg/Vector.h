#pragma once

#include "alg/Obj.h"

namespace alg {

enum CopyFlag { DeepCopy = 0, FlatCopy = 1 };

/// A vector of fixed length, for float and unsigned char, whose storage comes from the VectorBlockCache.
///
/// Operations on two vectors throw Exception when the sizes differ, unless they say otherwise. Bytes wrap around.
template <class DataType, class RealType = float> class THERMIX_EXPORT Vector : public Obj
{
public:
    /// All zero.
    explicit Vector(int size);
    /// A flat copy is a view on the other's entries and must not outlive it.
    Vector(const Vector& other, CopyFlag flag);
    Vector(const Vector& other) : Vector(other, DeepCopy) {}
    Vector& operator=(const Vector& other);
    ~Vector() override;

    virtual DataType operator*(const Vector& other) const;
    virtual Vector& operator-=(DataType scalar);
    virtual Vector& operator-=(const Vector& other);
    virtual Vector& operator+=(DataType scalar);
    virtual Vector& operator+=(const Vector& other);
    virtual Vector& operator*=(DataType scalar);
    virtual Vector& operator/=(DataType scalar);
    /// Compares with the first entries of the other, which may be longer.
    virtual bool operator==(const Vector& other) const;
    virtual bool operator!=(const Vector& other) const;

    void setZero() { setAll(0); }
    void setAll(DataType value);
    /// With another size it writes a line to the error stream and changes nothing.
    void addMultiple(const Vector& other, RealType factor);
    /// The p-norm; for p = 0 the size.
    RealType norm(RealType p) const;

    int size() const { return _size; }
    int reserved() const { return _reserved; }
    bool ownsData() const { return _ownsData; }
    DataType* data() { return _data; }
    const DataType* data() const { return _data; }
    DataType* begin() { return _data; }
    const DataType* begin() const { return _data; }
    DataType* end() { return _data + _size; }
    const DataType* end() const { return _data + _size; }
    DataType& operator[](int index) { return _data[index]; }
    const DataType& operator[](int index) const { return _data[index]; }

private:
    int _size;
    int _reserved;
    bool _ownsData;
    DataType* _data;
};

extern template class Vector<float>;
extern template class Vector<unsigned char>;
} // namespace alg
