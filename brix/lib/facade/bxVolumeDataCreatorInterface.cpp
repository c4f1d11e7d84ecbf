#include "bxVolumeDataCreatorInterface.h"

#include "bxVolumeDataFactory.h"
#include "bxVolumeRenderer.h"

#include <cstring>

bxVolumeDataCreatorInterface::bxVolumeDataCreatorInterface() : _factory(std::make_unique<bxVolumeDataFactory>())
{
    bxVolumeRenderer::globalInit();
}

bxVolumeDataCreatorInterface::~bxVolumeDataCreatorInterface() = default;

bool bxVolumeDataCreatorInterface::setup(
    const bxImageLoader::ImageAttributes& attributes, const bxOctreeCreationSettings& settings,
    const std::string& fileName)
{
    _isReady = false;
    if (!_factory->setup(
            attributes, settings.nodeSize, settings.padSize, settings.parentMethod, settings.rank, fileName)) {
        return false;
    }
    _numSlices = attributes.size[attributes.Z];
    _numTimePoints = attributes.size[attributes.T];
    _numUPoints = attributes.size[attributes.U];
    _z = _point = 0;
    _factory->setTimePoint(0, 0);
    return _isReady = true;
}

bool bxVolumeDataCreatorInterface::addSlice(const void* voxels)
{
    const bxImagePointer image = _isReady && voxels ? _factory->createSlabImage(1) : nullptr;
    if (!image) {
        return _isReady = false;
    }
    std::memcpy(image->getDataPtr(), voxels, image->getNumBytes());
    _isReady = _factory->queueSlab({0, 0, _z, image});
    if (!_isReady || ++_z < _numSlices) {
        return _isReady;
    }

    const bool isBuilt = bool(_factory->finish());
    _z = 0;
    _isReady = isBuilt && ++_point / _numTimePoints < _numUPoints;
    if (_isReady) {
        _factory->setTimePoint(_point % _numTimePoints, _point / _numTimePoints);
    }
    return isBuilt;
}

bool bxVolumeDataCreatorInterface::finish()
{
    _isReady = false;
    return _factory->closeCacheWriter();
}
