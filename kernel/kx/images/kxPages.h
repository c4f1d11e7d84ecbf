#pragma once

#include "kxTypeDefs.h"

#include <cstddef>
#include <unordered_map>
#include <vector>

namespace kx {

class ImagePages;

/// The voxels of one page. The cache owns it; a PageUse keeps it from being dropped.
struct Page
{
    void* block = nullptr;
    void* voxels = nullptr; ///< in the block, at the start of a line of the processor's cache
    size_t size = 0;
    int uses = 0;
    bool isSpent = false;        ///< nobody is likely to ask for it again, see PageCache
    int chances = 0;             ///< how often it may stay when it is the oldest, see PageCache
    ImagePages* image = nullptr; ///< null once the image has forgotten the page
    KXint64 number = 0;
    Page* nextInTable = nullptr;
    Page* newer = nullptr;
    Page* older = nullptr;
};

/// All pages of the process in the order of their last use. Over the limit the oldest go, and half of all when the
/// system runs out of memory.
///
/// A page that was only needed on the way of a whole volume is spent: it counts as old once it is released, and such
/// pages get a quarter of the limit at most, or there is but one. So a large volume passes through a chain of modules
/// in the same few pages of memory, which stay in the processor's own cache.
///
/// A page that was computed before anybody wanted it has chances: it outlives what passes through the cache meanwhile,
/// which may be several times the limit.
///
/// Dropped pages are kept for the next ones of their size, within the same limit: memory that comes fresh from the
/// system costs as much time as a simple filter, and after a change of a parameter the same sizes are needed again.
class PageCache
{
public:
    static PageCache& get();

    void setLimit(KXint64 bytes);
    KXint64 getLimit() const { return _limit; }
    KXint64 getSize() const { return _size; }
    void setMargins(bool on) { _hasMargins = on; }
    /// Drops all pages that are not in use and gives their memory back.
    void clear();

    /// Null when there is no memory. In use once; belongs to no image yet.
    Page* create(size_t size);
    void use(Page& page);
    void release(Page& page);

private:
    friend class ImagePages;

    void link(Page& page);
    void unlink(Page& page);
    void drop(Page& page);
    void makeRoom(KXint64 limit);
    void leaveMemoryToOthers(size_t growth);
    /// Null when there is none of that size.
    Page* takeSparePage(size_t size);
    void freeSparePages(KXint64 bytesToKeep);

    bool _hasMargins = true;
    KXint64 _limit = 1000000 * KXint64(1024);
    KXint64 _size = 0;
    KXint64 _spentSize = 0; ///< of the spent pages that are not in use
    Page* _newest = nullptr;
    Page* _oldest = nullptr;
    std::unordered_map<size_t, std::vector<Page*>> _sparePages; ///< by size; no list is empty
    KXint64 _spareSize = 0;
    size_t _growth = 0; ///< in new pages, since the last look at the system's memory
};

/// The computed pages of one image.
class ImagePages
{
public:
    ImagePages() = default;
    ~ImagePages();
    ImagePages(const ImagePages&) = delete;
    ImagePages& operator=(const ImagePages&) = delete;

    Page* find(KXint64 number) const;
    /// Gives the page of that number: another one when the host has asked for it meanwhile.
    Page& add(KXint64 number, Page& page);
    void remove(Page& page);
    /// Pages in use live on until they are released.
    void clear();
    KXuint64 getSize() const { return _size; }

private:
    Page*& chainOf(KXint64 number) { return _table[size_t(number) & (_table.size() - 1)]; }
    void grow();

    /// By the last bits of their numbers; empty without pages. A table from the library asks for memory for each page,
    /// which took half of the time that the kernel's thread needs for one while the others wait.
    std::vector<Page*> _table;
    size_t _numPages = 0;
    KXuint64 _size = 0;
};

/// Keeps a page while it lives.
class PageUse
{
public:
    PageUse() = default;
    explicit PageUse(Page* page) : _page(page)
    {
        if (page) {
            PageCache::get().use(*page);
        }
    }
    PageUse(PageUse&& other) noexcept : _page(other._page) { other._page = nullptr; }
    PageUse& operator=(PageUse&& other) noexcept
    {
        Page* const page = other._page;
        other._page = _page;
        _page = page;
        return *this;
    }
    ~PageUse()
    {
        if (_page) {
            PageCache::get().release(*_page);
        }
    }
    /// A new page, empty when there is no memory.
    static PageUse create(size_t size)
    {
        PageUse use;
        use._page = PageCache::get().create(size);
        return use;
    }

    explicit operator bool() const { return _page; }
    Page* operator->() const { return _page; }
    Page& operator*() const { return *_page; }

private:
    Page* _page = nullptr;
};

} // namespace kx
