#pragma once

#include "NumkitExport.h"

// A packed matrix is the upper triangle of a symmetric n x n matrix, column after column: element (i, j) with i <= j,
// counted from 0, lies at i + j (j + 1) / 2. An n of 0 succeeds; a negative n, a null array or an element that is not
// finite is an error.
extern "C" {

/// Inverts a positive definite matrix in place. Returns 0, or -200, after which the matrix is of no use.
NUMKIT_EXPORT int invertSymmMatrix(double* packedMatrix, int n);

/// The n eigenvalues in ascending order, and their unit eigenvectors one after the other. Destroys the matrix.
/// `work` is 4 n doubles, or null. Returns 0 or -201.
NUMKIT_EXPORT int eigenAnalysis(double* eigenvalues, double* eigenvectors, double* packedMatrix, int n, double* work);
}
