#include "kxThread.h"

#include <algorithm>
#include <climits>
#include <memory>
#include <pthread.h>
#include <unistd.h>

namespace {
struct ThreadStart
{
    kx::ThreadFunction function;
    void* userData;
};

void* runThread(void* data)
{
    const ThreadStart start = *std::unique_ptr<ThreadStart>(static_cast<ThreadStart*>(data));
    start.function(start.userData);
    return nullptr;
}

size_t usableStackSize(size_t wanted)
{
    const size_t page = size_t(sysconf(_SC_PAGESIZE));
    const size_t size = std::max(wanted, size_t(PTHREAD_STACK_MIN));
    return (size + page - 1) / page * page;
}
} // namespace

namespace kx {

bool ThreadHandle::createThread(ThreadFunction function, uint32_t stackSize, void* userData)
{
    _isStarted = false;
    pthread_attr_t attributes;
    if (pthread_attr_init(&attributes) != 0) {
        return false;
    }
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    if (stackSize > 0) {
        pthread_attr_setstacksize(&attributes, usableStackSize(stackSize));
    }
    auto start = std::make_unique<ThreadStart>(ThreadStart{function, userData});
    pthread_t thread;
    if (pthread_create(&thread, &attributes, runThread, start.get()) == 0) {
        start.release();
        _handle = uintptr_t(thread);
        _isStarted = true;
    }
    pthread_attr_destroy(&attributes);
    return _isStarted;
}

ThreadHandle StartThread(ThreadFunction function, uint32_t stackSize, void* userData)
{
    ThreadHandle handle;
    handle.createThread(function, stackSize, userData);
    return handle;
}

void EndThread()
{
    pthread_exit(nullptr);
}
} // namespace kx
