#include "numberText.h"

#include <QByteArray>
#include <QRegularExpression>

#include <charconv>
#include <limits>

namespace {

bool isBlank(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}

/// Skips what C's scanner accepts before a number and from_chars doesn't.
const char* numberStart(const char* at, const char* end)
{
    while (at < end && isBlank(*at)) {
        ++at;
    }
    return end - at > 1 && at[0] == '+' && at[1] != '-' ? at + 1 : at;
}

QRegularExpression formatShape(const QString& kinds)
{
    // Three digits bound the length of the result.
    return QRegularExpression(
        QStringLiteral("^((?:[^%]|%%)*%[-+ #0]*\\d{0,3}(?:\\.\\d{0,3})?)(?:hh|h|ll|l|L)?([") + kinds +
            QStringLiteral("](?:[^%]|%%)*)$"),
        QRegularExpression::DotMatchesEverythingOption);
}

/// The format with one conversion for whole or for other numbers, without length modifiers; null for any other.
QByteArray safeFormat(const QString& cformat, bool integral)
{
    static const QRegularExpression integralShape = formatShape(QStringLiteral("diouxX"));
    static const QRegularExpression floatingShape = formatShape(QStringLiteral("eEfFgG"));
    const QRegularExpressionMatch match = (integral ? integralShape : floatingShape).match(cformat);
    return match.hasMatch() ? (match.captured(1) + match.captured(2)).toUtf8() : QByteArray();
}

} // namespace

int orvaScanNumbers(const QString& text, double* numbers, int count)
{
    const QByteArray latin = text.toLatin1();
    const char* at = latin.constData();
    const char* const end = at + latin.size();
    for (int i = 0; i < count; ++i) {
        at = numberStart(at, end);
        const std::from_chars_result read = std::from_chars(at, end, numbers[i]);
        if (read.ec == std::errc::invalid_argument) {
            return i;
        }
        if (read.ec == std::errc::result_out_of_range) {
            // Too large or too small for a double: the wider type tells which.
            long double wide = 0;
            std::from_chars(at, end, wide);
            numbers[i] = static_cast<double>(wide);
        }
        at = read.ptr;
    }
    return count;
}

int orvaScanInteger(const QString& text)
{
    const QByteArray latin = text.toLatin1();
    const char* const end = latin.constData() + latin.size();
    const char* const start = numberStart(latin.constData(), end);
    int number = 0;
    if (std::from_chars(start, end, number).ec == std::errc::result_out_of_range) {
        return *start == '-' ? std::numeric_limits<int>::min() : std::numeric_limits<int>::max();
    }
    return number;
}

QString orvaNumberText(double number)
{
    return QString::number(number, 'g', 16);
}

QString orvaNumbersText(const double* numbers, int count)
{
    QString text = orvaNumberText(numbers[0]);
    for (int i = 1; i < count; ++i) {
        text += QLatin1Char(' ') + orvaNumberText(numbers[i]);
    }
    return text;
}

double orvaDecimal(float number)
{
    char text[32];
    const std::to_chars_result written = std::to_chars(text, text + sizeof text, number);
    double decimal = number;
    std::from_chars(text, written.ptr, decimal);
    return decimal;
}

QString orvaFormatted(const QString& cformat, int value, const QString& fallback)
{
    const QByteArray format = safeFormat(cformat, true);
    return format.isNull() ? fallback : QString::asprintf(format.constData(), value);
}

QString orvaFormatted(const QString& cformat, double value, const QString& fallback)
{
    const QByteArray format = safeFormat(cformat, false);
    return format.isNull() ? fallback : QString::asprintf(format.constData(), value);
}

bool orvaIsNumberFormat(const QString& cformat, bool integral)
{
    return !safeFormat(cformat, integral).isNull();
}
