#pragma once

#include "alg/Op.h"
#include "grd/GridDefinition.h"

#include <array>
#include <vector>

namespace alg {

enum class Symmetry { General, Symmetric };

/// The matrix of trilinear elements on a uniform grid, as one band for each of a node's 27 neighbours.
///
/// M(r, r + offsets[b]) is bands[b][r]; all start at 0. Positions whose column is outside the matrix are never read.
/// Those whose neighbour is outside the grid wrap into the next row of nodes and must stay 0.
///
/// In a symmetric matrix M(r, c) and M(c, r) are the same float, reached through either band. That halves the memory,
/// and the time of a product, which is that of reading the bands.
template <int BandCount, int ElementNodes, int StripRows, class RealType>
class THERMIX_EXPORT UGBMatrix : public Op<Vector<RealType>>
{
public:
    using VectorType = Vector<RealType>;
    static constexpr int DiagonalBand = BandCount / 2;

    /// For a grid of three dimensions; keeps neither it nor the mapper. Throws std::bad_alloc.
    UGBMatrix(const grd::GridDefinition& grid, const grd::IndexMapper& mapper, Symmetry symmetry = Symmetry::General);
    UGBMatrix(const UGBMatrix&) = delete;
    UGBMatrix& operator=(const UGBMatrix&) = delete;

    void apply(const VectorType& arg, VectorType& dest) const override;
    void applyAdd(const VectorType& arg, VectorType& dest) const override;
    /// applyAdd() for the first vector of each list.
    virtual void applyAddFirst(const std::vector<VectorType>& args, std::vector<VectorType>& dests) const;

    void setZero();
    bool isSymmetric() const { return _symmetry == Symmetry::Symmetric; }

    std::array<RealType*, BandCount> bands;
    std::array<int, BandCount> offsets;
    /// The band that couples corner i of an element, as the row, with its corner j.
    int localToBand[ElementNodes][ElementNodes];
    int rows;

private:
    void addStrip(const RealType* arg, RealType* dest, int begin, int end) const;

    Symmetry _symmetry;
    std::vector<RealType> _storage;
};

using BandMatrix = UGBMatrix<27, 8, 2048, float>;
extern template class UGBMatrix<27, 8, 2048, float>;
} // namespace alg
