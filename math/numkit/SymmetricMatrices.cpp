/*
 * Inverts and diagonalises packed symmetric matrices with LAPACK, after checking the input, and
 * reduces every failure to one error code per function.
 */
#include "SymmetricMatrices.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <new>

// LAPACK. Fortran passes the length of each text after all other arguments.
extern "C" {
void dpptrf_(const char* triangle, const int* n, double* packed, int* info, size_t);
void dpptri_(const char* triangle, const int* n, double* packed, int* info, size_t);
void dsptrd_(
    const char* triangle, const int* n, double* packed, double* diagonal, double* offDiagonal, double* tau, int* info,
    size_t);
void dopgtr_(
    const char* triangle, const int* n, const double* packed, const double* tau, double* q, const int* stride,
    double* work, int* info, size_t);
void dsteqr_(
    const char* mode, const int* n, double* diagonal, double* offDiagonal, double* z, const int* stride, double* work,
    int* info, size_t);
}

namespace {

constexpr int InversionFailed = -200;
constexpr int EigenAnalysisFailed = -201;

// LAPACK ends the process on an illegal argument, and calls it a success when it has worked on NaN.
bool isUsableMatrix(const double* packed, int n)
{
    // In int, n (n + 1) would overflow from n = 46341, hence the size_t.
    return n > 0 && packed &&
           std::all_of(packed, packed + size_t(n) * (size_t(n) + 1) / 2, [](double x) { return std::isfinite(x); });
}
} // namespace

int invertSymmMatrix(double* packedMatrix, int n)
{
    if (n == 0) {
        return 0;
    }
    if (!isUsableMatrix(packedMatrix, n)) {
        return InversionFailed;
    }
    int info = 0;
    // Leaves the Cholesky factor in the matrix, from which the next call computes the inverse. A
    // matrix that is not positive definite fails here, already partly overwritten.
    dpptrf_("U", &n, packedMatrix, &info, 1);
    if (info == 0) {
        dpptri_("U", &n, packedMatrix, &info, 1);
    }
    return info == 0 ? 0 : InversionFailed;
}

int eigenAnalysis(double* eigenvalues, double* eigenvectors, double* packedMatrix, int n, double* work)
{
    if (n == 0) {
        return 0;
    }
    if (!eigenvalues || !eigenvectors || !isUsableMatrix(packedMatrix, n)) {
        return EigenAnalysisFailed;
    }
    std::unique_ptr<double[]> ownWork;
    if (!work) {
        ownWork.reset(new (std::nothrow) double[4 * size_t(n)]);
        work = ownWork.get();
    }
    if (!work) {
        return EigenAnalysisFailed;
    }
    // The first 2 n doubles are scratch space for LAPACK, then come n - 1 off-diagonal elements
    // and n - 1 reflector factors. For n = 3 these are places 0 to 5, 6 to 7 and 8 to 9 of 12.
    double* offDiagonal = work + 2 * size_t(n);
    double* reflectors = offDiagonal + (n - 1);
    int info[3] = {};
    // The order matters: this reduces the matrix to tridiagonal form and leaves reflectors in it,
    // the second call builds the orthogonal matrix from them, and the third turns that into the
    // eigenvectors while it finds the eigenvalues.
    dsptrd_("U", &n, packedMatrix, eigenvalues, offDiagonal, reflectors, &info[0], 1);
    dopgtr_("U", &n, packedMatrix, reflectors, eigenvectors, &n, work, &info[1], 1);
    dsteqr_("V", &n, eigenvalues, offDiagonal, eigenvectors, &n, work, &info[2], 1);
    return info[0] == 0 && info[1] == 0 && info[2] == 0 ? 0 : EigenAnalysisFailed;
}
