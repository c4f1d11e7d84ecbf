#include "kxSystemInfo.h"
#include "kxTraceBuffer.h"

#include <algorithm>
#include <fstream>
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
} // namespace kx
