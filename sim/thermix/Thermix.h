#pragma once

#include "ThermixExport.h"

#include <cstddef>
#include <cstdint>

// Radio-frequency ablation with bipolar probes, by finite elements on a box of (2^gridDepth + 1)³ knots.
// This header is all that a caller needs; example/ shows one.
//
// Each step solves for the electric potential, scales its heating to the generator's power, lets blood and conduction
// carry heat away, holds boiling tissue at 370 K, adds up the damage and updates the tissue. The faces are insulated.
//
// The heat in the tissue does not equal the delivered energy. These traits belong to the model:
// - Insulator and shaft conduct with 1 S/m.
// - 30 to 50 % of the delivered power lands on probe knots and is carried off there.
// - The heat capacity jumps from 3447 to 3996 J/(kg K) after the first step.
// - When condensation begins, the store of latent heat is divided by 332.
// - Several probes multiply the power. All have the voltage of the one with the lowest id.
// - Marking the probes again resets the electrical conductivity for one step.
// On a coarse grid a knot beside a heated one may fall a few kelvin below the body's temperature.
namespace kx {

/// The first word of every record.
enum class ParameterStructType : uint32_t { Simulation, Applicator, DataPointer, GridInfo, Generator };

struct SimulationParameters
{
    ParameterStructType type = ParameterStructType::Simulation;
    /// The sides of the box, in metres.
    double extent[3] = {};
    /// Where knot (0, 0, 0) lies, in millimetres.
    double origin[3] = {};
    /// From 1 to 10. A knot takes about 240 bytes.
    uint32_t gridDepth = 0;
    /// Seconds.
    double timeStep = 0;
    uint32_t numberOfSteps = 0;
    /// For the squared norm of the residual; 1e-12 suits a voltage of 1. The heat solve tightens it as it needs.
    double solverTolerance = 0;
    uint32_t solverMaxIterations = 0;
    /// Watts into 150 ohms, less into any other impedance. Must be above 0, also with a generator object.
    double generatorPower = 0;
    /// Kelvin: the tissue at the start, and the blood.
    double bodyTemperature = 310;
    /// Stored, without effect.
    double reservedTemperature = 310;
    /// Kelvin: held at the knots of the probes.
    double probeTemperature = 310;
};

/// A needle with two electrodes and an insulator between them. Millimetres, in the frame of the simulation's origin.
struct ApplicatorParameters
{
    ParameterStructType type = ParameterStructType::Applicator;
    /// A record replaces the one with its id.
    uint16_t id = 0;
    /// Knots up to radius + radiusMargin from the axis belong to the probe.
    double radius = 0;
    double radiusMargin = 0;
    double insulationLength = 0;
    /// Towards the tip.
    double electrode1Length = 0;
    /// Towards the shaft, which has no end.
    double electrode2Length = 0;
    /// Beyond the first electrode.
    double tipLength = 0;
    /// The middle of the insulator.
    double gapCentre[3] = {};
    /// Another point of the axis, on the side of the shaft.
    double axisPoint[3] = {};
    /// The electrodes are at plus and minus this.
    double voltage = 0;
};

/// Floats in SI units. Up to LatentHeat one for each knot, x running fastest; a series has numberOfSteps + 1, the first
/// for the time before the first step.
enum class DataPointerIndex : uint32_t {
    /// probeTemperature at the knots of probes; 0, meaning not fixed, elsewhere.
    FixedTemperature,
    HeatCapacity,
    /// Bytes: 1 from a knot's first condensation until it boils again.
    PhaseFlags,
    /// Tissue counts as dead above 1. May be infinite.
    Damage,
    PreconditionerDiagonal,
    Temperature,
    ThermalConductivity,
    /// m³/(kg s)
    Perfusion,
    /// Has the opposite sign of ElectrodePotential.
    Potential,
    /// +voltage at the first electrode, -voltage at the second; 0, meaning not fixed, elsewhere.
    ElectrodePotential,
    Density,
    /// After a step: the right-hand side of its heat solve.
    PowerDensity,
    ElectricalConductivity,
    LatentHeat,
    PowerSeries,
    ImpedanceSeries,
    /// Before boiling knots are brought back to 370 K.
    MaxTemperatureSeries,
    /// One float.
    DeliveredEnergy
};

/// get() points it at the simulation's own storage, which the caller may also write. That stays valid until an init()
/// or reset() of the simulation parameters; a series only until numberOfSteps changes.
struct DataPointerRequest
{
    ParameterStructType type = ParameterStructType::DataPointer;
    DataPointerIndex index = {};
    void* data = nullptr;
    uint32_t elementSize = 0;
    uint32_t count = 0;
};

/// Filled by get(), from the simulation parameters that were set last.
struct GridInfo
{
    ParameterStructType type = ParameterStructType::GridInfo;
    uint32_t nodesPerAxis = 0;
    /// Metres.
    double elementSize[3] = {};
};

/// Written only when there is something to report, a later report over an earlier one. A text that fills its field is
/// not terminated.
struct ErrorRecord
{
    /// "error", "warning" or "remark"
    char kind[32] = {};
    char location[128] = {};
    char message[512] = {};
};

/// The caller's model of a generator, in place of the built-in curve.
class THERMIX_EXPORT IGenerator
{
public:
    virtual ~IGenerator() = default;

    /// Writes the watts for one probe to `power`, which starts at 0. Steps count from 1; `reserved` is 0; the record is
    /// that of process(), or null. The result is not used.
    virtual bool outputPower(
        float impedance, float* power, float step, int reserved, uint32_t applicatorCount, ErrorRecord* error) = 0;
};

struct GeneratorParameters
{
    ParameterStructType type = ParameterStructType::Generator;
    /// Stays the caller's. Null for the built-in curve.
    IGenerator* generator = nullptr;
};

/// One simulation: set() its parameters and probes, init(), then process() and get() step by step.
///
/// A `record` is one of those above. Nothing throws; reports go to `error`, which may be null, and to Thermix.log in
/// the working directory. No two calls may run at once, not even on different objects.
class THERMIX_EXPORT IThermix
{
public:
    virtual ~IThermix() = default;

    /// Null builds everything from what was set, and so does a simulation record after storing it: the tissue starts
    /// anew, the count of steps goes on. An applicator record is stored, and the probes are marked again.
    virtual bool init(const void* record, ErrorRecord* error) = 0;
    /// A simulation record frees the fields and forgets parameters and steps, an applicator record the probes, null
    /// both.
    virtual bool reset(const void* record, ErrorRecord* error) = 0;
    /// One time step. It is true also after a report that leaves sound values, such as a solve that met its iteration
    /// limit or a step without power: look at the record.
    virtual bool process(ErrorRecord* error) = 0;
    virtual bool isInitialized(ErrorRecord* error) = 0;
    virtual bool get(void* record, ErrorRecord* error) = 0;
    /// Another depth or extent needs an init() before the next step.
    virtual bool set(const void* record, ErrorRecord* error) = 0;
};

/// A new simulation for the name "bipolar", else null. The caller hands it to deleteObject().
THERMIX_EXPORT IThermix* getObject(const char* name);
THERMIX_EXPORT void deleteObject(IThermix* object);

static_assert(
    sizeof(SimulationParameters) == 128 && offsetof(SimulationParameters, gridDepth) == 56 &&
    offsetof(SimulationParameters, numberOfSteps) == 72 && offsetof(SimulationParameters, solverMaxIterations) == 88);
static_assert(
    sizeof(ApplicatorParameters) == 112 && offsetof(ApplicatorParameters, id) == 4 &&
    offsetof(ApplicatorParameters, gapCentre) == 56);
static_assert(sizeof(GridInfo) == 32 && offsetof(GridInfo, elementSize) == 8);
static_assert(sizeof(ErrorRecord) == 672);
} // namespace kx
