#pragma once

#include <cstddef>

/// The memory of the tree nodes and of their short lists of children, which come and go in great numbers.
///
/// GUI thread only, like the trees.
class ORVATreePool
{
public:
    /// Every piece has this size.
    static constexpr size_t pieceSize = 64;

    static void* allocate();
    static void release(void* piece);
};
