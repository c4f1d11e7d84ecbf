#pragma once

#include "bxImageLoader.h"
#include "bxOctreeCreationSettings.h"
#include "bxVolumeData.h"

#include <condition_variable>
#include <optional>
#include <string>
#include <thread>

class bxOctreeBuilder;
class bxSimpleVolumeDataCacheWriter;
class bxUnfinishedFile;

/// Whole slices on their way into a volume: x and y are 0.
struct bxSlab
{
    int x = 0;
    int y = 0;
    int z = 0;
    bxImagePointer image;
};

/// Builds a volume from slices, in memory or into a cache file. With a file, no more is in memory than the cache's
/// limit and two rows of leaves.
///
/// Call createVolume; or setup, then for each time point setTimePoint, queueSlab for its slices in order and finish,
/// and at last closeCacheWriter. All from one thread, which fetches the next slice while a thread of the factory's
/// builds with the last. A failure says why on the error stream, and ends the whole build.
///
/// The file gets its name only when it is complete. Until then an older one of that name stays as it is, and volumes
/// that read from the older one go on doing so.
class BRIXLIB_EXPORT bxVolumeDataFactory
{
public:
    bxVolumeDataFactory();
    /// Gives up a build that is not complete.
    virtual ~bxVolumeDataFactory();

    /// Without a file name in memory. Null for every failure.
    bxVolumeDataPointer
    createVolume(bxImageLoader& loader, const bxOctreeCreationSettings& settings, const std::string& fileName = {});

    /// Throws bxOutOfMemoryException when there is no room for the trees.
    bool setup(
        const bxImageLoader::ImageAttributes& attributes, const bxInt3& nodeSize, int padSize, int parentMethod,
        int rank, const std::string& fileName);
    void setTimePoint(int t, int u);
    /// For the loader to fill. Colours lie in planes, whatever the image says of its channels.
    bxImagePointer createSlabImage(int depth) const;
    /// Waits while another slab is waiting. The image must not be changed afterwards. False once the build has failed.
    bool queueSlab(const bxSlab& slab);
    /// Waits for the time point. Null when the build has failed or slices are missing.
    bxVolumeDataPointer finish();
    /// Ends the build. True when every time point is complete, and so the file, from which the volume then reads.
    bool closeCacheWriter();

    /// Why the last build has failed, as the error stream was told. Empty when its own user has given it up.
    std::string getFault() const;
    /// The rows of nodes of each level, to standard output.
    void dumpLevelNodes() const;

protected:
    virtual bxVolumeDataPointer createVolumeData(const bxInt3& size, const bxInt3& nodeSize, int padSize);

private:
    friend struct bxVolumeFactoryFunc;

    void restart();
    void createEmptyVolume();
    bool startFile(const std::string& fileName);
    bool finishFile();
    bool loadTimePoint(bxImageLoader& loader, int t, int u);
    bool isNextSlab(const bxSlab& slab) const;
    bxImagePointer toNodeFormat(const bxImagePointer& slab) const;

    void buildFromSlabs();
    std::optional<bxSlab> takeSlab();
    void joinBuildThread();

    /// Always false. From either thread; only the first reason is kept and printed, and null never.
    bool fail(const char* reason);
    bool hasFailed() const;
    /// The result of step(); an exception fails the build.
    template <class Step> bool attempt(Step step);
    /// Lets go of everything, and deletes a file that is not complete.
    void discard();
    void releaseWriter();

    bxImageLoader::ImageAttributes _attributes;
    bxOctreeCreationSettings _settings;
    bxVolumeDataPointer _volume;
    std::unique_ptr<bxUnfinishedFile> _file;
    std::unique_ptr<bxSimpleVolumeDataCacheWriter> _writer;
    std::unique_ptr<bxOctreeBuilder> _builder; ///< of the current time point; the build thread's while that runs
    std::vector<bool> _isTimePointBuilt;
    size_t _timePointIndex = 0;
    int _nextZ = 0;
    std::thread _buildThread;

    mutable std::mutex _mutex; ///< for all below
    std::condition_variable _slabReady;
    std::condition_variable _roomFree;
    std::optional<bxSlab> _waitingSlab;
    bool _isInputOver = false;
    bool _hasFailed = false;
    std::string _fault;
};
