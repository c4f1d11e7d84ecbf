/*
 * Turns a file name into an output image that is read slice by slice. Setting the name opens the
 * volume, reads its slices once for the range of values and, for DICOM, fetches the tags; the
 * outcome becomes the status text. Properties and pages of the image are answered later from the
 * stored volume. Without a volume the output is marked as out of date.
 */
#include "ImageLoad.h"

#include "kxDicomTree.h"
#include "kxModuleLibrary.h"
#include "kxPageDispatch.h"
#include "TagwoodException.h"
#include "TagwoodReader.h"

#include <algorithm>

namespace kx {

KX_CLASS_SOURCE(ImageLoad)

namespace {

boost::shared_ptr<const Tagwood::Tree> readTags(const std::string& file)
{
    const auto reader = Tagwood::Reader::create(Tagwood::Dict::singleton(nullptr));
    return reader->readMessage(Tagwood::IOParameter::create(file, false, true, true))->tags();
}

void report(KXMessageType type, const std::string& message, const char* handling)
{
    KXErrorOutput.printAndNotify(type, "KX", "Function=", "ImageLoad::load()", message, handling, __FILE__, __LINE__);
}

} // namespace

ImageLoad::ImageLoad() : BaseOp(0, 1)
{
    // handleNotification() compares with _filename, which has no value until the field is added.
    handleNotificationOff();
    _filename = getFieldContainer().addString("filename");
    _status = getFieldContainer().addString("status");
    handleNotificationOn();
}

void ImageLoad::handleNotification(Field* field)
{
    if (field != _filename)
        return;
    // Both go first, so that a failed load or an empty name leaves nothing of the previous image.
    _volume.reset();
    _tags.reset();
    const std::string path = _filename->getStringValue();
    const std::string status = path.empty() ? std::string() : load(path);
    getOutputField(0)->notifyAttachments();
    // Whoever hears of this finds the new image.
    _status->setStringValue(status);
}

/// What there is to say about it.
std::string ImageLoad::load(const std::string& path)
{
    try {
        _volume = std::make_unique<ImageVolume>(path);
        findRange();
        const ImageVector extent = _volume->extent();
        std::string status;
        // Sizes of 1 are left out unless nothing stands before them: 256, 1, 20, 1 gives "256 x
        // 20".
        for (const KXint64 size : {extent.x, extent.y, extent.z, extent.t})
            if (size > 1 || status.empty())
                status += (status.empty() ? "" : " x ") + std::to_string(size);
        status += std::string(" ") + KXNameFromDataType(_volume->voxelType()) + _volume->notice();
        // The tags come last, when volume and range are complete: a Tagwood exception from here
        // costs only the tags, while the handler for standard exceptions drops the volume.
        if (_volume->isDicom())
            _tags = readTags(_volume->firstFile());
        return status;
    } catch (const Tagwood::Exception& exception) {
        report(KX_WARNING, exception.toString(), "The image has no tags.");
        return exception.description();
    } catch (const std::exception& exception) {
        _volume.reset();
        report(KX_ERROR, exception.what(), "There is no image.");
        return exception.what();
    }
}

/// Headers don't tell, and whoever shows the image wants to know.
void ImageLoad::findRange()
{
    const ImageVector extent = _volume->extent();
    const size_t count = size_t(extent.x * extent.y * extent.c);
    std::vector<char> slice(count * size_t(KXSizeOf(_volume->voxelType())));
    // The range starts inside out, so that the first slice replaces both ends.
    _minValue = KXDataTypeMax(_volume->voxelType());
    _maxValue = KXDataTypeMin(_volume->voxelType());
    for (KXint64 i = 0; i < extent.z * extent.t; ++i) {
        // Time by time, as the volume keeps its slices: with 30 slices, i = 65 is slice 5 of time
        // 2.
        _volume->readSlice(i % extent.z, i / extent.z, slice.data());
        dispatchType(_volume->voxelType(), __FILE__, "ImageLoad::findRange()", [&](auto voxel) {
            using Voxel = decltype(voxel);
            if constexpr (std::is_arithmetic_v<Voxel>) {
                const Voxel* const voxels = reinterpret_cast<const Voxel*>(slice.data());
                Voxel lowest = voxels[0], highest = voxels[0];
                for (size_t at = 0; at < count; ++at) {
                    lowest = std::min(lowest, voxels[at]);
                    highest = std::max(highest, voxels[at]);
                }
                _minValue = std::min(_minValue, double(lowest));
                _maxValue = std::max(_maxValue, double(highest));
            }
        });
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
    // A page is one whole slice with all its channels, which is just what readSlice() writes.
    // calcOutSubImage() relies on this and takes only z and t from the box.
    image.setPageExt({extent.x, extent.y, 1, extent.c, 1, 1});
    image.setDataType(_volume->voxelType());
    image.setMinVoxelValue(_minValue);
    image.setMaxVoxelValue(_maxValue);
    image.setToWorldMatrix(_volume->toWorld());
    if (_tags)
        image.getImagePropertyExtensions().append(new DicomTreeImagePropertyExtension(_tags, _volume->firstFile()));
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
