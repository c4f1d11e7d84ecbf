/*
 * Turns the potential around one knot into that knot's power density, summing squared slopes in
 * double and storing one float at the knot's own index.
 */
#include "bipolar/GradientOp.h"

namespace kx {

GradientOp::GradientOp(
    const grd::GridDefinition& grid, const NodeArray& conductivity, const NodeArray& potential, NodeArray& powerDensity)
    : _conductivity(conductivity), _potential(potential), _powerDensity(powerDensity),
      _lastKnot(grid.nodesPerAxis() - 1), _scales{0.5 / grid.hx.back(), 0.5 / grid.hy.back(), 0.5 / grid.hz.back()}
{
}

void GradientOp::exec(const grd::Element& knot)
{
    const int index = _potential.index(knot.x, knot.y, knot.z);
    const int position[3] = {knot.x, knot.y, knot.z};
    double square = 0;
    for (int axis = 0; axis < 3; ++axis) {
        // On a face the difference spans one step but is still scaled for two: potentials 1 on the
        // face and 3 beside it give 2 / (2 h).
        const double upper = _potential[position[axis] < _lastKnot ? index + _potential.stride(axis) : index];
        const double lower = _potential[position[axis] > 0 ? index - _potential.stride(axis) : index];
        const double slope = (upper - lower) * _scales[axis];
        square += slope * slope;
    }
    _powerDensity[index] = float(square * _conductivity[index]);
}
} // namespace kx
