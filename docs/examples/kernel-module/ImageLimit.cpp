#include <kxBaseOp.h>
#include <kxCarrierType.h>
#include <kxModuleLibrary.h>
#include <kxValueCast.h>

#include <algorithm>

/// Values below "lower" become "lower", values above "upper" become "upper".
class ImageLimit : public kx::BaseOp
{
    KX_CLASS(ImageLimit, kx::BaseOp)
public:
    ImageLimit() : BaseOp(1, 1) // one image goes in, one comes out
    {
        handleNotificationOff();
        _lower = getFieldContainer().addDouble("lower");
        _upper = getFieldContainer().addDouble("upper");
        _upper->setDoubleValue(1000);
        handleNotificationOn();
    }

protected:
    // A field has changed, so the output is a new image.
    void handleNotification(kx::Field*) override { getOutputField(0)->notifyAttachments(); }

    // Describes the output, which starts as a copy of the input's description.
    void calcOutImageProps(int output) override
    {
        _lowest = kx::valueCast<float>(_lower->getDoubleValue());
        _highest = std::max(_lowest, kx::valueCast<float>(_upper->getDoubleValue()));

        kx::PagedImg* image = getOutImg(output);
        image->setDataType(kx::CarrierId<float>::get());
        image->setMinVoxelValue(_lowest);
        image->setMaxVoxelValue(_highest);
    }

    // Fills one page of the output. The input arrives with the same box and the same voxel type. Only read it: others
    // may use the same page.
    void calcOutSubImage(kx::SubImg* out, int, kx::SubImg* in) override
    {
        const auto* from = static_cast<const float*>(in->getData());
        auto* to = static_cast<float*>(out->getData());
        const auto limit = [this](float value) { return std::clamp(value, _lowest, _highest); };
        std::transform(from, from + out->getNumVoxels(), to, limit);
    }

private:
    kx::DoubleField* _lower;
    kx::DoubleField* _upper;
    float _lowest = 0;
    float _highest = 0;
};

KX_CLASS_SOURCE(ImageLimit)

KX_MODULE_LIBRARY(MyFilters)
{
    ImageLimit::initClass();
}
