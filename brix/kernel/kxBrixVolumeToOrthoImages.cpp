#include "kxBrixVolumeToOrthoImages.h"

#include "kxPageDispatch.h"
#include "kxTraceBuffer.h"

#include <cmath>

namespace kx {

KX_CLASS_SOURCE(BrixVolumeToOrthoImages)

namespace {

/// Pictures show the patient's left and back to the right and below, and the feet below.
bool runsAgainstScreen(const Tmat4& toWorld, size_t viewAxis)
{
    size_t main = 0;
    for (size_t world = 1; world < 3; ++world) {
        main = std::abs(toWorld[world][viewAxis]) > std::abs(toWorld[main][viewAxis]) ? world : main;
    }
    return (toWorld[main][viewAxis] > 0) == (main == 2);
}

/// From rows without gaps into a page that may be wider.
template <class Voxel> void copySlice(const void* source, const ImageVector& extent, SubImg& page, const bool* mirrors)
{
    const Voxel* row = static_cast<const Voxel*>(source);
    for (KXint64 y = 0; y < extent.y; ++y, row += extent.x) {
        const KXint64 pageRow = mirrors[1] ? extent.y - 1 - y : y;
        Voxel* const to = static_cast<Voxel*>(page.getData()) + pageRow * page.getImgExt().x;
        mirrors[0] ? std::reverse_copy(row, row + extent.x, to) : std::copy(row, row + extent.x, to);
    }
}

} // namespace

BrixVolumeToOrthoImages::BrixVolumeToOrthoImages() : BrixVolumeToImage(0, 3)
{
    KX_TRACE("BrixVolumeToOrthoImages::BrixVolumeToOrthoImages()");
    const OrthoCoordMap::ViewDir views[] = {OrthoCoordMap::VIEW_123, OrthoCoordMap::VIEW_132, OrthoCoordMap::VIEW_231};
    for (size_t i = 0; i < _views.size(); ++i) {
        _views[i].transform.setViewDir(views[i]);
        _views[i].transform.setControlMode(OrthoCoordMap::VOXEL_AXES);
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
    View& view = _views[size_t(output)];
    const ImageVector sourceExtent = image.getImgExt();
    const ImageVector extent = view.transform.swapDims(sourceExtent, 0);
    view.transform.setImageProperties(sourceExtent, image.getToWorldMatrix());
    Tmat4 toWorld = view.transform.getOutToWorldMatrix();
    for (size_t axis = 0; axis < 2; ++axis) {
        view.mirrors[axis] = runsAgainstScreen(toWorld, axis);
        for (size_t world = 0; view.mirrors[axis] && world < 3; ++world) {
            toWorld[world][3] += toWorld[world][axis] * double(extent[int(axis)]);
            toWorld[world][axis] *= -1;
        }
    }
    image.setPageExt(getOutPageExt(sourceExtent, image.getPageExt(), image.getDataType(), output));
    image.setImgExt(extent);
    image.setToWorldMatrix(toWorld);
}

ImageVector BrixVolumeToOrthoImages::getOutPageExt(
    const ImageVector& sourceExtent, const ImageVector& sourcePageExtent, int dataType, int output) const
{
    ImageVector page(sourcePageExtent.x, sourcePageExtent.y, 1, 1, 1, 1);
    adaptPageExt(page, dataType, _views[size_t(output)].transform.swapDims(sourceExtent, 0), sourceExtent, {}, {}, {});
    return page;
}

void BrixVolumeToOrthoImages::calcOutSubImage(SubImg* out, int output, SubImg* /*in*/)
{
    KX_TRACE("BrixVolumeToOrthoImages::calcOutSubImage()");
    const ImageVector imageExtent = getOutImg(output)->getImgExt();
    const View& view = _views[size_t(output)];
    dispatchPage("kxBrixVolumeToOrthoImages", out, [&](SubImg& page) {
        // A page is one slice of its view, and the view's x and y are axes of the volume in their own order. So the
        // voxels come in the order of the page, and need no turning.
        SubImgBox box(page.getBox().first, ImageVector::componentMin(page.getBox().last, imageExtent - ImageVector(1)));
        const ImageVector extent = box.getExtent();
        for (int axis = 0; axis < 2; ++axis) {
            if (view.mirrors[axis]) {
                box.first[axis] = imageExtent[axis] - 1 - box.last[axis];
                box.last[axis] = box.first[axis] + extent[axis] - 1;
            }
        }
        const int voxelSize = page.getVoxelByteSize();
        std::vector<char> voxels(size_t(extent.componentProduct() * voxelSize));
        readBox(view.transform.getSourceBox(box), voxels.data(), voxelSize);
        std::memset(page.getData(), 0, page.getNumVoxels() * size_t(voxelSize));
        (voxelSize == 1 ? copySlice<uint8_t> : copySlice<uint16_t>)(voxels.data(), extent, page, view.mirrors);
    });
}

} // namespace kx
