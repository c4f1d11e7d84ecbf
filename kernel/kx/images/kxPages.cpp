#include "kxPages.h"

#include "kxSystemInfo.h"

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
    makeRoom(_limit);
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
    makeRoom(_limit);
    Page* page = takeSparePage(size);
    // Spare pages of other sizes make way for a new one.
    freeSparePages(std::min(_limit - _size, page ? _spareSize : _spareSize - KXint64(size)));
    if (!page) {
        leaveMemoryToOthers(size);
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
    page.chances = 0;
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
    if (!page.image || (page.isSpent && _spentSize > std::max(_limit / 4, KXint64(page.size)))) {
        drop(page);
    } else if (page.isSpent && _oldest != &page) {
        unlink(page);
        page.older = nullptr;
        page.newer = _oldest;
        _oldest->older = &page;
        _oldest = &page;
    }
    makeRoom(_limit);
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
        page.image->remove(page);
    }
    unlink(page);
    _size -= KXint64(page.size);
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

void PageCache::leaveMemoryToOthers(size_t growth)
{
    constexpr size_t bytesBetweenLooks = 32 << 20;
    _growth += growth;
    if (_growth < bytesBetweenLooks) {
        return;
    }
    _growth = 0;
    if (!SystemInfo::hasFreeMemory(8 * bytesBetweenLooks)) {
        makeRoom(_size / 2);
        freeSparePages(0);
    }
}

void PageCache::makeRoom(KXint64 limit)
{
    for (Page* page = _oldest; page && _size > limit;) {
        Page* const next = page->newer;
        if (!page->uses && page->chances > 0 && next) {
            --page->chances;
            unlink(*page);
            link(*page);
        } else if (!page->uses) {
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
    Page* page = _table.empty() ? nullptr : _table[size_t(number) & (_table.size() - 1)];
    while (page && page->number != number) {
        page = page->nextInTable;
    }
    return page;
}

Page& ImagePages::add(KXint64 number, Page& page)
{
    if (Page* const known = find(number)) {
        return *known;
    }
    if (_numPages == _table.size()) {
        grow();
    }
    page.image = this;
    page.number = number;
    page.nextInTable = std::exchange(chainOf(number), &page);
    ++_numPages;
    _size += page.size;
    return page;
}

void ImagePages::grow()
{
    std::vector<Page*> former(std::max<size_t>(4 * _table.size(), 16));
    former.swap(_table);
    for (Page* page : former) {
        while (page) {
            Page* const next = page->nextInTable;
            page->nextInTable = std::exchange(chainOf(page->number), page);
            page = next;
        }
    }
}

void ImagePages::remove(Page& page)
{
    Page** at = &chainOf(page.number);
    while (*at != &page) {
        at = &(*at)->nextInTable;
    }
    *at = page.nextInTable;
    page.image = nullptr;
    _size -= page.size;
    if (--_numPages == 0) {
        _table = {};
    }
}

void ImagePages::clear()
{
    for (Page* page : std::exchange(_table, {})) {
        while (page) {
            Page* const next = page->nextInTable;
            page->image = nullptr;
            if (!page->uses) {
                PageCache::get().drop(*page);
            }
            page = next;
        }
    }
    _numPages = 0;
    _size = 0;
}

} // namespace kx
