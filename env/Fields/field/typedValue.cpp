#include "typedValue.h"

#include "ORVAMatrixField.h"
#include "ORVANumberField.h"
#include "ORVAVectorField.h"

#include <algorithm>
#include <QRegularExpression>

namespace {

constexpr QChar minusOfPapers(0x2212);

/// "1, 2, 3", "1,2,3" and "1,5 2,5 3,5" hold three numbers each.
QString withBlanksBetween(QString numbers)
{
    // Python prints brackets, and "array(" before them.
    static const QRegularExpression notOfNumbers(QStringLiteral("^\\s*[a-z]+\\(|[\\[\\]();]"));
    static const QRegularExpression gap(QStringLiteral("\\s+"));
    static const QRegularExpression withDecimalComma(QStringLiteral("^[^,]*\\d,\\d[^,]*$"));
    numbers.replace(notOfNumbers, QStringLiteral(" ")).replace(minusOfPapers, QLatin1Char('-'));
    const QStringList parts = numbers.split(gap, Qt::SkipEmptyParts);
    const bool isDecimal = parts.size() > 1 && !numbers.contains(QLatin1Char('.')) &&
                           std::all_of(parts.begin(), parts.end(), [](const QString& part) {
                               return !part.contains(QLatin1Char(',')) || withDecimalComma.match(part).hasMatch();
                           });
    return numbers.replace(QLatin1Char(','), QLatin1Char(isDecimal ? '.' : ' '));
}

} // namespace

QString orvaTypedValue(const ORVAField* field, const QString& text)
{
    if (qobject_cast<const ORVANumberField*>(field)) {
        return ORVANumberField::withDecimalPoint(text).replace(minusOfPapers, QLatin1Char('-'));
    }
    const bool isList = qobject_cast<const ORVAVectorField*>(field) || qobject_cast<const ORVAMatrixField*>(field);
    return isList ? withBlanksBetween(text) : text;
}
