#pragma once

#include "SMLVec3f.h"

#include <algorithm>

/// Sixteen floats, row by row, for column vectors: the translation lies in 3, 7 and 11. Transpose it for
/// glLoadMatrixf. Every result may be one of its own arguments.
struct SMLMatrix4f
{
    static const SMLMatrix4f IDENTITY;

    constexpr SMLMatrix4f() = default;
    explicit SMLMatrix4f(const float* sixteen) { std::copy_n(sixteen, 16, m); }

    float& operator()(int row, int column) { return m[row * 4 + column]; }
    float operator()(int row, int column) const { return m[row * 4 + column]; }

    bool operator==(const SMLMatrix4f& other) const { return std::equal(m, m + 16, other.m); }
    bool operator!=(const SMLMatrix4f& other) const { return !(*this == other); }

    void Copy(const SMLMatrix4f& other) { *this = other; }
    void Identity() { *this = SMLMatrix4f(); }

    void ScaleMatrix(const SMLVec3f& scale)
    {
        Identity();
        for (int axis = 0; axis < 3; ++axis) {
            (*this)(axis, axis) = scale[axis];
        }
    }

    void Transpose()
    {
        for (int row = 1; row < 4; ++row) {
            for (int column = 0; column < row; ++column) {
                std::swap((*this)(row, column), (*this)(column, row));
            }
        }
    }

    /// This becomes first x second: second acts on a point first.
    void Multiply(const SMLMatrix4f& first, const SMLMatrix4f& second)
    {
        SMLMatrix4f product;
        for (int i = 0; i < 16; ++i) {
            double sum = 0;
            for (int k = 0; k < 4; ++k) {
                sum += double(first(i / 4, k)) * second(k, i % 4);
            }
            product.m[i] = float(sum);
        }
        *this = product;
    }

    /// This becomes the inverse of matrix; the identity, and false, when that is singular or not finite.
    bool Invert(const SMLMatrix4f& matrix)
    {
        double cofactors[16];
        for (int i = 0; i < 16; ++i) {
            cofactors[i] = matrix.cofactor(i / 4, i % 4);
        }
        double determinant = 0;
        for (int column = 0; column < 4; ++column) {
            determinant += matrix.m[column] * cofactors[column];
        }
        for (int i = 0; i < 16; ++i) {
            m[i] = determinant == 0 ? NAN : float(cofactors[i % 4 * 4 + i / 4] / determinant);
        }
        if (std::all_of(m, m + 16, [](float value) { return std::isfinite(value); })) {
            return true;
        }
        Identity();
        return false;
    }

    /// The last row is not looked at.
    void TransformPoint(const SMLVec3f& point, SMLVec3f& result) const
    {
        result = TransformDirection(point) + SMLVec3f(m[3], m[7], m[11]);
    }

    /// Without the translation.
    SMLVec3f TransformDirection(const SMLVec3f& direction) const
    {
        return {SMLVec3f(m).Dot(direction), SMLVec3f(m + 4).Dot(direction), SMLVec3f(m + 8).Dot(direction)};
    }

    float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

private:
    double cofactor(int row, int column) const
    {
        const auto at = [&](int r, int c) { return double((*this)(r + (r >= row), c + (c >= column))); };
        const double value = at(0, 0) * (at(1, 1) * at(2, 2) - at(1, 2) * at(2, 1)) -
                             at(0, 1) * (at(1, 0) * at(2, 2) - at(1, 2) * at(2, 0)) +
                             at(0, 2) * (at(1, 0) * at(2, 1) - at(1, 1) * at(2, 0));
        return (row + column) % 2 ? -value : value;
    }
};

inline const SMLMatrix4f SMLMatrix4f::IDENTITY{};
