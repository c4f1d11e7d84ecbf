#include "kxBaseOp.h"
#include "KXHandles.h"

#include <gtest/gtest.h>

#include <clocale>
#include <functional>
#include <memory>

namespace {

/// A module whose reaction to its fields is given by the test.
class Module : public kx::BaseOp
{
public:
    Module() : BaseOp(0, 0) {}
    void handleNotification(kx::Field* field) override
    {
        ++calls;
        if (react) {
            react(field);
        }
    }
    kx::FieldContainer& fields() { return getFieldContainer(); }

    std::function<void(kx::Field*)> react;
    int calls = 0;
};

void set(kx::Field* field, const std::string& text)
{
    KXFieldSetValue(field, text.c_str());
}

struct TextCase
{
    const char* field;
    const char* text;
    const char* readBack;
};

const TextCase textCases[] = {
    {"bool", "yes", "TRUE"},
    {"bool", " On ", "TRUE"},
    {"bool", "0.5", "TRUE"},
    {"bool", "0", "FALSE"},
    {"bool", "perhaps", "FALSE"},
    {"toggle", "8", "TRUE"},
    {"int", "9223372036854775807", "9223372036854775807"},
    {"int", "-2.9", "-2"},
    {"int", "1e30", "9223372036854774784"},
    {"int", "+17", "17"},
    {"int", "nothing", "0"},
    {"enum", "Deep Blue", "Deep Blue"},
    {"enum", "1", "Green"},
    {"float", "0.1", "0.1"},
    {"float", "1e300", "3.4028235e+38"},
    {"double", "0.30000000000000004", "0.30000000000000004"},
    {"double", "100000", "100000"},
    {"double", "-1e-12", "-1e-12"},
    {"double", "1e999", "inf"},
    {"longDouble", "0.1", "0.1"},
    {"string", "\xC3\xA4 \n {", "\xC3\xA4 \n {"},
    {"notify", "Outch!", ""},
    {"vec3f", "1.5 2", "1.5 2 0"},
    {"vec3f", "1 2 x 4", "1 2 0"},
    {"color", "1 -2 9.0", "1 -2 9"},
    {"vector", "-1  6 -1 -3  5000", "-1 6 -1 -3 5000 0"},
    {"subImgBox", "1 2 3 4 5 6 -1 -2 -1 -3 -5000", "1 2 3 4 5 6 -1 -2 -1 -3 -5000 0"},
    {"matrix", "2 0 0 5", "2 0 0 5 0 1 0 0 0 0 1 0 0 0 0 1"},
    {"doubleMulti", "1 2.5  -3", "1 2.5 -3"},
    {"intMulti", "", ""},
    {"dataType", "unsigned int16", "unsigned int16"},
    {"universalType", "34 t", "34 t"},
    {"pointer", "140737488355328", "0"},
    {"soNode", "140737488355328", "0"},
};

} // namespace

TEST(KXFields, textsReadBack)
{
    KXModuleHandle module("TestFields");
    ASSERT_TRUE(module.get());
    for (const char* locale : {"C", "de_DE.UTF-8", "de_DE"}) {
        if (!std::setlocale(LC_ALL, locale)) {
            continue;
        }
        for (const TextCase& c : textCases) {
            module.set(c.field, c.text);
            EXPECT_EQ(module.value(c.field), c.readBack) << c.field << " = " << c.text;
        }
    }
    std::setlocale(LC_ALL, "C");

    module.set("enum", "Green");
    module.set("enum", "Purple");
    EXPECT_EQ(module.value("enum"), "Green");
    char cut[4];
    module.set("string", "abcdef");
    EXPECT_EQ(KXFieldGetValue(module.field("string"), cut, sizeof cut), 7);
    EXPECT_STREQ(cut, "abc");
}

TEST(KXFields, everySetAndTouchIsHeardByModuleAndSensor)
{
    KXModuleHandle module("TestFields");
    int fired = 0;
    for (int i = 0; i < KXModuleGetNumFields(module.get()); ++i) {
        void* const field = KXModuleGetIndexedField(module.get(), i);
        const std::string name = KXFieldGetName(field);
        if (name == "numNotifications") {
            continue;
        }
        KXSensor sensor(field, [&](void* changed) { fired += changed == field; });
        const int before = std::stoi(module.value("numNotifications"));
        fired = 0;
        const std::string same = KXModuleHandle::valueOf(field);
        EXPECT_EQ(KXFieldSetValue(field, same.c_str()), 0) << name;
        EXPECT_EQ(KXFieldTouch(field), 0) << name;
        EXPECT_EQ(fired, 2) << name;
        EXPECT_EQ(std::stoi(module.value("numNotifications")) - before, 2) << name;
    }
}

TEST(KXFields, aModuleThatAnnouncesItsSwitchCalculatesOnce)
{
    Module module;
    kx::BoolField* autoCompute = module.fields().addBool("autoCompute");
    kx::NotifyField* calculate = module.fields().addNotify("calculate");
    int calculations = 0;
    module.react = [&](kx::Field* field) {
        if (field == calculate || (field == autoCompute && autoCompute->getBoolValue())) {
            ++calculations;
            autoCompute->notifyAttachments();
        }
    };
    autoCompute->setBoolValue(true);
    EXPECT_EQ(calculations, 1);
    KXFieldTouch(calculate);
    EXPECT_EQ(calculations, 2);
}

TEST(KXFields, aModuleThatSetsFieldsOnEveryNotificationSettles)
{
    Module module;
    kx::IntField* used = module.fields().addInt("used");
    kx::IntField* limit = module.fields().addInt("limit");
    kx::StringField* text = module.fields().addString("text");
    kx::NotifyField* refresh = module.fields().addNotify("refresh");
    module.react = [&](kx::Field*) {
        used->setIntValue(5);
        limit->setIntValue(7);
        text->setStringValue("5 of 7");
    };
    KXFieldTouch(refresh);
    EXPECT_LE(module.calls, 8);
    EXPECT_EQ(text->getStringValue(), "5 of 7");
    module.calls = 0;
    KXFieldTouch(refresh);
    EXPECT_EQ(module.calls, 1);
}

TEST(KXFields, aModuleMayCorrectTheFieldThatItHearsOf)
{
    Module module;
    kx::StringField* file = module.fields().addString("file");
    int opened = 0;
    std::string seen;
    module.react = [&](kx::Field*) {
        std::string name = file->getStringValue();
        if (name.size() > 4 && name.substr(name.size() - 4) == ".raw") {
            file->setStringValue(name.substr(0, name.size() - 4) + ".brix");
        } else {
            ++opened;
        }
    };
    KXSensor sensor(file, [&](void*) { seen = file->getStringValue(); });
    set(file, "volume.raw");
    EXPECT_EQ(file->getStringValue(), "volume.brix");
    EXPECT_EQ(seen, "volume.brix");
    EXPECT_EQ(opened, 1);
    set(file, "volume.brix");
    EXPECT_EQ(opened, 2);
}

TEST(KXFields, aSensorThatCorrectsAValueIsSeenByAll)
{
    Module module;
    kx::IntField* number = module.fields().addInt("number");
    std::vector<KXint64> first, last;
    KXSensor before(number, [&](void*) { first.push_back(number->getIntValue()); });
    KXSensor correcting(number, [&](void*) {
        if (number->getIntValue() > 10) {
            set(number, "10");
        }
    });
    KXSensor after(number, [&](void*) { last.push_back(number->getIntValue()); });
    set(number, "50");
    EXPECT_EQ(first.back(), 10);
    EXPECT_EQ(last.back(), 10);
}

TEST(KXFields, endlessCorrectionsEnd)
{
    Module module;
    kx::IntField* number = module.fields().addInt("number");
    KXSensor restless(number, [&](void*) { number->setIntValue(number->getIntValue() + 1); });
    set(number, "1");
    EXPECT_LT(number->getIntValue(), 1000);
}

TEST(KXFields, fieldsConnectedBothWaysKeepEqual)
{
    const char* const names[] = {"axial", "sagittal", "coronal"};
    Module module;
    kx::EnumField* a = module.fields().addEnum("a", names, 3);
    kx::EnumField* b = module.fields().addEnum("b", names, 3);
    set(b, "sagittal");
    EXPECT_EQ(KXFieldConnectFrom(a, b), 0);
    EXPECT_EQ(KXFieldConnectFrom(b, a), 0);
    EXPECT_EQ(a->getStringValue(), "sagittal");
    set(a, "coronal");
    EXPECT_EQ(b->getStringValue(), "coronal");
    set(b, "axial");
    EXPECT_EQ(a->getStringValue(), "axial");
}

TEST(KXFields, aNewConnectionReplacesTheOldOneAndValuesStay)
{
    KXModuleHandle source("TestFields"), other("TestFields"), target("TestFields");
    source.set("double", "2.75");
    KXFieldConnectFrom(target.field("int"), source.field("double"));
    EXPECT_EQ(target.value("int"), "2");
    KXFieldConnectFrom(target.field("int"), other.field("bool"));
    source.set("double", "9");
    EXPECT_NE(target.value("int"), "9");
    other.set("string", "42");
    KXFieldConnectFrom(target.field("int"), other.field("string"));
    KXFieldDisconnect(target.field("int"));
    KXFieldDisconnect(target.field("int"));
    other.set("string", "43");
    EXPECT_EQ(target.value("int"), "42");
    EXPECT_NE(KXFieldConnectFrom(target.field("int"), target.field("int")), 0);
    EXPECT_NE(KXFieldConnectFrom(target.field("int"), source.field("output0")), 0);
    EXPECT_NE(KXFieldConnectFrom(target.field("input0"), source.field("int")), 0);
}

TEST(KXFields, restoredValuesReachTheModuleAtTheEnd)
{
    KXModuleHandle module("TestFields"), follower("TestFields");
    KXFieldConnectFrom(follower.field("int"), module.field("int"));
    int fired = 0;
    KXSensor sensor(module.field("int"), [&](void*) { ++fired; });
    const std::string before = module.value("numNotifications");
    KXBeginLoadFields(module.get());
    KXBeginLoadFields(module.get());
    module.set("int", "5");
    KXEndLoadFields(module.get());
    module.set("string", "x");
    EXPECT_EQ(fired, 1);
    EXPECT_EQ(module.value("numNotifications"), before);
    EXPECT_EQ(follower.value("int"), "0");
    KXEndLoadFields(module.get());
    EXPECT_EQ(follower.value("int"), "5");
    module.set("int", "6");
    EXPECT_EQ(follower.value("int"), "6");
}

TEST(KXFields, whoeverHearsOfAChangeMayDeleteTheModule)
{
    for (const char* name : {"int", "notify", "string", "input0", "output0"}) {
        KXModuleHandle module("TestFields"), follower("TestFields");
        int late = 0;
        KXFieldConnectFrom(follower.field("int"), module.field("int"));
        void* const field = module.field(name);
        KXSensor deleting(field, [&](void*) { KXDeleteModule(module.release()); });
        KXSensor never(field, [&](void*) { ++late; });
        KXFieldSetValue(field, "1");
        EXPECT_FALSE(module.get());
        EXPECT_EQ(late, 0) << name;
    }
    // Also from inside the module's own reaction.
    auto* suicidal = new Module;
    kx::IntField* number = suicidal->fields().addInt("number");
    int finished = 0;
    suicidal->react = [&, suicidal](kx::Field*) {
        KXDeleteModule(suicidal);
        finished = suicidal->calls;
    };
    set(number, "3");
    EXPECT_EQ(finished, 1);
}

TEST(KXFields, sensorsOutliveTheirFields)
{
    int fired = 0;
    void* const sensor = KXCreateFieldSensor(&fired, [](void* count, void*) { ++*static_cast<int*>(count); });
    {
        KXModuleHandle module("TestFields");
        KXFieldSensorAttach(sensor, module.field("int"));
        KXFieldSensorAttach(sensor, module.field("string"));
        module.set("int", "1");
        EXPECT_EQ(fired, 0);
        module.set("string", "1");
        EXPECT_EQ(fired, 1);
    }
    KXFieldSensorDetach(sensor);
    KXModuleHandle next("TestFields");
    KXFieldSensorAttach(sensor, next.field("int"));
    next.set("int", "1");
    EXPECT_EQ(fired, 2);
    KXDeleteFieldSensor(sensor);
    next.set("int", "2");
}

TEST(KXFields, objectsAreHandedOnAndLostWithTheirOwner)
{
    KXModuleHandle taker("TestObjects"), next("TestObjects");
    {
        KXModuleHandle giver("TestObjects");
        void* const object = KXBaseFieldGetPtr(giver.field("outObject"));
        ASSERT_TRUE(object);
        EXPECT_STREQ(KXBaseGetType(object), "TestObject");
        EXPECT_TRUE(KXBaseIsDerivedFrom(object, "Base"));
        EXPECT_FALSE(KXBaseIsDerivedFrom(object, "BaseOp"));
        EXPECT_STREQ(KXTypeGetName(KXTypeGetParentType(KXBaseGetTypeObject(object))), "Base");
        KXFieldConnectFrom(taker.field("inObject"), giver.field("outObject"));
        KXFieldConnectFrom(next.field("inObject"), taker.field("inObject"));
        EXPECT_EQ(KXBaseFieldGetPtr(next.field("inObject")), object);
        EXPECT_EQ(KXBaseFieldSetPersistentState(next.field("inObject"), "kept"), 0);
        char* const state = KXBaseFieldGetPersistentState(giver.field("outObject"));
        EXPECT_STREQ(state, "kept");
        KXBaseFieldClearPersistentState(giver.field("outObject"), state);
    }
    EXPECT_FALSE(KXBaseFieldGetPtr(taker.field("inObject")));
    EXPECT_FALSE(KXBaseFieldGetPtr(next.field("inObject")));
    // A module is an object too.
    EXPECT_EQ(KXBaseFieldSetPtr(taker.field("inObject"), next.get()), 0);
    EXPECT_STREQ(KXBaseGetType(KXBaseFieldGetPtr(taker.field("inObject"))), "TestObjects");
}

TEST(KXFields, nodesAreHeldByReference)
{
    int node = 0;
    KXSetSoNodeReferenceCB([](void* n) { ++*static_cast<int*>(n); }, [](void* n) { --*static_cast<int*>(n); });
    {
        KXModuleHandle a("TestFields"), b("TestFields");
        KXSoNodeFieldSetPtr(a.field("soNode"), &node);
        KXSoNodeFieldSetPtr(a.field("soNode"), &node);
        EXPECT_EQ(node, 1);
        KXFieldConnectFrom(b.field("soNode"), a.field("soNode"));
        EXPECT_EQ(node, 2);
        KXSoNodeFieldSetPtr(a.field("soNode"), nullptr);
        EXPECT_EQ(node, 0);
        KXSoNodeFieldSetPtr(b.field("soNode"), &node);
    }
    EXPECT_EQ(node, 0);
    KXSetSoNodeReferenceCB(nullptr, nullptr);
}

TEST(KXFields, whatCannotBeCreatedOrUsedGivesAnError)
{
    KXLoadLibrary("KXTestModules");
    EXPECT_FALSE(KXCreateModuleFromName("TestFailure"));
    EXPECT_FALSE(KXCreateModuleFromName("BaseOp"));
    EXPECT_FALSE(KXCreateModuleFromName("TestObject"));
    EXPECT_FALSE(KXCreateModuleFromName("IntField"));
    EXPECT_FALSE(KXCreateModuleFromName("NobodyKnowsThis"));
    EXPECT_FALSE(KXCreateModuleFromName(nullptr));
    EXPECT_EQ(KXLoadLibrary("NobodyHasThis"), 23);
    EXPECT_EQ(KXLoadLibrary("KXBase"), 0);
    KXModuleHandle module("TestFields");
    EXPECT_EQ(KXFieldSetIntValue(module.field("string"), 1), 29);
    EXPECT_EQ(KXFieldSetIntValue(nullptr, 1), 41);
    EXPECT_EQ(KXFieldSetIntValue(module.field("int"), 8), 0);
    EXPECT_EQ(module.value("int"), "8");
    EXPECT_FALSE(module.field("nowhere"));
    EXPECT_FALSE(KXModuleGetIndexedField(module.get(), -1));
    int value = 7;
    EXPECT_STREQ(KXFieldGetEnumName(module.field("enum"), 2, &value), "Deep Blue");
    EXPECT_EQ(value, 2);
    EXPECT_FALSE(KXFieldGetEnumName(module.field("enum"), 3, &value));
}
