#include "SoGlintVolumeWrapper.h"

#include "gnLookUpCore.h"
#include "gnOutputs.h"
#include "kxSystemInfo.h"
#include "kxValueCast.h"
#include "SoGlintMask.h"
#include "SoGlintMaskElement.h"

#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/elements/SoClipPlaneElement.h>
#include <Inventor/elements/SoModelMatrixElement.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/SbLine.h>

#include <cfloat>

namespace {

template <class T> double voxelAt(const void* voxels, size_t index)
{
    return double(static_cast<const T*>(voxels)[index]);
}

/// By VoxelDataTypes.
constexpr struct VoxelType
{
    int bytes;
    short isSigned;
    int kernelType;
    double min, max;
    double (*read)(const void* voxels, size_t index);
} voxelTypes[] = {
    {0, 0, -1, 0, 0, nullptr},
    {1, 0, 1, 0, 255.9999, voxelAt<uint8_t>},
    {1, 1, 0, -128, 127.9999, voxelAt<int8_t>},
    {2, 0, 3, 0, 65535.9999, voxelAt<uint16_t>},
    {2, 1, 2, -32768, 32767.9999, voxelAt<int16_t>},
    {4, 0, 5, 0, 4294967295.9999, voxelAt<uint32_t>},
    {4, 1, 4, -2147483648.0, 2147483647.9999, voxelAt<int32_t>},
    {4, 1, 6, FLT_MIN, FLT_MAX, voxelAt<float>},
    {8, 1, 7, DBL_MIN, DBL_MAX, voxelAt<double>},
    {8, 1, 7, DBL_MIN, DBL_MAX, voxelAt<double>},
    {8, 1, 9, -0x1p63, 0x1p63, voxelAt<int64_t>},
};

/// The part of a line that the scene's clip planes leave, in lengths of `direction`. Empty when the first is greater.
std::pair<float, float> clippedPart(SoState* state, const SbVec3f& position, const SbVec3f& direction)
{
    std::pair<float, float> part(-FLT_MAX, FLT_MAX);
    SbVec3f start, next;
    SoModelMatrixElement::get(state).multVecMatrix(position, start);
    SoModelMatrixElement::get(state).multVecMatrix(position + direction, next);
    const SoClipPlaneElement* const planes = SoClipPlaneElement::getInstance(state);
    for (int i = 0; i < planes->getNum(); ++i) {
        const float height = planes->get(i).getDistance(start);
        const float climb = planes->get(i).getDistance(next) - height;
        if (climb > 0) {
            part.first = std::max(part.first, -height / climb);
        } else if (climb < 0) {
            part.second = std::min(part.second, -height / climb);
        } else if (height < 0) {
            part.first = FLT_MAX;
        }
    }
    return part;
}

bool isVoxelType(int type)
{
    return type >= 0 && type < int(std::size(voxelTypes));
}

} // namespace

SoGlintVolumeWrapper::SoGlintVolumeWrapper(SoNode* owner, SoSFKXImage* image, const char* fileName) : _image(image)
{
    const char* const location = "SoGlintVolumeWrapper::SoGlintVolumeWrapper:";
    if (!owner) {
        SoDebugError::post(location, "NULL node pointer not allowed!");
    }
    if (!image && !fileName) {
        SoDebugError::post(location, "Either image or fileName must be set (both are not available)!");
    }
}

void SoGlintVolumeWrapper::getSize(int* x, int* y, int* z, int* c, int* t, int* u) const
{
    gnStoreEach({x, y, z, c, t, u}, _extents);
}

int SoGlintVolumeWrapper::getDataTypeSize(VoxelDataTypes type)
{
    if (!isVoxelType(type)) {
        SoDebugError::post(
            "SoGlintVolumeWrapper::getDataTypeSize:", "No such voxel data type(%d). Using unsigned int8 instead.",
            type);
        return 1;
    }
    return voxelTypes[type].bytes;
}

short SoGlintVolumeWrapper::isDataTypeSigned(VoxelDataTypes type)
{
    if (!isVoxelType(type)) {
        SoDebugError::post(
            "SoGlintVolumeWrapper::isDataTypeSigned:", "No such voxel data type(%d). Returning FALSE(=0).", type);
        return 0;
    }
    return voxelTypes[type].isSigned;
}

// Loading

void SoGlintVolumeWrapper::setChannel(unsigned channel)
{
    if (channel != _channel) {
        _channel = channel;
        invalidateVolume();
    }
}

void SoGlintVolumeWrapper::invalidateVolume()
{
    _loadedSerial = _triedSerial = 0;
    _extents = {};
}

void SoGlintVolumeWrapper::freeDataVolume(bool all)
{
    _voxels.reset();
    _capacity = 0;
    if (all) {
        invalidateVolume();
        _voxelSize.setValue(1, 1, 1);
        _type = NO_TYPE;
    }
}

short SoGlintVolumeWrapper::updateVolume(
    VoxelDataTypes type, VoxelScaleTypes scale, double min, double max, bool allChannels)
{
    return load(type, scale, {min, max}, allChannels, true);
}

short SoGlintVolumeWrapper::setupVolume(
    VoxelDataTypes type, VoxelScaleTypes scale, double min, double max, bool allChannels)
{
    return load(type, scale, {min, max}, allChannels, false);
}

short SoGlintVolumeWrapper::load(
    VoxelDataTypes type, VoxelScaleTypes scale, Range given, bool allChannels, bool withVoxels)
{
    SOGLINT_TRACE(SoGlintVolumeWrapper::load);
    if (isCurrent()) {
        return 0;
    }
    _extents = {};
    if (type == NO_TYPE || !_image || _triedSerial == _image->getSerialNumber() || !_image->isValid()) {
        return 1;
    }
    if (_resizeAlways || !withVoxels) {
        freeDataVolume(true);
    }
    const uint32_t serial = _triedSerial = _image->getSerialNumber();
    _hasAllChannels = allChannels;
    if (describe(type, scale, given, withVoxels) && (!withVoxels || readVoxels())) {
        _loadedSerial = serial;
    } else {
        _extents = {};
    }
    return 1;
}

bool SoGlintVolumeWrapper::describe(VoxelDataTypes type, VoxelScaleTypes scale, Range given, bool withVoxels)
{
    if (!isVoxelType(type)) {
        SoDebugError::post(
            withVoxels ? "SoGlintVolumeWrapper::updateVolume(2):" : "SoGlintVolumeWrapper::setupVolume(1):",
            "Datatype not supported(%d). Not updating data volume.", type);
        return false;
    }
    if (scale < RANGE_OF_TYPE || scale > GIVEN_RANGE) {
        SoDebugError::post(
            withVoxels ? "SoGlintVolumeWrapper::updateVolume(3):" : "SoGlintVolumeWrapper::setupVolume(2):",
            "No such scale type(%d). Not updating data volume.", scale);
        return false;
    }
    _image->getSize(_extents[0], _extents[1], _extents[2], _extents[3], _extents[4], _extents[5]);
    _image->getVoxelSize(_voxelSize[0], _voxelSize[1], _voxelSize[2]);
    _type = type;
    _source = {_image->getMinValue(), _image->getMaxValue()};
    const Range targets[] = {{voxelTypes[type].min, voxelTypes[type].max}, _source, given};
    _target = targets[scale];
    return *std::min_element(_extents.begin(), _extents.end()) >= 1;
}

bool SoGlintVolumeWrapper::readVoxels()
{
    const bool isAddressable = double(getImageBlockSize(1, 1, 1)) * getSizeX() * getSizeY() * getSizeZ() < 0x1p62;
    const size_t bytes = getImageBlockSize(getSizeX(), getSizeY(), getSizeZ());
    if (!isAddressable || bytes > _capacity) {
        _voxels.reset();
        _voxels.reset(isAddressable && kx::SystemInfo::hasFreeMemoryOrSwap(bytes) ? std::malloc(bytes) : nullptr);
        _capacity = _voxels ? bytes : 0;
    }
    if (!_voxels) {
        SoDebugError::post("SoGlintVolumeWrapper::updateVolume(1):", "Out of memory. Not updating data volume.");
        return false;
    }
    if (getImageBlock(0, 0, 0, getSizeX(), getSizeY(), getSizeZ(), _voxels.get()) != 0) {
        SoDebugError::post(
            "SoGlintVolumeWrapper::updateVolume(4):", "Could not scale image. Not updating data volume.");
        return false;
    }
    return true;
}

short SoGlintVolumeWrapper::getImageBlock(
    unsigned long x, unsigned long y, unsigned long z, unsigned long sizeX, unsigned long sizeY, unsigned long sizeZ,
    void* buffer) const
{
    if (getSizeC() < 1) {
        return 1;
    }
    YTImageSize start, extent(1);
    start.x = x;
    start.y = y;
    start.z = z;
    start.c = _hasAllChannels ? 0 : std::min(_channel, unsigned(getSizeC() - 1));
    extent.x = sizeX;
    extent.y = sizeY;
    extent.z = sizeZ;
    extent.c = _hasAllChannels ? getSizeC() : 1;
    const int type = voxelTypes[_type].kernelType;
    if (_source.min == _target.min && _source.max == _target.max) {
        return !_image->getTile6D(buffer, type, start, extent);
    }
    // A constant image becomes the target's minimum.
    const double sourceMax = _source.max > _source.min ? _source.max : _source.min + std::abs(_source.min) + 1;
    return !_image->getScaledTile6D(buffer, type, start, extent, _source.min, sourceMax, _target.min, _target.max);
}

unsigned long
SoGlintVolumeWrapper::getImageBlockSize(unsigned long sizeX, unsigned long sizeY, unsigned long sizeZ) const
{
    return sizeX * sizeY * sizeZ * getDataTypeSize(_type) * (_hasAllChannels ? getSizeC() : 1);
}

// Places

SbVec3f SoGlintVolumeWrapper::toVoxel(const SbVec3f& world) const
{
    SbVec3f voxel = world;
    if (_image) {
        _image->mapWorldToVoxel(world, voxel);
    }
    return voxel;
}

SbVec3f SoGlintVolumeWrapper::toWorld(const SbVec3f& voxel) const
{
    SbVec3f world = voxel;
    if (_image) {
        _image->mapVoxelToWorld(voxel, world);
    }
    return world;
}

void SoGlintVolumeWrapper::getBoundingBox(SbBox3f& box, SbVec3f& center) const
{
    box = _isCentered ? SbBox3f(getOrigin(), -getOrigin()) : SbBox3f({0.001f, 0.001f, 0.001f}, getExtent() * 1.001f);
    center = getOrigin() + getExtent() / 2;
}

bool SoGlintVolumeWrapper::fits(const SoGlintMask* mask) const
{
    return mask && mask->getMaskVolume() && mask->getMaskVolume()->hasSize(getSizeX(), getSizeY(), getSizeZ());
}

SoGlintMask* SoGlintVolumeWrapper::getMaskNode(SoAction* action) const
{
    SoGlintMask* const mask = action->getState() ? SoGlintMaskElement::get(action->getState()) : nullptr;
    return fits(mask) ? mask : nullptr;
}

gnMask* SoGlintVolumeWrapper::getMaskVolume(SoAction* action) const
{
    const SoGlintMask* mask = getMaskNode(action);
    return mask ? mask->getMaskVolume() : nullptr;
}

// Picking

int SoGlintVolumeWrapper::rayPick(
    SoRayPickAction* action, const gnLookUpCore* lut, SelectionModes mode, double value, SbVec3f& p1, SbVec3f& p2,
    SoGlintMask* mask, unsigned short maskMask, int x0, int y0, int z0, int x1, int y1, int z1, bool addToAction) const
{
    SOGLINT_TRACE(SoGlintVolumeWrapper::rayPick);
    if (mode == VOLUME_NO_SELECTIONS || !isCurrent()) {
        return NOTHING;
    }
    action->setObjectSpace();
    const SbBox3f box = x1 >= x0 && y1 >= y0 && z1 > z0
                            ? SbBox3f(float(x0), float(y0), float(z0), float(x1), float(y1), float(z1))
                            : SbBox3f({0, 0, 0}, getExtent());
    SbVec3f entry, exit;
    if (!getBoxIntersection(action, box, entry, exit, addToAction)) {
        return NOTHING;
    }
    switch (mode) {
    case VOLUME_ENTRANCE_SELECTION:
        p1 = nearestVoxel(entry);
        return ENTRY;
    case VOLUME_EXIT_SELECTION:
        p1 = nearestVoxel(exit);
        return EXIT;
    case VOLUME_ENTRANCE_EXIT_SELECTION:
        p1 = nearestVoxel(entry);
        p2 = nearestVoxel(exit);
        return ENTRY_AND_EXIT;
    default:
        break;
    }
    if (mode < 0 || mode > VOLUME_MAX_VALUE_SELECTION) {
        SoDebugError::post(
            "SoGlintVolumeWrapper::rayPick:", "No such selection mode (%d).Selecting is not possible.", mode);
        return NOTHING;
    }
    int x, y, z;
    if (!selectVolumeVoxel(entry, exit, value, mode, x, y, z, lut, mask, maskMask)) {
        return NOTHING;
    }
    p1.setValue(float(x), float(y), float(z));
    return VOXEL;
}

int SoGlintVolumeWrapper::getBoxIntersection(
    SoRayPickAction* action, const SbBox3f& box, SbVec3f& entry, SbVec3f& exit, bool addToAction) const
{
    const SbVec3f start = action->getLine().getPosition() - getOrigin();
    const SbVec3f direction = action->getLine().getDirection();
    auto [nearest, farthest] = _isClipped ? clippedPart(action->getState(), action->getLine().getPosition(), direction)
                                          : std::pair(-FLT_MAX, FLT_MAX);
    for (int axis = 0; axis < 3; ++axis) {
        const float low = box.getMin()[axis] - start[axis], high = box.getMax()[axis] - start[axis];
        if (direction[axis] != 0) {
            nearest = std::max(nearest, std::min(low / direction[axis], high / direction[axis]));
            farthest = std::min(farthest, std::max(low / direction[axis], high / direction[axis]));
        } else if (low > 0 || high < 0) {
            return 0;
        }
    }
    // The ray starts in the near clipping plane, which viewers lay against the box.
    const float behindStart = -0.5f;
    if (!(nearest <= farthest && farthest >= behindStart && farthest < FLT_MAX)) {
        return 0;
    }
    // Within the volume, what lies behind the viewer is not seen.
    entry = start + direction * (nearest >= behindStart ? nearest : 0);
    exit = start + direction * farthest;
    if (addToAction) {
        action->addIntersection(entry + getOrigin());
        if (exit != entry) {
            action->addIntersection(exit + getOrigin());
        }
    }
    return 1;
}

SbVec3f SoGlintVolumeWrapper::nearestVoxel(SbVec3f point) const
{
    for (int axis = 0; axis < 3; ++axis) {
        point[axis] = std::clamp(point[axis], 0.0f, float(_extents[axis] - 1));
    }
    return point;
}

short SoGlintVolumeWrapper::selectVolumeVoxel(
    const SbVec3f& entry, const SbVec3f& exit, double value, SelectionModes mode, int& x, int& y, int& z,
    const gnLookUpCore* lut, SoGlintMask* mask, unsigned short maskMask) const
{
    x = y = z = -1;
    // The modes come in pairs: downwards, then upwards.
    const bool seeksLow = mode % 2 == 1;
    const bool usesOpacity = (mode - 1) / 2 % 2 == 0;
    const bool takesFirst = mode <= VOLUME_HIGHER_VALUE_SELECTION;
    if (usesOpacity && !lut) {
        SoDebugError::post(
            "SoGlintVolumeWrapper::selectVolumeVoxel(2):",
            "Look up table required for this selection mode. Selecting is not possible.");
        return 0;
    }
    if (!_voxels) {
        return 0;
    }
    const gnMask* hidden = fits(mask) ? mask->getMaskVolume() : nullptr;
    const int64_t steps = 2 * int64_t(std::max({getSizeX(), getSizeY(), getSizeZ()}));
    double limit = takesFirst ? value : seeksLow ? DBL_MAX : -DBL_MAX;
    for (int64_t step = 0; step < steps; ++step) {
        int voxel[3];
        for (int axis = 0; axis < 3; ++axis) {
            const double position =
                entry[axis] + double(exit[axis] - entry[axis]) * (double(step) + 0.5) / double(steps);
            voxel[axis] = std::clamp(kx::valueCast<int>(position), 0, _extents[axis] - 1);
        }
        const size_t index = voxel[0] + getSizeX() * (voxel[1] + getSizeY() * size_t(voxel[2]));
        if (hidden && hidden->invMaskTest(index, maskMask)) {
            continue;
        }
        double found = voxelTypes[_type].read(_voxels.get(), index);
        if (usesOpacity) {
            found = lut->getLutDataPtr()[4 * std::min(kx::valueCast<unsigned>(found), lut->getNumElems() - 1) + 3];
        }
        if (seeksLow ? found < limit : found > limit) {
            x = voxel[0];
            y = voxel[1];
            z = voxel[2];
            limit = found;
            if (takesFirst) {
                break;
            }
        }
    }
    return x >= 0;
}
