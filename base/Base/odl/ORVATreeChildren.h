#pragma once

#include "ORVABaseExport.h"

#include <cstddef>
#include <cstdint>

class ORVATree;

/// The children of a node, in order. Only the node itself changes them and counts their references.
class ORVABASE_EXPORT ORVATreeChildren
{
public:
    using const_iterator = ORVATree* const*;

    ORVATreeChildren() = default;
    ORVATreeChildren(const ORVATreeChildren&) = delete;
    ORVATreeChildren& operator=(const ORVATreeChildren&) = delete;
    ~ORVATreeChildren() { clear(); }

    const_iterator begin() const { return _block ? _block->nodes : nullptr; }
    const_iterator end() const { return _block ? _block->nodes + _block->size : nullptr; }
    size_t size() const { return _block ? _block->size : 0; }
    bool empty() const { return size() == 0; }
    ORVATree* operator[](size_t index) const { return _block->nodes[index]; }
    ORVATree* front() const { return _block->nodes[0]; }
    ORVATree* back() const { return _block->nodes[_block->size - 1]; }

private:
    friend class ORVATree;
    friend class ORVATreeReader;

    struct Block
    {
        uint32_t size;
        uint32_t capacity;
        ORVATree* nodes[1];
    };

    ORVATree** mutableBegin() { return _block ? _block->nodes : nullptr; }
    ORVATree** mutableEnd() { return mutableBegin() + size(); }
    void append(ORVATree* node)
    {
        if (!_block || _block->size == _block->capacity) {
            reserve(size() * 2);
        }
        _block->nodes[_block->size++] = node;
    }
    void removeAt(size_t index);
    void reserve(size_t count);
    void clear();
    void swap(ORVATreeChildren& other)
    {
        Block* const block = _block;
        _block = other._block;
        other._block = block;
    }

    Block* _block = nullptr;
};
