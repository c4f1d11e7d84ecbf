/*
 * Answers requests for image properties and voxels by walking the module graph from the wanted
 * output towards its inputs. updateProperties must succeed before pages are asked for, because
 * page extent, data type and page numbers come from the properties. getTile and processAllPages
 * then visit the pages of a region; getPage takes a page from the cache or runs a PageJob, which
 * gets its inputs through getInput and so descends to the source modules. An image's _generation
 * is noted before such work and compared afterwards, and a difference ends the request with
 * KX_OPERATION_INTERRUPTED.
 */
#include "kxImageRequest.h"

#include "kxErrorCodes.h"
#include "kxHost.h"
#include "kxTileCopy.h"

#include <algorithm>
#include <cstring>

namespace kx {

int ImageRequest::updateProperties(BaseOp* module, int output)
{
    if (!module || module->_isDoomed)
        return KX_BAD_OPERATOR_POINTER;
    PagedImg* const image = module->getOutImg(output);
    if (!image)
        return KX_BAD_INDEX_OF_OUTPUT_IMAGE;
    // This comes before the look at the state, so even a Fresh image gives KX_BAD_STATE while the
    // host is not at work.
    if (!Host::getDefaultHost().isAtWork())
        return KX_BAD_STATE;
    // The state serves as memory and as cycle detector. A Failed image repeats its stored code
    // without asking the module again. InCalculation can only be met here when the recursion
    // through calculateProperties has come back to an image whose calculation has not ended.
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

    // Declared before outcome and therefore destroyed after it, so the use still lasts while
    // outcome writes to the image.
    ModuleUse use(*module);
    image->_state = PagedImg::State::InCalculation;
    image->_errorCode = KX_PROPERTY_CALCULATION_ERROR_IN_MODULE;    // stands if a module throws
    struct Outcome
    {
        // Runs on a normal return and on an exception alike, so the image cannot stay
        // InCalculation, which later requests would take for a cycle.
        ~Outcome()
        {
            image._state = image._errorCode ? PagedImg::State::Failed : PagedImg::State::Fresh;
            // calculateProperties calls setUpToDate before its last checks, so a failure has to
            // take that back.
            if (image._errorCode)
                image.setOutOfDate();
        }
        PagedImg& image;
    } outcome{*image};
    image->_errorCode = calculateProperties(*module, output);
    return image->_errorCode;
}

// Brings all inputs up to date first, then fills the output with defaults from one input, and lets
// the module change them in calcOutImageProps.
int ImageRequest::calculateProperties(BaseOp& module, int output)
{
    const PagedImg* model = nullptr;
    for (int i = 0; i < module.getInputNum(); ++i) {
        OutputConnector* const source = module.getInputField(i)->getConnector().getSource();
        const int code = source ? updateProperties(source->getBaseOp(), source->getIndex()) : KX_OPERATOR_GRAPH_DISCONNECTED;
        if (code == KX_OK) {
            // The first usable input is the model. If input 0 is open but allowed and input 1 is
            // valid, the output inherits from input 1.
            model = model ? model : &source->getImage();
            continue;
        }
        // A module may accept an open or failed input by answering ALLOW_INPUT. If it refuses, the
        // codes for a disconnected input and for a cycle are passed on as they are, while other
        // errors of the source become KX_ERROR_DUE_TO_PREVIOUS_ERROR.
        if (module.handleInput(i, source ? BaseOp::INPUT_UNDEFINED : BaseOp::INPUT_OPEN) != BaseOp::ALLOW_INPUT)
            return source && code != KX_OPERATOR_GRAPH_HAS_CYCLE ? KX_ERROR_DUE_TO_PREVIOUS_ERROR : code;
    }

    PagedImg& image = *module.getOutImg(output);
    // The casts limit the assignment to the MedicalImageProperties part, so the state, generation
    // and pages of the output are not overwritten by those of the model.
    static_cast<MedicalImageProperties&>(image) = model ? static_cast<const MedicalImageProperties&>(*model) : MedicalImageProperties();
    image.setPageExt(model ? model->getPageExt() : ImageVector(128, 128, 1, 1, 1, 1));
    image._isFirstPage = true;
    // Set before the module is called, so that the module can report failure by setting the image
    // out of date; isUpToDate is asked below.
    image.setUpToDate();
    module.calcOutImageProps(output);

    const ImageVector smallest = ImageVector::componentMin(image.getImgExt(), image.getPageExt());
    // The minimum with 1 stays 1 only if each component of both extents is at least 1. A page
    // extent of 0 in y would give 0 and fail here, before forEachPage divides by it.
    const bool isValid = image.isUpToDate() && ImageVector::componentMin(smallest, ImageVector(1)) == ImageVector(1)
        && KXSizeOf(image.getDataType()) && image.getMinVoxelValue() <= image.getMaxVoxelValue();
    return isValid ? KX_OK : KX_CALCULATION_OF_IMAGE_PROPERTIES_FAILED;
}

// Both corners are inclusive: with a page extent of 128, position 2 covers 256 to 383. The box is
// not clipped, so a page at the border may reach beyond the image.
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
    // Gives the key under which ImagePages stores the page. In a page set 4 pages wide, position
    // (2, 1) becomes 2 + 1 * 4 = 6.
    return ImageVector::dot(pagePosition, image.getPageSetExt().strides());
}

/// Calls visit(position) for every page that has voxels of the region, x fastest, until one gives an error code.
template <class Visitor>
int ImageRequest::forEachPage(const PagedImg& image, const SubImgBox& region, Visitor visit)
{
    if (region.isEmpty())
        return KX_OK;
    const ImageVector pageExt = image._pageExt;
    ImageVector first, last;
    for (int i = 0; i < 6; ++i) {
        // The division truncates, so coordinates must not be negative; callers clip the region to
        // the image box first. With a page extent of 128, x from 100 to 300 gives pages 0 to 2.
        first[i] = region.first[i] / pageExt[i];
        last[i] = region.last[i] / pageExt[i];
    }
    ImageVector at = first;
    for (;;) {
        if (const int code = visit(at))
            return code;
        int dimension = 0;
        // Counts like an odometer: with pages 0 to 1 in x and y, (1, 0) runs over in x, which
        // returns to 0 and carries into y, giving (0, 1). A carry out of the sixth dimension ends
        // the walk.
        while (dimension < 6 && ++at[dimension] > last[dimension]) {
            at[dimension] = first[dimension];
            ++dimension;
        }
        if (dimension == 6)
            return KX_OK;
    }
}

/// The calculation of one page. Only `run` may happen on another thread.
class ImageRequest::PageJob
{
public:
    // The generation is noted here, before any input is fetched, so that prepare and finish can
    // tell whether _out still fits the image. _image must stay declared before _generation and
    // _number, which are initialized from it.
    PageJob(BaseOp& module, int output, const ImageVector& position)
        : _module(module), _output(output), _image(*module.getOutImg(output)), _generation(_image._generation), _number(pageNumber(_image, position))
    {
        _out.setDataType(_image.getDataType());
        _out.setBox(pageBox(_image, position));
        _out.setMinVoxelValue(_image.getMinVoxelValue());
        _out.setMaxVoxelValue(_image.getMaxVoxelValue());
    }

    int prepare()
    {
        // isOutdated is evaluated after letHostIn, so a change during that call is noticed too.
        if (!Host::getDefaultHost().letHostIn(_module) || isOutdated())
            return KX_OPERATION_INTERRUPTED;
        if (_image._isFirstPage) {
            // Cleared before the notification, so a nested request for this output does not notify
            // a second time.
            _image._isFirstPage = false;
            _module.notifyFirstCalcOutSubImage(_output);
        }
        _inputs = std::vector<SubImg>(size_t(_module.getInputNum()));
        _lent = std::vector<PageUse>(_inputs.size());
        for (size_t i = 0; i < _inputs.size(); ++i) {
            const int code = getInput(_module, int(i), _out, _output, _inputs[i], _lent[i]);
            if (code)
                return code;
            // Fetching an input can run other modules, so the properties that _out was built from
            // are checked again after each one.
            if (isOutdated())
                return KX_OPERATION_INTERRUPTED;
        }
        // Allocated only after the inputs have arrived, so this memory is not held during the
        // descent through the graph.
        _page = PageUse::create(size_t(_out.getNumVoxels()) * size_t(_out.getVoxelByteSize()));
        if (!_page)
            return KX_NO_MEMORY;
        _out.setData(_page->voxels);
        return KX_OK;
    }

    void run(const ThreadInfo& thread) { _module.calcOutSubImage(&_out, _output, _inputs.data(), thread); }

    // An outdated result is never entered in the image. Its page then belongs to no image and is
    // dropped with its last use.
    int finish(PageUse& page)
    {
        if (isOutdated())
            return KX_OPERATION_INTERRUPTED;
        _image._pages->add(_number, *_page);
        page = std::move(_page);
        return KX_OK;
    }

private:
    bool isOutdated() const { return _image._generation != _generation; }

    BaseOp& _module;
    const int _output;
    PagedImg& _image;
    const unsigned _generation;
    const KXint64 _number;
    SubImg _out;
    std::vector<SubImg> _inputs;
    // _inputs holds bare voxel pointers into these pages, so they must live until run has
    // returned.
    std::vector<PageUse> _lent;
    PageUse _page;
};

// Expects up-to-date properties. `page` is set only on success.
int ImageRequest::getPage(BaseOp& module, int output, const ImageVector& pagePosition, PageUse& page)
{
    const PagedImg& image = *module.getOutImg(output);
    if (Page* const found = image._pages->find(pageNumber(image, pagePosition))) {
        page = PageUse(found);
        return KX_OK;
    }
    PageJob job(module, output, pagePosition);
    if (const int code = job.prepare())
        return code;
    job.run(ThreadInfo());
    return job.finish(page);
}

/// Fills an input part with the voxels that the module wants for `out`. `lent` keeps them while they are in use.
int ImageRequest::getInput(BaseOp& module, int input, const SubImg& out, int output, SubImg& in, PageUse& lent)
{
    OutputConnector* const source = module.getInputField(input)->getConnector().getSource();
    // A missing or failed source is no error here: the input keeps its box and type but gets no
    // voxels, and the module has to cope with that.
    const bool isValid = source && updateProperties(source->getBaseOp(), source->getIndex()) == KX_OK;
    in.setDataType(out.getDataType());
    in.setBox(module.calcInSubImageBox(input, out.getBox(), output));
    if (isValid) {
        in.setMinVoxelValue(source->getImage().getMinVoxelValue());
        in.setMaxVoxelValue(source->getImage().getMaxVoxelValue());
    }
    module.calcInSubImageProps(input, &in, output);
    // Read again, because calcInSubImageProps receives the input part after setBox and may change
    // it.
    const SubImgBox box = in.getBox();
    if (!isValid || box.isEmpty())
        return KX_OK;

    // A page that is wanted as it stands need not be copied. What lies in it beyond the image is anything, not 0.
    const PagedImg& image = source->getImage();
    if (in.getDataType() == image.getDataType() && image.getImageBox().contains(box)) {
        ImageVector position;
        for (int i = 0; i < 6; ++i)
            position[i] = box.first[i] / image._pageExt[i];
        // With a page extent of 128, a box from 128 to 255 is exactly page 1 and is lent directly.
        // A box from 100 to 227 starts in page 0 but differs from 0 to 127, so it is put together
        // by getTile.
        if (pageBox(image, position) == box) {
            ModuleUse use(*source->getBaseOp());
            const int code = getPage(*source->getBaseOp(), source->getIndex(), position, lent);
            if (code == KX_OK)
                in.setData(lent->voxels);
            return code;
        }
    }
    // This page is never added to an image, so it serves this one calculation and is freed with
    // its last use.
    lent = PageUse::create(size_t(in.getNumVoxels()) * size_t(in.getVoxelByteSize()));
    if (!lent)
        return KX_NO_MEMORY;
    in.setData(lent->voxels);
    void* buffer = lent->voxels;
    return getTile(source->getBaseOp(), source->getIndex(), box, in.getDataType(), &buffer, TScaleShiftData());
}

// Writes into memory of the caller, which must have room for all voxels of the box in dataType,
// including those outside the image.
int ImageRequest::getTile(
    BaseOp* module, int output, const SubImgBox& box, int dataType, void** buffer, const TScaleShiftData& mapping)
{
    if (!buffer || !*buffer)
        return KX_BAD_POINTER_OR_0;
    if (!KXSizeOf(dataType))
        return KX_BAD_DATA_TYPE;
    if (const int code = updateProperties(module, output))
        return code;
    if (box.isEmpty())
        return KX_OK;

    Host::Request request;
    ModuleUse use(*module);
    const PagedImg& image = *module->getOutImg(output);
    const unsigned generation = image._generation;
    SubImg tile;
    tile.setDataType(dataType);
    tile.setBox(box);
    tile.setData(*buffer);
    const SubImgBox region = SubImgBox::intersect(box, image.getImageBox());
    // Needed only if the box reaches beyond the image. For an image from 0 to 99 and a box from 90
    // to 109, voxels 100 to 109 stay 0, and the mapping is not applied to them.
    if (region != box)
        std::memset(*buffer, 0, size_t(tile.getNumVoxels()) * size_t(KXSizeOf(dataType)));

    const TileCopy copy(image.getDataType(), dataType, mapping);
    SubImg source;
    source.setDataType(image.getDataType());
    return forEachPage(image, region, [&](const ImageVector& position) -> int {
        PageUse page;
        if (const int code = getPage(*module, output, position, page))
            return code;
        // Checked before the copy, since a changed page extent or type would no longer describe
        // these voxels.
        if (image._generation != generation)
            return KX_OPERATION_INTERRUPTED;
        source.setBox(pageBox(image, position));
        source.setData(page->voxels);
        copy.copy(source, tile, SubImgBox::intersect(region, source.getBox()));
        return KX_OK;
    });
}

int ImageRequest::processAllPages(BaseOp& module, int output, int gridInput, const SubImgBox& box)
{
    Host::Request request;
    ModuleUse use(module);
    // A negative output means that the module only consumes: the pages of input gridInput set the
    // grid, and the module is called once for each. Otherwise the pages of the given output are
    // calculated.
    const bool isInputWanted = output < 0;
    BaseOp* const source = isInputWanted ? module.getInOp(gridInput) : &module;
    const int sourceOutput = isInputWanted ? module.getInOpIndex(gridInput) : output;
    if (!source)
        return KX_OPERATOR_GRAPH_DISCONNECTED;
    if (const int code = updateProperties(source, sourceOutput))
        return code;

    ModuleUse sourceUse(*source);
    const PagedImg& image = *source->getOutImg(sourceOutput);
    const unsigned generation = image._generation;
    // An empty box stands for the whole image, whereas a box that misses the image leaves no pages
    // and gives KX_OK.
    const SubImgBox region = box.isEmpty() ? image.getImageBox() : SubImgBox::intersect(box, image.getImageBox());
    return forEachPage(image, region, [&](const ImageVector& position) -> int {
        if (!isInputWanted) {
            PageUse page;
            const int code = getPage(module, output, position, page);
            return code == KX_OK && image._generation != generation ? KX_OPERATION_INTERRUPTED : code;
        }
        // The grid part carries a box and a type but no voxels, as there is no output to write to.
        SubImg grid;
        grid.setDataType(image.getDataType());
        grid.setBox(pageBox(image, position));
        std::vector<SubImg> inputs(size_t(module.getInputNum()));
        std::vector<PageUse> lent(inputs.size());
        for (size_t i = 0; i < inputs.size(); ++i) {
            if (const int code = getInput(module, int(i), grid, output, inputs[i], lent[i]))
                return code;
            if (image._generation != generation)
                return KX_OPERATION_INTERRUPTED;
        }
        module.calcOutSubImage(&grid, output, inputs.data(), ThreadInfo());
        return image._generation == generation ? KX_OK : KX_OPERATION_INTERRUPTED;
    });
}

bool ImageRequest::isTileCached(BaseOp& module, int output, const SubImgBox& box)
{
    const PagedImg* const image = module.getOutImg(output);
    if (!image || image->_state != PagedImg::State::Fresh)
        return false;
    const SubImgBox region = SubImgBox::intersect(box, image->getImageBox());
    // The visitor's 1 stops the walk at the first page that is not there. A box wholly outside the
    // image needs no page and counts as cached.
    return forEachPage(*image, region, [&](const ImageVector& position) { return image->_pages->find(pageNumber(*image, position)) ? 0 : 1; }) == 0;
}

}
