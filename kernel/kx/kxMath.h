/*
 * Small fixed-size linear algebra in double precision. NumberVector is the storage for everything
 * else: SquareMatrix is an array of such rows, and Tmat4 adds the mapping of points to a 4 by 4
 * matrix. All types are plain values without heap memory, and their default state is defined:
 * zeros for vectors, the identity for matrices.
 */
#pragma once

#include <cmath>
#include <cstddef>
#include <type_traits>
#include <utility>

namespace kx {

/// `Count` numbers: a point, a direction, a colour, a row of a matrix.
template <int Count> class NumberVector
{
public:
    NumberVector() = default;
    // Takes part in overload resolution only for exactly `Count` arguments, so a wrong number of
    // them does not compile. The cast lets integers and floats be mixed without narrowing errors.
    template <class... Numbers, class = std::enable_if_t<sizeof...(Numbers) == Count>>
    NumberVector(Numbers... numbers) : _values{static_cast<double>(numbers)...}
    {
    }

    double& operator[](size_t i) { return _values[i]; }
    double operator[](size_t i) const { return _values[i]; }
    double* data() { return _values; }
    const double* data() const { return _values; }

    bool operator==(const NumberVector& other) const
    {
        for (int i = 0; i < Count; ++i) {
            // Exact comparison without tolerance. A NaN equals nothing, so a vector that holds one
            // differs even from itself.
            if (!(_values[i] == other._values[i])) {
                return false;
            }
        }
        return true;
    }
    bool operator!=(const NumberVector& other) const { return !(*this == other); }

    double length() const
    {
        double sum = 0;
        for (double value : _values) {
            sum += value * value;
        }
        return std::sqrt(sum);
    }

private:
    double _values[Count] = {};
};

using Tvec2 = NumberVector<2>;
using Tvec3 = NumberVector<3>;
using Tvec4 = NumberVector<4>;
using Tvec6 = NumberVector<6>;

/// A square matrix by rows; the default is the identity. It multiplies column vectors from the left.
template <int Size> class SquareMatrix
{
public:
    SquareMatrix()
    {
        // The rows are already zero from NumberVector's initializer, so only the diagonal is left
        // to set.
        for (int i = 0; i < Size; ++i) {
            _rows[i][i] = 1;
        }
    }

    NumberVector<Size>& operator[](size_t row) { return _rows[row]; }
    const NumberVector<Size>& operator[](size_t row) const { return _rows[row]; }
    /// All numbers, row after row.
    double* data() { return _rows[0].data(); }
    // Running on past the first row works because a NumberVector holds nothing but its array, so
    // the rows lie back to back. Another member in NumberVector would break this.
    const double* data() const { return _rows[0].data(); }

    bool operator==(const SquareMatrix& other) const
    {
        for (int i = 0; i < Size; ++i) {
            if (_rows[i] != other._rows[i]) {
                return false;
            }
        }
        return true;
    }
    bool operator!=(const SquareMatrix& other) const { return !(*this == other); }

    // The product applies `right` first and this matrix second.
    SquareMatrix operator*(const SquareMatrix& right) const
    {
        SquareMatrix product;
        for (int row = 0; row < Size; ++row) {
            for (int column = 0; column < Size; ++column) {
                double sum = 0;
                for (int i = 0; i < Size; ++i) {
                    sum += _rows[row][i] * right[i][column];
                }
                product[row][column] = sum;
            }
        }
        return product;
    }

    /// The identity, with `*isInvertible` false, when there is no inverse.
    SquareMatrix inverse(bool* isInvertible = nullptr) const
    {
        // Gauss-Jordan elimination: each row operation that turns `rest` into the identity is
        // repeated on `result`, which thereby becomes the inverse.
        SquareMatrix rest = *this;
        SquareMatrix result;
        for (int column = 0; column < Size; ++column) {
            // The largest remaining number of the column becomes the pivot. This limits rounding
            // errors and copes with a zero on the diagonal, as in the rows (0, 1) and (1, 0).
            int pivot = column;
            for (int row = column + 1; row < Size; ++row) {
                if (std::fabs(rest[row][column]) > std::fabs(rest[pivot][column])) {
                    pivot = row;
                }
            }
            const double scale = rest[pivot][column];
            // The second test also rejects NaN and pivots so tiny that their reciprocal overflows.
            if (scale == 0 || !std::isfinite(1 / scale)) {
                if (isInvertible) {
                    *isInvertible = false;
                }
                return SquareMatrix();
            }
            std::swap(rest[pivot], rest[column]);
            std::swap(result[pivot], result[column]);
            for (int i = 0; i < Size; ++i) {
                rest[column][i] /= scale;
                result[column][i] /= scale;
            }
            for (int row = 0; row < Size; ++row) {
                // A copy is needed, because the loop below sets this very element to 0 on its way
                // through the row.
                const double factor = rest[row][column];
                if (row == column || factor == 0) {
                    continue;
                }
                for (int i = 0; i < Size; ++i) {
                    rest[row][i] -= factor * rest[column][i];
                    result[row][i] -= factor * result[column][i];
                }
            }
        }
        if (isInvertible) {
            *isInvertible = true;
        }
        return result;
    }

private:
    NumberVector<Size> _rows[Size];
};

using Tmat3 = SquareMatrix<3>;

/// Maps points of one coordinate system to another; the translation is the last column.
class Tmat4 : public SquareMatrix<4>
{
public:
    Tmat4() = default;
    // Products and inverses come back as SquareMatrix<4>; this conversion lets them be used as a
    // Tmat4 again.
    Tmat4(const SquareMatrix<4>& matrix) : SquareMatrix<4>(matrix) {}

    Tvec3 transformPoint(const Tvec3& p) const
    {
        Tvec3 result;
        for (size_t row = 0; row < 3; ++row) {
            // The point counts as having a fourth coordinate of 1, so the last column is added
            // whole: a translation of (10, 0, 0) moves (1, 2, 3) to (11, 2, 3). The bottom row is
            // ignored, and there is no perspective division.
            result[row] = (*this)[row][0] * p[0] + (*this)[row][1] * p[1] + (*this)[row][2] * p[2] + (*this)[row][3];
        }
        return result;
    }
};

/// A region with corners between voxels.
struct SubImgBoxf
{
    Tvec6 first, last;

    bool operator==(const SubImgBoxf& other) const { return first == other.first && last == other.last; }
    bool operator!=(const SubImgBoxf& other) const { return !(*this == other); }
};

} // namespace kx
