/*
 * Fetches one node's images from a cache file, both for finished files and for one still being
 * written. The ranges come from the node itself, so its record must have been read or its images
 * written before.
 */
#include "bxCacheFileFormat.h"

namespace {

bool readStoredImage(bxLargeFile& file, const bxFileRange& range, const bxImagePointer& image)
{
    return image && image->getNumBytes() == range.size && file.readAt(range.offset, image->getDataPtr(), range.size);
}

} // namespace

bool bxReadNodeData(bxLargeFile& file, bxVolumeData& volume, bxRenderDataOctreeNode& node, uint32_t kinds)
{
    if (!node.hasFlag(bxNodeFlag::imageCached)) {
        return false;
    }
    const bxRenderData& data = node.getData();
    // A node of a single value gets its image even when only gradients are asked for. With no
    // bytes stored, it takes the volume's image for its minimum.
    if ((kinds & bxNodeDataKind::image) || node.hasFlag(bxNodeFlag::singleValue)) {
        const bool isShared = node.hasFlag(bxNodeFlag::singleValue) && data.getStoredImage().isEmpty();
        const bxImagePointer image =
            isShared ? volume.getSingleValueImage(data.getMinValue()) : volume.createNodeImage();
        if (isShared ? !image : !readStoredImage(file, data.getStoredImage(), image)) {
            return false;
        }
        node.setImage(image);
    }
    if ((kinds & bxNodeDataKind::gradient) && !data.getStoredGradient().isEmpty()) {
        const bxImagePointer gradients = volume.createGradientImage(volume.getPaddedNodeSize());
        if (!readStoredImage(file, data.getStoredGradient(), gradients)) {
            return false;
        }
        node.setGradientImage(gradients);
    }
    return true;
}
