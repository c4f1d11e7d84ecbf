/*
 * Turns one level of a volume into three upright views by swapping and mirroring its axes, without
 * resampling. calcOutImageProps lets the base class describe the unturned level, then picks the
 * view direction and the mirrored axes by the world matrix and stores them in the output's View.
 * calcOutSubImage relies on that View: it maps a page back to a box of the level, has readBox
 * fetch it, and copies the voxels with steps that undo the turn. So an output's properties must be
 * computed before its pages.
 */
#include "kxBrixVolumeToOrthoImages.h"

#include "kxPageDispatch.h"
#include "kxTraceBuffer.h"

#include <algorithm>
#include <cmath>

namespace kx {

KX_CLASS_SOURCE(BrixVolumeToOrthoImages)

namespace {

/// The world axis that each axis of the image follows, each a different one. With the largest sum of all six choices
/// they are the world's, turned but not mirrored, however oblique the image lies: the largest sum is at least 1, and
/// that of a reflection at most 1.
std::array<size_t, 3> findWorldAxes(const Tmat4& toWorld)
{
    std::array<size_t, 3> axes{0, 1, 2}, best = axes;
    double largestSum = 0;
    do {
        double sum = 0;
        for (size_t axis = 0; axis < 3; ++axis) {
            // Divided by its length, a column counts by direction alone and not by voxel size.
            const double length = Tvec3(toWorld[0][axis], toWorld[1][axis], toWorld[2][axis]).length();
            sum += std::abs(toWorld[axes[axis]][axis]) / length;
        }
        if (sum > largestSum) {
            largestSum = sum;
            best = axes;
        }
    } while (std::next_permutation(axes.begin(), axes.end()));
    return best;
}

/// The steps are from one voxel of the page to the next in its row and column. The page may be wider.
template <class Voxel>
void copySlice(const void* source, const ImageVector& extent, const ImageVector& steps, SubImg& page)
{
    const Voxel* row = static_cast<const Voxel*>(source);
    Voxel* to = static_cast<Voxel*>(page.getData());
    for (KXint64 y = 0; y < extent.y; ++y, row += steps.y, to += page.getImgExt().x) {
        for (KXint64 x = 0; x < extent.x; ++x) {
            to[x] = row[x * steps.x];
        }
    }
}

} // namespace

BrixVolumeToOrthoImages::BrixVolumeToOrthoImages() : BrixVolumeToImage(0, 3)
{
    KX_TRACE("BrixVolumeToOrthoImages::BrixVolumeToOrthoImages()");
    for (View& view : _views) {
        view.transform.setControlMode(OrthoCoordMap::VOXEL_AXES);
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
    view.transform.setImageProperties(sourceExtent, image.getToWorldMatrix());
    const std::array<size_t, 3> worldAxes = findWorldAxes(image.getToWorldMatrix());
    // The map counts axes from 1. It is read at the time of the call, so the answers change with
    // setViewDir.
    const auto worldAxisOf = [&](int axis) { return worldAxes[size_t(view.transform.getCoordMap()[axis] - 1)]; };
    // The patient's left lies to the right, the back to the right or below, and the feet below.
    static const OrthoCoordMap::ViewDir directions[][2] = {
        {OrthoCoordMap::VIEW_123, OrthoCoordMap::VIEW_213},
        {OrthoCoordMap::VIEW_132, OrthoCoordMap::VIEW_312},
        {OrthoCoordMap::VIEW_231, OrthoCoordMap::VIEW_321}};
    view.transform.setViewDir(directions[output][0]);
    // Under the first direction the picture's x may follow a later world axis than its y; the
    // second direction swaps them. So x follows world axis 0 or 1, and axis 2, if in the picture,
    // runs along its y.
    view.transform.setViewDir(directions[output][worldAxisOf(0) > worldAxisOf(1)]);
    const ImageVector extent = view.transform.swapDims(sourceExtent, 0);
    Tmat4 toWorld = view.transform.getOutToWorldMatrix();
    for (size_t axis = 0; axis < 2; ++axis) {
        const size_t main = worldAxisOf(int(axis));
        // World axes 0 and 1 should grow along the picture and axis 2 should fall, so that the
        // head is up. An axis that runs the other way is mirrored.
        view.mirrors[axis] = (toWorld[main][axis] > 0) == (main == 2);
        for (size_t world = 0; view.mirrors[axis] && world < 3; ++world) {
            // The origin moves to the far end before the axis turns round: with 9 voxels of size 1
            // from 0 it becomes 9, and the first centre lies at 8.5, where the ninth was.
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
        // A page is one slice of its view.
        SubImgBox box(page.getBox().first, ImageVector::componentMin(page.getBox().last, imageExtent - ImageVector(1)));
        const ImageVector extent = box.getExtent();
        // These are steps in a buffer of source order. For a page of 37 by 21 whose x follows the
        // source's y, the buffer is 21 wide, so the steps are 21 and 1.
        ImageVector steps = view.transform.swapDims(view.transform.swapDims(extent, 1).strides(), 0);
        KXint64 first = 0;
        for (int axis = 0; axis < 2; ++axis) {
            if (view.mirrors[axis]) {
                // In an image 21 wide, mirrored columns 0 to 7 are columns 13 to 20 of the
                // unmirrored one. Copying then starts 7 steps in and goes backwards.
                box.first[axis] = imageExtent[axis] - 1 - box.last[axis];
                box.last[axis] = box.first[axis] + extent[axis] - 1;
                first += (extent[axis] - 1) * steps[axis];
                steps[axis] *= -1;
            }
        }
        const int voxelSize = page.getVoxelByteSize();
        std::vector<char> voxels(size_t(extent.componentProduct() * voxelSize));
        readBox(view.transform.getSourceBox(box), voxels.data(), voxelSize);
        // A page at the border may reach beyond the image; copySlice does not write there, so that
        // part is cleared here.
        std::memset(page.getData(), 0, page.getNumVoxels() * size_t(voxelSize));
        const auto copy = voxelSize == 1   ? copySlice<uint8_t>
                          : voxelSize == 2 ? copySlice<uint16_t>
                                           : copySlice<uint32_t>;
        copy(&voxels[size_t(first * voxelSize)], extent, steps, page);
    });
}

} // namespace kx
