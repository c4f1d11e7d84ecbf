/*
 * Feeds the octree builder from a module's input image: first the attributes, then box after box
 * of voxels scaled to match them. getImageAttributes() has to run before loadBox(), because it
 * fetches the image and keeps the attributes that the scaling and the progress use. A sensor on
 * the input forgets the image as soon as the input is notified, and boxes fail from then on. The
 * reason for a failure stays in _fault, where reportFailure() finds it after the build.
 */
#include "bxKXImageLoader.h"

#include "bxImage.h"
#include "kxErrorCodes.h"
#include "kxErrorOutput.h"
#include "kxTraceBuffer.h"

#include <climits>

namespace kx {

namespace {

const char* const imageHasGone = "its image has changed or gone meanwhile";

} // namespace

bxKXImageLoader::bxKXImageLoader(BaseOp& module, ProgressField* progress) : _module(module), _progress(progress)
{
    // The sensor holds this object's address. So the destructor has to detach it, or a later
    // notification would write into freed memory.
    _inputSensor.user = this;
    _inputSensor.cb = [](void* self, void*) { static_cast<bxKXImageLoader*>(self)->_image = nullptr; };
    SensorLink::attach(_inputSensor, *module.getInputField(0));
}

bxKXImageLoader::~bxKXImageLoader()
{
    SensorLink::detach(_inputSensor);
}

bool bxKXImageLoader::getImageAttributes(ImageAttributes& attributes)
{
    KX_TRACE("bxKXImageLoader::getImageAttributes()");
    _image = _module.getUpdatedInImg(0);
    // No _fault is set here, so reportFailure() falls back on the builder's reason or its own last
    // text.
    if (!_image) {
        return false;
    }
    const ImageVector extent = _image->getImgExt();
    for (int axis = 0; axis < 6; ++axis) {
        attributes.size[axis] = int(std::min<KXint64>(extent[axis], INT_MAX));
    }
    const bool isFloat = KXIsFloatType(_image->getDataType());
    const double maxValue = _image->getMaxVoxelValue();
    attributes.originalMinValue = extent.c > 1 ? 0 : _image->getMinVoxelValue();
    attributes.originalMaxValue = extent.c > 1 ? getBrightestChannel(maxValue, isFloat) : maxValue;

    // Floating-point images have no natural step, so they are spread over 0 to 4095. Integers keep
    // their steps if the range fits: -1024 to 3071 becomes 0 to 4095 in two bytes, and 0 to 200
    // stays as it is in one.
    const double range = isFloat ? 4095 : attributes.originalMaxValue - attributes.originalMinValue;
    const bool hasTwoBytes = range > 255 && !_force8Bit && extent.c == 1;
    attributes.numBytesPerChannel = hasTwoBytes ? 2 : 1;
    attributes.dataType = hasTwoBytes ? bxImage::UInt16 : bxImage::UInt8;
    attributes.minValue = 0;
    // A wider range is compressed: with 8 bits forced, 0 to 4095 is mapped to 0 to 255.
    attributes.maxValue = int(std::min(hasTwoBytes ? 65535.0 : 255.0, range));

    _image->getVoxelSize(attributes.voxelSize[0], attributes.voxelSize[1], attributes.voxelSize[2]);
    _image->getToVoxelMatrix(attributes.worldToVoxelMatrix);
    _attributes = attributes;
    return true;
}

bool bxKXImageLoader::loadBox(int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u, void* buffer)
{
    KX_TRACE("bxKXImageLoader::loadBox()");
    if (BaseOp::shouldTerminate() || !Host::getDefaultHost().letHostIn(_module, "builds the volume")) {
        _fault = "it was stopped";
        return false;
    }
    const int* const size = _attributes.size;
    if (_progress) {
        // In the order in which the builder asks, or the bar would jump back and forth.
        const double numBefore = (double(t) * size[ImageAttributes::U] + u) * size[ImageAttributes::Z] + z;
        // Slice 320 of 640 gives 0.5 if T and U are 1. The value stays below 1 here; the module
        // sets the end itself.
        _progress->setFloatValue(
            float(numBefore / size[ImageAttributes::Z] / size[ImageAttributes::T] / size[ImageAttributes::U]));
    }
    // Only now, because the host and the listeners of the progress field have just run and may
    // have changed the input.
    if (!hasSameImage()) {
        _fault = imageHasGone;
        return false;
    }

    const SubImgBox box(
        ImageVector(x, y, z, 0, t, u),
        ImageVector(x + sizeX - 1, y + sizeY - 1, z + sizeZ - 1, size[ImageAttributes::C] - 1, t, u));
    // The kernel truncates, and the largest value is to arrive at the maximum all the same.
    const TScaleShiftData mapping(
        _attributes.originalMinValue, _attributes.originalMaxValue, _attributes.minValue, _attributes.maxValue + 0.99);
    const int code =
        BaseOp::getTile(_module.getInOp(0), _module.getInOpIndex(0), box, _attributes.dataType, &buffer, mapping);
    // Checked again, since the input may also be notified while the tile is computed, and the
    // voxels would then not belong to the attributes.
    if (code != KX_OK || !hasSameImage()) {
        _fault = hasSameImage() ? "its image could not be computed" : imageHasGone;
    }
    // An earlier fault is never erased, so no box succeeds after one that failed.
    return _fault.empty();
}

std::string bxKXImageLoader::reportFailure(const std::string& buildersFault) const
{
    const std::string reason = !_fault.empty()          ? _fault
                               : !buildersFault.empty() ? buildersFault
                                                        : "there is no image to build it from";
    KXErrorOutput.printAndNotify(
        KX_ERROR, "KX", "Function=", "bxKXImageLoader::loadBox()",
        _module.whoAmI() + " could not build the volume: " + reason, "", __FILE__, __LINE__);
    return reason;
}

} // namespace kx
