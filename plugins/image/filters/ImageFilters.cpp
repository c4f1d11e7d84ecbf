#include "ImageFilters.h"

#include "kxModuleLibrary.h"
#include "kxPageDispatch.h"
#include "kxValueCast.h"

#include <algorithm>
#include <cmath>

namespace kx {

KX_CLASS_SOURCE(ImageWindow)
KX_CLASS_SOURCE(ImageThreshold)

namespace {

const int shadeType = 1; // unsigned int8

/// Fills a page of shades from an input of any type of number: shade(value as a double).
template <class Shade> void fillShades(SubImg* out, SubImg* in, Shade shade)
{
    dispatchType(in->getDataType(), "ImageFilters", "fillShades()", [&](auto voxel) {
        using Voxel = decltype(voxel);
        const Voxel* const from = static_cast<const Voxel*>(in->getData());
        unsigned char* const to = static_cast<unsigned char*>(out->getData());
        const KXint64 count = KXint64(out->getNumVoxels());
        for (KXint64 i = 0; i < count; ++i) {
            to[i] = shade(static_cast<double>(from[i]));
        }
    });
}

void describeShades(PagedImg& image, double highest, int& inputType)
{
    inputType = image.getDataType();
    image.setDataType(shadeType);
    image.setMinVoxelValue(0);
    image.setMaxVoxelValue(highest);
}

} // namespace

ImageFilter::ImageFilter() : BaseOp(1, 1)
{
    const int manyPages = 64;
    setThreadSupport(manyPages);
}

void ImageFilter::handleNotification(Field* field)
{
    // Another name makes no other image.
    if (field->getName() != "instanceName") {
        getOutputField(0)->notifyAttachments();
    }
}

void ImageFilter::activateAttachments()
{
    BaseOp::activateAttachments();
    getOutputField(0)->notifyAttachments();
}

void ImageFilter::calcOutImageProps(int output)
{
    const KXint64 enough = 1 << 22;
    PagedImg& image = *getOutImg(output);
    ImageVector page = image.getPageExt();
    page.y = std::clamp<KXint64>(enough / std::max<KXint64>(1, page.x), 1, std::max<KXint64>(1, page.y));
    image.setPageExt(page);
}

ImageWindow::ImageWindow()
{
    handleNotificationOff();
    _center = getFieldContainer().addDouble("center");
    _center->setDoubleValue(128);
    _width = getFieldContainer().addDouble("width");
    _width->setDoubleValue(256);
    handleNotificationOn();
}

void ImageWindow::calcOutImageProps(int output)
{
    ImageFilter::calcOutImageProps(output);
    describeShades(*getOutImg(output), 255, _inputType);
}

void ImageWindow::calcInSubImageProps(int /*input*/, SubImg* inProps, int /*output*/)
{
    inProps->setDataType(_inputType);
}

void ImageWindow::calcOutSubImage(SubImg* out, int /*output*/, SubImg* in)
{
    const double scale = 255 / std::max(_width->getDoubleValue(), 1e-9);
    const double shift = 127.5 - _center->getDoubleValue() * scale + 0.5;
    fillShades(out, in, [=](double value) { return valueCast<unsigned char>(value * scale + shift); });
}

ImageThreshold::ImageThreshold()
{
    handleNotificationOff();
    _lower = getFieldContainer().addDouble("lower");
    _upper = getFieldContainer().addDouble("upper");
    _upper->setDoubleValue(1e9);
    handleNotificationOn();
}

void ImageThreshold::calcOutImageProps(int output)
{
    ImageFilter::calcOutImageProps(output);
    describeShades(*getOutImg(output), 1, _inputType);
}

void ImageThreshold::calcInSubImageProps(int /*input*/, SubImg* inProps, int /*output*/)
{
    inProps->setDataType(_inputType);
}

void ImageThreshold::calcOutSubImage(SubImg* out, int /*output*/, SubImg* in)
{
    const double lower = _lower->getDoubleValue();
    const double upper = _upper->getDoubleValue();
    fillShades(out, in, [=](double value) { return static_cast<unsigned char>((value >= lower) & (value <= upper)); });
}

} // namespace kx

KX_MODULE_LIBRARY(KXImageFilters)
{
    kx::ImageWindow::initClass();
    kx::ImageThreshold::initClass();
    kx::ImageSmooth::initClass();
}
