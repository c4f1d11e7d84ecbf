/*
 * Flat functions that create, fill, read, copy and delete property sets behind opaque handles. The
 * typed setters and getters only add an element type and a count, then meet in a few helpers that
 * reach the set through withParset. Format names and format flags are ordinary properties stored
 * under two fixed codes, so the generic functions see them too. A missing property has its own
 * error code, which the range-checked getters turn into a default and the flag changes into zero.
 * Results are error codes with 0 for success, except for the flag test, which answers 1 or 0.
 */
#include "BasaltParsets.h"

#include <cstring>

namespace {

const int nameCode = Basaltcode("Name");
const int flagCode = Basaltcode("Flag");

// Clears the handle before allocating, so a failed creation leaves null there and not an old
// value. Basaltguard keeps the exception of an exhausted allocator from leaving the flat
// interface.
int newParset(Basalthandle* set, int id)
{
    if (!set) {
        return kBasalterrInvalidParameter;
    }
    *set = nullptr;
    return Basaltguard([&] {
        *set = new Basaltparset(id);
        return 0;
    });
}

int deleteParset(Basalthandle set, int id)
{
    // The id has to match as well, so a format set can't be deleted through the function for image
    // sets, or the other way round.
    if (const int error = BasaltbaseClass::check(set, id)) {
        return error;
    }
    delete set;
    return 0;
}

int setProperty(Basalthandle set, int code, int count, int type, const void* values)
{
    return withParset(set, [=](Basaltparset& parset) { return parset.addProperty(code, count, type, values); });
}

int getProperty(Basalthandle set, int code, int maxCount, int type, int* count, void* values)
{
    return withParset(
        set, [=](Basaltparset& parset) { return parset.getProperty(code, maxCount, type, count, values); });
}

/// An absent property has the default value. NaN is within every range.
template <class T, class Get>
int getChecked(Basalthandle set, int code, T* value, T defaultValue, T minimum, T maximum, int error, Get get)
{
    if (!value) {
        return kBasalterrInvalidParameter;
    }
    const int result = get(set, code, value);
    if (result == kBasalterrPropertyNotFound) {
        *value = defaultValue;
        return 0;
    }
    // A failed read keeps its own error; the caller's code is only for a value out of range. That
    // value stays in place: 12 read with a range of 0 to 10 returns the caller's code and leaves
    // 12 in *value.
    return result ? result : *value < minimum || *value > maximum ? error : 0;
}

// Reads, changes and writes back the flags in three steps. Clearing comes last, so a bit in both
// masks ends up cleared: flags 6, raised 1 and cleared 2 give (6 | 1) & ~2 = 5.
int changeFlags(Basalthandle set, int raised, int cleared)
{
    int flags = 0;
    const int error = BasaltgetFormatFlags(set, &flags);
    // A set without flags counts as having none raised, so the first change creates the property.
    if (error && error != kBasalterrPropertyNotFound) {
        return error;
    }
    return BasaltsetFormatFlags(set, (flags | raised) & ~cleared);
}

} // namespace

int BasaltnewImageParset(Basalthandle* set)
{
    return newParset(set, BasaltbaseClass::ImageParset);
}

int BasaltnewFormatParset(Basalthandle* set)
{
    return newParset(set, BasaltbaseClass::FormatParset);
}

int BasaltdeleteImageParset(Basalthandle set)
{
    return deleteParset(set, BasaltbaseClass::ImageParset);
}

int BasaltdeleteFormatParset(Basalthandle set)
{
    return deleteParset(set, BasaltbaseClass::FormatParset);
}

// Creates and names a set in one call. If only the naming fails, for instance on a null name, *set
// still holds the new set and the caller has to delete it.
int BasaltmakeFormatParset(Basalthandle* set, const char* name)
{
    const int error = BasaltnewFormatParset(set);
    return error ? error : BasaltsetFormatName(*set, name);
}

int BasaltsetIntProperty(Basalthandle set, int code, int value)
{
    return setProperty(set, code, 1, kBasaltpropInt, &value);
}

int BasaltsetFloatProperty(Basalthandle set, int code, float value)
{
    return setProperty(set, code, 1, kBasaltpropFloat, &value);
}

int BasaltsetIntAProperty(Basalthandle set, int code, int count, const int* values)
{
    return setProperty(set, code, count, kBasaltpropInt, values);
}

int BasaltsetFloatAProperty(Basalthandle set, int code, int count, const float* values)
{
    return setProperty(set, code, count, kBasaltpropFloat, values);
}

int BasaltsetByteAProperty(Basalthandle set, int code, int count, const unsigned char* values)
{
    return setProperty(set, code, count, kBasaltpropByte, values);
}

int BasaltsetIntVProperty(Basalthandle set, int code, int count, ...)
{
    va_list arguments;
    va_start(arguments, count);
    // The lambda takes the argument list by reference, so the list that is read is the one that
    // va_end closes. The result waits in a variable because va_end must run before the return.
    const int error = withParset(
        set, [&](Basaltparset& parset) { return parset.addPropertyArgs(code, count, kBasaltpropInt, arguments); });
    va_end(arguments);
    return error;
}

int BasaltsetFloatVProperty(Basalthandle set, int code, int count, ...)
{
    va_list arguments;
    va_start(arguments, count);
    // By the language's promotions each float passed through the dots arrives as a double, though
    // the property is stored under the float type.
    const int error = withParset(
        set, [&](Basaltparset& parset) { return parset.addPropertyArgs(code, count, kBasaltpropFloat, arguments); });
    va_end(arguments);
    return error;
}

int BasaltsetCharProperty(Basalthandle set, int code, const char* text)
{
    // The zero byte is counted and stored with the text: "abc" has a count of 4, an empty text 1.
    // A null text has 0, which tells it from an empty one.
    const size_t count = text ? std::strlen(text) + 1 : 0;
    // Compared as size_t, before the cast to int could turn a huge length into a negative count.
    return count > INT32_MAX ? int(kBasalterrInvalidParameter)
                             : setProperty(set, code, int(count), kBasaltpropChar, text);
}

int BasaltgetIntProperty(Basalthandle set, int code, int* value)
{
    return getProperty(set, code, 1, kBasaltpropInt, nullptr, value);
}

int BasaltgetFloatProperty(Basalthandle set, int code, float* value)
{
    return getProperty(set, code, 1, kBasaltpropFloat, nullptr, value);
}

int BasaltgetIntAProperty(Basalthandle set, int code, int maxCount, int* count, int* values)
{
    return getProperty(set, code, maxCount, kBasaltpropInt, count, values);
}

int BasaltgetFloatAProperty(Basalthandle set, int code, int maxCount, int* count, float* values)
{
    return getProperty(set, code, maxCount, kBasaltpropFloat, count, values);
}

int BasaltgetByteAProperty(Basalthandle set, int code, int maxCount, int* count, unsigned char* values)
{
    return getProperty(set, code, maxCount, kBasaltpropByte, count, values);
}

int BasaltgetCharProperty(Basalthandle set, int code, int maxCount, int* count, char* text)
{
    return getProperty(set, code, maxCount, kBasaltpropChar, count, text);
}

int BasaltgetIntVProperty(Basalthandle set, int code, int maxCount, int* count, ...)
{
    va_list arguments;
    va_start(arguments, count);
    // The list is captured by reference here too, and must stay open until the set has finished
    // with it.
    const int error = withParset(set, [&](Basaltparset& parset) {
        return parset.getPropertyArgs(code, maxCount, kBasaltpropInt, count, arguments);
    });
    va_end(arguments);
    return error;
}

int BasaltgetFloatVProperty(Basalthandle set, int code, int maxCount, int* count, ...)
{
    va_list arguments;
    va_start(arguments, count);
    const int error = withParset(set, [&](Basaltparset& parset) {
        return parset.getPropertyArgs(code, maxCount, kBasaltpropFloat, count, arguments);
    });
    va_end(arguments);
    return error;
}

// The getter writes straight into *value, and the check then looks at it there. The last argument
// is the code to return for a value outside the range, both ends of which are allowed.
int BasaltgetIntPropCheck(Basalthandle set, int code, int* value, int defaultValue, int minimum, int maximum, int error)
{
    return getChecked(set, code, value, defaultValue, minimum, maximum, error, BasaltgetIntProperty);
}

int BasaltgetFloatPropCheck(
    Basalthandle set, int code, float* value, float defaultValue, float minimum, float maximum, int error)
{
    return getChecked(set, code, value, defaultValue, minimum, maximum, error, BasaltgetFloatProperty);
}

int BasaltgetPropertyType(Basalthandle set, int code, int* type)
{
    return withParset(set, [=](Basaltparset& parset) { return parset.getPropertyType(code, type); });
}

int BasaltdeleteProperty(Basalthandle set, int code)
{
    return withParset(set, [=](Basaltparset& parset) { return parset.removeProperty(code); });
}

int BasaltscanParset(Basalthandle set, BasaltscanProc callback, int* result, void* user)
{
    return withParset(set, [=](Basaltparset& parset) {
        if (!callback) {
            return int(kBasalterrInvalidParameter);
        }
        // What the scan returns goes to *result only. It never becomes the error code of this
        // function, so a caller who wants it must pass a pointer.
        const int last = parset.scan(callback, user);
        if (result) {
            *result = last;
        }
        return 0;
    });
}

int BasaltcopyParset(Basalthandle source, Basalthandle destination)
{
    return withParset(source, [=](Basaltparset& from) {
        return withParset(destination, [&](Basaltparset& to) {
            // Both sets must be of the same kind; properties of an image set don't go into a
            // format set.
            return from.getId() == to.getId() ? to.copyFrom(from) : int(kBasalterrInvalidParameter);
        });
    });
}

int BasaltsetFormatName(Basalthandle set, const char* name)
{
    if (const int error = BasaltbaseClass::check(set, BasaltbaseClass::FormatParset)) {
        return error;
    }
    return name ? BasaltsetCharProperty(set, nameCode, name) : int(kBasalterrInvalidParameter);
}

int BasaltgetFormatName(Basalthandle set, char* buffer, int size)
{
    if (const int error = BasaltbaseClass::check(set, BasaltbaseClass::FormatParset)) {
        return error;
    }
    if (!buffer || size < 1) {
        return kBasalterrInvalidParameter;
    }
    int count = 0;
    const int error = BasaltgetCharProperty(set, nameCode, size, &count, buffer);
    if (error) {
        return error == kBasalterrPropertyNotFound ? int(kBasalterrNoFormatName) : error;
    }
    // The count is that of the stored text with its zero byte, even when less was copied. A name
    // of 7 bytes read into a buffer of 4 has count 7, so the last byte is overwritten with zero
    // and three characters remain. An empty property has no zero byte of its own and gets one
    // here.
    if (count > size) {
        buffer[size - 1] = 0;
    } else if (count == 0) {
        *buffer = 0;
    }
    return 0;
}

int BasaltsetFormatFlags(Basalthandle set, int flags)
{
    return BasaltsetIntProperty(set, flagCode, flags);
}

int BasaltgetFormatFlags(Basalthandle set, int* flags)
{
    return BasaltgetIntProperty(set, flagCode, flags);
}

// One common bit is enough: flags 4 with mask 6 give 1. A bad handle or a set without flags gives
// 0, so the result can't be used to tell an error from a flag that isn't raised.
int BasalttestFormatFlags(Basalthandle set, int mask)
{
    int flags = 0;
    return BasaltgetFormatFlags(set, &flags) == 0 && flags & mask;
}

int BasaltraiseFormatFlags(Basalthandle set, int mask)
{
    return changeFlags(set, mask, 0);
}

int BasaltunsetFormatFlags(Basalthandle set, int mask)
{
    return changeFlags(set, 0, mask);
}

// Gives the part after the last dot, as a pointer into fileName: nothing is copied, and the result
// lives only as long as that text. "a.tar.gz" gives "gz".
int BasaltgetFilenameFormat(const char* fileName, const char** format)
{
    if (!fileName || !format) {
        return kBasalterrInvalidParameter;
    }
    const char* const dot = std::strrchr(fileName, '.');
    // A dot at the very end names no format, and neither does one in a directory: in "dir.v2/file"
    // a slash follows the last dot.
    if (!dot || !dot[1] || std::strpbrk(dot, "/\\")) {
        return kBasalterrNoFormatName;
    }
    *format = dot + 1;
    return 0;
}
