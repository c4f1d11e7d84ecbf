#pragma once

#include "BrixlibExport.h"

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>

class bxRenderDataOctreeNode;

/// Counts the bytes of all images of the process, and lists the nodes whose images can be had again in the order of
/// their last use. Only these come under the limit, and nothing is dropped but by flush and clear.
///
/// For all threads. Its mutex also guards the image pointers of every node, and is the innermost of the library:
/// never call a loader while holding it.
class BRIXLIB_EXPORT bxVolumeDataCacheManager
{
public:
    static void init() { self(); }
    /// Never destroyed, since static objects may hold images.
    static bxVolumeDataCacheManager* self();

    std::recursive_mutex& getMutex() const { return _mutex; }

    /// In bytes. It acts at the next flush.
    void setCacheLimit(uint64_t bytes) { _limit = bytes; }
    uint64_t getCacheLimit() const { return _limit; }
    uint64_t getUsedBytes() const;
    uint64_t getPeakBytes() const;
    /// What comes under the limit.
    uint64_t getDroppableBytes() const;
    /// One line, with its end.
    void getInfoString(std::string& text) const;

    void addBytes(uint64_t bytes);
    void removeBytes(uint64_t bytes);

    /// Also for a node that is listed, after its images have changed.
    void add(bxRenderDataOctreeNode* node);
    /// Makes it the newest.
    void touch(bxRenderDataOctreeNode* node);
    void remove(bxRenderDataOctreeNode* node);

    /// Drops images, oldest first, until the limit is kept.
    void flush() { dropUntil(_limit); }
    void clear() { dropUntil(0); }

private:
    friend class bxRenderDataOctreeNode;

    bxVolumeDataCacheManager() = default;
    ~bxVolumeDataCacheManager() = default;

    void unlink(bxRenderDataOctreeNode* node);
    void count(bxRenderDataOctreeNode& node, uint64_t droppableBytes);
    void dropUntil(uint64_t droppableBytes);

    std::atomic<uint64_t> _limit{uint64_t(512) << 20};
    uint64_t _usedBytes = 0;
    uint64_t _droppableBytes = 0;
    uint64_t _peakBytes = 0;
    bxRenderDataOctreeNode* _newest = nullptr;
    bxRenderDataOctreeNode* _oldest = nullptr;
    mutable std::recursive_mutex _mutex;
};
