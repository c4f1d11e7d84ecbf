// A minute of ablation in the middle of a 64 mm cube of tissue.

#include "expect.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <Thermix.h>
#include <vector>

/// Kelvin after that minute, for each of 33 x 33 x 33 knots.
std::vector<float> ablate(double watts)
{
    // deleteObject releases what getObject made, as the pointer goes out of scope at the end of
    // the run.
    const std::unique_ptr<kx::IThermix, decltype(&kx::deleteObject)> simulation(
        kx::getObject("bipolar"), kx::deleteObject);
    EXPECT(simulation);
    kx::ApplicatorParameters probe;
    probe.radius = 2;
    probe.radiusMargin = 0.05;
    probe.insulationLength = 3.9;
    probe.electrode1Length = probe.electrode2Length = 10.1;
    probe.tipLength = 2;
    // The probe is placed in millimetres and the tissue measured in metres, so 32 is the middle of
    // 0.064.
    std::fill_n(probe.gapCentre, 3, 32);
    std::fill_n(probe.axisPoint, 2, 32);
    probe.voltage = 1;
    EXPECT(simulation->set(&probe, nullptr));

    kx::SimulationParameters tissue;
    std::fill_n(tissue.extent, 3, 0.064);
    // A depth of 5 gives 2^5 = 32 cells a side and thus 33 knots, 2 mm apart in a cube of 64 mm.
    tissue.gridDepth = 5;
    tissue.timeStep = 2;
    // 30 steps of 2 seconds make up the minute.
    tissue.numberOfSteps = 30;
    tissue.solverTolerance = 1e-12;
    tissue.solverMaxIterations = 1000;
    tissue.generatorPower = watts;
    EXPECT(simulation->init(&tissue, nullptr));
    for (uint32_t step = 0; step < tissue.numberOfSteps; ++step) {
        EXPECT(simulation->process(nullptr));
    }

    kx::DataPointerRequest request;
    request.index = kx::DataPointerIndex::Temperature;
    EXPECT(simulation->get(&request, nullptr) && request.count == 33 * 33 * 33);
    const auto* const kelvin = static_cast<const float*>(request.data);
    // Copies the temperatures while simulation still exists, as it is destroyed when the function
    // returns.
    return {kelvin, kelvin + request.count};
}

int main()
{
    const auto coagulated = [](const std::vector<float>& tissue) {
        // 60 degrees Celsius is about 333 kelvin; the count of knots above it stands for the
        // heated volume.
        return std::count_if(tissue.begin(), tissue.end(), [](float kelvin) { return kelvin > 273 + 60; });
    };
    const std::vector<float> gentle = ablate(5), strong = ablate(30);
    EXPECT(coagulated(strong) > coagulated(gentle));
    EXPECT(*std::max_element(strong.begin(), strong.end()) < 273 + 101); // water boils
    EXPECT(std::abs(strong.front() - 310) < 1);                          // the corner stays as warm as the body
}
