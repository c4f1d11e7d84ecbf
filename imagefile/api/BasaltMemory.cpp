/*
 * Allocates through a replaceable pair of hooks and puts the matching release function in front of
 * each block. Setting hooks also initializes the module database; terminating restores malloc and
 * free first, then shuts the database down.
 */
#include "BasaltMemory.h"

#include "BasaltmoduleDatabase.h"

#include <cstdlib>

namespace {

void freeMemory(void* memory)
{
    std::free(memory);
}

BasaltallocProc allocHook = std::malloc;
BasaltfreeProc freeHook = freeMemory;

/// Before each block: hooks may change while it lives, and it must go back to where it came from.
struct alignas(alignof(std::max_align_t)) BlockHeader
{
    BasaltfreeProc release;
};

int setHooks(int version, BasaltallocProc alloc, BasaltfreeProc release)
{
    if (version > kBasaltverLibrary) {
        return kBasalterrWrongVersion;
    }
    // Both hooks or neither: memory from one allocator must not end up in the release function of
    // another.
    if (!alloc != !release) {
        return kBasalterrInvalidParameter;
    }
    allocHook = alloc ? alloc : std::malloc;
    freeHook = release ? release : freeMemory;
    return BasaltmoduleDatabase::get().initAll();
}

} // namespace

int Basaltinit(int version)
{
    return setHooks(version, nullptr, nullptr);
}

int BasaltinitSetAlloc(int version, BasaltallocProc alloc, BasaltfreeProc release)
{
    return setHooks(version, alloc, release);
}

void Basaltterminate()
{
    allocHook = std::malloc;
    freeHook = freeMemory;
    BasaltmoduleDatabase::get().exitAll();
}

void* Basaltnew(size_t size)
{
    void* const memory = size < SIZE_MAX - sizeof(BlockHeader) ? allocHook(size + sizeof(BlockHeader)) : nullptr;
    if (!memory) {
        throw BasaltexBadAlloc();
    }
    // The caller gets the address just past the header, whose alignment keeps that address aligned
    // for ordinary types.
    return new (memory) BlockHeader{freeHook} + 1;
}

void Basaltdelete(void* memory)
{
    if (!memory) {
        return;
    }
    BlockHeader* const header = static_cast<BlockHeader*>(memory) - 1;
    header->release(header);
}
