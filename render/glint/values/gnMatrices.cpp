#include "gnMatrices.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <numeric>

namespace {

constexpr float leastDivisor = 1e-29f;

template <int N> float lengthOf(const float* v)
{
    // The squares of short vectors vanish in single precision.
    double sum = 0;
    for (int i = 0; i < N; ++i) {
        sum += double(v[i]) * v[i];
    }
    return float(std::sqrt(sum));
}

template <typename... Floats> short normalizeComponents(Floats&... components)
{
    const float v[] = {components...};
    const float length = lengthOf<sizeof...(Floats)>(v);
    if (!(length > leastDivisor)) {
        return 0;
    }
    ((components /= length), ...);
    return 1;
}

template <int N> void transposeSquare(float m[N][N])
{
    for (int i = 0; i < N; ++i) {
        for (int j = 0; j < i; ++j) {
            std::swap(m[i][j], m[j][i]);
        }
    }
}

template <int N> void rowTimesMatrix(const float* p, const float m[N][N], float* out)
{
    float product[N] = {};
    for (int i = 0; i < N; ++i) {
        for (int j = 0; j < N; ++j) {
            product[j] += p[i] * m[i][j];
        }
    }
    std::copy_n(product, N, out);
}

template <int N> void matrixTimesColumn(const float m[N][N], const float* p, float* out)
{
    float product[N];
    for (int i = 0; i < N; ++i) {
        product[i] = std::inner_product(p, p + N, m[i], 0.0f);
    }
    std::copy_n(product, N, out);
}

template <int N> double determinantOf(const float m[N][N]);

template <int N> double cofactorOf(const float m[N][N], int row, int column)
{
    float rest[N - 1][N - 1];
    for (int i = 0; i < N - 1; ++i) {
        for (int j = 0; j < N - 1; ++j) {
            rest[i][j] = m[i + (i >= row)][j + (j >= column)];
        }
    }
    return ((row + column) % 2 ? -1 : 1) * determinantOf<N - 1>(rest);
}

template <int N> double determinantOf(const float m[N][N])
{
    if constexpr (N == 1) {
        return m[0][0];
    } else {
        double sum = 0;
        for (int j = 0; j < N; ++j) {
            sum += m[0][j] * cofactorOf<N>(m, 0, j);
        }
        return sum;
    }
}

template <int N> short invertSquare(const float m[N][N], float out[N][N])
{
    const double determinant = determinantOf<N>(m);
    if (determinant == 0) {
        return 0;
    }
    float inverse[N][N];
    for (int i = 0; i < N; ++i) {
        for (int j = 0; j < N; ++j) {
            inverse[j][i] = float(cofactorOf<N>(m, i, j) / determinant);
        }
    }
    for (int i = 0; i < N; ++i) {
        std::copy_n(inverse[i], N, out[i]);
    }
    return 1;
}

template <int N> short solveForRow(const float m[N][N], const float* b, float* x)
{
    float inverse[N][N];
    if (!invertSquare<N>(m, inverse)) {
        return 0;
    }
    rowTimesMatrix<N>(b, inverse, x);
    return 1;
}

} // namespace

float gnMatrices::gnUnitMatrix[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

// Vectors

void gnMatrices::setVec3d(float v[3], float x, float y, float z)
{
    const float values[] = {x, y, z};
    copyVec3d(values, v);
}

void gnMatrices::setVec4d(float v[4], float x, float y, float z, float w)
{
    const float values[] = {x, y, z, w};
    copyVec4d(values, v);
}

void gnMatrices::copyVec3d(const float source[3], float target[3])
{
    std::copy_n(source, 3, target);
}

void gnMatrices::copyVec4d(const float source[4], float target[4])
{
    std::copy_n(source, 4, target);
}

void gnMatrices::multVector3d(float v[3], float factor)
{
    std::for_each(v, v + 3, [factor](float& value) { value *= factor; });
}

void gnMatrices::multVector4d(float v[4], float factor)
{
    std::for_each(v, v + 4, [factor](float& value) { value *= factor; });
}

void gnMatrices::addVector3d(float v[3], float summand)
{
    std::for_each(v, v + 3, [summand](float& value) { value += summand; });
}

void gnMatrices::addVector4d(float v[4], float summand)
{
    std::for_each(v, v + 4, [summand](float& value) { value += summand; });
}

void gnMatrices::addVectors3d(const float a[3], const float b[3], float out[3])
{
    std::transform(a, a + 3, b, out, std::plus<>());
}

void gnMatrices::addVectors4d(const float a[4], const float b[4], float out[4])
{
    std::transform(a, a + 4, b, out, std::plus<>());
}

void gnMatrices::subVectors3d(const float a[3], const float b[3], float out[3])
{
    std::transform(a, a + 3, b, out, std::minus<>());
}

void gnMatrices::subVectors4d(const float a[4], const float b[4], float out[4])
{
    std::transform(a, a + 4, b, out, std::minus<>());
}

void gnMatrices::multVectors3d(const float a[3], const float b[3], float out[3])
{
    std::transform(a, a + 3, b, out, std::multiplies<>());
}

void gnMatrices::multVectors4d(const float a[4], const float b[4], float out[4])
{
    std::transform(a, a + 4, b, out, std::multiplies<>());
}

float gnMatrices::vectorSquare3d(const float v[3])
{
    return scalarProduct3d(v, v);
}

float gnMatrices::vectorSquare4d(const float v[4])
{
    return scalarProduct4d(v, v);
}

float gnMatrices::scalarProduct3d(const float a[3], const float b[3])
{
    return std::inner_product(a, a + 3, b, 0.0f);
}

float gnMatrices::scalarProduct4d(const float a[4], const float b[4])
{
    return std::inner_product(a, a + 4, b, 0.0f);
}

float gnMatrices::vectorLength3d(const float v[3])
{
    return lengthOf<3>(v);
}

float gnMatrices::vectorLength4d(const float v[4])
{
    return lengthOf<4>(v);
}

float gnMatrices::vectorLength3d(float x, float y, float z)
{
    const float v[] = {x, y, z};
    return lengthOf<3>(v);
}

float gnMatrices::vectorLength4d(float x, float y, float z, float w)
{
    const float v[] = {x, y, z, w};
    return lengthOf<4>(v);
}

short gnMatrices::normalizeVector3d(float v[3])
{
    return normalizeComponents(v[0], v[1], v[2]);
}

short gnMatrices::normalizeVector4d(float v[4])
{
    return normalizeComponents(v[0], v[1], v[2], v[3]);
}

short gnMatrices::normalizeVector3d(float& x, float& y, float& z)
{
    return normalizeComponents(x, y, z);
}

short gnMatrices::normalizeVector4d(float& x, float& y, float& z, float& w)
{
    return normalizeComponents(x, y, z, w);
}

float gnMatrices::pointPointDist3d(const float a[3], const float b[3])
{
    return pointPointDist3d(a[0], a[1], a[2], b[0], b[1], b[2]);
}

float gnMatrices::pointPointDist4d(const float a[4], const float b[4])
{
    return pointPointDist4d(a[0], a[1], a[2], a[3], b[0], b[1], b[2], b[3]);
}

float gnMatrices::pointPointDist3d(float ax, float ay, float az, float bx, float by, float bz)
{
    return vectorLength3d(ax - bx, ay - by, az - bz);
}

float gnMatrices::pointPointDist4d(float ax, float ay, float az, float aw, float bx, float by, float bz, float bw)
{
    return vectorLength4d(ax - bx, ay - by, az - bz, aw - bw);
}

void gnMatrices::cross(const float a[3], const float b[3], float out[3])
{
    setVec3d(out, a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]);
}

void gnMatrices::unscale4dPoint(float p[4])
{
    setVec4d(p, p[0] / p[3], p[1] / p[3], p[2] / p[3], 1);
}

short gnMatrices::unscale4dPointTested(float p[4])
{
    if (!(std::abs(p[3]) > leastDivisor)) {
        return 0;
    }
    unscale4dPoint(p);
    return 1;
}

void gnMatrices::print3dVector(const float v[3])
{
    std::fprintf(stderr, "%f %f %f\n", v[0], v[1], v[2]);
}

void gnMatrices::print4dVector(const float v[4])
{
    std::fprintf(stderr, "%f %f %f %f\n", v[0], v[1], v[2], v[3]);
}

// Matrices

void gnMatrices::copy3dMatrix(const float source[3][3], float target[3][3])
{
    for (int i = 0; i < 3; ++i) {
        copyVec3d(source[i], target[i]);
    }
}

void gnMatrices::copy4dMatrix(const float source[4][4], float target[4][4])
{
    for (int i = 0; i < 4; ++i) {
        copyVec4d(source[i], target[i]);
    }
}

void gnMatrices::transpone3dMatrix(float m[3][3])
{
    transposeSquare<3>(m);
}

void gnMatrices::transpone4dMatrix(float m[4][4])
{
    transposeSquare<4>(m);
}

void gnMatrices::translate4dMatrix(float x, float y, float z, float m[4][4], int mode)
{
    if (mode != 0 && mode != 1) {
        std::fputs("error in translate4dMatrix: wrong translation mode\n", stderr);
        std::exit(1);
    }
    const float shift[] = {x, y, z};
    for (int i = 0; i < 3; ++i) {
        (mode == 0 ? m[3][i] : m[i][3]) += shift[i];
    }
}

void gnMatrices::pMultMat3d(const float p[3], const float m[3][3], float out[3])
{
    rowTimesMatrix<3>(p, m, out);
}

void gnMatrices::pMultMat4d(const float p[4], const float m[4][4], float out[4])
{
    rowTimesMatrix<4>(p, m, out);
}

void gnMatrices::pMultMat3d(float x, float y, float z, const float m[3][3], float out[3])
{
    const float p[] = {x, y, z};
    rowTimesMatrix<3>(p, m, out);
}

void gnMatrices::pMultMat4d(float x, float y, float z, float w, const float m[4][4], float out[4])
{
    const float p[] = {x, y, z, w};
    rowTimesMatrix<4>(p, m, out);
}

void gnMatrices::matMultP3d(const float m[3][3], const float p[3], float out[3])
{
    matrixTimesColumn<3>(m, p, out);
}

void gnMatrices::matMultP4d(const float m[4][4], const float p[4], float out[4])
{
    matrixTimesColumn<4>(m, p, out);
}

void gnMatrices::matrixMult3d(const float a[3][3], const float b[3][3], float out[3][3])
{
    for (int i = 0; i < 3; ++i) {
        pMultMat3d(a[i], b, out[i]);
    }
}

void gnMatrices::matrixMult4d(const float a[4][4], const float b[4][4], float out[4][4])
{
    for (int i = 0; i < 4; ++i) {
        pMultMat4d(a[i], b, out[i]);
    }
}

short gnMatrices::invert2dMatrix(const float m[2][2], float out[2][2])
{
    return invertSquare<2>(m, out);
}

short gnMatrices::invert3dMatrix(const float m[3][3], float out[3][3])
{
    return invertSquare<3>(m, out);
}

short gnMatrices::invert4dMatrix(const float m[4][4], float out[4][4])
{
    return invertSquare<4>(m, out);
}

short gnMatrices::solve2dEquationArray(const float m[2][2], const float b[2], float x[2])
{
    return solveForRow<2>(m, b, x);
}

short gnMatrices::solve3dEquationArray(const float m[3][3], const float b[3], float x[3])
{
    return solveForRow<3>(m, b, x);
}

short gnMatrices::solve4dEquationArray(const float m[4][4], const float b[4], float x[4])
{
    return solveForRow<4>(m, b, x);
}

void gnMatrices::print3dMatrix(const float m[3][3])
{
    std::for_each(m, m + 3, print3dVector);
}

void gnMatrices::print4dMatrix(const float m[4][4])
{
    std::for_each(m, m + 4, print4dVector);
}
