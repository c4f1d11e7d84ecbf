#pragma once

#include "bipolar/NodeArray.h"
#include "Thermix.h"

namespace kx {

/// Tissue that is alive and at the body's temperature.
namespace nativeTissue {
constexpr double HeatCapacity = 3447;
constexpr double Density = 1081;
constexpr double ElectricalConductivity = 0.167;
constexpr double ThermalConductivity = 0.471;
constexpr double Perfusion = 1.6666e-05;
} // namespace nativeTissue

/// All that the simulation knows of each knot; DataPointerIndex says what the arrays hold.
struct KnotFields
{
    static constexpr size_t BytesPerKnot = 13 * sizeof(float) + 1;

    /// Native tissue without probes.
    KnotFields(int16_t knotsPerAxis, float bodyTemperature);

    /// For an index up to LatentHeat.
    void answer(DataPointerRequest& request);

    /// Also the right-hand side of both solves.
    NodeArray powerDensity;
    NodeArray diagonal{powerDensity};
    NodeArray heatCapacity{powerDensity};
    NodeArray density{powerDensity};
    NodeArray electricalConductivity{powerDensity};
    NodeArray thermalConductivity{powerDensity};
    NodeArray perfusion{powerDensity};
    NodeArray latentHeat{powerDensity};
    NodeArray potential{powerDensity};
    NodeArray electrodePotential{powerDensity};
    NodeArray fixedTemperature{powerDensity};
    NodeArray temperature{powerDensity};
    NodeArray damage{powerDensity};
    grd::ScalarArray3d<unsigned char> phaseFlags;
};
} // namespace kx
