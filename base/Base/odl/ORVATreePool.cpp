#include "ORVATreePool.h"

#include <cstdint>
#include <cstdlib>
#include <new>
#include <sys/mman.h>
#include <utility>

#ifdef __SANITIZE_ADDRESS__

// The sanitizer watches single allocations.
void* ORVATreePool::allocate()
{
    return ::operator new(pieceSize);
}

void ORVATreePool::release(void* piece)
{
    ::operator delete(piece);
}

#else

namespace {

/// One large page of the system.
constexpr size_t blockSize = 2 << 20;
/// Getting memory from the system takes longer than filling it, so this many empty blocks wait for the next tree.
constexpr size_t mostEmptyBlocks = 4;

struct ReleasedPiece
{
    ReleasedPiece* next;
};

/// Lies in its own first piece. A block that is empty again is filled from its beginning, in the order of addresses.
struct PoolBlock
{
    /// The blocks with room form a ring.
    PoolBlock* previous;
    PoolBlock* next;
    ReleasedPiece* released;
    /// Behind this nothing is used.
    char* end;
    size_t pieceCount;

    char* begin() { return reinterpret_cast<char*>(this) + ORVATreePool::pieceSize; }
    bool isFull() { return !released && end == reinterpret_cast<char*>(this) + blockSize; }
};

static_assert(sizeof(PoolBlock) <= ORVATreePool::pieceSize);

PoolBlock* roomyBlocks = nullptr;
size_t emptyBlocks = 0;
bool hadFirstBlock = false;

void linkBlock(PoolBlock* block)
{
    block->next = roomyBlocks ? roomyBlocks : block;
    block->previous = roomyBlocks ? roomyBlocks->previous : block;
    block->next->previous = block;
    block->previous->next = block;
    roomyBlocks = block;
}

void unlinkBlock(PoolBlock* block)
{
    block->previous->next = block->next;
    block->next->previous = block->previous;
    if (roomyBlocks == block) {
        roomyBlocks = block->next == block ? nullptr : block->next;
    }
    block->next = nullptr;
}

PoolBlock* newBlock()
{
    void* const memory = std::aligned_alloc(blockSize, blockSize);
    if (!memory) {
        throw std::bad_alloc();
    }
    // Whoever has filled one block will fill the next: one page fault for it instead of 512.
    if (std::exchange(hadFirstBlock, true)) {
        madvise(memory, blockSize, MADV_HUGEPAGE);
    }
    auto* const block = new (memory) PoolBlock{};
    block->end = block->begin();
    ++emptyBlocks;
    return block;
}

} // namespace

void* ORVATreePool::allocate()
{
    if (!roomyBlocks) {
        linkBlock(newBlock());
    }
    PoolBlock* const block = roomyBlocks;
    void* piece = block->released;
    if (piece) {
        block->released = block->released->next;
    } else {
        piece = block->end;
        block->end += pieceSize;
    }
    emptyBlocks -= block->pieceCount == 0;
    ++block->pieceCount;
    if (block->isFull()) {
        unlinkBlock(block);
    }
    return piece;
}

void ORVATreePool::release(void* piece)
{
    auto* const block = reinterpret_cast<PoolBlock*>(reinterpret_cast<uintptr_t>(piece) & ~(blockSize - 1));
    block->released = new (piece) ReleasedPiece{block->released};
    if (!block->next) {
        linkBlock(block);
    }
    if (--block->pieceCount > 0) {
        return;
    }
    block->released = nullptr;
    block->end = block->begin();
    if (emptyBlocks < mostEmptyBlocks) {
        ++emptyBlocks;
    } else {
        unlinkBlock(block);
        std::free(block);
    }
}

#endif
