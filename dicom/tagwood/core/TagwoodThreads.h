#pragma once

#include "TagwoodExport.h"

#include <pthread.h>

/// Threads and locks by handle.
namespace Tagwood_Utils {

/// May be entered again by the thread that holds it.
using CriticalSection = pthread_mutex_t;

/// Null when no thread could be started.
TAGWOOD_EXPORT void* thread_start(unsigned int (*function)(void*), void* argument);
/// Waits for the end of the thread and frees the handle.
TAGWOOD_EXPORT void thread_await(void* thread);
TAGWOOD_EXPORT bool thread_running(void* thread);

TAGWOOD_EXPORT void thread_initcriticalsection(CriticalSection& section);
TAGWOOD_EXPORT void thread_entercriticalsection(CriticalSection& section);
TAGWOOD_EXPORT void thread_leavecriticalsection(CriticalSection& section);
TAGWOOD_EXPORT void thread_destroycriticalsection(CriticalSection& section);

/// The count stays at 65535 at most.
TAGWOOD_EXPORT void thread_initsemaphore(void*& semaphore, int count);
TAGWOOD_EXPORT void thread_destroysemaphore(void*& semaphore);
TAGWOOD_EXPORT void thread_waitsemaphore(void*& semaphore);
/// False when the time is over.
TAGWOOD_EXPORT bool thread_waitsemaphore(void*& semaphore, unsigned long milliseconds);
TAGWOOD_EXPORT void thread_postsemaphore(void*& semaphore);

/// Holds a critical section while it lives.
class TAGWOOD_EXPORT thread_scoped_criticalsection
{
public:
    explicit thread_scoped_criticalsection(CriticalSection& section);
    thread_scoped_criticalsection(const thread_scoped_criticalsection&) = delete;
    thread_scoped_criticalsection& operator=(const thread_scoped_criticalsection&) = delete;
    ~thread_scoped_criticalsection();

private:
    CriticalSection& _section;
};
} // namespace Tagwood_Utils
