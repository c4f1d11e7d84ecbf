#include "kxHost.h"

#include "kxBaseOp.h"
#include "kxErrorOutput.h"
#include "kxNotifications.h"
#include "kxNotify.h"
#include "kxPages.h"
#include "kxWorkers.h"

#include <algorithm>
#include <atomic>
#include <thread>

namespace kx {

namespace {

const auto firstCallAfter = std::chrono::milliseconds(500);
const auto callInterval = std::chrono::milliseconds(100);
const auto longestCallInterval = std::chrono::milliseconds(800);
const KXint64 bytesPerKB = 1024;

std::atomic<std::thread::id> kernelThread{std::thread::id()};
bool isHostIn = false;

/// The host may hand out a field that has gone since its button was made.
NotifyField* findNotifyField(const void* pointer)
{
    for (int i = 0; i < BaseOp::getNumBaseOps(); ++i) {
        const BaseOp* module = BaseOp::getBaseOp(i);
        const KXint64 index = module ? module->getFieldContainer().getField(static_cast<const Field*>(pointer)) : -1;
        if (index >= 0) {
            return dynamic_cast<NotifyField*>(module->getFieldContainer().getField(index));
        }
    }
    return nullptr;
}

} // namespace

void Cache::setMaxCacheSizeKB(KXint64 kb)
{
    const KXint64 limit = std::max<KXint64>(kb, 0) * bytesPerKB;
    if (limit == PageCache::get().getLimit()) {
        return;
    }
    PageCache::get().setLimit(limit);
    KXNotify.notify(NotifyCacheLimit);
}

KXint64 Cache::getMaxCacheSizeKB() const
{
    return PageCache::get().getLimit() / bytesPerKB;
}

KXint64 Cache::getCurrentCacheSizeKB() const
{
    return (PageCache::get().getSize() + bytesPerKB - 1) / bytesPerKB;
}

void Cache::setMemoryOptimizationLevel(int level)
{
    if (level == _memoryOptimizationLevel) {
        return;
    }
    _memoryOptimizationLevel = level;
    KXNotify.notify(NotifyCacheLevel);
}

KXuint64 Cache::getUsedBytes(int priority) const
{
    const int pagePriority = 5;
    return priority == pagePriority ? KXuint64(PageCache::get().getSize()) : 0;
}

void Cache::clearCache()
{
    PageCache::get().clear();
    KXNotify.notify(NotifyCacheCleared);
}

void Cache::setPageMargins(bool on)
{
    PageCache::get().setMargins(on);
}

Host::Host() : _maxNumThreads(Workers::numCores()) {}

Host& Host::getDefaultHost()
{
    static Host* const host = new Host; // modules may outlive static objects
    return *host;
}

void Host::setMaxNumThreads(int count)
{
    count = std::max(count, 1);
    if (count == _maxNumThreads) {
        return;
    }
    _maxNumThreads = count;
    KXNotify.notify(NotifyThreads);
}

void Host::setProgressCB(void* user, ProgressCB callback)
{
    _progressUser = user;
    _progressCB = callback;
}

void Host::setBreakCheckCB(void* user, BreakCheckCB callback)
{
    _breakUser = user;
    _breakCB = callback;
}

void Host::updateProgress(const char* source, const char* status) const
{
    if (_progressCB) {
        _progressCB(_progressUser, source ? source : "", status ? status : "");
    }
}

/// True when the host wants the computation to end.
bool Host::askHost()
{
    if (!_breakCB) {
        return false;
    }
    void* pressed = nullptr;
    const bool isStop = _breakCB(_breakUser, &pressed) == 1;
    if (pressed) {
        _pressedFields.push_back(pressed);
    }
    if (isStop && _requestDepth > 0) {
        _wasStopTold = true;
    }
    return isStop;
}

bool Host::isStopAsked()
{
    // The host lets events through when asked, and those are for the kernel's thread.
    if (_wasStopTold || (kernelThread.load() != std::thread::id() && !isKernelThread())) {
        return _wasStopTold;
    }
    const Clock::time_point now = Clock::now();
    if (now < _nextStopCheck) {
        return false;
    }
    _nextStopCheck = now + callInterval;
    return askHost();
}

NotifyField* Host::takePressedField()
{
    askHost();
    while (!_pressedFields.empty()) {
        NotifyField* const field = findNotifyField(_pressedFields.front());
        _pressedFields.pop_front();
        if (field) {
            return field;
        }
    }
    return nullptr;
}

void Host::open()
{
    kernelThread = std::this_thread::get_id();
    _isClosed = false;
}

void Host::close()
{
    _isClosed = true;
    _cache.clearCache();
    setProgressCB(nullptr, nullptr);
    setBreakCheckCB(nullptr, nullptr);
    _pressedFields.clear();
}

bool Host::isKernelThread()
{
    return kernelThread.load() == std::this_thread::get_id();
}

bool Host::isAtWork()
{
    if (_isClosed) {
        return false;
    }
    if (kernelThread.load() == std::thread::id()) {
        open();
    }
    if (isKernelThread()) {
        return true;
    }
    KXErrorOutput.printAndNotify(
        KX_ERROR, "KX", "Function=", "Host::isAtWork()", KX_BAD_STATE,
        "Images can be asked for on the kernel's own thread only.", __FILE__, __LINE__);
    return false;
}

Host::Request::Request(bool isForVolume)
{
    Host& host = getDefaultHost();
    if (host._requestDepth++) {
        return;
    }
    host._isVolumeRequested = isForVolume;
    host._wasStopTold = false;
    host._nextCall = Clock::now() + firstCallAfter;
    host._cacheUseBefore = PageCache::get().getSize();
}

Host::Request::~Request()
{
    Host& host = getDefaultHost();
    if (--host._requestDepth) {
        return;
    }
    host._wasStopTold = false;
    if (PageCache::get().getSize() == host._cacheUseBefore) {
        return;
    }
    try {
        KXNotify.notify(NotifyCacheUse);
    } catch (...) {
        // Reported by whoever threw it; the image data are fine.
    }
}

bool Host::isHostDue()
{
    if (isKernelThread()) {
        _isHostDue = (_breakCB || _progressCB) && !isHostIn && Clock::now() >= _nextCall;
    }
    return _isHostDue || _wasStopTold;
}

bool Host::letHostIn(const BaseOp& module, const char* status)
{
    if (_wasStopTold || !isHostDue()) {
        return !_wasStopTold;
    }
    struct Inside
    {
        Inside() { isHostIn = true; }
        ~Inside() { isHostIn = false; }
    } inside;
    // All threads had to finish their pages for this. The longer that took, the later comes the next time.
    const Clock::duration wait = Clock::now() - _nextCall;
    const std::string source = module.whoAmI();
    const bool isStop = askHost();
    if (!isStop) {
        updateProgress(source.c_str(), status);
    }
    _nextCall = Clock::now() + std::clamp<Clock::duration>(10 * wait, callInterval, longestCallInterval);
    _isHostDue = false;
    return !isStop;
}

} // namespace kx
