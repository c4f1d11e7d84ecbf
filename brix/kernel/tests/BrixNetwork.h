#pragma once

#include "BrixFixtures.h"
#include "kxBaseOp.h"
#include "kxErrorCodes.h"
#include "KXHandles.h"

#include <vector>

/// A module by its name, as a network has it.
struct Module : KXModuleHandle
{
    explicit Module(const char* type) : KXModuleHandle((KXLoadLibrary("KXBrix"), type)) {}

    kx::BaseOp* op() const { return static_cast<kx::BaseOp*>(get()); }
    void touch(const char* name) const { KXFieldTouch(field(name)); }
    void connect(const char* name, void* source) const { KXFieldConnectFrom(field(name), source); }
    void readVolumeOf(const Module& producer) const { connect("inVolume", producer.field("outVolume")); }

    /// Null for an invalid one.
    const kx::PagedImg* image(int output = 0) const
    {
        return kx::BaseOp::updateImageProps(op(), output) == KX_OK ? op()->getOutImg(output) : nullptr;
    }
    bool read(int output, const kx::SubImgBox& box, int dataType, void* buffer) const
    {
        return kx::BaseOp::getTile(op(), output, box, dataType, &buffer) == KX_OK;
    }
    /// All of them; none for an invalid image.
    std::vector<int> voxels(int output = 0) const
    {
        const kx::PagedImg* const properties = image(output);
        std::vector<int> all(properties ? properties->getNumVoxels() : 0);
        return properties && read(output, properties->getImageBox(), bxImage::Int32, all.data()) ? all
                                                                                                 : std::vector<int>();
    }
};

/// A module with an image of noise in a range of values, lying askew in the world.
class NoiseImage : public kx::BaseOp
{
public:
    NoiseImage(const kx::ImageVector& extent, int dataType, int minValue, int maxValue)
        : BaseOp(0, 1), _extent(extent), _dataType(dataType), _minValue(minValue), _maxValue(maxValue)
    {
    }

    void* output() const { return getOutputField(0); }

    /// The first two have the lowest and the highest value.
    std::vector<int> voxels() const
    {
        std::vector<int> all(size_t(_extent.componentProduct()));
        for (size_t i = 0; i < all.size(); ++i) {
            all[i] = getVoxel(KXint64(i));
        }
        return all;
    }

    /// What a value of 1 stands for.
    double unit = 1;
    /// By how much the highest value lies above the declared range.
    double excess = 0;
    static constexpr float toWorld[16] = {0.5f, 0.1f, 0, -20, -0.2f, 0.75f, 0.6f, 30, 0, -0.3f, 2, 7, 0, 0, 0, 1};

protected:
    void calcOutImageProps(int) override
    {
        kx::PagedImg& image = *getOutImg(0);
        image.setImgExt(_extent);
        image.setPageExt({_extent.x, _extent.y, 1, 1, 1, 1});
        image.setDataType(_dataType);
        image.setMinVoxelValue(_minValue * unit);
        image.setMaxVoxelValue(_maxValue * unit);
        image.setToWorldMatrix(toWorld);
    }

    void calcOutSubImage(kx::SubImg* out, int, kx::SubImg*) override
    {
        const KXint64 first = kx::ImageVector::dot(out->getBox().first, _extent.strides());
        char* next = static_cast<char*>(out->getData());
        for (KXint64 i = 0; i < _extent.x * _extent.y; ++i, next += out->getVoxelByteSize()) {
            KXTypeInfosTable[_dataType].fromDouble(getVoxel(first + i) * unit + (first + i == 1 ? excess : 0), next);
        }
    }

private:
    int getVoxel(KXint64 index) const
    {
        const uint32_t range = uint32_t(_maxValue - _minValue);
        return _minValue + int(index < 2 ? uint32_t(index) * range : noiseAt(int(index), 0, 0) % (range + 1));
    }

    kx::ImageVector _extent;
    int _dataType;
    int _minValue;
    int _maxValue;
};
