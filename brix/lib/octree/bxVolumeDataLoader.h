#pragma once

#include "bxPointer.h"

class bxImage;
class bxRenderDataOctreeNode;

/// Brings back what a node does not have in memory. It answers on the caller's thread, which may be any.
class BRIXLIB_EXPORT bxVolumeDataLoader : public bxReferenceCounted
{
public:
    /// Puts the data into the node, from where the cache may drop it again at once: see bxVolumeData::getNodeImage.
    virtual bool loadNodeData(bxRenderDataOctreeNode* node, bool wantImage, bool wantGradient) = 0;
    /// Only some slices of a node's image, which the node doesn't keep. Null when they can't be had by themselves.
    virtual bxPointer<bxImage> loadSlices(bxRenderDataOctreeNode* node, int first, int count);
};
