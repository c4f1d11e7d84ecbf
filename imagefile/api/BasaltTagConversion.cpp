/*
 * Converts arrays of tag values between numbers of several widths and text. The public functions
 * check their arguments, then withNumberType turns the type and bits known at run time into a C++
 * type, for which a template does the work. Numbers go element by element through convertNumber,
 * which gathers overflow and roundoff in a Losses object that becomes the result code. Text is
 * either parsed into numbers or written from them, each followed by a space. A capacity too small
 * for everything is not an error: what fits is written.
 */
#include "BasaltTagConversion.h"

#include "BasaltstringToNumClass.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <type_traits>

namespace BasaltTagConversion {

namespace {

/// What went wrong with some of the values.
struct Losses
{
    bool overflow = false;
    bool roundoff = false;

    // Overflow hides roundoff when both happened, since only one code can be returned.
    int code() const { return overflow ? kBasalterrTagDataOverflow : roundoff ? kBasalterrTagDataRoundoff : 0; }
};

/// Calls work with a null pointer of an element type.
template <class Work> int withNumberType(int type, int bits, Work work)
{
    switch (type << 8 | bits) {
    case kBasalttagUnsigned << 8 | 8:
        return work(static_cast<uint8_t*>(nullptr));
    case kBasalttagUnsigned << 8 | 16:
        return work(static_cast<uint16_t*>(nullptr));
    case kBasalttagUnsigned << 8 | 32:
        return work(static_cast<uint32_t*>(nullptr));
    case kBasalttagSigned << 8 | 8:
        return work(static_cast<int8_t*>(nullptr));
    case kBasalttagSigned << 8 | 16:
        return work(static_cast<int16_t*>(nullptr));
    case kBasalttagSigned << 8 | 32:
        return work(static_cast<int32_t*>(nullptr));
    case kBasalttagFloat << 8 | 32:
        return work(static_cast<float*>(nullptr));
    case kBasalttagFloat << 8 | 64:
        return work(static_cast<double*>(nullptr));
    default:
        return kBasalterrBadTagType;
    }
}

bool isText(int type, int bits)
{
    return type == kBasalttagText && bits == 8;
}

template <class To> To integerFrom(double value, Losses& losses)
{
    using Limits = std::numeric_limits<To>;
    // Set for every conversion from floating point, even for a whole value such as 3.0.
    losses.roundoff = true;
    // Written as a negated range test so that NaN, for which both comparisons are false, counts as
    // overflow.
    losses.overflow |= !(value >= double(Limits::min()) && value <= double(Limits::max()));
    if (std::isnan(value)) {
        return 0;
    }
    // Within 32 bits a small type keeps its low bits, as it does from integers.
    if (value > -2147483649.0 && value < (std::is_same_v<To, uint32_t> ? 4294967296.0 : 2147483648.0)) {
        // Going through int64_t keeps the cast defined. For uint8_t, 300.0 becomes 300 and then
        // 44, the low 8 bits, while 1e12 is outside the window and ends as 255. Both are reported
        // as overflow.
        return To(int64_t(value));
    }
    return value < 0 ? Limits::min() : Limits::max();
}

template <class To, class From> To convertNumber(From value, Losses& losses)
{
    if constexpr (std::is_same_v<To, From>) {
        return value;
    } else if constexpr (std::is_integral_v<To> && std::is_integral_v<From>) {
        // Both sides are widened to int64_t so that signed and unsigned compare by value: -1 for
        // uint8_t is reported as overflow and stored as 255.
        losses.overflow |= int64_t(value) < int64_t(std::numeric_limits<To>::min()) ||
                           int64_t(value) > int64_t(std::numeric_limits<To>::max());
        return To(value);
    } else if constexpr (std::is_integral_v<To>) {
        return integerFrom<To>(double(value), losses);
    } else {
        if constexpr (std::is_same_v<To, float>) {
            const float limit = std::numeric_limits<float>::max();
            losses.overflow |= double(value) < -double(limit) || double(value) > double(limit);
            // Beyond 24 bits a float can't hold every integer. The test goes by size alone, so
            // 16777216 is reported although it would fit exactly; any double is reported too.
            losses.roundoff |= std::is_same_v<From, double> || std::abs(double(value)) > 16777215;
        }
        return To(value);
    }
}

// A null target only asks for the count. With 5 elements and a capacity of 3, three are written,
// *done is 5, and the result code covers just those three.
template <class To, class From> int convertNumbers(const From* source, int count, int capacity, int* done, To* target)
{
    Losses losses;
    for (int i = 0; target && i < std::min(count, capacity); ++i) {
        target[i] = convertNumber<To>(source[i], losses);
    }
    if (done) {
        *done = count;
    }
    return losses.code();
}

/// Numbers are read as doubles for floating point targets, else as 32-bit integers.
template <class To> int readNumbers(const char* text, int length, int capacity, int* done, To* target)
{
    if (length < 1) {
        return kBasalterrInvalidParameter;
    }
    using Number = std::conditional_t<std::is_floating_point_v<To>, double, int32_t>;
    BasaltstringToNumClass numbers(text, length);
    Losses losses;
    int count = 0;
    // With done set, the whole text is parsed to learn how many numbers there are: "1 2 3" with
    // capacity 2 stores two and reports 3. Without it, parsing stops once the target is full.
    for (Number number; (done || count < capacity) && numbers.next(number) == 0; ++count) {
        if (target && count < capacity) {
            target[count] = convertNumber<To>(number, losses);
        }
    }
    if (count == 0) {
        return kBasalterrBadTagType;
    }
    if (done) {
        *done = count;
    }
    // An overflow can come from parsing or from narrowing to the target type. Roundoff isn't
    // reported for text.
    return numbers.hasOverflow() || losses.overflow ? kBasalterrTagDataOverflow : 0;
}

template <class Number> size_t writeNumber(char* text, size_t size, Number number)
{
    if constexpr (std::is_floating_point_v<Number>) {
        // Few enough digits to hide binary noise: 0.1f is written as 0.1.
        const int digits = std::is_same_v<Number, float> ? 7 : 14;
        return size_t(std::to_chars(text, text + size, number, std::chars_format::general, digits).ptr - text);
    } else {
        return size_t(std::to_chars(text, text + size, int64_t(number)).ptr - text);
    }
}

/// Copies what there is room for, and the zero byte too if that fits.
void putText(const char* text, int length, int at, int capacity, char* target)
{
    // Callers must keep at no larger than capacity, or the room left would turn negative.
    std::memcpy(target + at, text, size_t(std::min(length, capacity - at)));
    if (at + length < capacity) {
        target[at + length] = 0;
    }
}

int writeTexts(const char* source, int count, int capacity, int* done, char* target)
{
    putText(source, count, 0, capacity, target);
    // Three characters with room for ten give 4, the zero byte included. With room for exactly
    // three they give 3 and no zero byte.
    if (done) {
        *done = count < capacity ? count + 1 : capacity;
    }
    return 0;
}

// The last number gets its space too: 1 and 20 become "1 20 " and *done is 6. With a capacity of 3
// the text is cut to "1 2", inside a number and without a zero byte, and *done is 3.
template <class Number> int writeNumbers(const Number* source, int count, int capacity, int* done, char* target)
{
    int length = 0;
    for (int i = 0; i < count && length < capacity; ++i) {
        char text[40];
        // One byte is held back for the space added below.
        const size_t digits = writeNumber(text, sizeof text - 1, source[i]);
        text[digits] = ' ';
        putText(text, int(digits) + 1, length, capacity, target);
        length += int(digits) + 1;
    }
    if (done) {
        *done = length < capacity ? length + 1 : capacity;
    }
    return 0;
}

bool areValid(const void* source, int count, int capacity)
{
    return source && count >= 0 && capacity >= 0;
}

template <class To>
int toNumbers(const void* source, int count, int type, int bits, int capacity, int* done, To* target)
{
    if (!areValid(source, count, capacity)) {
        return kBasalterrInvalidParameter;
    }
    if (isText(type, bits)) {
        return readNumbers(static_cast<const char*>(source), count, capacity, done, target);
    }
    return withNumberType(type, bits, [&](auto* element) {
        return convertNumbers(static_cast<decltype(element)>(const_cast<void*>(source)), count, capacity, done, target);
    });
}

} // namespace

int toInt(const void* source, int count, int type, int bits, int capacity, int* done, int32_t* target)
{
    return toNumbers(source, count, type, bits, capacity, done, target);
}

int toFloat(const void* source, int count, int type, int bits, int capacity, int* done, float* target)
{
    return toNumbers(source, count, type, bits, capacity, done, target);
}

int toString(const void* source, int count, int type, int bits, int capacity, int* done, char* target)
{
    // Room for at least one byte is needed because an empty source still writes a zero byte.
    if (!areValid(source, count, capacity) || capacity == 0 || !target) {
        return kBasalterrInvalidParameter;
    }
    const auto write = [&](const auto* elements) {
        if (count > 0) {
            // 8-bit numbers arrive as int8_t or uint8_t, which are types distinct from char, so
            // they are written as digits and only real text is copied. Both branches are compiled
            // for each type, hence the cast in the first.
            return std::is_same_v<decltype(elements), const char*>
                       ? writeTexts(reinterpret_cast<const char*>(elements), count, capacity, done, target)
                       : writeNumbers(elements, count, capacity, done, target);
        }
        *target = 0;
        if (done) {
            *done = 0;
        }
        return 0;
    };
    if (isText(type, bits)) {
        return write(static_cast<const char*>(source));
    }
    return withNumberType(type, bits, [&](auto* element) {
        return write(static_cast<const std::remove_pointer_t<decltype(element)>*>(source));
    });
}

int fromInt(const int32_t* source, int count, int type, int bits, int capacity, int* done, void* target)
{
    // Comes before the validity check because toString makes its own, stricter one: unlike
    // numbers, text needs a target.
    if (isText(type, bits)) {
        return toString(source, count, kBasalttagSigned, 32, capacity, done, static_cast<char*>(target));
    }
    if (!areValid(source, count, capacity)) {
        return kBasalterrInvalidParameter;
    }
    return withNumberType(type, bits, [&](auto* element) {
        return convertNumbers(source, count, capacity, done, static_cast<decltype(element)>(target));
    });
}

int fromFloat(const float* source, int count, int type, int bits, int capacity, int* done, void* target)
{
    if (isText(type, bits)) {
        return toString(source, count, kBasalttagFloat, 32, capacity, done, static_cast<char*>(target));
    }
    if (!areValid(source, count, capacity)) {
        return kBasalterrInvalidParameter;
    }
    return withNumberType(type, bits, [&](auto* element) {
        return convertNumbers(source, count, capacity, done, static_cast<decltype(element)>(target));
    });
}

int fromString(const char* source, int count, int type, int bits, int capacity, int* done, void* target)
{
    if (isText(type, bits)) {
        // Text to text is a plain copy that ends in writeTexts; nothing is parsed.
        return toString(source, count, type, bits, capacity, done, static_cast<char*>(target));
    }
    if (!areValid(source, count, capacity)) {
        return kBasalterrInvalidParameter;
    }
    return withNumberType(type, bits, [&](auto* element) {
        return readNumbers(source, count, capacity, done, static_cast<decltype(element)>(target));
    });
}

} // namespace BasaltTagConversion
