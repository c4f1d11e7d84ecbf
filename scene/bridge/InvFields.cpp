#include "sceneBridge.h"

#include "SceneBridgeMessages.h"
#include "SceneBridgeTypes.h"
#include "SceneGuards.h"
#include "SoSFKXBase.h"
#include "SoSFKXConnector.h"

#include <Inventor/errors/SoDebugError.h>
#include <Inventor/fields/SoFields.h>
#include <Inventor/nodekits/SoBaseKit.h>
#include <Inventor/nodes/SoNode.h>
#include <Inventor/SbPlane.h>
#include <Inventor/SbRotation.h>

#include <cstring>

namespace {

SbString textOf(SoField* field)
{
    if (field->isOfType(SoSFString::getClassTypeId())) {
        return static_cast<SoSFString*>(field)->getValue();
    }
    SbString text;
    field->get(text);
    return text;
}

/// The value that a field class holds; its default for a null field.
template <class Field> auto valueOf(void* field, const char* function)
{
    using Value = std::decay_t<decltype(std::declval<Field&>().getValue())>;
    return sceneBridgeIsNull(field, function) ? Value() : static_cast<Field*>(fieldOf(field))->getValue();
}

template <class Field, class... Values> void setValueOf(void* field, const char* function, const Values&... values)
{
    if (!sceneBridgeIsNull(field, function)) {
        static_cast<Field*>(fieldOf(field))->setValue(values...);
    }
}

/// Vectors and colours: copies the field's floats into the caller's array.
template <class Field, int Count> void copyFloats(void* field, float* values, const char* function)
{
    if (sceneBridgeIsNull(field, function) || sceneBridgeIsNull(values, function)) {
        return;
    }
    memcpy(values, static_cast<Field*>(fieldOf(field))->getValue().getValue(), Count * sizeof(float));
}

template <class Field, class Vector> void setFloats(void* field, const float* values, const char* function)
{
    if (!sceneBridgeIsNull(values, function)) {
        setValueOf<Field>(field, function, Vector(values));
    }
}

template <class Field> void* startEditing(void* field, const char* function)
{
    return sceneBridgeIsNull(field, function) ? nullptr : static_cast<Field*>(fieldOf(field))->startEditing();
}

template <class Field> void finishEditing(void* field, const char* function)
{
    if (!sceneBridgeIsNull(field, function)) {
        static_cast<Field*>(fieldOf(field))->finishEditing();
    }
}

template <class Vector> void setElement(void* vectors, int index, const float* values, const char* function)
{
    if (!sceneBridgeIsNull(vectors, function) && !sceneBridgeIsNull(values, function)) {
        static_cast<Vector*>(vectors)[index].setValue(values);
    }
}

SoMField* manyOf(void* field)
{
    return static_cast<SoMField*>(fieldOf(field));
}

bool hasValueAt(void* field, int index, const char* function)
{
    if (index >= 0 && index < manyOf(field)->getNum()) {
        return true;
    }
    sceneBridgeReport(function, ": the field has ", manyOf(field)->getNum(), " values, no index ", index);
    return false;
}

template <class Field> const char* enumNameOf(SoField* field, int index, int* value)
{
    auto* enumField = static_cast<Field*>(field);
    if (index < 0 || index >= enumField->getNumEnums()) {
        return nullptr;
    }
    SbName name;
    const int number = enumField->getEnum(index, name);
    if (value) {
        *value = number;
    }
    return name.getString();
}

/// The kit that has the field as a part; null for other fields.
SoBaseKit* kitWith(const SoField* field, SbName& part)
{
    SoFieldContainer* const container = field->getContainer();
    if (!container || !container->isOfType(SoBaseKit::getClassTypeId()) || !container->getFieldName(field, part)) {
        return nullptr;
    }
    auto* const kit = static_cast<SoBaseKit*>(container);
    return kit->getNodekitCatalog()->getPartNumber(part) < 0 ? nullptr : kit;
}

/// False, with a message, for a node that can't be that part of a kit. Private parts are the kit's own affair.
bool canHold(const SoField* field, SoNode* node)
{
    SoSFNode value;
    value.setValue(node);
    SbName part;
    const SoBaseKit* const kit = kitWith(field, part);
    const bool isSuitable = canTake(field, value) && (!kit || kit->getNodekitCatalog()->isPublic(part));
    // Perhaps nobody else holds it yet.
    node->ref();
    value.setValue(nullptr);
    node->unrefNoDelete();
    if (!isSuitable) {
        const SoFieldContainer* const container = field->getContainer();
        SbName name;
        container->getFieldName(field, name);
        SoDebugError::post(
            "SceneBridge", "%s %s is left out: it can't be the %s of %s.", node->getTypeId().getName().getString(),
            node->getName().getString(), name.getString(), container->getTypeId().getName().getString());
    }
    return isSuitable;
}

} // namespace

const char* fieldTypeName(SoType type)
{
    if (type == SoSFDouble::getClassTypeId()) {
        return "SoSFDouble";
    }
    if (type == SoMFDouble::getClassTypeId()) {
        return "SoMFDouble";
    }
    return type.getName().getString();
}

// ---- Any field

const char* InvFieldGetType(void* field)
{
    return sceneBridgeIsNull(field, __func__) ? "" : fieldTypeName(fieldOf(field)->getTypeId());
}

int InvFieldGetValueSize(void* field)
{
    return sceneBridgeIsNull(field, __func__) ? 0 : textOf(fieldOf(field)).getLength();
}

int InvFieldGetValue(void* field, char* buffer, int bufferSize)
{
    if (sceneBridgeIsNull(field, __func__)) {
        return 0;
    }
    const SbString text = textOf(fieldOf(field));
    if (buffer && bufferSize > 0) {
        strncpy(buffer, text.getString(), bufferSize);
    }
    return text.getLength() + 1;
}

void InvFieldSetValue(void* field, const char* value)
{
    if (!field || sceneBridgeIsNull(value, __func__)) {
        return;
    }
    const SbBool ignored = fieldOf(field)->isIgnored();
    setFieldText(fieldOf(field), value);
    if (fieldOf(field)->isIgnored() != ignored) {
        fieldOf(field)->setIgnored(ignored);
    }
}

int InvSFStringSetValue(void* field, const char* text)
{
    if (sceneBridgeIsNull(field, __func__) || sceneBridgeIsNull(text, __func__)) {
        return 0;
    }
    const bool holdsStrings = fieldOf(field)->isOfType(SoSFString::getClassTypeId()) ||
                              fieldOf(field)->isOfType(SoMFString::getClassTypeId());
    return holdsStrings ? setFieldText(fieldOf(field), text) : 0;
}

int InvFieldIsIgnored(void* field)
{
    return !sceneBridgeIsNull(field, __func__) && fieldOf(field)->isIgnored();
}

void InvFieldSetIgnored(void* field, int flag)
{
    if (!sceneBridgeIsNull(field, __func__)) {
        fieldOf(field)->setIgnored(flag != 0);
    }
}

void InvFieldTouch(void* field)
{
    if (!sceneBridgeIsNull(field, __func__)) {
        fieldOf(field)->touch();
    }
}

int InvFieldGetNumEnums(void* enumField)
{
    if (sceneBridgeIsNull(enumField, __func__)) {
        return 0;
    }
    if (fieldOf(enumField)->isOfType(SoMFEnum::getClassTypeId())) {
        return static_cast<SoMFEnum*>(fieldOf(enumField))->getNumEnums();
    }
    return static_cast<SoSFEnum*>(fieldOf(enumField))->getNumEnums();
}

const char* InvFieldGetEnumName(void* enumField, int index, int* value)
{
    if (sceneBridgeIsNull(enumField, __func__)) {
        return "";
    }
    SoField* field = fieldOf(enumField);
    const char* name = field->isOfType(SoMFEnum::getClassTypeId()) ? enumNameOf<SoMFEnum>(field, index, value)
                                                                   : enumNameOf<SoSFEnum>(field, index, value);
    if (!name) {
        sceneBridgeReport(__func__, ": no item ", index);
        return "";
    }
    return name;
}

// ---- Object fields

void* InvNodeFieldGetNodePointer(void* nodeField)
{
    return sceneBridgeIsNull(nodeField, __func__) ? nullptr : static_cast<SoSFNode*>(fieldOf(nodeField))->getValue();
}

void InvNodeFieldSetNodePointer(void* nodeField, void* node)
{
    if (nodeField && node && !canBecomePartOf(fieldOf(nodeField)->getContainer(), containerOf(node))) {
        node = nullptr;
    }
    if (nodeField && node && !canHold(fieldOf(nodeField), static_cast<SoNode*>(node))) {
        return;
    }
    SbName part;
    SoBaseKit* const kit = nodeField ? kitWith(fieldOf(nodeField), part) : nullptr;
    if (!kit) {
        setValueOf<SoSFNode>(nodeField, __func__, static_cast<SoNode*>(node));
    } else if (kit->setPart(part, static_cast<SoNode*>(node)) && !kit->getNodekitCatalog()->isNullByDefault(part)) {
        // Without a node the kit makes its own again.
        kit->getPart(part, TRUE);
    }
}

void* InvSFKXBaseGetPtr(void* field)
{
    return valueOf<SoSFKXBase>(field, __func__);
}

void InvSFKXBaseSetPtr(void* field, void* object)
{
    setValueOf<SoSFKXBase>(field, __func__, object);
}

void* InvSFKXConnectorGetPtr(void* field)
{
    return valueOf<SoSFKXConnector>(field, __func__);
}

// ---- Typed single values

int InvSFEnumFieldGetValue(void* field)
{
    return valueOf<SoSFEnum>(field, __func__);
}

void InvSFEnumFieldSetValue(void* field, int value)
{
    setValueOf<SoSFEnum>(field, __func__, value);
}

int InvSFInt32FieldGetValue(void* field)
{
    return valueOf<SoSFInt32>(field, __func__);
}

void InvSFInt32FieldSetValue(void* field, int value)
{
    setValueOf<SoSFInt32>(field, __func__, value);
}

unsigned int InvSFUInt32FieldGetValue(void* field)
{
    return valueOf<SoSFUInt32>(field, __func__);
}

void InvSFUInt32FieldSetValue(void* field, unsigned int value)
{
    setValueOf<SoSFUInt32>(field, __func__, value);
}

int InvSFShortFieldGetValue(void* field)
{
    return valueOf<SoSFShort>(field, __func__);
}

int InvSFUShortFieldGetValue(void* field)
{
    return valueOf<SoSFUShort>(field, __func__);
}

float InvSFFloatFieldGetValue(void* field)
{
    return valueOf<SoSFFloat>(field, __func__);
}

void InvSFFloatFieldSetValue(void* field, float value)
{
    setValueOf<SoSFFloat>(field, __func__, value);
}

double InvSFDoubleFieldGetValue(void* field)
{
    return valueOf<SoSFDouble>(field, __func__);
}

void InvSFDoubleFieldSetValue(void* field, double value)
{
    setValueOf<SoSFDouble>(field, __func__, value);
}

int InvSFBoolFieldGetValue(void* field)
{
    return valueOf<SoSFBool>(field, __func__);
}

void InvSFBoolFieldSetValue(void* field, int value)
{
    setValueOf<SoSFBool>(field, __func__, value != 0);
}

void InvSFVec2fGetValue(void* field, float* xy)
{
    copyFloats<SoSFVec2f, 2>(field, xy, __func__);
}

void InvSFVec2fSetValue(void* field, const float* xy)
{
    setFloats<SoSFVec2f, SbVec2f>(field, xy, __func__);
}

void InvSFVec3fGetValue(void* field, float* xyz)
{
    copyFloats<SoSFVec3f, 3>(field, xyz, __func__);
}

void InvSFVec3fSetValue(void* field, const float* xyz)
{
    setFloats<SoSFVec3f, SbVec3f>(field, xyz, __func__);
}

void InvSFVec4fGetValue(void* field, float* xyzw)
{
    copyFloats<SoSFVec4f, 4>(field, xyzw, __func__);
}

void InvSFVec4fSetValue(void* field, const float* xyzw)
{
    setFloats<SoSFVec4f, SbVec4f>(field, xyzw, __func__);
}

void InvSFColorGetValue(void* field, float* rgb)
{
    copyFloats<SoSFColor, 3>(field, rgb, __func__);
}

void InvSFColorSetValue(void* field, const float* rgb)
{
    setFloats<SoSFColor, SbColor>(field, rgb, __func__);
}

void InvSFRotationGetValue(void* field, float* axisAngle)
{
    if (sceneBridgeIsNull(field, __func__) || sceneBridgeIsNull(axisAngle, __func__)) {
        return;
    }
    SbVec3f axis;
    static_cast<SoSFRotation*>(fieldOf(field))->getValue().getValue(axis, axisAngle[3]);
    axis.getValue(axisAngle[0], axisAngle[1], axisAngle[2]);
}

void InvSFRotationSetValue(void* field, const float* axisAngle)
{
    if (!sceneBridgeIsNull(axisAngle, __func__)) {
        setValueOf<SoSFRotation>(field, __func__, SbRotation(SbVec3f(axisAngle), axisAngle[3]));
    }
}

void InvSFPlaneGetValue(void* field, float* normalDistance)
{
    if (sceneBridgeIsNull(field, __func__) || sceneBridgeIsNull(normalDistance, __func__)) {
        return;
    }
    const SbPlane plane = static_cast<SoSFPlane*>(fieldOf(field))->getValue();
    plane.getNormal().getValue(normalDistance[0], normalDistance[1], normalDistance[2]);
    normalDistance[3] = plane.getDistanceFromOrigin();
}

void InvSFPlaneSetValue(void* field, const float* normalDistance)
{
    if (!sceneBridgeIsNull(normalDistance, __func__)) {
        setValueOf<SoSFPlane>(field, __func__, SbPlane(SbVec3f(normalDistance), normalDistance[3]));
    }
}

// ---- Fields with many values

int InvMFieldGetNumValues(void* field)
{
    return sceneBridgeIsNull(field, __func__) ? 0 : manyOf(field)->getNum();
}

void InvMFieldSetNum(void* field, int count)
{
    if (sceneBridgeIsNull(field, __func__)) {
        return;
    }
    if (count < 0) {
        sceneBridgeReport(__func__, ": no count: ", count);
        return;
    }
    manyOf(field)->setNum(count);
}

int InvMFieldSetValue(void* field, int index, const char* value)
{
    if (sceneBridgeIsNull(field, __func__) || sceneBridgeIsNull(value, __func__)) {
        return 0;
    }
    if (index < 0) {
        sceneBridgeReport(__func__, ": no index: ", index);
        return 0;
    }
    return manyOf(field)->set1(index, value);
}

int InvMFieldGetValueSize(void* field, int index)
{
    if (sceneBridgeIsNull(field, __func__) || !hasValueAt(field, index, __func__)) {
        return 0;
    }
    SbString text;
    manyOf(field)->get1(index, text);
    return text.getLength();
}

unsigned int InvMFieldGetValue(void* field, int index, char* buffer, int bufferSize)
{
    if (sceneBridgeIsNull(field, __func__) || !hasValueAt(field, index, __func__)) {
        return 0;
    }
    SbString text;
    manyOf(field)->get1(index, text);
    const int needed = text.getLength() + 1;
    if (!buffer || bufferSize < needed) {
        sceneBridgeReport("buffer too small!");
    } else {
        memcpy(buffer, text.getString(), needed);
    }
    return needed;
}

void* InvMFVec2fStartEditing(void* field)
{
    return startEditing<SoMFVec2f>(field, __func__);
}

void* InvMFVec3fStartEditing(void* field)
{
    return startEditing<SoMFVec3f>(field, __func__);
}

void* InvMFVec4fStartEditing(void* field)
{
    return startEditing<SoMFVec4f>(field, __func__);
}

void InvMFVec2fFinishEditing(void* field)
{
    finishEditing<SoMFVec2f>(field, __func__);
}

void InvMFVec3fFinishEditing(void* field)
{
    finishEditing<SoMFVec3f>(field, __func__);
}

void InvMFVec4fFinishEditing(void* field)
{
    finishEditing<SoMFVec4f>(field, __func__);
}

void InvSbVec2fSetValue(void* vectors, int index, const float* xy)
{
    setElement<SbVec2f>(vectors, index, xy, __func__);
}

void InvSbVec3fSetValue(void* vectors, int index, const float* xyz)
{
    setElement<SbVec3f>(vectors, index, xyz, __func__);
}

void InvSbVec4fSetValue(void* vectors, int index, const float* xyzw)
{
    setElement<SbVec4f>(vectors, index, xyzw, __func__);
}
