#pragma once

#include <QString>

// Numbers to and from text, the same in every locale. For the fields' own use.

/// Reads up to count numbers from the start of the text; those it doesn't hold keep their value. Returns how many it
/// read.
int orvaScanNumbers(const QString& text, double* numbers, int count);
/// The whole number at the start of the text, 0 without one.
int orvaScanInteger(const QString& text);

QString orvaNumberText(double number);
/// The numbers with blanks between them.
QString orvaNumbersText(const double* numbers, int count);

/// The double that is written like this float: 0.1 for 0.1f.
double orvaDecimal(float number);

/// The value in a printf format that holds one conversion for such a value and nothing else to fill in; fallback
/// for every other format.
QString orvaFormatted(const QString& cformat, int value, const QString& fallback);
QString orvaFormatted(const QString& cformat, double value, const QString& fallback);
/// Whether the format is such a one for whole or for other numbers.
bool orvaIsNumberFormat(const QString& cformat, bool integral);
