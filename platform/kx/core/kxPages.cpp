/*
 * Holds voxel memory in one list ordered by last use and frees unused pages from its oldest end
 * once the total exceeds the limit. A new page starts with one use; if it is added to an
 * ImagePages it stays findable at zero uses until it is dropped, otherwise its last release frees
 * it. Pages in use are never dropped, so the total can exceed the limit.
 */
#include "kxPages.h"

#include "kxMemory.h"

namespace kx {

PageCache& PageCache::get()
{
    static PageCache* const cache = new PageCache; // images may outlive static objects
    return *cache;
}

void PageCache::setLimit(KXint64 bytes)
{
    _limit = bytes;
    makeRoom();
}

void PageCache::clear()
{
    for (Page* page = _oldest; page;) {
        // Read before drop, which deletes the page.
        Page* const next = page->newer;
        if (!page->uses)
            drop(*page);
        page = next;
    }
}

Page* PageCache::create(size_t size)
{
    // Counted before the allocation, so makeRoom frees enough for the new page too: with a limit
    // of 100 and 90 held, a page of 20 makes 110, and at least 10 must go.
    _size += KXint64(size);
    makeRoom();
    void* const voxels = Memory::allocateMemory(size, KX_MEMORY_RETURN_NULL);
    if (!voxels) {
        _size -= KXint64(size);
        return nullptr;
    }
    Page* const page = new Page;
    page->voxels = voxels;
    page->size = size;
    page->uses = 1;
    link(*page);
    return page;
}

void PageCache::use(Page& page)
{
    ++page.uses;
    page.isSpent = false;
    if (_newest != &page) {
        unlink(page);
        link(page);
    }
}

void PageCache::release(Page& page)
{
    if (--page.uses > 0)
        return;
    if (!page.image) {
        drop(page);
        return;
    }
    // A spent page moves to the oldest end, where makeRoom looks first. As it is not the oldest
    // itself, _oldest remains valid after unlink.
    if (page.isSpent && _oldest != &page) {
        unlink(page);
        page.older = nullptr;
        page.newer = _oldest;
        _oldest->older = &page;
        _oldest = &page;
    }
    if (_size > _limit)
        makeRoom();
}

void PageCache::link(Page& page)
{
    page.older = _newest;
    page.newer = nullptr;
    (_newest ? _newest->newer : _oldest) = &page;
    _newest = &page;
}

void PageCache::unlink(Page& page)
{
    (page.newer ? page.newer->older : _newest) = page.older;
    (page.older ? page.older->newer : _oldest) = page.newer;
}

void PageCache::drop(Page& page)
{
    // The image's entry goes first, so find cannot return a deleted page.
    if (page.image) {
        page.image->_pages.erase(page.number);
        page.image->_size -= page.size;
    }
    unlink(page);
    _size -= KXint64(page.size);
    Memory::freeMemory(page.voxels);
    delete &page;
}

void PageCache::makeRoom()
{
    for (Page* page = _oldest; page && _size > _limit;) {
        Page* const next = page->newer;
        if (!page->uses)
            drop(*page);
        page = next;
    }
}

Page* ImagePages::find(KXint64 number) const
{
    const auto at = _pages.find(number);
    return at == _pages.end() ? nullptr : at->second;
}

void ImagePages::add(KXint64 number, Page& page)
{
    page.image = this;
    page.number = number;
    _pages[number] = &page;
    _size += page.size;
}

void ImagePages::clear()
{
    // The map is emptied and each page detached before drop, which would otherwise erase entries
    // during the loop. Pages in use survive and are freed by their last release.
    const auto pages = std::move(_pages);
    _pages.clear();
    _size = 0;
    for (const auto& entry : pages) {
        entry.second->image = nullptr;
        if (!entry.second->uses)
            PageCache::get().drop(*entry.second);
    }
}

} // namespace kx
