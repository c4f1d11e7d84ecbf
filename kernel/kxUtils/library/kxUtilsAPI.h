#pragma once

#include "kxErrorCodes.h"
#include "kxTypeDefs.h"
#include "kxUtilsExport.h"

#include <cstdint>
#include <cstdio>

/// The flat interface of kxUtils: plain functions for libraries that do not know its classes.
///
/// Texts are UTF-8 unless a name says otherwise; null texts count as empty. Functions that hand out a new block give it
/// to the caller, who frees it with KXFree. Functions that only act return a kernel error code, 0 for success.

extern "C" {

// --- Messages: forward to kx::KXErrorOutput, see there -------------------------------------------------------------

KXUTILS_EXPORT void KXPrintAndNotify(
    int messageType, const char* prefix, const char* functionLabel, const char* functionName, const char* message,
    const char* handling, const char* fileName, int line, int errorCode);
/// Returns unless the termination mode of fatal errors ends the process.
KXUTILS_EXPORT void KXPrintAndNotifyFatal(const char* fileName, int line, int errorCode);

/// The one flat callback that sees every report; null clears it.
KXUTILS_EXPORT void KXSetMessageCB(void* userData, KXMessageCB callback);
KXUTILS_EXPORT void KXGetMessageCB(void** userData, KXMessageCB* callback);
KXUTILS_EXPORT void KXSetMessageFilter(unsigned messageTypes);
KXUTILS_EXPORT unsigned KXGetMessageFilter();
KXUTILS_EXPORT int KXEnableFullDebugging(int enable);
KXUTILS_EXPORT int KXIsFullDebuggingEnabled();
KXUTILS_EXPORT void KXSetTerminationType(KXMessageType type, KXTerminator terminator);
KXUTILS_EXPORT KXTerminator KXGetTerminationType(KXMessageType type);
KXUTILS_EXPORT void KXSetMaxNumTraceListDumps(unsigned lines);
KXUTILS_EXPORT unsigned KXGetMaxNumTraceListDumps();
KXUTILS_EXPORT void KXSetMaxNumTraceStackDumps(unsigned lines);
KXUTILS_EXPORT unsigned KXGetMaxNumTraceStackDumps();
KXUTILS_EXPORT void KXSetTraceDumpMessageBits(unsigned messageTypes);
KXUTILS_EXPORT unsigned KXGetTraceDumpMessageBits();

KXUTILS_EXPORT void
KXHandleDebugPrint(const char* debugName, const char* prefix, const char* message, const char* fileName, int line);
KXUTILS_EXPORT void KXDebugAddEnvName(const char* name);
KXUTILS_EXPORT void KXDebugRemoveEnvName(const char* name);
KXUTILS_EXPORT int KXDebugHasEnvName(const char* name);
/// Valid until the names change; null behind the last one.
KXUTILS_EXPORT const char* KXDebugGetEnvName(unsigned index);
KXUTILS_EXPORT unsigned KXDebugGetNumEnvNames();
KXUTILS_EXPORT void KXDebugRemoveAllEnvNames();

/// "InvalidErrorCode" for a code that does not exist.
KXUTILS_EXPORT const char* KXGetErrorCodeDescription(int errorCode);
KXUTILS_EXPORT int KXGetNumErrorCodes();
KXUTILS_EXPORT const char* const* KXGetErrorCodeDescriptionTable();
/// -1 when no code has this description.
KXUTILS_EXPORT int KXFindErrorCodeDescription(const char* description);
/// The new code, or -1 when the description is taken or the table is full.
KXUTILS_EXPORT int KXAddNewErrorCodeDescription(const char* description);

/// The names of the modes of KXTerminator.
extern KXUTILS_EXPORT const char* const KXTerminatorStrings[4];

// --- Notification: forward to kx::KXNotify ---------------------------------------------------------------------------

/// Returns the previous state.
KXUTILS_EXPORT int KXSetNotifyEnabled(int flag);
KXUTILS_EXPORT int KXIsNotifyEnabled();

// --- Library, version, switches --------------------------------------------------------------------------------------

/// Called when the library is loaded; 1 also when it was initialized before.
KXUTILS_EXPORT int KXInitializeUtils();
KXUTILS_EXPORT int KXUtilsDestroy();
KXUTILS_EXPORT int KXIsUtilsInitialized();

/// Null pointers are skipped.
KXUTILS_EXPORT void
KXGetVersion(int* major, int* minor, int* classInterface, int* flatInterface, int* build, const char** text);
KXUTILS_EXPORT int KXIsCAPILinkCompatible(int major, int minor, int flatInterface);
KXUTILS_EXPORT int KXIsCPPAPILinkCompatible(int major, int minor, int classInterface, int flatInterface);
/// Every kernel-side library calls this when it is loaded, with the version it was built for. An incompatible one is
/// reported and gives 0; the library may go on.
KXUTILS_EXPORT int KXCheckCPPAPILinkCompatibility(
    int major, int minor, int classInterface, int flatInterface, const char* versionText, const char* initFunctionName);

KXUTILS_EXPORT int KXEnableExceptionHandling(int enable);
/// Always 1: the flat functions always catch.
KXUTILS_EXPORT int KXIsExceptionHandlingEnabled();
/// A mask of KXCheckBits.
KXUTILS_EXPORT void KXSetCheckBitMask(unsigned bitMask);
KXUTILS_EXPORT unsigned KXGetCheckBitMask();
/// Set by the host while kernel code may run on several threads.
KXUTILS_EXPORT int _KXSetMultithreadingActive(int active);
KXUTILS_EXPORT int KXIsMultithreadingActive();

KXUTILS_EXPORT int KXAlwaysExecuted();
extern KXUTILS_EXPORT int KXAlwaysTrue;
extern KXUTILS_EXPORT int KXAlwaysFalse;

// --- Numbers, texts and byte order -----------------------------------------------------------------------------------

/// Reads an address written as a decimal number; null when there is none. Context begins the report of a failure.
KXUTILS_EXPORT void* KXStringToPtr(const char* text, int reportErrors, const char* context);
KXUTILS_EXPORT char* KXIntToStringCopy(int value);
KXUTILS_EXPORT char* KXInt64ToStringCopy(KXint64 value);
KXUTILS_EXPORT char* KXDoubleToStringCopy(double value);

/// Read a decimal number behind blanks; *end is the first character behind it, or the text when there is none.
KXUTILS_EXPORT KXint64 KXint64Scan(const char* text, const char** end);
KXUTILS_EXPORT KXuint64 KXuint64Scan(const char* text, const char** end);

KXUTILS_EXPORT float KXfloatFromKXuint(KXuint64 value);
KXUTILS_EXPORT float KXfloatFromKXuint64(KXuint64 value);
KXUTILS_EXPORT double KXdoubleFromKXuint(KXuint64 value);
KXUTILS_EXPORT double KXdoubleFromKXuint64(KXuint64 value);
KXUTILS_EXPORT long double KXldoubleFromKXuint(KXuint64 value);
KXUTILS_EXPORT long double KXldoubleFromKXuint64(KXuint64 value);

KXUTILS_EXPORT int KXIsLittleEndian();
/// Reverses the bytes of each whole element; bytes behind the last one stay.
KXUTILS_EXPORT void KXSwapBytes(void* buffer, unsigned size, unsigned elementSize);
KXUTILS_EXPORT void KXMakeLittleEndian(void* buffer, unsigned size, unsigned elementSize);
KXUTILS_EXPORT void KXMakeBigEndian(void* buffer, unsigned size, unsigned elementSize);

// --- Host hooks, see kx::ApplicationProperties -----------------------------------------------------------------------

/// Copies the record; null clears it.
KXUTILS_EXPORT void KXSetApplicationPropertiesHook(const KXApplicationPropertiesHook* hook);
KXUTILS_EXPORT KXApplicationPropertiesHook* KXGetApplicationPropertiesHook();

KXUTILS_EXPORT void KXSetEventFilterApplicationHook(KXEventFilterApplicationHook hook, void* userData);
KXUTILS_EXPORT KXEventFilterApplicationHook KXGetEventFilterApplicationHookCB();
KXUTILS_EXPORT void* KXGetEventFilterApplicationHookCBUserData();
/// Asks the host to pass native window messages of this range to a callback. Without a host nothing happens.
KXUTILS_EXPORT void KXAddEventFilterCB(void* callback, void* callbackUserData, int fromMessageId, int toMessageId);
KXUTILS_EXPORT void KXRemoveEventFilterCB(void* callback, void* callbackUserData);

// --- Memory, see kx::Memory ------------------------------------------------------------------------------------------

KXUTILS_EXPORT void* KXAlloc(KXuint64 size, KXMemoryErrorHandling handling);
KXUTILS_EXPORT void* KXRealloc(void* block, KXuint64 size, KXMemoryErrorHandling handling);
KXUTILS_EXPORT void KXFree(void* block);
KXUTILS_EXPORT char* KXStrDup(const char* text, KXMemoryErrorHandling handling);
KXUTILS_EXPORT void* KXMemDup(const void* source, KXuint64 size, KXMemoryErrorHandling handling);

// --- Files -----------------------------------------------------------------------------------------------------------
// Functions that hand out something leave the reason of a failure in errno; KXTranslateErrorCode makes a kernel error
// code of it.

KXUTILS_EXPORT FILE* KXfopen(const char* name, const char* mode);
KXUTILS_EXPORT int KXfclose(FILE* stream);
KXUTILS_EXPORT int KXopen(const char* name, int flags, int permissions);
KXUTILS_EXPORT int KXclose(int descriptor);
KXUTILS_EXPORT int KXremove(const char* name);
KXUTILS_EXPORT int KXrename(const char* oldName, const char* newName);

KXUTILS_EXPORT int KXFileExists(const char* name);
KXUTILS_EXPORT int KXFileIsReadable(const char* name);
KXUTILS_EXPORT int KXFileIsWritable(const char* name);
/// -1 on failure, as with the next three.
KXUTILS_EXPORT KXint64 KXFileGetSizeFromName(const char* name);
KXUTILS_EXPORT KXint64 KXFileGetSizeFromDescriptor(int descriptor);
KXUTILS_EXPORT KXint64 KXFileGetBytePos(int descriptor);
KXUTILS_EXPORT KXint64 KXFileSetBytePos(int descriptor, KXint64 position);

/// The reading functions return a new block or null. A chunk that reaches behind the end of the file is cut there.
/// The string forms add a terminating 0 behind the bytes read.
KXUTILS_EXPORT void* KXFileReadAllAsBinary(const char* name);
KXUTILS_EXPORT char* KXFileReadAllAsString(const char* name);
KXUTILS_EXPORT void* KXFileReadChunkAsBinary(const char* name, KXuint64 offset, KXuint64 size);
KXUTILS_EXPORT char* KXFileReadChunkAsString(const char* name, KXuint64 offset, KXuint64 size);
/// positionChoice: 0 reads from offset, 1 from the descriptor's current position.
KXUTILS_EXPORT void*
KXFileReadChunkAsBinaryFromDesc(int descriptor, KXuint64 offset, KXuint64 size, int positionChoice);
KXUTILS_EXPORT char* KXFileReadChunkAsStringFromDesc(int descriptor, KXuint64 offset, KXuint64 size);
KXUTILS_EXPORT void* _KXFileReadFileChunk(const char* name, KXuint64 offset, KXuint64 size, int terminate);
KXUTILS_EXPORT void* _KXFileReadFileChunkFromFileDesc(int descriptor, KXuint64 offset, KXuint64 size, int terminate);

/// The Write functions create or replace the file, the Append functions create it when it is missing.
KXUTILS_EXPORT int KXFileWriteStringData(const char* name, const char* text);
KXUTILS_EXPORT int KXFileWriteBinaryData(const char* name, const void* data, unsigned count);
KXUTILS_EXPORT int KXFileAppendStringData(const char* name, const char* text);
KXUTILS_EXPORT int KXFileAppendBinaryData(const char* name, const void* data, unsigned count);
KXUTILS_EXPORT int KXFileAppendBinaryDataWithDescriptor(int descriptor, const void* data, unsigned count);
KXUTILS_EXPORT int KXFileWriteBinaryDataAt(int descriptor, KXint64 position, const void* data, unsigned count);

/// The prefix, which may hold a path, followed by digits. Open the file exclusively: another process may be faster.
KXUTILS_EXPORT char* KXGetNonExistingRandomFileName(const char* prefix);
/// Stores the kernel error code for errno.
KXUTILS_EXPORT void KXTranslateErrorCode(int* errorCode);

// --- Unicode ---------------------------------------------------------------------------------------------------------
// Null for null and for malformed input. Characters that Latin-1 lacks become '?'.

KXUTILS_EXPORT uint16_t* KXConvertUTF8ToUTF16(const char* text);
KXUTILS_EXPORT uint32_t* KXConvertUTF8ToUTF32(const char* text);
KXUTILS_EXPORT char* KXConvertUTF8ToLatin1(const char* text);
KXUTILS_EXPORT char* KXConvertUTF16ToUTF8(const uint16_t* text);
KXUTILS_EXPORT char* KXConvertUTF16ToLatin1(const uint16_t* text);
KXUTILS_EXPORT char* KXConvertLatin1ToUTF8(const char* text);
KXUTILS_EXPORT uint16_t* KXConvertLatin1ToUTF16(const char* text);
}

/// The same with a function name and a reason.
KXUTILS_EXPORT void
KXPrintAndNotifyFatal(const char* functionName, int errorCode, const char* reason, const char* fileName, int line);
