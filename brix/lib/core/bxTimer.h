#pragma once

#include <chrono>

/// Seconds since its construction or the last reset.
class bxTimer
{
public:
    static bxTimer getCurrentTime() { return {}; }
    static double getTimerResolution() { return 1.0 / _timerFreq; }

    double getValue() const { return double((Clock::now() - _start).count()) / _timerFreq; }
    operator double() const { return getValue(); }
    void reset() { _start = Clock::now(); }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr double _timerFreq = double(Clock::period::den) / Clock::period::num;

    Clock::time_point _start = Clock::now();
};
