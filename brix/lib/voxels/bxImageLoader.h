#pragma once

#include "BrixlibExport.h"

#include <limits>

/// Where the voxels of a volume come from. It is called on the thread that asked for the volume, never on another.
class BRIXLIB_EXPORT bxImageLoader
{
public:
    struct ImageAttributes
    {
        enum Axis { X, Y, Z, C, T, U };

        int size[6] = {0, 0, 0, 1, 1, 1};
        int numBytesPerChannel = 1; ///< 1 or 2
        int dataType = 1;           ///< a bxImage::DataType of that width; the voxels are read as unsigned
        float voxelSize[3] = {1, 1, 1};
        int minValue = 0; ///< of the voxels as they are delivered
        int maxValue = 255;
        float worldToVoxelMatrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}; ///< row by row
        /// minValue and maxValue as they were before the loader scaled the voxels; not a number when it didn't.
        /// bxVolumeDataInterface gives voxels in this range.
        double originalMinValue = std::numeric_limits<double>::quiet_NaN();
        double originalMaxValue = std::numeric_limits<double>::quiet_NaN();
    };

    /// The value of a colour image's channels that arrives as 255, while 0 stays 0. Whole numbers up to 255 stay as
    /// they are, or colours would change.
    static double getBrightestChannel(double maxValue, bool isFloat)
    {
        return !isFloat && maxValue <= 255 ? 255 : maxValue > 0 ? maxValue : 1;
    }

    virtual ~bxImageLoader() = default;

    /// Colours are delivered as planes, one after the other.
    virtual bool loadBox(int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u, void* buffer) = 0;
    /// False when there is no image.
    virtual bool getImageAttributes(ImageAttributes& attributes) = 0;
};
