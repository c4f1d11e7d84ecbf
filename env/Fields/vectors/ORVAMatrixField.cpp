/*
 * Holds a matrix and converts it to and from nested lists and text. The list and text setters
 * build a whole matrix first and hand it to one setValue, so observers are told once, after all
 * the elements are in place.
 */
#include "ORVAMatrixField.h"

#include "numberText.h"

#include <algorithm>

ORVAMatrixField::ORVAMatrixField(QObject* parent) : ORVAField(parent) {}

ORVAMatrix4 ORVAMatrixField::value()
{
    updateValue();
    return _value;
}

double ORVAMatrixField::value(int i, int j)
{
    return i >= 0 && i < 4 && j >= 0 && j < 4 ? _value[i][j] : 0.0;
}

void ORVAMatrixField::setValue(const ORVAMatrix4& value)
{
    _value = value;
    notify();
}

void ORVAMatrixField::setMatrixValue(const QVariantList& value)
{
    ORVAMatrix4 matrix;
    // Rows and numbers beyond the fourth are ignored. A single row of 1, 2 gives 1, 2, 0, 0 and
    // three rows of zeros.
    for (int i = 0; i < std::min(4, value.size()); ++i) {
        const QVariantList row = value[i].toList();
        for (int j = 0; j < std::min(4, row.size()); ++j) {
            matrix[i][j] = row[j].toDouble();
        }
    }
    setValue(matrix);
}

void ORVAMatrixField::setValue(const QVariantList& value)
{
    setMatrixValue(value);
}

QVariantList ORVAMatrixField::matrixValue()
{
    updateValue();
    QVariantList rows;
    for (int i = 0; i < 4; ++i) {
        rows.append(QVariant(QVariantList{_value[i][0], _value[i][1], _value[i][2], _value[i][3]}));
    }
    return rows;
}

QVariantList ORVAMatrixField::constMatrixValue()
{
    // Despite its name, this runs updateValue by way of matrixValue.
    return matrixValue();
}

void ORVAMatrixField::setStringValue(const QString& value)
{
    double numbers[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    // Overwrites the identity from the front, so a text with four numbers replaces the first row
    // only.
    orvaScanNumbers(value, numbers, 16);
    setValue(ORVAMatrix4(numbers));
}

QString ORVAMatrixField::internalStringValue()
{
    QStringList rows;
    for (int i = 0; i < 4; ++i) {
        rows += orvaNumbersText(_value[i], 4);
    }
    return rows.join(QLatin1Char('\n'));
}

QString ORVAMatrixField::constStringValue()
{
    return stringValue();
}

#include "moc_ORVAMatrixField.cpp"
