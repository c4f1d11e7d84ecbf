/*
 * Builds and solves a small diffusion problem, and copies matrices and vectors into Eigen's types
 * for comparison. A test fills the conductivity, the right-hand side and the fixed knots, then
 * calls assemble(), holdFixedKnots() and solve() in that order.
 */
#pragma once

#include "bipolar/BipolarRFA.h"

#include <Eigen/Sparse>

using EigenMatrix = Eigen::SparseMatrix<float, Eigen::RowMajor>;
using EigenSolver = Eigen::ConjugateGradient<EigenMatrix, Eigen::Lower | Eigen::Upper>;

// A view without a copy, so the vector must outlive it.
inline Eigen::Map<const Eigen::VectorXf> toEigen(const alg::Vector<float>& vector)
{
    return {vector.data(), vector.size()};
}

/// Without the entries that are 0.
inline EigenMatrix toEigen(const alg::BandMatrix& matrix)
{
    EigenMatrix result(matrix.rows, matrix.rows);
    result.reserve(Eigen::VectorXi::Constant(matrix.rows, 27));
    for (int row = 0; row < matrix.rows; ++row) {
        for (int b = 0; b < 27; ++b) {
            const int column = row + matrix.offsets[b];
            if (column >= 0 && column < matrix.rows && matrix.bands[b][row] != 0) {
                // Added, not assigned, because bands can share a column. With 2 nodes per axis a
                // step along x is 1, and so is one along y less one along x, 2 - 1.
                result.coeffRef(row, column) += matrix.bands[b][row];
            }
        }
    }
    result.makeCompressed();
    return result;
}

/// -div(conductivity grad u) = f in a box, put together from the parts that the simulation uses.
struct Diffusion
{
    Diffusion(int depth, std::array<double, 3> extent, alg::Symmetry symmetry = alg::Symmetry::Symmetric)
        : mapper(depth), grid(depth, 3, mapper), matrix(grid, mapper, symmetry)
    {
        // The grid starts as the unit cube, so its finest volume h³ is stretched to the box.
        grid.volume.back() *= extent[0] * extent[1] * extent[2];
        elements.setElementSize(float(extent[0] / (n - 1)), float(extent[1] / (n - 1)), float(extent[2] / (n - 1)));
    }

    void assemble()
    {
        kx::AssemblyCallback assembly(grid, matrix, conductivity, diagonal, elements);
        grid.traverse(assembly);
    }

    void holdFixedKnots() { kx::BipolarRFA::adjustToBoundaryConditions(matrix, rightHandSide, diagonal, fixed); }

    alg::SolverResult solve(alg::Vector<float>& x, double relativeResidual) const
    {
        std::ostringstream log;
        const kx::DiagonalScaling scaling(diagonal);
        // The solver compares squared norms, so the relative residual is squared too: 1e-5 becomes
        // 1e-10 times the right-hand side's square. The solver starts from what x holds.
        const double epsilon = relativeResidual * relativeResidual * (rightHandSide * rightHandSide);
        return alg::PCGInverse<alg::Vector<float>>(matrix, scaling, log, epsilon, 5000).solve(rightHandSide, x);
    }

    // The order of the members matters: the grid keeps a reference to the mapper, n comes from the
    // grid, and the arrays take their extents from n.
    grd::LTIndexMapper mapper;
    grd::UniformGrid grid;
    const int16_t n = int16_t(grid.nodesPerAxis());
    alg::BandMatrix matrix;
    kx::ElementMatrices elements;
    kx::NodeArray conductivity{n, n, n};
    kx::NodeArray diagonal{n, n, n};
    kx::NodeArray rightHandSide{n, n, n};
    kx::NodeArray fixed{n, n, n};
};
