/*
 * Answers questions about the processor. The model text is read once, when the first getInstance()
 * call builds the shared object, while counts and feature flags are asked for on each call.
 */
#include "kxCPUInfo.h"

#include "kxSystemInfo.h"

#include <cstring>
#ifdef __x86_64__
#include <cpuid.h>
#endif

namespace kxsysinfo {

CPUInfo::CPUInfo()
{
#ifdef __x86_64__
    unsigned words[12] = {};
    for (unsigned i = 0; i < 3; ++i) {
        // Three CPUID leaves deliver 16 bytes each, 48 in all; if one is unsupported, the model
        // stays empty.
        if (!__get_cpuid(0x80000002 + i, &words[i * 4], &words[i * 4 + 1], &words[i * 4 + 2], &words[i * 4 + 3])) {
            return;
        }
    }
    char text[sizeof words + 1] = {};
    std::memcpy(text, words, sizeof words);
    _model = text + std::strspn(text, " ");
#endif
}

const CPUInfo& CPUInfo::getInstance()
{
    static const CPUInfo info;
    return info;
}

void CPUInfo::getCPUCount(unsigned& physical, unsigned& cores, unsigned& logical) const
{
    // Both outputs get the same number, so cores per package cannot be derived from them.
    physical = cores = unsigned(kx::SystemInfo::getNumPhysicalProcessors());
    logical = unsigned(kx::SystemInfo::getNumVirtualProcessors());
}

#ifdef __x86_64__
bool CPUInfo::hasMMX() const
{
    return __builtin_cpu_supports("mmx");
}

bool CPUInfo::hasSSE() const
{
    return __builtin_cpu_supports("sse");
}

bool CPUInfo::hasSSE2() const
{
    return __builtin_cpu_supports("sse2");
}
#else
bool CPUInfo::hasMMX() const
{
    return false;
}

bool CPUInfo::hasSSE() const
{
    return false;
}

bool CPUInfo::hasSSE2() const
{
    return false;
}
#endif

} // namespace kxsysinfo
