#pragma once

#include "kxBaseOp.h"
#include "kxPages.h"

#include <memory_resource>
#include <vector>

namespace kx {

/// One page that is being computed, with all that the module needs for it.
///
/// The kernel's thread prepares it. Any thread may finish it, together with the pages that it is made of: a thread that
/// pulls a page through a chain of modules waits for nobody, and reads what is still in its processor's cache.
class PageJob
{
public:
    /// `subImgs` may have been used before. They are one for the page and one for each input.
    PageJob(
        BaseOp& module, int output, int dataType, const SubImgBox& box, SubImg* subImgs,
        std::pmr::memory_resource* memory);

    SubImg& out() { return *_out; }
    SubImg& input(int i) { return _inputs[i]; }

    /// Asks the module what it needs of an input. `image` is null when there is none.
    void planInput(int i, const PagedImg* image);
    /// The page may be unfinished.
    void setInput(int i, PageUse page);
    /// An input that does not lie in one page as it stands is put together by whoever finishes the inputs: from the
    /// parts of pages that lie in `region`, with 0 around them.
    void setInputRegion(int i, PageUse buffer, const SubImgBox& region);
    void addInputPart(int i, PageUse page, const SubImgBox& pageBox, const SubImgBox& region, int dataType);

    bool createPage();
    Page& page() { return *_page; }
    /// Of the page and of copies that were made for it.
    KXint64 getBytes() const;

    bool hasUnfinishedInputs() const;
    /// Both give null when all is finished. Else the host is due or wants an end, and they left off at that module.
    const BaseOp* finishInputs(const ThreadInfo& thread);
    static const BaseOp* finish(Page& page, const ThreadInfo& thread);
    /// A module that asks the host while it computes a page may be asked for images itself. Then unfinished pages can't
    /// be waited for: they may need the very page that this thread is at.
    static bool canWait();

    /// Computes the page, whose inputs are finished.
    void run(const ThreadInfo& thread);

private:
    struct Part
    {
        int input;
        PageUse page; ///< none for what lies around the others
        SubImgBox pageBox, region;
        int dataType;
    };

    const BaseOp* finishTaken(const ThreadInfo& thread);
    void copyParts();

    BaseOp& _module;
    const int _output;
    SubImg* const _out;
    SubImg* const _inputs;
    std::pmr::vector<PageUse> _lent;
    std::pmr::vector<Part> _parts;
    bool _arePartsCopied = false;
    PageUse _page;
};

} // namespace kx
