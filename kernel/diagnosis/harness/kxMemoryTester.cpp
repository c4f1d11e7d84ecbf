/*
 * Moves one process-wide state between not counting, counting and nested sleep. The counters are
 * set back only when counting starts from the first of these.
 */
#include "kxMemoryTester.h"

namespace kx {

KXint64 MemoryTester::isSleeping = -1;
KXint64 MemoryTester::numFrees = 0;
KXint64 MemoryTester::numAllocs = 0;
KXint64 MemoryTester::numReallocs = 0;
KXint64 MemoryTester::allocated = 0;
KXint64 MemoryTester::freed = 0;
KXint64 MemoryTester::numPreceeds = 0;
KXint64 MemoryTester::numExceeds = 0;
void (*MemoryTester::checkLiveBlocks)() = nullptr;

void MemoryTester::startMemoryCounting()
{
    if (isSleeping < 0) {
        numFrees = numAllocs = numReallocs = allocated = freed = numPreceeds = numExceeds = 0;
        isSleeping = 0;
    }
}

void MemoryTester::sleepMemoryCounting()
{
    if (isSleeping >= 0) {
        ++isSleeping;
    }
}

void MemoryTester::awakeMemoryCounting()
{
    // Stops at 0: a Sleep begun before the counting changed nothing, so its end must not lower the
    // state to -1.
    if (isSleeping > 0) {
        --isSleeping;
    }
}

void MemoryTester::finishMemoryCounting()
{
    if (checkLiveBlocks && isSleeping >= 0) {
        checkLiveBlocks();
    }
    isSleeping = -1;
}

} // namespace kx
