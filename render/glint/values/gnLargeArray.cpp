#include "gnLargeArray.h"

#include "kxSystemInfo.h"

#include <sys/mman.h>

void* gnAllocateLargePages(size_t bytes)
{
    // A mesh's triangles, which take three quarters of what its vertices take, may not be filled yet.
    if (!kx::SystemInfo::hasFreeMemoryOrSwap(uint64_t(bytes) / 4 * 7)) {
        return nullptr;
    }
    void* const memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) {
        return nullptr;
    }
    madvise(memory, bytes, MADV_HUGEPAGE);
    return memory;
}

void gnFreeLargePages(void* memory, size_t bytes)
{
    munmap(memory, bytes);
}
