/*
 * Turns a box of voxels and a viewing direction into three axes, one across the slices and two
 * within them, and walks the slices back to front. The constructor settles the axes, and the
 * drawing templates of the header hand their work for one slice to drawSlices().
 */
#include "gnVoxelGrid.h"

#include "gnMask.h"
#include "gnView.h"

gnVoxelGrid::gnVoxelGrid(
    const std::array<int, 3>& extents, const gnBBox& subVolume, const std::array<int, 3>& steps, short direction)
    : _extents(extents)
{
    // The axes then keep low and high at 0, which drawSlices() takes for an empty box.
    if (!gnView::isDirection(direction)) {
        return;
    }
    const std::size_t strides[3] = {1, std::size_t(extents[0]), std::size_t(extents[0]) * extents[1]};
    const auto axis = [&](int i) {
        const int step = std::max(1, std::min(steps[i], extents[i]));
        return Axis{i, std::max(0, subVolume.getMin(i)), std::min(extents[i], subVolume.getMax(i)), step, strides[i]};
    };
    const int sliceAxis = gnView::sliceAxisOf(direction);
    _slices = axis(sliceAxis);
    _rows = axis(sliceAxis == 1 ? 2 : 1);
    _columns = axis(sliceAxis == 0 ? 2 : 0);
    _upwards = gnView::runsUpwards(direction);
}

void gnVoxelGrid::setMask(const gnMask* mask, std::uint16_t bits)
{
    _maskWords = mask && mask->hasSize(_extents[0], _extents[1], _extents[2]) ? mask->getMaskData() : nullptr;
    _maskBits = bits;
}

short gnVoxelGrid::drawSlices(
    const BreakCheck& shouldBreak, const std::function<void(int slice, unsigned number)>& drawSlice) const
{
    if (_slices.low >= _slices.high || _rows.low >= _rows.high || _columns.low >= _columns.high) {
        return 0;
    }
    unsigned number = 0;
    for (int done = 0; done < _slices.high - _slices.low; done += _slices.step) {
        if (shouldBreak()) {
            return 1;
        }
        // For slices 0 to 9 and a step of 4 this gives 0, 4, 8 upwards and 9, 5, 1 downwards,
        // numbered 0, 1, 2 either way.
        drawSlice(_upwards ? _slices.low + done : _slices.high - 1 - done, number++);
    }
    return 0;
}
