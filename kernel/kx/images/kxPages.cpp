#include "kxPages.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <utility>

namespace kx {

namespace {

constexpr size_t cacheLine = 64;

Page* allocatePage(size_t size, size_t margin)
{
    auto page = std::make_unique<Page>();
    if (posix_memalign(&page->block, cacheLine, size + 2 * margin) != 0) {
        return nullptr;
    }
    page->voxels = static_cast<char*>(page->block) + margin;
    page->size = size;
    return page.release();
}

} // namespace

PageCache& PageCache::get()
{
    static PageCache* const cache = new PageCache; // images may outlive static objects
    return *cache;
}

void PageCache::setLimit(KXint64 bytes)
{
    _limit = bytes;
    makeRoom();
    freeSparePages(_limit - _size);
}

void PageCache::clear()
{
    for (Page* page = _oldest; page;) {
        Page* const next = page->newer;
        if (!page->uses) {
            drop(*page);
        }
        page = next;
    }
    freeSparePages(0);
    // The table's own memory too, which would look like the leak of whoever made it grow.
    _sparePages = decltype(_sparePages)();
}

Page* PageCache::create(size_t size)
{
    _size += KXint64(size);
    makeRoom();
    Page* page = takeSparePage(size);
    // Spare pages of other sizes make way for a new one.
    freeSparePages(std::min(_limit - _size, page ? _spareSize : _spareSize - KXint64(size)));
    if (!page) {
        page = allocatePage(size, _hasMargins ? cacheLine : 0);
    }
    if (!page) {
        _size -= KXint64(size);
        return nullptr;
    }
    page->uses = 1;
    link(*page);
    return page;
}

void PageCache::use(Page& page)
{
    if (page.uses++ == 0 && page.isSpent) {
        _spentSize -= KXint64(page.size);
    }
    page.isSpent = false;
    if (_newest != &page) {
        unlink(page);
        link(page);
    }
}

void PageCache::release(Page& page)
{
    if (--page.uses > 0) {
        return;
    }
    if (page.isSpent) {
        _spentSize += KXint64(page.size);
    }
    if (!page.image || (page.isSpent && _spentSize > _limit / 4)) {
        drop(page);
    } else if (page.isSpent && _oldest != &page) {
        unlink(page);
        page.older = nullptr;
        page.newer = _oldest;
        _oldest->older = &page;
        _oldest = &page;
    }
    makeRoom();
    freeSparePages(_limit - _size);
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
    if (page.image) {
        page.image->_pages.erase(page.number);
        page.image->_size -= page.size;
    }
    unlink(page);
    _size -= KXint64(page.size);
    page.image = nullptr;
    if (std::exchange(page.isSpent, false)) {
        _spentSize -= KXint64(page.size);
    }
    _sparePages[page.size].push_back(&page);
    _spareSize += KXint64(page.size);
}

Page* PageCache::takeSparePage(size_t size)
{
    const auto pages = _sparePages.find(size);
    if (pages == _sparePages.end()) {
        return nullptr;
    }
    Page* const page = pages->second.back();
    pages->second.pop_back();
    if (pages->second.empty()) {
        _sparePages.erase(pages);
    }
    _spareSize -= KXint64(size);
    return page;
}

void PageCache::freeSparePages(KXint64 bytesToKeep)
{
    while (_spareSize > bytesToKeep && !_sparePages.empty()) {
        const std::unique_ptr<Page> page(takeSparePage(_sparePages.begin()->first));
        std::free(page->block);
    }
}

void PageCache::makeRoom()
{
    for (Page* page = _oldest; page && _size > _limit;) {
        Page* const next = page->newer;
        if (!page->uses) {
            drop(*page);
        }
        page = next;
    }
}

ImagePages::~ImagePages()
{
    clear();
    PageCache::get().freeSparePages(0);
}

Page* ImagePages::find(KXint64 number) const
{
    const auto at = _pages.find(number);
    return at == _pages.end() ? nullptr : at->second;
}

Page& ImagePages::add(KXint64 number, Page& page)
{
    const auto [entry, isNew] = _pages.try_emplace(number, &page);
    if (isNew) {
        page.image = this;
        page.number = number;
        _size += page.size;
    }
    return *entry->second;
}

void ImagePages::clear()
{
    const auto pages = std::move(_pages);
    _pages.clear();
    _size = 0;
    for (const auto& entry : pages) {
        entry.second->image = nullptr;
        if (!entry.second->uses) {
            PageCache::get().drop(*entry.second);
        }
    }
}

} // namespace kx
