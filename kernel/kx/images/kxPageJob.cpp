#include "kxPageJob.h"

#include "kxHost.h"
#include "kxModuleError.h"
#include "kxTileCopy.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <thread>
#include <utility>

namespace kx {

namespace {
thread_local bool isFinishing = false;
}

bool PageJob::canWait()
{
    return !isFinishing;
}

PageJob::PageJob(
    BaseOp& module, int output, int dataType, const SubImgBox& box, SubImg* subImgs, std::pmr::memory_resource* memory)
    : _module(module), _output(output), _out(subImgs), _inputs(subImgs + 1),
      _lent(size_t(module.getInputNum()), memory), _parts(memory)
{
    for (size_t i = 0; i <= _lent.size(); ++i) {
        subImgs[i].setOutOfDate();
        subImgs[i].setData(nullptr);
        subImgs[i].setMinVoxelValue(0);
        subImgs[i].setMaxVoxelValue(255);
    }
    _out->setDataType(dataType);
    _out->setBox(box);
}

void PageJob::planInput(int i, const PagedImg* image)
{
    SubImg& in = input(i);
    in.setDataType(_out->getDataType());
    in.setBox(_module.calcInSubImageBox(i, _out->getBox(), _output));
    if (image) {
        in.setMinVoxelValue(image->getMinVoxelValue());
        in.setMaxVoxelValue(image->getMaxVoxelValue());
    }
    _module.calcInSubImageProps(i, &in, _output);
}

void PageJob::setInput(int i, PageUse page)
{
    input(i).setData(page->voxels);
    _lent[size_t(i)] = std::move(page);
}

void PageJob::setInputRegion(int i, PageUse buffer, const SubImgBox& region)
{
    setInput(i, std::move(buffer));
    if (region != input(i).getBox()) {
        _parts.push_back({i, PageUse(), SubImgBox(), region, 0});
    }
}

void PageJob::addInputPart(int i, PageUse page, const SubImgBox& pageBox, const SubImgBox& region, int dataType)
{
    // Not with intersect(), whose entry in the trace costs as much as all else here.
    const SubImgBox part(
        ImageVector::componentMax(region.first, pageBox.first), ImageVector::componentMin(region.last, pageBox.last));
    _parts.push_back({i, std::move(page), pageBox, part, dataType});
}

void PageJob::copyParts()
{
    for (const Part& part : _parts) {
        SubImg& in = input(part.input);
        if (part.page) {
            const TileCopy copy(part.dataType, in.getDataType(), TScaleShiftData());
            copy.copy(part.page->voxels, part.pageBox, in.getData(), in.getBox(), part.region);
        } else {
            std::memset(in.getData(), 0, size_t(in.getNumVoxels()) * size_t(in.getVoxelByteSize()));
        }
    }
    _arePartsCopied = true;
}

bool PageJob::createPage()
{
    _page = PageUse::create(size_t(_out->getNumVoxels()) * size_t(_out->getVoxelByteSize()));
    if (_page) {
        _out->setData(_page->voxels);
    }
    return bool(_page);
}

KXint64 PageJob::getBytes() const
{
    size_t bytes = _page->size;
    for (const PageUse& page : _lent) {
        bytes += page && !page->image ? page->size : 0;
    }
    return KXint64(bytes);
}

bool PageJob::hasUnfinishedInputs() const
{
    const auto isUnfinished = [](const PageUse& page) { return page && page->state != PageState::Finished; };
    return (!_parts.empty() && !_arePartsCopied) || std::any_of(_lent.begin(), _lent.end(), isUnfinished);
}

const BaseOp* PageJob::finishInputs(const ThreadInfo& thread)
{
    for (const PageUse& page : _lent) {
        if (const BaseOp* const leftOff = page ? finish(*page, thread) : nullptr) {
            return leftOff;
        }
    }
    if (_parts.empty() || _arePartsCopied) {
        return nullptr;
    }
    for (const Part& part : _parts) {
        if (const BaseOp* const leftOff = part.page ? finish(*part.page, thread) : nullptr) {
            return leftOff;
        }
    }
    copyParts();
    return nullptr;
}

const BaseOp* PageJob::finish(Page& page, const ThreadInfo& thread)
{
    const int turnsAwake = 500;
    for (int turn = 0;; ++turn) {
        PageState state = page.state;
        if (state == PageState::Finished) {
            return nullptr;
        }
        if (state == PageState::Planned && page.state.compare_exchange_strong(state, PageState::Taken)) {
            return page.job->finishTaken(thread);
        }
        // Another thread is at it. A page is only ever waited for by those that are made of it, so it will get done.
        if (Host::getDefaultHost().isHostDue()) {
            return &page.job->_module;
        }
        if (turn < turnsAwake) {
            std::this_thread::yield();
        } else {
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
    }
}

const BaseOp* PageJob::finishTaken(const ThreadInfo& thread)
{
    struct Outcome
    {
        ~Outcome()
        {
            isFinishing = false;
            page.state = state;
        }
        Page& page;
        PageState state;
    } outcome{*_page, PageState::Planned};
    if (const BaseOp* const leftOff = finishInputs(thread)) {
        return leftOff;
    }
    Host& host = Host::getDefaultHost();
    if (host.wasStopTold()) {
        return &_module;
    }
    isFinishing = true;
    run(thread);
    outcome.state = PageState::Finished;
    return host.isHostDue() ? &_module : nullptr;
}

void PageJob::run(const ThreadInfo& thread)
{
    callModule(_module, [&] { _module.calcOutSubImage(_out, _output, _inputs, thread); });
}

} // namespace kx
