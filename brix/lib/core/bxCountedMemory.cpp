/*
 * Wraps malloc and free with two atomic counters, so one thread may allocate while another reads
 * the numbers. They count blocks, not bytes, and their difference is the number of blocks still
 * held.
 */
#include "bxCountedMemory.h"

#include "bxLog.h"

#include <atomic>
#include <cstdlib>

namespace {

std::atomic<uint64_t> numAllocations{0};
std::atomic<uint64_t> numFrees{0};

} // namespace

void* bxCountedMalloc(size_t size)
{
    void* const block = std::malloc(size);
    // Adds 1 or 0: a failed allocation leaves no block that could be freed later.
    numAllocations += block != nullptr;
    return block;
}

void bxCountedFree(void* block)
{
    numFrees += block != nullptr;
    std::free(block);
}

uint64_t bxGetNumAllocations()
{
    return numAllocations;
}

uint64_t bxGetNumFrees()
{
    return numFrees;
}

uint64_t bxGetNumBlocks()
{
    // In this order, so that another thread can't make the difference negative.
    const uint64_t frees = numFrees;
    return numAllocations - frees;
}

void bxPrintHeapInfo()
{
    if (!bxLog::hasInstance()) {
        return;
    }
    const std::string rule(43, '=');
    bxLogLine(rule);
    bxLogLine("HEAP INFO:");
    bxLogLine(rule);
    bxLogLine("ALLOCATIONS: ", bxGetNumAllocations());
    bxLogLine("FREES:       ", bxGetNumFrees());
    bxLogLine("BLOCKS:      ", bxGetNumBlocks());
    bxLogLine(rule);
}
