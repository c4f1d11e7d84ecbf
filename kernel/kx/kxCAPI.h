#pragma once

#include "kxDataTypes.h"
#include "KXExport.h"

/// The kernel as flat functions over untyped handles.
///
/// A module handle is also a valid base-object pointer. Functions with an `int` result return a kernel error code,
/// 0 for success, unless said otherwise. A null handle or a field of the wrong kind gives an error code, null, 0 or
/// "", and no message. No exception leaves these functions. All of them belong to the thread that called KXInit.
/// Texts are bytes passed through unchanged.
extern "C" {

// ---- start, libraries, cache ----

/// 1 when a program built for these version numbers can use this kernel, else 0. The calling thread becomes the
/// kernel's.
KX_EXPORT int KXInit(int major, int minor, int flatInterface);
/// Empties the cache and forgets the host's callbacks; nothing is computed afterwards.
KX_EXPORT void KXDestroy();
KX_EXPORT void KXSendMessagesToCout(int on);
/// Loads "lib<name>.so", which registers its modules. It stays loaded.
KX_EXPORT int KXLoadLibrary(const char* name);
KX_EXPORT int KXIsCurrentlyUnloadingLibrary();
KX_EXPORT void _KXSetCurrentlyUnloadingLibrary(int on);
KX_EXPORT void KXCacheSetMaxSizeKB(int kb);
KX_EXPORT int KXCacheGetMaxSizeKB();
KX_EXPORT int KXCacheGetCurrentSizeKB();
KX_EXPORT void KXCacheClear();
KX_EXPORT int KXSetMaxNumThreads(int count);

// ---- the host: called on the kernel's thread while it computes; null removes a callback ----

KX_EXPORT void KXHostSetProgressCB(void* user, void (*callback)(void* user, const char* source, const char* status));
/// The callback returns 1 to stop the computation. Through its second argument, null allowed, it may hand out the
/// notify field that was pressed meanwhile.
KX_EXPORT void KXHostSetBreakCheckCB(void* user, int (*callback)(void* user, void** pressedField));
KX_EXPORT void KXHostUpdateProgress(const char* source, const char* status);

/// How node fields hold the scene-graph nodes they point to. The scene-graph bridge sets both.
KX_EXPORT void KXSetSoNodeReferenceCB(void (*ref)(void* node), void (*unref)(void* node));

// ---- modules ----

/// Null when no module type of that name is registered or its constructor fails. The caller owns the module.
KX_EXPORT void* KXCreateModuleFromName(const char* type);
/// Also ends its sensors' attachments and its connections. A module that computes is destroyed when it has finished.
KX_EXPORT void KXDeleteModule(void* module);
KX_EXPORT int KXModuleGetNumFields(void* module);
KX_EXPORT void* KXModuleGetIndexedField(void* module, int index);
KX_EXPORT void* KXModuleGetField(void* module, const char* name);
/// Between these two, field values are stored and sensors fire, but the module itself hears nothing. They nest.
KX_EXPORT void KXBeginLoadFields(void* module);
KX_EXPORT void KXEndLoadFields(void* module);
KX_EXPORT void KXBeginSaveFields(void* module);
KX_EXPORT void KXEndSaveFields(void* module);

// ---- fields ----

KX_EXPORT const char* KXFieldGetName(void* field);
KX_EXPORT const char* KXFieldGetType(void* field); ///< Such as "IntField" or "InputConnectorField".
KX_EXPORT int KXFieldGetNumEnums(void* field);
KX_EXPORT const char* KXFieldGetEnumName(void* field, int index, int* value);
/// Copies the value's text, cut and terminated to fit; returns the size that the whole text needs with its zero.
KX_EXPORT int KXFieldGetValue(void* field, char* buffer, int size);
/// The value of a field of one to six numbers (flags are 0 and 1) without its text. Returns how many it wrote, 0 for
/// every other field.
KX_EXPORT int KXFieldGetNumbers(void* field, double* numbers, int size);
/// Notifies on every call, also when the value stays the same.
KX_EXPORT int KXFieldSetValue(void* field, const char* text);
KX_EXPORT int KXFieldSetIntValue(void* field, int value);
KX_EXPORT int KXPointerFieldSetPtr(void* field, void* pointer);
KX_EXPORT int KXFieldTouch(void* field);

/// The target takes the source's value at once and on every change; its former source is forgotten.
KX_EXPORT int KXFieldConnectFrom(void* target, void* source);
/// For image connectors: images computed behind the target become stale, and nobody is notified.
KX_EXPORT int KXImageFieldConnectFromNoNotify(void* target, void* source);
KX_EXPORT int KXFieldDisconnect(void* target);

/// A sensor calls back inside every call that changes or touches its field. Attaching moves it; attaching, detaching
/// and deleting are harmless in any order, also after the field has gone.
KX_EXPORT void* KXCreateFieldSensor(void* user, void (*callback)(void* user, void* field));
KX_EXPORT int KXFieldSensorAttach(void* sensor, void* field);
KX_EXPORT int KXFieldSensorDetach(void* sensor);
KX_EXPORT void KXDeleteFieldSensor(void* sensor);

// ---- objects and types ----

KX_EXPORT void* KXBaseFieldGetPtr(void* field);
KX_EXPORT int KXBaseFieldSetPtr(void* field, void* object); ///< The field does not own the object.
KX_EXPORT void* KXSoNodeFieldGetPtr(void* field);
KX_EXPORT int KXSoNodeFieldSetPtr(void* field, void* node);
KX_EXPORT const char* KXBaseGetType(void* object);
KX_EXPORT int KXBaseIsDerivedFrom(void* object, const char* type); ///< 1 when of that type or below it.
KX_EXPORT const void* KXBaseGetTypeObject(void* object);
KX_EXPORT const void* KXTypeGetParentType(const void* type); ///< Null at the root.
KX_EXPORT const char* KXTypeGetName(const void* type);
/// The held object's state as text, to be given back with the second function; null when it has none.
KX_EXPORT char* KXBaseFieldGetPersistentState(void* field);
KX_EXPORT void KXBaseFieldClearPersistentState(void* field, char* state);
KX_EXPORT int KXBaseFieldSetPersistentState(void* field, const char* state);

// ---- images: `output` is an output connector field, or an input connector field that means its source ----
//
// For an invalid image the result is its error code; extents and range are written as 0, the voxel size as 1, and
// type and matrices stay as the caller set them. Matrices are 16 floats row after row, translation in the last column.

KX_EXPORT int KXGetImageState(void* output);               ///< 0 for a valid image.
KX_EXPORT const char* KXGetImageStateString(void* output); ///< "" for a valid image.
KX_EXPORT int KXImageGetSize6D(void* output, int* x, int* y, int* z, int* c, int* t, int* u);
KX_EXPORT int KXImageGetPageSize6D(void* output, int* x, int* y, int* z, int* c, int* t, int* u);
KX_EXPORT int KXImageGetVoxelSize(void* output, float* x, float* y, float* z);
KX_EXPORT int KXImageGetType(void* output, int* type, int* bytesPerVoxel);
KX_EXPORT int KXImageGetMinValue(void* output, double* value);
KX_EXPORT int KXImageGetMaxValue(void* output, double* value);
KX_EXPORT int KXImageGetVoxelToWorldMatrix(void* output, float* matrix);
KX_EXPORT int KXImageGetWorldToVoxelMatrix(void* output, float* matrix); ///< An error when there is no inverse.
KX_EXPORT int KXImageMapWorldToVoxel(void* output, float x, float y, float z, float* vx, float* vy, float* vz);
KX_EXPORT int KXImageMapVoxelToWorld(void* output, float x, float y, float z, float* wx, float* wy, float* wz);
/// Null when there is none of exactly that type, which is no error. The image keeps the extension.
KX_EXPORT int KXImageGetFirstImagePropertyExtensionByType(void* output, const char* type, const void** extension);
/// Null when there is none, which is no error. The caller takes a reference if it keeps the list.
KX_EXPORT int KXImageGetDicomTagList(void* output, void** list);

/// Tiles: `*buffer` is the caller's and holds every voxel of the box in `type`, x fastest, then y, z, c, t, u.
/// A box is given by its first voxel and its extent; one that leaves the image is an error. The scaled forms map
/// sourceMin..sourceMax to targetMin..targetMax; values are then cut to the range of `type`, and towards zero for its
/// integers.
KX_EXPORT int KXImageGetTile3D(void* output, void** buffer, int x, int y, int z, int sx, int sy, int sz, int type);
KX_EXPORT int KXImageGetScaledTile3D(
    void* output, void** buffer, int x, int y, int z, int sx, int sy, int sz, int type, double sourceMin,
    double sourceMax, double targetMin, double targetMax);
KX_EXPORT int KXImageGetTile6D(
    void* output, void** buffer, int x, int y, int z, int c, int t, int u, int sx, int sy, int sz, int sc, int st,
    int su, int type);
KX_EXPORT int KXImageGetScaledTile6D(
    void* output, void** buffer, int x, int y, int z, int c, int t, int u, int sx, int sy, int sz, int sc, int st,
    int su, int type, double sourceMin, double sourceMax, double targetMin, double targetMax);
/// 1 when a tile of this box can be had without computing anything, so that it may be asked for inside a paint.
KX_EXPORT int KXImageIsTileCached(
    void* output, int x, int y, int z, int c, int t, int u, int sx, int sy, int sz, int sc, int st, int su);

KX_EXPORT long long KXGetPageMemorySize(void* output); ///< Bytes of the image's computed pages.
KX_EXPORT long long KXGetMemoryImgSize(void* output);
KX_EXPORT int KXClearPages(void* output);
KX_EXPORT int KXClearMemoryImg(void* output);
KX_EXPORT int KXClearPagesAndMemoryImg(void* output);
}
