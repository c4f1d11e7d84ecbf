/*
 * Advances temperature, latent heat and damage by one time step and derives the tissue's
 * properties from them. Sources act first on each knot alone, then a linear solve spreads the
 * heat, and boiling, damage and properties follow from its result. The power density is first an
 * input and then holds the right-hand side of the solve, so its values do not outlive the
 * transport.
 */
#include "bipolar/BipolarRFA.h"

#include <cmath>

namespace kx {
namespace {

constexpr double BloodHeatCapacity = 4077150; // J/(m³ K)
constexpr float BoilingTemperature = 370;     // K
constexpr double LatentHeatLimit = 2265000;   // J/kg, above which a knot is dry
// Applied once when a knot starts to condense: a store of 2265000 J/kg drops to about 6822 J/kg.
constexpr float CondensationDivisor = 332;
constexpr double ActivationEnergy = 670000; // J/mol
constexpr double GasConstant = 8.314;       // J/(mol K)
constexpr double LogFrequencyFactor = 241.71;
constexpr double WaterShare = 0.715;
constexpr double HeatSolveAccuracy = 1e-3; // K
} // namespace

void BipolarRFA::computeHeatSourcesAndSinks()
{
    _log << "\nStart computing heat sources and sinks." << std::endl;
    KnotFields& fields = *_fields;
    for (int i = 0; i < fields.temperature.size(); ++i) {
        const double temperature = fields.temperature[i];
        const double density = fields.density[i];
        // Positive where the knot is cooler than the body, so that blood warms it.
        const double fromBlood =
            (_parameters.bodyTemperature - temperature) * fields.perfusion[i] * density * BloodHeatCapacity;
        // The 1e-6 keeps the quotient finite should density or heat capacity be 0.
        const double rate = (fields.powerDensity[i] + fromBlood) / (density * fields.heatCapacity[i] + 1e-6);
        fields.temperature[i] = float(temperature - _parameters.probeTemperature + _parameters.timeStep * rate);
    }
    _log << "Finished computing heat sources and sinks." << std::endl;
}

bool BipolarRFA::computeHeatTransport(ErrorRecord* error)
{
    const char* location = "BipolarRFA::computeHeatTransport";
    _log << "\nStart computing heat transport." << std::endl;
    KnotFields& fields = *_fields;
    alg::BandMatrix& matrix = _discretisation->heatMatrix;
    // The right-hand side replaces the power density in its own array, so the sources must have
    // been applied before.
    _discretisation->massMatrix.apply(fields.temperature, fields.powerDensity);
    matrix.setZero();
    fields.diagonal.setZero();
    _discretisation->grid.traverse(_discretisation->heatAssembly);
    adjustToBoundaryConditions(matrix, fields.powerDensity, fields.diagonal, fields.fixedTemperature);
    // A solve would bring the probes' knots only close to 0.
    for (int i = 0; i < fields.temperature.size(); ++i) {
        if (fields.fixedTemperature[i] != 0) {
            fields.temperature[i] = 0;
        }
    }

    // The rows are scaled by the element's volume: a tolerance that suits the potential would leave them unsolved.
    const double residual = HeatSolveAccuracy * _lattice.elementVolume();
    // With sides of 1 mm the volume is 1e-9 m³, the residual 1e-12 and its square 1e-24; a smaller
    // configured tolerance still wins.
    const double tolerance = std::min<double>(float(_parameters.solverTolerance), residual * residual);
    const auto result = solve(matrix, fields.temperature, tolerance, error, location);
    // Done before the result is judged, so the temperature is absolute again even when the solver
    // could not run or finishSolve() throws.
    fields.temperature += float(_parameters.probeTemperature);
    return finishSolve(result, location, "Finished computing heat transport.");
}

void BipolarRFA::computeVaporizationAndCondensation()
{
    _log << "\nStart computing vaporization and condensation." << std::endl;
    KnotFields& fields = *_fields;
    for (int i = 0; i < fields.temperature.size(); ++i) {
        float& store = fields.latentHeat[i];
        const float excess = fields.temperature[i] - BoilingTemperature;
        // A knot above 370 K turns its excess into latent heat until the store passes the limit;
        // only then may it grow hotter.
        const bool boils = excess > 0 && store <= LatentHeatLimit;
        const bool condenses = excess <= 0 && store > 0;
        if (!boils && !condenses) {
            continue;
        }
        // The flag stays set until the knot boils again, so the store is divided only on the first
        // condensing step.
        if (condenses && !fields.phaseFlags[i]) {
            store /= CondensationDivisor;
        }
        fields.phaseFlags[i] = condenses;
        fields.temperature[i] = BoilingTemperature;
        // At 372 K and 3996 J/(kg K), 2 K of excess add 7992 J/kg. While condensing the excess is
        // 0 or negative and can take the store below 0, which updateTissueProperties() clamps.
        store = float(store + double(fields.heatCapacity[i]) * excess);
    }
    _log << "Finished computing vaporization and condensation." << std::endl;
}

void BipolarRFA::computeThermalDamage()
{
    KnotFields& fields = *_fields;
    for (int i = 0; i < fields.temperature.size(); ++i) {
        if (const double temperature = fields.temperature[i]; temperature != 0) {
            // Per second, about 1.2e-8 at 310 K but 0.75 at 333 K.
            const double rate = std::exp(LogFrequencyFactor - ActivationEnergy / (temperature * GasConstant));
            fields.damage[i] = float(fields.damage[i] + _parameters.timeStep * rate);
        }
    }
}

void BipolarRFA::updateTissueProperties()
{
    KnotFields& fields = *_fields;
    for (int i = 0; i < fields.temperature.size(); ++i) {
        // Probe knots keep the conductivity and perfusion that createPotentialMask() gave them.
        if (fields.fixedTemperature[i] != 0) {
            continue;
        }
        const double damaged = 1 - std::exp(-double(fields.damage[i]));
        const double vapour = std::clamp(fields.latentHeat[i] / LatentHeatLimit, 0.0, 1.0);
        const double liquid = 1 - vapour;
        const double warming = fields.temperature[i] - _parameters.bodyTemperature;
        const double wetDensity = (1 - 0.00056 * warming) * nativeTissue::Density;

        fields.electricalConductivity[i] =
            float((damaged * 0.193 + nativeTissue::ElectricalConductivity) * (1 + 0.013 * warming) * liquid);
        fields.thermalConductivity[i] = float((1 + 0.0025 * warming) * nativeTissue::ThermalConductivity);
        // Wet tissue comes to 4215 * 0.715 + 982.395 = 3996 J/(kg K), dry tissue to 1936.
        fields.heatCapacity[i] = float((4215 * liquid + 1334 * vapour) * WaterShare + 982.395);
        fields.density[i] = float((1 - WaterShare) * wetDensity + WaterShare * (liquid * wetDensity + 2.89 * vapour));
        if (fields.damage[i] > 1) {
            fields.perfusion[i] = 0;
        }
    }
}
} // namespace kx
