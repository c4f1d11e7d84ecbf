/*
 * Builds the levels of an octree from slices that arrive in ascending z without gaps. The
 * constructor sorts the valid nodes into rows by level and z, and addSlab feeds the leaf rows,
 * finishes those that are full and then carries on upwards. Each level's numFinished says how far
 * it has come, and rows are finished strictly in order. A fault is returned as text at once, and
 * the build can't go on after it.
 */
#include "bxOctreeBuilder.h"

#include "bxAsyncJobManager.h"
#include "bxNodeDataCreator.h"
#include "bxNodeVisitors.h"
#include "bxVolumeDataCacheManager.h"
#include "bxVolumeDataCacheWriter.h"

#include <iostream>

namespace {

const char* const noMemoryForNode = "there is no memory for a node";
const char* const nodeNotWritten = "a node could not be written to the cache file";

/// Works on nodes side by side: one alone is too little work to share. The range's slices are the nodes.
template <class Work> class RowJob : public bxAsyncJobExecutor
{
public:
    RowJob(const std::vector<bxRenderDataOctreeNode*>& row, Work work) : _row(row), _work(std::move(work)) {}

    /// False when the work failed for a node.
    bool run()
    {
        bxAsyncJobRange range(1, 1, int(_row.size()), 1);
        bxAsyncJobManager::instance()->run(*this, {bxAsyncJob::Other, &range});
        return !_hasFailed;
    }

    void execute(const bxAsyncJob& job) override
    {
        Work work = _work; // what it has captured by value is this thread's own
        for (bxIntBox slab; job.range->next(slab);) {
            // Only slab.min.z is used, so the range has to hand out one slice at a time. A failure
            // does not stop the other nodes.
            if (!work(_row[slab.min.z])) {
                _hasFailed = true;
            }
        }
    }

private:
    // Refers to the caller's row, which must stay unchanged until run returns.
    const std::vector<bxRenderDataOctreeNode*>& _row;
    const Work _work;
    // Atomic because several threads may set it; none of them clears it.
    std::atomic<bool> _hasFailed{false};
};

} // namespace

bxOctreeBuilder::bxOctreeBuilder(
    bxVolumeData& volume, bxRenderDataOctreeNode* root, const bxOctreeCreationSettings& settings,
    bxVolumeDataCacheWriter* writer)
    : _volume(volume), _settings(settings), _writer(writer), _levels(volume.getMaxDepth() + 1)
{
    for (bxRenderDataOctreeNode* node : bxValidNodesVisitor(root).nodes) {
        std::vector<Row>& rows = _levels[node->getLevel()].rows;
        // Nodes on a level are equally high, so the division gives the row: with boxes 62 high, a
        // node at z 124 is in row 2.
        const size_t index = node->getBox().min.z / node->getBox().getExtent().z;
        rows.resize(std::max(rows.size(), index + 1));
        rows[index].push_back(node);
    }
}

const char* bxOctreeBuilder::addSlab(const bxImage& slab, int z)
{
    const int end = z + slab.getDepth();
    const int rowHeight = _settings.nodeSize.z;
    Level& leaves = _levels.front();
    // A slab can reach into several rows, and an unfinished row is fed again by the next one.
    for (size_t row = leaves.numFinished; row < leaves.rows.size() && int(row) * rowHeight < end; ++row) {
        if (!feedRow(leaves.rows[row], slab, z)) {
            return noMemoryForNode;
        }
        // With nodes of 31 and padding 1, row 0 waits for slice 31, so its end is 32. In a volume
        // 40 deep, row 1 ends at 40 instead of 63, or it would wait for slices that never come.
        const int rowEnd = std::min(int(row + 1) * rowHeight + _settings.padSize, _volume.getSize().z);
        if (const char* fault = end >= rowEnd ? finishLeafRow() : nullptr) {
            return fault;
        }
    }

    // Goes from fine to coarse, so that a row finished here can release one on the next level in
    // the same call.
    for (size_t i = 1; i < _levels.size(); ++i) {
        Level& level = _levels[i];
        const Level& below = _levels[i - 1];
        // Row 0 needs rows 0, 1 and 2 below, hence more than 2 finished. Near the volume's end the
        // third may not exist, and then it is enough that the level below is complete.
        while (!level.isComplete() && (below.isComplete() || below.numFinished > 2 * level.numFinished + 2)) {
            if (const char* fault = finishParentRow(level, below)) {
                return fault;
            }
        }
    }
    return nullptr;
}

bool bxOctreeBuilder::feedRow(const Row& row, const bxImage& slab, int z)
{
    // On this thread: one slice is too little work to share.
    return std::all_of(row.begin(), row.end(), [&](bxRenderDataOctreeNode* node) {
        // fillLeafImage also returns false when slab and leaf don't meet. addSlab passes only rows
        // that the slab reaches, so here false means a lack of memory.
        return bxNodeDataCreator::fillLeafImage(_volume, node, slab, {0, 0, z});
    });
}

const char* bxOctreeBuilder::finishLeafRow()
{
    Level& leaves = _levels.front();
    const Row& row = leaves.rows[leaves.numFinished++];
    const auto measure = [&](bxRenderDataOctreeNode* node) {
        return bxNodeDataCreator::updateNodeStatistics(_volume, node);
    };
    if (!RowJob(row, measure).run()) {
        return noMemoryForNode;
    }
    for (bxRenderDataOctreeNode* node : row) {
        if (!store(node)) {
            return nodeNotWritten;
        }
    }
    return nullptr;
}

const char* bxOctreeBuilder::finishParentRow(Level& level, const Level& below)
{
    const size_t index = level.numFinished++;
    // The scratch image starts as null. RowJob copies the lambda for each thread, so each makes
    // its own at its first node and uses it again for the next.
    auto compute = [this, scratch = bxImagePointer()](bxRenderDataOctreeNode* node) mutable {
        return bxNodeDataCreator::computeParentImage(_volume, node, _settings.parentMethod, _settings.rank, scratch) &&
               bxNodeDataCreator::updateNodeStatistics(_volume, node);
    };
    if (!_writer) {
        return RowJob(level.rows[index], compute).run() ? nullptr : noMemoryForNode;
    }

    // One by one: children may have to come back from the file, and the cache keeps its limit after each node.
    for (bxRenderDataOctreeNode* node : level.rows[index]) {
        if (!compute(node)) {
            return "there is no memory for a node, or its children could not be read back";
        }
        if (!store(node)) {
            return nodeNotWritten;
        }
    }
    // Row 1 releases rows 2 and 3 below but not row 4, which was its padding and is the first one
    // that row 2 needs.
    for (size_t done = 2 * index; done < std::min(2 * index + 2, below.rows.size()); ++done) {
        for (bxRenderDataOctreeNode* child : below.rows[done]) {
            child->removeImageInfo();
        }
    }
    return nullptr;
}

bool bxOctreeBuilder::store(bxRenderDataOctreeNode* node)
{
    if (!_writer) {
        return true;
    }
    // Written before the cache learns of it, because flush may drop images and they must then be
    // readable from the file.
    if (!_writer->writeNode(node)) {
        return false;
    }
    bxVolumeDataCacheManager::self()->add(node);
    bxVolumeDataCacheManager::self()->flush();
    return true;
}

void bxOctreeBuilder::dumpLevelNodes() const
{
    for (size_t i = 0; i < _levels.size(); ++i) {
        const std::vector<Row>& rows = _levels[i].rows;
        std::cout << "height: " << i << " Z slabs: " << rows.size() << '\n';
        for (size_t j = 0; j < rows.size(); ++j) {
            std::cout << "z idx: " << j << " nodes: " << rows[j].size() << '\n';
            for (const bxRenderDataOctreeNode* node : rows[j]) {
                // Checks that a row's nodes start at the same z. An empty row never gets here, so
                // front() has a node.
                std::cout << (node->getBox().min.z == rows[j].front()->getBox().min.z ? "" : "z wrong!\n");
            }
        }
    }
    std::cout.flush();
}
