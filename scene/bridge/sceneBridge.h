#pragma once

#include "sceneBridgeExport.h"

#include <cstddef>
#include <cstdint>

/// Open Inventor for callers that know neither its headers nor its classes: nodes, fields, engines and sensors by
/// handle, their types by name, their values as text.
///
/// - A handle is the scene graph's own object. The caller passes one of the kind that the function names; a null
///   handle gives a message and the result 0, null or "" unless the comment says otherwise.
/// - Objects made here carry no reference and belong to the caller. Only InvNodeRef and InvNodeUnref count.
/// - Texts are 8-bit. Type, object and field names that are returned stay valid for the life of the process.
/// - Problems are one line on standard output that begins "SceneBridge: ".
/// - Everything runs on the GUI thread.

using InvSensorCB = void(void* userData, void* sensor);
using InvQueueChangedCB = void(void* userData);

extern "C" {

// ---- Start-up and libraries

/// Both start the scene graph once and return 1; InvInitInventor registers the bridge's own types, too.
SCENEBRIDGE_EXPORT int InvInit();
SCENEBRIDGE_EXPORT int InvInitInventor();

/// Lets the scene graph's clock, the global field "realTime", tick only while something is connected to it.
SCENEBRIDGE_EXPORT void InvRunClockOnDemand();

/// 1 when the library was loaded. It stays loaded.
SCENEBRIDGE_EXPORT int InvLoadLibrary(const char* name);

// ---- Reading and writing scenes

/// A separator that holds all nodes of the file, or null.
SCENEBRIDGE_EXPORT void* InvCreateSceneFromFile(const char* fileName);
/// The first node of the text, or null.
SCENEBRIDGE_EXPORT void* InvCreateSceneFromString(const char* text);
SCENEBRIDGE_EXPORT void* InvCreateSceneFromBuffer(const void* buffer, size_t size);

/// Writes to standard output unless InvWriteActionUseBuffer is called.
SCENEBRIDGE_EXPORT void* InvCreateWriteAction();
SCENEBRIDGE_EXPORT void InvWriteActionUseBuffer(void* action);
SCENEBRIDGE_EXPORT void InvWriteActionApplyNode(void* action, void* node);
/// The text written so far. The action owns it; it is valid until the next write.
SCENEBRIDGE_EXPORT void* InvWriteActionGetBuffer(void* action, size_t* size);
SCENEBRIDGE_EXPORT void InvDeleteWriteAction(void* action);

// ---- Nodes and engines

/// Null when no type has that name or when it is abstract.
SCENEBRIDGE_EXPORT void* InvCreateNodeFromName(const char* typeName);
/// "" for null.
SCENEBRIDGE_EXPORT const char* InvNodeGetType(void* container);
/// 0 for null.
SCENEBRIDGE_EXPORT int InvNodeIsDerivedFrom(void* container, const char* typeName);
SCENEBRIDGE_EXPORT void InvNodeRef(void* node);
SCENEBRIDGE_EXPORT void InvNodeUnref(void* node);
/// Differs after each change of the node's fields or children. 0 for what can't tell, such as engines.
SCENEBRIDGE_EXPORT uint64_t InvNodeGetChangeId(void* container);
SCENEBRIDGE_EXPORT void InvNodeEnableNotify(void* container);
SCENEBRIDGE_EXPORT void InvNodeDisableNotify(void* container);
SCENEBRIDGE_EXPORT int InvNodeIsOverride(void* node);
SCENEBRIDGE_EXPORT void InvNodeSetOverride(void* node, int flag);
SCENEBRIDGE_EXPORT const char* InvNodeGetName(void* container);
/// Names the object after replacing what scene-graph names can't hold by "_".
SCENEBRIDGE_EXPORT void InvBaseSetName(void* container, const char* name);
/// A new object of the same type and field values, without connections and children.
SCENEBRIDGE_EXPORT void* InvNodeCopy(void* container);
/// Connects every field of the target from the source's field of the same name.
SCENEBRIDGE_EXPORT void InvNodeSync(void* source, void* target);

// ---- Fields of a node or engine

SCENEBRIDGE_EXPORT int InvNodeGetNumFields(void* container);
SCENEBRIDGE_EXPORT void* InvNodeGetIndexedField(void* container, int index);
SCENEBRIDGE_EXPORT void* InvNodeGetField(void* container, const char* fieldName);
SCENEBRIDGE_EXPORT const char* InvNodeGetFieldName(void* container, void* field);
SCENEBRIDGE_EXPORT const char* InvNodeGetIndexedFieldName(void* container, int index);
/// 0 when there is no such field or when the text does not parse.
SCENEBRIDGE_EXPORT int InvNodeSetFieldValue(void* container, const char* fieldName, const char* value);
/// Like InvFieldGetValue.
SCENEBRIDGE_EXPORT int InvNodeGetFieldValue(void* container, const char* fieldName, char* buffer, int bufferSize);
SCENEBRIDGE_EXPORT void InvNodeSetIndexedFieldValue(void* container, int index, const char* value);
/// All field values in scene-file syntax; sizes without the terminating zero, for which the buffer needs room.
SCENEBRIDGE_EXPORT int InvNodeGetValuesSize(void* container);
SCENEBRIDGE_EXPORT unsigned int InvNodeGetValues(void* container, char* buffer, int bufferSize);
SCENEBRIDGE_EXPORT int InvNodeSetValues(void* container, const char* values);

// ---- Single fields

/// The type's name as the scene graph registered it ("SFFloat", "MFVec3f", "SoSFKXImage").
SCENEBRIDGE_EXPORT const char* InvFieldGetType(void* field);
/// Single strings travel raw, all other values in scene-file syntax.
SCENEBRIDGE_EXPORT int InvFieldGetValueSize(void* field);
/// Copies like strncpy: a text that fills the buffer is not terminated. Returns the buffer size that the whole
/// text needs with its zero.
SCENEBRIDGE_EXPORT int InvFieldGetValue(void* field, char* buffer, int bufferSize);
/// Leaves the ignored flag as it is. Does nothing for null.
SCENEBRIDGE_EXPORT void InvFieldSetValue(void* field, const char* value);
/// 0 for fields that hold no strings.
SCENEBRIDGE_EXPORT int InvSFStringSetValue(void* field, const char* text);
SCENEBRIDGE_EXPORT int InvFieldIsIgnored(void* field);
SCENEBRIDGE_EXPORT void InvFieldSetIgnored(void* field, int flag);
SCENEBRIDGE_EXPORT void InvFieldTouch(void* field);
SCENEBRIDGE_EXPORT int InvFieldGetNumEnums(void* enumField);
SCENEBRIDGE_EXPORT const char* InvFieldGetEnumName(void* enumField, int index, int* value);
SCENEBRIDGE_EXPORT void* InvNodeFieldGetNodePointer(void* nodeField);
SCENEBRIDGE_EXPORT void InvNodeFieldSetNodePointer(void* nodeField, void* node);
SCENEBRIDGE_EXPORT void* InvSFKXBaseGetPtr(void* field);
SCENEBRIDGE_EXPORT void InvSFKXBaseSetPtr(void* field, void* object);
SCENEBRIDGE_EXPORT void* InvSFKXConnectorGetPtr(void* field);

SCENEBRIDGE_EXPORT int InvSFEnumFieldGetValue(void* field);
SCENEBRIDGE_EXPORT void InvSFEnumFieldSetValue(void* field, int value);
SCENEBRIDGE_EXPORT int InvSFInt32FieldGetValue(void* field);
SCENEBRIDGE_EXPORT void InvSFInt32FieldSetValue(void* field, int value);
SCENEBRIDGE_EXPORT unsigned int InvSFUInt32FieldGetValue(void* field);
SCENEBRIDGE_EXPORT void InvSFUInt32FieldSetValue(void* field, unsigned int value);
SCENEBRIDGE_EXPORT int InvSFShortFieldGetValue(void* field);
SCENEBRIDGE_EXPORT int InvSFUShortFieldGetValue(void* field);
SCENEBRIDGE_EXPORT float InvSFFloatFieldGetValue(void* field);
SCENEBRIDGE_EXPORT void InvSFFloatFieldSetValue(void* field, float value);
SCENEBRIDGE_EXPORT double InvSFDoubleFieldGetValue(void* field);
SCENEBRIDGE_EXPORT void InvSFDoubleFieldSetValue(void* field, double value);
SCENEBRIDGE_EXPORT int InvSFBoolFieldGetValue(void* field);
SCENEBRIDGE_EXPORT void InvSFBoolFieldSetValue(void* field, int value);

/// The getters fill the caller's array. Colour: red, green, blue. Rotation: axis and angle in radians.
/// Plane: normal and distance from the origin.
SCENEBRIDGE_EXPORT void InvSFVec2fGetValue(void* field, float* xy);
SCENEBRIDGE_EXPORT void InvSFVec3fGetValue(void* field, float* xyz);
SCENEBRIDGE_EXPORT void InvSFVec4fGetValue(void* field, float* xyzw);
SCENEBRIDGE_EXPORT void InvSFColorGetValue(void* field, float* rgb);
SCENEBRIDGE_EXPORT void InvSFColorSetValue(void* field, const float* rgb);
SCENEBRIDGE_EXPORT void InvSFRotationGetValue(void* field, float* axisAngle);
SCENEBRIDGE_EXPORT void InvSFRotationSetValue(void* field, const float* axisAngle);
SCENEBRIDGE_EXPORT void InvSFPlaneGetValue(void* field, float* normalDistance);
SCENEBRIDGE_EXPORT void InvSFPlaneSetValue(void* field, const float* normalDistance);

// ---- Fields with many values

SCENEBRIDGE_EXPORT int InvMFieldGetNumValues(void* field);
SCENEBRIDGE_EXPORT void InvMFieldSetNum(void* field, int count);
SCENEBRIDGE_EXPORT int InvMFieldSetValue(void* field, int index, const char* value);
SCENEBRIDGE_EXPORT int InvMFieldGetValueSize(void* field, int index);
/// Returns the buffer size that the text needs with its zero; writes nothing when the buffer is smaller.
SCENEBRIDGE_EXPORT unsigned int InvMFieldGetValue(void* field, int index, char* buffer, int bufferSize);

/// The field's own array, to be changed in place until the field is told with the finish function.
SCENEBRIDGE_EXPORT void* InvMFVec2fStartEditing(void* field);
SCENEBRIDGE_EXPORT void* InvMFVec3fStartEditing(void* field);
SCENEBRIDGE_EXPORT void* InvMFVec4fStartEditing(void* field);
SCENEBRIDGE_EXPORT void InvMFVec2fFinishEditing(void* field);
SCENEBRIDGE_EXPORT void InvMFVec3fFinishEditing(void* field);
SCENEBRIDGE_EXPORT void InvMFVec4fFinishEditing(void* field);
SCENEBRIDGE_EXPORT void InvSbVec2fSetValue(void* vectors, int index, const float* xy);
SCENEBRIDGE_EXPORT void InvSbVec3fSetValue(void* vectors, int index, const float* xyz);
SCENEBRIDGE_EXPORT void InvSbVec4fSetValue(void* vectors, int index, const float* xyzw);

// ---- Groups

SCENEBRIDGE_EXPORT void InvGroupAddChild(void* group, void* node);
SCENEBRIDGE_EXPORT void InvGroupInsertChild(void* group, void* node, int index);
SCENEBRIDGE_EXPORT void InvGroupReplaceChild(void* group, void* node, int index);
/// Does nothing when the node is no child of the group.
SCENEBRIDGE_EXPORT void InvGroupRemoveChild(void* group, void* node);
SCENEBRIDGE_EXPORT void InvGroupRemoveChildAtIndex(void* group, int index);
SCENEBRIDGE_EXPORT void InvGroupRemoveAllChildren(void* group);
SCENEBRIDGE_EXPORT void* InvGroupGetChildAtIndex(void* group, int index);
SCENEBRIDGE_EXPORT int InvGroupGetNumChildren(void* group);

// ---- Engine outputs

SCENEBRIDGE_EXPORT int InvEngineGetNumOutputs(void* engine);
SCENEBRIDGE_EXPORT void* InvEngineGetIndexedOutput(void* engine, int index);
SCENEBRIDGE_EXPORT const char* InvEngineGetOutputName(void* engine, void* output);
SCENEBRIDGE_EXPORT const char* InvEngineGetIndexedOutputName(void* engine, int index);
/// The type name of the fields that the output can feed.
SCENEBRIDGE_EXPORT const char* InvOutputGetType(void* output);

// ---- Global fields

SCENEBRIDGE_EXPORT void* InvDBCreateGlobalField(const char* name, const char* fieldTypeName);
SCENEBRIDGE_EXPORT void* InvDBGetGlobalField(const char* name);

// ---- Field sensors

/// Priority 0 fires inside the field's change; larger ones when the delay queue is processed, lower first.
SCENEBRIDGE_EXPORT void* InvCreateFieldSensor(void* userData, InvSensorCB* callback, unsigned int priority);
SCENEBRIDGE_EXPORT void InvFieldSensorAttach(void* sensor, void* field);
SCENEBRIDGE_EXPORT void InvFieldSensorDetach(void* sensor);
SCENEBRIDGE_EXPORT void InvFieldSensorSetPriority(void* sensor, unsigned int priority);
SCENEBRIDGE_EXPORT unsigned int InvFieldSensorGetPriority(void* sensor);
SCENEBRIDGE_EXPORT void* InvFieldSensorGetField(void* sensor);
/// Ignores null.
SCENEBRIDGE_EXPORT void InvDeleteFieldSensor(void* sensor);

// ---- Connections

/// 0 when the scene graph refuses the connection.
SCENEBRIDGE_EXPORT int InvFieldConnectFrom(void* field, void* source);
SCENEBRIDGE_EXPORT int InvFieldConnectFromEngineOutput(void* field, void* output);
SCENEBRIDGE_EXPORT void InvFieldDisconnect(void* field);
SCENEBRIDGE_EXPORT int InvFieldIsConnected(void* field);

/// Lets an image field follow an image output of the kernel. Touch the field afterwards: connecting alone tells
/// nobody and leaves the properties as last read.
SCENEBRIDGE_EXPORT void InvKXImageFieldConnectFromKX(void* imageField, void* kernelOutput);
SCENEBRIDGE_EXPORT void InvKXImageFieldDisconnectFromKX(void* imageField);
SCENEBRIDGE_EXPORT void InvYTImageFieldConnectFromKX(void* imageField, void* kernelOutput);
SCENEBRIDGE_EXPORT void InvYTImageFieldDisconnectFromKX(void* imageField);

// ---- Timer sensors and the queues

SCENEBRIDGE_EXPORT void* InvCreateTimerSensor(void* userData, InvSensorCB* callback);
SCENEBRIDGE_EXPORT void InvTimerSensorSetInterval(void* sensor, int seconds, int microseconds);
SCENEBRIDGE_EXPORT void InvTimerSensorSchedule(void* sensor);
SCENEBRIDGE_EXPORT void InvTimerSensorUnschedule(void* sensor);
/// Not from the timer's own callback.
SCENEBRIDGE_EXPORT void InvDeleteTimerSensor(void* sensor);

/// Called whenever a sensor is scheduled or unscheduled.
SCENEBRIDGE_EXPORT void InvSensorManagerSetChangedCB(InvQueueChangedCB* callback, void* userData);
/// Always null.
SCENEBRIDGE_EXPORT void* InvSensorManagerGetChangedCB();
/// Writes the seconds until the first timer is due, negative when overdue, 0 without a timer.
SCENEBRIDGE_EXPORT int InvSensorManagerIsTimerSensorPending(double* secondsLeft);
SCENEBRIDGE_EXPORT int InvSensorManagerIsDelaySensorPending();
/// In milliseconds.
SCENEBRIDGE_EXPORT int InvSensorManagerGetDelaySensorTimeout();
SCENEBRIDGE_EXPORT void InvSensorManagerProcessTimerQueue();
SCENEBRIDGE_EXPORT void InvSensorManagerProcessDelayQueue(int isIdle);

} // extern "C"

/// Names the object as given; does nothing for a null object.
SCENEBRIDGE_EXPORT void InvNodeSetName(void* container, const char* name);
/// Null when the engine has no output of that name.
SCENEBRIDGE_EXPORT void* InvEngineGetOutput(void* engine, const char* outputName);
SCENEBRIDGE_EXPORT void InvSFVec2fSetValue(void* field, const float* xy);
SCENEBRIDGE_EXPORT void InvSFVec3fSetValue(void* field, const float* xyz);
SCENEBRIDGE_EXPORT void InvSFVec4fSetValue(void* field, const float* xyzw);
