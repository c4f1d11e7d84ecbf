/*
 * Implements modules whose behaviour is easy to observe from outside: one offers many kinds of
 * fields, one holds objects, one fails on creation and one works for a set time. The constructors
 * add the fields, and handleNotification() reacts to later changes. The slow module polls for a
 * stop inside its loop and tells the outcome through its own fields.
 */
#include "TestFields.h"

#include "kxHost.h"
#include "kxStringConversion.h"

#include <chrono>
#include <stdexcept>
#include <thread>

namespace kx {

KX_CLASS_SOURCE(TestFields)
KX_CLASS_SOURCE(TestObject)
KX_CLASS_SOURCE(TestObjects)
KX_CLASS_SOURCE(TestFailure)
KX_CLASS_SOURCE(TestSlow)

TestFields::TestFields() : BaseOp(1, 1)
{
    static const char* const colours[] = {"Red", "Green", "Deep Blue"};
    // Must stay off until the end of the constructor, because handleNotification() uses
    // _numNotifications, which is set last.
    handleNotificationOff();
    FieldContainer& fields = getFieldContainer();
    fields.addBool("bool");
    fields.addToggle("toggle");
    fields.addInt("int");
    fields.addEnum("enum", colours, 3);
    fields.addFloat("float");
    fields.addProgress("progress");
    fields.addDouble("double");
    fields.addLongDouble("longDouble");
    fields.addString("string");
    fields.addNotify("notify");
    fields.addField(new Vec2fField("vec2f"), true);
    fields.addVec3f("vec3f");
    fields.addField(new Vec4fField("vec4f"), true);
    fields.addField(new Vec6fField("vec6f"), true);
    fields.addField(new ColorField("color"), true);
    fields.addField(new PlaneField("plane"), true);
    fields.addField(new RotationField("rotation"), true);
    fields.addField(new VectorField("vector"), true);
    fields.addField(new SubImgBoxField("subImgBox"), true);
    fields.addField(new SubImgBoxfField("subImgBoxf"), true);
    fields.addField(new MatrixField("matrix"), true);
    fields.addField(new DoubleMultiField("doubleMulti"), true);
    fields.addField(new FloatMultiField("floatMulti"), true);
    fields.addField(new IntMultiField("intMulti"), true);
    fields.addField(new KXDataTypeField("dataType"), true);
    fields.addField(new UniversalTypeField("universalType"), true);
    fields.addBase("base");
    fields.addField(new SoNodeField("soNode"), true);
    fields.addField(new PointerField("pointer"), true);
    fields.addField(new DicomTagListField("dicomTagList"), true);
    _numNotifications = fields.addInt("numNotifications");
    handleNotificationOn();
}

void TestFields::handleNotification(Field* field)
{
    // The counter itself is left out, or a notification caused by setIntValue() would count itself
    // without end.
    if (field != _numNotifications) {
        _numNotifications->setIntValue(_numNotifications->getIntValue() + 1);
    }
}

// Returns a new copy, which the caller gives back through clearPersistentState().
char* TestObject::getPersistentState() const
{
    return StringConversion::newString(_state.c_str());
}

void TestObject::clearPersistentState(char* state) const
{
    StringConversion::deleteString(state);
}

TestObjects::TestObjects() : BaseOp(0, 0)
{
    handleNotificationOff();
    getFieldContainer().addBase("inObject");
    // The field points to a member, so the object lives exactly as long as the module. The next
    // name differs only in case and must lead to the other object.
    getFieldContainer().addBase("outObject")->setBaseValue(&_lower);
    getFieldContainer().addBase("OutObject")->setBaseValue(&_upper);
    handleNotificationOn();
}

TestFailure::TestFailure() : BaseOp(1, 1)
{
    getFieldContainer().addInt("unreachable");
    // Thrown with a field already added. The BaseOp part is destroyed on the way out, but a
    // destructor of TestFailure would not run.
    throw std::runtime_error("This module can never be created.");
}

TestSlow::TestSlow() : BaseOp(0, 0)
{
    handleNotificationOff();
    _seconds = getFieldContainer().addFloat("seconds");
    _seconds->setFloatValue(3);
    _start = getFieldContainer().addNotify("start");
    _other = getFieldContainer().addNotify("skip");
    _progress = getFieldContainer().addProgress("progress");
    _status = getFieldContainer().addString("status");
    handleNotificationOn();
}

void TestSlow::handleNotification(Field* field)
{
    if (field != _start) {
        return;
    }
    using Clock = std::chrono::steady_clock;
    const Clock::time_point begin = Clock::now();
    const double seconds = _seconds->getDoubleValue();
    // Measures elapsed time instead of counting passes, as a sleep may last longer than 5 ms. With
    // zero or negative seconds the loop is skipped, so there is no division by zero and the status
    // is "done" at once.
    for (double done = 0; done < seconds; done = std::chrono::duration<double>(Clock::now() - begin).count()) {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        _progress->setDoubleValue(done / seconds);
        Host::getDefaultHost().updateProgress(whoAmI().c_str(), "working");
        // Asked before shouldTerminate(), so "skipped" wins if both apply. Either way the progress
        // stays at the last fraction reached.
        if (getPressedNotifyField() == _other) {
            _status->setStringValue("skipped");
            return;
        }
        if (shouldTerminate()) {
            _status->setStringValue("stopped");
            return;
        }
    }
    _progress->setDoubleValue(1);
    _status->setStringValue("done");
}

} // namespace kx
