#include "sceneBridge.h"

#include "SceneBridgeMessages.h"
#include "SceneBridgeTypes.h"
#include "SceneGuards.h"
#include "SoDummy.h"

#include <Inventor/draggers/SoDragger.h>
#include <Inventor/engines/SoDecomposeMatrix.h>
#include <Inventor/engines/SoEngine.h>
#include <Inventor/engines/SoEngineOutput.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/fields/SoFieldContainer.h>
#include <Inventor/lists/SoEngineOutputList.h>
#include <Inventor/lists/SoFieldList.h>
#include <Inventor/manips/SoClipPlaneManip.h>
#include <Inventor/misc/SoChildList.h>
#include <Inventor/nodes/SoGroup.h>
#include <Inventor/nodes/SoSurroundScale.h>
#include <Inventor/SbName.h>
#include <Inventor/SoDB.h>

#include <cstring>
#include <unordered_set>

namespace {

SoNode* nodeOf(void* handle)
{
    return static_cast<SoNode*>(handle);
}

SoGroup* groupOf(void* handle)
{
    return static_cast<SoGroup*>(handle);
}

SoEngine* engineOf(void* handle)
{
    return static_cast<SoEngine*>(handle);
}

/// Null, with a message, when the container has no field at that index.
SoField* fieldAt(void* container, int index)
{
    SoFieldList fields;
    containerOf(container)->getFields(fields);
    if (index < 0 || index >= fields.getLength()) {
        return nullptr;
    }
    return fields[index];
}

SoField* fieldNamed(void* container, const char* name)
{
    return name ? containerOf(container)->getField(SbName(name)) : nullptr;
}

bool isChildIndex(void* group, int index, int end, const char* function)
{
    if (index >= 0 && index < end) {
        return true;
    }
    sceneBridgeReport(function, ": the group has ", groupOf(group)->getNumChildren(), " children, no index ", index);
    return false;
}

bool isOrHolds(SoNode* node, const SoNode* wanted, std::unordered_set<const SoNode*>& visited)
{
    if (node == wanted) {
        return true;
    }
    const SoChildList* children = node->getChildren();
    if (!children || !visited.insert(node).second) {
        return false;
    }
    for (int i = 0; i < children->getLength(); ++i) {
        if (isOrHolds((*children)[i], wanted, visited)) {
            return true;
        }
    }
    return false;
}

/// The node, or a placeholder when it can't be the group's child: callers count on the places of their children.
SoNode* childFor(void* group, void* node)
{
    if (canBecomePartOf(containerOf(group), containerOf(node))) {
        return nodeOf(node);
    }
    SoDummy::initClass();
    return new SoDummy;
}

SoEngineOutput* outputAt(void* engine, int index)
{
    SoEngineOutputList outputs;
    engineOf(engine)->getOutputs(outputs);
    return index >= 0 && index < outputs.getLength() ? outputs[index] : nullptr;
}

/// As the manipulators of transformations do. Otherwise it is as large as a unit, a dot in a scene of millimetres.
void fitHandleToScene(SoClipPlaneManip& manipulator)
{
    auto* const scale = static_cast<SoSurroundScale*>(manipulator.getDragger()->getPart("surroundScale", TRUE));
    scale->numNodesUpToContainer = 4;
    scale->numNodesUpToReset = 3;
    scale->setDoingTranslations(FALSE);
}

} // namespace

bool canBecomePartOf(const SoFieldContainer* whole, SoFieldContainer* part)
{
    std::unordered_set<const SoNode*> visited;
    const SoType nodeType = SoNode::getClassTypeId();
    const bool isPossible = part->isOfType(nodeType) &&
                            !(whole && whole->isOfType(nodeType) &&
                              isOrHolds(static_cast<SoNode*>(part), static_cast<const SoNode*>(whole), visited));
    if (!isPossible) {
        // Users draw such connections, so this goes where they read.
        SoDebugError::post(
            "SceneBridge", "%s %s is left out: a scene holds only nodes, and never itself.",
            part->getTypeId().getName().getString(), part->getName().getString());
    }
    return isPossible;
}

// ---- Type and identity

void* InvCreateNodeFromName(const char* typeName)
{
    if (sceneBridgeIsNull(typeName, __func__)) {
        return nullptr;
    }
    const SoType type = SoType::fromName(SbName(typeName));
    if (type.isBad() || !type.canCreateInstance()) {
        sceneBridgeReport("no type to make a node or engine of: ", typeName);
        return nullptr;
    }
    catchUpClock();
    void* const object = type.createInstance();
    // Coin leaves the inputs of this engine uninitialised.
    if (type == SoDecomposeMatrix::getClassTypeId()) {
        static_cast<SoDecomposeMatrix*>(object)->matrix.setValue(SbMatrix::identity());
        static_cast<SoDecomposeMatrix*>(object)->center.setValue(0, 0, 0);
    }
    if (type == SoClipPlaneManip::getClassTypeId()) {
        fitHandleToScene(*static_cast<SoClipPlaneManip*>(object));
    }
    return object;
}

const char* InvNodeGetType(void* container)
{
    return container ? containerOf(container)->getTypeId().getName().getString() : "";
}

int InvNodeIsDerivedFrom(void* container, const char* typeName)
{
    if (!container || !typeName) {
        return 0;
    }
    const SoType type = SoType::fromName(SbName(typeName));
    return !type.isBad() && containerOf(container)->isOfType(type);
}

void InvNodeRef(void* node)
{
    if (!sceneBridgeIsNull(node, __func__)) {
        containerOf(node)->ref();
    }
}

void InvNodeUnref(void* node)
{
    if (!sceneBridgeIsNull(node, __func__)) {
        containerOf(node)->unref();
    }
}

uint64_t InvNodeGetChangeId(void* container)
{
    const bool isNode = container && containerOf(container)->isOfType(SoNode::getClassTypeId());
    return isNode ? nodeOf(container)->getNodeId() : 0;
}

void InvNodeEnableNotify(void* container)
{
    if (!sceneBridgeIsNull(container, __func__)) {
        containerOf(container)->enableNotify(TRUE);
    }
}

void InvNodeDisableNotify(void* container)
{
    if (!sceneBridgeIsNull(container, __func__)) {
        containerOf(container)->enableNotify(FALSE);
    }
}

int InvNodeIsOverride(void* node)
{
    return !sceneBridgeIsNull(node, __func__) && nodeOf(node)->isOverride();
}

void InvNodeSetOverride(void* node, int flag)
{
    if (!sceneBridgeIsNull(node, __func__)) {
        nodeOf(node)->setOverride(flag != 0);
    }
}

const char* InvNodeGetName(void* container)
{
    return sceneBridgeIsNull(container, __func__) ? "" : containerOf(container)->getName().getString();
}

void InvNodeSetName(void* container, const char* name)
{
    if (container && name) {
        containerOf(container)->setName(SbName(name));
    }
}

void InvBaseSetName(void* container, const char* name)
{
    if (sceneBridgeIsNull(container, __func__) || sceneBridgeIsNull(name, __func__)) {
        return;
    }
    SbString valid;
    if (!SbName::isBaseNameStartChar(name[0])) {
        valid = "_";
    }
    // An invalid first character gives two underscores, except that a digit may follow the first one.
    for (const char* c = name; *c; ++c) {
        valid += SbName::isBaseNameChar(*c) ? *c : '_';
    }
    containerOf(container)->setName(SbName(valid));
}

void* InvNodeCopy(void* container)
{
    if (sceneBridgeIsNull(container, __func__)) {
        return nullptr;
    }
    const SoType type = containerOf(container)->getTypeId();
    if (!type.canCreateInstance()) {
        sceneBridgeReport("no copy of an abstract type: ", type.getName().getString());
        return nullptr;
    }
    auto* copy = static_cast<SoFieldContainer*>(type.createInstance());
    copy->copyFieldValues(containerOf(container), FALSE);
    return copy;
}

void InvNodeSync(void* source, void* target)
{
    if (sceneBridgeIsNull(source, __func__) || sceneBridgeIsNull(target, __func__)) {
        return;
    }
    SoFieldList fields;
    containerOf(source)->getFields(fields);
    for (int i = 0; i < fields.getLength(); ++i) {
        SbName name;
        containerOf(source)->getFieldName(fields[i], name);
        if (SoField* follower = containerOf(target)->getField(name)) {
            follower->connectFrom(fields[i]);
        } else {
            sceneBridgeReport("could not find field ", name.getString());
        }
    }
}

// ---- Fields of a container

int InvNodeGetNumFields(void* container)
{
    if (sceneBridgeIsNull(container, __func__)) {
        return 0;
    }
    SoFieldList fields;
    return containerOf(container)->getFields(fields);
}

void* InvNodeGetIndexedField(void* container, int index)
{
    return sceneBridgeIsNull(container, __func__) ? nullptr : fieldAt(container, index);
}

void* InvNodeGetField(void* container, const char* fieldName)
{
    if (sceneBridgeIsNull(container, __func__)) {
        return nullptr;
    }
    SoField* field = fieldNamed(container, fieldName);
    if (!field) {
        sceneBridgeReport("wrong field from node: ", fieldName ? fieldName : "");
    }
    return field;
}

const char* InvNodeGetFieldName(void* container, void* field)
{
    if (sceneBridgeIsNull(container, __func__)) {
        return nullptr;
    }
    SbName name;
    if (!field || !containerOf(container)->getFieldName(fieldOf(field), name)) {
        sceneBridgeReport("field name not found");
        return nullptr;
    }
    return name.getString();
}

const char* InvNodeGetIndexedFieldName(void* container, int index)
{
    if (sceneBridgeIsNull(container, __func__)) {
        return nullptr;
    }
    SoField* field = fieldAt(container, index);
    if (!field) {
        sceneBridgeReport("wrong field index!");
        return nullptr;
    }
    SbName name;
    containerOf(container)->getFieldName(field, name);
    return name.getString();
}

int InvNodeSetFieldValue(void* container, const char* fieldName, const char* value)
{
    if (sceneBridgeIsNull(container, __func__) || sceneBridgeIsNull(value, __func__)) {
        return 0;
    }
    SoField* field = fieldNamed(container, fieldName);
    if (!field) {
        sceneBridgeReport("wrong field index! ", fieldName ? fieldName : "");
        return 0;
    }
    return setFieldText(field, value);
}

int InvNodeGetFieldValue(void* container, const char* fieldName, char* buffer, int bufferSize)
{
    if (sceneBridgeIsNull(container, __func__)) {
        return 0;
    }
    SoField* field = fieldNamed(container, fieldName);
    if (!field) {
        sceneBridgeReport("wrong field index!");
        return 0;
    }
    return InvFieldGetValue(field, buffer, bufferSize);
}

void InvNodeSetIndexedFieldValue(void* container, int index, const char* value)
{
    if (sceneBridgeIsNull(container, __func__) || sceneBridgeIsNull(value, __func__)) {
        return;
    }
    if (SoField* field = fieldAt(container, index)) {
        setFieldText(field, value);
    } else {
        sceneBridgeReport("wrong field index!");
    }
}

int InvNodeGetValuesSize(void* container)
{
    if (sceneBridgeIsNull(container, __func__)) {
        return 0;
    }
    SbString values;
    containerOf(container)->get(values);
    return values.getLength();
}

unsigned int InvNodeGetValues(void* container, char* buffer, int bufferSize)
{
    if (sceneBridgeIsNull(container, __func__)) {
        return 0;
    }
    SbString values;
    containerOf(container)->get(values);
    if (!buffer || bufferSize < values.getLength() + 1) {
        sceneBridgeReport("InvNodeGetValues: buffer too small!");
    } else {
        memcpy(buffer, values.getString(), values.getLength() + 1);
    }
    return values.getLength();
}

int InvNodeSetValues(void* container, const char* values)
{
    if (sceneBridgeIsNull(container, __func__) || sceneBridgeIsNull(values, __func__)) {
        return 0;
    }
    return containerOf(container)->set(values);
}

// ---- Groups

void InvGroupAddChild(void* group, void* node)
{
    if (!sceneBridgeIsNull(group, __func__) && !sceneBridgeIsNull(node, __func__)) {
        groupOf(group)->addChild(childFor(group, node));
    }
}

void InvGroupInsertChild(void* group, void* node, int index)
{
    if (sceneBridgeIsNull(group, __func__) || sceneBridgeIsNull(node, __func__) ||
        !isChildIndex(group, index, groupOf(group)->getNumChildren() + 1, __func__)) {
        return;
    }
    groupOf(group)->insertChild(childFor(group, node), index);
}

void InvGroupReplaceChild(void* group, void* node, int index)
{
    if (sceneBridgeIsNull(group, __func__) || sceneBridgeIsNull(node, __func__) ||
        !isChildIndex(group, index, groupOf(group)->getNumChildren(), __func__)) {
        return;
    }
    const SoPathList paths = pathsThrough(groupOf(group));
    groupOf(group)->replaceChild(index, childFor(group, node));
}

void InvGroupRemoveChild(void* group, void* node)
{
    if (sceneBridgeIsNull(group, __func__) || sceneBridgeIsNull(node, __func__)) {
        return;
    }
    const int index = groupOf(group)->findChild(nodeOf(node));
    if (index >= 0) {
        const SoPathList paths = pathsThrough(groupOf(group));
        groupOf(group)->removeChild(index);
    }
}

void InvGroupRemoveChildAtIndex(void* group, int index)
{
    if (!sceneBridgeIsNull(group, __func__) && isChildIndex(group, index, groupOf(group)->getNumChildren(), __func__)) {
        const SoPathList paths = pathsThrough(groupOf(group));
        groupOf(group)->removeChild(index);
    }
}

void InvGroupRemoveAllChildren(void* group)
{
    if (!sceneBridgeIsNull(group, __func__)) {
        const SoPathList paths = pathsThrough(groupOf(group));
        groupOf(group)->removeAllChildren();
    }
}

void* InvGroupGetChildAtIndex(void* group, int index)
{
    if (sceneBridgeIsNull(group, __func__) || !isChildIndex(group, index, groupOf(group)->getNumChildren(), __func__)) {
        return nullptr;
    }
    return groupOf(group)->getChild(index);
}

int InvGroupGetNumChildren(void* group)
{
    return sceneBridgeIsNull(group, __func__) ? 0 : groupOf(group)->getNumChildren();
}

// ---- Engines

void* InvEngineGetOutput(void* engine, const char* outputName)
{
    if (sceneBridgeIsNull(engine, __func__) || sceneBridgeIsNull(outputName, __func__)) {
        return nullptr;
    }
    return engineOf(engine)->getOutput(SbName(outputName));
}

int InvEngineGetNumOutputs(void* engine)
{
    if (sceneBridgeIsNull(engine, __func__)) {
        return 0;
    }
    SoEngineOutputList outputs;
    return engineOf(engine)->getOutputs(outputs);
}

void* InvEngineGetIndexedOutput(void* engine, int index)
{
    return sceneBridgeIsNull(engine, __func__) ? nullptr : outputAt(engine, index);
}

const char* InvEngineGetOutputName(void* engine, void* output)
{
    if (sceneBridgeIsNull(engine, __func__) || sceneBridgeIsNull(output, __func__)) {
        return "";
    }
    SbName name;
    return engineOf(engine)->getOutputName(static_cast<SoEngineOutput*>(output), name) ? name.getString() : "";
}

const char* InvEngineGetIndexedOutputName(void* engine, int index)
{
    if (sceneBridgeIsNull(engine, __func__)) {
        return "";
    }
    SoEngineOutput* output = outputAt(engine, index);
    return output ? InvEngineGetOutputName(engine, output) : "";
}

const char* InvOutputGetType(void* output)
{
    return sceneBridgeIsNull(output, __func__)
               ? ""
               : fieldTypeName(static_cast<SoEngineOutput*>(output)->getConnectionType());
}

// ---- Global fields

void* InvDBCreateGlobalField(const char* name, const char* fieldTypeName)
{
    if (sceneBridgeIsNull(name, __func__) || sceneBridgeIsNull(fieldTypeName, __func__)) {
        return nullptr;
    }
    const SoType type = SoType::fromName(SbName(fieldTypeName));
    if (type.isBad() || !type.isDerivedFrom(SoField::getClassTypeId()) || !type.canCreateInstance()) {
        sceneBridgeReport("no field type: ", fieldTypeName);
        return nullptr;
    }
    return SoDB::createGlobalField(SbName(name), type);
}

void* InvDBGetGlobalField(const char* name)
{
    return sceneBridgeIsNull(name, __func__) ? nullptr : SoDB::getGlobalField(SbName(name));
}
