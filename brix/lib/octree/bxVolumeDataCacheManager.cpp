#include "bxVolumeDataCacheManager.h"

#include "bxRenderDataOctreeNode.h"

bxVolumeDataCacheManager* bxVolumeDataCacheManager::self()
{
    // Not on the heap: destructors call it, and must not fail for lack of memory.
    alignas(bxVolumeDataCacheManager) static char place[sizeof(bxVolumeDataCacheManager)];
    static bxVolumeDataCacheManager* const manager = new (place) bxVolumeDataCacheManager;
    return manager;
}

uint64_t bxVolumeDataCacheManager::getUsedBytes() const
{
    const std::lock_guard lock(_mutex);
    return _usedBytes;
}

uint64_t bxVolumeDataCacheManager::getPeakBytes() const
{
    const std::lock_guard lock(_mutex);
    return _peakBytes;
}

uint64_t bxVolumeDataCacheManager::getDroppableBytes() const
{
    const std::lock_guard lock(_mutex);
    return _droppableBytes;
}

void bxVolumeDataCacheManager::getInfoString(std::string& text) const
{
    const std::lock_guard lock(_mutex);
    const auto megabytes = [](uint64_t bytes) { return std::to_string(bytes >> 20); };
    text = "Image cache: " + megabytes(_usedBytes) + "/" + megabytes(_limit) + " MB  Max " + megabytes(_peakBytes) +
           " MB\n";
}

void bxVolumeDataCacheManager::addBytes(uint64_t bytes)
{
    const std::lock_guard lock(_mutex);
    _usedBytes += bytes;
    _peakBytes = std::max(_peakBytes, _usedBytes);
}

void bxVolumeDataCacheManager::removeBytes(uint64_t bytes)
{
    const std::lock_guard lock(_mutex);
    _usedBytes -= bytes;
}

void bxVolumeDataCacheManager::add(bxRenderDataOctreeNode* node)
{
    const std::lock_guard lock(_mutex);
    node->setFlags(bxNodeFlag::inCache);
    count(*node, node->getDroppableBytes());
    touch(node);
}

void bxVolumeDataCacheManager::touch(bxRenderDataOctreeNode* node)
{
    const std::lock_guard lock(_mutex);
    unlink(node);
    node->_older = _newest;
    (_newest ? _newest->_newer : _oldest) = node;
    _newest = node;
}

void bxVolumeDataCacheManager::remove(bxRenderDataOctreeNode* node)
{
    const std::lock_guard lock(_mutex);
    node->setFlags(bxNodeFlag::inCache, false);
    count(*node, 0);
    unlink(node);
}

void bxVolumeDataCacheManager::count(bxRenderDataOctreeNode& node, uint64_t droppableBytes)
{
    _droppableBytes += droppableBytes - std::exchange(node._countedBytes, droppableBytes);
}

void bxVolumeDataCacheManager::unlink(bxRenderDataOctreeNode* node)
{
    if (!node->_newer && node != _newest) {
        return;
    }
    (node->_newer ? node->_newer->_older : _newest) = node->_older;
    (node->_older ? node->_older->_newer : _oldest) = node->_newer;
    node->_newer = nullptr;
    node->_older = nullptr;
}

void bxVolumeDataCacheManager::dropUntil(uint64_t droppableBytes)
{
    const std::lock_guard lock(_mutex);
    for (bxRenderDataOctreeNode* next = _oldest; next && _droppableBytes > droppableBytes;) {
        bxRenderDataOctreeNode* const node = std::exchange(next, next->_newer);
        if (node->_numPins == 0) {
            node->removeAllInfo();
        }
    }
}
