#include "ORVANumberText.h"

#include "ORVAMessage.h"
#include "ORVANumberField.h"
#include "ORVARemark.h"
#include "ORVATree.h"

#include <cmath>
#include <limits>
#include <QRegularExpression>

QString orvaNumberFormat(ORVATree* tag, bool integral)
{
    if (!tag || tag->getValue().isEmpty()) {
        return {};
    }
    if (!ORVANumberField::isValidFormat(tag->getValue(), integral)) {
        orvaSemanticError(tag) << "The format needs exactly one conversion for "
                               << (integral ? "a whole number, like %d" : "a number, like %g");
        return {};
    }
    return tag->getValue();
}

QString orvaNumberText(double number)
{
    const QString exact = QString::number(number, 'g', 10);
    if (exact.toDouble() == number) {
        return exact;
    }
    const QString ofFloat = QString::number(number, 'g', 7);
    return double(ofFloat.toFloat()) == number ? ofFloat : QString::number(number, 'g', 6);
}

QString orvaNumberText(ORVANumberField& field, const QString& format)
{
    return format.isEmpty() ? orvaNumberText(field.doubleValue()) : field.formattedStringValue(format);
}

ORVANumberValidator::ORVANumberValidator(bool integral, const QString& format, QObject* parent)
    : QValidator(parent), _integral(integral)
{
    static const QRegularExpression affixes(
        QStringLiteral("^((?:[^%]|%%)*)%[^%a-zA-Z]*(?:hh|h|ll|l|L)?[a-zA-Z]((?:[^%]|%%)*)$"),
        QRegularExpression::DotMatchesEverythingOption);
    if (format.size() > 2) {
        const QRegularExpressionMatch match = affixes.match(format);
        _prefix = match.captured(1).replace(QLatin1String("%%"), QLatin1String("%")).trimmed();
        _suffix = match.captured(2).replace(QLatin1String("%%"), QLatin1String("%")).trimmed();
    }
}

/// What the user left of the affixes goes too: nobody should have to delete " mm" before typing.
QString ORVANumberValidator::numberIn(const QString& text) const
{
    QString number = text.trimmed();
    for (int length = qMin(_prefix.size(), number.size()); length > 0; --length) {
        if (number.startsWith(_prefix.rightRef(length))) {
            number.remove(0, length);
            break;
        }
    }
    for (int length = qMin(_suffix.size(), number.size()); length > 0; --length) {
        if (number.endsWith(_suffix.leftRef(length))) {
            number.chop(length);
            break;
        }
    }
    // Whole numbers have no decimal comma: "1,000" would be 1.
    return _integral ? number.trimmed() : ORVANumberField::withDecimalPoint(number.trimmed());
}

QValidator::State ORVANumberValidator::validate(QString& input, int&) const
{
    double number = 0;
    if (read(input, &number)) {
        return Acceptable;
    }
    // What numbers are made of is let in, also where it leaves the text unreadable: without a refused key, "1,5" would
    // be 15, "1e400" would be 1e40, and "1 000" would be 1.
    static const QRegularExpression partsOfNumbers(QStringLiteral("^[-+0-9.,eE ]*$"));
    return partsOfNumbers.match(numberIn(input)).hasMatch() ? Intermediate : Invalid;
}

bool ORVANumberValidator::read(const QString& text, double* number) const
{
    bool isNumber = false;
    const double value = numberIn(text).toDouble(&isNumber);
    if (isNumber && isInRange(value) && (!_integral || value == std::trunc(value))) {
        *number = value;
        return true;
    }
    return false;
}

bool ORVANumberValidator::says(const QString& text, double number) const
{
    double read = 0;
    // Single precision rounds fractions. Large whole numbers would be the same as their neighbours.
    return this->read(text, &read) &&
           (qFuzzyCompare(read, number) || (read != std::trunc(read) && float(read) == number));
}

bool ORVANumberValidator::isInRange(double number) const
{
    using Whole = std::numeric_limits<int>;
    return _integral ? number >= Whole::min() && number <= Whole::max() : qIsFinite(number);
}

void ORVANumberValidator::explainRefusal(QWidget* edit, const QString& text) const
{
    const QString reason = text.trimmed().isEmpty()                ? tr("A number belongs here.")
                           : !isInRange(numberIn(text).toDouble()) ? tr("\"%1\" is too large.")
                           : _integral                             ? tr("\"%1\" is no whole number.")
                                                                   : tr("\"%1\" is no number.");
    ORVARemark::show(edit, reason.contains(QLatin1String("%1")) ? reason.arg(text) : reason);
}

#include "moc_ORVANumberText.cpp"
