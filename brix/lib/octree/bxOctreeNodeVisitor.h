#pragma once

#include <deque>

// The orders in which a tree is walked. A visitor overrides visit, or postVisit for the way back, and calls traverse.

/// Decides whether a walk goes on below a node.
template <class NodePointer> class bxRecurseChecker
{
public:
    virtual ~bxRecurseChecker() = default;
    virtual bool shouldRecurse(NodePointer) { return true; }
};

template <class NodePointer, class Accessor> class bxRandomRecurseChecker
{
public:
    virtual ~bxRandomRecurseChecker() = default;
    virtual bool shouldRecurse(Accessor&, NodePointer) { return true; }
};

template <class NodePointer, class Accessor = NodePointer, class Checker = bxRecurseChecker<NodePointer>>
class bxDepthFirstOctreeNodeVisitor
{
public:
    virtual ~bxDepthFirstOctreeNodeVisitor() = default;
    virtual void visit(Accessor) {}
    virtual void postVisit(Accessor) {}

    void traverse(NodePointer node)
    {
        visit(node);
        if (node->hasChildren() && _checker.shouldRecurse(node)) {
            int child = 0;
            do {
                traverse(node->getChild(child));
            } while (++child < 8 && _continue);
        }
        postVisit(node);
    }

protected:
    Checker _checker;
    bool _continue = true; ///< clear it to end the walk
};

/// Depth first, handing an accessor of the caller's to every call.
template <class NodePointer, class Accessor, class Checker = bxRandomRecurseChecker<NodePointer, Accessor>>
class bxDepthFirstOctreeNodeRandomVisitor
{
public:
    virtual ~bxDepthFirstOctreeNodeRandomVisitor() = default;
    virtual void visit(Accessor&, NodePointer) {}
    virtual void postVisit(Accessor&, NodePointer) {}

    void traverse(Accessor& accessor, NodePointer node)
    {
        visit(accessor, node);
        if (node->hasChildren() && _checker.shouldRecurse(accessor, node)) {
            for (int child = 0; child < 8; ++child) {
                traverse(accessor, node->getChild(child));
            }
        }
        postVisit(accessor, node);
    }

protected:
    Checker _checker;
};

template <class NodePointer, class Accessor = NodePointer, class Checker = bxRecurseChecker<NodePointer>>
class bxLevelOrderOctreeNodeVisitor
{
public:
    /// The checker stays the caller's. Without one the walk goes everywhere.
    explicit bxLevelOrderOctreeNodeVisitor(Checker* checker = nullptr) : _checker(checker) {}
    virtual ~bxLevelOrderOctreeNodeVisitor() = default;
    virtual void visit(Accessor node) = 0;
    virtual void postVisit(Accessor node) = 0;

    void traverse(NodePointer start)
    {
        for (std::deque<NodePointer> queue{start}; !queue.empty() && _continue; queue.pop_front()) {
            const NodePointer node = queue.front();
            visit(node);
            if (node->hasChildren() && (!_checker || _checker->shouldRecurse(node))) {
                for (int child = 0; child < 8; ++child) {
                    queue.push_back(node->getChild(child));
                }
            }
            postVisit(node);
        }
    }

protected:
    Checker* _checker;
    bool _continue = true; ///< clear it to end the walk
};
