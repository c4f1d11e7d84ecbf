/*
 * Prints the peak memory of a simulation, compares our solver with Eigen's on the potential's
 * system, and measures a whole run in iterations of Eigen's. Potential copies its fields from a
 * started Simulation and gives both solvers the same matrix and right side. The memory figure
 * belongs to the whole process, so the order of the calls in main() matters.
 */
#include "BestTime.h"
#include "Diffusion.h"
#include "Simulation.h"

#include <sys/resource.h>

namespace {

/// The system of the first step's potential, for both solvers.
struct Potential : Diffusion
{
    explicit Potential(int depth) : Diffusion(depth, {0.064, 0.064, 0.064})
    {
        Simulation simulation(depth, 64);
        simulation.start();
        std::copy_n(simulation[Index::ElectricalConductivity].data, fixed.size(), conductivity.data());
        std::copy_n(simulation[Index::ElectrodePotential].data, fixed.size(), fixed.data());
        assemble();
        matrix.apply(fixed, rightHandSide);
        holdFixedKnots();
        // Converted last, so that Eigen gets the matrix as holdFixedKnots() leaves it.
        peerMatrix = toEigen(matrix);
        peer.setTolerance(1e-5f).compute(peerMatrix);
    }

    void solveWithPeer() { peerSolution = peer.solve(toEigen(rightHandSide)); }

    // Must live as long as peer, since Eigen's iterative solvers keep a reference to the matrix
    // they were given.
    EigenMatrix peerMatrix;
    EigenSolver peer;
    Eigen::VectorXf peerSolution;
};

void peakMemory(int depth)
{
    Simulation simulation(depth, 64);
    simulation.start();
    simulation.step();
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux reports ru_maxrss in units of 1024 bytes.
    const double bytes = 1024.0 * double(usage.ru_maxrss);
    std::printf(
        "peak at depth %d: %.0f MB, %.0f bytes a knot\n", depth, bytes / 1e6,
        bytes / double(simulation[Index::Damage].count));
}

void solve(const char* what, int depth, int rounds)
{
    Potential potential(depth);
    alg::Vector<float> x(potential.matrix.rows);
    int iterations = 0;
    const auto ours = [&] {
        // Each round has to start from zero; from the last round's solution it would have next to
        // nothing left to do.
        x.setZero();
        iterations = potential.solve(x, 1e-5).iterations;
    };
    compareTimes(what, "Eigen", ours, [&] { potential.solveWithPeer(); }, rounds);
    std::printf(
        "    %d and %ld iterations, solutions differ by %.1e\n", iterations, potential.peer.iterations(),
        (toEigen(x) - potential.peerSolution).cwiseAbs().maxCoeff());
}

void wholeRun()
{
    using Clock = std::chrono::steady_clock;
    using Seconds = std::chrono::duration<double>;
    Potential potential(6);
    Seconds theirs{};
    long iterations = 0;
    const auto begin = Clock::now();
    Simulation simulation(6, 64);
    simulation.start();
    for (int step = 0; simulation.step(); ++step) {
        // Eigen's solves are spread over the run, so both timings meet the same state of the
        // machine; their time is taken off again below.
        if (step % 30 == 0) {
            const auto turn = Clock::now();
            potential.solveWithPeer();
            theirs += Clock::now() - turn;
            iterations += potential.peer.iterations();
        }
    }
    const Seconds ours = Clock::now() - begin - theirs;
    // Our time divided by the time of one of Eigen's iterations: 20 s against 2 s for 500
    // iterations makes 5000.
    std::printf(
        "300 steps at depth 6: %.1f s, as long as %.0f of Eigen's iterations\n", ours.count(),
        ours / theirs * double(iterations));
}
} // namespace

int main()
{
    // Has to come first: ru_maxrss never falls, so the larger of the earlier peaks would be
    // reported instead.
    peakMemory(7);
    solve("potential at depth 6", 6, 7);
    solve("potential at depth 7", 7, 2);
    wholeRun();
}
