#pragma once

#include "GlintExport.h"

#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>
#include <utility>
#include <vector>

/// Null when the system has no room for another such array.
GLINT_EXPORT void* gnAllocateLargePages(size_t bytes);
GLINT_EXPORT void gnFreeLargePages(void* memory, size_t bytes);

/// For arrays of millions of items. Their memory comes from the system in large pages, as touching small ones takes
/// longer than filling them, and goes back there at once.
///
/// When resize makes an array longer, the new items are left for the caller to construct, on several threads if he
/// likes. In an array that was empty they are zero bytes until then.
template <typename Item> class gnLargeArrayAllocator : public std::allocator<Item>
{
public:
    template <typename Other> struct rebind
    {
        using other = gnLargeArrayAllocator<Other>;
    };

    Item* allocate(size_t count)
    {
        const size_t bytes = bytesInLargePages(count);
        void* const memory = bytes ? gnAllocateLargePages(bytes) : std::calloc(count, sizeof(Item));
        return memory ? static_cast<Item*>(memory) : throw std::bad_alloc();
    }

    void deallocate(Item* items, size_t count)
    {
        const size_t bytes = bytesInLargePages(count);
        bytes ? gnFreeLargePages(items, bytes) : std::free(items);
    }

    template <typename Made> void construct(Made*) noexcept {}
    template <typename Made, typename... Arguments> void construct(Made* place, Arguments&&... arguments)
    {
        new (static_cast<void*>(place)) Made(std::forward<Arguments>(arguments)...);
    }

private:
    /// 0 for less than a page. The system places an array for large pages only if it fills them.
    static size_t bytesInLargePages(size_t count)
    {
        constexpr size_t page = 2 << 20;
        return count < page / sizeof(Item) ? 0 : (count * sizeof(Item) + page - 1) / page * page;
    }
};

template <typename Item> using gnLargeArray = std::vector<Item, gnLargeArrayAllocator<Item>>;
