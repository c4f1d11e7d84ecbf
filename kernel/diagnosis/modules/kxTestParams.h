#pragma once

#include "KXDiagnosisExport.h"
#include "kxVector.h"

namespace kx {

/// Describes one generated image: its extent, its pages, its voxel type and what it shows.
class KXDIAGNOSIS_EXPORT TestParams
{
public:
    /// Minimum and maximum are those of the voxel type.
    enum FillPattern : int {
        FILL_MAX_VALUE = 0,
        FILL_STRIPES = 1,      ///< the maximum where y is odd, else the minimum
        FILL_CHECKERBOARD = 2, ///< the maximum where x + y is odd, else the minimum
        FILL_X_RAMP = 3        ///< from the minimum to one step below the maximum
    };

    TestParams() = default;
    /// Enlarges the pages of an image that would have more than 512,000. A page extent of 0 is a fatal error and
    /// throws.
    TestParams(const ImageVector& imgExt, const ImageVector& pageExt, int dataType, FillPattern pattern);

    /// Takes the pages as they are.
    void set(const ImageVector& imgExt, const ImageVector& pageExt, int dataType, FillPattern pattern);

    const ImageVector& getImgExt() const { return _imgExt; }
    const ImageVector& getPageExt() const { return _pageExt; }
    int getDataType() const { return _dataType; }
    FillPattern getFillPattern() const { return _fillPattern; }

    /// Whether the size is bigger than the image's number of voxels: true for the small images.
    bool isBiggerThan(unsigned size) const { return _imgExt.componentProduct() < KXint64(size); }

private:
    ImageVector _imgExt;
    ImageVector _pageExt;
    int _dataType = 1;
    FillPattern _fillPattern = FILL_MAX_VALUE;
};

} // namespace kx
