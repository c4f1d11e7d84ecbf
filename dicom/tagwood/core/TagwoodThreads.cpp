#include "TagwoodThreads.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <system_error>
#include <thread>

namespace Tagwood_Utils {

namespace {

struct Thread
{
    std::atomic<bool> done{false};
    std::thread thread;
};

struct Semaphore
{
    std::mutex mutex;
    std::condition_variable posted;
    int count;
};

Semaphore& semaphoreOf(void* semaphore)
{
    return *static_cast<Semaphore*>(semaphore);
}
} // namespace

void* thread_start(unsigned int (*function)(void*), void* argument)
{
    auto thread = std::make_unique<Thread>();
    try {
        thread->thread = std::thread([function, argument, &done = thread->done] {
            function(argument);
            done = true;
        });
    } catch (const std::system_error&) {
        return nullptr;
    }
    return thread.release();
}

void thread_await(void* thread)
{
    const std::unique_ptr<Thread> owner(static_cast<Thread*>(thread));
    if (owner) {
        owner->thread.join();
    }
}

bool thread_running(void* thread)
{
    return thread && !static_cast<Thread*>(thread)->done;
}

void thread_initcriticalsection(CriticalSection& section)
{
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutex_init(&section, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

void thread_entercriticalsection(CriticalSection& section)
{
    pthread_mutex_lock(&section);
}

void thread_leavecriticalsection(CriticalSection& section)
{
    pthread_mutex_unlock(&section);
}

void thread_destroycriticalsection(CriticalSection& section)
{
    pthread_mutex_destroy(&section);
}

void thread_initsemaphore(void*& semaphore, int count)
{
    auto made = std::make_unique<Semaphore>();
    made->count = count;
    semaphore = made.release();
}

void thread_destroysemaphore(void*& semaphore)
{
    delete static_cast<Semaphore*>(semaphore);
    semaphore = nullptr;
}

void thread_waitsemaphore(void*& semaphore)
{
    Semaphore& waited = semaphoreOf(semaphore);
    std::unique_lock<std::mutex> lock(waited.mutex);
    waited.posted.wait(lock, [&waited] { return waited.count > 0; });
    --waited.count;
}

bool thread_waitsemaphore(void*& semaphore, unsigned long milliseconds)
{
    Semaphore& waited = semaphoreOf(semaphore);
    std::unique_lock<std::mutex> lock(waited.mutex);
    const auto time = std::chrono::milliseconds(milliseconds);
    if (!waited.posted.wait_for(lock, time, [&waited] { return waited.count > 0; })) {
        return false;
    }
    --waited.count;
    return true;
}

void thread_postsemaphore(void*& semaphore)
{
    Semaphore& posted = semaphoreOf(semaphore);
    const std::lock_guard<std::mutex> lock(posted.mutex);
    if (posted.count < 65535) {
        ++posted.count;
    }
    posted.posted.notify_one();
}

thread_scoped_criticalsection::thread_scoped_criticalsection(CriticalSection& section) : _section(section)
{
    thread_entercriticalsection(_section);
}

thread_scoped_criticalsection::~thread_scoped_criticalsection()
{
    thread_leavecriticalsection(_section);
}
} // namespace Tagwood_Utils
