#include "TagwoodUtils.h"

#include "TagwoodThreads.h"

#include <charconv>
#include <clocale>
#include <cstdint>
#include <cstdlib>
#include <istream>
#include <ostream>

namespace Tagwood_Utils {

namespace {

size_t skipDigits(const std::string& text, size_t at)
{
    while (at < text.size() && text[at] >= '0' && text[at] <= '9') {
        ++at;
    }
    return at;
}

size_t skipSign(const std::string& text, size_t at)
{
    return at < text.size() && (text[at] == '+' || text[at] == '-') ? at + 1 : at;
}

/// The decimal number at the start of the text, without "inf", "nan" and "0x" that strtod would take too.
std::string decimalPrefix(const std::string& text)
{
    const size_t start = text.find_first_not_of(" \t\n\v\f\r");
    if (start == std::string::npos) {
        return std::string();
    }
    const size_t first = skipSign(text, start);
    size_t end = skipDigits(text, first);
    size_t digits = end - first;
    if (end < text.size() && text[end] == '.') {
        const size_t fraction = end + 1;
        end = skipDigits(text, fraction);
        digits += end - fraction;
    }
    if (digits == 0) {
        return std::string();
    }
    if (end < text.size() && (text[end] == 'e' || text[end] == 'E')) {
        const size_t exponent = skipSign(text, end + 1);
        const size_t exponentEnd = skipDigits(text, exponent);
        if (exponentEnd > exponent) {
            end = exponentEnd;
        }
    }
    return text.substr(start, end - start);
}

pthread_mutex_t loggingLock = PTHREAD_RECURSIVE_MUTEX_INITIALIZER_NP;
LoggingHandler loggingHandler = nullptr;
} // namespace

std::string toString(int number)
{
    return std::to_string(number);
}

std::string toString(unsigned int number)
{
    return std::to_string(number);
}

std::string toString(double number)
{
    char text[32];
    return std::string(text, std::to_chars(text, text + sizeof text, number, std::chars_format::general, 6).ptr);
}

int toInt(const std::string& text)
{
    return int(strtol(text.c_str(), nullptr, 10));
}

unsigned int toUInt(const std::string& text)
{
    return unsigned(strtol(text.c_str(), nullptr, 10));
}

double toDouble(const std::string& text)
{
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return strtod_l(decimalPrefix(text).c_str(), nullptr, plain);
}

unsigned int hexToUInt(const std::string& text)
{
    const unsigned long number = strtoul(text.c_str(), nullptr, 16);
    return number > UINT32_MAX ? UINT32_MAX : unsigned(number);
}

int hexToInt(const std::string& text)
{
    return int(hexToUInt(text));
}

std::string beforeFractionPart(const std::string& text)
{
    return text.substr(0, text.rfind('.'));
}

std::string afterFractionPart(const std::string& text)
{
    const size_t point = text.rfind('.');
    return point == std::string::npos ? std::string() : text.substr(point + 1);
}

std::string digitsOnly(const std::string& text, bool hexadecimal)
{
    std::string digits;
    for (char c : text) {
        if ((c >= '0' && c <= '9') || (hexadecimal && ((c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F')))) {
            digits += c;
        }
    }
    return digits;
}

std::list<std::string> split(const std::string& text, char separator, bool skipEmpty)
{
    std::list<std::string> pieces;
    for (size_t start = 0, end = 0; end != std::string::npos; start = end + 1) {
        end = text.find(separator, start);
        if (!skipEmpty || (end == std::string::npos ? text.size() : end) > start) {
            pieces.push_back(text.substr(start, end - start));
        }
    }
    return pieces;
}

void setLoggingHandler(LoggingHandler handler)
{
    const thread_scoped_criticalsection lock(loggingLock);
    loggingHandler = handler;
}

void logMessage(std::string message, int level)
{
    const thread_scoped_criticalsection lock(loggingLock);
    if (loggingHandler) {
        loggingHandler(message, level);
    }
}

void toStream(std::ostream& stream, const void* data, unsigned int size)
{
    const uint8_t* bytes = static_cast<const uint8_t*>(data);
    std::string characters;
    while (size) {
        const unsigned block = std::min(size, 1u << 16);
        characters.resize(2 * block);
        for (unsigned i = 0; i < block; ++i) {
            characters[2 * i] = char('0' + (bytes[i] >> 4));
            characters[2 * i + 1] = char('0' + (bytes[i] & 15));
        }
        stream.write(characters.data(), std::streamsize(characters.size()));
        bytes += block;
        size -= block;
    }
}

void toStream(std::ostream& stream, int number)
{
    toStream(stream, &number, sizeof number);
}

void toStream(std::ostream& stream, unsigned int number)
{
    toStream(stream, &number, sizeof number);
}

void toStream(std::ostream& stream, bool value)
{
    const uint8_t byte = value;
    toStream(stream, &byte, 1);
}

void toStream(std::ostream& stream, const std::string& text)
{
    toStream(stream, unsigned(text.size()));
    toStream(stream, text.data(), unsigned(text.size()));
}

void fromStream(std::istream& stream, void* data, unsigned int size)
{
    uint8_t* bytes = static_cast<uint8_t*>(data);
    std::fill(bytes, bytes + size, uint8_t(0));
    const std::istream::sentry sentry(stream, true);
    if (!sentry) {
        return;
    }
    std::streambuf& buffer = *stream.rdbuf();
    const auto next = [&buffer] {
        int c = buffer.sbumpc();
        while (c == ' ' || (c >= '\t' && c <= '\r')) {
            c = buffer.sbumpc();
        }
        return c;
    };
    for (unsigned i = 0; i < size; ++i) {
        const int high = next();
        const int low = high < 0 ? high : next();
        if (low < 0) {
            stream.setstate(std::ios::eofbit | std::ios::failbit);
            return;
        }
        bytes[i] = uint8_t((high - '0') * 16 + low - '0');
    }
}

void fromStream(std::istream& stream, int& number)
{
    fromStream(stream, &number, sizeof number);
}

void fromStream(std::istream& stream, unsigned int& number)
{
    fromStream(stream, &number, sizeof number);
}

void fromStream(std::istream& stream, bool& value)
{
    uint8_t byte = 0;
    fromStream(stream, &byte, 1);
    value = byte;
}

void fromStream(std::istream& stream, std::string& text)
{
    text.clear();
    unsigned size = 0;
    fromStream(stream, size);
    // The size may be a lie: memory is taken as the bytes come in.
    while (stream && text.size() < size) {
        const size_t have = text.size();
        text.resize(have + std::min<size_t>(size - have, std::max<size_t>(have, 1 << 20)));
        fromStream(stream, &text[have], unsigned(text.size() - have));
    }
    text.resize(std::min(text.size(), text.find('\0')));
}
} // namespace Tagwood_Utils
