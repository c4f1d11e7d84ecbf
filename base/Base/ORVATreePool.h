#pragma once

#include <cstddef>

/// The memory of the tree nodes, which come and go in great numbers.
///
/// Released nodes wait for the next tree; their memory stays with the process. GUI thread only, like the trees.
class ORVATreePool
{
public:
    /// All nodes have the same size.
    static void* allocate(size_t size);
    static void release(void* node);
};
