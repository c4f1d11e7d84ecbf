#pragma once

#include "kxUtilsExport.h"

namespace kx {

/// A stop watch on the platform's high-resolution counter. It starts when it is made.
class KXUTILS_EXPORT TimeCounter
{
public:
    TimeCounter();
    void reset();

    double getStartValueInCounts() const { return _start; }
    double getCurrentValueInCounts() const;
    double getRunningTimeInCounts() const;
    double getStartValueInSeconds() const;
    double getCurrentValueInSeconds() const;
    double getRunningTimeInSeconds() const;
    static double getCountResolutionInSeconds();

private:
    double _start;
};
} // namespace kx
