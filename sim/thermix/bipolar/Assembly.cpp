/*
 * Adds element matrices into the bands of a global matrix. A traversal of the grid calls exec()
 * for an element; the callback finds its first corner, averages material values over the eight
 * corners where it needs them, and passes a mass and a stiffness factor to add(). The constructor
 * resolves the addresses for the element at node 0 once, so add() only shifts them by the first
 * corner.
 */
#include "bipolar/Assembly.h"

namespace kx {

ElementAssembler::ElementAssembler(
    const grd::GridDefinition& grid, alg::BandMatrix& matrix, NodeArray* diagonal,
    const ElementMatrices& elementMatrices)
    : _volume(float(grid.volume.back())), _mapper(grid.indexMapper()), _elementMatrices(elementMatrices),
      _diagonal(diagonal), _needsBothHalves(!matrix.isSymmetric())
{
    for (int i = 0; i < 8; ++i) {
        _cornerOffsets[i] = _mapper.localToGlobal({0, 0, 0, int16_t(grid.depth())}, i);
        for (int j = 0; j < 8; ++j) {
            // Points to the row of corner i, in the band that leads to corner j. The pointers go
            // into the matrix's own storage, so the matrix must outlive the callback.
            _entries[i][j] = matrix.bands[matrix.localToBand[i][j]] + _cornerOffsets[i];
        }
    }
}

double ElementAssembler::cornerSum(const NodeArray& values, int firstCorner) const
{
    double sum = 0;
    for (int offset : _cornerOffsets) {
        sum += values[firstCorner + offset];
    }
    return sum;
}

void ElementAssembler::add(int firstCorner, float massFactor, float stiffnessFactor)
{
    // Entry (i, j) of both element matrices equals entry (0, i ^ j).
    float values[8];
    for (int j = 0; j < 8; ++j) {
        values[j] = _elementMatrices.mass[0][j] * massFactor + _elementMatrices.stiffness[0][j] * stiffnessFactor;
    }
    // Corners 3 and 5 differ in the bits of 3 ^ 5 = 6, just as corners 0 and 6 do, so both pairs
    // take values[6].
    for (int i = 0; i < 8; ++i) {
        // Starts at i, because in a symmetric matrix (i, j) and (j, i) are one float, which would
        // otherwise get its value twice.
        for (int j = i; j < 8; ++j) {
            _entries[i][j][firstCorner] += values[i ^ j];
        }
    }
    for (int i = 0; _needsBothHalves && i < 8; ++i) {
        for (int j = 0; j < i; ++j) {
            _entries[i][j][firstCorner] += values[i ^ j];
        }
    }
    // The diagonal entries share values[0], as i ^ i is 0.
    for (int i = 0; _diagonal && i < 8; ++i) {
        (*_diagonal)[firstCorner + _cornerOffsets[i]] += values[0];
    }
}

AssemblyCallback::AssemblyCallback(
    const grd::GridDefinition& grid, alg::BandMatrix& matrix, const NodeArray& conductivity, NodeArray& diagonal,
    const ElementMatrices& elementMatrices)
    : ElementAssembler(grid, matrix, &diagonal, elementMatrices), _conductivity(conductivity)
{
}

void AssemblyCallback::exec(const grd::Element& element)
{
    const int corner = firstCorner(element);
    add(corner, 0, float(cornerSum(_conductivity, corner) / 8));
}

MassCallback::MassCallback(
    const grd::GridDefinition& grid, alg::BandMatrix& matrix, const ElementMatrices& elementMatrices)
    : ElementAssembler(grid, matrix, nullptr, elementMatrices)
{
}

void MassCallback::exec(const grd::Element& element)
{
    add(firstCorner(element), _volume, 0);
}

HeatCallback::HeatCallback(
    const grd::GridDefinition& grid, alg::BandMatrix& matrix, const ElementMatrices& elementMatrices,
    const NodeArray& conductivity, const NodeArray& density, const NodeArray& heatCapacity, NodeArray& diagonal,
    const double* timeStep)
    : ElementAssembler(grid, matrix, &diagonal, elementMatrices), _conductivity(conductivity), _density(density),
      _heatCapacity(heatCapacity), _timeStep(timeStep)
{
}

void HeatCallback::exec(const grd::Element& element)
{
    const int corner = firstCorner(element);
    // Mean conductivity over mean density times mean heat capacity; of the three divisions by 8
    // one remains. Corners of 0.5, 1000 and 4 give 4 / (8000 * 32 / 8) = 0.000125, which is 0.5 /
    // 4000. The small summand keeps the quotient finite where density or capacity is 0.
    const double diffusivity =
        cornerSum(_conductivity, corner) / (cornerSum(_density, corner) * cornerSum(_heatCapacity, corner) / 8 + 1e-6);
    add(corner, _volume, float(diffusivity * *_timeStep));
}
} // namespace kx
