/*
 * Computes the electric part of a time step: first the potential, then the power it deposits.
 * computeEField() assembles the matrix, holds the electrode knots and solves; computePower() runs
 * the gradient over the knots and scales the result to what the generator delivers. Both use
 * powerDensity, first as the right side of the system and later as the power, so computeEField()
 * must come first and its right side does not survive.
 */
#include "bipolar/BipolarRFA.h"

#include <cmath>

namespace kx {

void BipolarRFA::adjustToBoundaryConditions(
    alg::BandMatrix& matrix, NodeArray& rightHandSide, NodeArray& diagonal, const NodeArray& fixed)
{
    for (int i = 0; i < std::min(fixed.size(), matrix.rows); ++i) {
        // A value of 0 marks a free knot, so only knots with a nonzero value are held.
        if (fixed[i] == 0) {
            continue;
        }
        // Clears row i and column i, which keeps the matrix symmetric. For i = 100 and offset 1
        // these are M(100, 101) and M(99, 100). Near the ends of the matrix a band has no entry in
        // column i, hence the test of the row.
        for (size_t b = 0; b < matrix.bands.size(); ++b) {
            matrix.bands[b][i] = 0;
            if (const int row = i - matrix.offsets[b]; row >= 0 && row < matrix.rows) {
                matrix.bands[b][row] = 0;
            }
        }
        // Must follow the loop, which has cleared the diagonal too. With the right side at 0 the
        // equation then reads x[i] = 0, so the cleared column takes nothing from the other rows.
        matrix.bands[alg::BandMatrix::DiagonalBand][i] = 1;
        diagonal.set(i, 1);
        rightHandSide.set(i, 0);
    }
}

std::optional<alg::SolverResult> BipolarRFA::solve(
    const alg::BandMatrix& matrix, NodeArray& x, double tolerance, ErrorRecord* error, const char* location)
{
    // The parameter is unsigned and may exceed an int: 4000000000 becomes 2147483647 instead of a
    // negative limit.
    const int limit = int(std::min<uint32_t>(_parameters.solverMaxIterations, INT_MAX));
    // No residual is above NaN, so that would pass for convergence.
    const double epsilon = tolerance > 0 ? tolerance : 0;
    const alg::PCGInverse<alg::Vector<float>> solver(matrix, _discretisation->preconditioner, _log, epsilon, limit);
    std::optional<alg::SolverResult> result;
    guarded(error, location, [&] {
        result = solver.solve(_fields->powerDensity, x);
        // Reaching the limit or breaking down is only a warning: x keeps what the solver reached,
        // and finishSolve() accepts it.
        const bool isAtLimit = result->outcome == alg::SolverResult::IterationLimit;
        if (isAtLimit || result->outcome == alg::SolverResult::Breakdown) {
            report(
                error, "warning", location,
                alg::classicText(
                    "The solver ", isAtLimit ? "reached its limit of " : "broke down after ", result->iterations,
                    " iterations with a squared residual of ", result->residual, " (tolerance ", epsilon, ")."));
        }
        return true;
    });
    return result;
}

bool BipolarRFA::finishSolve(const std::optional<alg::SolverResult>& result, const char* location, const char* line)
{
    // Without a result the step ends with false; values that are not finite leave by an exception
    // instead, which the caller has to expect.
    if (!result) {
        return false;
    }
    if (result->outcome == alg::SolverResult::NotFinite) {
        throw NotFinite{location, "The solver met values that are not finite!"};
    }
    _log << line << std::endl;
    return true;
}

bool BipolarRFA::computeEField(ErrorRecord* error)
{
    const char* location = "BipolarRFA::computeEField";
    _log << "\nStart computing electric field." << std::endl;
    KnotFields& fields = *_fields;
    alg::BandMatrix& matrix = _discretisation->potentialMatrix;
    // The assembly adds to what is there, so the last step's matrix and diagonal have to go first.
    matrix.setZero();
    fields.diagonal.setZero();
    _discretisation->grid.traverse(_discretisation->potentialAssembly);
    // Needs the matrix before the electrode rows and columns are cleared, for their couplings
    // carry the electrode values to the free knots.
    matrix.apply(fields.electrodePotential, fields.powerDensity);
    adjustToBoundaryConditions(matrix, fields.powerDensity, fields.diagonal, fields.electrodePotential);

    // The unknown is 0 at the electrodes, and starts from the last step's solution.
    fields.potential += fields.electrodePotential;
    const auto result = solve(matrix, fields.potential, float(_parameters.solverTolerance), error, location);
    // Undoes the shift even when the solve failed. At a knot with electrode value 30 the unknown
    // is 0 and the potential becomes -30; where the value is 0 nothing changes.
    fields.potential -= fields.electrodePotential;
    return finishSolve(result, location, "Finished computation of electric field.");
}

bool BipolarRFA::computePower(ErrorRecord* error)
{
    const char* location = "BipolarRFA::computePower";
    _log << "\nStart computing power." << std::endl;
    const int n = _lattice.knotsPerAxis;
    for (int16_t z = 0; z < n; ++z) {
        for (int16_t y = 0; y < n; ++y) {
            for (int16_t x = 0; x < n; ++x) {
                _discretisation->gradient.exec({x, y, z, int16_t(_parameters.gridDepth)});
            }
        }
    }
    const double rawPower = _fields->powerDensity.norm(1) * _lattice.elementVolume();
    // Stops here because the impedance and the scaling below both divide by this power.
    if (rawPower == 0) {
        return report(error, "warning", location, "whole power is zero!");
    }
    const NotFinite notFinite{location, "The power is not finite!"};
    if (!std::isfinite(rawPower)) {
        throw notFinite;
    }

    return guarded(error, location, [&] {
        // The voltage counts twice, once for each sign, and is taken from the first applicator, so
        // there must be one. A voltage of 30 and a raw power of 36 give an impedance of 60 * 60 /
        // 36 = 100.
        const double betweenElectrodes = 2 * _applicators.begin()->second.voltage;
        const float impedance = float(betweenElectrodes * betweenElectrodes / rawPower);
        _signals.impedance[_step] = impedance;
        const float power = generatorPower(impedance, error) * float(_applicators.size());
        if (!std::isfinite(power)) {
            throw notFinite;
        }
        _signals.power[_step] = power;
        _deliveredEnergy += float(_parameters.timeStep * power);
        // Scales the field so that its total matches the generator: from 36 to 90 each entry grows
        // by 2.5.
        _fields->powerDensity *= float(power / rawPower);
        _log << "Finished computation of power." << std::endl;
        return true;
    });
}

float BipolarRFA::generatorPower(float impedance, ErrorRecord* error)
{
    if (!_generator) {
        // Without a generator model the power falls off as a bell curve around an impedance of
        // 150: at 100 the factor is exp(-0.25), about 0.78, and at 250 it is exp(-1), about 0.37.
        const double mismatch = impedance - 150.0;
        return float(_parameters.generatorPower * std::exp(-0.0001 * mismatch * mismatch));
    }
    float power = 0;
    _generator->outputPower(impedance, &power, float(_step), 0, uint32_t(_applicators.size()), error);
    // NaN is not below 0, so it needs the second test. Returning 0 lets the step go on without
    // heating.
    if (power < 0 || !std::isfinite(power)) {
        report(error, "error", "BipolarRFA::generatorPower", "The generator's power is negative or not finite!");
        return 0;
    }
    return power;
}
} // namespace kx
