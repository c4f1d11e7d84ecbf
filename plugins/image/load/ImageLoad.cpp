#include "ImageLoad.h"

#include "kxDicomTree.h"
#include "kxModuleLibrary.h"
#include "kxPageDispatch.h"
#include "TagwoodException.h"
#include "TagwoodReader.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <limits>

namespace kx {

KX_CLASS_SOURCE(ImageLoad)

namespace {

/// Such as "64 x 64 x 15 int16, 10 time points".
std::string describe(const ImageVolume& volume)
{
    const ImageVector extent = volume.extent();
    std::string text = std::to_string(extent.x) + " x " + std::to_string(extent.y);
    if (extent.z > 1) {
        text += " x " + std::to_string(extent.z);
    }
    text += std::string(" ") + KXNameFromDataType(volume.voxelType());
    if (extent.c > 1) {
        text += ", " + std::to_string(extent.c) + " channels";
    }
    if (extent.t > 1) {
        text += ", " + std::to_string(extent.t) + " time points";
    }
    return text + volume.notice();
}

/// Widens a range to the voxels that are finite numbers.
template <class Voxel> void widenRange(const Voxel* voxels, size_t count, double& minValue, double& maxValue)
{
    Voxel lowest = std::numeric_limits<Voxel>::max(), highest = std::numeric_limits<Voxel>::lowest();
    for (size_t i = 0; i < count; ++i) {
        const Voxel voxel = voxels[i];
        if (std::isfinite(voxel)) {
            lowest = std::min(lowest, voxel);
            highest = std::max(highest, voxel);
        }
    }
    minValue = std::min(minValue, double(lowest));
    maxValue = std::max(maxValue, double(highest));
}

void report(KXMessageType type, const std::string& message, const char* handling)
{
    KXErrorOutput.printAndNotify(type, "KX", "Function=", "ImageLoad::load()", message, handling, __FILE__, __LINE__);
}

} // namespace

ImageLoad::ImageLoad() : BaseOp(0, 1)
{
    handleNotificationOff();
    _filename = getFieldContainer().addString("filename");
    _status = getFieldContainer().addString("status");
    handleNotificationOn();
}

void ImageLoad::handleNotification(Field* field)
{
    if (field == _filename) {
        update();
    }
}

void ImageLoad::activateAttachments()
{
    BaseOp::activateAttachments();
    if (_filename->getStringValue() != _loadedName) {
        update();
    }
}

void ImageLoad::update()
{
    _volume.reset();
    _tags.reset();
    _loadedName = _filename->getStringValue();
    const std::string status = _loadedName.empty() ? std::string() : load(_loadedName);
    getOutputField(0)->notifyAttachments();
    // Whoever hears of this finds the new image.
    _status->setStringValue(status);
}

/// What there is to say about it.
std::string ImageLoad::load(const std::string& path)
{
    std::string status;
    try {
        status = openVolume(path);
        if (_volume->isDicom()) {
            readTags();
        }
        return status;
    } catch (const Tagwood::Exception& exception) {
        report(KX_WARNING, exception.toString(), "The image has no tags.");
        return status + "; its tags cannot be read";
    } catch (const std::exception& exception) {
        _volume.reset();
        report(KX_ERROR, exception.what(), "There is no image.");
        return exception.what();
    }
}

std::string ImageLoad::openVolume(const std::string& path)
{
    const auto open = [&](ImageVolume::Scope scope) {
        _volume = std::make_unique<ImageVolume>(path, scope);
        findRange();
        return describe(*_volume);
    };
    try {
        return open(ImageVolume::WholeSeries);
    } catch (const ImageFile::Error& error) {
        if (std::filesystem::is_directory(path)) {
            throw;
        }
        return open(ImageVolume::FileAlone) + "; this file alone, for its series cannot be read: " + error.what();
    }
}

void ImageLoad::readTags()
{
    if (ImagePair* const pair = _volume->pair()) {
        _tags = pair->takeTags(_volume->isRescaled());
        return;
    }
    const auto reader = Tagwood::Reader::create(Tagwood::Dict::singleton(nullptr));
    const auto file = Tagwood::IOParameter::create(_volume->firstFile(), false, true, true);
    const boost::shared_ptr<Tagwood::Tree> tags = reader->readMessage(file)->tags();
    if (_volume->isRescaled()) {
        tags->removeTag(Tagwood::TagId(uint32_t(RescaleSlope)));
        tags->removeTag(Tagwood::TagId(uint32_t(RescaleIntercept)));
    }
    _tags = tags;
}

/// Headers don't tell, and whoever shows the image wants to know.
void ImageLoad::findRange()
{
    const ImageVector extent = _volume->extent();
    const size_t count = size_t(extent.x * extent.y * extent.c);
    std::vector<char> slice(count * size_t(KXSizeOf(_volume->voxelType())));
    _minValue = KXDataTypeMax(_volume->voxelType());
    _maxValue = KXDataTypeMin(_volume->voxelType());
    for (KXint64 i = 0; i < extent.z * extent.t; ++i) {
        _volume->readSlice(i % extent.z, i / extent.z, slice.data());
        dispatchType(_volume->voxelType(), __FILE__, "ImageLoad::findRange()", [&](auto voxel) {
            using Voxel = decltype(voxel);
            if constexpr (std::is_arithmetic_v<Voxel>) {
                widenRange(reinterpret_cast<const Voxel*>(slice.data()), count, _minValue, _maxValue);
            }
        });
    }
    if (_minValue > _maxValue) {
        _minValue = _maxValue = 0;
    }
}

void ImageLoad::calcOutImageProps(int output)
{
    PagedImg& image = *getOutImg(output);
    if (!_volume) {
        image.setOutOfDate();
        return;
    }
    const ImageVector extent = _volume->extent();
    image.setImgExt(extent);
    image.setPageExt({extent.x, extent.y, 1, extent.c, 1, 1});
    image.setDataType(_volume->voxelType());
    image.setMinVoxelValue(_minValue);
    image.setMaxVoxelValue(_maxValue);
    image.setToWorldMatrix(_volume->toWorld());
    if (_tags) {
        image.getImagePropertyExtensions().append(new DicomTreeImagePropertyExtension(_tags, _volume->firstFile()));
    }
}

void ImageLoad::calcOutSubImage(SubImg* out, int /*output*/, SubImg* /*in*/)
{
    const ImageVector position = out->getBox().first;
    _volume->readSlice(position.z, position.t, out->getData());
}

} // namespace kx

KX_MODULE_LIBRARY(KXImageLoad)
{
    kx::ImageLoad::initClass();
}
