/*
 * Reduces a point set to its centre, its principal axes and the box along them. computeMainAxis
 * narrows the points to float, averages them, builds their covariance and lets Jacobi rotations
 * diagonalise it; the columns of eigenvectors become the rows of _axes. Projecting the points on
 * those rows gives the box, whose sides are the extensions and whose centre is turned back into
 * the coordinates of the points. One call fills all the members and the getters only read them, so
 * they answer for the last set computed.
 */
#include "MainAxisPCA.h"

#include "kxErrorCodes.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <new>

namespace Numkit {
namespace {

/// The cyclic Jacobi method for a symmetric 3 x 3 matrix, of which it reads the upper triangle.
class Jacobi
{
public:
    using Matrix = std::array<FloatPoint, 3>;

    /// The eigenvectors as columns, in the order in which the rotations leave them.
    static Matrix eigenvectors(const Matrix& matrix)
    {
        Jacobi jacobi(matrix);
        // The loop ends once the entries beside the diagonal are exactly 0. The limit of 50 is
        // needed for input that never gets there: a sum that is not a number also differs from 0.
        for (int number = 1; number <= 50 && jacobi.offDiagonalSum() != 0; ++number) {
            jacobi.sweep(number);
        }
        return jacobi._vectors;
    }

private:
    explicit Jacobi(const Matrix& a) : _a(a), _values{a[0][0], a[1][1], a[2][2]} {}

    float offDiagonalSum() const { return std::abs(_a[0][1]) + std::abs(_a[0][2]) + std::abs(_a[1][2]); }
    // Only the upper triangle is kept up to date, so either order of indices must lead there:
    // upper(2, 0) is _a[0][2].
    float& upper(int i, int j) { return _a[std::min(i, j)][std::max(i, j)]; }
    // True when even a hundredfold entry is lost in rounding beside the value. An entry of 0
    // vanishes beside any finite value; a nonzero one does not vanish beside 0.
    static bool vanishesBeside(float entry, float value)
    {
        return std::abs(value) + 100 * std::abs(entry) == std::abs(value);
    }

    // Visits the three entries once. The first three sweeps rotate only entries above a threshold,
    // so that effort goes to the large ones first: 3, 1 and 0.5 sum to 4.5 and give 0.2 * 4.5 / 9
    // = 0.1. Sweep 4 rotates whatever is not 0, and later sweeps clear negligible entries without
    // a rotation.
    void sweep(int number)
    {
        const float threshold = number < 4 ? 0.2f * offDiagonalSum() / 9 : 0;
        // rotate() also updates _values, because the next rotation of the same sweep needs the
        // current diagonal. Those interim values are replaced at the end by this copy plus the
        // summed changes.
        const FloatPoint before = _values;
        _changes = {};
        for (const auto& [p, q] : {std::pair{0, 1}, {0, 2}, {1, 2}}) {
            if (number > 4 && vanishesBeside(_a[p][q], _values[p]) && vanishesBeside(_a[p][q], _values[q])) {
                _a[p][q] = 0;
            } else if (std::abs(_a[p][q]) > threshold) {
                rotate(p, q);
            }
        }
        // Adding a sweep's changes at once rounds less than adding them one by one.
        for (int i = 0; i < 3; ++i) {
            _values[i] = before[i] + _changes[i];
        }
    }

    // The tangent of the angle that makes _a[p][q] vanish. Of the two solutions it takes the
    // smaller, at most 1 in size, which is a turn of at most 45 degrees. For diagonal values 2 and
    // 5 with an entry of 2, theta is 3 / 4 and t is 1 / (0.75 + 1.25) = 0.5; the shift of 1 then
    // gives the eigenvalues 1 and 6.
    float tangent(int p, int q) const
    {
        const float gap = _values[q] - _values[p];
        // Here theta is so large that its square could overflow, and t is practically 1 / (2 *
        // theta). The gap is not 0, since rotate() is called only for a nonzero entry.
        if (vanishesBeside(_a[p][q], gap)) {
            return _a[p][q] / gap;
        }
        const float theta = gap / (2 * _a[p][q]);
        const float t = 1 / (std::abs(theta) + std::sqrt(1 + theta * theta));
        return theta < 0 ? -t : t;
    }

    void rotate(int p, int q)
    {
        const float t = tangent(p, q);
        const float c = 1 / std::sqrt(1 + t * t);
        const float s = t * c;
        const float tau = s / (1 + c);
        const float shift = t * _a[p][q];
        _changes[p] -= shift;
        _changes[q] += shift;
        _values[p] -= shift;
        _values[q] += shift;
        _a[p][q] = 0;

        // Equals x' = c * x - s * y and y' = s * x + c * y, written as small corrections to the
        // old values to lose less in rounding. The old x is kept because y needs it after x has
        // changed.
        const auto turn = [s, tau](float& x, float& y) {
            const float oldX = x;
            x -= s * (y + tau * x);
            y += s * (oldX - tau * y);
        };
        // The indices 0, 1 and 2 sum to 3, so this is the one that is neither p nor q. Its two
        // entries are the only others beside the diagonal that the rotation alters.
        const int third = 3 - p - q;
        turn(upper(third, p), upper(third, q));
        for (FloatPoint& row : _vectors) {
            turn(row[p], row[q]);
        }
    }

    // Its diagonal and lower triangle keep the input; the current diagonal is in _values.
    Matrix _a;
    FloatPoint _values;
    FloatPoint _changes{};
    Matrix _vectors{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
};
} // namespace

MainAxisPCA::~MainAxisPCA() = default;

void MainAxisPCA::computeMainAxis(const std::vector<kx::Tvec3>& points)
{
    KX_TRACE("MainAxisPCA::computeMainAxis( )");
    *this = MainAxisPCA();
    std::vector<FloatPoint> floats;
    try {
        floats = toFloatPoints(points);
    } catch (const std::bad_alloc&) {
        // The list is still empty here, so if this call returns, the set is treated like one
        // without points.
        KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_NO_MEMORY);
    }
    if (floats.empty()) {
        return;
    }

    const kx::Tvec3 centre = calcBaryCenter(floats);
    const Matrix vectors = Jacobi::eigenvectors(getCovarianceMatrix(floats, centre));
    for (int i = 0; i < 3; ++i) {
        _baryCenter[i] = float(centre[i]);
        // Column i of the eigenvectors becomes row i of _axes. This has to come before
        // getBoundingBox, which projects on _axes.
        _axes[i] = {vectors[0][i], vectors[1][i], vectors[2][i]};
    }

    const BoundingBox box = getBoundingBox(floats);
    for (int i = 0; i < 3; ++i) {
        _extension[i] = box.max[i] - box.min[i];
    }
    // Leads from the frame of the axes back to the coordinates of the points. The middle of the
    // box's lowest face along the first axis is turned back, then moved inwards by half the first
    // extension. With the axes x, y, z and a box from (0, 0, 0) to (4, 2, 2), the face centre (0,
    // 1, 1) plus (2, 0, 0) gives (2, 1, 1).
    const Matrix inverse = getInverseMatrix(vectors);
    const FloatPoint faceCentre{box.min[0], box.min[1] + _extension[1] / 2, box.min[2] + _extension[2] / 2};
    const FloatPoint inwards = stretchVector(_axes[0], _extension[0] / 2);
    for (int i = 0; i < 3; ++i) {
        _midPoint[i] = dotProduct({inverse[0][i], inverse[1][i], inverse[2][i]}, faceCentre) + inwards[i];
    }
}

void MainAxisPCA::getMainAxis(kx::Tvec3& first, kx::Tvec3& second, kx::Tvec3& third) const
{
    KX_TRACE("MainAxisPCA::getMainAxis( )");
    first = toVector(_axes[0].data());
    second = toVector(_axes[1].data());
    third = toVector(_axes[2].data());
}

kx::Tvec3 MainAxisPCA::getBaryCenter() const
{
    KX_TRACE("MainAxisPCA::getBaryCenter( )");
    return toVector(_baryCenter.data());
}

kx::Tvec3 MainAxisPCA::getMidPoint() const
{
    KX_TRACE("MainAxisPCA::getMidPoint( )");
    return toVector(_midPoint.data());
}

void MainAxisPCA::getExtension(float& x, float& y, float& z) const
{
    KX_TRACE("MainAxisPCA::getExtension( )");
    x = _extension[0];
    y = _extension[1];
    z = _extension[2];
}

float MainAxisPCA::getLargestExtension() const
{
    KX_TRACE("MainAxisPCA::getLargestExtension( )");
    return _extension[largestAxis()];
}

float* MainAxisPCA::getLargestMainAxis() const
{
    KX_TRACE("MainAxisPCA::getLargestMainAxis( )");
    const FloatPoint& axis = _axes[largestAxis()];
    float* copy = new (std::nothrow) float[3]{axis[0], axis[1], axis[2]};
    if (!copy) {
        KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_NO_MEMORY);
    }
    return copy;
}

size_t MainAxisPCA::largestAxis() const
{
    return std::max_element(_extension.begin(), _extension.end()) - _extension.begin();
}

// Sums run in double: in float the mean of ten million values near 500 is off by 10.
kx::Tvec3 MainAxisPCA::calcBaryCenter(const std::vector<FloatPoint>& points)
{
    kx::Tvec3 sum;
    for (const FloatPoint& point : points) {
        for (int i = 0; i < 3; ++i) {
            sum[i] += point[i];
        }
    }
    // At least 1, since computeMainAxis returns early for an empty list.
    const double count = double(points.size());
    return {sum[0] / count, sum[1] / count, sum[2] / count};
}

// Divides by the number of points, not by one less, so a single point gives a zero matrix and
// keeps x, y, z as its axes. Values 0 and 2 have the mean 1 and the variance (1 + 1) / 2 = 1.
MainAxisPCA::Matrix MainAxisPCA::getCovarianceMatrix(const std::vector<FloatPoint>& points, const kx::Tvec3& centre)
{
    double sums[3][3] = {};
    for (const FloatPoint& point : points) {
        const double d[3] = {point[0] - centre[0], point[1] - centre[1], point[2] - centre[2]};
        for (int i = 0; i < 3; ++i) {
            for (int j = i; j < 3; ++j) {
                sums[i][j] += d[i] * d[j];
            }
        }
    }
    Matrix covariance;
    for (int i = 0; i < 3; ++i) {
        for (int j = i; j < 3; ++j) {
            covariance[i][j] = covariance[j][i] = float(sums[i][j] / double(points.size()));
        }
    }
    return covariance;
}

BoundingBox MainAxisPCA::getBoundingBox(const std::vector<FloatPoint>& points) const
{
    BoundingBox box;
    for (const FloatPoint& point : points) {
        // Projections are measured from the origin, not from the centre of the points, so the box
        // holds absolute positions along the axes.
        const float projected[3] = {
            dotProduct(_axes[0], point), dotProduct(_axes[1], point), dotProduct(_axes[2], point)};
        box.extend(projected);
    }
    return box;
}

MainAxisPCA::Matrix MainAxisPCA::getInverseMatrix(const Matrix& matrix)
{
    // Taking the indices cyclically builds the sign in: cofactor(0, 1) is m12 * m20 - m10 * m22,
    // with no factor of -1 to add.
    const auto cofactor = [&matrix](int i, int j) {
        const FloatPoint& a = matrix[(i + 1) % 3];
        const FloatPoint& b = matrix[(i + 2) % 3];
        return a[(j + 1) % 3] * b[(j + 2) % 3] - a[(j + 2) % 3] * b[(j + 1) % 3];
    };
    const float determinant = dotProduct(matrix[0], {cofactor(0, 0), cofactor(0, 1), cofactor(0, 2)});
    const float scale = determinant == 0 ? 0 : 1 / determinant;
    Matrix inverse;
    for (int i = 0; i < 3; ++i) {
        // Row i takes the cofactors of column i; this transposition is part of the inverse.
        inverse[i] = {cofactor(0, i) * scale, cofactor(1, i) * scale, cofactor(2, i) * scale};
    }
    return inverse;
}

// Keeps the direction and sets the length. A zero vector has no direction and stays zero instead
// of being divided by 0.
FloatPoint MainAxisPCA::stretchVector(const FloatPoint& vector, float length)
{
    const float square = dotProduct(vector, vector);
    const float factor = square == 0 ? 0 : length / std::sqrt(square);
    return {vector[0] * factor, vector[1] * factor, vector[2] * factor};
}

float MainAxisPCA::dotProduct(const FloatPoint& a, const FloatPoint& b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
} // namespace Numkit
