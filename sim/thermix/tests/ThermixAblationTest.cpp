/*
 * Runs whole ablations and compares their impedance, energy, damage and temperature with reference
 * figures. Most checks divide by the reference and allow a relative error around 1, so 0.02 means
 * two percent.
 */
#include "Simulation.h"

#include <gtest/gtest.h>

#include <cmath>

// The figures in this file come from an independent implementation of the model.

TEST(Ablation, FiveMinutesAtTwentyWatts)
{
    Simulation simulation(6, 64);
    ASSERT_TRUE(simulation.start());
    for (int step = 1; step <= 300; ++step) {
        ASSERT_TRUE(simulation.step());
        ASSERT_EQ(simulation.report(), "");
    }
    const Floats damage = simulation[Index::Damage];
    EXPECT_NEAR(simulation[Index::ImpedanceSeries][1] / 126.3, 1, 0.02);
    EXPECT_NEAR(simulation[Index::ImpedanceSeries][300] / 85.3, 1, 0.02);
    // In joules. Twenty watts throughout the 300 s would make 6000.
    EXPECT_NEAR(simulation[Index::DeliveredEnergy][0] / 4202, 1, 0.02);
    EXPECT_NEAR(std::count_if(damage.begin(), damage.end(), [](float value) { return value > 1; }) / 1780.0, 1, 0.02);
    // Here the tolerance is absolute, 1 K.
    EXPECT_NEAR(simulation[Index::MaxTemperatureSeries][300], 369, 1);
}

TEST(Ablation, TissueDriesOut)
{
    // Depth 5 over 32 mm keeps the elements at 1 mm, while 300 steps of 2 s double the time to ten
    // minutes.
    Simulation simulation(5, 32);
    simulation.probe.radius = 1.5;
    simulation.parameters.generatorPower = 60;
    simulation.parameters.timeStep = 2;
    ASSERT_TRUE(simulation.start());
    for (int step = 1; step <= 300; ++step) {
        ASSERT_TRUE(simulation.step()) << step << simulation.report();
    }
    const Floats temperature = simulation[Index::Temperature], conductivity = simulation[Index::ElectricalConductivity];
    const Floats impedance = simulation[Index::ImpedanceSeries], power = simulation[Index::PowerSeries];
    EXPECT_TRUE(std::all_of(temperature.begin(), temperature.end(), [](float t) { return std::isfinite(t); }));
    // A knot that has dried out conducts nothing at all, so exactly 0 is expected.
    EXPECT_EQ(*std::min_element(conductivity.begin(), conductivity.end()), 0);
    EXPECT_NEAR(impedance[1] / 169, 1, 0.02);
    // The steps fill the series from entry 1; entry 0 belongs to no step and stays out of the
    // minimum.
    EXPECT_NEAR(*std::min_element(impedance.begin() + 1, impedance.end()) / 112, 1, 0.02);
    // Knots dry out one by one: late in the run the impedance jumps about by a tenth, and rounding decides when.
    EXPECT_NEAR(impedance[300] / 230, 1, 0.15);
    EXPECT_LT(power[300], 0.85 * power[1]);
}
