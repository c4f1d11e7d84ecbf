#include "typedValue.h"

#include "ORVAMatrixField.h"
#include "ORVANumberField.h"
#include "ORVAVectorField.h"

#include <algorithm>
#include <QRegularExpression>

namespace {

/// "1, 2, 3", "1,2,3" and "1,5 2,5 3,5" hold three numbers each.
QString withBlanksBetween(QString numbers)
{
    static const QRegularExpression gap(QStringLiteral("[\\s;]+"));
    static const QRegularExpression withDecimalComma(QStringLiteral("^[^,]*\\d,\\d[^,]*$"));
    const QStringList parts = numbers.split(gap, Qt::SkipEmptyParts);
    const bool isDecimal = parts.size() > 1 && !numbers.contains(QLatin1Char('.')) &&
                           std::all_of(parts.begin(), parts.end(), [](const QString& part) {
                               return !part.contains(QLatin1Char(',')) || withDecimalComma.match(part).hasMatch();
                           });
    numbers.replace(QLatin1Char(','), QLatin1Char(isDecimal ? '.' : ' '));
    return numbers.replace(QLatin1Char(';'), QLatin1Char(' '));
}

} // namespace

QString orvaTypedValue(const ORVAField* field, const QString& text)
{
    if (qobject_cast<const ORVANumberField*>(field)) {
        return ORVANumberField::withDecimalPoint(text);
    }
    const bool isList = qobject_cast<const ORVAVectorField*>(field) || qobject_cast<const ORVAMatrixField*>(field);
    return isList ? withBlanksBetween(text) : text;
}
