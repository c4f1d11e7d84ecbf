#pragma once

#include "BoundingBox.h"
#include "NumkitExport.h"

namespace Numkit {

/// The principal axes of a point set, and the box along them that holds the points. Results have single precision.
///
/// The axes are unit vectors and are not sorted: a set whose covariance is diagonal gets x, y, z. Before the first
/// computation, and for no points, the axes are x, y, z and all else is 0.
class NUMKIT_EXPORT MainAxisPCA
{
public:
    virtual ~MainAxisPCA();

    /// Points that are not finite are left out.
    void computeMainAxis(const std::vector<kx::Tvec3>& points);

    void getMainAxis(kx::Tvec3& first, kx::Tvec3& second, kx::Tvec3& third) const;
    kx::Tvec3 getBaryCenter() const;
    /// The centre of the box, in the coordinates of the points.
    kx::Tvec3 getMidPoint() const;
    /// The sides of the box along the first, second and third axis.
    void getExtension(float& x, float& y, float& z) const;
    float getLargestExtension() const;
    /// The axis of the largest extension, on a tie the first: three floats that the caller frees with delete[].
    /// Null when memory has run out.
    float* getLargestMainAxis() const;

private:
    using Matrix = std::array<FloatPoint, 3>;

    static kx::Tvec3 calcBaryCenter(const std::vector<FloatPoint>& points);
    static Matrix getCovarianceMatrix(const std::vector<FloatPoint>& points, const kx::Tvec3& centre);
    /// In the frame of the axes.
    BoundingBox getBoundingBox(const std::vector<FloatPoint>& points) const;
    /// Zero when there is no inverse.
    static Matrix getInverseMatrix(const Matrix& matrix);
    static FloatPoint stretchVector(const FloatPoint& vector, float length);
    static float dotProduct(const FloatPoint& a, const FloatPoint& b);
    size_t largestAxis() const;

    Matrix _axes{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    FloatPoint _baryCenter{};
    FloatPoint _midPoint{};
    FloatPoint _extension{};
};
} // namespace Numkit
