/*
 * Converts numbers, vectors and boxes to text and back, with std::to_chars and std::from_chars,
 * which ignore the locale. Reading cuts the text at blanks with nextWord and mostly leaves each
 * word to readNumber. There are two manners: readDoubles and readIntegers return whatever numbers
 * the text starts with, while readFromString and readNumbers accept the text only as a whole and
 * leave the target untouched when they fail. No state is kept between calls.
 */
#include "kxStringConversion.h"

#include "kxMemory.h"
#include "kxValueCast.h"

#include <charconv>
#include <cmath>
#include <limits>

namespace kx {

namespace {

template <class Real> std::string realText(Real value)
{
    // Without a fixed form where people expect one, 100000 would read 1e+05.
    const Real size = std::fabs(value);
    // Zero is named apart because it lies below the lower bound. From 1e15 on the shortest form is
    // used, as in "1e+15"; infinity and NaN fail both comparisons and go there too.
    const bool isPlain = value == 0 || (size >= Real(1e-5) && size < Real(1e15));
    // Large enough because fixed form is kept to the plain range: 1e300 would need 301 digits.
    char text[64];
    const auto end = isPlain ? std::to_chars(text, text + sizeof text, value, std::chars_format::fixed)
                             : std::to_chars(text, text + sizeof text, value);
    return std::string(text, end.ptr);
}

template <class Integer> std::string integerText(Integer value)
{
    // A 64-bit integer takes 20 characters at most, sign included. No null is written at the end,
    // so the string is built from the end pointer.
    char text[32];
    return std::string(text, std::to_chars(text, text + sizeof text, value).ptr);
}

bool isBlank(char c)
{
    // The range covers tab, newline, vertical tab, form feed and carriage return.
    return c == ' ' || (c >= '\t' && c <= '\r');
}

/// Takes the next word off the text; empty at its end.
std::string_view nextWord(std::string_view& text)
{
    size_t begin = 0;
    while (begin < text.size() && isBlank(text[begin])) {
        ++begin;
    }
    size_t end = begin;
    while (end < text.size() && !isBlank(text[end])) {
        ++end;
    }
    const std::string_view word = text.substr(begin, end - begin);
    // The blank after the word stays and is skipped by the next call.
    text.remove_prefix(end);
    return word;
}

/// How much of the word the number took; 0 when it does not start with one.
size_t readNumber(std::string_view word, double& value)
{
    // std::from_chars takes no plus sign, so it is stepped over here. "+-5" has to be refused
    // first, or it would pass as -5.
    const size_t sign = !word.empty() && word[0] == '+' ? 1 : 0;
    if (sign && word.size() > 1 && word[1] == '-') {
        return 0;
    }
    const auto result = std::from_chars(word.data() + sign, word.data() + word.size(), value);
    if (result.ec == std::errc::invalid_argument) {
        return 0;
    }
    if (result.ec == std::errc::result_out_of_range) {
        // The library leaves the value alone: tell a huge number from a tiny one by its exponent.
        const size_t exponent = word.find_first_of("eE");
        // "1e400" becomes infinity and "1e-400" becomes 0. Without an exponent the place of the
        // point decides: "0.000" and so on has it at index 1, or 2 after a sign, while a long row
        // of digits has none and counts as huge.
        const bool isTiny =
            exponent != std::string_view::npos ? word.substr(exponent + 1, 1) == "-" : word.find('.') <= sign + 2;
        const double size = isTiny ? 0 : std::numeric_limits<double>::infinity();
        value = word[0] == '-' ? -size : size;
    }
    // Counted from the start of the word, plus sign included, so callers can compare it with the
    // word's size.
    return size_t(result.ptr - word.data());
}

template <class Integer> size_t readNumber(std::string_view word, Integer& value)
{
    const size_t sign = !word.empty() && word[0] == '+' ? 1 : 0;
    const auto result = std::from_chars(word.data() + sign, word.data() + word.size(), value);
    const size_t length = size_t(result.ptr - word.data());
    // "12px" stands as 12 with length 2. "1e3" stops after the 1 and is read again as a real
    // number, which gives 1000. Integers too large for the type also take that way.
    if (result.ec == std::errc() && (length == word.size() || word.find_first_of(".eE") == std::string_view::npos)) {
        return length;
    }
    double number = 0;
    const size_t decimalLength = readNumber(word, number);
    if (decimalLength) {
        value = valueCast<Integer>(number);
    }
    return decimalLength;
}

template <class Number> std::vector<Number> leadingNumbers(std::string_view text)
{
    std::vector<Number> numbers;
    for (std::string_view word = nextWord(text); !word.empty(); word = nextWord(text)) {
        Number number = 0;
        const size_t length = readNumber(word, number);
        if (!length) {
            break;
        }
        numbers.push_back(number);
        // A word that only starts with a number still counts but ends the reading: "1 2px 3" gives
        // 1 and 2.
        if (length < word.size()) {
            break;
        }
    }
    return numbers;
}

/// True when the text is exactly `count` numbers.
template <class Number> bool readExactly(const char* text, Number* numbers, size_t count)
{
    std::string_view rest = text ? text : "";
    // Collected aside, so that a bad last word leaves the caller's numbers as they were. A null
    // text is treated as empty.
    std::vector<Number> found(count);
    for (Number& number : found) {
        const std::string_view word = nextWord(rest);
        if (word.empty() || readNumber(word, number) != word.size()) {
            return false;
        }
    }
    // Surplus words fail as well: "1 2 3" is not two numbers.
    if (!nextWord(rest).empty()) {
        return false;
    }
    std::copy(found.begin(), found.end(), numbers);
    return true;
}

template <class Integer> bool readInteger(const char* text, Integer& value)
{
    std::string_view rest = text ? text : "";
    std::string_view word = nextWord(rest);
    // The plus sign goes only when no minus follows, so std::from_chars still refuses "+-5".
    if (word.size() > 1 && word[0] == '+' && word[1] != '-') {
        word.remove_prefix(1);
    }
    Integer number = 0;
    const auto result = std::from_chars(word.data(), word.data() + word.size(), number);
    // Stricter than readNumber: "12.0", "1e3" and numbers out of range fail, and so does "-1" for
    // an unsigned type.
    if (result.ec != std::errc() || result.ptr != word.data() + word.size() || !nextWord(rest).empty()) {
        return false;
    }
    value = number;
    return true;
}

} // namespace

// The copy comes from Memory, so it has to go back through deleteString and not through delete or
// free.
char* StringConversion::newString(const char* text)
{
    return Memory::duplicateString(text, KX_MEMORY_FATAL_RETURN_NULL);
}

void StringConversion::deleteString(char* text)
{
    Memory::freeMemory(text);
}

std::string StringConversion::writeToStdString(float value)
{
    return realText(value);
}

std::string StringConversion::writeToStdString(double value)
{
    return realText(value);
}

std::string StringConversion::writeToStdString(long double value)
{
    // Most long doubles began as a double, whose text is the one that people know.
    const double asDouble = static_cast<double>(value);
    // 0.5 is exact as a double and is written as one; a value that a double cannot hold is written
    // with its further digits.
    return asDouble == value ? realText(asDouble) : realText(value);
}

std::string StringConversion::writeToStdString(KXint64 value)
{
    return integerText(value);
}

std::string StringConversion::writeToStdString(KXuint64 value)
{
    return integerText(value);
}

std::string StringConversion::writeNumbers(const double* numbers, size_t count)
{
    // Blanks stand only between numbers, and a count of 0 gives empty text.
    std::string text;
    for (size_t i = 0; i < count; ++i) {
        if (i) {
            text += ' ';
        }
        text += writeToStdString(numbers[i]);
    }
    return text;
}

std::string StringConversion::writeToStdString(const ImageVector& value)
{
    return value.print("", " ", "");
}

std::string StringConversion::writeToStdString(const SubImgBox& value)
{
    // Twelve numbers, first before last, in the order in which readFromString takes them.
    return writeToStdString(value.first) + ' ' + writeToStdString(value.last);
}

std::string StringConversion::writeToStdString(const SubImgBoxf& value)
{
    return writeToStdString(value.first) + ' ' + writeToStdString(value.last);
}

bool StringConversion::readFromString(const char* text, double& value)
{
    return readExactly(text, &value, 1);
}

bool StringConversion::readFromString(const char* text, long double& value)
{
    std::string_view rest = text ? text : "";
    const std::string_view word = nextWord(rest);
    long double number = 0;
    // Tried first, at full precision. The double reader below then covers what this call refuses,
    // such as "+1.5" or a number out of range.
    const auto result = std::from_chars(word.data(), word.data() + word.size(), number);
    if (result.ec == std::errc() && result.ptr == word.data() + word.size() && nextWord(rest).empty()) {
        value = number;
        return true;
    }
    double plain = 0;
    if (!readFromString(text, plain)) {
        return false;
    }
    value = plain;
    return true;
}

bool StringConversion::readFromString(const char* text, long& value)
{
    return readInteger(text, value);
}

bool StringConversion::readFromString(const char* text, unsigned long& value)
{
    return readInteger(text, value);
}

bool StringConversion::readFromString(const char* text, KXint64& value)
{
    return readInteger(text, value);
}

bool StringConversion::readFromString(const char* text, KXuint64& value)
{
    return readInteger(text, value);
}

bool StringConversion::readNumbers(const char* text, double* numbers, size_t count)
{
    return readExactly(text, numbers, count);
}

bool StringConversion::readFromString(const char* text, ImageVector& value)
{
    // Read aside first, so that text with five good numbers changes nothing in the vector.
    KXint64 numbers[6];
    if (!readExactly(text, numbers, 6)) {
        return false;
    }
    for (int i = 0; i < 6; ++i) {
        value[i] = numbers[i];
    }
    return true;
}

bool StringConversion::readFromString(const char* text, SubImgBox& value)
{
    // Unlike the single integers, these may come in real notation: "1e2" counts as 100.
    KXint64 numbers[12];
    if (!readExactly(text, numbers, 12)) {
        return false;
    }
    for (int i = 0; i < 6; ++i) {
        value.first[i] = numbers[i];
        value.last[i] = numbers[i + 6];
    }
    return true;
}

bool StringConversion::readFromString(const char* text, SubImgBoxf& value)
{
    double numbers[12];
    if (!readExactly(text, numbers, 12)) {
        return false;
    }
    for (size_t i = 0; i < 6; ++i) {
        value.first[i] = numbers[i];
        value.last[i] = numbers[i + 6];
    }
    return true;
}

// Never fails: an empty result means that the text does not start with a number.
std::vector<double> StringConversion::readDoubles(std::string_view text)
{
    return leadingNumbers<double>(text);
}

std::vector<KXint64> StringConversion::readIntegers(std::string_view text)
{
    return leadingNumbers<KXint64>(text);
}

} // namespace kx
