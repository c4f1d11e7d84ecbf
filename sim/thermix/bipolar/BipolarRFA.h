#pragma once

#include "alg/ClassicText.h"
#include "alg/PCGInverse.h"
#include "bipolar/Assembly.h"
#include "bipolar/DiagonalScaling.h"
#include "bipolar/GradientOp.h"
#include "bipolar/KnotFields.h"
#include "grd/Grid.h"
#include "grd/LTIndexMapper.h"

#include <fstream>
#include <map>
#include <memory>
#include <optional>
#include <string_view>

namespace kx {

/// The simulation behind the name "bipolar".
///
/// BipolarRFA.cpp has its records, set-up and the order of a step; BipolarProbes.cpp the geometry of the probes;
/// BipolarField.cpp potential and power; BipolarHeat.cpp temperature and tissue.
class BipolarRFA : public IThermix
{
public:
    BipolarRFA();
    ~BipolarRFA() override;

    bool init(const void* record, ErrorRecord* error) override;
    bool reset(const void* record, ErrorRecord* error) override;
    bool process(ErrorRecord* error) override;
    bool isInitialized(ErrorRecord* error) override;
    bool get(void* record, ErrorRecord* error) override;
    bool set(const void* record, ErrorRecord* error) override;

    /// Holds the solution at 0 wherever `fixed` is not 0, and keeps the matrix symmetric. Whoever wants other values
    /// there shifts the solution before and after the solve.
    THERMIX_EXPORT static void adjustToBoundaryConditions(
        alg::BandMatrix& matrix, NodeArray& rightHandSide, NodeArray& diagonal, const NodeArray& fixed);

private:
    /// What depth and extent come to.
    struct Lattice
    {
        bool operator==(const Lattice& other) const
        {
            return knotsPerAxis == other.knotsPerAxis && sides == other.sides;
        }
        double elementVolume() const { return sides[0] * sides[1] * sides[2]; }
        /// False unless all are positive and finite, also as floats.
        bool hasUsableSides() const;
        std::string badSidesMessage() const;

        int knotsPerAxis = 0;
        /// Metres.
        std::array<double, 3> sides{};
    };

    /// The grid with its matrices, and the operators between them and the fields.
    struct Discretisation
    {
        /// Three symmetric matrices, and the vectors of the solver.
        static constexpr size_t BytesPerKnot = (3 * 14 + 3) * sizeof(float);

        Discretisation(const Lattice& sizes, const SimulationParameters& parameters, KnotFields& fields);

        const Lattice lattice;
        ElementMatrices elementMatrices;
        const grd::LTIndexMapper mapper;
        const grd::UniformGrid grid;
        alg::BandMatrix potentialMatrix{grid, mapper, alg::Symmetry::Symmetric};
        alg::BandMatrix heatMatrix{grid, mapper, alg::Symmetry::Symmetric};
        alg::BandMatrix massMatrix{grid, mapper, alg::Symmetry::Symmetric};
        DiagonalScaling preconditioner;
        AssemblyCallback potentialAssembly;
        HeatCallback heatAssembly;
        GradientOp gradient;
    };

    struct Signals
    {
        std::vector<float> impedance;
        std::vector<float> power;
        std::vector<float> maxTemperature;
    };

    /// Thrown within a step whose numbers are no longer finite; process() reports it and fails.
    struct NotFinite
    {
        const char* location;
        const char* message;
    };

    /// Always false, for the caller to return.
    bool report(ErrorRecord* error, const char* kind, const char* location, std::string_view message);
    /// The result of the work, or a report when it throws.
    template <class Work> bool guarded(ErrorRecord* error, const char* location, const char* message, Work&& work);
    template <class Work> bool guarded(ErrorRecord* error, const char* location, Work&& work)
    {
        return guarded(error, location, "Unspecified error!", work);
    }

    bool setSimulation(const SimulationParameters& parameters, ErrorRecord* error);
    bool getDataPointer(DataPointerRequest& request, ErrorRecord* error);
    bool allocateMemory(ErrorRecord* error);
    void deleteMemory();
    bool initSignals(uint32_t numberOfSteps, ErrorRecord* error);
    bool createGridAndMatrices(ErrorRecord* error);
    void deleteGridAndMatrices();
    bool checkGridIsCurrent(ErrorRecord* error, const char* location);
    bool checkReadyForStep(ErrorRecord* error);
    void computeStep(ErrorRecord* error);

    bool setCoordinates(ErrorRecord* error);
    bool
    isInsideApplicator(int i, int j, int k, bool& isDistal, bool& isProximal, const ApplicatorParameters& probe) const;
    bool createPotentialMask(ErrorRecord* error);

    /// With the power density as the right-hand side, starting from x. Warns when it stops short; nothing, and an
    /// error, when the solver could not run.
    std::optional<alg::SolverResult>
    solve(const alg::BandMatrix& matrix, NodeArray& x, double tolerance, ErrorRecord* error, const char* location);
    /// Logs the line after a solve that ran. Throws NotFinite.
    bool finishSolve(const std::optional<alg::SolverResult>& result, const char* location, const char* line);
    bool computeEField(ErrorRecord* error);
    bool computePower(ErrorRecord* error);
    float generatorPower(float impedance, ErrorRecord* error);

    /// Leaves the temperature relative to that of the probes, which computeHeatTransport() undoes.
    void computeHeatSourcesAndSinks();
    bool computeHeatTransport(ErrorRecord* error);
    void computeVaporizationAndCondensation();
    void computeThermalDamage();
    void updateTissueProperties();

    SimulationParameters _parameters;
    std::map<uint16_t, ApplicatorParameters> _applicators;
    std::ofstream _log;
    /// The number of the running step, else of the last.
    uint32_t _step = 0;
    /// Of the last set(); the discretisation has that of the last init().
    Lattice _lattice;
    /// Of the knots along each axis, in millimetres from knot 0.
    std::array<std::vector<double>, 3> _coordinates;
    std::unique_ptr<KnotFields> _fields;
    std::unique_ptr<Discretisation> _discretisation;
    Signals _signals;
    float _deliveredEnergy = 0;
    IGenerator* _generator = nullptr;
};

template <class Work>
bool BipolarRFA::guarded(ErrorRecord* error, const char* location, const char* message, Work&& work)
{
    try {
        return work();
    } catch (const NotFinite&) {
        throw;
    } catch (...) {
        return report(error, "error", location, message);
    }
}
} // namespace kx
