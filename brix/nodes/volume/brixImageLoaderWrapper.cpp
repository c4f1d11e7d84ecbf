#include "brixImageLoaderWrapper.h"

#include "brixMessages.h"
#include "bxBits.h"
#include "kxBrixVolume.h"
#include "kxDataTypes.h"
#include "PendingInput.h"
#include "YTStatus.h"

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <sstream>
#include <utility>

namespace {

unsigned lastLoaderId = 0;

YTImageSize makeImageSize(int x, int y, int z, int c, int t, int u)
{
    YTImageSize size;
    std::tie(size.x, size.y, size.z, size.c, size.t, size.u) = std::tie(x, y, z, c, t, u);
    return size;
}

} // namespace

brixImageLoaderWrapper::brixImageLoaderWrapper(
    const SoSFKXImage* image, const SoSFKXBase* volume, bxVolumeRenderer::VolumeType type)
    : _image(image), _volume(volume), _type(type), _id(++lastLoaderId)
{
}

void brixImageLoaderWrapper::setHoldsLabels(bool on)
{
    if (std::exchange(_holdsLabels, on) != on) {
        _id = ++lastLoaderId;
    }
}

void brixImageLoaderWrapper::checkLabels(double lowest, double highest)
{
    if (highest > lowest + 255) {
        std::ostringstream message;
        message << std::fixed << std::setprecision(0) << "SoBrixTagVolume: tags have 256 different labels. Those from "
                << lowest + 256 << " to " << highest << " are drawn as " << lowest + 255;
        brixReportError(message.str());
    }
}

std::string brixImageLoaderWrapper::getKindName() const
{
    static const char* const names[] = {"intensity", "tag", "gradient", "", "secondary"};
    return names[_type];
}

kx::BrixVolume* brixImageLoaderWrapper::getBrixVolume() const
{
    return _volume ? kx::BrixVolume::from(static_cast<kx::Base*>(_volume->getValue())) : nullptr;
}

brixSource brixImageLoaderWrapper::getSource(const char* cacheFile) const
{
    if (const kx::BrixVolume* volume = getBrixVolume()) {
        const bool hasData = volume->getVolume() && volume->getVolume()->hasData();
        return hasData ? brixSource{brixSource::KernelVolume, _id, volume->getSerialNumber(), {}} : brixSource();
    }
    if (cacheFile) {
        return *cacheFile ? brixSource{brixSource::CacheFile, _id, 0, cacheFile} : brixSource();
    }
    return _image->isValid() ? brixSource{brixSource::Image, _id, _image->getSerialNumber(), {}} : brixSource();
}

std::pair<double, double> brixImageLoaderWrapper::getValueRange() const
{
    const double minValue = _image->getMinValue(), maxValue = _image->getMaxValue();
    if (_holdsLabels) {
        const double lowest = lowestLabel(minValue);
        return {lowest, lowest + 255};
    }
    if (_type == bxVolumeRenderer::Mask || _image->getChannels() < 2) {
        return {minValue, maxValue};
    }
    int imageType = 0;
    _image->getType(imageType);
    return {0, getBrightestChannel(maxValue, KXIsFloatType(imageType))};
}

void brixImageLoaderWrapper::calculateTargetDataTypeAndMaxValue(bool force8bit, double& maximum, int& dataType) const
{
    int imageType = 0;
    _image->getType(imageType);
    const bool isFloat = KXIsFloatType(imageType);
    const auto [lowest, highest] = getValueRange();
    const double range = std::max(0.0, highest - lowest);
    const int limit = force8bit || _image->getChannels() > 1 ? 8 : bxVolumeRenderer::getMaximumSupportedDataBits(_type);
    const int bits = std::min(isFloat ? 12 : bxCeilLog2(int(std::min(range + 1, 65536.0))), limit);
    const double top = (1 << bits) - 1;
    // Whole numbers that fit are only shifted. With the 0.99 the largest is cut to the last whole number.
    maximum = (!isFloat && range <= top ? range : top) + 0.99;
    dataType = bits <= 8 ? bxImage::UInt8 : bxImage::UInt16;
}

void brixImageLoaderWrapper::prepare(bool force8bit, bool isInterruptible)
{
    _isInterruptible = isInterruptible;
    _wasInterrupted = false;
    calculateTargetDataTypeAndMaxValue(force8bit, _maximum, _dataType);
    if (_type == bxVolumeRenderer::Mask) {
        _maximum = 255.99;
    }
    _serial = _image->getSerialNumber();
    _didReadFail = false;
    if (_holdsLabels) {
        checkLabels(getValueRange().first, _image->getMaxValue());
    }
}

bool brixImageLoaderWrapper::getImageAttributes(ImageAttributes& attributes)
{
    int* const size = attributes.size;
    _image->getSize(size[0], size[1], size[2], size[3], size[4], size[5]);
    _image->getVoxelSize(attributes.voxelSize[0], attributes.voxelSize[1], attributes.voxelSize[2]);
    _image->getWorldToVoxelMatrix(attributes.worldToVoxelMatrix);
    attributes.dataType = _dataType;
    attributes.numBytesPerChannel = _dataType == bxImage::UInt8 ? 1 : 2;
    attributes.minValue = 0;
    attributes.maxValue = int(_maximum);
    std::tie(attributes.originalMinValue, attributes.originalMaxValue) = getValueRange();
    return true;
}

bool brixImageLoaderWrapper::loadBox(int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u, void* buffer)
{
    // Before the program shows progress, which takes the input from the queue.
    _wasInterrupted = _isInterruptible && hasPendingInput(PendingInput::PressesAndDrags);
    if (_wasInterrupted) {
        return false;
    }
    YTImageSize size;
    _image->getSize(size);
    char text[64];
    std::snprintf(text, sizeof text, "Loading %s volume data %3.1f%%", getKindName().c_str(), 100.0 * z / size.z);
    YTStatus::updateProgress("SoBrixVolRen", text);
    // The buffer was made for the image as it was.
    if (isOutdated()) {
        return false;
    }
    const auto [lowest, highest] = getValueRange();
    // A constant image is stored as 0, but a mask that is all ones has to stay inside.
    const bool isFullMask = _type == bxVolumeRenderer::Mask && lowest > 0;
    const double from = highest > lowest || !isFullMask ? lowest : 0;
    _didReadFail = !_image->getScaledTile6D(
        buffer, _dataType, makeImageSize(x, y, z, 0, t, u), makeImageSize(sizeX, sizeY, sizeZ, int(size.c), 1, 1), from,
        highest > from ? highest : from + 1, 0, _maximum);
    return !_didReadFail;
}
