/*
 * Gives each tree a root node from the start and counts the living trees. Constructing the visitor
 * is all it takes to log the nodes.
 */
#include "bxRenderDataOctree.h"

#include "bxLog.h"
#include "bxNodeVisitors.h"

namespace {

std::atomic<int> numOctrees{0};

} // namespace

int bxRenderDataOctree::getNumInstances()
{
    return numOctrees;
}

bxRenderDataOctree::bxRenderDataOctree() : _root(std::make_unique<bxRenderDataOctreeNode>())
{
    ++numOctrees;
}

bxRenderDataOctree::~bxRenderDataOctree()
{
    bxLogLine("bxRenderDataOctree::~bxRenderDataOctree()");
    --numOctrees;
}

void bxRenderDataOctree::verbose() const
{
    const bxVerboseVisitor visitor(getRoot());
}
