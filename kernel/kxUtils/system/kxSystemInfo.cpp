#include "kxSystemInfo.h"
#include "kxTraceBuffer.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <malloc.h>
#include <sched.h>
#include <set>
#include <string>

namespace {
struct ProcessorCounts
{
    int numPhysical = 1;
    int numVirtual = 1;
};

// Of the processors that the process may use.
ProcessorCounts countProcessors()
{
    cpu_set_t usable;
    if (sched_getaffinity(0, sizeof usable, &usable) != 0) {
        return {};
    }
    std::set<std::string> cores;
    for (int cpu = 0; cpu < CPU_SETSIZE; ++cpu) {
        if (!CPU_ISSET(cpu, &usable)) {
            continue;
        }
        const std::string number = std::to_string(cpu);
        std::ifstream file("/sys/devices/system/cpu/cpu" + number + "/topology/thread_siblings_list");
        std::string siblings;
        cores.insert(std::getline(file, siblings) ? siblings : number);
    }
    return {std::max(1, int(cores.size())), std::max(1, CPU_COUNT(&usable))};
}

const ProcessorCounts& processorCounts()
{
    static const ProcessorCounts counts = countProcessors();
    return counts;
}

// In bytes. The largest number when the system doesn't say.
uint64_t readMemory(const std::string& name)
{
    std::ifstream file("/proc/meminfo");
    for (std::string line; std::getline(file, line);) {
        if (line.compare(0, name.size(), name) == 0) {
            return uint64_t(std::strtoull(&line[name.size()], nullptr, 10)) << 10;
        }
    }
    return UINT64_MAX;
}
} // namespace

namespace kx {

int SystemInfo::getNumPhysicalProcessors()
{
    KX_TRACE("SystemInfo::getNumPhysicalProcessors( )");
    return processorCounts().numPhysical;
}

int SystemInfo::getNumVirtualProcessors()
{
    KX_TRACE("SystemInfo::getNumVirtualProcessors( )");
    return processorCounts().numVirtual;
}

uint64_t SystemInfo::getFreeMemory()
{
    return readMemory("MemAvailable:");
}

bool SystemInfo::hasFreeMemory(uint64_t bytes)
{
    const uint64_t needed = bytes + std::min<uint64_t>(bytes / 4, 256 << 20);
    if (getFreeMemory() >= needed) {
        return true;
    }
    malloc_trim(0);
    return getFreeMemory() >= needed;
}

bool SystemInfo::hasFreeMemoryOrSwap(uint64_t bytes)
{
    return hasFreeMemory(bytes - std::min(bytes, readMemory("SwapFree:")));
}
} // namespace kx
