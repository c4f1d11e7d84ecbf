#include "kxMemory.h"
#include "kxErrorOutput.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <cstdlib>
#include <cstring>
#include <limits>

namespace {
void* failAllocation(KXMemoryErrorHandling handling, const char* functionName, const char* throwReason)
{
    const auto report = [=](int errorCode, const char* reason) {
        kx::KXErrorOutput.printAndNotify(KX_FATAL, "KX", "", functionName, errorCode, reason, __FILE__, __LINE__);
    };
    switch (handling) {
    case KX_MEMORY_RETURN_NULL:
        return nullptr;
    case KX_MEMORY_FATAL_RETURN_NULL:
        report(KX_NO_MEMORY, "Continuing and returning NULL pointer.");
        return nullptr;
    case KX_MEMORY_THROW:
        throw KX_NO_MEMORY;
    case KX_MEMORY_FATAL_THROW:
        report(KX_NO_MEMORY, throwReason);
        throw KX_NO_MEMORY;
    }
    report(
        KX_BAD_PARAMETER,
        "Invalid KXMemoryErrorHandling for failure handling passed. Continuing and returning NULL pointer.");
    return nullptr;
}

bool fitsAllocator(KXuint64 size)
{
    return size <= std::numeric_limits<size_t>::max();
}
} // namespace

namespace kx {

void* Memory::allocateMemory(KXuint64 size, KXMemoryErrorHandling handling)
{
    KX_TRACE("Memory::allocateMemory( )");
    if (void* block = fitsAllocator(size) ? std::malloc(size) : nullptr) {
        return block;
    }
    return size == 0 ? nullptr : failAllocation(handling, "Memory::allocateMemory", "Throwing KX_NO_MEMORY.");
}

void* Memory::reallocateMemory(void* block, KXuint64 size, KXMemoryErrorHandling handling)
{
    KX_TRACE("Memory::reallocateMemory( )");
    if (size == 0) {
        std::free(block);
    } else if (void* resized = fitsAllocator(size) ? std::realloc(block, size) : nullptr) {
        return resized;
    }
    return failAllocation(handling, "Memory::reallocateMemory", "Continuing and throwing KX_NO_MEMORY error code.");
}

void Memory::freeMemory(void* block)
{
    KX_TRACE("Memory::freeMemory( )");
    std::free(block);
}

void* Memory::duplicateMemory(const void* source, KXuint64 size, KXMemoryErrorHandling handling)
{
    KX_TRACE("Memory::duplicateMemory( )");
    void* block = allocateMemory(size, handling);
    if (block && size) {
        std::memcpy(block, source, size);
    }
    return block;
}

char* Memory::duplicateString(const char* text, KXMemoryErrorHandling handling)
{
    KX_TRACE("Memory::duplicateString( )");
    return text ? static_cast<char*>(duplicateMemory(text, std::strlen(text) + 1, handling)) : nullptr;
}
} // namespace kx

void* KXAlloc(KXuint64 size, KXMemoryErrorHandling handling)
{
    return kx::Memory::allocateMemory(size, handling);
}

void* KXRealloc(void* block, KXuint64 size, KXMemoryErrorHandling handling)
{
    return kx::Memory::reallocateMemory(block, size, handling);
}

void KXFree(void* block)
{
    kx::Memory::freeMemory(block);
}

char* KXStrDup(const char* text, KXMemoryErrorHandling handling)
{
    return kx::Memory::duplicateString(text, handling);
}

void* KXMemDup(const void* source, KXuint64 size, KXMemoryErrorHandling handling)
{
    return source ? kx::Memory::duplicateMemory(source, size, handling) : nullptr;
}
