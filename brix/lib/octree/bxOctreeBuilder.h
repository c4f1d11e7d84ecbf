#pragma once

#include "bxOctreeCreationSettings.h"
#include "bxVolumeData.h"

class bxVolumeDataCacheWriter;

/// Fills one octree from the bottom up while its slices arrive; it serves bxVolumeDataFactory.
///
/// The nodes of a level that start at the same z are a row. A row of leaves is finished with the last slice of its
/// padding, and row n of a higher level with row 2n + 2 below it, which holds its padding. With a writer every
/// finished node goes to the file and may then be dropped from memory.
class bxOctreeBuilder
{
public:
    /// The writer may be null. It and the volume outlive the builder.
    bxOctreeBuilder(
        bxVolumeData& volume, bxRenderDataOctreeNode* root, const bxOctreeCreationSettings& settings,
        bxVolumeDataCacheWriter* writer);

    /// The next whole slices, in the format of the nodes. Returns what went wrong, or null.
    const char* addSlab(const bxImage& slab, int z);
    void dumpLevelNodes() const;

private:
    using Row = std::vector<bxRenderDataOctreeNode*>;
    struct Level
    {
        bool isComplete() const { return numFinished == rows.size(); }

        std::vector<Row> rows;
        size_t numFinished = 0;
    };

    bool feedRow(const Row& row, const bxImage& slab, int z);
    const char* finishLeafRow();
    const char* finishParentRow(Level& level, const Level& below);
    /// Hands the node to the file and the cache, if there is a file.
    bool store(bxRenderDataOctreeNode* node);

    bxVolumeData& _volume;
    bxOctreeCreationSettings _settings;
    bxVolumeDataCacheWriter* _writer;
    std::vector<Level> _levels; ///< leaves first
};
