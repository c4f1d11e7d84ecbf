/*
 * Checks the finite element parts against independent calculations: element matrices against
 * numerical integration, band products and the conjugate gradient solver against Eigen, and the
 * assembled problem against a known solution. Diffusion supplies the assembled problems, while
 * randomise() fills matrices and conductivities. Tolerances allow for float rounding, except where
 * symmetry must hold exactly.
 */
#include "Diffusion.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using Vector = alg::Vector<float>;

void randomise(float* values, int count, float from, float to)
{
    // The seed is fixed, but the generator lives on between calls, so the values depend on which
    // tests ran before.
    static std::mt19937 random(1);
    std::generate_n(values, count, [&] { return std::uniform_real_distribution<float>(from, to)(random); });
}

/// For u = sin(pi x) sin(pi y) sin(pi z) with the conductivity 1 + x, in coordinates from 0 to 1.
double largestError(int depth)
{
    const std::array<double, 3> extent{0.03, 0.05, 0.08};
    Diffusion problem(depth, extent);
    const int n = problem.n;
    // All three start at zero, which makes zero the solver's first guess.
    Vector exact(n * n * n), source(exact), solution(exact);
    for (int i = 0; i < exact.size(); ++i) {
        const int knot[3] = {i % n, i / n % n, i / n / n};
        const double x = knot[0] / (n - 1.0);
        const double across = std::sin(M_PI * knot[1] / (n - 1)) * std::sin(M_PI * knot[2] / (n - 1));
        exact[i] = float(std::sin(M_PI * x) * across);
        problem.conductivity[i] = float(1 + x);
        // The source is -div((1 + x) grad u). This term comes from the slope of the conductivity;
        // the loop adds (1 + x) (pi / extent)² u for each axis. Dividing by the extents turns
        // derivatives in 0 to 1 into those in the real box.
        source[i] = float(-M_PI * std::cos(M_PI * x) * across / (extent[0] * extent[0]));
        for (int axis = 0; axis < 3; ++axis) {
            source[i] += float((1 + x) * std::pow(M_PI / extent[axis], 2) * exact[i]);
            // Counts the axes on which the knot lies at an end: 0 inside, and 1, 2 or 3 on a face,
            // an edge or a corner.
            problem.fixed[i] += knot[axis] % (n - 1) == 0;
        }
    }
    alg::BandMatrix mass(problem.grid, problem.mapper);
    kx::MassCallback massAssembly(problem.grid, mass, problem.elements);
    problem.grid.traverse(massAssembly);
    // The mass matrix weights the source at the knots with the shape functions, as the right-hand
    // side of the finite element equations requires.
    mass(source, problem.rightHandSide);
    problem.assemble();
    problem.holdFixedKnots();
    // Solved so closely that what remains is mainly the error of the grid, which is what the
    // caller measures.
    EXPECT_EQ(problem.solve(solution, 1e-7).outcome, alg::SolverResult::Converged);
    return (toEigen(solution) - toEigen(exact)).cwiseAbs().maxCoeff();
}
} // namespace

TEST(ElementMatrices, EqualGaussQuadrature)
{
    const double h[3] = {0.001, 0.0025, 0.004};
    kx::ElementMatrices matrices;
    ASSERT_TRUE(matrices.setElementSize(float(h[0]), float(h[1]), float(h[2])));
    // The comparison below uses the sizes set before, so it also shows that the refused call left
    // the stiffness alone.
    EXPECT_FALSE(matrices.setElementSize(1, 0, 1));
    // A corner's shape function at a Gauss point, differentiated along one axis or none.
    const auto shape = [&h](int corner, int point, int derivedAxis) {
        double product = 1;
        for (int axis = 0; axis < 3; ++axis) {
            // The two Gauss points of an axis, about 0.211 and 0.789. They integrate cubics
            // exactly, and products of two shape functions are at most quadratic along an axis, so
            // the sums are exact but for rounding.
            const double t = 0.5 + ((point >> axis & 1) - 0.5) / std::sqrt(3);
            const bool isUpper = corner >> axis & 1;
            product *= axis == derivedAxis ? (isUpper ? 1 : -1) / h[axis] : isUpper ? t : 1 - t;
        }
        return product;
    };
    for (int entry = 0; entry < 64; ++entry) {
        const int i = entry / 8, j = entry % 8;
        double mass = 0, stiffness = 0;
        for (int point = 0; point < 8; ++point) {
            mass += shape(i, point, -1) * shape(j, point, -1) / 8;
            for (int axis = 0; axis < 3; ++axis) {
                stiffness += shape(i, point, axis) * shape(j, point, axis) * h[0] * h[1] * h[2] / 8;
            }
        }
        EXPECT_NEAR(matrices.mass[i][j], mass, 1e-8);
        EXPECT_NEAR(matrices.stiffness[i][j], stiffness, 1e-9);
    }
}

TEST(BandMatrix, ProductEqualsEigens)
{
    for (const alg::Symmetry symmetry : {alg::Symmetry::General, alg::Symmetry::Symmetric}) {
        for (const int depth : {0, 1, 2, 4}) {
            Diffusion problem(depth, {1, 1, 1}, symmetry);
            alg::BandMatrix& matrix = problem.matrix;
            // Random entries come out symmetric where the matrix was made Symmetric, as the last
            // check of the loop confirms.
            for (float* band : matrix.bands) {
                randomise(band, matrix.rows, -1, 1);
            }
            std::vector<Vector> x(1, Vector(matrix.rows)), y = x;
            randomise(x[0].data(), matrix.rows, -1, 1);
            const EigenMatrix peer = toEigen(matrix);
            const Eigen::VectorXf expected = peer * toEigen(x[0]);
            // NAN would survive in the result if apply() added to the old content instead of
            // overwriting it.
            y[0].setAll(NAN);
            matrix.apply(x[0], y[0]);
            EXPECT_LT((toEigen(y[0]) - expected).norm(), 1e-6 * expected.norm()) << depth;
            matrix.applyAddFirst(x, y);
            // The second call adds to what the first one left, hence twice the product.
            EXPECT_LT((toEigen(y[0]) - 2 * expected).norm(), 2e-6 * expected.norm()) << depth;
            EXPECT_EQ((EigenMatrix(peer.transpose()) - peer).norm() < 1e-5, matrix.isSymmetric());
        }
    }
}

TEST(PCGInverse, KeepsStepWithEigen)
{
    for (const alg::Symmetry symmetry : {alg::Symmetry::General, alg::Symmetry::Symmetric}) {
        Diffusion problem(4, {0.03, 0.05, 0.04}, symmetry);
        randomise(problem.conductivity.data(), problem.matrix.rows, 0.1f, 1);
        problem.assemble();
        // Holds both the first and last row, where bands reach outside the matrix, and two knots
        // in between.
        problem.fixed[0] = problem.fixed[2000] = 1;
        problem.fixed[2600] = problem.fixed[problem.matrix.rows - 1] = -1;
        // Uses the matrix as assemble() leaves it, so it comes before the fixed knots are held.
        problem.matrix.apply(problem.fixed, problem.rightHandSide);
        problem.holdFixedKnots();

        const EigenMatrix matrix = toEigen(problem.matrix);
        // Conjugate gradients need a symmetric matrix, so holding knots must keep it so to the
        // last bit.
        EXPECT_EQ((EigenMatrix(matrix.transpose()) - matrix).norm(), 0);
        EigenSolver peer(matrix);
        const Eigen::VectorXf expected = peer.setTolerance(1e-5f).solve(toEigen(problem.rightHandSide));
        Vector x(problem.matrix.rows);
        // Eigen's solver scales by the diagonal by default, as DiagonalScaling does here, and both
        // stop at 1e-5 relative to the right-hand side. Only rounding should separate their
        // iteration counts.
        EXPECT_NEAR(problem.solve(x, 1e-5).iterations, peer.iterations(), 2);
        EXPECT_LT((toEigen(x) - expected).norm(), 1e-4 * expected.norm());
    }
}

TEST(PCGInverse, TellsHowItEnded)
{
    Vector ones(3), x(3);
    ones.setAll(1);
    Vector diagonal(ones);
    // Divides by the entries of diagonal and follows its later changes, which the cases below use
    // to switch the operator.
    const kx::DiagonalScaling op(diagonal), identity(ones);
    std::ostringstream log;
    alg::PCGInverse<Vector> solver(op, identity, log, 0, 5);
    solver.applyAdd(ones, x);
    EXPECT_TRUE(x == ones);
    // The residual is a squared norm: three ones give 3.
    EXPECT_EQ(
        log.str(), "0 pcg-Iterationen, Residuum:3" + std::string(21, ' ') + "\r1 pcg-Iterationen  Residuum:0" +
                       std::string(13, ' ') + "\r\n");

    log.str("");
    solver.quiet = true;
    // x already holds the solution, and solve() starts from it.
    EXPECT_EQ(solver.solve(ones, x).iterations, 0);
    // Makes the operator negative, which conjugate gradients can't handle.
    diagonal.setAll(-1);
    EXPECT_EQ(solver.solve(ones, x).outcome, alg::SolverResult::Breakdown);
    diagonal[1] = NAN;
    EXPECT_EQ(solver.solve(ones, x).outcome, alg::SolverResult::NotFinite);
    EXPECT_EQ(log.str(), "");
    diagonal.setAll(2);
    EXPECT_EQ(
        alg::PCGInverse<Vector>(op, identity, log, 0, 0).solve(ones, x).outcome, alg::SolverResult::IterationLimit);
    // After the failures above x is still what it was.
    EXPECT_TRUE(x == ones);

    // An entry of 0 adds nothing, where 2 adds a half.
    diagonal[1] = 0;
    op.applyAdd(ones, x);
    EXPECT_EQ(std::vector(x.begin(), x.end()), (std::vector{1.5f, 1.f, 1.5f}));
}

TEST(Diffusion, ErrorFallsWithTheSquareOfTheElementSize)
{
    // From one depth to the next the element size halves, so a second-order method divides the
    // error by about 4.
    const double errors[] = {largestError(3), largestError(4), largestError(5)};
    EXPECT_NEAR(errors[0] / errors[1], 4, 0.5);
    EXPECT_NEAR(errors[1] / errors[2], 4, 0.5);
}
