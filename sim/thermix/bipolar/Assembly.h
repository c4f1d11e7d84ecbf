#pragma once

#include "alg/UGBMatrix.h"
#include "bipolar/ElementMatrices.h"
#include "bipolar/NodeArray.h"
#include "grd/Callback.h"

namespace kx {

/// Adds a symmetric matrix for each element of the finest level to a band matrix, which its owner clears.
/// None of these callbacks owns what it is given. They take the element's size from the grid when they are made.
class THERMIX_EXPORT ElementAssembler : public grd::Callback
{
protected:
    /// `diagonal`, unless null, gets what the diagonal of the matrix gets.
    ElementAssembler(
        const grd::GridDefinition& grid, alg::BandMatrix& matrix, NodeArray* diagonal,
        const ElementMatrices& elementMatrices);

    int firstCorner(const grd::Element& element) const { return _mapper.localToGlobal(element, 0); }
    double cornerSum(const NodeArray& values, int firstCorner) const;
    void add(int firstCorner, float massFactor, float stiffnessFactor);

    const float _volume;

private:
    const grd::IndexMapper& _mapper;
    const ElementMatrices& _elementMatrices;
    NodeArray* _diagonal;
    const bool _needsBothHalves;
    int _cornerOffsets[8];
    /// Where entry (i, j) of the element at node 0 lies.
    float* _entries[8][8];
};

/// The matrix of the potential: the stiffness times the element's mean electrical conductivity.
class THERMIX_EXPORT AssemblyCallback : public ElementAssembler
{
public:
    AssemblyCallback(
        const grd::GridDefinition& grid, alg::BandMatrix& matrix, const NodeArray& conductivity, NodeArray& diagonal,
        const ElementMatrices& elementMatrices);
    void exec(const grd::Element& element) override;

private:
    const NodeArray& _conductivity;
};

class THERMIX_EXPORT MassCallback : public ElementAssembler
{
public:
    MassCallback(const grd::GridDefinition& grid, alg::BandMatrix& matrix, const ElementMatrices& elementMatrices);
    void exec(const grd::Element& element) override;
};

/// The matrix of an implicit step of conduction: mass + timeStep k / (density heatCapacity) stiffness.
class THERMIX_EXPORT HeatCallback : public ElementAssembler
{
public:
    /// The time step is read at each assembly.
    HeatCallback(
        const grd::GridDefinition& grid, alg::BandMatrix& matrix, const ElementMatrices& elementMatrices,
        const NodeArray& conductivity, const NodeArray& density, const NodeArray& heatCapacity, NodeArray& diagonal,
        const double* timeStep);
    void exec(const grd::Element& element) override;

private:
    const NodeArray& _conductivity;
    const NodeArray& _density;
    const NodeArray& _heatCapacity;
    const double* _timeStep;
};
} // namespace kx
