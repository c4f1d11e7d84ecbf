/*
 * Ties volumes to cache files: bxLoadVolume reads all records at once and leaves the images to a
 * loader, which passes each request on to the reader or the writer.
 */
#include "bxCacheFileLoaders.h"

namespace {

uint32_t toNodeDataKinds(bool wantImage, bool wantGradient)
{
    // A bool counts as 0 or 1, so both wishes give 2 | 4 = 6 and none gives 0.
    return wantImage * bxNodeDataKind::image | wantGradient * bxNodeDataKind::gradient;
}

} // namespace

bxVolumeDataPointer bxLoadVolume(const std::string& fileName)
{
    const bxPointer<bxVolumeDataCacheReader> reader = new bxVolumeDataCacheReader;
    const bxVolumeDataPointer volume = reader->open(fileName) ? reader->readVolume(true) : nullptr;
    if (volume) {
        // The loader holds the reader, which keeps the file open after this function returns.
        volume->setLoader(new bxCachedVolumeDataLoader(reader));
    }
    return volume;
}

bool bxCachedVolumeDataLoader::loadNodeData(bxRenderDataOctreeNode* node, bool wantImage, bool wantGradient)
{
    return _reader && _reader->loadNodeData(node, toNodeDataKinds(wantImage, wantGradient));
}

bxImagePointer bxCachedVolumeDataLoader::loadSlices(bxRenderDataOctreeNode* node, int first, int count)
{
    return _reader ? _reader->loadSlices(*node, first, count) : nullptr;
}

bool bxCacheWriterVolumeDataLoader::loadNodeData(bxRenderDataOctreeNode* node, bool wantImage, bool wantGradient)
{
    return _writer && _writer->loadNodeData(node, toNodeDataKinds(wantImage, wantGradient));
}
