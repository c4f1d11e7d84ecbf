/*
 * Blanks out what lies in front of and behind the patient in each slice. Every image column is
 * searched from both sides for a solid run of voxels, and all between the outermost runs is kept,
 * air in the lungs included. calcOutImageProps chooses the fill value and must run before
 * calcOutSubImage, which writes it. The "upper" fields describe the run at the front, the "lower"
 * ones that at the back.
 */
#include "FindContour2.h"

#include "kxFastLoop.h"
#include "SliceReader.h"

#include <climits>

namespace kx {

KX_CLASS_SOURCE(FindContour2)

namespace {

// What counts as solid: at least `depth` successive rows with values above `threshold`, so that
// thin things such as a blanket or a table's shell can be passed over.
struct SolidRun
{
    int depth;
    int threshold;
};

/// Rows are counted from the front and lie `stride` apart. All columns are worked on together, row by row.
KX_FAST_LOOP void keepPatient(
    const short* in, short* out, int width, int height, ptrdiff_t stride, SolidRun front, SolidRun back, short outside)
{
    std::vector<int> memory(size_t(width) * 4);
    int* __restrict const frontRun = memory.data();
    int* __restrict const backRun = frontRun + width;
    int* __restrict const first = backRun + width;
    int* __restrict const end = first + width;
    // With `first` at the height and `end` at 0, a column without a solid run is blanked from top
    // to bottom.
    std::fill_n(first, width, height);
    for (int y = 0; y < height; ++y) {
        const short* const row = in + y * stride;
        for (int x = 0; x < width; ++x) {
            // The mask is all ones for a solid voxel and 0 otherwise, so the run grows or falls
            // back to 0 without a branch.
            frontRun[x] = (frontRun[x] + 1) & -int(row[x] > front.threshold);
            backRun[x] = (backRun[x] + 1) & -int(row[x] > back.threshold);
            // A run counts from its first row, though it is recognized only `depth` rows on: with
            // a depth of 3 and rows 5 to 7 solid, row 7 gives 7 + 1 - 3 = 5. The minimum keeps the
            // frontmost run.
            first[x] = std::min(int(first[x]), frontRun[x] >= front.depth ? y + 1 - front.depth : height);
            // Each further row of a long enough run moves the end on, so the last such run
            // decides.
            end[x] = std::max(int(end[x]), backRun[x] >= back.depth ? y + 1 : 0);
        }
    }
    for (int y = 0; y < height; ++y) {
        const short* const row = in + y * stride;
        short* const kept = out + y * stride;
        for (int x = 0; x < width; ++x) {
            const short value = row[x];
            kept[x] = (y >= first[x]) & (y < end[x]) ? value : outside;
        }
    }
}

} // namespace

FindContour2::FindContour2() : ClassifierModule(1, 1)
{
    addFields<BoolField>("checkLowerEdge checkUpperEdge ignoreMaxValues showLowerContour showUpperContour useImgMin "
                         "useSmoothing useSymmetricParam");
    addFields<FloatField>("backgroundValue debugLevel lowerContourValue lowerEdgeFraction lowerEdgeMinValue "
                          "lowerLimitToJumps lowerMaxVoxelValue lowerMinDepth lowerMinVoxelValue upperContourValue "
                          "upperEdgeFraction upperEdgeMinValue upperLimitToJumps upperMaxVoxelValue upperMinDepth "
                          "upperMinVoxelValue");
    handleNotificationOn();
}

void FindContour2::handleNotification(Field* changed)
{
    // The output's own notification must not set off another.
    if (changed != getOutputField(0)) {
        getOutputField(0)->notifyAttachments();
    }
}

void FindContour2::calcOutImageProps(int output)
{
    PagedImg& image = *getOutImg(output);
    const short lowest = outsideValueOf(image);
    _outside =
        field<BoolField>("useImgMin").getBoolValue() ? lowest : short(count("backgroundValue", SHRT_MIN, SHRT_MAX));
    image.setDataType(ctValueType);
    // The range has to include the fill value: with a lowest value of -1024 and a background of
    // -2000 the minimum becomes -2000. In the same way a high background raises the maximum.
    image.setMinVoxelValue(std::min(lowest, _outside));
    image.setMaxVoxelValue(std::clamp<double>(image.getMaxVoxelValue(), _outside, SHRT_MAX));
    // A page is one whole slice, because the search needs complete columns.
    image.setPageExt({image.getImgExt().x, image.getImgExt().y, 1, 1, 1, 1});
}

void FindContour2::calcOutSubImage(SubImg* out, int output, SubImg* in)
{
    const int width = int(out->getImgExt().x);
    const int height = int(out->getImgExt().y);
    const bool isFrontLast = getOutImg(output)->getToWorldMatrix()[1][1] < 0;
    // When y runs backwards in the world, the last row is the front. With 512 x 512 voxels the
    // work then starts at voxel 511 * 512 = 261632 and steps by -512.
    const ptrdiff_t frontRow = isFrontLast ? ptrdiff_t(height - 1) * width : 0;
    keepPatient(
        static_cast<const short*>(in->getData()) + frontRow, static_cast<short*>(out->getData()) + frontRow, width,
        height, isFrontLast ? -width : width, {count("upperMinDepth", 1), count("upperMinVoxelValue", SHRT_MIN)},
        {count("lowerMinDepth", 1), count("lowerMinVoxelValue", SHRT_MIN)}, _outside);
}

} // namespace kx
