/*
 * Computes shape measures from the eigenvalues of a tensor, each with an analytic derivative that
 * the inherited uncertainty() uses. Derivatives repeat the formula of value() or build on its
 * result, so the two methods of a measure must change together. Helpers at the top supply the
 * shared sums and products. Callers choose a measure by number through NewTensorShape(), whose
 * table runs parallel to the list of names.
 */
#include "TensorShapes.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <new>

namespace Numkit {
namespace {

double traceOf(const double* eigenvalues, int n)
{
    return Trace().value(eigenvalues, n);
}

double squaresAround(double centre, const double* eigenvalues, int n)
{
    double sum = 0;
    for (int i = 0; i < n; ++i) {
        sum += (eigenvalues[i] - centre) * (eigenvalues[i] - centre);
    }
    return sum;
}

double productWithout(int omitted, const double* eigenvalues, int n)
{
    double product = 1;
    for (int i = 0; i < n; ++i) {
        product *= i == omitted ? 1 : eigenvalues[i];
    }
    return product;
}

/// The steps from the elongation e to the cosine of the jitter angle. For nearly round tensors E is infinite.
struct JitterTerms
{
    JitterTerms(double e, double p, double scale)
        : E(std::exp(scale * p * (1 / (e * e) - 1))), F((1 - 3 * p) / E), B(E + 1 / E),
          s(std::sqrt(1 - 8.0 / 9 * (E - F) / B)), cosine((3 * s - 1) / 2)
    {
    }

    // The constructor's initialisers read the members before them, and
    // DirectionJitter::derivative() unpacks them by position, so this order must stay. An
    // elongation of 1 gives E = 1, F = 1 - 3p, B = 2 and s² = 1 - 4p/3; the cosine then falls from
    // 1 at p = 0 to 0 at p = 2/3.
    double E;
    double F;
    double B;
    double s;
    double cosine;
};

template <class Shape, int... Arguments> QuantificationFunction* createShape()
{
    return new (std::nothrow) Shape(Arguments...);
}
} // namespace

double Trace::value(const double* eigenvalues, int n) const
{
    double sum = 0;
    for (int i = 0; i < n; ++i) {
        sum += eigenvalues[i];
    }
    return sum;
}

double Trace::derivative(const double*, int, int) const
{
    return 1;
}

double NormTrace::value(const double* eigenvalues, int n) const
{
    return traceOf(eigenvalues, n) / _norm;
}

double NormTrace::derivative(const double*, int, int) const
{
    return 1 / _norm;
}

void NormTrace::setParameter(double parameter)
{
    _norm = parameter;
}

double BarycentricShape::value(const double* eigenvalues, int n) const
{
    if (_order < 1 || _order > n) {
        return -1;
    }
    // Without a positive first eigenvalue there is no sensible divisor, so the last order gets the
    // whole share.
    if (eigenvalues[0] <= 0) {
        return _order == n ? 1 : 0;
    }
    // The last order subtracts 0, which makes the shares sum to 1: eigenvalues 3, 2, 1 give 1/6,
    // 2/6 and 3/6.
    const double next = _order < n ? eigenvalues[_order] : 0;
    return _order * (eigenvalues[_order - 1] - next) / traceOf(eigenvalues, n);
}

double BarycentricShape::derivative(const double* eigenvalues, int k, int n) const
{
    if (_order < 1 || _order > n || eigenvalues[0] <= 0) {
        return 0;
    }
    const int weight = k == _order - 1 ? _order : k == _order ? -_order : 0;
    // The quotient rule, with weight as the slope of the numerator and 1 as that of the trace.
    return (weight - value(eigenvalues, n)) / traceOf(eigenvalues, n);
}

double FractionalAnisotropy::value(const double* eigenvalues, int n) const
{
    const double spread = squaresAround(traceOf(eigenvalues, n) / n, eigenvalues, n);
    return std::sqrt(n * spread / ((n - 1.0) * squaresAround(0, eigenvalues, n)));
}

double FractionalAnisotropy::derivative(const double* eigenvalues, int k, int n) const
{
    const double anisotropy = value(eigenvalues, n);
    // The formula below divides by the anisotropy, which is 0 for a sphere. The negated test also
    // catches the NaN of an all-zero tensor.
    if (!(n > 1 && anisotropy > 0)) {
        return 0;
    }
    const double trace = traceOf(eigenvalues, n);
    const double squares = squaresAround(0, eigenvalues, n);
    // With trace T and sum of squares S, the squared anisotropy is (n - T²/S) / (n - 1). This is
    // its derivative over twice the anisotropy. For 2, 1, 0 the square is (3 - 9/5) / 2 = 0.6.
    return trace * (trace * eigenvalues[k] - squares) / ((n - 1) * squares * squares * anisotropy);
}

double RelativeAnisotropy::value(const double* eigenvalues, int n) const
{
    if (n <= 1) {
        return 0;
    }
    const double mean = traceOf(eigenvalues, n) / n;
    return std::sqrt(squaresAround(mean, eigenvalues, n) / (n * (n - 1.0))) / mean;
}

double RelativeAnisotropy::derivative(const double* eigenvalues, int k, int n) const
{
    const double anisotropy = value(eigenvalues, n);
    if (!(anisotropy > 0)) {
        return 0;
    }
    const double mean = traceOf(eigenvalues, n) / n;
    return (mean * eigenvalues[k] - squaresAround(0, eigenvalues, n) / n) /
           (n * (n - 1.0) * mean * mean * mean * anisotropy);
}

double RemainVolAnisotropy::value(const double* eigenvalues, int n) const
{
    // No index equals -1, so nothing is omitted: 3, 2, 1 give 1 - 6/8 = 0.25.
    return 1 - productWithout(-1, eigenvalues, n) / std::pow(traceOf(eigenvalues, n) / n, n);
}

double RemainVolAnisotropy::derivative(const double* eigenvalues, int k, int n) const
{
    if (n < 1) {
        return 0;
    }
    const double mean = traceOf(eigenvalues, n) / n;
    if (eigenvalues[k] > 0) {
        return (1 - value(eigenvalues, n)) * (1 / mean - 1 / eigenvalues[k]);
    }
    // At an eigenvalue of 0 the form above would be 0 times infinity. The part that comes from the
    // mean vanishes with the full product, which leaves the product of the others.
    return -productWithout(k, eigenvalues, n) / std::pow(mean, n);
}

double LinearPlanarAnisotropy::value(const double* eigenvalues, int n) const
{
    const double trace = traceOf(eigenvalues, n);
    return trace > 0 ? (eigenvalues[0] - eigenvalues[n - 1]) / trace : 0;
}

double LinearPlanarAnisotropy::derivative(const double* eigenvalues, int k, int n) const
{
    const double trace = traceOf(eigenvalues, n);
    const int weight = int(k == 0) - int(k == n - 1);
    return trace > 0 ? (weight - value(eigenvalues, n)) / trace : 0;
}

double Elongation::value(const double* eigenvalues, int n) const
{
    return n < 1 ? 0 : 1 - traceOf(eigenvalues + 1, n - 1) / ((n - 1) * eigenvalues[0]);
}

double Elongation::derivative(const double* eigenvalues, int k, int n) const
{
    if (n < 1) {
        return 0;
    }
    // For 4, 1, 1 the elongation is 0.75 and the slopes are 0.0625, -0.125 and -0.125.
    return (k == 0 ? traceOf(eigenvalues + 1, n - 1) / eigenvalues[0] : -1) / ((n - 1) * eigenvalues[0]);
}

double DirectionJitter::value(const double* eigenvalues, int n) const
{
    if (_parameter <= 0.001 || n <= 1) {
        return 0;
    }
    const double elongation = Elongation().value(eigenvalues, n);
    const JitterTerms terms(elongation, _parameter, _scale);
    // As E grows, (E - F) / B tends to 1, s to 1/3 and the cosine to 0, so the value tends to 1.
    // With E infinite that quotient would be NaN.
    if (elongation <= 0.001 || std::isinf(terms.E)) {
        return 1;
    }
    return std::acos(std::clamp(terms.cosine, 0.0, 1.0)) / M_PI_2;
}

double DirectionJitter::derivative(const double* eigenvalues, int k, int n) const
{
    const double e = n > 1 ? Elongation().value(eigenvalues, n) : 0;
    const auto [E, F, B, s, cosine] = JitterTerms(e, _parameter, _scale);
    // An infinite E makes the cosine NaN, which fails these comparisons too. A cosine of 1 would
    // make the divisor below 0.
    if (!(e > 0 && cosine > 0 && cosine < 1)) {
        return 0;
    }
    // Each factor is divided by B on its own, as B² overflows long before E does.
    const double G = (F + E) / B - (E - F) / B * ((E - 1 / E) / B);
    // G is E times the derivative of (E - F) / B by E, so it pairs with the slope of ln E, which
    // is -2 · scale · p / e³. Its minus sign is applied in the return.
    const double H =
        G / (M_PI_2 * s * std::sqrt(1 - cosine * cosine)) * (2 * _scale / 3) * (2 * _parameter / (e * e * e));
    return -H * Elongation().derivative(eigenvalues, k, n);
}

void DirectionJitter::setParameter(double parameter)
{
    // Staying 1e-6 below 2/3 keeps the scale positive and no higher than about 1e6.
    _parameter = std::min(parameter, 0.6666656666666666);
    _scale = 1 / (2.0 / 3 - _parameter);
}
} // namespace Numkit

const char* const TensorShape::tensorShapeNames[11] = {
    "Strength",  "FractionalAnisotropy", "RelativeAnisotropy", "VolumeFraction",  "Linear", "Planar",
    "Spherical", "LinearPlanar",         "Elongation",         "DirectionJitter", nullptr};

Numkit::QuantificationFunction* NewTensorShape(int type)
{
    using namespace Numkit;
    // The order must match tensorShapeNames, as both are indexed by type. Each entry returns null
    // when memory runs out.
    static constexpr QuantificationFunction* (*creators[])() = {
        createShape<NormTrace>,           createShape<FractionalAnisotropy>,   createShape<RelativeAnisotropy>,
        createShape<RemainVolAnisotropy>, createShape<BarycentricShape, 1>,    createShape<BarycentricShape, 2>,
        createShape<BarycentricShape, 3>, createShape<LinearPlanarAnisotropy>, createShape<Elongation>,
        createShape<DirectionJitter>};
    return type >= 0 && type < int(std::size(creators)) ? creators[type]() : nullptr;
}

void DeleteTensorShape(Numkit::QuantificationFunction* shape)
{
    delete shape;
}
