#include "kxImageRequest.h"

#include "kxErrorOutput.h"
#include "kxHost.h"
#include "kxModuleError.h"
#include "kxPageJob.h"
#include "kxTileCopy.h"
#include "kxTraceBuffer.h"
#include "kxWorkers.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <memory_resource>
#include <utility>

namespace kx {

namespace {

/// Pages in use can't be dropped, so each step of a request gets a small part of the cache's limit.
KXint64 bytesInUseAtOnce()
{
    return PageCache::get().getLimit() / 8;
}

/// For each thread what fits into its processor's cache, and a page at least.
size_t numPagesAtOnce(const PagedImg& image)
{
    const KXint64 threads = Host::getDefaultHost().getMaxNumThreads();
    if (threads == 1) {
        return 1;
    }
    const KXint64 bytesForThread = 256 * 1024, mostForThread = 16;
    const KXint64 pageBytes = image.getPageExt().componentProduct() * KXSizeOf(image.getDataType());
    const KXint64 wanted = threads * std::clamp<KXint64>(bytesForThread / pageBytes, 1, mostForThread);
    return size_t(std::clamp<KXint64>(bytesInUseAtOnce() / pageBytes, 1, wanted));
}

bool hasVoxels(const ImageVector& extent)
{
    return ImageVector::componentMin(extent, ImageVector(1)) == ImageVector(1);
}

/// What a module must not say about an image with voxels; null when all is well.
const char* faultOf(const PagedImg& image)
{
    if (!KXSizeOf(image.getDataType())) {
        return "its data type is unknown";
    }
    if (!(image.getMinVoxelValue() <= image.getMaxVoxelValue())) {
        return "its minimum is above its maximum";
    }
    return hasVoxels(image.getPageExt()) ? nullptr : "its page extent is below 1";
}

} // namespace

int ImageRequest::updateProperties(BaseOp* module, int output)
{
    if (!module || module->_isDoomed) {
        return KX_BAD_OPERATOR_POINTER;
    }
    PagedImg* const image = module->getOutImg(output);
    if (!image) {
        return KX_BAD_INDEX_OF_OUTPUT_IMAGE;
    }
    if (!Host::getDefaultHost().isAtWork()) {
        return KX_BAD_STATE;
    }
    switch (image->_state) {
    case PagedImg::State::Fresh:
        return KX_OK;
    case PagedImg::State::Failed:
        return image->_errorCode;
    case PagedImg::State::InCalculation:
        return KX_OPERATOR_GRAPH_HAS_CYCLE;
    case PagedImg::State::Stale:
        break;
    }

    ModuleUse use(*module);
    image->_state = PagedImg::State::InCalculation;
    image->_errorCode = KX_PROPERTY_CALCULATION_ERROR_IN_MODULE; // stands if a module throws
    struct Outcome
    {
        ~Outcome()
        {
            image._state = image._errorCode == KX_OK                      ? PagedImg::State::Fresh
                           : image._errorCode == KX_OPERATION_INTERRUPTED ? PagedImg::State::Stale
                                                                          : PagedImg::State::Failed;
            if (image._errorCode) {
                image.setOutOfDate();
            }
        }
        PagedImg& image;
    } outcome{*image};
    image->_errorCode = calculateProperties(*module, output);
    return image->_errorCode;
}

/// A module may ask for voxels to describe its image, and meanwhile the host may change or delete anything.
bool ImageRequest::isAsItWas(const BaseOp& module, const std::vector<InputState>& inputs)
{
    for (size_t i = 0; i < inputs.size(); ++i) {
        const PagedImg* const image = module.getInImg(int(i));
        if (image != inputs[i].image || (image && image->_generation != inputs[i].generation)) {
            return false;
        }
    }
    return !module._isDoomed;
}

int ImageRequest::calculateProperties(BaseOp& module, int output)
{
    KX_TRACE("ImageRequest::calculateProperties( )");
    const PagedImg* model = nullptr;
    std::vector<InputState> inputs;
    for (int i = 0; i < module.getInputNum(); ++i) {
        const PagedImg* const source = module.getInImg(i);
        inputs.push_back({source, source ? source->_generation : 0});
        const int code =
            source ? updateProperties(module.getInOp(i), module.getInOpIndex(i)) : KX_OPERATOR_GRAPH_DISCONNECTED;
        if (code == KX_OPERATION_INTERRUPTED || !isAsItWas(module, inputs)) {
            return KX_OPERATION_INTERRUPTED;
        }
        if (code == KX_OK) {
            model = model ? model : source;
            continue;
        }
        if (module.handleInput(i, source ? BaseOp::INPUT_UNDEFINED : BaseOp::INPUT_OPEN) != BaseOp::ALLOW_INPUT) {
            return source && code != KX_OPERATOR_GRAPH_HAS_CYCLE ? KX_ERROR_DUE_TO_PREVIOUS_ERROR : code;
        }
    }

    PagedImg& image = *module.getOutImg(output);
    static_cast<MedicalImageProperties&>(image) =
        model ? static_cast<const MedicalImageProperties&>(*model) : MedicalImageProperties();
    image.setPageExt(model ? model->getPageExt() : ImageVector(128, 128, 1, 1, 1, 1));
    image._isFirstPage = true;
    image.setUpToDate();
    callModule(module, [&] { module.calcOutImageProps(output); });
    if (!isAsItWas(module, inputs)) {
        return KX_OPERATION_INTERRUPTED;
    }
    image._pageStrides = image.getPageSetExt().strides();

    if (!image.isUpToDate() || !hasVoxels(image.getImgExt())) {
        return KX_CALCULATION_OF_IMAGE_PROPERTIES_FAILED;
    }
    const char* const fault = faultOf(image);
    const bool wasReported = std::exchange(image._isFaultReported, fault != nullptr);
    if (fault && !wasReported) {
        KXErrorOutput.printAndNotify(
            KX_ERROR, "KX", "Function=", "BaseOp::updateImageProps()", KX_CALCULATION_OF_IMAGE_PROPERTIES_FAILED,
            module.whoAmI() + " describes an invalid image: " + fault + ".", __FILE__, __LINE__, &image,
            image.getTypeId());
    }
    return fault ? KX_CALCULATION_OF_IMAGE_PROPERTIES_FAILED : KX_OK;
}

SubImgBox ImageRequest::pageBox(const PagedImg& image, const ImageVector& pagePosition)
{
    SubImgBox box;
    for (int i = 0; i < 6; ++i) {
        box.first[i] = pagePosition[i] * image._pageExt[i];
        box.last[i] = box.first[i] + image._pageExt[i] - 1;
    }
    return box;
}

KXint64 ImageRequest::pageNumber(const PagedImg& image, const ImageVector& pagePosition)
{
    return ImageVector::dot(pagePosition, image._pageStrides);
}

/// Calls visit(position) for every page that has voxels of the region, x fastest, until one gives an error code.
template <class Visitor> int ImageRequest::forEachPage(const PagedImg& image, const SubImgBox& region, Visitor visit)
{
    if (region.isEmpty()) {
        return KX_OK;
    }
    const ImageVector pageExt = image._pageExt;
    ImageVector first, last;
    for (int i = 0; i < 6; ++i) {
        first[i] = region.first[i] / pageExt[i];
        last[i] = region.last[i] / pageExt[i];
    }
    ImageVector at = first;
    for (;;) {
        if (const int code = visit(at)) {
            return code;
        }
        int dimension = 0;
        while (dimension < 6 && ++at[dimension] > last[dimension]) {
            at[dimension] = first[dimension];
            ++dimension;
        }
        if (dimension == 6) {
            return KX_OK;
        }
    }
}

/// The pages that a request needs and that modules with many threads have yet to compute, sources first.
class ImageRequest::Plan
{
public:
    /// Some pages of one image.
    struct Step
    {
        Step(BaseOp& itsModule, const PagedImg& itsImage, size_t numPages, std::vector<SubImg> itsSubImgs)
            : module(itsModule), image(itsImage), generation(itsImage._generation), subImgs(std::move(itsSubImgs)),
              // What this thread does for each page, the others wait for: it can't afford the heap.
              memory(numPages * size_t(itsModule.getInputNum()) * sizeof(PageUse) + 1)
        {
            jobs.reserve(numPages);
        }

        const ModuleUse module;
        const PagedImg& image;
        const unsigned generation;
        std::vector<SubImg> subImgs; ///< of all jobs
        std::pmr::monotonic_buffer_resource memory;
        std::vector<PageJob> jobs;
        KXint64 bytes = 0;
    };

    Plan() = default;
    ~Plan() { clear(); }
    Plan(const Plan&) = delete;
    Plan& operator=(const Plan&) = delete;

    KXint64 getBytes() const { return _bytes; }

    /// Takes those of a former step: they are counted by their class, which takes longer than their use.
    std::vector<SubImg> takeSubImgs(size_t count)
    {
        const auto spare = std::find_if(
            _spareSubImgs.begin(), _spareSubImgs.end(), [&](const auto& subImgs) { return subImgs.size() >= count; });
        if (spare == _spareSubImgs.end()) {
            return std::vector<SubImg>(count);
        }
        std::vector<SubImg> result = std::move(*spare);
        _spareSubImgs.erase(spare);
        return result;
    }

    bool isStale() const
    {
        return std::any_of(_steps.begin(), _steps.end(), [](const std::unique_ptr<Step>& step) {
            return step->image._generation != step->generation;
        });
    }

    void add(std::unique_ptr<Step> step)
    {
        for (PageJob& job : step->jobs) {
            job.page().job = &job;
            job.page().state = PageState::Planned;
            step->bytes += job.getBytes();
        }
        _bytes += step->bytes;
        _steps.push_back(std::move(step));
    }

    /// Of one step that has more of them than `few`. The steps before it can mostly be reached from there.
    std::vector<Page*> getLastUnfinished(size_t few) const
    {
        std::vector<Page*> pages;
        for (size_t i = _steps.size(); i-- > 0 && pages.size() <= few;) {
            pages.clear();
            for (PageJob& job : _steps[i]->jobs) {
                if (job.page().state != PageState::Finished) {
                    pages.push_back(&job.page());
                }
            }
        }
        return pages.size() > few ? pages : std::vector<Page*>();
    }

    /// Forgets what is finished. With `all` also the rest, and its images forget those pages.
    void clear(bool all = true)
    {
        // A module that was told to stop has left its pages unfinished.
        const bool areGood = !Host::getDefaultHost().wasStopTold();
        for (size_t i = _steps.size(); i-- > 0;) {
            std::vector<PageJob>& jobs = _steps[i]->jobs;
            const auto isFinished = [](PageJob& job) { return job.page().state == PageState::Finished; };
            if (!all && !std::all_of(jobs.begin(), jobs.end(), isFinished)) {
                continue;
            }
            // The memory that is given back last is used first. So each thread gets what its processor's cache holds.
            for (; !jobs.empty(); jobs.pop_back()) {
                Page& page = jobs.back().page();
                if (page.image && !(areGood && isFinished(jobs.back()))) {
                    page.image->remove(page);
                }
                page.job = nullptr;
                page.state = PageState::Finished;
            }
            _bytes -= _steps[i]->bytes;
            _spareSubImgs.push_back(std::move(_steps[i]->subImgs));
            _steps.erase(_steps.begin() + std::ptrdiff_t(i));
        }
    }

    /// Of the items that the threads are at. Here it keeps its memory from one page to the next.
    std::vector<char> isDone;

private:
    std::vector<std::unique_ptr<Step>> _steps;
    std::vector<std::vector<SubImg>> _spareSubImgs;
    KXint64 _bytes = 0;
};

/// The same for the pages of an output, which are in use during the call of visit(positions, pages, plan), and planned
/// where they are missing. It gets one page, or with several threads a few for each.
template <class Visitor>
int ImageRequest::forPagesInUse(BaseOp& module, int output, const SubImgBox& region, Visitor visit)
{
    const PagedImg& image = *module.getOutImg(output);
    const size_t pagesAtOnce = numPagesAtOnce(image);
    const unsigned generation = image._generation;
    std::vector<ImageVector> positions;
    std::vector<PageUse> pages;
    Plan plan;
    const auto visitAll = [&] {
        int code = getPages(module, output, positions, plan, pages);
        if (code == KX_OK) {
            code = visit(positions, pages, plan);
        }
        positions.clear();
        pages.clear();
        plan.clear();
        return code == KX_OK && image._generation != generation ? KX_OPERATION_INTERRUPTED : code;
    };
    const int code = forEachPage(image, region, [&](const ImageVector& position) {
        positions.push_back(position);
        return positions.size() < pagesAtOnce ? KX_OK : visitAll();
    });
    return code || positions.empty() ? code : visitAll();
}

/// Calls work(item, thread) for each item, on several threads where there are some.
template <class Work> void ImageRequest::share(size_t count, int mostThreads, Work work)
{
    const int threads = std::min({mostThreads, Host::getDefaultHost().getMaxNumThreads(), int(count)});
    if (threads > 1) {
        Workers::get().run(threads, count, [&](size_t item, int thread) { work(item, ThreadInfo{thread, threads}); });
        return;
    }
    for (size_t item = 0; item < count; ++item) {
        work(item, ThreadInfo());
    }
}

/// Calls work(item, thread) on all threads until each item is done. Where it needs pages that are only planned, it
/// finishes them, and gives what they give: null, or the module at which it left off.
template <class Work> int ImageRequest::finish(Plan& plan, size_t count, Work work)
{
    Host& host = Host::getDefaultHost();
    // One page can need a whole volume: that is work for all threads, not for the one that gets the page.
    if (count < size_t(host.getMaxNumThreads())) {
        if (const int code = finishSteps(plan, count)) {
            return code;
        }
    }
    std::vector<char>& isDone = plan.isDone;
    isDone.assign(count, false);
    for (;;) {
        if (plan.isStale()) {
            return KX_OPERATION_INTERRUPTED;
        }
        std::atomic<const BaseOp*> leftOff{nullptr};
        share(count, INT_MAX, [&](size_t item, const ThreadInfo& thread) {
            if (!isDone[item] && !leftOff) {
                const BaseOp* const module = work(item, thread);
                isDone[item] = !module;
                if (module) {
                    leftOff = module;
                }
            }
        });
        if (plan.isStale() || host.wasStopTold()) {
            return KX_OPERATION_INTERRUPTED;
        }
        if (!leftOff) {
            return KX_OK;
        }
        if (!host.letHostIn(*leftOff)) {
            return KX_OPERATION_INTERRUPTED;
        }
    }
}

/// Finishes all steps that have more unfinished pages than `few`.
int ImageRequest::finishSteps(Plan& plan, size_t few)
{
    for (std::vector<Page*> pages; !(pages = plan.getLastUnfinished(few)).empty();) {
        const auto work = [&](size_t i, const ThreadInfo& thread) { return PageJob::finish(*pages[i], thread); };
        if (const int code = finish(plan, pages.size(), work)) {
            return code;
        }
    }
    return KX_OK;
}

int ImageRequest::finishInputs(Plan& plan, std::vector<PageJob>& jobs)
{
    if (std::none_of(jobs.begin(), jobs.end(), [](const PageJob& job) { return job.hasUnfinishedInputs(); })) {
        return KX_OK;
    }
    const int code =
        finish(plan, jobs.size(), [&](size_t job, const ThreadInfo& thread) { return jobs[job].finishInputs(thread); });
    if (code == KX_OK) {
        plan.clear(false);
    }
    return code;
}

/// Null when the page is missing. One that can't be waited for makes way for another.
Page* ImageRequest::findPage(const PagedImg& image, KXint64 number)
{
    Page* const page = image._pages->find(number);
    if (page && page->state != PageState::Finished && !PageJob::canWait()) {
        image._pages->remove(*page);
        return nullptr;
    }
    return page;
}

int ImageRequest::getPages(
    BaseOp& module, int output, const std::vector<ImageVector>& positions, Plan& plan, std::vector<PageUse>& pages)
{
    PagedImg& image = *module.getOutImg(output);
    const unsigned generation = image._generation;
    std::vector<size_t> missing; // each page once
    KXint64 highest = -1;
    missing.reserve(positions.size());
    pages.reserve(positions.size());
    for (size_t i = 0; i < positions.size(); ++i) {
        const KXint64 number = pageNumber(image, positions[i]);
        pages.emplace_back(findPage(image, number));
        // Numbers that rise, as they mostly do, are new without a search.
        const auto isSame = [&](size_t other) { return positions[other] == positions[i]; };
        if (!pages.back() && (number > highest || std::none_of(missing.begin(), missing.end(), isSame))) {
            highest = std::max(highest, number);
            missing.push_back(i);
        }
    }
    if (missing.empty()) {
        return KX_OK;
    }

    ModuleUse use(module);
    for (size_t first = 0, count = 0; first < missing.size(); first += count) {
        if (!Host::getDefaultHost().letHostIn(module) || image._generation != generation) {
            return KX_OPERATION_INTERRUPTED;
        }
        if (std::exchange(image._isFirstPage, false)) {
            module.notifyFirstCalcOutSubImage(output);
        }
        count = numPagesWithInputs(module, output, pageBox(image, positions[missing[first]]), missing.size() - first);
        const size_t subImgsForPage = size_t(module.getInputNum()) + 1;
        auto step = std::make_unique<Plan::Step>(module, image, count, plan.takeSubImgs(count * subImgsForPage));
        for (size_t i = first; i < first + count; ++i) {
            step->jobs.emplace_back(
                module, output, image.getDataType(), pageBox(image, positions[missing[i]]),
                &step->subImgs[(i - first) * subImgsForPage], &step->memory);
            step->jobs.back().out().setMinVoxelValue(image.getMinVoxelValue());
            step->jobs.back().out().setMaxVoxelValue(image.getMaxVoxelValue());
        }
        const auto keep = [&](size_t job) {
            const size_t i = missing[first + job];
            pages[i] = PageUse(&image._pages->add(pageNumber(image, positions[i]), step->jobs[job].page()));
        };
        int code = getInputs(module, step->jobs, plan);
        const int threads = Host::getDefaultHost().getMaxNumThreads();
        const bool canWait = threads > 1 && module.getThreadSupport() >= threads && PageJob::canWait();
        if (code == KX_OK && !canWait) {
            code = finishInputs(plan, step->jobs);
        } else if (code == KX_OK && plan.getBytes() > bytesInUseAtOnce()) {
            // Makes room for the next pages.
            code = finishSteps(plan, 0);
            if (code == KX_OK) {
                plan.clear();
            }
        }
        if (code || image._generation != generation) {
            return code ? code : KX_OPERATION_INTERRUPTED;
        }
        for (PageJob& job : step->jobs) {
            if (!job.createPage()) {
                return KX_NO_MEMORY;
            }
        }
        if (canWait) {
            for (size_t job = 0; job < count; ++job) {
                keep(job);
            }
            plan.add(std::move(step));
        } else if (const int result = runJobs(module, image, generation, step->jobs, keep)) {
            return result;
        }
    }
    for (size_t i = 0; i < positions.size(); ++i) {
        if (!pages[i]) {
            pages[i] = PageUse(image._pages->find(pageNumber(image, positions[i])));
        }
    }
    return KX_OK;
}

/// Of the pages wanted, as many as can have their inputs at the same time: each may need a copy of a whole volume.
size_t ImageRequest::numPagesWithInputs(BaseOp& module, int output, const SubImgBox& page, size_t wanted)
{
    KXint64 bytes = 1;
    for (int i = 0; wanted > 1 && i < module.getInputNum(); ++i) {
        const SubImgBox box = module.calcInSubImageBox(i, page, output);
        bytes +=
            box.isEmpty() ? 0 : box.getExtent().componentProduct() * KXSizeOf(module.getOutImg(output)->getDataType());
    }
    return size_t(std::clamp<KXint64>(bytesInUseAtOnce() / bytes, 1, KXint64(wanted)));
}

/// Calls keep(index) for each job whose page is finished and still belongs to the image.
template <class Keep>
int ImageRequest::runJobs(
    BaseOp& module, const PagedImg& image, unsigned generation, std::vector<PageJob>& jobs, Keep keep)
{
    // Pages that are computed one after another let the host in between them.
    const size_t step = module.getThreadSupport() > 1 ? jobs.size() : 1;
    for (size_t first = 0; first < jobs.size(); first += step) {
        if (first > 0 && (!Host::getDefaultHost().letHostIn(module) || image._generation != generation)) {
            return KX_OPERATION_INTERRUPTED;
        }
        share(step, module.getThreadSupport(), [&](size_t job, const ThreadInfo& thread) {
            jobs[first + job].run(thread);
        });
        // A module that was told to stop has left its pages unfinished.
        if (image._generation != generation || Host::getDefaultHost().wasStopTold()) {
            return KX_OPERATION_INTERRUPTED;
        }
        for (size_t job = first; job < first + step; ++job) {
            keep(job);
        }
    }
    return KX_OK;
}

/// Whether all pages of a region can be in use until other threads have copied what they need of them. Else they go
/// through the cache one after another: a cache full of pages in use has no room for those that are needed again.
bool ImageRequest::canStayInUse(const PagedImg& image, const SubImgBox& region)
{
    if (Host::getDefaultHost().getMaxNumThreads() == 1) {
        return false;
    }
    KXint64 bytes = KXSizeOf(image.getDataType());
    for (int i = 0; i < 6 && !region.isEmpty(); ++i) {
        const KXint64 pageExt = image._pageExt[i];
        bytes *= (region.last[i] / pageExt - region.first[i] / pageExt + 1) * pageExt;
    }
    return PageCache::get().getSizeInUse() + bytes <= bytesInUseAtOnce();
}

int ImageRequest::getInputs(BaseOp& module, std::vector<PageJob>& jobs, Plan& plan)
{
    for (int i = 0; i < module.getInputNum(); ++i) {
        // Asked anew for each input: the host may have been in.
        const OutputConnector* const source = module.getInputField(i)->getConnector().getSource();
        BaseOp* const sourceModule = source ? source->getBaseOp() : nullptr;
        const int sourceOutput = source ? source->getIndex() : -1;
        const bool isValid = source && updateProperties(sourceModule, sourceOutput) == KX_OK;
        const PagedImg* const image = isValid ? sourceModule->getOutImg(sourceOutput) : nullptr;
        for (PageJob& job : jobs) {
            job.planInput(i, image);
        }
        if (!isValid) {
            continue;
        }

        ModuleUse use(*sourceModule);
        std::vector<PageJob*> borrowers;
        std::vector<ImageVector> positions;
        borrowers.reserve(jobs.size());
        positions.reserve(jobs.size());
        for (PageJob& job : jobs) {
            const SubImg& in = job.input(i);
            const SubImgBox box = in.getBox();
            if (box.isEmpty()) {
                continue;
            }
            // A page that is wanted as it stands need not be copied. What lies in it beyond the image is anything, not
            // 0.
            ImageVector position;
            for (int d = 0; d < 6; ++d) {
                position[d] = box.first[d] / image->_pageExt[d];
            }
            if (in.getDataType() == image->getDataType() && image->getImageBox().contains(box) &&
                pageBox(*image, position) == box) {
                borrowers.push_back(&job);
                positions.push_back(position);
                continue;
            }
            PageUse copy = PageUse::create(size_t(in.getNumVoxels()) * size_t(in.getVoxelByteSize()));
            if (!copy) {
                return KX_NO_MEMORY;
            }
            const SubImgBox region = SubImgBox::intersect(box, image->getImageBox());
            if (!canStayInUse(*image, region)) {
                void* buffer = copy->voxels;
                if (const int code =
                        getTile(sourceModule, sourceOutput, box, in.getDataType(), &buffer, TScaleShiftData())) {
                    return code;
                }
                job.setInput(i, std::move(copy));
                continue;
            }
            std::vector<ImageVector> around;
            forEachPage(*image, region, [&](const ImageVector& at) {
                around.push_back(at);
                return KX_OK;
            });
            std::vector<PageUse> pages;
            if (const int code = getPages(*sourceModule, sourceOutput, around, plan, pages)) {
                return code;
            }
            job.setInputRegion(i, std::move(copy), region);
            for (size_t k = 0; k < around.size(); ++k) {
                job.addInputPart(i, std::move(pages[k]), pageBox(*image, around[k]), region, image->getDataType());
            }
        }
        std::vector<PageUse> pages;
        if (const int code = getPages(*sourceModule, sourceOutput, positions, plan, pages)) {
            return code;
        }
        // Who looks at a slice is likely to change a parameter and to look again.
        const bool isSpent = source->getNumReaders() == 1 && Host::getDefaultHost().isVolumeRequested();
        for (size_t k = 0; k < borrowers.size(); ++k) {
            pages[k]->isSpent = isSpent;
            borrowers[k]->setInput(i, std::move(pages[k]));
        }
    }
    return KX_OK;
}

int ImageRequest::getTile(
    BaseOp* module, int output, const SubImgBox& box, int dataType, void** buffer, const TScaleShiftData& mapping)
{
    KX_TRACE("ImageRequest::getTile( )");
    if (!buffer || !*buffer) {
        return KX_BAD_POINTER_OR_0;
    }
    if (!KXSizeOf(dataType)) {
        return KX_BAD_DATA_TYPE;
    }
    if (const int code = updateProperties(module, output)) {
        return code;
    }
    if (box.isEmpty()) {
        return KX_OK;
    }

    const ImageVector extent = box.getExtent();
    Host::Request request(extent.z * extent.t * extent.u > 1);
    ModuleUse use(*module);
    const PagedImg& image = *module->getOutImg(output);
    const SubImgBox region = SubImgBox::intersect(box, image.getImageBox());
    if (region != box) {
        std::memset(*buffer, 0, size_t(extent.componentProduct()) * size_t(KXSizeOf(dataType)));
    }

    const TileCopy copy(image.getDataType(), dataType, mapping);
    return forPagesInUse(
        *module, output, region,
        [&](const std::vector<ImageVector>& positions, const std::vector<PageUse>& pages, Plan& plan) {
            return finish(plan, pages.size(), [&](size_t i, const ThreadInfo& thread) {
                const BaseOp* const leftOff = PageJob::finish(*pages[i], thread);
                if (leftOff) {
                    return leftOff;
                }
                const SubImgBox page = pageBox(image, positions[i]);
                // Not with intersect(), whose entry in the trace all threads would fight over.
                const SubImgBox part(
                    ImageVector::componentMax(region.first, page.first),
                    ImageVector::componentMin(region.last, page.last));
                copy.copy(pages[i]->voxels, page, *buffer, box, part);
                return leftOff;
            });
        });
}

int ImageRequest::processAllPages(BaseOp& module, int output, int gridInput, const SubImgBox& box)
{
    KX_TRACE("ImageRequest::processAllPages( )");
    Host::Request request(true);
    ModuleUse use(module);
    const bool isInputWanted = output < 0;
    BaseOp* const source = isInputWanted ? module.getInOp(gridInput) : &module;
    const int sourceOutput = isInputWanted ? module.getInOpIndex(gridInput) : output;
    if (!source) {
        return KX_OPERATOR_GRAPH_DISCONNECTED;
    }
    if (const int code = updateProperties(source, sourceOutput)) {
        return code;
    }

    ModuleUse sourceUse(*source);
    const PagedImg& image = *source->getOutImg(sourceOutput);
    const unsigned generation = image._generation;
    const SubImgBox region = box.isEmpty() ? image.getImageBox() : SubImgBox::intersect(box, image.getImageBox());
    return forPagesInUse(
        *source, sourceOutput, region,
        [&](const std::vector<ImageVector>& positions, const std::vector<PageUse>& pages, Plan& plan) -> int {
            int code = finish(plan, pages.size(), [&](size_t i, const ThreadInfo& thread) {
                return PageJob::finish(*pages[i], thread);
            });
            for (size_t i = 0; code == KX_OK && isInputWanted && i < positions.size(); ++i) {
                std::vector<SubImg> subImgs(size_t(module.getInputNum()) + 1);
                std::vector<PageJob> jobs;
                jobs.emplace_back(
                    module, output, image.getDataType(), pageBox(image, positions[i]), subImgs.data(),
                    std::pmr::new_delete_resource());
                code = getInputs(module, jobs, plan);
                code = code ? code : finishInputs(plan, jobs);
                if (code || image._generation != generation) {
                    return code ? code : KX_OPERATION_INTERRUPTED;
                }
                jobs[0].run(ThreadInfo());
                if (Host::getDefaultHost().wasStopTold()) {
                    return KX_OPERATION_INTERRUPTED;
                }
            }
            return code;
        });
}

bool ImageRequest::isTileCached(BaseOp& module, int output, const SubImgBox& box)
{
    const PagedImg* const image = module.getOutImg(output);
    if (!image || image->_state != PagedImg::State::Fresh) {
        return false;
    }
    const SubImgBox region = SubImgBox::intersect(box, image->getImageBox());
    return forEachPage(*image, region, [&](const ImageVector& position) {
               const Page* const page = image->_pages->find(pageNumber(*image, position));
               return page && page->state == PageState::Finished ? 0 : 1;
           }) == 0;
}

} // namespace kx
