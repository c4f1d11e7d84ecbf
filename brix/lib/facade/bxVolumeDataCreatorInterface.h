#pragma once

#include "bxImageLoader.h"
#include "bxOctreeCreationSettings.h"

#include <memory>
#include <string>

class bxVolumeDataFactory;

/// Writes a cache file for a caller who brings the slices one by one: z fastest, then t, then u.
///
/// All from one thread; another one builds meanwhile. The error stream tells why something has failed.
class BRIXLIB_EXPORT bxVolumeDataCreatorInterface
{
public:
    bxVolumeDataCreatorInterface();
    /// Gives up a file that is not finished.
    ~bxVolumeDataCreatorInterface();

    bool setup(
        const bxImageLoader::ImageAttributes& attributes, const bxOctreeCreationSettings& settings,
        const std::string& fileName);
    /// Copies the voxels; colours lie in planes. False before setup, after the last slice, and from a failure on.
    bool addSlice(const void* voxels);
    /// True when all slices have come and the file is complete. Otherwise there is none, or still the older one.
    bool finish();

private:
    std::unique_ptr<bxVolumeDataFactory> _factory;
    bool _isReady = false;
    int _numSlices = 0;
    int _numTimePoints = 0;
    int _numUPoints = 0;
    int _z = 0;
    /// t + u * _numTimePoints
    int _point = 0;
};
