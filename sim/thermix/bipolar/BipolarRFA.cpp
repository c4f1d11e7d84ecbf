/*
 * Stores the parameter records, builds and frees the simulation's memory, and runs the steps in
 * order. Records come in through set() or init(); init() allocates the fields, builds the grid and
 * matrices on them and marks the probes' knots, after which process() advances one step per call.
 * The lattice follows set() at once but the discretisation only init(), and a step is refused
 * while the two differ. Failures are logged and copied to the caller's error record, and guarded()
 * turns exceptions into such reports.
 */
#include "bipolar/BipolarRFA.h"

#include "alg/VectorBlockCache.h"

#include <cmath>
#include <unistd.h>

namespace kx {
namespace {

// Stands in the series for steps that have not run, in K.
constexpr float InitialMaxTemperature = 310;

// Relies on each record beginning with its type. The empty result for null compares unequal to
// every type, so callers need no null check of their own.
std::optional<ParameterStructType> typeOf(const void* record)
{
    if (!record) {
        return std::nullopt;
    }
    return *static_cast<const ParameterStructType*>(record);
}

/// Linux grants more than it has, and ends the process when that is used.
bool fitsIntoMemory(double bytes)
{
    // The factors are multiplied as doubles, so the product cannot overflow. This is all physical
    // memory, not what is free at the moment.
    return bytes <= double(sysconf(_SC_PHYS_PAGES)) * double(sysconf(_SC_PAGESIZE));
}

// Cuts the text at the field's size and pads the rest with zeros. A text that fills the field
// leaves no terminator, so a reader has to stop at the size.
template <size_t Size> void fillField(char (&field)[Size], std::string_view text)
{
    std::fill(field + text.copy(field, Size), field + Size, '\0');
}

// Sets the sizes of the last level before the grid is handed over, because the discretisation
// holds it as const.
grd::UniformGrid sizedGrid(int depth, const grd::IndexMapper& mapper, const std::array<double, 3>& sides)
{
    grd::UniformGrid grid(depth, 3, mapper);
    grid.hx.back() = sides[0];
    grid.hy.back() = sides[1];
    grid.hz.back() = sides[2];
    grid.volume.back() = sides[0] * sides[1] * sides[2];
    return grid;
}
} // namespace

bool BipolarRFA::Lattice::hasUsableSides() const
{
    // The parameter is a float on purpose: a side of 1e-50 m is positive as a double but 0 here,
    // and the element matrices take floats. NaN fails the first comparison.
    return std::all_of(sides.begin(), sides.end(), [](float side) { return side > 0 && std::isfinite(side); });
}

std::string BipolarRFA::Lattice::badSidesMessage() const
{
    return alg::classicText(std::fixed, "Bad element sizes: (", sides[0], ',', sides[1], ',', sides[2], ')');
}

// Members are built in the order of their declaration, which the arguments rely on: the grid needs
// the mapper, the matrices need the grid, and the operators need all of these. The heat assembly
// is handed the address of the time step, not its value, so the parameters have to stay where they
// are.
BipolarRFA::Discretisation::Discretisation(
    const Lattice& sizes, const SimulationParameters& parameters, KnotFields& fields)
    : lattice(sizes), mapper(int(parameters.gridDepth)),
      grid(sizedGrid(int(parameters.gridDepth), mapper, sizes.sides)), preconditioner(fields.diagonal),
      potentialAssembly(grid, potentialMatrix, fields.electricalConductivity, fields.diagonal, elementMatrices),
      heatAssembly(
          grid, heatMatrix, elementMatrices, fields.thermalConductivity, fields.density, fields.heatCapacity,
          fields.diagonal, &parameters.timeStep),
      gradient(grid, fields.electricalConductivity, fields.potential, fields.powerDensity)
{
    // Fails only for a side of 0, which createGridAndMatrices() has ruled out.
    elementMatrices.setElementSize(float(sizes.sides[0]), float(sizes.sides[1]), float(sizes.sides[2]));
    MassCallback massAssembly(grid, massMatrix, elementMatrices);
    // The mass matrix depends on the grid alone, so one assembly lasts until the next init(),
    // while the heat matrix is assembled anew in each step.
    grid.traverse(massAssembly);
}

BipolarRFA::BipolarRFA()
{
    // Keeps the log's numbers free of the separators of a global locale.
    _log.imbue(std::locale::classic());
    _log.open("Thermix.log");
    _log << "Initialized simulation class." << std::endl;
    // Gives each series its entry 0. A constructor has no result to return, so failure becomes an
    // exception.
    if (!initSignals(0, nullptr)) {
        throw std::bad_alloc();
    }
}

BipolarRFA::~BipolarRFA()
{
    deleteMemory();
    _log << "Close simulation class." << std::endl;
}

// Logs even without an error record. Each report overwrites the record, so after several the
// caller sees the last one and the log has them all.
bool BipolarRFA::report(ErrorRecord* error, const char* kind, const char* location, std::string_view message)
{
    _log << kind << ": " << location << " reported \"" << message << '"' << std::endl;
    if (error) {
        fillField(error->kind, kind);
        fillField(error->location, location);
        fillField(error->message, message);
    }
    return false;
}

// Records

bool BipolarRFA::set(const void* record, ErrorRecord* error)
{
    const char* location = "BipolarRFA::set";
    return guarded(error, location, [&] {
        const auto type = typeOf(record);
        if (type == ParameterStructType::Simulation) {
            return setSimulation(*static_cast<const SimulationParameters*>(record), error);
        }
        if (type == ParameterStructType::Applicator) {
            const auto& applicator = *static_cast<const ApplicatorParameters*>(record);
            // Replaces a probe of the same id. The knots it covers are marked only by init().
            _applicators[applicator.id] = applicator;
            return true;
        }
        if (type == ParameterStructType::Generator) {
            // The pointer is not owned. Null is stored too and counts as success, though the
            // remark stays in the error record.
            _generator = static_cast<const GeneratorParameters*>(record)->generator;
            if (!_generator) {
                report(error, "remark", location, "Generator pointer is NULL.");
            }
            return true;
        }
        return report(error, "warning", location, "No matching parameter struct found!");
    });
}

bool BipolarRFA::setSimulation(const SimulationParameters& parameters, ErrorRecord* error)
{
    const char* location = "BipolarRFA::set";
    constexpr uint32_t maxDepth = grd::LTIndexMapper::MaxDepth;
    // Must precede the shift below, which is undefined for a depth of 32 or more.
    if (parameters.gridDepth > maxDepth) {
        return report(
            error, "error", location,
            alg::classicText("Grid depth ", parameters.gridDepth, " is above the limit of ", maxDepth, '.'));
    }
    // Comes before the parameters are stored: if the allocation fails, parameters, lattice and
    // series all stay as they were.
    if (parameters.numberOfSteps != _parameters.numberOfSteps && !initSignals(parameters.numberOfSteps, error)) {
        return false;
    }
    _parameters = parameters;
    // A depth of 6 gives 64 elements and 65 knots per axis; an extent of 0.064 m then has sides of
    // 0.001 m.
    const int elements = 1 << parameters.gridDepth;
    _lattice = {
        elements + 1,
        {parameters.extent[0] / elements, parameters.extent[1] / elements, parameters.extent[2] / elements}};

    // From here on the new values are kept even if the result is false. That false makes init()
    // stop before it builds anything.
    bool isValid = true;
    if (parameters.gridDepth == 0) {
        isValid = report(error, "warning", location, "Grid depth is 0.");
    }
    if (!_lattice.hasUsableSides()) {
        isValid = report(error, "warning", location, _lattice.badSidesMessage());
    }
    return isValid;
}

bool BipolarRFA::get(void* record, ErrorRecord* error)
{
    const char* location = "BipolarRFA::get";
    return guarded(error, location, [&] {
        const auto type = typeOf(record);
        if (type == ParameterStructType::Simulation) {
            *static_cast<SimulationParameters*>(record) = _parameters;
            return true;
        }
        if (type == ParameterStructType::Applicator) {
            auto& applicator = *static_cast<ApplicatorParameters*>(record);
            // The id in the caller's record is the key; the rest of the record is overwritten on
            // success.
            const auto stored = _applicators.find(applicator.id);
            if (stored == _applicators.end()) {
                return report(error, "error", location, "applicator id not found!");
            }
            applicator = stored->second;
            return true;
        }
        if (type == ParameterStructType::DataPointer) {
            return getDataPointer(*static_cast<DataPointerRequest*>(record), error);
        }
        if (type == ParameterStructType::GridInfo) {
            auto& info = *static_cast<GridInfo*>(record);
            // Describes the last set(), which can differ from the grid in use until init() is
            // called.
            info.nodesPerAxis = uint32_t(_lattice.knotsPerAxis);
            std::copy(_lattice.sides.begin(), _lattice.sides.end(), info.elementSize);
            return true;
        }
        return report(error, "warning", location, "No matching parameter struct found!");
    });
}

// Hands out pointers to live data, not copies. Those to the series become invalid when set()
// changes the number of steps or reset() shortens them. The count fits into 32 bits because
// initSignals() refuses longer series.
bool BipolarRFA::getDataPointer(DataPointerRequest& request, ErrorRecord* error)
{
    const auto answer = [&request](float* data, size_t count) {
        request.data = data;
        request.elementSize = sizeof(float);
        request.count = uint32_t(count);
        return true;
    };
    switch (request.index) {
    case DataPointerIndex::PowerSeries:
        return answer(_signals.power.data(), _signals.power.size());
    case DataPointerIndex::ImpedanceSeries:
        return answer(_signals.impedance.data(), _signals.impedance.size());
    case DataPointerIndex::MaxTemperatureSeries:
        return answer(_signals.maxTemperature.data(), _signals.maxTemperature.size());
    case DataPointerIndex::DeliveredEnergy:
        return answer(&_deliveredEnergy, 1);
    default:
        break;
    }
    // The remaining indices up to this one belong to the fields, so it has to stay the last of
    // them in the enumeration.
    if (request.index > DataPointerIndex::LatentHeat) {
        return report(error, "error", "BipolarRFA::get", "unknown data pointer!");
    }
    if (!_fields) {
        return report(
            error, "error", "BipolarRFA::get",
            alg::classicText("data pointer ", int(request.index), " not initialized!"));
    }
    _fields->answer(request);
    return true;
}

// Set-up

bool BipolarRFA::init(const void* record, ErrorRecord* error)
{
    const char* location = "BipolarRFA::init";
    const auto build = [&] {
        // The order matters: the discretisation refers to the fields, and the mask writes to the
        // fields and checks the grid. A failure skips the parts after it.
        return allocateMemory(error) && createGridAndMatrices(error) && createPotentialMask(error);
    };
    return guarded(error, location, [&] {
        if (!record) {
            _log << "Initializing simulation parameters and applicators." << std::endl;
            // The false result is dropped on purpose, as a remark does not stop the build.
            report(error, "remark", location, "Hope you have set all parameters before ...?!");
            return build();
        }
        if (typeOf(record) == ParameterStructType::Simulation) {
            _log << "Initializing simulation parameters." << std::endl;
            return set(record, error) && build();
        }
        if (typeOf(record) != ParameterStructType::Applicator) {
            return report(error, "warning", location, "Bad parameter struct!");
        }
        _log << "Initializing applicators." << std::endl;
        if (!_fields) {
            return report(error, "error", location, "No memory allocated!");
        }
        // A new probe needs only a new mask; the fields and matrices stay.
        return set(record, error) && createPotentialMask(error);
    });
}

// Null clears both parameters and probes, a record only its own kind. The generator stays in
// either case, and a record of another type changes nothing yet returns true.
bool BipolarRFA::reset(const void* record, ErrorRecord* error)
{
    if (!record || typeOf(record) == ParameterStructType::Simulation) {
        deleteMemory();
        if (!initSignals(0, error)) {
            return false;
        }
        // The three temperatures survive; the other parameters return to their defaults.
        SimulationParameters cleared;
        cleared.bodyTemperature = _parameters.bodyTemperature;
        cleared.reservedTemperature = _parameters.reservedTemperature;
        cleared.probeTemperature = _parameters.probeTemperature;
        _parameters = cleared;
        _lattice = {};
        _step = 0;
        _deliveredEnergy = 0;
    }
    if (!record || typeOf(record) == ParameterStructType::Applicator) {
        _applicators.clear();
    }
    return true;
}

bool BipolarRFA::isInitialized(ErrorRecord*)
{
    // Tells only that both exist. Whether the grid still fits the parameters is checked by
    // process().
    return _fields && _discretisation;
}

bool BipolarRFA::allocateMemory(ErrorRecord* error)
{
    // The old fields go first, so that old and new never need memory together.
    deleteMemory();
    return guarded(error, "BipolarRFA::allocateMemory", "memory allocation failed!", [&] {
        // Counts the matrices as well, though they come later. At 65 knots per axis they alone
        // take 274625 * 180 bytes, about 49 MB.
        if (!fitsIntoMemory(
                std::pow(_lattice.knotsPerAxis, 3) * (KnotFields::BytesPerKnot + Discretisation::BytesPerKnot))) {
            throw std::bad_alloc();
        }
        _fields = std::make_unique<KnotFields>(int16_t(_lattice.knotsPerAxis), float(_parameters.bodyTemperature));
        _log << "Memory allocation successful." << std::endl;
        return true;
    });
}

// The operators refer to the fields, so they go with them.
void BipolarRFA::deleteMemory()
{
    deleteGridAndMatrices();
    _fields.reset();
    // Trimmed last, once the arrays above have been released.
    alg::VectorBlockCache<float>::trim(0);
    alg::VectorBlockCache<unsigned char>::trim(0);
}

bool BipolarRFA::initSignals(uint32_t numberOfSteps, ErrorRecord* error)
{
    return guarded(error, "BipolarRFA::initSignals", "Memory allocation failed!", [&] {
        // Steps count from 1, so 100 steps need 101 entries. Widening before the addition keeps
        // 4294967295 from wrapping to 0; the check below then refuses it.
        const size_t count = size_t(numberOfSteps) + 1;
        if (count > UINT32_MAX || !fitsIntoMemory(double(3 * sizeof(float) * count))) {
            throw std::bad_alloc();
        }
        // Keeps the values of steps already done when the length changes, as far as they fit.
        const auto resized = [count](const std::vector<float>& old, float initial) {
            std::vector<float> series(count, initial);
            std::copy_n(old.begin(), std::min(count, old.size()), series.begin());
            return series;
        };
        // All three are built before the assignment, so an exception leaves the old series whole.
        // Their order must match the members of Signals.
        _signals = {
            resized(_signals.impedance, 0), resized(_signals.power, 0),
            resized(_signals.maxTemperature, InitialMaxTemperature)};
        return true;
    });
}

bool BipolarRFA::createGridAndMatrices(ErrorRecord* error)
{
    const char* location = "BipolarRFA::createGridAndMatrices";
    deleteGridAndMatrices();
    // Reached when init() runs without a record after set() has only warned about the depth.
    if (_parameters.gridDepth == 0) {
        return report(error, "warning", location, "No grid creation: grid depth is 0!");
    }
    if (!_lattice.hasUsableSides()) {
        return report(error, "error", location, _lattice.badSidesMessage());
    }
    return guarded(error, location, "Creation failed!", [&] {
        _discretisation = std::make_unique<Discretisation>(_lattice, _parameters, *_fields);
        _log << "grid creation successful." << std::endl;
        return true;
    });
}

void BipolarRFA::deleteGridAndMatrices()
{
    _discretisation.reset();
}

bool BipolarRFA::checkGridIsCurrent(ErrorRecord* error, const char* location)
{
    if (!_discretisation) {
        return report(error, "error", location, "The grid is not created yet!");
    }
    // Only depth and extent count here: a new time step or number of steps does not call for
    // init().
    if (!(_discretisation->lattice == _lattice)) {
        return report(error, "error", location, "Grid depth or extent have changed: call init first!");
    }
    return true;
}

// A step

bool BipolarRFA::checkReadyForStep(ErrorRecord* error)
{
    // Runs before the step is counted, so a refused call uses up none.
    const char* location = "BipolarRFA::process";
    if (!_fields) {
        return report(error, "error", location, "Memory is not allocated yet!");
    }
    // With 10 steps the last one runs as number 10, which is also the last index of the series.
    if (_step >= _parameters.numberOfSteps) {
        return report(
            error, "warning", location, "Reached number of computation steps. No more computation will pe performed.");
    }
    if (_applicators.empty()) {
        return report(error, "warning", location, "No probes: nothing to compute ...");
    }
    // The negation also refuses NaN. The test of the time step needs isfinite() for that, and lets
    // 0 pass.
    if (!(_parameters.generatorPower > 0)) {
        return report(error, "warning", "BipolarRFA::computePower", "No generator power!");
    }
    if (_parameters.timeStep < 0 || !std::isfinite(_parameters.timeStep)) {
        return report(error, "error", location, "The time step is negative or not finite!");
    }
    return checkGridIsCurrent(error, location);
}

bool BipolarRFA::process(ErrorRecord* error)
{
    try {
        // Succeeds once the step has run through, even if a part of it reported trouble, so a
        // caller who cares has to look at the error record. NotFinite passes through guarded() to
        // the catch below, which keeps its own location and message.
        return checkReadyForStep(error) && guarded(error, "BipolarRFA::process", [&] {
                   computeStep(error);
                   return true;
               });
    } catch (const NotFinite& failure) {
        return report(error, "error", failure.location, failure.message);
    }
}

// A part that fails has reported that, and leaves values with which the others can go on.
void BipolarRFA::computeStep(ErrorRecord* error)
{
    // Raised first because it is the index into the series for this step.
    ++_step;
    _log << "\nstart processing step " << _step << std::endl;
    computeEField(error);
    if (!computePower(error)) {
        // The array still holds a right-hand side, which would otherwise be taken for heat.
        _fields->powerDensity.setZero();
    }
    computeHeatSourcesAndSinks();
    computeHeatTransport(error);

    const NodeArray& temperature = _fields->temperature;
    // Has to precede the maximum, as comparisons with NaN would make that meaningless, and the
    // tissue updates, which would spread the bad values.
    if (!std::all_of(temperature.begin(), temperature.end(), [](float t) { return std::isfinite(t); })) {
        throw NotFinite{"BipolarRFA::process", "The temperature is not finite!"};
    }
    // Taken before boiling holds knots at 370 K, so the series can show higher values.
    _signals.maxTemperature[_step] = *std::max_element(temperature.begin(), temperature.end());

    // Damage needs the temperature that boiling leaves, and the properties need both latent heat
    // and damage; the next step starts from them.
    computeVaporizationAndCondensation();
    computeThermalDamage();
    updateTissueProperties();
    _log << "processing complete.\n" << std::endl;
}
} // namespace kx
