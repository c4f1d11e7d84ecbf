#include "ORVATreePool.h"

#include <new>

namespace {

constexpr size_t nodesPerBlock = 4096;

struct ReleasedNode {
    ReleasedNode* next;
};

ReleasedNode* releasedNodes = nullptr;
char* unusedNodes = nullptr;
char* unusedNodesEnd = nullptr;

} // namespace

void* ORVATreePool::allocate(size_t size)
{
    if (releasedNodes) {
        void* const node = releasedNodes;
        releasedNodes = releasedNodes->next;
        return node;
    }
    if (unusedNodes == unusedNodesEnd) {
        unusedNodes = static_cast<char*>(::operator new(nodesPerBlock * size));
        unusedNodesEnd = unusedNodes + nodesPerBlock * size;
    }
    void* const node = unusedNodes;
    unusedNodes += size;
    return node;
}

void ORVATreePool::release(void* node)
{
    releasedNodes = new (node) ReleasedNode{releasedNodes};
}
