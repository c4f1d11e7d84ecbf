/*
 * Sets up native tissue at every knot and hands the arrays out by index. The arrays that the
 * constructor doesn't set stay zero.
 */
#include "bipolar/KnotFields.h"

namespace kx {

KnotFields::KnotFields(int16_t knotsPerAxis, float bodyTemperature)
    : powerDensity(knotsPerAxis, knotsPerAxis, knotsPerAxis), phaseFlags(knotsPerAxis, knotsPerAxis, knotsPerAxis)
{
    heatCapacity.setAll(float(nativeTissue::HeatCapacity));
    density.setAll(float(nativeTissue::Density));
    electricalConductivity.setAll(float(nativeTissue::ElectricalConductivity));
    thermalConductivity.setAll(float(nativeTissue::ThermalConductivity));
    perfusion.setAll(float(nativeTissue::Perfusion));
    temperature.setAll(bodyTemperature);
}

void KnotFields::answer(DataPointerRequest& request)
{
    // The order must follow the values of DataPointerIndex, since the index picks its entry by
    // position.
    void* const byIndex[] = {
        fixedTemperature.data(),
        heatCapacity.data(),
        phaseFlags.data(),
        damage.data(),
        diagonal.data(),
        temperature.data(),
        thermalConductivity.data(),
        perfusion.data(),
        potential.data(),
        electrodePotential.data(),
        density.data(),
        powerDensity.data(),
        electricalConductivity.data(),
        latentHeat.data()};
    request.data = byIndex[size_t(request.index)];
    // The flags are bytes, the other 13 arrays floats. All have one entry for each knot, so the
    // size of temperature counts for any of them.
    request.elementSize = request.index == DataPointerIndex::PhaseFlags ? 1 : sizeof(float);
    request.count = uint32_t(temperature.size());
}
} // namespace kx
