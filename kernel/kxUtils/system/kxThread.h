#pragma once

#include "kxUtilsExport.h"

#include <cstdint>

namespace kx {

using ThreadFunction = void (*)(void* userData);

/// Says whether a thread was started. The thread runs detached: nobody waits for it.
class KXUTILS_EXPORT ThreadHandle
{
public:
    /// stackSize in bytes, 0 for the platform's default.
    bool createThread(ThreadFunction function, uint32_t stackSize, void* userData);
    bool isStarted() const { return _isStarted; }
    uintptr_t getHandle() const { return _handle; }

private:
    bool _isStarted = false;
    uintptr_t _handle = 0;
};

KXUTILS_EXPORT ThreadHandle StartThread(ThreadFunction function, uint32_t stackSize, void* userData);

/// Ends the calling thread at once. Only for the thread function itself: a caller further down may stand in a guard
/// that catches everything, and the process would abort.
[[noreturn]] KXUTILS_EXPORT void EndThread();

inline void ThreadSafeAdd(int& counter, int amount)
{
    __atomic_fetch_add(&counter, amount, __ATOMIC_SEQ_CST);
}
inline void ThreadSafeIncrement(int& counter)
{
    ThreadSafeAdd(counter, 1);
}
inline void ThreadSafeDecrement(int& counter)
{
    ThreadSafeAdd(counter, -1);
}
} // namespace kx
