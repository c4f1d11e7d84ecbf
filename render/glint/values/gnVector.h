/*
 * Adds arithmetic to the components of gnPoint.h. The shared base receives the derived class as a
 * template parameter, so its operators return the concrete type and calls can be chained without
 * virtual functions. Operators with an assignment, norm and normalize change the vector in place,
 * while dot, mult, cross and the lengths leave it alone. A vector is made from numbers, from one
 * point, or as the way from one point to another.
 */
#pragma once

#include "gnPoint.h"

/// The arithmetic of gnVector2d, gnVector3d and gnVector4d. Nothing guards against a divisor or a length of zero.
template <typename Vector, int N> class gnVectorBase : public gnComponents<N>
{
public:
    /// Takes a vector or a point.
    Vector& operator+=(const gnComponents<N>& other)
    {
        this->addComponents(other);
        return self();
    }

    Vector& operator-=(const Vector& other)
    {
        for (int i = 0; i < N; ++i) {
            (*this)[i] -= other[i];
        }
        return self();
    }

    Vector& operator*=(float factor)
    {
        for (float& value : this->_values) {
            value *= factor;
        }
        return self();
    }

    Vector& operator/=(float divisor)
    {
        for (float& value : this->_values) {
            // Two components are divided directly, more are multiplied by the reciprocal. The two
            // ways can differ in the last bit, so exact comparisons may notice a change here.
            value = N == 2 ? value / divisor : value * (1.0f / divisor);
        }
        return self();
    }

    float length() const { return std::sqrt(length2()); }
    float length2() const { return dot(static_cast<const Vector&>(*this)); }

    float dot(const Vector& other) const
    {
        float sum = 0;
        for (int i = 0; i < N; ++i) {
            sum += (*this)[i] * other[i];
        }
        return sum;
    }

    /// Component by component.
    Vector mult(Vector other) const
    {
        // The argument came by value, so it can serve as the result without touching the caller's
        // vector.
        for (int i = 0; i < N; ++i) {
            other[i] *= (*this)[i];
        }
        return other;
    }

    // The length is computed before the first component changes. Returns the vector itself, not a
    // copy.
    Vector& norm() { return *this /= length(); }
    void normalize() { norm(); }

protected:
    gnVectorBase() = default;
    explicit gnVectorBase(const gnComponents<N>& point) : gnComponents<N>(point) {}
    gnVectorBase(const gnComponents<N>& from, const gnComponents<N>& to)
    {
        // End minus start: from (1, 2) to (4, 6) gives (3, 4), of length 5.
        for (int i = 0; i < N; ++i) {
            (*this)[i] = to[i] - from[i];
        }
    }

private:
    // Valid only because each derived class passes itself as Vector.
    Vector& self() { return static_cast<Vector&>(*this); }
};

class gnVector2d : public gnVectorBase<gnVector2d, 2>
{
public:
    gnVector2d() = default;
    gnVector2d(float x, float y) { set(x, y); }
    explicit gnVector2d(const gnPoint2d& point) : gnVectorBase(point) {}
    gnVector2d(const gnPoint2d& from, const gnPoint2d& to) : gnVectorBase(from, to) {}
};

class gnVector3d : public gnVectorBase<gnVector3d, 3>
{
public:
    gnVector3d() = default;
    gnVector3d(float x, float y, float z) { set(x, y, z); }
    explicit gnVector3d(const gnPoint3d& point) : gnVectorBase(point) {}
    gnVector3d(const gnPoint3d& from, const gnPoint3d& to) : gnVectorBase(from, to) {}

    gnVector3d& operator=(const gnVector2d& flat)
    {
        set(flat.x(), flat.y(), 0);
        // The third component is overwritten with 0, not kept from before.
        return *this;
    }

    gnVector3d cross(const gnVector3d& v) const
    {
        // Right-handed: (1, 0, 0) cross (0, 1, 0) is (0, 0, 1). Swapping the operands flips the
        // sign.
        return {y() * v.z() - z() * v.y(), z() * v.x() - x() * v.z(), x() * v.y() - y() * v.x()};
    }
};

class gnVector4d : public gnVectorBase<gnVector4d, 4>
{
public:
    gnVector4d() = default;
    gnVector4d(float x, float y, float z, float a) { set(x, y, z, a); }
    explicit gnVector4d(const gnPoint4d& point) : gnVectorBase(point) {}
    gnVector4d(const gnPoint4d& from, const gnPoint4d& to) : gnVectorBase(from, to) {}

    gnVector4d& operator=(const gnVector2d& shorter)
    {
        set(shorter.x(), shorter.y(), 0, 0);
        return *this;
    }

    gnVector4d& operator=(const gnVector3d& shorter)
    {
        set(shorter.x(), shorter.y(), shorter.z(), 0);
        return *this;
    }
};
