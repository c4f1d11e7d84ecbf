#include "kxBadModule.h"

#include "kxHandlingOff.h"
#include "kxNotInitedField.h"
#include "kxPageDispatch.h"
#include "kxTraceBuffer.h"

#include <cstdlib>

namespace kx {

KX_CLASS_SOURCE(BadModule)

namespace {

/// The compiler leaves out an allocation whose address nobody sees.
void* leak(void* block)
{
    void* volatile seen = block;
    return seen;
}

} // namespace

BadModule::BadModule() : BaseOp(1, 1)
{
    KX_TRACE("BadModule::BadModule( )");
    const HandlingOff quiet(*this);
    leak(std::malloc(10));
    leak(new char[48]());
    leak(new char[100]);

    FieldContainer& fields = getFieldContainer();
    fields.addInt("_invalidField1");
    fields.addFloat("inv alidField2");
    fields.addString("inv%alidField3");
    fields.addString("InvalidField4");
    fields.addString("fieldUsedTwice");
    fields.addVec3f("fieldUsedTwice");
    LongDoubleField* const fillValue = fields.addLongDouble("fillVal");
    fillValue->setDoubleValue(0);
    fields.addField(new NotInitedField("notInited"), true);
    fields.addNotify("triggerCrash");
    _fillValue = fillValue->getDoubleValue();

    _newedBlock = leak(new char[111]);
    _allocatedBlock = leak(std::malloc(47));
    setVoxelDataTypeSupport(3, KXTypeOnlyStandardTypes);
}

void BadModule::handleNotification(Field* /*field*/)
{
    KX_TRACE("BadModule::handleNotification( )");
    leak(std::malloc(23));
}

void BadModule::calcOutImageProps(int output)
{
    KX_TRACE("BadModule::calcOutImageProps( )");
    leak(new char[57]);
    PagedImg& image = *getOutImg(output);
    image.setDataType(-2);
    image.setMinVoxelValue(3);
    image.setMaxVoxelValue(-4);
    image.setPageExt({0, 1, -1, 3, 2, 7});
}

void BadModule::calcOutSubImage(SubImg* out, int /*output*/, SubImg* in)
{
    KX_TRACE("BadModule::calcOutSubImage( )");
    dispatchPage("kxBadModule", out, in, [this](auto& page, auto& /*input*/) {
        using Voxel = std::remove_reference_t<decltype(*page.voxelPointer(ImageVector()))>;
        leak(new char[4]);
        page.fillSubImg(static_cast<Voxel>(_fillValue));
    });
}

} // namespace kx
