// Heats the middle of a 64 mm cube of tissue with one probe for five minutes, and prints how that goes.

#include "Thermix.h"

#include <algorithm>
#include <cstdio>
#include <memory>

namespace {

// The extent is in metres, unlike the probe's millimetres. Depth 6 makes 64 elements along each
// axis, so that each is 1 mm wide, and 300 steps of 1 s make the five minutes.
kx::SimulationParameters cube()
{
    kx::SimulationParameters cube;
    std::fill_n(cube.extent, 3, 0.064);
    cube.gridDepth = 6;
    cube.timeStep = 1;
    cube.numberOfSteps = 300;
    cube.solverTolerance = 1e-12;
    cube.solverMaxIterations = 1000;
    cube.generatorPower = 20;
    return cube;
}

// In millimetres: 32 is the middle of the 64 mm cube. The axis needs two coordinates, as it runs
// along z.
kx::ApplicatorParameters probe()
{
    kx::ApplicatorParameters probe;
    probe.radius = 2;
    probe.radiusMargin = 0.05;
    probe.insulationLength = 3.9;
    probe.electrode1Length = 10.1;
    probe.electrode2Length = 10.1;
    probe.tipLength = 2;
    std::fill_n(probe.gapCentre, 3, 32);
    std::fill_n(probe.axisPoint, 2, 32);
    probe.voltage = 1;
    return probe;
}

// A view of an array that the simulation owns; it must not outlive the simulation.
struct Floats
{
    const float* begin;
    const float* end;
};

// For arrays of float. PhaseFlags holds bytes, which the cast would misread.
Floats floats(kx::IThermix& simulation, kx::DataPointerIndex index)
{
    kx::DataPointerRequest request;
    request.index = index;
    simulation.get(&request, nullptr);
    const auto* data = static_cast<const float*>(request.data);
    return {data, data + request.count};
}

// Counts the knots whose damage is above 1 and gives each the volume of one element. The factor
// 1e6 turns cubic metres into millilitres: at 1 mm a knot counts for 0.001 ml, so 1780 knots make
// 1.78 ml.
double damagedMillilitres(kx::IThermix& simulation)
{
    kx::GridInfo grid;
    simulation.get(&grid, nullptr);
    const Floats damage = floats(simulation, kx::DataPointerIndex::Damage);
    const auto knots = std::count_if(damage.begin, damage.end, [](float value) { return value > 1; });
    return double(knots) * grid.elementSize[0] * grid.elementSize[1] * grid.elementSize[2] * 1e6;
}

void print(const kx::ErrorRecord& error)
{
    // An empty kind means that there is nothing to report.
    if (error.kind[0]) {
        std::fprintf(stderr, "%.32s in %.128s: %.512s\n", error.kind, error.location, error.message);
    }
}
} // namespace

int main()
{
    const std::unique_ptr<kx::IThermix, decltype(&kx::deleteObject)> simulation(
        kx::getObject("bipolar"), kx::deleteObject);
    const kx::SimulationParameters parameters = cube();
    const kx::ApplicatorParameters applicator = probe();
    kx::ErrorRecord error;
    // The probe is set before init(), and the first call that fails skips the rest.
    if (!simulation || !simulation->set(&applicator, &error) || !simulation->init(&parameters, &error)) {
        print(error);
        return 1;
    }

    const auto at = [&](kx::DataPointerIndex index, uint32_t step) { return floats(*simulation, index).begin[step]; };
    std::puts("time/s  impedance/ohm  power/W  highest/K  damaged/ml");
    for (uint32_t step = 1; step <= parameters.numberOfSteps; ++step) {
        // Cleared so that an earlier report isn't printed again. A step may report something and
        // still succeed, hence the print before the test.
        error = {};
        const bool isDone = simulation->process(&error);
        print(error);
        if (!isDone) {
            return 1;
        }
        // Prints steps 1, 10, 20 and so on to 300, which makes 31 rows.
        if (step == 1 || step % 10 == 0) {
            std::printf(
                "%6.0f %14.1f %8.2f %10.1f %11.2f\n", step * parameters.timeStep,
                at(kx::DataPointerIndex::ImpedanceSeries, step), at(kx::DataPointerIndex::PowerSeries, step),
                at(kx::DataPointerIndex::MaxTemperatureSeries, step), damagedMillilitres(*simulation));
            std::fflush(stdout);
        }
    }
    std::printf("delivered: %.0f J\n", at(kx::DataPointerIndex::DeliveredEnergy, 0));
}
