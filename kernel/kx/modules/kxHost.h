#pragma once

#include "KXExport.h"
#include "kxTypeDefs.h"

#include <atomic>
#include <chrono>
#include <deque>
#include <string>

namespace kx {

class BaseOp;
class NotifyField;

/// The one cache for the computed pages of all images.
///
/// Over its limit it drops the pages that were used longest ago, but never one that somebody reads or writes now.
class KX_EXPORT Cache
{
public:
    void setMaxCacheSizeKB(KXint64 kb);
    KXint64 getMaxCacheSizeKB() const;
    KXint64 getCurrentCacheSizeKB() const;
    /// From 0 to 9. Kept for its readers, without effect.
    void setMemoryOptimizationLevel(int level);
    int getMemoryOptimizationLevel() const { return _memoryOptimizationLevel; }
    /// By priority, 0 to 9. All pages have the same.
    KXuint64 getUsedBytes(int priority) const;
    void clearCache();
    /// Around the voxels of a page lies a margin where a stray write does no harm. Without it, which holds for new
    /// pages, they fill their block of memory, so that who watches the blocks finds such a write.
    void setPageMargins(bool on);

private:
    int _memoryOptimizationLevel = 0;
};

/// The program around the kernel: its cache, its threads, and the callbacks by which it stays alive during long
/// computations. The callbacks may set, connect and delete anything.
class KX_EXPORT Host
{
public:
    using ProgressCB = void (*)(void* user, const char* source, const char* status);
    using BreakCheckCB = int (*)(void* user, void** pressedField);

    static Host& getDefaultHost();

    Cache& getCache() { return _cache; }
    /// At first as many as the process has cores.
    int getMaxNumThreads() const { return _maxNumThreads; }
    void setMaxNumThreads(int count);

    void setProgressCB(void* user, ProgressCB callback);
    void setBreakCheckCB(void* user, BreakCheckCB callback);
    void updateProgress(const char* source, const char* status) const;

    /// Asks the host, but not more often than it can bear. Other threads than the kernel's hear what it was told last.
    bool isStopAsked();
    /// Whether the host wanted an end during the outermost request that runs now, whoever asked. Then the whole request
    /// has failed: some module may have left its page unfinished, or was denied an image.
    bool wasStopTold() const { return _wasStopTold; }
    NotifyField* takePressedField();

    /// All work of the kernel happens on one thread: the one that called this, else the first that asked for an image.
    void open();
    /// Empties the cache and forgets the callbacks. No image is computed until it is open again.
    void close();
    /// Whether the calling thread may ask for images now. The wrong thread is reported.
    bool isAtWork();
    /// Any thread may ask, and nothing is reported.
    static bool isKernelThread();

    /// Held during a request for image data. Requests lie inside one another.
    class KX_EXPORT Request
    {
    public:
        explicit Request(bool isForVolume);
        ~Request();
        Request(const Request&) = delete;
        Request& operator=(const Request&) = delete;
    };
    /// Whether the outermost request is for more than a slice.
    bool isVolumeRequested() const { return _isVolumeRequested; }
    /// Between two pages: lets the host show progress now and then. False when the computation is to end.
    bool letHostIn(const BaseOp& module, const char* status = "computing");
    /// Whether pages should wait for letHostIn. Other threads than the kernel's hear what it has found last.
    bool isHostDue();

private:
    using Clock = std::chrono::steady_clock;

    Host();
    bool askHost();

    Cache _cache;
    int _maxNumThreads;
    void* _progressUser = nullptr;
    ProgressCB _progressCB = nullptr;
    void* _breakUser = nullptr;
    BreakCheckCB _breakCB = nullptr;
    std::deque<void*> _pressedFields;
    bool _isClosed = false;
    int _requestDepth = 0;
    std::atomic<bool> _wasStopTold{false};
    std::atomic<bool> _isHostDue{false};
    bool _isVolumeRequested = false;
    Clock::time_point _nextCall;
    Clock::time_point _nextStopCheck;
    KXint64 _cacheUseBefore = 0;
};

} // namespace kx
