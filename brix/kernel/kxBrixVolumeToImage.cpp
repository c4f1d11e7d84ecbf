/*
 * Shows one octree level of a volume as a paged image and publishes the volume's histogram as a
 * curve. A new volume or a changed field first passes through renewImages, which copies the wanted
 * height and image type from the fields into members and invalidates the outputs; only then are
 * readers notified. They come back through calcOutImageProps for extent, range and matrix, and
 * through calcOutSubImage for pages, which readBox fills from the volume. Both work from the
 * members and not from the fields, so properties and voxels belong to the same state.
 */
#include "kxBrixVolumeToImage.h"

#include "bxImage.h"
#include "bxVolumeRenderer.h"
#include "kxBrixVolume.h"
#include "kxErrorCodes.h"
#include "kxLists.h"
#include "kxPageDispatch.h"
#include "kxTraceBuffer.h"

#include <cmath>
#include <sstream>

namespace kx {

KX_CLASS_SOURCE(BrixVolumeToImage)

namespace {

constexpr int numGradientBytes = 4;

/// Empty when the stored values were scaled: then the bins are no values of the source.
std::shared_ptr<CurveData> createHistogramCurve(const bxVolumeDataInterface& volume)
{
    const auto curve = std::make_shared<CurveData>();
    double originalMin = 0, originalMax = 0;
    volume.getOriginalMinMaxValue(originalMin, originalMax);
    int storedMin = 0, storedMax = 0;
    volume.getMinMaxValue(storedMin, storedMax);
    const double storedRange = double(storedMax) - storedMin;
    // A bin is a source value only while both ranges span the same number of steps: -1024 to 3071
    // stored as 0 to 4095 passes, but stored as 0 to 255 it gives the empty curve.
    if (std::trunc(originalMax - originalMin) != storedRange || storedRange < 0) {
        return curve;
    }
    // Both ends count, so a range of 4095 needs 4096 points, or fewer if the histogram is shorter.
    const int count = int(std::min<double>(volume.getHistogramSize(), storedRange + 1));
    std::vector<float> values(count);
    for (int i = 0; i < count; ++i) {
        values[i] = float(originalMin + i);
    }
    curve->setX(count, values.data());
    std::copy_n(volume.getHistogram(), count, values.begin());
    curve->setY(count, values.data());
    return curve;
}

} // namespace

BrixVolumeToImage::BrixVolumeToImage(int numInputs, int numOutputs) : BaseOp(numInputs, numOutputs)
{
    KX_TRACE("BrixVolumeToImage::BrixVolumeToImage()");
    bxVolumeRenderer::globalInit();
    BrixVolume::updateCacheLimits();

    static const char* const imageTypes[] = {"ImageData", "GradientData"};
    // Setting the limit would otherwise call handleNotification, which compares with field
    // pointers such as _inVolume that are not set yet.
    handleNotificationOff();
    FieldContainer& fields = getFieldContainer();
    _isValid = fields.addBool("isValid");
    _maxDepth = fields.addInt("maxDepth");
    _nodeHeight = fields.addInt("nodeHeight");
    _automaticNodeHeight = fields.addBool("automaticNodeHeight");
    _limit = fields.addInt("limit");
    _limit->setIntValue(100);
    _outHistogram.addField(fields, "outHistogram");
    _inVolume = fields.addBase("inVolume");
    _outputImageType = fields.addEnum("outputImageType", imageTypes, 2);
    handleNotificationOn();
}

// Fields

void BrixVolumeToImage::handleNotification(Field* field)
{
    KX_TRACE("BrixVolumeToImage::handleNotification()");
    if (field == _inVolume) {
        takeVolume();
    } else if ((field == _automaticNodeHeight || field == _limit) && _automaticNodeHeight->getBoolValue()) {
        // No images are renewed here: the new nodeHeight comes back as a notification of its own.
        autoAdjustNodeHeight();
    } else if (field == _nodeHeight || field == _outputImageType) {
        renewImages();
        touchImageFields();
    }
}

void BrixVolumeToImage::activateAttachments()
{
    BaseOp::activateAttachments();
    takeVolume();
}

void BrixVolumeToImage::takeVolume()
{
    const BrixVolume* const object = BrixVolume::from(_inVolume->getBaseValue());
    // Without an object an empty interface takes the place of the former volume, so this module
    // does not keep a closed one alive.
    _volume = object ? *object->getVolume() : bxVolumeDataInterface();
    _hasReportedFailure = false;
    renewImages();

    // A listener may close the volume here and so run this method again inside itself. The object
    // may then be gone; the lines below look only at _volume.
    _isValid->setBoolValue(object != nullptr);
    if (_volume.hasData()) {
        const int maxDepth = _volume.getMaxDepth();
        _maxDepth->setIntValue(maxDepth);
        _nodeHeight->setIntValue(std::min<KXint64>(_nodeHeight->getIntValue(), maxDepth));
    }
    if (_automaticNodeHeight->getBoolValue()) {
        autoAdjustNodeHeight();
    }
    updateHistogram();
    touchImageFields();
}

/// All outputs at once, before anybody is told: a listener of one may read another.
void BrixVolumeToImage::renewImages()
{
    // The field may hold 40 or -1; with a depth of 4 the shown height is then 4 or 0. The inner
    // maximum keeps the bounds in order for std::clamp if the depth is below 0.
    _height = int(std::clamp<KXint64>(_nodeHeight->getIntValue(), 0, std::max(_volume.getMaxDepth(), 0)));
    _showsGradients = _outputImageType->getStringValue() == "GradientData";
    for (int output = 0; output < getOutputNum(); ++output) {
        getOutputField(output)->getConnector().invalidate();
    }
}

void BrixVolumeToImage::touchImageFields()
{
    for (int output = 0; output < getOutputNum(); ++output) {
        getOutputField(output)->notifyAttachments();
    }
}

bool BrixVolumeToImage::autoAdjustNodeHeight()
{
    if (!_volume.hasData()) {
        return false;
    }
    int x = 0, y = 0, z = 0, numChannels = 0;
    _volume.getVolumeSize(x, y, z, numChannels);
    const int32_t limit = int32_t(_limit->getIntValue());
    int height = 0;
    // The product is formed in 64 bits and cut to whole megabytes; each halving divides it by 8.
    // 256 x 256 x 128 voxels of 2 bytes are 16 MB: a limit of 15 gives height 1 with 2 MB, a limit
    // of 1 gives height 2, and 0 means no limit.
    KXint64 megabytes = KXint64(_volume.getNumBytesPerChannel()) * x * y * z * numChannels >> 20;
    for (; limit >= 1 && megabytes > limit; megabytes /= 8) {
        ++height;
    }
    const bool isOther = _nodeHeight->getIntValue() != height;
    _nodeHeight->setIntValue(height);
    return isOther;
}

void BrixVolumeToImage::updateHistogram()
{
    KX_TRACE("BrixVolumeToImage::updateHistogram()");
    _outHistogram.publish(_volume.getHistogramSize() > 0 ? createHistogramCurve(_volume) : nullptr);
}

// The image

void BrixVolumeToImage::calcOutImageProps(int output)
{
    KX_TRACE("BrixVolumeToImage::calcOutImageProps()");
    PagedImg& image = *getOutImg(output);
    int x = 0, y = 0, z = 0, numChannels = 0;
    _volume.getVolumeSize(x, y, z, numChannels);
    if (!_volume.hasData() || (numChannels != 1 && !_showsGradients)) {
        if (_volume.hasData()) {
            reportOnce(" cannot give back the colours of its volume.");
        }
        image.setOutOfDate();
        return;
    }

    double minValue = 0, maxValue = 255;
    if (!_showsGradients) {
        _volume.getOriginalMinMaxValue(minValue, maxValue);
    }
    const int dataType = _showsGradients ? bxImage::UInt8 : _volume.getSubImageDataType();
    // A source from -10 to 40000, for example, fits neither 16-bit type. Such a volume gets no
    // image instead of one with wrong values.
    if (minValue < KXDataTypeMin(dataType) || maxValue > KXDataTypeMax(dataType)) {
        std::ostringstream range;
        range << minValue << " to " << maxValue;
        reportOnce(" cannot give back the values of its volume, which go from " + range.str() + ".");
        image.setOutOfDate();
        return;
    }
    image.setDataType(dataType);
    image.setMinVoxelValue(minValue);
    image.setMaxVoxelValue(maxValue);

    const int step = 1 << _height;
    // Rounds up, so that a partial block at the border keeps its voxel: 107 voxels at height 1
    // become 54.
    const auto atLevel = [step](int count) { return (count + step - 1) / step; };
    const int width = atLevel(x) * (_showsGradients ? numGradientBytes : 1);
    image.setImgExt({width, atLevel(y), atLevel(z), 1, _volume.getVolumeSizeT(), _volume.getVolumeSizeU()});
    image.setPageExt({width, atLevel(y), 1, 1, 1, 1});

    float toWorld[16];
    _volume.getVoxelToWorldMatrix(toWorld);
    image.setToWorldMatrix(toWorld);
    double sizeX = 1, sizeY = 1, sizeZ = 1;
    image.getVoxelSize(sizeX, sizeY, sizeZ);
    // Only the axes grow. The origin is the corner of the first voxel, which is the same at each
    // level.
    image.setVoxelSize(float(sizeX * step), float(sizeY * step), float(sizeZ * step));
}

void BrixVolumeToImage::calcOutSubImage(SubImg* out, int /*output*/, SubImg* /*in*/)
{
    KX_TRACE("BrixVolumeToImage::calcOutSubImage()");
    dispatchPage("kxBrixVolumeToImage", out, [this](SubImg& page) {
        readBox(page.getBox(), page.getData(), page.getVoxelByteSize());
    });
}

void BrixVolumeToImage::readBox(const SubImgBox& box, void* voxels, int voxelSize)
{
    const auto read =
        _showsGradients ? &bxVolumeDataInterface::getSubGradientImage : &bxVolumeDataInterface::getSubImage;
    const int columnsPerVoxel = _showsGradients ? numGradientBytes : 1;
    // The volume wants positions and sizes in voxels of full resolution, but the level counted
    // from the root. At height 1, 54 voxels ask for 108 even if the volume has 107.
    const auto atLeaves = [this](KXint64 count) { return int(count << _height); };
    const ImageVector start = box.first, size = box.getExtent();
    if ((_volume.*read)(
            voxels, _volume.getMaxDepth() - _height, atLeaves(start.x / columnsPerVoxel), atLeaves(start.y),
            atLeaves(start.z), atLeaves(size.x / columnsPerVoxel), atLeaves(size.y), atLeaves(size.z), int(start.t),
            int(start.u))) {
        return;
    }
    std::memset(voxels, 0, size_t(size.componentProduct()) * size_t(voxelSize));
    reportOnce(" cannot read all of its volume. Such parts of the image are 0.");
}

void BrixVolumeToImage::reportOnce(const std::string& failure)
{
    if (!std::exchange(_hasReportedFailure, true)) {
        KXErrorOutput.printAndNotify(
            KX_ERROR, "KX", "Function=", "BrixVolumeToImage::calcOutSubImage()", KX_CALCULATION_OF_IMAGE_DATA_FAILED,
            whoAmI() + failure, __FILE__, __LINE__);
    }
}

} // namespace kx
