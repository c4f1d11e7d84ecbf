#include "ORVATreeChildren.h"

#include "ORVATreePool.h"

#include <algorithm>
#include <cstdlib>
#include <new>

namespace {

constexpr size_t listHeader = 2 * sizeof(uint32_t);
/// What fits into a piece of the pool; most nodes do not have more.
constexpr size_t shortList = (ORVATreePool::pieceSize - listHeader) / sizeof(ORVATree*);

} // namespace

void ORVATreeChildren::reserve(size_t count)
{
    if (_block && count <= _block->capacity) {
        return;
    }
    const size_t capacity = std::max(count, shortList);
    void* const memory =
        capacity == shortList ? ORVATreePool::allocate() : std::malloc(listHeader + capacity * sizeof(ORVATree*));
    if (!memory) {
        throw std::bad_alloc();
    }
    auto* const block = new (memory) Block;
    block->capacity = static_cast<uint32_t>(capacity);
    block->size = static_cast<uint32_t>(size());
    std::copy(begin(), end(), block->nodes);
    clear();
    _block = block;
}

void ORVATreeChildren::clear()
{
    if (_block && _block->capacity == shortList) {
        ORVATreePool::release(_block);
    } else {
        std::free(_block);
    }
    _block = nullptr;
}

void ORVATreeChildren::removeAt(size_t index)
{
    std::copy(begin() + index + 1, end(), mutableBegin() + index);
    --_block->size;
}
