// Writes the module definitions of all nodes and engines that the scene graph knows.
//
//     makeSceneModules help.txt nodes.def

#include "sceneBridge.h"
#include "SoViewers.h"

#include <Inventor/engines/SoEngine.h>
#include <Inventor/lists/SoTypeList.h>
#include <Inventor/nodekits/SoNodeKit.h>
#include <Inventor/nodes/SoNode.h>
#include <Inventor/SbName.h>
#include <Inventor/SoDB.h>
#include <Inventor/SoInteraction.h>
#include <Inventor/SoType.h>

#include <algorithm>
#include <fstream>
#include <iostream>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace {

/// The genre is that of the first line whose type is the node's or above it.
constexpr std::pair<const char*, const char*> _genres[] = {
    {"SoViewerNode", "Viewer"},
    {"Engine", "Engine"},
    {"Dragger", "Interaction"},
    {"InteractionKit", "Interaction"},
    {"ClipPlaneManip", "Interaction"},
    {"DirectionalLightManip", "Interaction"},
    {"PointLightManip", "Interaction"},
    {"SpotLightManip", "Interaction"},
    {"TransformManip", "Interaction"},
    {"Selection", "Interaction"},
    {"LocateHighlight", "Interaction"},
    {"PickStyle", "Interaction"},
    {"VRMLDragSensor", "Interaction"},
    {"VRMLTouchSensor", "Interaction"},
    {"BaseKit", "Group"},
    {"Camera", "Light"},
    {"Light", "Light"},
    {"VRMLLight", "Light"},
    {"Environment", "Light"},
    {"LightModel", "Light"},
    {"Shape", "Shape"},
    {"VRMLShape", "Shape"},
    {"Transformation", "Transformation"},
    {"Group", "Group"},
    {"File", "Group"},
    {"WWWInline", "Group"},
    {"VRMLInline", "Group"},
    {"NodeEngine", "Engine"},
    {"Node", "Appearance"},
};

/// Made by programs or by the scene graph itself, or with fields that are not known beforehand; a user could do nothing
/// with them.
const std::set<std::string> _hiddenTypes = {
    "Callback", "Concatenate",  "Dragger",     "EventCallback",   "Gate",       "NodeKitListPart", "SelectOne",
    "SoDummy",  "SoViewerNode", "UnknownNode", "VertexAttribute", "VRMLScript", "VRMLSound",       "time as text",
};

/// Groups that the environment gives a row of inputs without being told.
const std::set<std::string> _knownGroups = {
    "Annotation", "Blinker", "Group", "LevelOfDetail", "LOD", "Selection", "Separator", "Switch", "TransformSeparator",
};

std::map<std::string, std::string> readHelp(const char* fileName)
{
    std::map<std::string, std::string> help;
    std::ifstream file(fileName);
    for (std::string line; std::getline(file, line);) {
        const size_t colon = line.find(": ");
        if (colon != std::string::npos && line[0] != '#') {
            help[line.substr(0, colon)] = line.substr(colon + 2);
        }
    }
    return help;
}

bool isBelow(SoType type, const char* typeName)
{
    const SoType base = SoType::fromName(SbName(typeName));
    return !base.isBad() && type.isDerivedFrom(base);
}

std::string helpFor(SoType type, const std::string& name, const std::map<std::string, std::string>& help)
{
    const auto found = help.find(name);
    if (found != help.end()) {
        return found->second;
    }
    if (name.compare(0, 4, "VRML") == 0) {
        return "The " + name.substr(4) + " of VRML files.";
    }
    if (isBelow(type, "UniformShaderParameter")) {
        return "Hands values to a shader.";
    }
    return std::string("A kind of ") + type.getParent().getName().getString() + ".";
}

/// Modules are named like the classes.
std::string moduleName(SoType type)
{
    const std::string name = type.getName().getString();
    return name.compare(0, 2, "So") == 0 ? name : "So" + name;
}

std::vector<SoType> knownTypes()
{
    std::vector<SoType> result;
    for (const SoType base : {SoNode::getClassTypeId(), SoEngine::getClassTypeId()}) {
        SoTypeList derived;
        SoType::getAllDerivedFrom(base, derived);
        for (int i = 0; i < derived.getLength(); ++i) {
            result.push_back(derived[i]);
        }
    }
    return result;
}

/// Engines that the scene graph's clock drives through their field "timeIn": its value is no part of a network.
const std::set<std::string> _clockedTypes = {"ElapsedTime", "OneShot", "TimeCounter"};

/// The scene graph's own nodes have no such lines in the help.
void writeFields(std::ostream& output, const std::string& name, const std::map<std::string, std::string>& help)
{
    const std::string prefix = name + '.';
    std::string fields = _clockedTypes.count(name) ? "    Field timeIn { persistent = no }\n" : "";
    for (const auto& [key, comment] : help) {
        if (key.compare(0, prefix.size(), prefix) == 0) {
            fields += "    Field " + key.substr(prefix.size()) + " { comment = \"" + comment + "\" }\n";
        }
    }
    if (!fields.empty()) {
        output << "  Description {\n" << fields << "  }\n";
    }
}

void writeModule(std::ostream& output, SoType type, bool isOwn, const std::map<std::string, std::string>& help)
{
    const std::string name = type.getName().getString();
    const auto* genre = std::find_if(
        std::begin(_genres), std::end(_genres), [&](const auto& entry) { return isBelow(type, entry.first); });
    const bool isViewer = isBelow(type, "SoViewerNode");

    output << "\nInventorModule " << moduleName(type) << " {\n"
           << "  genre = \"InventorNodesAutomatic " << genre->second << "\"\n"
           << "  comment = \"" << helpFor(type, name, help) << "\"\n";
    if (isViewer) {
        output << "  DLL = SoViewers\n";
    } else if (isBelow(type, "Group") && !_knownGroups.count(name)) {
        output << "  hasGroupInputs = yes\n  hasViewer = yes\n";
    }
    if (isOwn) {
        output << "  author = Orvane\n";
    }
    writeFields(output, name, help);
    output << "}\n";
}

} // namespace

int main(int argc, char** argv)
{
    if (argc != 3) {
        std::cerr << "usage: makeSceneModules help.txt nodes.def\n";
        return 2;
    }
    SoDB::init();
    SoNodeKit::init();
    SoInteraction::init();
    const std::vector<SoType> sceneGraphTypes = knownTypes();
    InvInitInventor();
    initORVAPlugin();

    std::vector<SoType> types = knownTypes();
    const auto isHidden = [](SoType type) {
        return !type.canCreateInstance() || _hiddenTypes.count(type.getName().getString());
    };
    types.erase(std::remove_if(types.begin(), types.end(), isHidden), types.end());
    std::sort(
        types.begin(), types.end(), [](SoType left, SoType right) { return moduleName(left) < moduleName(right); });

    const std::map<std::string, std::string> help = readHelp(argv[1]);
    std::ofstream output(argv[2]);
    output << "// ODL v1 utf8\n// Made by makeSceneModules; changes are lost.\n";
    for (const SoType type : types) {
        const auto begin = sceneGraphTypes.begin();
        const auto end = sceneGraphTypes.end();
        writeModule(output, type, std::find(begin, end, type) == end, help);
    }
    output.close();
    if (help.empty() || !output) {
        std::cerr << "makeSceneModules: can't read " << argv[1] << " or write " << argv[2] << '\n';
        return 1;
    }
    return 0;
}
