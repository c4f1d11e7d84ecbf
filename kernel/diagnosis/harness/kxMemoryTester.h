#pragma once

#include "KXDiagnosisExport.h"
#include "kxTypeDefs.h"

namespace kx {

/// The process's counts of allocations and of writes beside blocks, for one test at a time.
///
/// They are fed by an allocation layer, which only the program kxmoduletest has. Everywhere else they stay 0.
class KXDIAGNOSIS_EXPORT MemoryTester
{
public:
    /// From 0, unless counting is under way or asleep.
    static void startMemoryCounting();
    /// Sleeps nest.
    static void sleepMemoryCounting();
    static void awakeMemoryCounting();
    static void finishMemoryCounting();
    static void activateTester() {}
    static void deactivateTester() {}

    /// What is allocated while it lives is not the tested module's.
    class Sleep
    {
    public:
        Sleep() { sleepMemoryCounting(); }
        ~Sleep() { awakeMemoryCounting(); }
        Sleep(const Sleep&) = delete;
        Sleep& operator=(const Sleep&) = delete;
    };

    /// Negative: not counting. 0: counting. Else the depth of sleeps.
    static KXint64 isSleeping;
    static KXint64 numFrees;
    static KXint64 numAllocs;
    static KXint64 numReallocs;
    /// Bytes.
    static KXint64 allocated;
    static KXint64 freed;
    /// Blocks with a write before them, and behind them.
    static KXint64 numPreceeds;
    static KXint64 numExceeds;

    /// Set by the allocation layer, else null: looks for writes beside the blocks that have not been freed.
    static void (*checkLiveBlocks)();
};

} // namespace kx
