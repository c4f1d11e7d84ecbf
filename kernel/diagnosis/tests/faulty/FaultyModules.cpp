// One module class for each fault that the Tester must find.

#include "kxLists.h"
#include "kxModuleLibrary.h"
#include "TestImages.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <stdexcept>
#include <unistd.h>

namespace kx {

/// Has no fault itself. It has an image only for the forty test images of one voxel in a page of one voxel, so that the
/// Tester gets through all of them at once and what it counts does not depend on the clock.
class Faultless : public TestFaulty
{
    KX_CLASS(Faultless, TestFaulty)
public:
    Faultless() = default;

protected:
    explicit Faultless(const char* fault) { getFieldContainer().getField("fault")->setStringValue(fault); }

    void calcOutImageProps(int output) override
    {
        PagedImg& image = *getOutImg(output);
        if (image.getNumVoxels() == 1 && image.getPageExt() == ImageVector(1)) {
            TestFaulty::calcOutImageProps(output);
        } else {
            image.setOutOfDate();
        }
    }

    void handleNotification(Field* field) override
    {
        if (field->getName() == "trigger") {
            trigger();
        }
    }
    /// For the field "trigger" of the classes that have one.
    virtual void trigger() {}

    /// The Tester's own process creates and deletes instances too, and has to get over that.
    static bool isInChild() { return std::strcmp(program_invocation_short_name, "kxmoduletest") == 0; }
    [[noreturn]] static void fail() { throw std::runtime_error("This module is faulty."); }

    static void writeToBlock(int index)
    {
        volatile char* volatile block = static_cast<char*>(std::malloc(10));
        block[index] = 0;
        std::free(const_cast<char*>(block));
    }
};
KX_CLASS_SOURCE(Faultless)

namespace {

/// Its class is never registered.
class UnknownField : public IntField
{
public:
    using IntField::IntField;
    const RuntimeType* getTypeId() const override { return nullptr; }
};

class ReferringField : public IntField
{
public:
    using IntField::IntField;
    int hasReferencedValue() const override { return 1; }
};

} // namespace

// clang-format off
#define FAULTY(Name, ...)                                                                                              \
    class Name : public Faultless                                                                                      \
    {                                                                                                                  \
        KX_CLASS(Name, Faultless)                                                                                      \
    public:                                                                                                            \
        __VA_ARGS__                                                                                                    \
    };                                                                                                                 \
    KX_CLASS_SOURCE(Name)

FAULTY(FaultyCase,
    FaultyCase() { getFieldContainer().addInt("maxSize"); getFieldContainer().addInt("maxsize"); })

FAULTY(FaultyFieldClass,
    FaultyFieldClass() { getFieldContainer().addField(new UnknownField("unknown"), true); })

FAULTY(FaultyReference,
    FaultyReference() { getFieldContainer().addField(new ReferringField("referring"), true); })

FAULTY(FaultyOddPages,
    int handleInput(int /*input*/, int /*state*/) const override { return ALLOW_INPUT; }
    void calcOutImageProps(int output) override
    {
        getOutImg(output)->setImgExt(ImageVector(1));
        getOutImg(output)->setPageExt({100, 100, 1, 1, 1, 1});
    })

FAULTY(FaultyConstructor,
    FaultyConstructor() { if (isInChild() && getClassInstanceCounter() > 1) { fail(); } })

FAULTY(FaultyDestructor,
    ~FaultyDestructor() override { if (isInChild()) { fail(); } })

FAULTY(FaultyTouch,
    FaultyTouch() { getFieldContainer().addInt("trigger"); }
    void trigger() override { fail(); })

FAULTY(FaultyValue,
    BoolField* _value = getFieldContainer().addBool("trigger");
    void trigger() override { if (_value->getBoolValue()) { fail(); } })

FAULTY(FaultyBaseObject,
    BaseField* _object = getFieldContainer().addBase("trigger");
    void trigger() override { if (dynamic_cast<DiscList*>(_object->getBaseValue())) { fail(); } })

FAULTY(FaultyBaseObjectWithImage,
    BaseField* _object = getFieldContainer().addBase("trigger");
    void trigger() override { if (getInImg(0) && dynamic_cast<XMarkerList*>(_object->getBaseValue())) { fail(); } })

FAULTY(FaultyProperties, FaultyProperties() : Faultless("ThrowInProperties") {})
FAULTY(FaultyPage, FaultyPage() : Faultless("ThrowInPage") {})
FAULTY(FaultyType, FaultyType() : Faultless("InvalidType") {})
FAULTY(FaultyRange, FaultyRange() : Faultless("MinimumAboveMaximum") {})
FAULTY(FaultyPageExtent, FaultyPageExtent() : Faultless("InvalidPages") {})

FAULTY(FaultyLeakPerPage,
    void* volatile _lost = nullptr;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override
    {
        _lost = std::malloc(7);
        Faultless::calcOutSubImage(out, output, in);
    })

FAULTY(FaultyPageEnd,
    void calcOutSubImage(SubImg* out, int, SubImg*) override
    {
        static_cast<volatile char*>(out->getData())[out->getNumVoxels() * out->getVoxelByteSize()] = 1;
    })

FAULTY(FaultyPageStart,
    void calcOutSubImage(SubImg* out, int, SubImg*) override { static_cast<volatile char*>(out->getData())[-1] = 1; })

// Changes its own image while that is computed.
FAULTY(FaultyTile,
    void calcOutSubImage(SubImg*, int, SubImg*) override { getOutputField(0)->touch(); })

class FaultySource : public BaseOp
{
    KX_CLASS(FaultySource, BaseOp)
public:
    FaultySource() : BaseOp(0, 1) {}
    void calcOutImageProps(int output) override { getOutImg(output)->setImgExt(ImageVector(1)); }
    void calcOutSubImage(SubImg*, int, SubImg*) override { std::abort(); }
};
KX_CLASS_SOURCE(FaultySource)

FAULTY(FaultyWriteBefore,
    FaultyWriteBefore() { getFieldContainer().addInt("trigger"); }
    void trigger() override { writeToBlock(-1); })

FAULTY(FaultyWriteBehind,
    FaultyWriteBehind() { getFieldContainer().addInt("trigger"); }
    void trigger() override { writeToBlock(10); })

FAULTY(FaultyNullAccess,
    volatile int* volatile _nowhere = nullptr;
    FaultyNullAccess() { getFieldContainer().addInt("trigger"); }
    void trigger() override { *_nowhere = 1; })

FAULTY(FaultyEndlessLoop,
    FaultyEndlessLoop() { getFieldContainer().addInt("trigger"); }
    void trigger() override { for (;;) { pause(); } })
// clang-format on

} // namespace kx

KX_MODULE_LIBRARY(KXFaultyModules)
{
    using namespace kx;
    for (const auto initClass :
         {Faultless::initClass,
          FaultyCase::initClass,
          FaultyFieldClass::initClass,
          FaultyReference::initClass,
          FaultyOddPages::initClass,
          FaultyConstructor::initClass,
          FaultyDestructor::initClass,
          FaultyTouch::initClass,
          FaultyValue::initClass,
          FaultyBaseObject::initClass,
          FaultyBaseObjectWithImage::initClass,
          FaultyProperties::initClass,
          FaultyPage::initClass,
          FaultyType::initClass,
          FaultyRange::initClass,
          FaultyPageExtent::initClass,
          FaultyLeakPerPage::initClass,
          FaultyPageEnd::initClass,
          FaultyPageStart::initClass,
          FaultyTile::initClass,
          FaultySource::initClass,
          FaultyWriteBefore::initClass,
          FaultyWriteBehind::initClass,
          FaultyNullAccess::initClass,
          FaultyEndlessLoop::initClass}) {
        initClass(nullptr, nullptr);
    }
}
