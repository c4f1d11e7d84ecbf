#pragma once

#include "bipolar/NodeArray.h"
#include "grd/Callback.h"
#include "grd/GridDefinition.h"

namespace kx {

/// Writes conductivity |grad potential|² at the knot that it is called for, by central differences. On a face of the
/// box the knot stands for its missing neighbour.
class THERMIX_EXPORT GradientOp final : public grd::Callback
{
public:
    GradientOp(
        const grd::GridDefinition& grid, const NodeArray& conductivity, const NodeArray& potential,
        NodeArray& powerDensity);
    void exec(const grd::Element& knot) override;

private:
    const NodeArray& _conductivity;
    const NodeArray& _potential;
    NodeArray& _powerDensity;
    const int _lastKnot;
    /// 1 / (2 h) for each axis.
    const double _scales[3];
};
} // namespace kx
