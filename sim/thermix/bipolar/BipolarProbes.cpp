/*
 * Finds the grid knots that lie within the probes and marks them in the fields. Each knot is
 * tested against each probe in millimetres, and a hit fixes its temperature, stops its perfusion
 * and, on an electrode, sets its potential. The coordinates are rebuilt from the lattice before
 * the test, which reads them.
 */
#include "bipolar/BipolarRFA.h"

#include <cmath>

namespace kx {

bool BipolarRFA::setCoordinates(ErrorRecord* error)
{
    return guarded(error, "BipolarRFA::setCoordinates", "allocation error!", [&] {
        for (int axis = 0; axis < 3; ++axis) {
            _coordinates[axis].resize(_lattice.knotsPerAxis);
            for (int i = 0; i < _lattice.knotsPerAxis; ++i) {
                // Metres to millimetres: with sides of 0.001 m, knot 10 lies at 10 mm.
                _coordinates[axis][i] = i * (_lattice.sides[axis] * 1000);
            }
        }
        return true;
    });
}

// Splits the vector from the gap's centre to the knot into a part along the axis and a part across
// it. The flags are written only for a knot within the radius, so the caller must clear them
// first.
bool BipolarRFA::isInsideApplicator(
    int i, int j, int k, bool& isDistal, bool& isProximal, const ApplicatorParameters& probe) const
{
    const double knot[3] = {_coordinates[0][i], _coordinates[1][j], _coordinates[2][k]};
    double towardsTip[3];
    double fromGap[3];
    double axisSquare = 0;
    double projection = 0;
    for (int c = 0; c < 3; ++c) {
        towardsTip[c] = probe.gapCentre[c] - probe.axisPoint[c];
        fromGap[c] = knot[c] - (probe.gapCentre[c] - _parameters.origin[c]);
        axisSquare += towardsTip[c] * towardsTip[c];
        projection += fromGap[c] * towardsTip[c];
    }
    // Two equal points give no direction, and the divisions below would fail.
    if (axisSquare == 0) {
        return false;
    }
    double radiusSquare = 0;
    for (int c = 0; c < 3; ++c) {
        const double across = fromGap[c] - projection * towardsTip[c] / axisSquare;
        radiusSquare += across * across;
    }
    // Written as a negation so that a NaN distance counts as outside.
    if (!(std::sqrt(radiusSquare) <= probe.radius + probe.radiusMargin)) {
        return false;
    }

    const double half = probe.insulationLength / 2;
    const double along = std::abs(projection) / std::sqrt(axisSquare);
    // With 4 mm of insulation and a first electrode of 20 mm, this holds from 2 to 22 mm towards
    // the tip.
    isDistal = projection > 0 && half <= along && along <= probe.electrode1Length + half;
    isProximal = projection < 0 && half <= along && along <= probe.electrode2Length + half;
    // The probe ends at its tip but has no end in the other direction.
    return projection <= 0 || along <= probe.tipLength + probe.electrode1Length + half;
}

bool BipolarRFA::createPotentialMask(ErrorRecord* error)
{
    const char* location = "BipolarRFA::createPotentialMask";
    if (_applicators.empty()) {
        return report(error, "warning", location, "No probes!");
    }
    if (!checkGridIsCurrent(error, location) || !setCoordinates(error)) {
        return false;
    }
    KnotFields& fields = *_fields;
    fields.electricalConductivity.setAll(float(nativeTissue::ElectricalConductivity));
    fields.fixedTemperature.setZero();
    fields.electrodePotential.setZero();
    _log << "BipolarRFA::createPotentialMask: step through grid knots" << std::endl;

    const int n = _lattice.knotsPerAxis;
    // The probe with the lowest id sets the voltage for all of them.
    const float voltage = float(_applicators.begin()->second.voltage);
    size_t inside = 0;
    size_t distal = 0;
    size_t proximal = 0;
    for (const auto& [id, probe] : _applicators) {
        for (int knot = 0; knot < n * n * n; ++knot) {
            bool isDistal = false;
            bool isProximal = false;
            // The x index runs fastest: with n = 65, knot 4356 is (1, 2, 1).
            if (!isInsideApplicator(knot % n, knot / n % n, knot / (n * n), isDistal, isProximal, probe)) {
                continue;
            }
            ++inside;
            fields.electricalConductivity[knot] = 1;
            fields.fixedTemperature[knot] = float(_parameters.probeTemperature);
            fields.perfusion[knot] = 0;
            if (isDistal || isProximal) {
                // The electrodes get opposite signs, so twice the voltage lies between them. Where
                // probes overlap, the electrode of the higher id wins.
                fields.electrodePotential[knot] = isDistal ? voltage : -voltage;
                ++(isDistal ? distal : proximal);
            }
        }
    }
    _log << "Potential mask created, " << inside << " applicator voxels found." << std::endl;
    if (inside > 0) {
        _log << "First electrode: " << distal << " voxels, second electrode: " << proximal << " voxels." << std::endl;
    }
    return true;
}
} // namespace kx
