/*
 * Converts between numbers, pointers and text, and reorders bytes for a given byte order.
 * Conversions to text return a copy made by KXStrDup(). Scanning returns the value and tells
 * through an end pointer where it stopped, which is also the sign that no number was found.
 * KXStringToPtr() reports bad input instead.
 */
#include "kxErrorOutput.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <string>

static void reportBadPointerText(const char* context, int errorCode, const std::string& reason)
{
    kx::KXErrorOutput.printAndNotify(
        KX_ERROR, "KX", "Function=", "KXStringToPtr()", errorCode, (context ? std::string(context) + ":" : "") + reason,
        __FILE__, __LINE__);
}

// Reads a decimal number and ignores what follows it, so "12ab" gives address 12. Null text is
// reported even when reportErrors is 0. The text "0" gives null without a report.
void* KXStringToPtr(const char* text, int reportErrors, const char* context)
try {
    KX_TRACE("KXStringToPtr( )");
    if (!text) {
        reportBadPointerText(
            context, KX_BAD_POINTER_OR_0,
            "A NULL pointer has been passed although a string was expected; returning NULL.");
        return nullptr;
    }
    char* end = nullptr;
    // strtoull() sets errno on overflow but never clears it, so an old ERANGE would be taken for a
    // new one.
    errno = 0;
    const KXuint64 value = std::strtoull(text, &end, 10);
    if (end == text) {
        if (reportErrors) {
            reportBadPointerText(
                context, KX_BAD_PARAMETER, "String does not represent a pointer like value, returning NULL");
        }
        return nullptr;
    }
    if (errno == ERANGE || value > std::numeric_limits<uintptr_t>::max()) {
        if (reportErrors) {
            reportBadPointerText(
                context, KX_BAD_PARAMETER,
                "String value describes a too large pointer value (perhaps from a 64 bit system), returning NULL.");
            reportBadPointerText(
                nullptr, KX_BAD_PARAMETER,
                std::string("The too large pointer value described in previous error message is ") + text);
        }
        return nullptr;
    }
    return reinterpret_cast<void*>(uintptr_t(value));
} catch (...) {
    KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_UNKNOWN_EXCEPTION);
    return nullptr;
}

// Locale-free: a decimal comma must not come in.
template <class... Arguments> static char* numberToText(Arguments... arguments)
{
    // The longest case is the lowest double with six decimals: 1 + 309 + 1 + 6 = 317 characters.
    // One byte is kept back for the terminating 0.
    char text[512];
    *std::to_chars(text, text + sizeof text - 1, arguments...).ptr = 0;
    return KXStrDup(text, KX_MEMORY_FATAL_RETURN_NULL);
}

char* KXIntToStringCopy(int value)
{
    KX_TRACE("KXIntToStringCopy( )");
    return numberToText(value);
}

char* KXInt64ToStringCopy(KXint64 value)
{
    KX_TRACE("KXInt64ToStringCopy( )");
    return numberToText(value);
}

char* KXDoubleToStringCopy(double value)
{
    KX_TRACE("KXDoubleToStringCopy( )");
    return numberToText(value, std::chars_format::fixed, 6);
}

// The end pointer receives the place behind the number, or text itself if there is none, even when
// blanks were skipped. Null text gives 0 and a null end.
template <class Value>
static Value scanNumber(const char* text, const char** end, Value (*read)(const char*, char**, int))
{
    const char* start = text ? text + std::strspn(text, " \t") : nullptr;
    char* behind = nullptr;
    const Value value = start ? read(start, &behind, 10) : 0;
    if (behind == start) {
        behind = const_cast<char*>(text);
    } else if (behind == start + 1 && *start == '0' && (*behind == 'x' || *behind == 'X')) {
        // Base 10 stops at the x of "0x12" with value 0. The value stays 0, but the x and the
        // decimal digits behind it are passed over; "0x1F" ends at the F.
        behind += 1 + std::strspn(behind + 1, "0123456789");
    }
    if (end) {
        *end = behind;
    }
    return value;
}

KXint64 KXint64Scan(const char* text, const char** end)
{
    KX_TRACE("KXint64Scan( )");
    return scanNumber(text, end, std::strtoll);
}

KXuint64 KXuint64Scan(const char* text, const char** end)
{
    KX_TRACE("KXuint64Scan( )");
    return scanNumber(text, end, std::strtoull);
}

float KXfloatFromKXuint(KXuint64 value)
{
    // Rounded twice, which can differ from a direct cast: 2^60 + 2^36 + 1 becomes 2^60 + 2^36 as a
    // double and then, as a tie, 2^60 instead of 2^60 + 2^37.
    return float(double(value));
}

float KXfloatFromKXuint64(KXuint64 value)
{
    return float(double(value));
}

double KXdoubleFromKXuint(KXuint64 value)
{
    return double(value);
}

double KXdoubleFromKXuint64(KXuint64 value)
{
    return double(value);
}

long double KXldoubleFromKXuint(KXuint64 value)
{
    return double(value);
}

long double KXldoubleFromKXuint64(KXuint64 value)
{
    return double(value);
}

int KXIsLittleEndian()
{
    KX_TRACE("KXIsLittleEndian( )");
    return __BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__;
}

void KXSwapBytes(void* buffer, unsigned size, unsigned elementSize)
{
    KX_TRACE("KXSwapBytes( )");
    // Sizes are in bytes, and a rest smaller than an element stays as it is: size 10 with elements
    // of 4 swaps two and leaves 2 bytes. An element size of 0 must not reach the division below.
    if (!buffer || elementSize < 2) {
        return;
    }
    char* element = static_cast<char*>(buffer);
    for (unsigned i = size / elementSize; i > 0; --i, element += elementSize) {
        std::reverse(element, element + elementSize);
    }
}

void KXMakeLittleEndian(void* buffer, unsigned size, unsigned elementSize)
{
    KX_TRACE("KXMakeLittleEndian( )");
    if (!KXIsLittleEndian()) {
        KXSwapBytes(buffer, size, elementSize);
    }
}

void KXMakeBigEndian(void* buffer, unsigned size, unsigned elementSize)
{
    KX_TRACE("KXMakeBigEndian( )");
    if (KXIsLittleEndian()) {
        KXSwapBytes(buffer, size, elementSize);
    }
}
