#pragma once

#include "bxVolumeDataCacheReader.h"
#include "bxVolumeDataCacheWriter.h"

/// The volume of a cache file, with a loader that reads its images when they are needed. Null when the file can't be
/// opened or is refused; throws bxOutOfMemoryException.
BRIXLIB_EXPORT bxVolumeDataPointer bxLoadVolume(const std::string& fileName);

/// Loads from a finished cache file, which stays open as long as the loader lives.
class BRIXLIB_EXPORT bxCachedVolumeDataLoader : public bxVolumeDataLoader
{
public:
    explicit bxCachedVolumeDataLoader(const bxPointer<bxVolumeDataCacheReader>& reader) : _reader(reader) {}

    bool loadNodeData(bxRenderDataOctreeNode* node, bool wantImage, bool wantGradient) override;
    bxImagePointer loadSlices(bxRenderDataOctreeNode* node, int first, int count) override;

private:
    bxPointer<bxVolumeDataCacheReader> _reader;
};

/// Loads from the file that is being written. Whoever owns the writer takes this loader from the volume before it
/// deletes the writer. Without a writer it loads nothing.
class BRIXLIB_EXPORT bxCacheWriterVolumeDataLoader : public bxVolumeDataLoader
{
public:
    explicit bxCacheWriterVolumeDataLoader(bxVolumeDataCacheWriter* writer) : _writer(writer) {}

    bool loadNodeData(bxRenderDataOctreeNode* node, bool wantImage, bool wantGradient) override;

private:
    bxVolumeDataCacheWriter* _writer;
};
