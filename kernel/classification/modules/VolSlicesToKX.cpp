/*
 * Presents slices in the caller's memory as a paged image, one page for each slice. The properties
 * take their size and matrix from the fields, and pages are then copied from the slice pointers on
 * request. Changed fields reach the users of the output through "update".
 */
#include "VolSlicesToKX.h"

#include <cstring>

namespace kx {

KX_CLASS_SOURCE(VolSlicesToKX)

VolSlicesToKX::VolSlicesToKX() : ClassifierModule(0, 1)
{
    FieldContainer& fields = getFieldContainer();
    _dims[0] = fields.addInt("dimX");
    _dims[1] = fields.addInt("dimY");
    _dims[2] = fields.addInt("dimZ");
    fields.addField(_slices = new PointerField("volSlicesPtr"), true);
    fields.addField(_worldMatrix = new MatrixField("worldMatrix"), true);
    _update = fields.addNotify("update");
    handleNotificationOn();
}

void VolSlicesToKX::handleNotification(Field* field)
{
    if (field == _update) {
        getOutputField(0)->notifyAttachments();
    }
}

void VolSlicesToKX::calcOutImageProps(int output)
{
    PagedImg& image = *getOutImg(output);
    // Without slices there is nothing to describe, so the image is marked and its other properties
    // stay as they are.
    if (!_slices->getPointerValue()) {
        image.setOutOfDate();
        return;
    }
    const ImageVector extent(_dims[0]->getIntValue(), _dims[1]->getIntValue(), _dims[2]->getIntValue(), 1, 1, 1);
    image.setImgExt(extent);
    // calcOutSubImage depends on this page size: it takes one slice pointer, chosen by z, and
    // copies the page in one go.
    image.setPageExt({extent.x, extent.y, 1, 1, 1, 1});
    image.setDataType(ctValueType);
    image.setMinVoxelValue(KXDataTypeMin(ctValueType));
    image.setMaxVoxelValue(KXDataTypeMax(ctValueType));
    image.setToWorldMatrix(_worldMatrix->getMatrixValue());
}

void VolSlicesToKX::calcOutSubImage(SubImg* out, int /*output*/, SubImg* /*in*/)
{
    const short* const* const slices = static_cast<const short* const*>(_slices->getPointerValue());
    std::memcpy(out->getData(), slices[out->getBox().first.z], size_t(out->getNumVoxels()) * sizeof(short));
}

} // namespace kx
