#pragma once

#include "bxRenderData.h"
#include "TOctreeNode.h"

/// One brick of a volume. Its setters keep bxVolumeDataCacheManager informed: the node is in that cache while it
/// holds something that can be had again, which is gradients, or an image that the cache file has.
class BRIXLIB_EXPORT bxRenderDataOctreeNode
    : public TOctreeNode<
          bxRenderDataOctreeNode, bxRenderDataOctreeNode*, bxRenderData, bxIntBox, bxInt3, bxPooledNodeAllocator>
{
public:
    /// While one lives the cache leaves the node alone, so an image that was just loaded is still there to be taken.
    class Pin
    {
    public:
        explicit Pin(bxRenderDataOctreeNode& node) : _node(node) { ++_node._numPins; }
        ~Pin() { --_node._numPins; }
        Pin(const Pin&) = delete;

    private:
        bxRenderDataOctreeNode& _node;
    };

    static int getNumInstances();

    bxRenderDataOctreeNode();
    ~bxRenderDataOctreeNode() override;

    void setBox(const bxIntBox& box);
    const bxFloat3& getCenter() const { return _center; }
    bxRenderDataOctreeNode* getRoot() { return getParent() ? getParent()->getRoot() : this; }

    /// Whether any of these bxNodeFlag bits is set.
    bool hasFlag(uint32_t mask) const { return getData().hasFlag(mask); }
    void setFlags(uint32_t mask, bool on = true) { getData().setFlags(mask, on); }
    bool isInValidRgn() const { return getData().isInValidRgn(); }

    /// What is in memory now. bxVolumeData::getNodeImage also loads.
    bxImagePointer getImage() const { return getData().getImage(); }
    bxImagePointer getGradientImage() const { return getData().getGradientImage(); }
    void setImage(const bxImagePointer& image);
    void setGradientImage(const bxImagePointer& image);

    void removeImageInfo() { setImage({}); }
    void removeGradientInfo() { setGradientImage({}); }
    void removeTagInfo() { getData().releaseTagImage(); }
    /// Gradients, tags, and the image if the cache file has it.
    void removeAllInfo();
    /// Tells the cache that the node was just used.
    void touch();

    /// Describes the node in the log.
    virtual void verbose() const;

private:
    friend class bxVolumeDataCacheManager;

    void updateCacheEntry(bool hasNewImageToDrop);
    /// Of what removeAllInfo would free. Nodes of one value share their image.
    uint64_t getDroppableBytes() const;

    bxFloat3 _center;
    std::atomic<int> _numPins{0};
    uint64_t _countedBytes = 0; ///< the cache's
    bxRenderDataOctreeNode* _newer = nullptr;
    bxRenderDataOctreeNode* _older = nullptr;
};

using bxNodeAccessor = TNodeWriteAccessor<bxRenderDataOctreeNode*>;
