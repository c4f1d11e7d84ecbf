/*
 * A plain matrix value, indexed as m[row][column] and declared to Qt so that a QVariant can hold
 * it.
 */
#pragma once

#include "ORVAFieldsExport.h"

#include <QMetaType>

/// 4 by 4 doubles in rows, all 0 unless given.
class ORVAFIELDS_EXPORT ORVAMatrix4
{
public:
    ORVAMatrix4() = default;
    ORVAMatrix4(
        double a00, double a01, double a02, double a03, double a10, double a11, double a12, double a13, double a20,
        double a21, double a22, double a23, double a30, double a31, double a32, double a33);
    /// 16 numbers, row by row.
    explicit ORVAMatrix4(const double* numbers);

    // Points into the matrix itself; row must be 0 to 3, as nothing checks it.
    double* operator[](int row) { return _rows[row]; }
    const double* operator[](int row) const { return _rows[row]; }

private:
    double _rows[4][4] = {};
};

Q_DECLARE_METATYPE(ORVAMatrix4)
