/*
 * Keeps typed properties as raw bytes in one vector, at most one property for each code.
 * addProperty is the way in: it drops an older property of the same code and appends the new one,
 * so the vector runs from oldest to newest. Lookups go through findProperty, whose pointer is good
 * only until the vector changes. copyFrom runs scan on the source and feeds what it finds to
 * addProperty here. The tag directory is a byte property like others, but addTagEntry edits it in
 * place.
 */
#include "Basaltparset.h"

#include <algorithm>
#include <cstring>

// A type other than integer or float counts as bytes, one for each element.
static size_t sizeOfProperty(int type)
{
    return type == kBasaltpropInt || type == kBasaltpropFloat ? 4 : 1;
}

int Basaltparset::Property::count() const
{
    return int(values.size() / sizeOfProperty(type));
}

const Basaltparset::Property* Basaltparset::findProperty(int code) const
{
    for (const Property& property : _properties) {
        if (property.code == code) {
            return &property;
        }
    }
    return nullptr;
}

int Basaltparset::addProperty(int code, int count, int type, const void* values)
{
    // A negative count would become a huge size_t in the resize.
    if (count < 0) {
        return kBasalterrInvalidParameter;
    }
    // greatestTag keeps its default INT32_MAX, so a tag directory that is set as a whole is
    // searched from its start by addTagEntry.
    Property property{code, type, {}};
    property.values.resize(size_t(count) * sizeOfProperty(type));
    if (values && count != 0) {
        std::memcpy(property.values.data(), values, property.values.size());
    }
    // Whatever needs memory is done before the old property goes, and push_back then finds its
    // room reserved. As the bytes are copied by now, `values` may even point into the property
    // that is replaced.
    _properties.reserve(_properties.size() + 1);
    removeProperty(code);
    _properties.push_back(std::move(property));
    return 0;
}

int Basaltparset::addPropertyArgs(int code, int count, int type, va_list arguments)
{
    // Only the two types of 4 bytes can come as arguments, which is why the loop moves on by 4.
    if (count < 0 || (type != kBasaltpropInt && type != kBasaltpropFloat)) {
        return kBasalterrInvalidParameter;
    }
    BasaltVector<unsigned char> values(size_t(count) * 4);
    for (unsigned char* value = values.data(); value != values.data() + values.size(); value += 4) {
        if (type == kBasaltpropInt) {
            const int number = va_arg(arguments, int);
            std::memcpy(value, &number, 4);
        } else {
            // A float in a variable argument list is promoted to double, so it must be fetched as
            // one.
            const float number = float(va_arg(arguments, double));
            std::memcpy(value, &number, 4);
        }
    }
    return addProperty(code, count, type, values.data());
}

int Basaltparset::removeProperty(int code)
{
    const Property* const property = findProperty(code);
    if (!property) {
        return kBasalterrPropertyNotFound;
    }
    // The distance from data() is the index. Erasing keeps the others in order, on which scan
    // relies.
    _properties.erase(_properties.begin() + (property - _properties.data()));
    return 0;
}

int Basaltparset::getProperty(int code, int maxCount, int type, int* count, void* values) const
{
    if (maxCount < 0) {
        return kBasalterrInvalidParameter;
    }
    const Property* const property = findProperty(code);
    if (!property) {
        return kBasalterrPropertyNotFound;
    }
    if (property->type != type) {
        return kBasalterrDataTypeMismatch;
    }
    if (count) {
        *count = property->count();
    }
    // The count above is of what is stored, not of what is copied: with 5 integers stored and a
    // maxCount of 3, it is 5 while 12 bytes are copied.
    const size_t copied = size_t(std::min(maxCount, property->count())) * sizeOfProperty(type);
    if (values && copied) {
        std::memcpy(values, property->values.data(), copied);
    }
    return 0;
}

int Basaltparset::getPropertyArgs(int code, int maxCount, int type, int* count, va_list arguments) const
{
    if (type != kBasaltpropInt && type != kBasaltpropFloat) {
        return kBasalterrInvalidParameter;
    }
    int stored = 0;
    // Without a target this only checks the arguments and fetches the number of elements. Once it
    // succeeds, findProperty below can't give null.
    if (const int error = getProperty(code, maxCount, type, &stored, nullptr)) {
        return error;
    }
    if (count) {
        *count = stored;
    }
    const unsigned char* value = findProperty(code)->values.data();
    for (int i = 0; i < std::min(maxCount, stored); ++i, value += 4) {
        // A null pointer skips its element, and the next pointer still gets the next element.
        if (void* const target = va_arg(arguments, void*)) {
            std::memcpy(target, value, 4);
        }
    }
    return 0;
}

int Basaltparset::getPropertyType(int code, int* type) const
{
    const Property* const property = findProperty(code);
    if (!property) {
        return kBasalterrPropertyNotFound;
    }
    if (type) {
        *type = property->type;
    }
    return 0;
}

int Basaltparset::scan(BasaltscanProc callback, void* user) const
{
    // The callback must not add or remove properties of this set, as that would invalidate the
    // iterator.
    for (auto property = _properties.rbegin(); property != _properties.rend(); ++property) {
        if (const int result =
                callback(property->code, property->count(), property->type, property->values.data(), user)) {
            return result;
        }
    }
    return 0;
}

int Basaltparset::copyFrom(const Basaltparset& other)
{
    // Adding to the set that is being scanned would change the vector under scan.
    if (&other == this) {
        return 0;
    }
    return other.scan(
        [](int code, int count, int type, const void* values, void* target) {
            return static_cast<Basaltparset*>(target)->addProperty(code, count, type, values);
        },
        this);
}

int Basaltparset::addTagEntry(BasalttagDirEntry entry)
{
    const int code = Basaltcode("FDir");
    if (!findProperty(code)) {
        addProperty(code, 0, kBasaltpropByte, nullptr);
    }
    Property& directory = *const_cast<Property*>(findProperty(code));
    BasaltVector<unsigned char>& bytes = directory.values;
    if (directory.type != kBasaltpropByte || bytes.size() % sizeof entry != 0) {
        return kBasalterrDataTypeMismatch;
    }

    // A tag above greatestTag can't be stored yet and goes straight to the end. In a new directory
    // tag 256 makes greatestTag 256, so 257 is appended without a search, while a later 256 is
    // looked up and replaced.
    size_t at = entry.tag > directory.greatestTag ? bytes.size() : 0;
    for (BasalttagDirEntry stored; at < bytes.size(); at += sizeof entry) {
        std::memcpy(&stored, &bytes[at], sizeof stored);
        if (stored.tag == entry.tag) {
            entry.moduleValue = stored.moduleValue;
            break;
        }
    }
    if (at == bytes.size()) {
        bytes.resize(at + sizeof entry);
    }
    std::memcpy(&bytes[at], &entry, sizeof entry);
    // The first entry alone brings greatestTag down from INT32_MAX; afterwards it can only grow.
    directory.greatestTag = bytes.size() == sizeof entry ? entry.tag : std::max(directory.greatestTag, entry.tag);
    return 0;
}
