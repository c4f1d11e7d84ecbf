/*
 * Walks over the octree that print, list, count or flag nodes. Each constructor sets up its
 * members and then calls traverse, which hands the nodes to visit, so results can be read from the
 * object at once. Because the walk runs inside the constructor, an override of visit in a class
 * derived from one of these would not be called.
 */
#pragma once

#include "bxOctreeNodeVisitor.h"
#include "bxRenderDataOctreeNode.h"

#include <vector>

// Each of these has walked the tree below its node when its constructor returns.

using bxNodeVisitor = bxDepthFirstOctreeNodeVisitor<bxRenderDataOctreeNode*>;
using bxConstNodeVisitor = bxDepthFirstOctreeNodeVisitor<const bxRenderDataOctreeNode*>;

class bxVerboseVisitor : public bxLevelOrderOctreeNodeVisitor<const bxRenderDataOctreeNode*>
{
public:
    explicit bxVerboseVisitor(const bxRenderDataOctreeNode* node) { traverse(node); }

    void visit(const bxRenderDataOctreeNode* node) override { node->verbose(); }
    void postVisit(const bxRenderDataOctreeNode*) override {}
};

/// Lists the nodes that meet the volume, level by level from the top.
class bxValidNodesVisitor : public bxLevelOrderOctreeNodeVisitor<bxRenderDataOctreeNode*>
{
public:
    explicit bxValidNodesVisitor(bxRenderDataOctreeNode* node) { traverse(node); }

    void visit(bxRenderDataOctreeNode* node) override
    {
        if (node->isInValidRgn()) {
            nodes.push_back(node);
        }
    }
    // The level-order base declares this pure virtual, so it has to be defined even without work
    // on the way back.
    void postVisit(bxRenderDataOctreeNode*) override {}

    std::vector<bxRenderDataOctreeNode*> nodes;
};

// Counts nodes by two independent properties. A root with eight leaves, three of them in the valid
// region, gives 9 nodes, 4 valid ones, 8 leaves and 3 valid leaves.
class bxCountNodesVisitor : public bxConstNodeVisitor
{
public:
    explicit bxCountNodesVisitor(const bxRenderDataOctreeNode* node) { traverse(node); }

    void visit(const bxRenderDataOctreeNode* node) override
    {
        ++numNodes;
        numValidNodes += node->isInValidRgn();
        numLeaves += !node->hasChildren();
        numValidLeaves += !node->hasChildren() && node->isInValidRgn();
    }

    int numNodes = 0;
    int numValidNodes = 0;
    int numLeaves = 0; ///< all without children, on any level
    int numValidLeaves = 0;
};

template <bool on> class bxNodeFlagVisitor : public bxNodeVisitor
{
public:
    // The mask has to be set in the initializer list, since the walk in the body already uses it.
    bxNodeFlagVisitor(bxRenderDataOctreeNode* node, uint32_t mask) : _mask(mask) { traverse(node); }

    void visit(bxRenderDataOctreeNode* node) override { node->setFlags(_mask, on); }

private:
    uint32_t _mask;
};

using bxSetNodeFlagVisitor = bxNodeFlagVisitor<true>;
using bxClearNodeFlagVisitor = bxNodeFlagVisitor<false>;

/// Marks a whole subtree as culled or as visible.
class bxCullNodeVisitor : public bxDepthFirstOctreeNodeRandomVisitor<bxRenderDataOctreeNode*, bxNodeAccessor>
{
public:
    bxCullNodeVisitor(bxRenderDataOctreeNode* node, bool cull) : _cull(cull)
    {
        bxNodeAccessor start(node);
        traverse(start, node);
    }

    void visit(bxNodeAccessor&, bxRenderDataOctreeNode* node) override
    {
        // The two flags are written as opposites on every node of the subtree. bxFrustumNodeCuller
        // relies on this when it reads them from the top node alone and skips the walk.
        node->setFlags(bxNodeFlag::culled, _cull);
        node->setFlags(bxNodeFlag::subtreeVisible, !_cull);
    }

private:
    bool _cull;
};
