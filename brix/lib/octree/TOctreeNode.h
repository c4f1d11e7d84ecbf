#pragma once

#include <array>
#include <cstdint>
#include <memory>

/// Where nodes get their children from.
struct bxPooledNodeAllocator
{
    static bxPooledNodeAllocator& instance()
    {
        static bxPooledNodeAllocator allocator;
        return allocator;
    }

    template <class Node> std::unique_ptr<Node> allocate() { return std::make_unique<Node>(); }
};

/// A box of voxels with its data and its eight halves, all or none, which it owns. Node derives from it.
///
/// Depth counts from the root and level from the leaves. Boxes are in the voxels of the leaves on every level.
template <class Node, class NodePointer, class Data, class Box, class Tuple, class Allocator> class TOctreeNode
{
public:
    static constexpr int numChildren = 8;

    virtual ~TOctreeNode() = default;

    Data& getData() { return _data; }
    const Data& getData() const { return _data; }

    NodePointer getParent() const { return _parent; }
    /// Bits 0, 1 and 2 of the index choose the upper half in x, y and z.
    NodePointer getChild(int index) const { return _children[index].get(); }
    bool hasChildren() const { return _children[0] != nullptr; }

    const Box& getBox() const { return _box; }
    /// The part of the box that the volume fills; all zero when there is none.
    const Box& getValidBox() const { return _validBox; }
    void setValidBox(const Box& box) { _validBox = box; }

    int getDepth() const { return _depth; }
    int getLevel() const { return _level; }
    /// 2^level: the width of one voxel of the node's image.
    int getStep() const { return 1 << _level; }
    void setDepthAndLevel(int depth, int level)
    {
        _depth = uint8_t(depth);
        _level = uint8_t(level);
    }

    Box getChildBox(int index) const
    {
        const Tuple middle = Tuple::midpoint(_box.min, _box.max);
        Box box = _box;
        for (int axis = 0; axis < 3; ++axis) {
            (index >> axis & 1 ? box.min : box.max)[axis] = middle[axis];
        }
        return box;
    }

    /// Nothing happens to a node that has them.
    void createChildren()
    {
        if (hasChildren()) {
            return;
        }
        std::array<std::unique_ptr<Node>, numChildren> children;
        for (int i = 0; i < numChildren; ++i) {
            children[i] = Allocator::instance().template allocate<Node>();
            children[i]->_parent = static_cast<NodePointer>(this);
            children[i]->setBox(getChildBox(i));
        }
        _children = std::move(children);
    }

protected:
    void setBox(const Box& box) { _box = box; }

private:
    NodePointer _parent = nullptr;
    Box _box;
    Box _validBox;
    std::array<std::unique_ptr<Node>, numChildren> _children;
    uint8_t _depth = 0;
    uint8_t _level = 0;
    Data _data;
};

/// A node pointer by the name of what may be done through it. It converts from and to the pointer.
template <class NodePointer> class TNodeReadAccessor
{
public:
    TNodeReadAccessor(NodePointer node = nullptr) : _node(node) {}

    operator NodePointer() const { return _node; }
    NodePointer operator->() const { return _node; }
    auto& operator*() const { return *_node; }
    auto getImage() const { return _node->getData().getImage(); }

private:
    NodePointer _node;
};

template <class NodePointer> using TNodeWriteAccessor = TNodeReadAccessor<NodePointer>;
template <class NodePointer> using TNodeRandomWriteAccessor = TNodeReadAccessor<NodePointer>;
