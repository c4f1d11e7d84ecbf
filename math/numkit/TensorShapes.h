#pragma once

#include "QuantificationFunction.h"

namespace Numkit {

/// The sum of the eigenvalues.
class NUMKIT_EXPORT Trace : public QuantificationFunction
{
public:
    double value(const double* eigenvalues, int n) const override;
    double derivative(const double* eigenvalues, int k, int n) const override;
};

/// The trace divided by the parameter, which is 1 at first.
class NUMKIT_EXPORT NormTrace : public QuantificationFunction
{
public:
    double value(const double* eigenvalues, int n) const override;
    double derivative(const double* eigenvalues, int k, int n) const override;
    void setParameter(double parameter) override;

private:
    double _norm = 1;
};

/// For three eigenvalues the orders 1, 2 and 3 are the linear, planar and spherical share, which sum to 1.
/// An order outside 1 to n gives -1.
class NUMKIT_EXPORT BarycentricShape : public QuantificationFunction
{
public:
    explicit BarycentricShape(int order) : _order(order) {}
    double value(const double* eigenvalues, int n) const override;
    double derivative(const double* eigenvalues, int k, int n) const override;

private:
    int _order;
};

/// The spread of the eigenvalues over their magnitude: 0 for a sphere, 1 for a line.
class NUMKIT_EXPORT FractionalAnisotropy : public QuantificationFunction
{
public:
    double value(const double* eigenvalues, int n) const override;
    double derivative(const double* eigenvalues, int k, int n) const override;
};

/// The spread of the eigenvalues over their mean: 0 for a sphere, 1 for a line.
class NUMKIT_EXPORT RelativeAnisotropy : public QuantificationFunction
{
public:
    double value(const double* eigenvalues, int n) const override;
    double derivative(const double* eigenvalues, int k, int n) const override;
};

/// 1 minus the volume of the ellipsoid over that of the sphere with the same trace.
class NUMKIT_EXPORT RemainVolAnisotropy : public QuantificationFunction
{
public:
    double value(const double* eigenvalues, int n) const override;
    double derivative(const double* eigenvalues, int k, int n) const override;
};

/// The first eigenvalue minus the last, over the trace; 0 unless that is positive.
class NUMKIT_EXPORT LinearPlanarAnisotropy : public QuantificationFunction
{
public:
    double value(const double* eigenvalues, int n) const override;
    double derivative(const double* eigenvalues, int k, int n) const override;
};

/// 1 minus the mean of the other eigenvalues over the first.
class NUMKIT_EXPORT Elongation : public QuantificationFunction
{
public:
    double value(const double* eigenvalues, int n) const override;
    double derivative(const double* eigenvalues, int k, int n) const override;
};

/// How far the main direction scatters, as a share of a right angle: 1 for a round tensor.
/// The parameter stays just below 2/3; up to 0.001, as at first, the value is 0.
class NUMKIT_EXPORT DirectionJitter : public QuantificationFunction
{
public:
    double value(const double* eigenvalues, int n) const override;
    double derivative(const double* eigenvalues, int k, int n) const override;
    void setParameter(double parameter) override;

private:
    double _parameter = 0;
    double _scale = 1.5;
};
} // namespace Numkit

namespace TensorShape {

/// The names of the measures by type number, ended by null.
NUMKIT_EXPORT extern const char* const tensorShapeNames[11];
} // namespace TensorShape

extern "C" {

/// The measure at that place in TensorShape::tensorShapeNames, or null. The caller hands it to DeleteTensorShape().
NUMKIT_EXPORT Numkit::QuantificationFunction* NewTensorShape(int type);
NUMKIT_EXPORT void DeleteTensorShape(Numkit::QuantificationFunction* shape);
}
