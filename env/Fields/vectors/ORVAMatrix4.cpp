/*
 * Fills a matrix from separate numbers or an array.
 */
#include "ORVAMatrix4.h"

#include <algorithm>

ORVAMatrix4::ORVAMatrix4(
    double a00, double a01, double a02, double a03, double a10, double a11, double a12, double a13, double a20,
    double a21, double a22, double a23, double a30, double a31, double a32, double a33)
    : _rows{{a00, a01, a02, a03}, {a10, a11, a12, a13}, {a20, a21, a22, a23}, {a30, a31, a32, a33}}
{
}

ORVAMatrix4::ORVAMatrix4(const double* numbers)
{
    // The rows lie one after another in memory, so one copy fills all four.
    std::copy_n(numbers, 16, _rows[0]);
}
