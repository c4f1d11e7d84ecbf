#include "kxAllocationLayer.h"

#include "kxMemoryTester.h"

#include <algorithm>
#include <cerrno>
#include <cstddef>
#include <cstring>
#include <dlfcn.h>
#include <malloc.h>
#include <mutex>
#include <optional>
#include <unistd.h>
#include <unordered_map>

extern "C" {
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* block, size_t size);
void* __libc_memalign(size_t alignment, size_t size);
void __libc_free(void* block);
}

namespace {

using kx::MemoryTester;

constexpr size_t guardSize = 32;
constexpr unsigned char guardByte = 0xFD;
constexpr size_t usualAlignment = alignof(std::max_align_t);

/// For the table of notes, which must not come back here.
template <class T> struct SystemAllocator
{
    using value_type = T;

    SystemAllocator() = default;
    template <class Other> SystemAllocator(const SystemAllocator<Other>&) {}
    T* allocate(size_t count) { return static_cast<T*>(__libc_malloc(count * sizeof(T))); }
    void deallocate(T* block, size_t) { __libc_free(block); }
    bool operator==(const SystemAllocator&) const { return true; }
    bool operator!=(const SystemAllocator&) const { return false; }
};

struct Note
{
    void* systemBlock;
    size_t size; ///< as asked for
};
using Notes =
    std::unordered_map<void*, Note, std::hash<void*>, std::equal_to<>, SystemAllocator<std::pair<void* const, Note>>>;

/// Null until a thread is watched, and never destroyed: blocks are freed before main and after it.
Notes* notes = nullptr;
std::mutex notesMutex;
thread_local bool isWatched = false;

bool isNoting()
{
    return isWatched && MemoryTester::isSleeping == 0;
}

/// True if it was written to. It is whole again afterwards, so that one write counts once.
bool mendGuard(unsigned char* guard)
{
    if (guard[0] == guardByte && std::memcmp(guard, guard + 1, guardSize - 1) == 0) {
        return false;
    }
    std::memset(guard, guardByte, guardSize);
    return true;
}

void checkGuards(void* block, size_t size)
{
    MemoryTester::numPreceeds += mendGuard(static_cast<unsigned char*>(block) - guardSize);
    MemoryTester::numExceeds += mendGuard(static_cast<unsigned char*>(block) + size);
}

void checkLiveBlocks()
{
    const std::lock_guard lock(notesMutex);
    for (const auto& [block, note] : *notes) {
        checkGuards(block, note.size);
    }
}

/// `operations` is the counter that this call belongs to.
void* allocateNoted(size_t size, size_t alignment, KXint64& operations)
{
    const size_t lead = std::max(alignment, guardSize);
    size_t total = 0;
    if (__builtin_add_overflow(size, lead + guardSize, &total)) {
        errno = ENOMEM;
        return nullptr;
    }
    void* const systemBlock = __libc_memalign(alignment, total);
    if (!systemBlock) {
        return nullptr;
    }
    unsigned char* const block = static_cast<unsigned char*>(systemBlock) + lead;
    std::memset(block - guardSize, guardByte, guardSize);
    std::memset(block + size, guardByte, guardSize);
    const std::lock_guard lock(notesMutex);
    notes->emplace(block, Note{systemBlock, size});
    if (MemoryTester::isSleeping >= 0) {
        ++operations;
        MemoryTester::allocated += KXint64(size);
    }
    return block;
}

/// False for a block without a note. A sleep makes no difference: what was counted as allocated counts as freed.
bool freeNoted(void* block, bool isOwnOperation)
{
    if (!notes) {
        return false;
    }
    const std::lock_guard lock(notesMutex);
    const auto found = notes->find(block);
    if (found == notes->end()) {
        return false;
    }
    if (MemoryTester::isSleeping >= 0) {
        checkGuards(block, found->second.size);
        MemoryTester::numFrees += isOwnOperation;
        MemoryTester::freed += KXint64(found->second.size);
    }
    __libc_free(found->second.systemBlock);
    notes->erase(found);
    return true;
}

std::optional<size_t> notedSize(void* block)
{
    if (!notes) {
        return std::nullopt;
    }
    const std::lock_guard lock(notesMutex);
    const auto found = notes->find(block);
    return found == notes->end() ? std::nullopt : std::optional(found->second.size);
}

bool isPowerOfTwo(size_t number)
{
    return number && (number & (number - 1)) == 0;
}

} // namespace

void kx::watchAllocationsOfThisThread()
{
    notes = new Notes;
    isWatched = true;
    MemoryTester::checkLiveBlocks = checkLiveBlocks;
}

// The C library's other functions that allocate, and operator new, come through these.
#pragma GCC visibility push(default)
extern "C" {

void* malloc(size_t size) noexcept
{
    return isNoting() ? allocateNoted(size, usualAlignment, MemoryTester::numAllocs) : __libc_malloc(size);
}

void free(void* block) noexcept
{
    if (block && !freeNoted(block, true)) {
        __libc_free(block);
    }
}

void* calloc(size_t count, size_t size) noexcept
{
    size_t total = 0;
    if (!isNoting() || __builtin_mul_overflow(count, size, &total)) {
        return __libc_calloc(count, size);
    }
    void* const block = allocateNoted(total, usualAlignment, MemoryTester::numAllocs);
    return block ? std::memset(block, 0, total) : nullptr;
}

void* realloc(void* block, size_t size) noexcept
{
    if (!block) {
        return malloc(size);
    }
    const std::optional<size_t> formerSize = notedSize(block);
    if (!formerSize) {
        return __libc_realloc(block, size);
    }
    if (size == 0) {
        freeNoted(block, true);
        return nullptr;
    }
    void* const moved = allocateNoted(size, usualAlignment, MemoryTester::numReallocs);
    if (moved) {
        std::memcpy(moved, block, std::min(size, *formerSize));
        freeNoted(block, false);
    }
    return moved;
}

void* memalign(size_t alignment, size_t size) noexcept
{
    return isNoting() && isPowerOfTwo(alignment) ? allocateNoted(size, alignment, MemoryTester::numAllocs)
                                                 : __libc_memalign(alignment, size);
}

void* aligned_alloc(size_t alignment, size_t size) noexcept
{
    return memalign(alignment, size);
}

int posix_memalign(void** place, size_t alignment, size_t size) noexcept
{
    if (!isPowerOfTwo(alignment) || alignment < sizeof(void*)) {
        return EINVAL;
    }
    void* const block = memalign(alignment, size);
    if (!block) {
        return ENOMEM;
    }
    *place = block;
    return 0;
}

void* valloc(size_t size) noexcept
{
    return memalign(size_t(getpagesize()), size);
}

size_t malloc_usable_size(void* block) noexcept
{
    if (const std::optional<size_t> size = notedSize(block)) {
        return *size;
    }
    static const auto systemSize = reinterpret_cast<size_t (*)(void*)>(dlsym(RTLD_NEXT, "malloc_usable_size"));
    return systemSize(block);
}

} // extern "C"
#pragma GCC visibility pop
