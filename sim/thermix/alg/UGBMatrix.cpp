/*
 * Lays a banded matrix out in one array and multiplies it by vectors. The constructor takes the
 * offsets from the grid, finds the band for each pair of element corners and points the bands into
 * _storage, through which the matrix is then filled. Both products cut the rows into strips and
 * leave the sums to addStrip(), which relies on ascending offsets.
 */
#include "alg/UGBMatrix.h"

#include "alg/Kernels.h"

#include <algorithm>
#include <climits>
#include <new>

namespace alg {

template <int BandCount, int Nodes, int Strip, class Real>
UGBMatrix<BandCount, Nodes, Strip, Real>::UGBMatrix(
    const grd::GridDefinition& grid, const grd::IndexMapper& mapper, Symmetry symmetry)
    : _symmetry(symmetry)
{
    const size_t n = grid.nodesPerAxis();
    if (grid.neighbourOffsets().size() != BandCount) {
        throw Exception("dimensions don't match", "alg::UGBMatrix::UGBMatrix");
    }
    // Rows are counted in int: 1290 nodes per axis give 2146689000 rows and fit, 1291 give
    // 2151685171 and do not.
    if (n * n * n > INT_MAX) {
        throw std::bad_alloc();
    }
    rows = int(n * n * n);
    std::copy_n(grid.neighbourOffsets().begin(), BandCount, offsets.begin());

    const grd::Element element{0, 0, 0, int16_t(grid.depth())};
    for (int i = 0; i < Nodes; ++i) {
        for (int j = 0; j < Nodes; ++j) {
            const int offset = mapper.localToGlobal(element, j) - mapper.localToGlobal(element, i);
            localToBand[i][j] = int(std::find(offsets.begin(), offsets.end(), offset) - offsets.begin());
        }
    }

    // A lower band of a symmetric matrix is its upper twin, begun earlier by the offset; hence the lead of each band.
    const int firstStored = isSymmetric() ? DiagonalBand : 0;
    const size_t lead = offsets.back();
    _storage.resize((BandCount - firstStored) * (lead + rows));
    // Counts down, so that an upper band has its pointer before its lower twin uses it. With
    // offset -1, entry 5 of the lower band is entry 4 of the upper one: M(5, 4) is M(4, 5).
    for (int b = BandCount - 1; b >= 0; --b) {
        bands[b] = b >= firstStored ? &_storage[(b - firstStored) * (lead + rows) + lead]
                                    : bands[BandCount - 1 - b] + offsets[b];
    }
}

template <int BandCount, int Nodes, int Strip, class Real> void UGBMatrix<BandCount, Nodes, Strip, Real>::setZero()
{
    std::fill(_storage.begin(), _storage.end(), Real(0));
}

template <int BandCount, int Nodes, int Strip, class Real>
void UGBMatrix<BandCount, Nodes, Strip, Real>::apply(const VectorType& arg, VectorType& dest) const
{
    // Each strip is cleared just before it is summed, while it is in the processor's cache. arg
    // and dest must not share storage, as arg is still read after entries of dest have changed,
    // and both need at least rows entries.
    for (int begin = 0; begin < rows; begin += Strip) {
        const int end = std::min(rows, begin + Strip);
        std::fill(dest.data() + begin, dest.data() + end, Real(0));
        addStrip(arg.data(), dest.data(), begin, end);
    }
}

template <int BandCount, int Nodes, int Strip, class Real>
void UGBMatrix<BandCount, Nodes, Strip, Real>::applyAdd(const VectorType& arg, VectorType& dest) const
{
    for (int begin = 0; begin < rows; begin += Strip) {
        addStrip(arg.data(), dest.data(), begin, std::min(rows, begin + Strip));
    }
}

template <int BandCount, int Nodes, int Strip, class Real>
void UGBMatrix<BandCount, Nodes, Strip, Real>::applyAddFirst(
    const std::vector<VectorType>& args, std::vector<VectorType>& dests) const
{
    if (!args.empty() && !dests.empty()) {
        applyAdd(args.front(), dests.front());
    }
}

// The nine bands into one plane of nodes go together, but for the few rows where only some of them have a column.
template <int BandCount, int Nodes, int Strip, class Real>
void UGBMatrix<BandCount, Nodes, Strip, Real>::addStrip(const Real* arg, Real* dest, int begin, int end) const
{
    constexpr int group = kernels::BandsAtOnce;
    const auto addBand = [&](int b, int from, int to) {
        for (int r = std::max(from, -offsets[b]); r < std::min(to, rows - offsets[b]); ++r) {
            dest[r] += bands[b][r] * arg[r + offsets[b]];
        }
    };
    for (int first = 0; first < BandCount; first += group) {
        // From row `from` on, the group's lowest offset has a column; before row `to`, its highest
        // has one. With 27 rows in one strip and offsets from -13 to -5, rows 13 to 26 take the
        // kernel and rows 5 to 12 go band by band.
        const int from = std::clamp(-offsets[first], begin, end);
        const int to = std::clamp(rows - offsets[first + group - 1], from, end);
        for (int b = first; b < first + group; ++b) {
            addBand(b, begin, from);
            addBand(b, to, end);
        }
        // Without a full row the pointers below could lie outside arg; addBand() has already
        // covered the strip.
        if (from == to) {
            continue;
        }
        const Real* entries[group];
        const Real* factors[group];
        for (int k = 0; k < group; ++k) {
            entries[k] = bands[first + k] + from;
            factors[k] = arg + (from + offsets[first + k]);
        }
        kernels::addBandProducts(dest + from, entries, factors, to - from);
    }
}

template class UGBMatrix<27, 8, 2048, float>;
} // namespace alg
