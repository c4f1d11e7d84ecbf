#pragma once

#include "BasaltbaseClass.h"
#include "BasaltMemory.h"

#include <cstdarg>

/// Typed properties under codes of four letters, each code once.
class Basaltparset : public BasaltbaseClass
{
public:
    /// ImageParset or FormatParset.
    explicit Basaltparset(int id) : BasaltbaseClass(id) {}

    /// Replaces the property of that code, or changes nothing when there is no memory. Null values give zeros.
    int addProperty(int code, int count, int type, const void* values);
    /// Integers, or floating point numbers that come as doubles.
    int addPropertyArgs(int code, int count, int type, va_list arguments);
    int removeProperty(int code);
    /// Copies up to maxCount elements; `count` receives how many there are.
    int getProperty(int code, int maxCount, int type, int* count, void* values) const;
    /// The same through one pointer for each element.
    int getPropertyArgs(int code, int maxCount, int type, int* count, va_list arguments) const;
    int getPropertyType(int code, int* type) const;
    /// Newest first, until the callback gives something else than 0, which is returned.
    int scan(BasaltscanProc callback, void* user) const;
    int copyFrom(const Basaltparset& other);
    /// Into the tag directory, in place: a file may well have thousands of tags.
    /// An entry that is replaced keeps its module value.
    int addTagEntry(BasalttagDirEntry entry);

private:
    struct Property
    {
        int code;
        int type;
        BasaltVector<unsigned char> values;
        /// Of a tag directory: no entry has a greater tag, so those that come in ascending order need no search.
        int greatestTag = INT32_MAX;

        int count() const;
    };
    const Property* findProperty(int code) const;

    BasaltVector<Property> _properties; ///< oldest first
};
