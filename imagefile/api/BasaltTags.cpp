/*
 * Answers questions about image tags, for a top image or for a child that stands for a nested tag
 * directory. Each handle is first traced up through its parents to the top image, which has the
 * module and its entry. Names and default types come from the entry, so a module handle works
 * there as well. Reading tags goes to the module itself, inside the image's run call, with the
 * child's path or null for the top directory.
 */
#include "BasaltchildImageIO.h"
#include "BasaltParsets.h"

// Climbs one parent per round until the handle is no child, so a child of a child takes two
// rounds. Gives null if it doesn't end at an image.
BasaltimageIO* BasaltchildImageIO::imageOf(Basalthandle handle)
{
    while (check(handle, ChildImageIO) == 0) {
        const BasaltchildImageIO& child = *static_cast<BasaltchildImageIO*>(handle);
        // An address alone doesn't prove that the parent is still the one the child was made for.
        // Its serial must equal the recorded one before the pointer is followed.
        if (serialOf(child._parent) != child._parentSerial) {
            return nullptr;
        }
        handle = child._parent;
    }
    return check(handle, ImageIO) == 0 ? static_cast<BasaltimageIO*>(handle) : nullptr;
}

namespace {

BasaltmoduleEntry* entryOf(Basalthandle handle)
{
    if (BasaltbaseClass::check(handle, BasaltbaseClass::ModuleEntry) == 0) {
        return static_cast<BasaltmoduleEntry*>(handle);
    }
    const BasaltimageIO* const image = BasaltchildImageIO::imageOf(handle);
    return image ? image->entry() : nullptr;
}

/// Asks the module of an image about a tag directory: that of a child, or the top one.
template <class Query> int queryTags(Basalthandle handle, const Query& query)
{
    if (const int error = BasaltbaseClass::check(handle, BasaltbaseClass::ImageIO, BasaltbaseClass::ChildImageIO)) {
        return error;
    }
    BasaltimageIO* const image = BasaltchildImageIO::imageOf(handle);
    if (!image) {
        return kBasalterrInvalidHandle;
    }
    // An image may have no module, and the query takes it by reference, so this must come before
    // the dereference below.
    if (!image->module()) {
        return kBasalterrNotInitialized;
    }
    const bool isChild = handle->getId() == BasaltbaseClass::ChildImageIO;
    // Points into the child and isn't copied, so the child has to outlive the query.
    const BasaltrootPath* const path = isChild ? &static_cast<BasaltchildImageIO*>(handle)->path() : nullptr;
    return image->run([&] { return query(*image->module(), path); });
}

int getTagDataAs(Basalthandle image, int tag, int type, int bits, int capacity, int* count, void* values)
{
    // queryTags makes the same check, but doing it here first lets a bad handle win over a bad
    // buffer or capacity.
    if (const int error = BasaltbaseClass::check(image, BasaltbaseClass::ImageIO, BasaltbaseClass::ChildImageIO)) {
        return error;
    }
    if (!values || capacity < 0) {
        return kBasalterrInvalidParameter;
    }
    return queryTags(image, [=](BasaltmoduleBase& module, const BasaltrootPath* path) {
        return module.getTagDataAs(path, tag, type, bits, capacity, count, values);
    });
}

} // namespace

int BasaltgetDefaultTagType(Basalthandle handle, int tag, int* type, int* bits, int* moduleValue, int* formatType)
{
    // The module value alone isn't worth a call: at least one of the other three must be wanted.
    if (!type && !bits && !formatType) {
        return kBasalterrInvalidParameter;
    }
    const BasaltmoduleEntry* const entry = entryOf(handle);
    if (!entry) {
        return kBasalterrInvalidHandle;
    }
    // The entry fills local values, so it gets no null pointers and the caller's variables stay
    // untouched on an error.
    int values[4] = {};
    const int error = entry->getDefaultTagType(tag, &values[0], &values[1], &values[2], &values[3]);
    int* const targets[4] = {type, bits, moduleValue, formatType};
    for (int i = 0; !error && i < 4; ++i) {
        if (targets[i]) {
            *targets[i] = values[i];
        }
    }
    return error;
}

int BasaltgetTagName(Basalthandle handle, int tag, const char** name)
{
    if (!name) {
        return kBasalterrInvalidParameter;
    }
    const BasaltmoduleEntry* const entry = entryOf(handle);
    return entry ? entry->getTagName(tag, name) : int(kBasalterrInvalidHandle);
}

int BasaltgetTagByName(Basalthandle handle, const char* name, int* tag)
{
    if (!name) {
        return kBasalterrInvalidParameter;
    }
    const BasaltmoduleEntry* const entry = entryOf(handle);
    return entry ? entry->getTagByName(name, tag) : int(kBasalterrInvalidHandle);
}

Basalthandle BasaltgetImageModule(Basalthandle image)
{
    const BasaltimageIO* const top = BasaltchildImageIO::imageOf(image);
    return top ? top->entry() : nullptr;
}

int BasaltnewChildImageRead(Basalthandle* child, Basalthandle parent, int first, int second)
{
    if (!child) {
        return kBasalterrInvalidParameter;
    }
    BasaltimageIO* const image = BasaltchildImageIO::imageOf(parent);
    if (!image) {
        return kBasalterrInvalidHandle;
    }
    return image->run([&] {
        const bool isNested = parent->getId() == BasaltbaseClass::ChildImageIO;
        // The new path extends that of a nested parent; below a top image it starts from nothing.
        const BasaltrootPath* const path = isNested ? &static_cast<BasaltchildImageIO*>(parent)->path() : nullptr;
        *child = new BasaltchildImageIO(parent, BasaltrootPath(path, first, second));
        return 0;
    });
}

int BasaltreadImageTagDir(Basalthandle image, int maxCount, int* count, BasalttagDirEntry* entries)
{
    return queryTags(image, [=](BasaltmoduleBase& module, const BasaltrootPath* path) {
        return module.readTagDirEntries(path, maxCount, count, entries);
    });
}

int BasaltgetTagSize(Basalthandle image, int tag, int* count, int* type, int* bits, int* moduleValue, int* formatType)
{
    return queryTags(image, [=](BasaltmoduleBase& module, const BasaltrootPath* path) {
        return module.getTagSize(path, tag, count, type, bits, moduleValue, formatType);
    });
}

// Works in two ways: with a buffer it reads the data, and with a null buffer or a negative size it
// only tells in *done how many bytes are needed.
int BasaltgetTagData(Basalthandle image, int tag, int size, int* done, void* buffer)
{
    const bool isSizeWanted = !buffer || size < 0;
    return queryTags(image, [=](BasaltmoduleBase& module, const BasaltrootPath* path) {
        int bytes = 0;
        if (!isSizeWanted) {
            const int error = module.getTagData(path, tag, size, &bytes, buffer);
            // Set on failure too, so the caller sees 0 or what the module reported before it
            // failed.
            if (done) {
                *done = bytes;
            }
            return error;
        }
        // When only the size is asked for, done is the sole output and can't be left out.
        if (!done) {
            return int(kBasalterrInvalidParameter);
        }
        int count = 0, bits = 0;
        if (const int error = module.getTagSize(path, tag, &count, nullptr, &bits, nullptr, nullptr)) {
            return error;
        }
        // Each element is rounded up to whole bytes: 3 elements of 12 bits need 2 bytes each, 6 in
        // all. In 64 bits the product can't wrap, so 300000000 elements of 64 bits give 2400000000
        // and are refused below as too large for an int.
        const int64_t needed = (int64_t(bits) + 7) / 8 * count;
        if (needed < 0 || needed > INT32_MAX) {
            return int(kBasalterrBadTagSize);
        }
        *done = int(needed);
        return 0;
    });
}

int BasaltgetTagDataAsInt(Basalthandle image, int tag, int capacity, int* count, int* values)
{
    return getTagDataAs(image, tag, kBasalttagSigned, 32, capacity, count, values);
}

int BasaltgetTagDataAsFloat(Basalthandle image, int tag, int capacity, int* count, float* values)
{
    return getTagDataAs(image, tag, kBasalttagFloat, 32, capacity, count, values);
}

// Capacity counts characters here, since the wanted type is text of 8 bits.
int BasaltgetTagDataAsString(Basalthandle image, int tag, int capacity, int* count, char* text)
{
    return getTagDataAs(image, tag, kBasalttagText, 8, capacity, count, text);
}

int BasaltaddImageTagEntry(
    Basalthandle imageSet, int tag, int count, int type, int bits, int formatType, const void* data)
{
    // The cast is needed because the entry's pointer isn't const; the entry itself holds the
    // address and not the data.
    const BasalttagDirEntry entry{tag, count, type, bits, 0, formatType, const_cast<void*>(data)};
    return withParset(imageSet, [&](Basaltparset& set) { return set.addTagEntry(entry); });
}
