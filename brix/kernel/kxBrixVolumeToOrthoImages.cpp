#include "kxBrixVolumeToOrthoImages.h"

#include "kxPageDispatch.h"
#include "kxTraceBuffer.h"

namespace kx {

KX_CLASS_SOURCE(BrixVolumeToOrthoImages)

namespace {

/// For a page that is one slice thick.
void clearBeyondImage(SubImg& page, const ImageVector& imageExtent)
{
    const ImageVector extent = page.getImgExt();
    const ImageVector inside = ImageVector::componentMin(extent, imageExtent - page.getBox().first);
    const KXint64 voxelSize = page.getVoxelByteSize();
    for (KXint64 y = 0; y < extent.y; ++y) {
        const KXint64 first = y < inside.y ? inside.x : 0;
        char* const row = static_cast<char*>(page.getData()) + y * extent.x * voxelSize;
        std::fill(row + first * voxelSize, row + extent.x * voxelSize, 0);
    }
}

} // namespace

BrixVolumeToOrthoImages::BrixVolumeToOrthoImages() : BrixVolumeToImage(0, 3)
{
    KX_TRACE("BrixVolumeToOrthoImages::BrixVolumeToOrthoImages()");
    const OrthoCoordMap::ViewDir views[] = {OrthoCoordMap::VIEW_123, OrthoCoordMap::VIEW_132, OrthoCoordMap::VIEW_231};
    for (size_t i = 0; i < _transforms.size(); ++i) {
        _transforms[i].setViewDir(views[i]);
        _transforms[i].setControlMode(OrthoCoordMap::VOXEL_AXES);
    }
}

void BrixVolumeToOrthoImages::calcOutImageProps(int output)
{
    KX_TRACE("BrixVolumeToOrthoImages::calcOutImageProps()");
    BrixVolumeToImage::calcOutImageProps(output);
    PagedImg& image = *getOutImg(output);
    if (!image.isUpToDate() || showsGradients()) {
        image.setOutOfDate();
        return;
    }
    OrthoCoordTrafo& transform = _transforms[size_t(output)];
    const ImageVector sourceExtent = image.getImgExt();
    transform.setImageProperties(sourceExtent, image.getToWorldMatrix());
    image.setPageExt(getOutPageExt(sourceExtent, image.getPageExt(), image.getDataType(), output));
    image.setImgExt(transform.swapDims(sourceExtent, 0));
    image.setToWorldMatrix(transform.getOutToWorldMatrix());
}

ImageVector BrixVolumeToOrthoImages::getOutPageExt(
    const ImageVector& sourceExtent, const ImageVector& sourcePageExtent, int dataType, int output) const
{
    ImageVector page(sourcePageExtent.x, sourcePageExtent.y, 1, 1, 1, 1);
    adaptPageExt(page, dataType, _transforms[size_t(output)].swapDims(sourceExtent, 0), sourceExtent, {}, {}, {});
    return page;
}

void BrixVolumeToOrthoImages::calcOutSubImage(SubImg* out, int output, SubImg* /*in*/)
{
    KX_TRACE("BrixVolumeToOrthoImages::calcOutSubImage()");
    const ImageVector imageExtent = getOutImg(output)->getImgExt();
    dispatchPage("kxBrixVolumeToOrthoImages", out, [&](SubImg& page) {
        // A page is one slice of its view, and the view's x and y are axes of the volume in their own order. So the
        // voxels come in the order of the page, and need no turning.
        readBox(_transforms[size_t(output)].getSourceBox(page.getBox()), page);
        clearBeyondImage(page, imageExtent);
    });
}

} // namespace kx
