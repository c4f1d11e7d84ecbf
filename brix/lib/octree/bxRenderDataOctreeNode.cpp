/*
 * Keeps each node's entry in the image cache in step with what the node holds. Setting or dropping
 * an image or gradients ends in one update, which adds the node, takes it out or counts its bytes
 * anew. All of this happens under the cache's mutex, which must be recursive because the setters
 * of bxRenderData lock it again.
 */
#include "bxRenderDataOctreeNode.h"

#include "bxLog.h"
#include "bxVolumeDataCacheManager.h"

namespace {

std::atomic<int> numOctreeNodes{0};

bxVolumeDataCacheManager& nodeCache()
{
    return *bxVolumeDataCacheManager::self();
}

uintptr_t getAddress(const void* object)
{
    return reinterpret_cast<uintptr_t>(object);
}

void logValueSet(const char* name, const bxValueSet& values)
{
    for (size_t i = 0; i < values.words.size(); ++i) {
        bxLogLine(name, i, "         = ", values.words[i]);
    }
}

} // namespace

int bxRenderDataOctreeNode::getNumInstances()
{
    return numOctreeNodes;
}

bxRenderDataOctreeNode::bxRenderDataOctreeNode()
{
    ++numOctreeNodes;
}

bxRenderDataOctreeNode::~bxRenderDataOctreeNode()
{
    // The cache links its nodes by bare pointers, so this one has to leave before its memory goes.
    nodeCache().remove(this);
    --numOctreeNodes;
}

void bxRenderDataOctreeNode::setBox(const bxIntBox& box)
{
    TOctreeNode::setBox(box);
    _center = box.getCenter();
}

void bxRenderDataOctreeNode::setImage(const bxImagePointer& image)
{
    // Held over both steps, so that no other thread sees the new image with the old cache entry.
    const std::lock_guard lock(nodeCache().getMutex());
    getData().setImage(image);
    // The flag must be set before the image is, or the image does not bring the node into the
    // cache.
    updateCacheEntry(image && hasFlag(bxNodeFlag::imageCached));
}

void bxRenderDataOctreeNode::setGradientImage(const bxImagePointer& image)
{
    const std::lock_guard lock(nodeCache().getMutex());
    getData().setGradientImage(image);
    updateCacheEntry(bool(image));
}

void bxRenderDataOctreeNode::updateCacheEntry(bool hasNewImageToDrop)
{
    if (hasNewImageToDrop) {
        nodeCache().add(this);
    } else if (!getGradientImage() && !(hasFlag(bxNodeFlag::imageCached) && getImage())) {
        // Neither gradients nor an image that can be loaded again are left, so there is nothing to
        // drop.
        nodeCache().remove(this);
    } else {
        // Something was dropped but something else remains, such as the image after its gradients
        // went. The node stays where it is and only its bytes change; outside the cache it counts
        // as 0.
        nodeCache().count(*this, hasFlag(bxNodeFlag::inCache) ? getDroppableBytes() : 0);
    }
}

uint64_t bxRenderDataOctreeNode::getDroppableBytes() const
{
    // Dropping one reference to a shared image frees nothing, so a node of one value counts only
    // its gradients.
    const bool hasOwnImage = hasFlag(bxNodeFlag::imageCached) && !hasFlag(bxNodeFlag::singleValue);
    const bxImagePointer image = hasOwnImage ? getImage() : nullptr, gradients = getGradientImage();
    return (image ? image->getNumBytes() : 0) + (gradients ? gradients->getNumBytes() : 0);
}

void bxRenderDataOctreeNode::removeAllInfo()
{
    const std::lock_guard lock(nodeCache().getMutex());
    // An image that the loader cannot bring back has to stay, since dropping it would lose the
    // data.
    if (hasFlag(bxNodeFlag::imageCached)) {
        removeImageInfo();
    }
    removeGradientInfo();
    // The cache need not hear of this, as tag images are not among the counted bytes.
    removeTagInfo();
}

void bxRenderDataOctreeNode::touch()
{
    // Asked twice: nodes of a volume in memory need no lock, and another thread may take this one out meanwhile.
    if (hasFlag(bxNodeFlag::inCache)) {
        const std::lock_guard lock(nodeCache().getMutex());
        if (hasFlag(bxNodeFlag::inCache)) {
            nodeCache().touch(this);
        }
    }
}

void bxRenderDataOctreeNode::verbose() const
{
    static const std::pair<uint32_t, const char*> flagNames[] = {
        {bxNodeFlag::inValidRgn, "inValidRgn, "},
        {bxNodeFlag::singleValue, "singleValue, "},
        {bxNodeFlag::inVOI, "inVOI, "},
        {bxNodeFlag::culled, "culled, "},
        {bxNodeFlag::dataValid, "dataValid, "},
        {bxNodeFlag::dataCached, "dataCached, "},
        {bxNodeFlag::imageCached, "imageCached, "},
        {bxNodeFlag::gradientCached, "gradientCached, "}};
    std::string flags;
    for (const auto& [flag, name] : flagNames) {
        flags += hasFlag(flag) ? name : "";
    }

    const bxRenderData& data = getData();
    bxLogLine("bxRenderDataOctreeNode::verbose() : this = ", getAddress(this));
    bxLogLine("getDepth = ", getDepth());
    bxLogLine("hasChildren = ", int(hasChildren()));
    bxLogLine(flags);
    bxLogLine("_errorChildren            = ", data.getErrorChildren());
    bxLogLine("_errorOriginal            = ", data.getErrorOriginal());
    bxLogLine("_image                    = ", getAddress(data.getImage().get()));
    bxLogLine("_gradientImage            = ", getAddress(data.getGradientImage().get()));
    bxLogLine("_tagImage                 = ", getAddress(data.getTagImage().get()));
    logValueSet("_imageHistogram ", data.getImageHistogram());
    if (hasFlag(bxNodeFlag::tagHistogramSet)) {
        logValueSet("_tagImageHistogram ", data.getTagImageHistogram());
    }
    bxLogLine("_proxyGeometry            = ", getAddress(data.getProxyGeometry()));
    bxLogLine("_cacheFileOffset          = ", data.getCacheFileOffset());
}
