#pragma once

#include "kxUtilsAPI.h"

#include <mutex>

namespace kx {

/// A recursive lock.
///
/// The ...WhileMultithreading forms lock only while the host's multithreading switch is on; the host turns it only
/// while no such lock is held.
class Mutex
{
public:
    Mutex() = default;
    Mutex(const Mutex&) = delete;
    Mutex& operator=(const Mutex&) = delete;

    void lock() { _mutex.lock(); }
    void unlock() { _mutex.unlock(); }
    bool tryLock() { return _mutex.try_lock(); }

    void lockWhileMultithreading()
    {
        if (KXIsMultithreadingActive()) {
            lock();
        }
    }
    void unlockWhileMultithreading()
    {
        if (KXIsMultithreadingActive()) {
            unlock();
        }
    }
    bool tryLockWhileMultithreading() { return !KXIsMultithreadingActive() || tryLock(); }

private:
    std::recursive_mutex _mutex;
};
} // namespace kx
