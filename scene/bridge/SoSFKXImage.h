#pragma once

#include "sceneBridgeExport.h"

#include "YTImageSize.h"

#include <Inventor/fields/SoSubField.h>
#include <Inventor/SbMatrix.h>
#include <Inventor/SbVec3f.h>

#include <memory>

class DicomTagList;
class SoSFKXImagePrivate;

namespace kx {
class ImagePropertyExtension;
}

/// Carries an image of the kernel through the scene graph.
///
/// The field holds no voxels: it follows an image output of a kernel module and is touched when that output changes.
/// The image's properties are read from the kernel once after each touch, tiles on every demand. Without connection the
/// extent is 0, voxels are unit cubes and the matrices the identity. The value has no file form.
///
/// For the thread of the scene graph and the kernel. A tile is computed while the caller waits, and the user may stop
/// that.
class SCENEBRIDGE_EXPORT SoSFKXImage : public SoSField
{
    using inherited = SoSField;
    SO_SFIELD_CONSTRUCTOR_HEADER(SoSFKXImage);
    SO_SFIELD_REQUIRED_HEADER(SoSFKXImage);

public:
    static void initClass();

    SoSFKXImage(const SoSFKXImage&) = delete;

    /// The same as touch.
    virtual void setValue();
    /// The properties are read anew and everything behind the field is notified.
    void touch() override;

    /// Neither touches the field; the properties stay as last read until somebody does. The output's module must live
    /// until it is disconnected here. Nodes leave both to the program.
    void connectFromKX(void* kernelOutput);
    void disconnectFromKX();
    /// The kernel's output, null when unconnected.
    void* getConnector() const;
    bool isValid() const;
    /// Another number after each touch, never 0.
    uint32_t getSerialNumber() const;

    void getSize(YTImageSize& size) const;
    void getPageSize(YTImageSize& size) const;
    void getSize(int& x, int& y) const;
    void getSize(int& x, int& y, int& z) const;
    void getSize(int& x, int& y, int& z, int& c) const;
    void getSize(int& x, int& y, int& z, int& c, int& t) const;
    void getSize(int& x, int& y, int& z, int& c, int& t, int& u) const;
    int getChannels() const;
    int getTimePoints() const;
    /// The kernel's number for the voxels' data type.
    void getType(int& dataType) const;
    void getType(int& dataType, unsigned int& bytesPerVoxel) const;
    void getVoxelSize(float& x, float& y, float& z) const;
    void getVoxelSize(float& x, float& y) const;
    double getMinValue() const;
    double getMaxValue() const;
    /// Null when there is none. The field keeps its reference until its properties are read anew.
    const DicomTagList* getDicomTagList() const;
    const kx::ImagePropertyExtension* getImagePropertyExtensionByType(const char* typeName) const;

    void getVoxelToWorldMatrix(SbMatrix& matrix) const;
    void getWorldToVoxelMatrix(SbMatrix& matrix) const;
    /// 16 floats as the kernel orders them: row after row, the translation in the last column.
    void getVoxelToWorldMatrix(float* matrix) const;
    void getWorldToVoxelMatrix(float* matrix) const;
    void mapVoxelToWorld(const SbVec3f& voxel, SbVec3f& world) const;
    void mapWorldToVoxel(const SbVec3f& world, SbVec3f& voxel) const;
    void mapVoxelToWorld(float vx, float vy, float vz, float& wx, float& wy, float& wz) const;
    void mapWorldToVoxel(float wx, float wy, float wz, float& vx, float& vy, float& vz) const;
    bool isVoxelInsideImage(const SbVec3f& voxel) const;
    bool isVoxelInsideImage(float x, float y, float z) const;

    /// Fill the caller's buffer with the voxels of a box, x fastest, converted to `dataType`. The scaled forms map
    /// sourceMin..sourceMax to targetMin..targetMax. False when unconnected or when the kernel fails.
    bool getTile3D(void* buffer, int dataType, int x, int y, int z, int sx, int sy, int sz) const;
    bool getScaledTile3D(
        void* buffer, int dataType, int x, int y, int z, int sx, int sy, int sz, double sourceMin, double sourceMax,
        double targetMin, double targetMax) const;
    bool getTile6D(void* buffer, int dataType, const YTImageSize& position, const YTImageSize& extent) const;
    bool getScaledTile6D(
        void* buffer, int dataType, const YTImageSize& position, const YTImageSize& extent, double sourceMin,
        double sourceMax, double targetMin, double targetMax) const;

private:
    SbBool readValue(SoInput* input) override;
    void writeValue(SoOutput* output) const override;

    std::unique_ptr<SoSFKXImagePrivate> _private;
};
