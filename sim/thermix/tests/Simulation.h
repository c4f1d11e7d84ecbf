/*
 * Wraps a simulation in a fixture with working default parameters and short access to its arrays
 * and reports. A test changes the parameters, calls start() once, then step() for each time step,
 * and reads arrays through the index operator. start(), step() and report() share one error
 * record.
 */
#pragma once

#include "TestFiles.h"
#include "Thermix.h"

#include <memory>
#include <stdexcept>
#include <utility>

using Index = kx::DataPointerIndex;

// Borrows the simulation's own memory, so fill() and writes through the index operator change the
// simulation itself, even on a const Floats.
struct Floats
{
    float* begin() const { return data; }
    float* end() const { return data + count; }
    float& operator[](size_t i) const { return data[i]; }
    void fill(float value) const { std::fill(begin(), end(), value); }

    float* data;
    size_t count;
};

/// A cube with a probe along z through its centre, to be changed before start(). Its log goes to a scratch folder.
struct Simulation
{
    explicit Simulation(uint32_t depth, double millimetres = 32)
    {
        // Comes before the object is made, so that its log lands there. The working directory
        // changes for the whole test process.
        std::filesystem::current_path(scratchFile(""));
        object.reset(kx::getObject("bipolar"));
        std::fill_n(parameters.extent, 3, millimetres / 1000);
        parameters.gridDepth = depth;
        parameters.timeStep = 1;
        parameters.numberOfSteps = 300;
        parameters.solverTolerance = 1e-12;
        parameters.solverMaxIterations = 1000;
        parameters.generatorPower = 20;
        probe.radius = 2;
        probe.radiusMargin = 0.05;
        probe.insulationLength = 3.9;
        probe.electrode1Length = probe.electrode2Length = 10.1;
        probe.tipLength = 2;
        std::fill_n(probe.gapCentre, 3, millimetres / 2);
        std::fill_n(probe.axisPoint, 2, millimetres / 2);
        probe.voltage = 1;
    }

    kx::IThermix* operator->() const { return object.get(); }
    // Puts the probe's centre and axis 100 mm outside the box along x.
    void missTheGrid() { probe.gapCentre[0] = probe.axisPoint[0] = -100; }
    bool start() { return object->set(&probe, &error) && object->init(&parameters, &error); }
    // Clears the record first, so that report() tells of this step alone.
    bool step() { return object->process(&(error = {})); }
    /// The last report, which is then forgotten.
    std::string report()
    {
        const kx::ErrorRecord last = std::exchange(error, {});
        return last.kind[0] ? std::string(last.kind) + ": " + last.message : "";
    }

    // For arrays of float. Throws when the simulation refuses the index, rather than hand out a
    // view of nothing.
    Floats operator[](Index index) const
    {
        kx::DataPointerRequest request;
        request.index = index;
        if (!object->get(&request, nullptr)) {
            throw std::runtime_error("no such array");
        }
        return {static_cast<float*>(request.data), request.count};
    }

    std::unique_ptr<kx::IThermix, decltype(&kx::deleteObject)> object{nullptr, kx::deleteObject};
    kx::SimulationParameters parameters;
    kx::ApplicatorParameters probe;
    kx::ErrorRecord error;
};
