#pragma once

#include "BrixlibExport.h"
#include "bxPointer.h"

#include <string>

class bxVolumeData;

/// A handle on a built volume, for code that need not know octrees. Copies of it and renderers share the volume, which
/// lives as long as any of them holds it.
///
/// Without a volume every answer is 0 or null, unless said otherwise. Levels count from 0 at the root.
class BRIXLIB_EXPORT bxVolumeDataInterface
{
public:
    bxVolumeDataInterface();
    explicit bxVolumeDataInterface(bxVolumeData* volume);
    bxVolumeDataInterface(const bxVolumeDataInterface& other);
    bxVolumeDataInterface& operator=(const bxVolumeDataInterface& other);
    ~bxVolumeDataInterface();

    bool hasData() const { return bool(_volume); }
    void freeVolume();
    /// Bricks are read when they are needed, so the file stays open. After a failure the handle is empty.
    bool loadDataFromCacheFile(const std::string& fileName);

    /// Appends a description.
    void getInfo(std::string& text) const;
    /// Colour volumes have four channels.
    void getVolumeSize(int& x, int& y, int& z, int& numChannels) const;
    int getVolumeSizeT() const;
    int getVolumeSizeU() const;
    /// The level of the full resolution; -1 without a volume.
    int getMaxDepth() const;
    int getNumBytesPerChannel() const;
    /// As stored, and before the loader scaled them.
    void getMinMaxValue(int& minValue, int& maxValue) const;
    void getOriginalMinMaxValue(double& minValue, double& maxValue) const;
    int getHistogramSize() const;
    const unsigned* getHistogram() const;
    /// Both row by row. Without a volume the second is the identity.
    void getWorldToVoxelMatrix(float matrix[16]) const;
    void getVoxelToWorldMatrix(float matrix[16]) const;

    /// The bxImage::DataType of the values that getSubImage writes: signed when the source's minimum is negative, and
    /// of 16 bits also for stored bytes whose original range needs more. What doesn't fit 16 bits saturates. A source
    /// that had fractions gives floats, as exact as they are stored.
    int getSubImageDataType() const;
    int getNumBytesPerSubImageChannel() const;
    /// Reads a box, given in voxels of the full resolution, at a level: size / 2^(getMaxDepth() - level) voxels along
    /// each axis, in the range of the source image, the channels of a voxel side by side. Outside the volume lies the
    /// stored value 0. False when there is no such level or time point or a brick can't be read; then the buffer
    /// holds anything.
    bool getSubImage(void* buffer, int level, int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u) const;
    /// The same for gradients of four bytes: the direction about 128, and the magnitude.
    bool getSubGradientImage(
        void* buffer, int level, int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u) const;

protected:
    friend class bxVolumeRenderer;

    bxVolumeData* getInternalVolumeData() const { return _volume.get(); }

private:
    bxPointer<bxVolumeData> _volume;
};
