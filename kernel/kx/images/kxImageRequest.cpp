#include "kxImageRequest.h"

#include "kxErrorOutput.h"
#include "kxHost.h"
#include "kxModuleError.h"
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

/// More than any memory has.
constexpr double tooManyBytes = 1e14;

/// Floating-point numbers, which the strangest extents of a module don't overflow.
double volumeOf(const ImageVector& extent)
{
    double volume = 1;
    for (int i = 0; i < 6; ++i) {
        volume *= double(extent[i]);
    }
    return volume;
}

double bytesOf(const ImageVector& extent, int dataType)
{
    return volumeOf(extent) * KXSizeOf(dataType);
}

/// Unlike intersect() without an entry in the trace, which all threads would fight over.
SubImgBox overlapOf(const SubImgBox& a, const SubImgBox& b)
{
    return {ImageVector::componentMax(a.first, b.first), ImageVector::componentMin(a.last, b.last)};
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
    if (!hasVoxels(image.getPageExt())) {
        return "its page extent is below 1";
    }
    const bool isPossible = bytesOf(image.getPageExt(), image.getDataType()) < tooManyBytes &&
                            volumeOf(image.getPageSetExt()) < tooManyBytes;
    return isPossible ? nullptr : "its pages are too large or too many";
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

    const Host::Request request(true); // a module may look at all voxels for this
    const ModuleUse use(*module);
    image->_state = PagedImg::State::InCalculation;
    image->_errorCode = KX_PROPERTY_CALCULATION_ERROR_IN_MODULE; // stands if a module throws
    struct Outcome
    {
        ~Outcome()
        {
            if (Host::getDefaultHost().wasStopTold()) {
                image._errorCode = KX_OPERATION_INTERRUPTED;
            }
            image._state = image._errorCode == KX_OK                      ? PagedImg::State::Fresh
                           : image._errorCode == KX_OPERATION_INTERRUPTED ? PagedImg::State::Stale
                                                                          : PagedImg::State::Failed;
            if (image._errorCode) {
                image.setOutOfDate();
            }
        }
        PagedImg& image;
    };
    {
        const Outcome outcome{*image};
        image->_errorCode = calculateProperties(*module, output);
    }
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

/// The positions of the pages that have voxels of the region.
SubImgBox ImageRequest::pagesOf(const PagedImg& image, const SubImgBox& region)
{
    SubImgBox pages;
    for (int i = 0; i < 6 && !region.isEmpty(); ++i) {
        pages.first[i] = region.first[i] / image._pageExt[i];
        pages.last[i] = region.last[i] / image._pageExt[i];
    }
    return pages;
}

/// Calls visit(position) for every page that has voxels of the region, x fastest, until one gives an error code.
template <class Visitor> int ImageRequest::forEachPage(const PagedImg& image, const SubImgBox& region, Visitor visit)
{
    const SubImgBox pages = pagesOf(image, region);
    ImageVector at = pages.first;
    for (int dimension = 0; !pages.isEmpty() && dimension < 6;) {
        if (const int code = visit(at)) {
            return code;
        }
        for (dimension = 0; dimension < 6 && ++at[dimension] > pages.last[dimension]; ++dimension) {
            at[dimension] = pages.first[dimension];
        }
    }
    return KX_OK;
}

/// The same for the pages of an output that are wanted, which are in use during the call of visit(positions, pages). It
/// gets one page, or with several threads a few for each, so that none waits long for others.
template <class Filter, class Visitor>
int ImageRequest::forPagesInUse(BaseOp& module, int output, const SubImgBox& region, Filter isWanted, Visitor visit)
{
    const PagedImg& image = *module.getOutImg(output);
    const size_t pagesAtOnce = numPagesAtOnce(image);
    const unsigned generation = image._generation;
    std::vector<ImageVector> positions;
    std::vector<PageUse> pages;
    const auto visitAll = [&] {
        int code = getPages(module, output, positions, pages);
        if (code == KX_OK) {
            code = visit(positions, pages);
        }
        positions.clear();
        pages.clear();
        return code == KX_OK && image._generation != generation ? KX_OPERATION_INTERRUPTED : code;
    };
    const int code = forEachPage(image, region, [&](const ImageVector& position) {
        if (isWanted(position)) {
            positions.push_back(position);
        }
        return positions.size() < pagesAtOnce ? KX_OK : visitAll();
    });
    return code || positions.empty() ? code : visitAll();
}

/// Calls work(item, thread) for each item, on several threads where there are some.
template <class Work> void ImageRequest::share(size_t count, int mostThreads, Work work)
{
    const int threads =
        int(std::min<size_t>(count, size_t(std::min(mostThreads, Host::getDefaultHost().getMaxNumThreads()))));
    if (threads > 1) {
        Workers::get().run(threads, count, [&](size_t item, int thread) { work(item, ThreadInfo{thread, threads}); });
        return;
    }
    for (size_t item = 0; item < count; ++item) {
        work(item, ThreadInfo());
    }
}

/// One page that is being computed, with all that the module needs for it.
class ImageRequest::PageJob
{
public:
    PageJob(
        BaseOp& module, int output, int dataType, const SubImgBox& box,
        std::pmr::memory_resource* memory = std::pmr::new_delete_resource())
        : _module(module), _output(output), _inputs(size_t(module.getInputNum()), memory), _lent(_inputs.size(), memory)
    {
        _out.setDataType(dataType);
        _out.setBox(box);
    }

    SubImg& out() { return _out; }
    SubImg& input(int i) { return _inputs[size_t(i)]; }

    /// Asks the module what it needs of an input. `image` is null when there is none.
    void planInput(int i, const PagedImg* image)
    {
        SubImg& in = input(i);
        in.setDataType(_out.getDataType());
        in.setBox(_module.calcInSubImageBox(i, _out.getBox(), _output));
        if (image) {
            in.setMinVoxelValue(image->getMinVoxelValue());
            in.setMaxVoxelValue(image->getMaxVoxelValue());
        }
        _module.calcInSubImageProps(i, &in, _output);
    }

    void setInput(int i, PageUse page)
    {
        input(i).setData(page->voxels);
        _lent[size_t(i)] = std::move(page);
    }

    void setPage(PageUse page)
    {
        _out.setData(page->voxels);
        _page = std::move(page);
    }
    /// Once it is finished. Empty when it was taken already.
    PageUse takePage() { return std::move(_page); }

    bool isFinished() const { return _isFinished; }
    /// The one part of the work that may happen on another thread.
    void run(const ThreadInfo& thread)
    {
        try {
            _module.calcOutSubImage(&_out, _output, _inputs.data(), thread);
            _isFinished = true;
        } catch (...) {
            // Told to stop, some libraries throw. That is no fault.
            if (!Host::getDefaultHost().wasStopTold()) {
                throw;
            }
        }
    }

private:
    BaseOp& _module;
    const int _output;
    SubImg _out;
    std::pmr::vector<SubImg> _inputs;
    std::pmr::vector<PageUse> _lent;
    PageUse _page;
    bool _isFinished = false;
};

int ImageRequest::getPages(
    BaseOp& module, int output, const std::vector<ImageVector>& positions, std::vector<PageUse>& pages)
{
    const PagedImg& image = *module.getOutImg(output);
    pages.resize(positions.size());
    std::vector<PageUse> computed; // in use until they are found
    for (;;) {
        std::vector<ImageVector> missing; // each page once
        KXint64 highest = -1;
        for (size_t i = 0; i < positions.size(); ++i) {
            if (pages[i]) {
                continue;
            }
            const KXint64 number = pageNumber(image, positions[i]);
            pages[i] = PageUse(image._pages->find(number));
            // Numbers that rise, as they mostly do, are new without a search.
            if (!pages[i] &&
                (number > highest || std::find(missing.begin(), missing.end(), positions[i]) == missing.end())) {
                highest = std::max(highest, number);
                missing.push_back(positions[i]);
            }
        }
        computed.clear();
        if (missing.empty()) {
            return KX_OK;
        }
        if (const int code =
                callModule(module, [&] { return computePages(module, output, std::move(missing), computed); })) {
            return code;
        }
    }
}

/// Leaves of the missing pages as many as can have their inputs at the same time: each may need a copy of a whole
/// volume.
///
/// Where the next pages along a dimension need the same pages of the inputs, but so many others come before them that
/// the cache would have dropped those, they are computed now, wanted or not. True when that is so.
bool ImageRequest::chooseNext(BaseOp& module, int output, std::vector<ImageVector>& missing)
{
    const PagedImg& image = *module.getOutImg(output);
    const auto inputPages = [&](const ImageVector& position, int i) {
        const PagedImg* const source = module.getInImg(i);
        const SubImgBox box = module.calcInSubImageBox(i, pageBox(image, position), output);
        return source && source->_state == PagedImg::State::Fresh
                   ? pagesOf(*source, overlapOf(box, source->getImageBox()))
                   : SubImgBox();
    };
    const ImageVector first = missing.front();
    double bytes = 1, bytesOfInputPages = 0, bytesOfInputs = 0;
    for (int i = 0; i < module.getInputNum(); ++i) {
        bytes += bytesOf(module.calcInSubImageBox(i, pageBox(image, first), output).getExtent(), image.getDataType());
        const SubImgBox pages = inputPages(first, i);
        if (!pages.isEmpty()) {
            const PagedImg& source = *module.getInImg(i);
            bytesOfInputPages += bytesOf(source._pageExt, source.getDataType()) * volumeOf(pages.getExtent());
            bytesOfInputs += bytesOf(source.getImgExt(), source.getDataType());
        }
    }
    const double limit = double(PageCache::get().getLimit());
    const size_t most = size_t(std::max(1.0, double(bytesInUseAtOnce()) / bytes));
    const ImageVector numPages = image.getPageSetExt();
    for (int d = 0; d < 6; ++d) {
        const double pagesBetween = double(image._pageStrides[d]);
        if (std::min(pagesBetween * bytesOfInputPages, bytesOfInputs) < limit / 4) {
            continue;
        }
        // They in turn must stay until they are wanted.
        const double mostKept = limit / 2 / (pagesBetween * bytesOf(image._pageExt, image.getDataType()));
        std::vector<ImageVector> together{first};
        for (ImageVector at = first; ++at[d] < numPages[d] && together.size() < std::min(double(most), mostKept);) {
            bool isSame = true;
            for (int i = 0; i < module.getInputNum(); ++i) {
                isSame = isSame && inputPages(at, i) == inputPages(first, i);
            }
            if (!isSame) {
                break;
            }
            if (!image._pages->find(pageNumber(image, at))) {
                together.push_back(at);
            }
        }
        if (together.size() > 1) {
            missing = std::move(together);
            return true;
        }
    }
    missing.resize(std::min(missing.size(), most));
    return false;
}

/// Computes some of the missing pages at least, and maybe others that need the same.
int ImageRequest::computePages(
    BaseOp& module, int output, std::vector<ImageVector> positions, std::vector<PageUse>& pages)
{
    Host& host = Host::getDefaultHost();
    PagedImg& image = *module.getOutImg(output);
    const unsigned generation = image._generation;
    const ModuleUse use(module);
    if (std::exchange(image._isFirstPage, false)) {
        module.notifyFirstCalcOutSubImage(output);
        image._isFirstPage = host.wasStopTold();
    }
    const bool isLastUse = chooseNext(module, output, positions); // of the inputs
    // What this thread does for each page, the others wait for: it can't afford the heap.
    std::pmr::monotonic_buffer_resource memory(
        positions.size() * size_t(module.getInputNum()) * (sizeof(SubImg) + sizeof(PageUse)) + 1);
    std::vector<PageJob> jobs;
    jobs.reserve(positions.size());
    for (const ImageVector& position : positions) {
        jobs.emplace_back(module, output, image.getDataType(), pageBox(image, position), &memory);
        jobs.back().out().setMinVoxelValue(image.getMinVoxelValue());
        jobs.back().out().setMaxVoxelValue(image.getMaxVoxelValue());
    }
    if (const int code = getInputs(module, jobs, isLastUse)) {
        return code;
    }
    for (PageJob& job : jobs) {
        job.setPage(createBlock(job.out()));
    }
    while (pages.size() < jobs.size()) {
        if (!host.letHostIn(module) || image._generation != generation) {
            return KX_OPERATION_INTERRUPTED;
        }
        share(jobs.size(), module.getThreadSupport(), [&](size_t job, const ThreadInfo& thread) {
            if (!jobs[job].isFinished() && !host.isHostDue()) {
                jobs[job].run(thread);
            }
        });
        // A module that was told to stop has left its pages unfinished.
        if (host.wasStopTold() || image._generation != generation) {
            return KX_OPERATION_INTERRUPTED;
        }
        for (size_t job = 0; job < jobs.size(); ++job) {
            PageUse page = jobs[job].isFinished() ? jobs[job].takePage() : PageUse();
            if (page) {
                image._pages->add(pageNumber(image, positions[job]), *page);
                page->chances = isLastUse ? 16 : 0;
                pages.push_back(std::move(page));
            }
        }
    }
    // The memory that is given back last is used first. So each thread gets what its processor's cache holds.
    while (!jobs.empty()) {
        jobs.pop_back();
    }
    return KX_OK;
}

/// Memory for the voxels of a sub-image.
PageUse ImageRequest::createBlock(const SubImg& subImg)
{
    const double bytes = bytesOf(subImg.getImgExt(), subImg.getDataType());
    PageUse block = bytes < tooManyBytes ? PageUse::create(size_t(bytes)) : PageUse();
    if (!block) {
        throw std::bad_alloc();
    }
    return block;
}

int ImageRequest::getInputs(BaseOp& module, std::vector<PageJob>& jobs, bool isLastUse)
{
    for (int i = 0; i < module.getInputNum(); ++i) {
        // Asked anew for each input: the host may have been in.
        const OutputConnector* const source = module.getInputField(i)->getConnector().getSource();
        BaseOp* const sourceModule = source ? source->getBaseOp() : nullptr;
        const int sourceOutput = source ? source->getIndex() : -1;
        const int state = updateProperties(sourceModule, sourceOutput);
        if (state == KX_OPERATION_INTERRUPTED) {
            return state;
        }
        const bool isValid = state == KX_OK;
        const PagedImg* const image = isValid ? sourceModule->getOutImg(sourceOutput) : nullptr;
        for (PageJob& job : jobs) {
            job.planInput(i, image);
        }
        if (!isValid) {
            continue;
        }

        const ModuleUse use(*sourceModule);
        std::vector<PageJob*> borrowers;
        std::vector<ImageVector> positions;
        std::vector<Tile> copies;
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
            const ImageVector position = pagesOf(*image, box).first;
            if (in.getDataType() == image->getDataType() && image->getImageBox().contains(box) &&
                pageBox(*image, position) == box) {
                borrowers.push_back(&job);
                positions.push_back(position);
                continue;
            }
            PageUse copy = createBlock(in);
            copies.push_back({box, in.getDataType(), copy->voxels});
            job.setInput(i, std::move(copy));
        }
        if (const int code = fillTiles(*sourceModule, sourceOutput, copies, TScaleShiftData(), isLastUse)) {
            return code;
        }
        std::vector<PageUse> pages;
        if (const int code = getPages(*sourceModule, sourceOutput, positions, pages)) {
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
    const Host::Request request(extent.z * extent.t * extent.u > 1);
    const ModuleUse use(*module);
    return fillTiles(*module, output, {{box, dataType, *buffer}}, mapping, false);
}

/// Copies an image's voxels into blocks of memory, with 0 around the image. Each page is in use once for all of them.
int ImageRequest::fillTiles(
    BaseOp& module, int output, const std::vector<Tile>& tiles, const TScaleShiftData& mapping, bool isLastUse)
{
    const PagedImg& image = *module.getOutImg(output);
    const SubImgBox imageBox = image.getImageBox();
    SubImgBox region; // around all of them
    for (const Tile& tile : tiles) {
        const SubImgBox part = overlapOf(tile.box, imageBox);
        if (!part.isEmpty()) {
            region = region.isEmpty() ? part
                                      : SubImgBox(
                                            ImageVector::componentMin(region.first, part.first),
                                            ImageVector::componentMax(region.last, part.last));
        }
    }
    share(tiles.size(), INT_MAX, [&](size_t i, const ThreadInfo&) {
        if (!imageBox.contains(tiles[i].box)) {
            std::memset(tiles[i].voxels, 0, size_t(bytesOf(tiles[i].box.getExtent(), tiles[i].dataType)));
        }
    });
    const auto partOf = [&](const SubImgBox& page, const Tile& tile) {
        return overlapOf(overlapOf(page, imageBox), tile.box);
    };
    const auto isWanted = [&](const ImageVector& position) {
        const SubImgBox page = pageBox(image, position);
        return std::any_of(tiles.begin(), tiles.end(), [&](const Tile& tile) { return !partOf(page, tile).isEmpty(); });
    };
    return forPagesInUse(
        module, output, region, isWanted,
        [&](const std::vector<ImageVector>& positions, const std::vector<PageUse>& pages) {
            share(tiles.size() * pages.size(), INT_MAX, [&](size_t item, const ThreadInfo&) {
                const Tile& tile = tiles[item / pages.size()];
                const size_t i = item % pages.size();
                const SubImgBox page = pageBox(image, positions[i]);
                const SubImgBox part = partOf(page, tile);
                if (!part.isEmpty()) {
                    TileCopy(image.getDataType(), tile.dataType, mapping)
                        .copy(pages[i]->voxels, page, tile.voxels, tile.box, part);
                }
            });
            for (const PageUse& page : pages) {
                page->isSpent = isLastUse;
            }
            return KX_OK;
        });
}

int ImageRequest::processAllPages(BaseOp& module, int output, int gridInput, const SubImgBox& box)
{
    KX_TRACE("ImageRequest::processAllPages( )");
    const Host::Request request(true);
    const ModuleUse use(module);
    const bool isInputWanted = output < 0;
    BaseOp* const source = isInputWanted ? module.getInOp(gridInput) : &module;
    const int sourceOutput = isInputWanted ? module.getInOpIndex(gridInput) : output;
    if (!source) {
        return KX_OPERATOR_GRAPH_DISCONNECTED;
    }
    if (const int code = updateProperties(source, sourceOutput)) {
        return code;
    }

    const ModuleUse sourceUse(*source);
    const PagedImg& image = *source->getOutImg(sourceOutput);
    const unsigned generation = image._generation;
    const SubImgBox region = box.isEmpty() ? image.getImageBox() : SubImgBox::intersect(box, image.getImageBox());
    return forPagesInUse(
        *source, sourceOutput, region, [](const ImageVector&) { return true; },
        [&](const std::vector<ImageVector>& positions, const std::vector<PageUse>&) -> int {
            for (size_t i = 0; isInputWanted && i < positions.size(); ++i) {
                std::vector<PageJob> jobs;
                jobs.emplace_back(module, output, image.getDataType(), pageBox(image, positions[i]));
                const int code = getInputs(module, jobs, false);
                if (code || image._generation != generation) {
                    return code ? code : KX_OPERATION_INTERRUPTED;
                }
                jobs[0].run(ThreadInfo());
                if (Host::getDefaultHost().wasStopTold()) {
                    return KX_OPERATION_INTERRUPTED;
                }
            }
            return KX_OK;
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
               return image->_pages->find(pageNumber(*image, position)) ? 0 : 1;
           }) == 0;
}

} // namespace kx
