#pragma once

#include <atomic>

namespace kx {

/// A plain value that several threads may read and write without a lock and without order among them.
///
/// Uninitialised by default, like the value itself, so that large static tables cost no start-up time.
template <class T> class Relaxed
{
public:
    Relaxed() = default;
    constexpr Relaxed(T value) : _value(value) {}
    Relaxed(const Relaxed& other) : _value(T(other)) {}
    Relaxed& operator=(const Relaxed& other) { return *this = T(other); }
    Relaxed& operator=(T value)
    {
        _value.store(value, std::memory_order_relaxed);
        return *this;
    }
    operator T() const { return _value.load(std::memory_order_relaxed); }

private:
    std::atomic<T> _value;
};
} // namespace kx
