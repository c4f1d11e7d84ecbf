/*
 * Measures the shape of one slice. Three of the four results come from a coarse grid of samples,
 * which is copied once from the slice and framed, so that the loops can look at neighbours without
 * testing for the edge. The search for pieces erases the samples it has counted, so it runs after
 * the two areas. The border is tested on the voxels themselves, as samples could miss it.
 */
#include "SliceShape.h"

#include <climits>

namespace kx {

namespace {

constexpr double sampleDistance = 3; // millimetres; a skull is thicker
constexpr double likeSize = 0.5;     // the smaller piece over the larger

// CT values
constexpr int denseAbove = -350;
constexpr int tissueAbove = -50;
constexpr int tissueUpTo = 100;
constexpr int boneAbove = 250;
constexpr int evenWithin = 100;

/// Samples of a slice in a frame of nothing, so that each has four neighbours.
struct Samples
{
    static constexpr short nothing = SHRT_MIN;

    explicit Samples(const SliceReader& slice)
    {
        const ImageVector extent = slice.getImage().getImgExt();
        const short outside = outsideValueOf(slice.getImage());
        const int xStep = slice.stepAlong(0, sampleDistance, int(extent.x));
        const int yStep = slice.stepAlong(1, sampleDistance, int(extent.y));
        area = float(xStep * slice.getVoxelSize(0) * yStep * slice.getVoxelSize(1) / 100);
        // One sample at 0, one for each full step and two for the frame: 512 columns at a step of
        // 4 give 127 + 3 = 130.
        width = size_t((extent.x - 1) / xStep) + 3;
        height = size_t((extent.y - 1) / yStep) + 3;
        values.assign(width * height, nothing);
        for (size_t y = 1; y + 1 < height; ++y) {
            const short* const row = slice.row(KXint64(y - 1) * yStep);
            for (size_t x = 1; x + 1 < width; ++x) {
                const short value = row[(x - 1) * size_t(xStep)];
                values[y * width + x] = value > outside ? value : nothing;
            }
        }
    }

    size_t width, height;
    float area; ///< of one sample
    std::vector<short> values;
};

float enclosedArea(const Samples& samples)
{
    struct BoneSpan
    {
        void add(size_t at)
        {
            first = std::min(first, at);
            last = at;
        }
        // Without bone, first stays above last, so neither the loop over such a row nor the test
        // of such a column lets a sample through.
        size_t first = SIZE_MAX, last = 0;
    };
    std::vector<BoneSpan> rows(samples.height), columns(samples.width);
    for (size_t y = 0; y < samples.height; ++y) {
        for (size_t x = 0; x < samples.width; ++x) {
            if (samples.values[y * samples.width + x] > boneAbove) {
                rows[y].add(x);
                columns[x].add(y);
            }
        }
    }
    size_t count = 0;
    for (size_t y = 0; y < samples.height; ++y) {
        for (size_t x = rows[y].first; x < rows[y].last; ++x) {
            const short value = samples.values[y * samples.width + x];
            count += y > columns[x].first && y < columns[x].last && value > tissueAbove && value <= tissueUpTo;
        }
    }
    return float(count) * samples.area;
}

float evenArea(const Samples& samples)
{
    unsigned count = 0;
    // Compares each sample with the one to its left, which the frame provides for the first of a
    // row. 120 beside 40 counts, 150 beside 40 does not.
    for (size_t i = 1; i < samples.values.size(); ++i) {
        count += (samples.values[i] > denseAbove) & (std::abs(samples.values[i] - samples.values[i - 1]) <= evenWithin);
    }
    return float(count) * samples.area;
}

struct Piece
{
    size_t size = 0;
    bool hasBone = false;
};

/// Takes the dense piece around a sample out of the samples, a run in a row at a time.
Piece takePiece(Samples& samples, size_t start)
{
    short* const values = samples.values.data();
    Piece piece;
    for (std::vector<size_t> waiting{start}; !waiting.empty();) {
        size_t at = waiting.back();
        waiting.pop_back();
        // A waiting sample may have been taken with another run since; then this loop and the next
        // end at once. Otherwise it moves to the start of its run, at the latest up to the frame.
        while (values[at] > denseAbove && values[at - 1] > denseAbove) {
            --at;
        }
        for (const size_t first = at; values[at] > denseAbove; ++at) {
            ++piece.size;
            piece.hasBone |= values[at] > boneAbove;
            values[at] = Samples::nothing;
            for (const size_t next : {at - samples.width, at + samples.width}) {
                // One sample is enough for each run in the row above or below, so its first one is
                // put on the list. Beside the start of this run it may be a later one, as the
                // other run can begin further left.
                if (values[next] > denseAbove && (at == first || values[next - 1] <= denseAbove)) {
                    waiting.push_back(next);
                }
            }
        }
    }
    return piece;
}

bool isPair(Samples samples)
{
    Piece largest, second;
    for (size_t i = 0; i < samples.values.size(); ++i) {
        if (samples.values[i] <= denseAbove) {
            continue;
        }
        const Piece piece = takePiece(samples, i);
        // Pieces of 300, 100 and 250 samples end as largest 300 and second 250, which are of like
        // size as 250 is at least 150. With 300 and 100 alone they are not.
        if (piece.size > second.size) {
            second = piece;
        }
        if (second.size > largest.size) {
            std::swap(largest, second);
        }
    }
    return largest.hasBone && second.hasBone && double(second.size) >= likeSize * double(largest.size);
}

bool touchesBorder(const SliceReader& slice)
{
    const ImageVector extent = slice.getImage().getImgExt();
    const int limit = std::max<int>(denseAbove, outsideValueOf(slice.getImage()));
    for (KXint64 y = 0; y < extent.y; ++y) {
        // The other rows jump from the first column to the last. With a single column that jump
        // would be 0 and the loop would not end, so such a row is gone through as a whole.
        const bool isWholeRow = y == 0 || y == extent.y - 1 || extent.x == 1;
        for (KXint64 x = 0; x < extent.x; x += isWholeRow ? 1 : extent.x - 1) {
            if (slice.row(y)[x] > limit) {
                return true;
            }
        }
    }
    return false;
}

} // namespace

SliceShape shapeOf(const SliceReader& slice)
{
    Samples samples(slice);
    // The values in braces are evaluated from left to right, so the samples are moved away after
    // both areas were measured.
    return {enclosedArea(samples), evenArea(samples), isPair(std::move(samples)), touchesBorder(slice)};
}

} // namespace kx
