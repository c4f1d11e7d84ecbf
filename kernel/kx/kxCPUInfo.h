#pragma once

#include "KXExport.h"

#include <string>

namespace kxsysinfo {

class KX_EXPORT CPUInfo
{
public:
    static const CPUInfo& getInstance();

    /// Threads that share a core count as one physical processor.
    void getCPUCount(unsigned& physical, unsigned& cores, unsigned& logical) const;
    bool hasMMX() const;
    bool hasSSE() const;
    bool hasSSE2() const;
    /// As the processor names itself; may be empty.
    const std::string& getModel() const { return _model; }

private:
    CPUInfo();

    std::string _model;
};

} // namespace kxsysinfo
