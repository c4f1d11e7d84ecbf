// Reads random scenes of all nodes and engines, draws, picks, clicks and changes them. It needs a display.
//
//     cmake --preset fuzz && ninja -C build/fuzz FuzzScenes
//     tools/with-display build/fuzz/fuzzers/FuzzScenes -max_total_time=600 -len_control=0 -close_fd_mask=3
//
// With -fork=1 -ignore_crashes=1 it goes on after a crash.

#include "sceneBridge.h"
#include "sceneBridgeGUI.h"
#include "SoViewers.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QMouseEvent>
#include <QWidget>

#include <algorithm>
#include <iterator>
#include <map>
#include <regex>
#include <sstream>
#include <string>
#include <vector>

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGetPrimitiveCountAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/engines/SoEngine.h>
#include <Inventor/engines/SoEngineOutput.h>
#include <Inventor/fields/SoMFEnum.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/lists/SoEngineOutputList.h>
#include <Inventor/lists/SoFieldList.h>
#include <Inventor/lists/SoTypeList.h>
#include <Inventor/nodes/SoNode.h>
#include <Inventor/Qt/viewers/SoQtViewer.h>

namespace {

/// A type of nodes or engines, as a scene file writes it.
struct Kind
{
    std::string name;
    std::vector<std::pair<std::string, std::string>> fields; ///< names and types
    std::vector<std::string> outputs;
};

template <class Field> std::string choicesOf(const SoField* field)
{
    auto* const named = dynamic_cast<Field*>(const_cast<SoField*>(field));
    std::string names;
    for (int i = 0; named && i < named->getNumEnums(); ++i) {
        SbName name;
        named->getEnum(i, name);
        names += std::string(" ") + name.getString();
    }
    return names;
}

/// The type's name, and the names that the field takes, if it takes only some.
std::string typeOf(const SoField* field)
{
    return field->getTypeId().getName().getString() + choicesOf<SoSFEnum>(field) + choicesOf<SoMFEnum>(field);
}

Kind describe(SoType type)
{
    Kind kind{type.getName().getString(), {}, {}};
    auto* sample = static_cast<SoFieldContainer*>(type.createInstance());
    sample->ref();
    SbName name;
    SoFieldList fields;
    sample->getFields(fields);
    for (int i = 0; i < fields.getLength(); ++i) {
        sample->getFieldName(fields[i], name);
        kind.fields.emplace_back(name.getString(), typeOf(fields[i]));
    }
    if (type.isDerivedFrom(SoEngine::getClassTypeId())) {
        auto* engine = static_cast<SoEngine*>(sample);
        SoEngineOutputList outputs;
        engine->getOutputs(outputs);
        for (int i = 0; i < outputs.getLength(); ++i) {
            engine->getOutputName(outputs[i], name);
            kind.outputs.emplace_back(name.getString());
        }
    }
    sample->unref();
    return kind;
}

std::vector<Kind> kindsBelow(SoType base)
{
    // Viewers, what only they are made of, and names that no file can hold.
    static const std::regex notForScenes("^SoGui|Viewer|RenderArea| ");
    SoTypeList types;
    SoType::getAllDerivedFrom(base, types);
    std::vector<Kind> kinds;
    for (int i = 0; i < types.getLength(); ++i) {
        if (types[i].canCreateInstance() && !std::regex_search(types[i].getName().getString(), notForScenes)) {
            kinds.push_back(describe(types[i]));
        }
    }
    std::sort(kinds.begin(), kinds.end(), [](const Kind& a, const Kind& b) { return a.name < b.name; });
    return kinds;
}

/// Turns the fuzzer's bytes into the text of a scene.
class Writer
{
public:
    Writer(const uint8_t* data, size_t size) : _data(data), _end(data + size) {}

    size_t pick(size_t count)
    {
        const size_t first = byte();
        return count <= 256 ? first % count : (first * 256 + byte()) % count;
    }

    std::string scene()
    {
        std::string text = "#Inventor V2.1 ascii\nSeparator {\n";
        if (pick(4)) {
            text += "Coordinate3 { point [ 0 0 0, 1 0 0, 1 1 0, 0 1 0, -1 0 0, 0 -1 0 ] }\n";
        }
        for (size_t count = 1 + pick(6); count > 0; --count) {
            text += node() + "\n";
        }
        return text + "}\n";
    }

    std::string value(const std::string& type)
    {
        const std::string single = type.substr(2);
        if (type.compare(0, 2, "MF") != 0) {
            return singleValue(single);
        }
        std::string values;
        for (size_t count = pick(4) ? pick(8) : 0; count > 0; --count) {
            values += " " + singleValue(single) + ",";
        }
        // Shapes draw many points in another way than few.
        std::string text = "[";
        for (int times = pick(16) == 1 ? 30 : 1; times > 0; --times) {
            text += values;
        }
        return text + " ]";
    }

private:
    /// Zeros at the end, which stand for nothing more.
    size_t byte() { return _data < _end ? *_data++ : 0; }

    std::string node()
    {
        static const std::vector<Kind> nodes = kindsBelow(SoNode::getClassTypeId());
        return container(nodes[pick(nodes.size())], 0);
    }

    std::string container(const Kind& kind, int depth)
    {
        static const std::vector<Kind> engines = kindsBelow(SoEngine::getClassTypeId());
        std::string text = kind.name + " {";
        for (const auto& [name, type] : kind.fields) {
            if (pick(3) != 1) {
                continue;
            }
            const Kind* engine = depth < 3 && pick(8) == 1 ? &engines[pick(engines.size())] : nullptr;
            if (engine && !engine->outputs.empty()) {
                text += " " + name + " = " + container(*engine, depth + 1) + " . " +
                        engine->outputs[pick(engine->outputs.size())];
            } else if (const std::string written = value(type); !written.empty() && written != "NULL") {
                // Only VRML files say NULL.
                text += " " + name + " " + written;
            }
        }
        return text + " }";
    }

    std::string singleValue(const std::string& type)
    {
        static const std::map<std::string, int> reals = {
            {"Float", 1}, {"Double", 1}, {"Time", 1},  {"Vec2f", 2},   {"Vec3f", 3},    {"Vec4f", 4},
            {"Vec2d", 2}, {"Vec3d", 3},  {"Vec4d", 4}, {"Color", 3},   {"Rotation", 4}, {"ColorRGBA", 4},
            {"Plane", 4}, {"Box2f", 4},  {"Box3f", 6}, {"Matrix", 16}, {"Box2d", 4},    {"Box3d", 6},
        };
        static const std::map<std::string, int> wholes = {
            {"Int32", 1},  {"UInt32", 1}, {"Short", 1},   {"UShort", 1},  {"Enum", 1},    {"BitMask", 1},
            {"Vec2s", 2},  {"Vec3s", 3},  {"Vec4s", 4},   {"Vec2b", 2},   {"Vec3b", 3},   {"Vec4b", 4},
            {"Vec4ub", 4}, {"Vec4us", 4}, {"Vec2i32", 2}, {"Vec3i32", 3}, {"Vec4i32", 4}, {"Vec4ui32", 4},
            {"Box2s", 4},  {"Box3s", 6},  {"Box2i32", 4}, {"Box3i32", 6},
        };
        static const std::map<std::string, std::vector<std::string>> words = {
            {"Bool", {"TRUE", "FALSE"}},
            {"String", {"\"\"", "\"a\"", "\"oa = a / b\"", "\"Some words\"", "\"oA = A; ob = a[2]\"", "\"%d\""}},
            {"Name", {"\"\"", "\"a\"", "\"SFFloat\"", "\"MFVec3f\""}},
            {"Image", {"0 0 0", "1 1 4 0xff0000ff", "2 2 3 0xff0000 0x00ff00 0x0000ff 0xffffff"}},
            {"Image3", {"0 0 0 0", "2 1 2 1 0 1 2 3"}},
        };
        static const std::vector<std::string> realNumbers = {"0",     "1",      "-1",  "0.5",  "2",    "1e30", "-1e30",
                                                             "1e-30", "3.1416", "100", "-0.5", "0.25", "1e9",  "1e38"};
        static const std::vector<std::string> wholeNumbers = {
            "0", "1", "2", "3", "4", "5", "-1", "-2", "7", "100", "-100", "32768", "100000", "2147483647"};

        if (std::istringstream names(type); type.find(' ') != std::string::npos) {
            const std::vector<std::string> parts{std::istream_iterator<std::string>(names), {}};
            return parts[1 + pick(parts.size() - 1)];
        }
        if (const auto found = words.find(type); found != words.end()) {
            return found->second[pick(found->second.size())];
        }
        if (const auto found = reals.find(type); found != reals.end()) {
            return numbers(found->second, realNumbers);
        }
        if (const auto found = wholes.find(type); found != wholes.end()) {
            return numbers(found->second, wholeNumbers);
        }
        if (type == "Node") {
            return _nested < 4 && pick(4) ? (++_nested, node()) : "NULL";
        }
        return "";
    }

    std::string numbers(int count, const std::vector<std::string>& choice)
    {
        std::string text;
        for (; count > 0; --count) {
            text += choice[pick(choice.size())] + " ";
        }
        return text;
    }

    const uint8_t* _data;
    const uint8_t* _end;
    int _nested = 0;
};

/// A small window that shows scenes, and passes clicks on to them.
class Viewer
{
public:
    Viewer() : node(InvCreateNodeFromName("SoExaminerViewer"))
    {
        InvNodeRef(node);
        InvNodeSetFieldValue(node, "viewing", "FALSE");
        InvNodeSetFieldValue(node, "decoration", "FALSE");
        (new QHBoxLayout(&_window))->setContentsMargins(0, 0, 0, 0);
        _window.resize(64, 64);
        area = static_cast<SoQtViewer*>(static_cast<SoQtRenderArea*>(InvViewerNodeCreateViewer(node, &_window, node)));
        _window.show();
    }

    void send(QEvent::Type type) const
    {
        QWidget* widget = area->getGLWidget();
        const QPoint middle = widget->rect().center();
        QMouseEvent event(
            type, middle, widget->mapToGlobal(middle), type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
            type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(widget, &event);
        QCoreApplication::processEvents();
    }

    void* const node;
    SoQtViewer* area;

private:
    QWidget _window;
};

void use(SoNode* scene, const Viewer& viewer)
{
    const SbViewportRegion region(64, 64);
    SoGetBoundingBoxAction(region).apply(scene);
    viewer.area->render();
    SoCallbackAction triangles;
    triangles.addTriangleCallback(
        SoNode::getClassTypeId(),
        [](void*, SoCallbackAction*, const SoPrimitiveVertex*, const SoPrimitiveVertex*, const SoPrimitiveVertex*) {},
        nullptr);
    triangles.apply(scene);
    SoGetPrimitiveCountAction(region).apply(scene);
    SoRayPickAction pick(region);
    pick.setPoint(SbVec2s(30, 35));
    pick.apply(scene);
    viewer.send(QEvent::MouseMove);
}

void changeAField(void* scene, Writer& writer)
{
    void* const child = InvGroupGetChildAtIndex(scene, int(writer.pick(size_t(InvGroupGetNumChildren(scene)))));
    if (const int count = InvNodeGetNumFields(child)) {
        auto* field = static_cast<SoField*>(InvNodeGetIndexedField(child, int(writer.pick(size_t(count)))));
        InvFieldSetValue(field, writer.value(typeOf(field)).c_str());
    }
}

} // namespace

/// The scene graph and OpenGL keep things until the end.
extern "C" const char* __asan_default_options()
{
    return "detect_leaks=0";
}

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv)
{
    new QApplication(*argc, *argv);
    InvInitInventor();
    InvInitToolkit();
    initORVAPlugin();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const auto& viewer = *new Viewer;
    Writer writer(data, size);
    auto* scene = static_cast<SoNode*>(InvCreateSceneFromString(writer.scene().c_str()));
    if (!scene) {
        return 0;
    }
    scene->ref();
    InvGroupAddChild(viewer.node, scene);
    viewer.area->viewAll();
    for (int round = 0; round < 2; ++round) {
        use(scene, viewer);
        viewer.send(round == 0 || writer.pick(2) ? QEvent::MouseButtonPress : QEvent::MouseButtonRelease);
        changeAField(scene, writer);
    }
    // Perhaps in the middle of a drag.
    InvGroupRemoveChildAtIndex(viewer.node, 0);
    scene->unref();
    for (const QEvent::Type type : {QEvent::MouseMove, QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        viewer.send(type);
    }
    return 0;
}
