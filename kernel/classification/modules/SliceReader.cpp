/*
 * Hands out an image slice by slice, after noting in the constructor which source it comes from
 * and how many changes that source has announced. Before each slice, read compares both, so that a
 * pass does not mix two images. The slices share one buffer, so a row is good until the next read.
 */
#include "SliceReader.h"

#include "kxErrorCodes.h"

#include <climits>

namespace kx {

short outsideValueOf(const ImageProperties& image)
{
    return short(std::clamp<double>(image.getMinVoxelValue(), SHRT_MIN, SHRT_MAX));
}

SliceReader::SliceReader(BaseOp& module) : _module(module)
{
    const PagedImg* const image = module.getUpdatedInImg(0);
    if (!image) {
        return;
    }
    _image = *image;
    _image.getVoxelSize(_voxelSize[0], _voxelSize[1], _voxelSize[2]);
    // The product is not normal when a size is 0, infinite or not a number; stepAlong divides by
    // these sizes.
    _isValid = _image.isToWorldMatrixValid() && std::isnormal(_voxelSize[0] * _voxelSize[1] * _voxelSize[2]);
    _source = module.getInputField(0)->getConnector().getSource();
    _announcements = _source->getField().getNumAnnouncements();
}

int SliceReader::stepAlong(int axis, double millimetres, int most) const
{
    // The cast cuts off the fraction: 6 mm over voxels of 0.7 mm gives 8. Over voxels of 10 mm,
    // 0.6 is raised to 1.
    return int(std::clamp<double>(millimetres / _voxelSize[axis], 1, most));
}

bool SliceReader::isSameImage() const
{
    return _module.getInputField(0)->getConnector().getSource() == _source &&
           _source->getField().getNumAnnouncements() == _announcements;
}

int SliceReader::read(KXint64 z)
{
    if (BaseOp::shouldTerminate() || !isSameImage()) {
        return KX_OPERATION_INTERRUPTED;
    }
    const ImageVector extent = _image.getImgExt();
    _voxels.resize(size_t(extent.x * extent.y));
    void* buffer = _voxels.data();
    const SubImgBox box({0, 0, z, 0, 0, 0}, {extent.x - 1, extent.y - 1, z, 0, 0, 0});
    const int code = BaseOp::getTile(_source->getBaseOp(), _source->getIndex(), box, ctValueType, &buffer);
    for (BaseOp* reader = &_module; !code && dynamic_cast<ClassifierModule*>(reader->getInOp(0));
         reader = reader->getInOp(0)) {
        reader->getInImg(0)->clearPages();
    }
    return code;
}

} // namespace kx
