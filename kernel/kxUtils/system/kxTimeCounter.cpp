#include "kxTimeCounter.h"

#include <chrono>

namespace kx {

// The steady clock counts nanoseconds and cannot fail.
TimeCounter::TimeCounter() : _start(getCurrentValueInCounts()) {}

void TimeCounter::reset()
{
    _start = getCurrentValueInCounts();
}

double TimeCounter::getCurrentValueInCounts() const
{
    return double(std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count());
}

double TimeCounter::getRunningTimeInCounts() const
{
    return getCurrentValueInCounts() - _start;
}

double TimeCounter::getStartValueInSeconds() const
{
    return _start * getCountResolutionInSeconds();
}

double TimeCounter::getCurrentValueInSeconds() const
{
    return getCurrentValueInCounts() * getCountResolutionInSeconds();
}

double TimeCounter::getRunningTimeInSeconds() const
{
    return getRunningTimeInCounts() * getCountResolutionInSeconds();
}

double TimeCounter::getCountResolutionInSeconds()
{
    return 1e-9;
}
} // namespace kx
