#pragma once

// long long, not int64_t: that is long here, and both are written side by side in overload sets.
using KXint64 = long long;
using KXuint64 = unsigned long long;

/// What a report is. A report carries one bit; masks such as the message filter combine them.
enum KXMessageType : unsigned {
    KX_WARNING = 1,
    KX_ERROR = 2,
    KX_FATAL = 4,
    KX_DEBUG = 8,
    KX_COUT = 16,
    KX_CERR = 32,
    KX_INFORMATION = 64,
    KX_OTHER = 128
};

/// What happens to the process after a report of a type.
enum KXTerminator : int { KX_CONTINUE = 0, KX_ABORT = 1, KX_EXIT_WITH_ZERO = 2, KX_EXIT_WITH_ERROR_CODE = 3 };

/// What an allocating function does when it cannot deliver a block. The thrown value is KX_NO_MEMORY, an int.
enum KXMemoryErrorHandling : int {
    KX_MEMORY_RETURN_NULL = 0,
    KX_MEMORY_FATAL_RETURN_NULL = 1,
    KX_MEMORY_THROW = 2,
    KX_MEMORY_FATAL_THROW = 3
};

/// Additional run-time checks, see KXSetCheckBitMask.
enum KXCheckBits : unsigned { KX_CHECK_EXTENDED = 1 };

namespace kx {
class ErrorOutputInfos;
class RuntimeType;
} // namespace kx

/// Returns a new object of a class.
using KXCreateCB = void* (*)();

/// The text and the record are valid only during the call.
using KXErrorOutputCB = void (*)(void* userData, const char* messageText, const kx::ErrorOutputInfos& infos);

/// The flat form of KXErrorOutputCB. parts holds seven texts: prefix, function label, function name, message, handling,
/// file name, date and time.
using KXMessageCB =
    void (*)(void* userData, int errorCode, KXMessageType type, const char* messageText, int line, const char** parts);

/// Describes an object in a text allocated with kx::Memory, which the caller frees; or returns null.
using KXObjectDumpCB = char* (*)(const void* object, const kx::RuntimeType* type);

using KXNotifyCB = void (*)(unsigned int notificationType, void* userData, void* data1, void* data2);

/// Getters by which the host answers for its properties; each sets *found to 0 when it does not know the name.
/// A returned text stays the host's.
struct KXApplicationPropertiesHook
{
    const char* (*getString)(void* userData, const char* name, short* found) = nullptr;
    int (*getInt)(void* userData, const char* name, short* found) = nullptr;
    double (*getDouble)(void* userData, const char* name, short* found) = nullptr;
    int (*getBool)(void* userData, const char* name, short* found) = nullptr;
    void* userData = nullptr;
};

/// Adds (mode 0) or removes (mode 1) a callback for native window messages in the host application.
using KXEventFilterApplicationHook =
    void (*)(void* hookUserData, int mode, void* callback, void* callbackUserData, int fromMessageId, int toMessageId);
