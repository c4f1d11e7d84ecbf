/*
 * Cuts a box out of an image while leaving the result where it was in the world. Working out the
 * output's properties stores the first voxel of the box in _start. Requests for pages then rely on
 * that: the wanted box is moved by _start into input voxels, and the page that comes back is
 * copied unchanged.
 */
#include "SubImage.h"

namespace kx {

KX_CLASS_SOURCE(SubImage)

SubImage::SubImage() : ClassifierModule(1, 1)
{
    addFields<NotifyField>("apply applyBox");
    addFields<BoolField>("autoApply autoApplyBox modifyC modifyT modifyU modifyX modifyY modifyZ");
    addFields<FloatField>("c fillValue sc st su sx sy sz t u x y z");
    addFields<SubImgBoxField>("boxInput");
    addFields<StringField>("fullSize mode");
    handleNotificationOn();
}

void SubImage::handleNotification(Field* changed)
{
    // A change of the output field itself is left out, so that passing it on does not set off the
    // next one.
    if (changed->getName() == "apply" ||
        (changed != getOutputField(0) && field<BoolField>("autoApply").getBoolValue())) {
        getOutputField(0)->notifyAttachments();
    }
}

void SubImage::calcOutImageProps(int output)
{
    PagedImg& image = *getOutImg(output);
    SubImgBox box = image.getImageBox();
    for (int axis = 0; axis < 6; ++axis) {
        const std::string name(1, "xyzctu"[axis]);
        if (field<BoolField>(std::string("modify") + "XYZCTU"[axis]).getBoolValue()) {
            box.first[axis] = count(name, 0);
            // With start 1 and size 9 on an axis of 3 voxels, last is min(2, 1 + 9 - 1) = 2, which
            // leaves 2 voxels.
            box.last[axis] = std::min(box.last[axis], box.first[axis] + count('s' + name, 0) - 1);
        }
    }
    _start = box.first;
    image.setImgExt(box.getExtent());
    image.setPageExt(ImageVector::componentMin(image.getPageExt(), box.getExtent()));

    Tmat4 shift;
    // Voxel 0 of the result must land where voxel _start was, so the shift is applied before the
    // old matrix.
    for (int axis = 0; axis < 3; ++axis) {
        shift[size_t(axis)][3] = double(_start[axis]);
    }
    image.setToWorldMatrix(Tmat4(image.getToWorldMatrix() * shift));
}

SubImgBox SubImage::calcInSubImageBox(int /*input*/, const SubImgBox& outBox, int /*output*/)
{
    return {outBox.first + _start, outBox.last + _start};
}

void SubImage::calcOutSubImage(SubImg* out, int /*output*/, SubImg* in)
{
    copyPage(*out, *in);
}

} // namespace kx
