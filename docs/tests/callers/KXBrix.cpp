// A module that takes a large volume and gives another one, with left and right exchanged.

#include "expect.h"

#include <algorithm>
#include <bxVolumeRenderer.h>
#include <kxBaseOp.h>
#include <kxBrixVolume.h>
#include <kxCAPI.h>
#include <string>

class Mirrored : public bxImageLoader
{
public:
    explicit Mirrored(const bxVolumeDataInterface& source) : _source(source) {}

    bool getImageAttributes(ImageAttributes& attributes) override
    {
        int channels = 0;
        _source.getVolumeSize(attributes.size[0], attributes.size[1], attributes.size[2], channels);
        _source.getOriginalMinMaxValue(attributes.originalMinValue, attributes.originalMaxValue);
        _source.getWorldToVoxelMatrix(attributes.worldToVoxelMatrix);
        attributes.numBytesPerChannel = 2;
        attributes.dataType = _source.getSubImageDataType();
        attributes.maxValue = int(attributes.originalMaxValue - attributes.originalMinValue);
        _lowest = int(attributes.originalMinValue);
        return channels == 1 && _source.getNumBytesPerSubImageChannel() == 2;
    }

    bool loadBox(int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u, void* buffer) override
    {
        auto* const voxels = static_cast<short*>(buffer);
        if (!_source.getSubImage(voxels, _source.getMaxDepth(), x, y, z, sizeX, sizeY, sizeZ, t, u)) {
            return false;
        }
        for (int row = 0; row < sizeY * sizeZ; ++row) {
            std::reverse(voxels + row * sizeX, voxels + (row + 1) * sizeX);
        }
        std::for_each(voxels, voxels + sizeX * sizeY * sizeZ, [this](short& voxel) { voxel -= _lowest; });
        return true;
    }

private:
    const bxVolumeDataInterface& _source;
    int _lowest = 0;
};

class MirrorVolume : public kx::BaseOp
{
    KX_CLASS(MirrorVolume, kx::BaseOp)
public:
    MirrorVolume() : BaseOp(0, 0)
    {
        _inVolume = getFieldContainer().addBase("inVolume");
        _outVolume = getFieldContainer().addBase("outVolume");
    }
    ~MirrorVolume() override { _outVolume->setBaseValue(nullptr); }

protected:
    void handleNotification(kx::Field* field) override
    {
        if (field != _inVolume) {
            return;
        }
        _outVolume->setBaseValue(nullptr);
        _object.reset();
        _volume.reset();
        if (const auto* const given = kx::BrixVolume::from(_inVolume->getBaseValue())) {
            Mirrored loader(*given->getVolume());
            _volume.reset(bxVolumeRenderer::createVolumeFromLoader(loader, {}));
            EXPECT(_volume);
            _object = std::make_unique<kx::BrixVolume>(_volume.get());
            _outVolume->setBaseValue(_object.get());
        }
    }

private:
    kx::BaseField* _inVolume;
    kx::BaseField* _outVolume;
    std::unique_ptr<bxVolumeDataInterface> _volume;
    std::unique_ptr<kx::BrixVolume> _object;
};

KX_CLASS_SOURCE(MirrorVolume)

std::vector<short> readSlice(void* image)
{
    std::vector<short> voxels(256 * 256);
    void* buffer = voxels.data();
    const int signed16Bit = 2;
    EXPECT(KXImageGetTile3D(image, &buffer, 0, 0, 7, 256, 256, 1, signed16Bit) == 0);
    return voxels;
}

int main(int, char** arguments)
{
    EXPECT(KXInit(1, 8, 23) && KXLoadLibrary("KXImageLoad") == 0 && KXLoadLibrary("KXBrix") == 0);
    MirrorVolume::initClass();
    void* const load = KXCreateModuleFromName("ImageLoad");
    void* const build = KXCreateModuleFromName("BrixImageToVolume");
    void* const mirror = KXCreateModuleFromName("MirrorVolume");
    void* const read = KXCreateModuleFromName("BrixVolumeToImage");
    KXFieldSetValue(KXModuleGetField(load, "filename"), (arguments[1] + std::string("/HeadCT")).c_str());
    KXFieldConnectFrom(KXModuleGetField(build, "input0"), KXModuleGetField(load, "output0"));
    KXFieldConnectFrom(KXModuleGetField(mirror, "inVolume"), KXModuleGetField(build, "outVolume"));
    KXFieldConnectFrom(KXModuleGetField(read, "inVolume"), KXModuleGetField(mirror, "outVolume"));
    KXFieldTouch(KXModuleGetField(build, "update"));

    std::vector<short> expected = readSlice(KXModuleGetField(load, "output0"));
    for (auto row = expected.begin(); row != expected.end(); row += 256) {
        std::reverse(row, row + 256);
    }
    EXPECT(readSlice(KXModuleGetField(read, "output0")) == expected);
    for (void* module : {load, build, mirror, read}) {
        KXDeleteModule(module);
    }
}
