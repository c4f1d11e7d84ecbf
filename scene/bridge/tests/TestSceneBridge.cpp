#include "sceneBridge.h"

#include "SceneText.h"

#include "kxUtilsAPI.h"

#include <gtest/gtest.h>

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/draggers/SoDragger.h>
#include <Inventor/engines/SoEngine.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/errors/SoReadError.h>
#include <Inventor/fields/SoMFString.h>
#include <Inventor/lists/SoFieldList.h>
#include <Inventor/lists/SoTypeList.h>
#include <Inventor/misc/SoChildList.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/SbTime.h>
#include <Inventor/SoDB.h>
#include <Inventor/SoPickedPoint.h>
#include <Inventor/SoPrimitiveVertex.h>

#include <algorithm>
#include <cstdlib>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>
#include <vector>

namespace {

/// Libraries ask for others before this file's own variables exist.
std::string& wantedLibraries()
{
    static std::string names;
    return names;
}

} // namespace

/// Takes the place of the system's, also for the scene graph.
__attribute__((visibility("default"))) void* dlopen(const char* name, int flags) noexcept
{
    wantedLibraries() += name ? name : "";
    return reinterpret_cast<decltype(&dlopen)>(dlsym(RTLD_NEXT, "dlopen"))(name, flags);
}

namespace {

class SceneBridge : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        InvInitInventor();
        // No timers but those of the tests.
        SoDB::setRealTimeInterval(SbTime::zero());
        SoDB::setDelaySensorTimeout(SbTime::zero());
    }

    ~SceneBridge() override
    {
        for (void* node : _nodes) {
            InvNodeUnref(node);
        }
    }

    /// A node that lives as long as the test.
    void* make(const char* type) { return keep(InvCreateNodeFromName(type)); }

    void* keep(void* node)
    {
        EXPECT_NE(node, nullptr);
        if (node) {
            InvNodeRef(node);
            _nodes.push_back(node);
        }
        return node;
    }

    static std::string printedBy(const std::function<void()>& action)
    {
        testing::internal::CaptureStdout();
        action();
        return testing::internal::GetCapturedStdout();
    }

private:
    std::vector<void*> _nodes;
};

} // namespace

TEST_F(SceneBridge, NodesAreMadeOfTypesByName)
{
    void* separator = make("SoSeparator");
    EXPECT_STREQ(InvNodeGetType(separator), "Separator");
    EXPECT_TRUE(InvNodeIsDerivedFrom(separator, "SoGroup"));
    EXPECT_TRUE(InvNodeIsDerivedFrom(separator, "Separator"));
    EXPECT_FALSE(InvNodeIsDerivedFrom(separator, "SoMaterial"));
    EXPECT_FALSE(InvNodeIsDerivedFrom(separator, "NoSuchType"));
    EXPECT_STREQ(InvNodeGetType(make("SoKXTransform")), "SoKXTransform");

    for (const char* type : {"NoSuchType", "SoShape", ""}) {
        const std::string message = printedBy([&] { EXPECT_EQ(InvCreateNodeFromName(type), nullptr); });
        EXPECT_NE(message.find(std::string("SceneBridge: ")), std::string::npos) << type;
    }
}

TEST_F(SceneBridge, FieldValuesTravelAsText)
{
    void* text = make("SoText2");
    void* cone = make("SoCone");
    void* info = make("SoInfo");
    void* height = InvNodeGetField(cone, "height");

    InvFieldSetValue(height, "0.5");
    EXPECT_EQ(textOfField(height), "0.5");
    EXPECT_EQ(InvFieldGetValueSize(height), 3);

    // Single strings are raw, in fields with many they are quoted.
    InvFieldSetValue(InvNodeGetField(info, "string"), "a\"b c");
    EXPECT_EQ(textOfField(InvNodeGetField(info, "string")), "a\"b c");
    EXPECT_EQ(InvSFStringSetValue(InvNodeGetField(text, "string"), "[ \"a b\", \"c\" ]"), 1);
    EXPECT_EQ(InvMFieldGetNumValues(InvNodeGetField(text, "string")), 2);
    EXPECT_EQ(InvSFStringSetValue(height, "3"), 0);

    InvFieldSetValue(height, "0.125");
    char buffer[6] = "zzzzz";
    EXPECT_EQ(InvFieldGetValue(height, buffer, 4), 6);
    EXPECT_STREQ(buffer, "0.12z") << "a full buffer is not terminated";

    InvFieldSetIgnored(height, 1);
    InvFieldSetValue(height, "7");
    EXPECT_TRUE(InvFieldIsIgnored(height));
    EXPECT_EQ(InvSFFloatFieldGetValue(height), 7);
}

TEST_F(SceneBridge, TextsWithBackslashesAndQuotesComeBack)
{
    const std::vector<std::vector<const char*>> cases = {
        {"C:\\"}, {"\\\\"}, {"a\\", "b\\"}, {"a\\", "b\""}, {"\\", "b", ""}, {"say \"x\", \"y\""}, {"a\\\"b", "c\\d"}};
    for (const auto& texts : cases) {
        auto* const field = static_cast<SoMFString*>(InvNodeGetField(make("SoText2"), "string"));
        field->setNum(int(texts.size()));
        field->setValues(0, int(texts.size()), const_cast<const char**>(texts.data()));
        auto* const other = static_cast<SoMFString*>(InvNodeGetField(make("SoText2"), "string"));
        InvFieldSetValue(other, textOfField(field).c_str());
        EXPECT_TRUE(*other == *field) << textOfField(field);
    }
}

TEST_F(SceneBridge, AManipulatorKeepsWhatItIsTold)
{
    const std::pair<const char*, const char*> fields[] = {
        {"center", "3 2 1"}, {"rotation", "0 0 1  1.5"}, {"scaleFactor", "1 2 1"}, {"translation", "1 2 3"}};
    void* manipulator = make("SoCenterballManip");
    for (const auto& [name, value] : fields) {
        EXPECT_EQ(InvNodeSetFieldValue(manipulator, name, value), 1);
    }
    InvSensorManagerProcessDelayQueue(1);
    for (const auto& [name, value] : fields) {
        EXPECT_EQ(textOfField(InvNodeGetField(manipulator, name)), value);
    }
}

TEST_F(SceneBridge, TextThatDoesNotParseIsReportedAndRefused)
{
    void* cone = make("SoCone");
    const std::function<void()> calls[] = {
        [&] { EXPECT_EQ(InvNodeSetFieldValue(cone, "height", "tall"), 0); },
        [&] { InvFieldSetValue(InvNodeGetField(cone, "height"), "tall"); },
        [&] { EXPECT_EQ(InvNodeSetValues(cone, "height tall"), 0); },
        [&] { EXPECT_EQ(InvCreateSceneFromString("#Inventor V2.1 ascii\nCone { height tall }"), nullptr); },
    };
    for (const auto& call : calls) {
        EXPECT_NE(printedBy(call), "");
        EXPECT_EQ(textOfField(InvNodeGetField(cone, "height")), "2");
    }

    // The scene graph would take these and crash.
    void* attribute = make("SoVertexAttribute");
    printedBy([&] {
        EXPECT_EQ(InvNodeSetFieldValue(make("SoTimeCounter"), "step", "0"), 0);
        EXPECT_EQ(InvNodeSetFieldValue(attribute, "typeName", "tall"), 0);
        EXPECT_EQ(InvNodeSetFieldValue(make("SoNodeKitListPart"), "containerNode", "NULL"), 0);
    });
    EXPECT_EQ(InvNodeSetFieldValue(make("SoTimeCounter"), "step", "2"), 1);
    EXPECT_EQ(InvNodeSetFieldValue(attribute, "typeName", "MFVec3f"), 1);
    EXPECT_NE(InvNodeGetField(attribute, "values"), nullptr);
    printedBy([&] { EXPECT_EQ(InvNodeSetFieldValue(attribute, "typeName", "MFFloat"), 0); });

    EXPECT_EQ(
        printedBy([&] { EXPECT_EQ(InvNodeSetFieldValue(cone, "width", "1"), 0); }),
        "SceneBridge: wrong field index! width\n");
    EXPECT_EQ(
        printedBy([&] { EXPECT_EQ(InvNodeGetField(cone, "width"), nullptr); }),
        "SceneBridge: wrong field from node: width\n");
}

TEST_F(SceneBridge, ARefusedTextLeavesTheValue)
{
    const struct
    {
        const char* type;
        const char* field;
        const char* value;
        const char* typed;
        const char* expected;
    } cases[] = {
        {"SoCoordinate3", "point", "[ 1 2 3, 4 5 6 ]", "1 2 x", nullptr},
        {"SoCoordinate3", "point", "[ 1 2 3, 4 5 6 ]", "1 2 3 4", nullptr},
        {"SoCoordinate3", "point", "[ 1 2 3, 4 5 6 ]", "", "[  ]"},
        {"SoTranslation", "translation", "1 2 3", "4 5", nullptr},
        {"SoCone", "height", "1.5", "2,5", nullptr},
        {"SoDrawStyle", "style", "LINES", "POINTS x", nullptr},
        {"SoDrawStyle", "style", "LINES", "POINTS", "POINTS"},
        {"SoCone", "parts", "SIDES", "(SIDES | TOP)", nullptr},
        {"SoText2", "string", "\"a\"", "\"b\" c", nullptr},
        {"SoText2", "string", "\"a\"", "Patient left side", "\"Patient left side\""},
        {"SoText2", "string", "\"a\"", "#1", "\"#1\""},
        {"SoFont", "name", "Arial", "DejaVu Sans", "\"DejaVu Sans\""},
    };
    for (const auto& row : cases) {
        void* field = InvNodeGetField(make(row.type), row.field);
        InvFieldSetValue(field, row.value);
        const std::string before = textOfField(field);
        int changes = 0;
        void* sensor = InvCreateFieldSensor(&changes, [](void* count, void*) { ++*static_cast<int*>(count); }, 0);
        InvFieldSensorAttach(sensor, field);
        const std::string message = printedBy([&] { InvFieldSetValue(field, row.typed); });
        EXPECT_EQ(textOfField(field), row.expected ? row.expected : before) << row.typed;
        EXPECT_EQ(message.empty(), row.expected != nullptr) << row.typed;
        EXPECT_EQ(changes, 1) << "a panel must show the value again: " << row.typed;
        InvDeleteFieldSensor(sensor);
    }
}

TEST_F(SceneBridge, AllValuesOfANodeTravelTogether)
{
    void* cone = make("SoCone");
    EXPECT_EQ(InvNodeSetValues(cone, "height 3 bottomRadius 0.5"), 1);
    const int size = InvNodeGetValuesSize(cone);
    std::string text(size + 1, 'z');
    const std::string untouched = text;
    printedBy([&] { EXPECT_EQ(InvNodeGetValues(cone, text.data(), size), unsigned(size)); });
    EXPECT_EQ(text, untouched);
    InvNodeGetValues(cone, text.data(), size + 1);
    void* other = make("SoCone");
    EXPECT_EQ(InvNodeSetValues(other, text.c_str()), 1);
    EXPECT_EQ(InvSFFloatFieldGetValue(InvNodeGetField(other, "bottomRadius")), 0.5f);

    void* copy = keep(InvNodeCopy(cone));
    EXPECT_EQ(InvSFFloatFieldGetValue(InvNodeGetField(copy, "height")), 3);
    InvNodeSync(cone, other);
    InvNodeSetFieldValue(cone, "height", "4");
    EXPECT_EQ(InvSFFloatFieldGetValue(InvNodeGetField(other, "height")), 4);
    EXPECT_EQ(InvSFFloatFieldGetValue(InvNodeGetField(copy, "height")), 3);
}

TEST_F(SceneBridge, TypedValuesComeBackAsSet)
{
    void* camera = make("SoPerspectiveCamera");
    const float turn[4] = {0, 1, 0, 0.5f};
    InvSFRotationSetValue(InvNodeGetField(camera, "orientation"), turn);
    float values[4];
    InvSFRotationGetValue(InvNodeGetField(camera, "orientation"), values);
    for (int i = 0; i < 4; ++i) {
        EXPECT_NEAR(values[i], turn[i], 1e-6);
    }

    void* plane = InvNodeGetField(make("SoClipPlane"), "plane");
    const float cut[4] = {0, 0, 1, -3};
    InvSFPlaneSetValue(plane, cut);
    InvSFPlaneGetValue(plane, values);
    EXPECT_EQ(std::vector<float>(values, values + 4), std::vector<float>(cut, cut + 4));

    void* coordinates = InvNodeGetField(make("SoCoordinate3"), "point");
    InvMFieldSetNum(coordinates, 3);
    void* vectors = InvMFVec3fStartEditing(coordinates);
    const float point[3] = {1, 2, 3};
    InvSbVec3fSetValue(vectors, 2, point);
    InvMFVec3fFinishEditing(coordinates);
    char text[6];
    EXPECT_EQ(InvMFieldGetValue(coordinates, 2, text, sizeof text), 6u);
    EXPECT_STREQ(text, "1 2 3");
    EXPECT_EQ(InvMFieldSetValue(coordinates, 4, "4 5 6"), 1);
    EXPECT_EQ(InvMFieldGetNumValues(coordinates), 5);

    int value = -1;
    void* side = InvNodeGetField(make("SoFaceSet"), "numVertices");
    EXPECT_STREQ(InvFieldGetType(side), "MFInt32");
    void* drawStyle = InvNodeGetField(make("SoDrawStyle"), "style");
    ASSERT_EQ(InvFieldGetNumEnums(drawStyle), 4);
    EXPECT_STREQ(InvFieldGetEnumName(drawStyle, 1, &value), "LINES");
    EXPECT_EQ(value, 1);
}

TEST_F(SceneBridge, NamesAreMadeValid)
{
    const std::pair<const char*, const char*> cases[] = {
        {"cone1", "cone1"}, {"my cone", "my_cone"}, {"1st", "_1st"}, {" x", "__x"}, {"", "_"}, {"a.b", "a_b"},
    };
    void* node = make("SoCone");
    for (const auto& [given, expected] : cases) {
        InvBaseSetName(node, given);
        EXPECT_STREQ(InvNodeGetName(node), expected) << given;
    }
}

TEST_F(SceneBridge, GroupsAreEdited)
{
    void* group = make("SoGroup");
    void* a = make("SoCone");
    void* b = make("SoCube");
    void* c = make("SoSphere");
    InvGroupAddChild(group, a);
    InvGroupInsertChild(group, b, 0);
    InvGroupReplaceChild(group, c, 1);
    ASSERT_EQ(InvGroupGetNumChildren(group), 2);
    EXPECT_EQ(InvGroupGetChildAtIndex(group, 0), b);
    EXPECT_EQ(InvGroupGetChildAtIndex(group, 1), c);
    InvGroupRemoveChild(group, a);
    InvGroupRemoveChild(group, b);
    EXPECT_EQ(InvGroupGetNumChildren(group), 1);
    for (int index : {-1, 1}) {
        const std::string message = printedBy([&] {
            EXPECT_EQ(InvGroupGetChildAtIndex(group, index), nullptr);
            InvGroupRemoveChildAtIndex(group, index);
            InvGroupReplaceChild(group, a, index);
        });
        EXPECT_EQ(std::count(message.begin(), message.end(), '\n'), 3);
    }
}

TEST_F(SceneBridge, AGroupHoldsNeitherItselfNorEngines)
{
    void* outer = make("SoGroup");
    void* inner = make("SoGroup");
    InvGroupAddChild(outer, inner);
    InvGroupAddChild(inner, outer);
    InvGroupInsertChild(inner, inner, 0);
    InvGroupAddChild(inner, make("SoCone"));
    InvGroupReplaceChild(inner, make("SoCalculator"), 2);
    ASSERT_EQ(InvGroupGetNumChildren(inner), 3);
    for (int i = 0; i < 3; ++i) {
        EXPECT_STREQ(InvNodeGetType(InvGroupGetChildAtIndex(inner, i)), "SoDummy");
    }

    void* texture = make("SoSceneTexture2");
    InvGroupAddChild(inner, texture);
    InvNodeFieldSetNodePointer(InvNodeGetField(texture, "scene"), outer);
    EXPECT_EQ(InvNodeFieldGetNodePointer(InvNodeGetField(texture, "scene")), nullptr);
}

TEST_F(SceneBridge, AKitShowsItsSuitableParts)
{
    void* kit = make("SoShapeKit");
    const auto width = [kit] {
        SoGetBoundingBoxAction box(SbViewportRegion(100, 100));
        box.apply(static_cast<SoNode*>(kit));
        return box.getBoundingBox().getMax()[0] * 2;
    };
    void* part = InvNodeGetField(kit, "shape");
    void* own = InvNodeFieldGetNodePointer(part);
    void* material = InvCreateNodeFromName("SoMaterial");
    EXPECT_NE(printedBy([&] { InvNodeFieldSetNodePointer(part, material); }), "");
    EXPECT_EQ(InvNodeFieldGetNodePointer(part), own);
    // The refusal left it to us.
    EXPECT_STREQ(InvNodeGetType(keep(material)), "Material");

    void* cube = make("SoCube");
    InvFieldSetValue(InvNodeGetField(cube, "width"), "6");
    InvNodeFieldSetNodePointer(part, cube);
    EXPECT_EQ(InvNodeFieldGetNodePointer(part), cube);
    EXPECT_EQ(width(), 6);
    InvNodeFieldSetNodePointer(part, nullptr);
    EXPECT_EQ(width(), 2);

    // Other parts hang on this one.
    void* top = InvNodeGetField(kit, "topSeparator");
    void* separator = make("SoSeparator");
    EXPECT_NE(printedBy([&] { InvNodeFieldSetNodePointer(top, separator); }), "");
    InvNodeFieldSetNodePointer(top, nullptr);
    EXPECT_EQ(width(), 2);
}

TEST_F(SceneBridge, EnginesFeedFields)
{
    void* engine = make("SoCalculator");
    void* cone = make("SoCone");
    void* output = InvEngineGetOutput(engine, "oa");
    EXPECT_STREQ(InvOutputGetType(output), "MFFloat");
    EXPECT_STREQ(InvEngineGetOutputName(engine, output), "oa");
    bool found = false;
    for (int i = 0; i < InvEngineGetNumOutputs(engine); ++i) {
        found |= InvEngineGetIndexedOutput(engine, i) == output &&
                 std::string(InvEngineGetIndexedOutputName(engine, i)) == "oa";
    }
    EXPECT_TRUE(found);

    void* height = InvNodeGetField(cone, "height");
    EXPECT_EQ(InvFieldConnectFromEngineOutput(height, output), 1);
    InvNodeSetFieldValue(engine, "expression", "\"oa = a + 1\"");
    InvNodeSetFieldValue(engine, "a", "2");
    EXPECT_EQ(InvSFFloatFieldGetValue(height), 3);
    InvFieldDisconnect(height);
    InvNodeSetFieldValue(engine, "a", "5");
    EXPECT_EQ(InvSFFloatFieldGetValue(height), 3);
}

TEST_F(SceneBridge, SensorsFireByPriority)
{
    void* height = InvNodeGetField(make("SoCone"), "height");
    std::string fired;
    struct Watcher
    {
        std::string* log;
        char name;
    };
    Watcher atOnce{&fired, 'a'};
    Watcher later{&fired, 'b'};
    const auto callback = [](void* user, void* sensor) {
        EXPECT_NE(InvFieldSensorGetField(sensor), nullptr);
        *static_cast<Watcher*>(user)->log += static_cast<Watcher*>(user)->name;
    };
    void* first = InvCreateFieldSensor(&atOnce, callback, 0);
    void* second = InvCreateFieldSensor(&later, callback, 100);
    EXPECT_EQ(InvFieldSensorGetPriority(second), 100u);
    InvFieldSensorAttach(first, height);
    InvFieldSensorAttach(second, height);
    InvSensorManagerProcessDelayQueue(0);
    EXPECT_EQ(fired, "") << "attaching fires nothing";

    InvFieldSetValue(height, "3");
    EXPECT_EQ(fired, "a");
    EXPECT_TRUE(InvSensorManagerIsDelaySensorPending());
    InvSensorManagerProcessDelayQueue(0);
    EXPECT_EQ(fired, "ab");

    InvFieldSensorDetach(first);
    InvDeleteFieldSensor(second);
    InvFieldTouch(height);
    InvSensorManagerProcessDelayQueue(0);
    EXPECT_EQ(fired, "ab");
    InvDeleteFieldSensor(first);
}

TEST_F(SceneBridge, TimersAreDueAfterTheirInterval)
{
    double left = 1;
    EXPECT_EQ(InvSensorManagerIsTimerSensorPending(&left), 0);
    EXPECT_EQ(left, 0);

    void* timer = InvCreateTimerSensor(nullptr, [](void*, void*) {});
    InvTimerSensorSetInterval(timer, 100, 500000);
    InvTimerSensorSchedule(timer);
    EXPECT_EQ(InvSensorManagerIsTimerSensorPending(&left), 1);
    EXPECT_GT(left, 0);
    EXPECT_LE(left, 100.5);
    InvDeleteTimerSensor(timer);
    EXPECT_EQ(InvSensorManagerIsTimerSensorPending(&left), 0);

    SoDB::setDelaySensorTimeout(SbTime(1, 500000));
    EXPECT_EQ(InvSensorManagerGetDelaySensorTimeout(), 1500);
    SoDB::setDelaySensorTimeout(SbTime::zero());
}

TEST_F(SceneBridge, MessagesOfTheSceneGraphReachTheKernelUtilities)
{
    static std::vector<int> types;
    types.clear();
    KXSetMessageCB(
        nullptr, [](void*, int, KXMessageType type, const char*, int, const char**) { types.push_back(type); });
    SoDebugError::post("here", "error");
    SoDebugError::postWarning("here", "warning");
    SoDebugError::postInfo("here", "info");
    setenv("TARN_INVENTOR_PRINTS_OFF", "1", 1);
    SoDebugError::post("here", "not seen");
    setenv("TARN_INVENTOR_PRINTS_OFF", "0", 1);
    SoDebugError::post("here", "seen");
    unsetenv("TARN_INVENTOR_PRINTS_OFF");
    KXSetMessageCB(nullptr, nullptr);
    EXPECT_EQ(types, std::vector<int>({KX_ERROR, KX_WARNING, KX_OTHER, KX_ERROR}));
}

TEST_F(SceneBridge, NullHandlesGiveAMessage)
{
    char buffer[8];
    float floats[4] = {};
    size_t size = 0;
    int number = 0;
    void* sensor = nullptr;
    void* node = make("SoCone");
    const std::function<void()> calls[] = {
        [&] { EXPECT_EQ(InvLoadLibrary(nullptr), 0); },
        [&] { EXPECT_EQ(InvCreateSceneFromFile(nullptr), nullptr); },
        [&] { EXPECT_EQ(InvCreateSceneFromString(nullptr), nullptr); },
        [&] { EXPECT_EQ(InvCreateSceneFromBuffer(nullptr, 8), nullptr); },
        [&] { InvWriteActionUseBuffer(nullptr); },
        [&] { InvWriteActionApplyNode(nullptr, node); },
        [&] { EXPECT_EQ(InvWriteActionGetBuffer(nullptr, &size), nullptr); },
        [&] { InvDeleteWriteAction(nullptr); },
        [&] { EXPECT_EQ(InvCreateNodeFromName(nullptr), nullptr); },
        [&] { InvNodeRef(nullptr); },
        [&] { InvNodeUnref(nullptr); },
        [&] { InvNodeEnableNotify(nullptr); },
        [&] { InvNodeDisableNotify(nullptr); },
        [&] { EXPECT_EQ(InvNodeIsOverride(nullptr), 0); },
        [&] { InvNodeSetOverride(nullptr, 1); },
        [&] { EXPECT_STREQ(InvNodeGetName(nullptr), ""); },
        [&] { InvBaseSetName(nullptr, "a"); },
        [&] { EXPECT_EQ(InvNodeCopy(nullptr), nullptr); },
        [&] { InvNodeSync(nullptr, node); },
        [&] { InvNodeSync(node, nullptr); },
        [&] { EXPECT_EQ(InvNodeGetNumFields(nullptr), 0); },
        [&] { EXPECT_EQ(InvNodeGetIndexedField(nullptr, 0), nullptr); },
        [&] { EXPECT_EQ(InvNodeGetField(nullptr, "height"), nullptr); },
        [&] { EXPECT_EQ(InvNodeGetField(node, nullptr), nullptr); },
        [&] { EXPECT_EQ(InvNodeGetFieldName(node, nullptr), nullptr); },
        [&] { EXPECT_EQ(InvNodeGetIndexedFieldName(nullptr, 0), nullptr); },
        [&] { EXPECT_EQ(InvNodeSetFieldValue(nullptr, "height", "1"), 0); },
        [&] { EXPECT_EQ(InvNodeSetFieldValue(node, "height", nullptr), 0); },
        [&] { EXPECT_EQ(InvNodeGetFieldValue(nullptr, "height", buffer, 8), 0); },
        [&] { InvNodeSetIndexedFieldValue(nullptr, 0, "1"); },
        [&] { EXPECT_EQ(InvNodeGetValuesSize(nullptr), 0); },
        [&] { EXPECT_EQ(InvNodeGetValues(nullptr, buffer, 8), 0u); },
        [&] { EXPECT_EQ(InvNodeSetValues(nullptr, "height 1"), 0); },
        [&] { EXPECT_STREQ(InvFieldGetType(nullptr), ""); },
        [&] { EXPECT_EQ(InvFieldGetValueSize(nullptr), 0); },
        [&] { EXPECT_EQ(InvFieldGetValue(nullptr, buffer, 8), 0); },
        [&] { EXPECT_EQ(InvSFStringSetValue(nullptr, "a"), 0); },
        [&] { EXPECT_EQ(InvFieldIsIgnored(nullptr), 0); },
        [&] { InvFieldSetIgnored(nullptr, 1); },
        [&] { InvFieldTouch(nullptr); },
        [&] { EXPECT_EQ(InvFieldGetNumEnums(nullptr), 0); },
        [&] { EXPECT_STREQ(InvFieldGetEnumName(nullptr, 0, &number), ""); },
        [&] { EXPECT_EQ(InvNodeFieldGetNodePointer(nullptr), nullptr); },
        [&] { InvNodeFieldSetNodePointer(nullptr, node); },
        [&] { EXPECT_EQ(InvSFKXBaseGetPtr(nullptr), nullptr); },
        [&] { EXPECT_EQ(InvSFKXConnectorGetPtr(nullptr), nullptr); },
        [&] { EXPECT_EQ(InvSFFloatFieldGetValue(nullptr), 0); },
        [&] { InvSFFloatFieldSetValue(nullptr, 1); },
        [&] { InvSFVec3fGetValue(nullptr, floats); },
        [&] { InvSFVec3fSetValue(nullptr, floats); },
        [&] { InvSFRotationGetValue(nullptr, floats); },
        [&] { InvSFPlaneSetValue(nullptr, floats); },
        [&] { EXPECT_EQ(InvMFieldGetNumValues(nullptr), 0); },
        [&] { InvMFieldSetNum(nullptr, 1); },
        [&] { EXPECT_EQ(InvMFieldSetValue(nullptr, 0, "1"), 0); },
        [&] { EXPECT_EQ(InvMFieldGetValueSize(nullptr, 0), 0); },
        [&] { EXPECT_EQ(InvMFieldGetValue(nullptr, 0, buffer, 8), 0u); },
        [&] { EXPECT_EQ(InvMFVec3fStartEditing(nullptr), nullptr); },
        [&] { InvMFVec3fFinishEditing(nullptr); },
        [&] { InvSbVec3fSetValue(nullptr, 0, floats); },
        [&] { InvGroupAddChild(nullptr, node); },
        [&] { InvGroupInsertChild(nullptr, node, 0); },
        [&] { InvGroupReplaceChild(nullptr, node, 0); },
        [&] { InvGroupRemoveChild(nullptr, node); },
        [&] { InvGroupRemoveChildAtIndex(nullptr, 0); },
        [&] { InvGroupRemoveAllChildren(nullptr); },
        [&] { EXPECT_EQ(InvGroupGetChildAtIndex(nullptr, 0), nullptr); },
        [&] { EXPECT_EQ(InvGroupGetNumChildren(nullptr), 0); },
        [&] { EXPECT_EQ(InvEngineGetOutput(nullptr, "a"), nullptr); },
        [&] { EXPECT_EQ(InvEngineGetNumOutputs(nullptr), 0); },
        [&] { EXPECT_EQ(InvEngineGetIndexedOutput(nullptr, 0), nullptr); },
        [&] { EXPECT_STREQ(InvEngineGetOutputName(nullptr, nullptr), ""); },
        [&] { EXPECT_STREQ(InvEngineGetIndexedOutputName(nullptr, 0), ""); },
        [&] { EXPECT_STREQ(InvOutputGetType(nullptr), ""); },
        [&] { EXPECT_EQ(InvDBCreateGlobalField(nullptr, "SFFloat"), nullptr); },
        [&] { EXPECT_EQ(InvDBCreateGlobalField("a", "NoSuchType"), nullptr); },
        [&] { EXPECT_EQ(InvDBGetGlobalField(nullptr), nullptr); },
        [&] { EXPECT_EQ(InvCreateFieldSensor(nullptr, nullptr, 0), nullptr); },
        [&] { InvFieldSensorAttach(sensor, nullptr); },
        [&] { InvFieldSensorDetach(sensor); },
        [&] { InvFieldSensorSetPriority(sensor, 1); },
        [&] { EXPECT_EQ(InvFieldSensorGetPriority(sensor), 0u); },
        [&] { EXPECT_EQ(InvFieldSensorGetField(sensor), nullptr); },
        [&] { EXPECT_EQ(InvFieldConnectFrom(nullptr, nullptr), 0); },
        [&] { EXPECT_EQ(InvFieldConnectFromEngineOutput(nullptr, nullptr), 0); },
        [&] { InvFieldDisconnect(nullptr); },
        [&] { InvKXImageFieldConnectFromKX(nullptr, nullptr); },
        [&] { InvKXImageFieldDisconnectFromKX(nullptr); },
        [&] { EXPECT_EQ(InvCreateTimerSensor(nullptr, nullptr), nullptr); },
        [&] { InvTimerSensorSetInterval(nullptr, 1, 0); },
        [&] { InvTimerSensorSchedule(nullptr); },
        [&] { InvTimerSensorUnschedule(nullptr); },
        [&] { InvDeleteTimerSensor(nullptr); },
    };
    int index = 0;
    for (const auto& call : calls) {
        const std::string message = printedBy(call);
        EXPECT_EQ(std::count(message.begin(), message.end(), '\n'), 1) << "call " << index << ": " << message;
        ++index;
    }

    EXPECT_STREQ(InvNodeGetType(nullptr), "");
    EXPECT_EQ(InvNodeIsDerivedFrom(nullptr, "SoNode"), 0);
    InvNodeSetName(nullptr, "a");
    InvFieldSetValue(nullptr, "1");
    InvDeleteFieldSensor(nullptr);
}

TEST_F(SceneBridge, UnreadableFilesAreReported)
{
    // The scene graph's own message comes first.
    const auto lastLineOf = [](const std::string& text) {
        const size_t start = text.rfind('\n', text.size() - 2);
        return text.substr(start == std::string::npos ? 0 : start + 1);
    };
    EXPECT_EQ(
        lastLineOf(printedBy([] { EXPECT_EQ(InvCreateSceneFromFile("/no/such/file.iv"), nullptr); })),
        "SceneBridge: Could not open file /no/such/file.iv\n");

    const std::string file = testing::TempDir() + "noscene.iv";
    std::ofstream(file) << "This is no scene.\n";
    EXPECT_EQ(
        lastLineOf(printedBy([&] { EXPECT_EQ(InvCreateSceneFromFile(file.c_str()), nullptr); })),
        "SceneBridge: bad file format " + file + "\n");

    const std::string cube = testing::TempDir() + "cube.iv";
    std::ofstream(cube) << "#Inventor V2.1 ascii\nCube {}";
    for (const auto& [type, field] : {std::pair{"SoFile", "name"}, std::pair{"SoVRMLInline", "url"}}) {
        void* node = make(type);
        for (const std::string& name : {cube, std::string(), cube, std::string("/no/such/file.iv"), cube, file}) {
            printedBy([&] { InvNodeSetFieldValue(node, field, name.c_str()); });
            EXPECT_EQ(static_cast<SoNode*>(node)->getChildren()->getLength(), name == cube) << type << ' ' << name;
        }
    }
    std::filesystem::remove(cube);
    std::filesystem::remove(file);

    EXPECT_EQ(
        printedBy([] { EXPECT_EQ(InvLoadLibrary("libNoSuchLibrary.so"), 0); }),
        "InvLoadLibrary(libNoSuchLibrary.so) failed!\n");
}

TEST_F(SceneBridge, ShapesThatDontFitTheirPointsDrawNothing)
{
    // Without the guard most of these end the process or never end themselves.
    const std::pair<const char*, int> cases[] = {
        {"FaceSet { numVertices 4 }", 2},
        {"FaceSet { numVertices [ 3, -1 ] }", 0},
        {"FaceSet { numVertices 2000000000 }", 0},
        {"FaceSet { startIndex 100 }", 0},
        {"TriangleStripSet {}", 4},
        {"TriangleStripSet { startIndex 4 }", 0},
        {"TriangleStripSet { startIndex -1 }", 0},
        {"LineSet { numVertices [ 2, 2000000000 ] }", 0},
        {"MarkerSet { markerIndex [] }", 0},
        {"QuadMesh { verticesPerColumn 2 verticesPerRow 3 }", 4},
        {"QuadMesh { verticesPerColumn 20000 verticesPerRow 3 }", 0},
        {"IndexedFaceSet { coordIndex [ 0, 1, 2, -1 ] }", 1},
        {"IndexedFaceSet { coordIndex [ 0, 1, 2000000000, -1 ] }", 0},
        {"IndexedFaceSet { vertexProperty VertexProperty { vertex [ 0 0 0, 1 0 0 ] } coordIndex [ 0, 1, 2, -1 ] }", 0},
        {"VRMLIndexedFaceSet { coordIndex [ 0, 1, 2, -1 ] }", 0},
        {"VRMLIndexedFaceSet { coord VRMLCoordinate { point [ 0 0 0, 1 0 0, 1 1 0 ] } coordIndex [ 0, 1, 2, -1 ] "
         "normal VRMLNormal { vector 0 0 1 } normalIndex [ 0, 0, 90000000, -1 ] }",
         0},
        {"NurbsCurve { numControlPoints 3 }", 0},
        {"TextureUnit { unit -5 } Texture2 { image 1 1 1 0 } Cube {}", 12},
        {"NurbsSurface { numUControlPoints 100 numVControlPoints 2 uKnotVector 0 }", 0},
        {"FaceSet { vertexProperty Font {} }", 0},
        {"VertexProperty { texCoord [ 0 0 ] textureUnit [] } Cube {}", 12},
        {"VRMLText { fontStyle Font {} } Cube {}", 12},
        {"VRMLText { string \"\" } Cube {}", 12},
        {"VRMLElevationGrid { xDimension 30000 zDimension 30000 height 1 }", 0},
        {"ShapeKit { shape Font {} }", 12},
        {"Translate1Dragger { translatorSwitch Cube {} translator Separator { Cube {} } feedback Separator {} }", 12},
    };
    for (const auto& [shape, triangles] : cases) {
        const std::string text = "#Inventor V2.1 ascii\nSeparator { Coordinate3 { point [ 0 0 0, 1 0 0, 1 1 0, 0 1 0, "
                                 "-1 0 0, 0 -1 0 ] } " +
                                 std::string(shape) + " }";
        auto* scene = static_cast<SoNode*>(keep(InvCreateSceneFromString(text.c_str())));
        int count = 0;
        SoCallbackAction action;
        action.addTriangleCallback(
            SoNode::getClassTypeId(),
            [](void* sum, SoCallbackAction*, const SoPrimitiveVertex*, const SoPrimitiveVertex*,
               const SoPrimitiveVertex*) { ++*static_cast<int*>(sum); },
            &count);
        action.apply(scene);
        SoGetBoundingBoxAction(SbViewportRegion(100, 100)).apply(scene);
        EXPECT_EQ(count, triangles) << shape;
    }
}

TEST_F(SceneBridge, LinesAndMarkersLeaveOutIndicesWithoutPoints)
{
    struct Case
    {
        const char* shape;
        int lines;
        int points;
    };
    const Case cases[] = {
        {"IndexedLineSet { coordIndex [ -1, 1, 2, -1, -1, 0, 1 ] }", 2, 0},
        {"IndexedLineSet { coordIndex [ 0, 1, 2, -1, 1, -2000000000 ] }", 3, 0},
        {"IndexedMarkerSet { coordIndex [ 0, 1, 2, -1 ] }", 0, 3},
        {"IndexedMarkerSet { coordIndex [ 2, -2000000000, 1 ] markerIndex 5 }", 0, 2},
    };
    for (const Case& wanted : cases) {
        const std::string text = "#Inventor V2.1 ascii\nSeparator { Coordinate3 { point [ 1 0 0, 1 1 0, 1 0 1 ] } " +
                                 std::string(wanted.shape) + " }";
        struct Count
        {
            int lines = 0;
            int points = 0;
            bool areFromTheList = true;
            void check(const SoPrimitiveVertex* vertex) { areFromTheList &= vertex->getPoint()[0] == 1; }
        } count;
        SoCallbackAction action;
        action.addLineSegmentCallback(
            SoNode::getClassTypeId(),
            [](void* result, SoCallbackAction*, const SoPrimitiveVertex* first, const SoPrimitiveVertex* second) {
                auto* sum = static_cast<Count*>(result);
                ++sum->lines;
                sum->check(first);
                sum->check(second);
            },
            &count);
        action.addPointCallback(
            SoNode::getClassTypeId(),
            [](void* result, SoCallbackAction*, const SoPrimitiveVertex* point) {
                ++static_cast<Count*>(result)->points;
                static_cast<Count*>(result)->check(point);
            },
            &count);
        action.apply(static_cast<SoNode*>(keep(InvCreateSceneFromString(text.c_str()))));
        EXPECT_EQ(count.lines, wanted.lines) << wanted.shape;
        EXPECT_EQ(count.points, wanted.points) << wanted.shape;
        EXPECT_TRUE(count.areFromTheList) << wanted.shape;
    }
}

TEST_F(SceneBridge, EnginesLiveWithoutValues)
{
    SoTypeList types;
    SoType::getAllDerivedFrom(SoEngine::getClassTypeId(), types);
    for (int i = 0; i < types.getLength(); ++i) {
        if (!types[i].canCreateInstance()) {
            continue;
        }
        auto* engine = static_cast<SoEngine*>(make(types[i].getName().getString()));
        SoFieldList inputs;
        engine->getFields(inputs);
        for (int input = 0; input < inputs.getLength(); ++input) {
            if (inputs[input]->isOfType(SoMField::getClassTypeId())) {
                InvMFieldSetNum(inputs[input], 0);
                engine->evaluateWrapper();
            }
        }
    }
    EXPECT_GT(types.getLength(), 20);
}

TEST_F(SceneBridge, ShapesAreDrawnWithoutValuesForEachVertex)
{
    // Without the guard the first ones end the process. The others have more indices than their binding asks for.
    const char* const cases[] = {
        "Normal { vector 0 0 1 } IndexedFaceSet { coordIndex [ 0, 1, 2, -1 ] normalIndex 90000000 }",
        "Normal { vector 0 0 1 } IndexedFaceSet { coordIndex [ 0, 1, 2, -1 ] normalIndex [ 0, 0, 90000000, -1 ] }",
        "TextureCoordinate2 { point 0 0 } IndexedFaceSet { coordIndex [ 0, 1, 2 ] textureCoordIndex 90000000 }",
        "Coordinate4 { point [ 0 0 0 1, 2 0 0 2, 1 1 0 1 ] } IndexedFaceSet { coordIndex [ 0, 1, 2, -1 ] }",
        "Normal { vector 0 0 1 } NormalBinding { value OVERALL } "
        "IndexedFaceSet { coordIndex [ 0, 1, 2, -1 ] normalIndex [ 0, 1, 2, -1 ] }",
        "MaterialBinding { value PER_FACE_INDEXED } IndexedFaceSet { coordIndex [ 0, 1, 2, -1 ] }",
        "Normal { vector 0 0 1 } NormalBinding { value PER_FACE } "
        "IndexedFaceSet { coordIndex [ 0, 1, 2, -1 ] normalIndex [ 0, 1, 2, -1 ] }",
    };
    for (const char* shape : cases) {
        const std::string text = "#Inventor V2.1 ascii\nSeparator { Coordinate3 { point [ 0 0 0, 1 0 0, 1 1 0 ] } " +
                                 std::string(shape) + " }";
        auto* scene = static_cast<SoNode*>(keep(InvCreateSceneFromString(text.c_str())));
        std::vector<SbVec3f> normals;
        SoCallbackAction action;
        action.addTriangleCallback(
            SoNode::getClassTypeId(),
            [](void* result, SoCallbackAction*, const SoPrimitiveVertex* first, const SoPrimitiveVertex* second,
               const SoPrimitiveVertex* third) {
                for (const SoPrimitiveVertex* vertex : {first, second, third}) {
                    static_cast<std::vector<SbVec3f>*>(result)->push_back(vertex->getNormal());
                }
            },
            &normals);
        action.apply(scene);
        EXPECT_EQ(normals, std::vector<SbVec3f>(3, SbVec3f(0, 0, 1))) << shape;
    }
}

TEST_F(SceneBridge, ShapesFollowPointsWithFourCoordinates)
{
    for (const std::string shape :
         {"IndexedFaceSet { coordIndex [ 0, 1, 3, 2 ] }", "QuadMesh { verticesPerRow 2 verticesPerColumn 2 }"}) {
        const std::string text =
            "#Inventor V2.1 ascii\nSeparator { Coordinate4 { point [ 0 0 0 1, 1 0 0 1, 0 1 0 1, 1 1 0 1 ] } " + shape +
            " }";
        auto* scene = static_cast<SoSeparator*>(keep(InvCreateSceneFromString(text.c_str())));
        for (const int size : {1, 4, 2}) {
            const std::string point = "[ 0 0 0 1, " + std::to_string(size) + " 0 0 1, 0 1 0 1, 1 1 0 1 ]";
            InvNodeSetFieldValue(scene->getChild(0), "point", point.c_str());
            SoRayPickAction click(SbViewportRegion(100, 100));
            click.setRay(SbVec3f(0.2f, 0.2f, 1), SbVec3f(0, 0, -1));
            click.apply(scene);
            EXPECT_NE(click.getPickedPoint(), nullptr) << shape;
            SoGetBoundingBoxAction box(SbViewportRegion(100, 100));
            box.apply(scene);
            EXPECT_EQ(box.getBoundingBox().getMax()[0], float(size)) << shape;
        }
    }
}

TEST_F(SceneBridge, DraggersFromFilesAreWhereTheirFieldsSay)
{
    for (const std::string type : {"Translate1Dragger", "HandleBoxDragger", "JackDragger"}) {
        const std::string text = "#Inventor V2.1 ascii\n" + type + " { translation 1 0 0 }";
        auto* dragger = static_cast<SoDragger*>(keep(InvCreateSceneFromString(text.c_str())));
        EXPECT_EQ(dragger->getMotionMatrix()[3][0], 1) << type;
        InvNodeSetFieldValue(dragger, "translation", "2 0 0");
        EXPECT_EQ(dragger->getMotionMatrix()[3][0], 2) << type;
    }
}

TEST_F(SceneBridge, StrangersFilesCantEndTheProgram)
{
    constexpr int tooDeep = 100000;
    std::string nested = "#Inventor V2.1 ascii\n";
    for (int i = 0; i < tooDeep; ++i) {
        nested += "Group {";
    }
    nested += std::string(tooDeep, '}');
    const std::string message =
        printedBy([&] { EXPECT_EQ(InvCreateSceneFromBuffer(nested.data(), nested.size()), nullptr); });
    EXPECT_NE(message.find("too deep"), std::string::npos);

    const std::string itself = testing::TempDir() + "itself.iv";
    const std::string part = "File { name \"" + itself + "\" } ";
    std::ofstream(itself) << "#Inventor V2.1 ascii\nGroup { " << part << part << "}";
    void* file = make("SoFile");
    printedBy([&] { InvNodeSetFieldValue(file, "name", itself.c_str()); });
    std::ofstream(itself) << "#Inventor V2.1 ascii\nGroup {";
    void* scene = nullptr;
    printedBy([&] {
        scene = keep(InvCreateSceneFromString(("#Inventor V2.1 ascii\nGroup { " + part + "Cube {} }").c_str()));
    });
    EXPECT_EQ(InvGroupGetNumChildren(scene), 2);
    std::filesystem::remove(itself);

    keep(InvCreateSceneFromString("#Inventor V2.1 ascii\nSwitch { whichChild 0 = TimeCounter { step 0 } . output }"));
    keep(InvCreateSceneFromString("#Inventor V2.1 ascii\nVertexAttribute { typeName \"tall\" }"));

    void* clock = keep(
        InvCreateSceneFromString("#Inventor V2.1 ascii\nText2 { string = ElapsedTime { timeIn 1e30 } . timeOut }"));
    EXPECT_NE(textOfField(InvNodeGetField(clock, "string")), "");
}

TEST_F(SceneBridge, UnknownNodesLoadNoLibrariesOfFolders)
{
    wantedLibraries().clear();
    const std::string name = testing::TempDir() + "Stranger";
    std::ofstream(name + ".so") << "Whatever";
    std::ofstream(name + ".wrl") << "#VRML V2.0 utf8\nGroup { children " << name << " {} }";
    printedBy([&] { InvCreateSceneFromFile((name + ".wrl").c_str()); });
    for (const std::string& type : {name, std::string("$LIB/Stranger")}) {
        const std::string engine = "#Inventor V2.1 ascii\nText2 { string = Gate { type \"" + type + "\" } . output }";
        printedBy([&] { InvCreateSceneFromString(engine.c_str()); });
    }
    void* const inlined = make("VRMLInline");
    printedBy([&] { InvNodeSetFieldValue(inlined, "url", (name + ".wrl").c_str()); });
    std::filesystem::remove(name + ".so");
    std::filesystem::remove(name + ".wrl");
    EXPECT_EQ(wantedLibraries(), "");
}

TEST_F(SceneBridge, TheFirstNodeOfATextIsRead)
{
    void* node = keep(InvCreateSceneFromString("#Inventor V2.1 ascii\nCone { height 3 }\nSphere {}"));
    EXPECT_STREQ(InvNodeGetType(node), "Cone");
    EXPECT_EQ(sceneText(node).find("#Inventor V2.1 ascii"), 0u);

    void* toStandardOutput = InvCreateWriteAction();
    size_t size = 7;
    EXPECT_EQ(InvWriteActionGetBuffer(toStandardOutput, &size), nullptr);
    EXPECT_EQ(size, 0u);
    InvDeleteWriteAction(toStandardOutput);
}

namespace {

bool areCloseNumbers(const std::string& left, const std::string& right)
{
    char* leftRest = nullptr;
    char* rightRest = nullptr;
    const double difference = strtod(left.c_str(), &leftRest) - strtod(right.c_str(), &rightRest);
    return std::abs(difference) <= 1e-5 && std::string(leftRest) == rightRest;
}

/// Texts may differ in the last digits of their numbers: rotations are kept as quaternions.
bool isSameValue(const std::string& left, const std::string& right)
{
    std::istringstream leftWords(left);
    std::istringstream rightWords(right);
    std::string a;
    std::string b;
    while (leftWords >> a) {
        if (!(rightWords >> b) || (a != b && !areCloseNumbers(a, b))) {
            return false;
        }
    }
    return !(rightWords >> b);
}

/// Visits a scene's nodes and their fields by name.
class SceneWalk
{
public:
    int numFields = 0;

    /// Every value is set again from its own text.
    void rewriteValues(void* node)
    {
        for (int i = 0; i < InvNodeGetNumFields(node); ++i) {
            const char* name = InvNodeGetIndexedFieldName(node, i);
            void* field = InvNodeGetField(node, name);
            ASSERT_EQ(field, InvNodeGetIndexedField(node, i)) << name;
            const std::string text = textOfField(field);
            EXPECT_EQ(InvNodeSetFieldValue(node, name, text.c_str()), 1) << InvNodeGetType(node) << '.' << name;
            EXPECT_PRED2(isSameValue, textOfField(field), text) << InvNodeGetType(node) << '.' << name;
            ++numFields;
        }
        for (int i = 0; i < numChildrenOf(node); ++i) {
            rewriteValues(InvGroupGetChildAtIndex(node, i));
        }
    }

    static void compare(void* left, void* right)
    {
        ASSERT_STREQ(InvNodeGetType(left), InvNodeGetType(right));
        ASSERT_EQ(numChildrenOf(left), numChildrenOf(right));
        for (int i = 0; i < InvNodeGetNumFields(left); ++i) {
            EXPECT_PRED2(
                isSameValue, textOfField(InvNodeGetIndexedField(left, i)),
                textOfField(InvNodeGetIndexedField(right, i)))
                << InvNodeGetType(left) << '.' << InvNodeGetIndexedFieldName(left, i);
        }
        for (int i = 0; i < numChildrenOf(left); ++i) {
            compare(InvGroupGetChildAtIndex(left, i), InvGroupGetChildAtIndex(right, i));
        }
    }

private:
    static int numChildrenOf(void* node)
    {
        return InvNodeIsDerivedFrom(node, "SoGroup") ? InvGroupGetNumChildren(node) : 0;
    }
};

} // namespace

TEST_F(SceneBridge, SceneFilesSurviveWalkingChangingWritingAndReading)
{
    const std::filesystem::path startFolder = std::filesystem::current_path();
    int numFiles = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator("/usr/share/inventor/data")) {
        if (entry.path().extension() != ".iv" && entry.path().extension() != ".env") {
            continue;
        }
        SCOPED_TRACE(entry.path());
        // Scenes name their parts and textures relative to themselves.
        std::filesystem::current_path(entry.path().parent_path());
        void* scene = InvCreateSceneFromFile(entry.path().c_str());
        ASSERT_NE(scene, nullptr);
        InvNodeRef(scene);
        ++numFiles;

        SceneWalk walk;
        walk.rewriteValues(scene);
        EXPECT_GT(walk.numFields, 0);
        void* material = InvCreateNodeFromName("SoMaterial");
        InvNodeSetFieldValue(material, "diffuseColor", "0.25 0.5 1");
        InvGroupInsertChild(scene, material, 0);

        const std::string text = sceneText(scene);
        void* readBack = InvCreateSceneFromBuffer(text.data(), text.size());
        ASSERT_NE(readBack, nullptr);
        InvNodeRef(readBack);
        SceneWalk::compare(scene, readBack);
        EXPECT_EQ(textOfField(InvNodeGetField(InvGroupGetChildAtIndex(readBack, 0), "diffuseColor")), "0.25 0.5 1");
        InvNodeUnref(readBack);
        InvNodeUnref(scene);
    }
    std::filesystem::current_path(startFolder);
    EXPECT_GE(numFiles, 90);
}
