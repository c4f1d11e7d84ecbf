#include "Simulation.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

namespace {

/// Of a knot along an axis, with n knots on each.
int position(size_t knot, int axis, int n)
{
    return int(knot / size_t(std::pow(n, axis)) % n);
}

/// Without power and perfusion, and at one temperature.
Simulation stillTissue(float temperature)
{
    Simulation simulation(3);
    simulation.missTheGrid();
    simulation.start();
    simulation[Index::Perfusion].fill(0);
    simulation[Index::Temperature].fill(temperature);
    return simulation;
}

struct Generator : kx::IGenerator
{
    bool outputPower(float impedance, float* power, float step, int, uint32_t probes, kx::ErrorRecord*) override
    {
        seen = {impedance, *power, step, float(probes)};
        if (watts == 13) {
            throw watts;
        }
        *power = watts;
        return false;
    }

    float watts = 0;
    std::array<float, 4> seen{};
};
} // namespace

TEST(Field, BetweenPlatesIsLinear)
{
    constexpr int n = 17;
    const double extent[3] = {0.02, 0.03, 0.05};
    for (const auto& [axis, voltage] : {std::pair{0, 1.f}, {1, 1.f}, {2, 1.f}, {0, 50.f}, {1, 50.f}, {2, 50.f}}) {
        SCOPED_TRACE(testing::Message() << "axis " << axis << ", " << voltage << " V");
        Simulation simulation(4);
        std::copy_n(extent, 3, simulation.parameters.extent);
        simulation.missTheGrid();
        simulation.probe.voltage = voltage;
        ASSERT_TRUE(simulation.start());
        const Floats plates = simulation[Index::ElectrodePotential], potential = simulation[Index::Potential];
        for (size_t i = 0; i < plates.count; ++i) {
            plates[i] = voltage * float((position(i, axis, n) == n - 1) - (position(i, axis, n) == 0));
        }
        ASSERT_TRUE(simulation.step());
        EXPECT_EQ(simulation.report(), "");
        for (size_t i = 0; i < plates.count; ++i) {
            ASSERT_NEAR(potential[i] / voltage, 1 - 2.0 * position(i, axis, n) / (n - 1), 1e-4);
        }
        const double area = extent[(axis + 1) % 3] * extent[(axis + 2) % 3];
        const double expected = extent[axis] / (0.167 * area) * std::pow(n - 1, 3) / (n * n * (n - 1.5));
        EXPECT_NEAR(simulation[Index::ImpedanceSeries][1] / expected, 1, 1e-4);
        EXPECT_NEAR(simulation[Index::PowerSeries][1], 20 * std::exp(-1e-4 * std::pow(expected - 150, 2)), 0.01);
    }
}

TEST(Field, TheAxesAreAlike)
{
    float impedance[3];
    for (int axis = 0; axis < 3; ++axis) {
        Simulation simulation(6, 64);
        std::swap(simulation.probe.axisPoint[axis], simulation.probe.axisPoint[2]);
        ASSERT_TRUE(simulation.start() && simulation.step());
        impedance[axis] = simulation[Index::ImpedanceSeries][1];
    }
    EXPECT_NEAR(impedance[0] / impedance[2], 1, 1e-3);
    EXPECT_NEAR(impedance[1] / impedance[2], 1, 1e-3);
}

TEST(Field, TheCallersGeneratorSetsThePower)
{
    Simulation simulation(4);
    Generator generator;
    kx::GeneratorParameters record;
    record.generator = &generator;
    kx::ApplicatorParameters second = simulation.probe;
    second.id = 2;
    simulation.parameters.timeStep = 0.5;
    ASSERT_TRUE(simulation->set(&record, nullptr) && simulation->set(&second, nullptr) && simulation.start());
    const Floats temperature = simulation[Index::Temperature];
    for (const float watts : {-1.f, NAN, INFINITY, 13.f}) {
        generator.watts = watts;
        EXPECT_TRUE(simulation.step());
        EXPECT_EQ(simulation.report().substr(0, 6), "error:");
        EXPECT_EQ(*std::max_element(temperature.begin(), temperature.end()), 310);
    }
    generator.watts = 7;
    EXPECT_TRUE(simulation.step());
    EXPECT_EQ(generator.seen, (std::array{simulation[Index::ImpedanceSeries][5], 0.f, 5.f, 2.f}));
    EXPECT_EQ(simulation[Index::PowerSeries][5], 14);
    EXPECT_EQ(simulation[Index::DeliveredEnergy][0], 7);
}

TEST(Probes, MarkTheirKnots)
{
    Simulation simulation(4, 16);
    kx::ApplicatorParameters& probe = simulation.probe;
    simulation.parameters.origin[2] = -1;
    simulation.parameters.probeTemperature = 290;
    probe.id = 7;
    probe.radius = probe.radiusMargin = 0.5;
    probe.insulationLength = probe.electrode2Length = 2;
    probe.electrode1Length = 3;
    probe.tipLength = 1;
    ASSERT_TRUE(simulation.start());
    kx::ApplicatorParameters withoutAxis;
    withoutAxis.radius = 100;
    withoutAxis.voltage = 5;
    ASSERT_TRUE(simulation->init(&withoutAxis, nullptr) && simulation.step());

    const auto column = [&](int x, int y) {
        std::string marks;
        for (int i = x + 17 * y; i < 17 * 17 * 17; i += 17 * 17) {
            const float volts = simulation[Index::ElectrodePotential][i];
            const bool isProbe = simulation[Index::Temperature][i] == 290 && simulation[Index::Perfusion][i] == 0 &&
                                 simulation[Index::ElectricalConductivity][i] == 1;
            marks += !isProbe ? '.' : volts == 5 ? '+' : volts == -5 ? '-' : 'o';
        }
        return marks;
    };
    EXPECT_EQ(column(8, 8), "oooooo---o++++o..");
    EXPECT_EQ(column(9, 8), column(8, 8));
    EXPECT_EQ(column(9, 9), std::string(17, '.'));
    EXPECT_NE(
        contentOf("Thermix.log")
            .find("Potential mask created, 75 applicator voxels found.\nFirst electrode: 20 voxels, second electrode: "
                  "15 voxels.\n"),
        std::string::npos);
}

TEST(Heat, ACosineDecaysAtItsRate)
{
    constexpr int n = 17;
    for (const auto& [axis, tolerance] : {std::pair{0, 1e-12}, {1, 1e-6}, {2, 1e-6}}) {
        Simulation simulation(4);
        simulation.missTheGrid();
        simulation.parameters.extent[axis] = 0.016;
        simulation.parameters.solverTolerance = tolerance;
        ASSERT_TRUE(simulation.start());
        simulation.parameters.timeStep = 5;
        ASSERT_TRUE(simulation->set(&simulation.parameters, nullptr));
        simulation[Index::Perfusion].fill(0);
        const double angle = 3 * M_PI / (n - 1);
        const Floats temperature = simulation[Index::Temperature];
        for (size_t i = 0; i < temperature.count; ++i) {
            temperature[i] = float(310 + 10 * std::cos(angle * position(i, axis, n)));
        }
        ASSERT_TRUE(simulation.step());
        EXPECT_EQ(simulation.report(), "warning: whole power is zero!");
        const double lambda = 6 * (1 - std::cos(angle)) / (1e-6 * (2 + std::cos(angle)));
        const double factor = 1 / (1 + 5 * lambda * 0.471 / (1081 * 3447));
        for (size_t i = 0; i < temperature.count; ++i) {
            ASSERT_NEAR((temperature[i] - 310) / 10, factor * std::cos(angle * position(i, axis, n)), 1e-3);
        }
    }
}

TEST(Heat, BloodCoolsUntilTheTissueIsDead)
{
    Simulation simulation = stillTissue(320);
    simulation[Index::Perfusion].fill(1.6666e-5f);
    ASSERT_TRUE(simulation.step());
    EXPECT_NEAR(simulation[Index::Temperature][100], 310 + 10 * (1 - 1.6666e-5 * 4077150 / 3447), 1e-4);
    EXPECT_GT(simulation[Index::Perfusion][100], 0);
    simulation[Index::Temperature].fill(600);
    simulation[Index::LatentHeat].fill(3e6);
    ASSERT_TRUE(simulation.step() && simulation.step());
    EXPECT_EQ(simulation[Index::Perfusion][100], 0);
    EXPECT_EQ(simulation[Index::ElectricalConductivity][100], 0);
    EXPECT_GT(simulation[Index::Temperature][100], 590);
}

TEST(Heat, OneSecondAtSixtyDegreesKills)
{
    Simulation simulation = stillTissue(333.4f);
    ASSERT_TRUE(simulation.step());
    EXPECT_NEAR(simulation[Index::Damage][100], 1, 0.005);
    EXPECT_NEAR(simulation[Index::ElectricalConductivity][100], (0.632 * 0.193 + 0.167) * (1 + 0.013 * 23.4), 1e-3);
    EXPECT_NEAR(simulation[Index::HeatCapacity][100], 3996.12, 0.01);
}

TEST(Heat, BoilingAndCondensationHoldTheTemperature)
{
    struct Case
    {
        float temperature, store;
        unsigned char flag;
        float nextTemperature, nextStore;
        unsigned char nextFlag;
    };
    for (const Case& c :
         {Case{380, 0, 1, 370, 34470, 0},
          {400, 3e6, 1, 400, 3e6, 1},
          {369, 1.66e6, 0, 370, 1553, 1},
          {369, 1000, 1, 370, -2447, 1},
          {369, -1e5, 0, 369, -1e5, 0}}) {
        Simulation simulation = stillTissue(c.temperature);
        simulation[Index::LatentHeat].fill(c.store);
        unsigned char& flag = *reinterpret_cast<unsigned char*>(simulation[Index::PhaseFlags].data);
        flag = c.flag;
        ASSERT_TRUE(simulation.step());
        EXPECT_NEAR(simulation[Index::MaxTemperatureSeries][1], c.temperature, 1e-3);
        EXPECT_NEAR(simulation[Index::Temperature][0], c.nextTemperature, 1e-3);
        EXPECT_NEAR(simulation[Index::LatentHeat][0], c.nextStore, 1);
        EXPECT_EQ(flag, c.nextFlag);
        EXPECT_LE(simulation[Index::HeatCapacity][0], 3996.13f) << "negative vapour";
    }
}
