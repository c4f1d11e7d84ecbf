#include "Simulation.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <regex>
#include <unistd.h>

#define EXPECT_REFUSED(call, text)                                                                                     \
    EXPECT_FALSE(call);                                                                                                \
    EXPECT_EQ(s.report(), text)

TEST(Factory, KnowsOneName)
{
    EXPECT_FALSE(kx::getObject(nullptr) || kx::getObject("") || kx::getObject("Bipolar"));
    kx::deleteObject(nullptr);
}

TEST(Interface, RefusesWhatItCannotUse)
{
    Simulation s(3);
    kx::GridInfo info;
    kx::DataPointerRequest request;
    const kx::GeneratorParameters generator;
    EXPECT_REFUSED(s->set(nullptr, &s.error), "warning: No matching parameter struct found!");
    EXPECT_REFUSED(s->get(nullptr, &s.error), "warning: No matching parameter struct found!");
    EXPECT_REFUSED(s->set(&info, &s.error), "warning: No matching parameter struct found!");
    EXPECT_REFUSED(s->init(&info, &s.error), "warning: Bad parameter struct!");
    EXPECT_REFUSED(s->get(&s.probe, &s.error), "error: applicator id not found!");
    EXPECT_REFUSED(s->init(&s.probe, &s.error), "error: No memory allocated!");
    EXPECT_REFUSED(s.step(), "error: Memory is not allocated yet!");
    request.index = Index::Temperature;
    EXPECT_REFUSED(s->get(&request, &s.error), "error: data pointer 5 not initialized!");
    request.index = Index(18);
    EXPECT_REFUSED(s->get(&request, &s.error), "error: unknown data pointer!");
    EXPECT_TRUE(s->set(&generator, &s.error));
    EXPECT_EQ(s.report(), "remark: Generator pointer is NULL.");

    EXPECT_REFUSED(s->init(nullptr, &s.error), "warning: No grid creation: grid depth is 0!");
    EXPECT_FALSE(s->isInitialized(nullptr));
    EXPECT_REFUSED(s->init(&s.parameters, &s.error), "warning: No probes!");
    EXPECT_TRUE(s->isInitialized(nullptr));
    EXPECT_REFUSED(s.step(), "warning: No probes: nothing to compute ...");

    s.parameters.extent[1] = -0.008;
    EXPECT_REFUSED(s.start(), "warning: Bad element sizes: (0.004000,-0.001000,0.004000)");
    EXPECT_REFUSED(s->init(nullptr, &s.error), "error: Bad element sizes: (0.004000,-0.001000,0.004000)");
    EXPECT_REFUSED(s.step(), "error: The grid is not created yet!");
    EXPECT_REFUSED(s->init(&s.probe, &s.error), "error: The grid is not created yet!");
}

TEST(Interface, ParametersChangedInARunGiveASentence)
{
    using P = kx::SimulationParameters;
    const std::string stale = "error: Grid depth or extent have changed: call init first!";
    const std::string badStep = "error: The time step is negative or not finite!";
    const struct
    {
        std::function<void(P&)> change;
        std::string ofSet, ofProcess;
    } cases[] = {
        {[](P& p) { p.gridDepth = 11; }, "error: Grid depth 11 is above the limit of 10.", ""},
        {[](P& p) { p.gridDepth = 40; }, "error: Grid depth 40 is above the limit of 10.", ""},
        {[](P& p) { p.numberOfSteps = UINT32_MAX; }, "error: Memory allocation failed!", ""},
        {[](P& p) { p.solverMaxIterations = UINT32_MAX; }, "", ""},
        {[](P& p) { p.gridDepth = 0; }, "warning: Grid depth is 0.", stale},
        {[](P& p) { p.gridDepth = 6; }, "", stale},
        {[](P& p) { p.extent[2] = 1; }, "", stale},
        {[](P& p) { p.timeStep = -1; }, "", badStep},
        {[](P& p) { p.timeStep = NAN; }, "", badStep},
        {[](P& p) { p.generatorPower = 0; }, "", "warning: No generator power!"},
        {[](P& p) { p.generatorPower = HUGE_VAL; }, "", "error: The power is not finite!"},
        {[](P& p) { p.bodyTemperature = NAN; }, "", "error: The solver met values that are not finite!"},
        {[](P& p) { p.numberOfSteps = 1; }, "",
         "warning: Reached number of computation steps. No more computation will pe performed."}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Simulation s(4);
        ASSERT_TRUE(s.start() && s.step() && s.step());
        c.change(s.parameters);
        EXPECT_EQ(s->set(&s.parameters, &s.error), c.ofSet.empty());
        EXPECT_EQ(s.report(), c.ofSet);
        EXPECT_EQ(s[Index::Temperature].count, 17u * 17 * 17);
        EXPECT_EQ(s->init(&s.probe, nullptr), c.ofProcess != stale);
        EXPECT_EQ(s.step(), c.ofProcess.empty());
        EXPECT_EQ(s.report(), c.ofProcess);
        EXPECT_GT(s[Index::ImpedanceSeries][1], 0);
    }
}

TEST(Interface, AGridBeyondTheMachinesMemoryIsRefused)
{
    if (double(sysconf(_SC_PHYS_PAGES)) * double(sysconf(_SC_PAGESIZE)) > 2e11) {
        GTEST_SKIP() << "it might fit";
    }
    Simulation s(10);
    EXPECT_REFUSED(s.start(), "error: memory allocation failed!");
    s.parameters.gridDepth = 3;
    EXPECT_TRUE(s.start() && s.step());
}

TEST(Interface, TheIterationLimitLeavesAWarning)
{
    Simulation s(4);
    s.parameters.solverMaxIterations = 2;
    ASSERT_TRUE(s.start() && s.step());
    EXPECT_STREQ(s.error.location, "BipolarRFA::computeHeatTransport");
    EXPECT_EQ(
        s.report().rfind("warning: The solver reached its limit of 2 iterations with a squared residual of ", 0), 0u);
    EXPECT_NE(
        contentOf("Thermix.log").find("warning: BipolarRFA::computeEField reported \"The solver reached"),
        std::string::npos);
}

TEST(Interface, SeriesFollowTheStepCountAndResetStartsOver)
{
    Simulation s(3);
    EXPECT_EQ(s[Index::MaxTemperatureSeries].count, 1u);
    s.parameters.bodyTemperature = 300;
    s.parameters.numberOfSteps = 1;
    ASSERT_TRUE(s.start() && s.step());
    const float impedance = s[Index::ImpedanceSeries][1];
    s.parameters.numberOfSteps = 2;
    ASSERT_TRUE(s->init(&s.parameters, nullptr));
    const Floats series = s[Index::ImpedanceSeries];
    EXPECT_EQ(std::vector(series.begin(), series.end()), (std::vector{0.f, impedance, 0.f}));
    EXPECT_EQ(s[Index::MaxTemperatureSeries][2], 310);
    EXPECT_TRUE(s.step());
    EXPECT_EQ(series[2], impedance);
    EXPECT_FALSE(s.step());
    kx::GridInfo info;
    EXPECT_TRUE(s->get(&info, nullptr));
    EXPECT_EQ(std::pair(info.nodesPerAxis, info.elementSize[2]), std::pair(9u, 0.004));

    kx::SimulationParameters stored;
    kx::ApplicatorParameters probe;
    EXPECT_TRUE(s->reset(&stored, nullptr) && s->get(&stored, nullptr) && s->get(&probe, nullptr));
    EXPECT_FALSE(s->isInitialized(nullptr));
    EXPECT_EQ((std::vector{stored.timeStep, stored.bodyTemperature, probe.radius}), (std::vector{0., 300., 2.}));
    EXPECT_EQ(s[Index::DeliveredEnergy][0], 0);
    EXPECT_TRUE(s->set(&s.parameters, nullptr) && s->init(nullptr, nullptr) && s.step() && s.step());
    EXPECT_TRUE(s->reset(nullptr, nullptr));
    EXPECT_FALSE(s->get(&probe, nullptr));
}

TEST(Interface, TheLogTellsAStepInTheClassicLocale)
{
    struct Commas : std::numpunct<char>
    {
        char do_decimal_point() const override { return ','; }
    };
    const std::locale before = std::locale::global(std::locale(std::locale(), new Commas));
    {
        Simulation s(3);
        ASSERT_TRUE(s.start() && s.step());
    }
    std::locale::global(before);
    const std::regex progress("(\\d+ pcg-Iterationen[, ] Residuum:[-+.e0-9]+ +\r)+");
    const std::string log = std::regex_replace(contentOf("Thermix.log"), progress, "...");
    EXPECT_EQ(log.substr(log.find("\nstart")), R"(
start processing step 1

Start computing electric field.
...
Finished computation of electric field.

Start computing power.
Finished computation of power.

Start computing heat sources and sinks.
Finished computing heat sources and sinks.

Start computing heat transport.
...
Finished computing heat transport.

Start computing vaporization and condensation.
Finished computing vaporization and condensation.
processing complete.

Close simulation class.
)");
}
