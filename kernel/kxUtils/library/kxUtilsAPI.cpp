#include "kxUtilsAPI.h"
#include "kxBase.h"
#include "kxErrorOutput.h"
#include "kxNotify.h"
#include "kxRuntime.h"
#include "kxTraceBuffer.h"

#include <string>
#include <type_traits>

using kx::KXErrorOutput;
using kx::KXNotify;

namespace kx {
void removeAddedErrorCodes();
}

int KXAlwaysTrue = 1;
int KXAlwaysFalse = 0;

static bool isInitialized = false;
static kx::Relaxed<int> isMultithreadingActive = 0;
static kx::Relaxed<unsigned> checkBitMask = 0u;

static void* messageCBUserData = nullptr;
static KXMessageCB messageCB = nullptr;

static KXEventFilterApplicationHook eventFilterHook = nullptr;
static void* eventFilterHookUserData = nullptr;

static const char* textOf(const char* text)
{
    return text ? text : "";
}

/// Runs the work of a flat function. An exception ends in a report and the fallback value.
template <class Body>
static auto
guarded(const char* functionName, const char* fallbackWord, std::invoke_result_t<Body> fallback, int line, Body body)
{
    try {
        return body();
    } catch (...) {
        KXErrorOutput.printAndNotify(
            KX_FATAL, "KX", "Function=", functionName, KX_UNKNOWN_EXCEPTION,
            std::string("Standard exception checking detected a fatal execution error in this function.Returning ") +
                fallbackWord + ".",
            __FILE__, line);
        return fallback;
    }
}

template <class Body> static void guarded(const char* functionName, int line, Body body)
{
    guarded(functionName, "KX_UTILS_EMPTY_PARAM", 0, line, [&] {
        body();
        return 0;
    });
}

// --- Messages --------------------------------------------------------------------------------------------------------

void KXPrintAndNotify(
    int messageType, const char* prefix, const char* functionLabel, const char* functionName, const char* message,
    const char* handling, const char* fileName, int line, int errorCode)
{
    KXErrorOutput.printAndNotify(
        KXMessageType(messageType), textOf(prefix), textOf(functionLabel), textOf(functionName), textOf(message),
        textOf(handling), textOf(fileName), line, nullptr, nullptr, errorCode);
}

void KXPrintAndNotifyFatal(const char* fileName, int line, int errorCode)
{
    KXPrintAndNotify(KX_FATAL, "KX", "", "", "", "", fileName, line, errorCode);
}

void KXPrintAndNotifyFatal(const char* functionName, int errorCode, const char* reason, const char* fileName, int line)
{
    KXErrorOutput.printAndNotify(
        KX_FATAL, "KX", "Function=", textOf(functionName), errorCode, textOf(reason), textOf(fileName), line);
}

static void forwardToMessageCB(void*, const char* messageText, const kx::ErrorOutputInfos& infos)
{
    guarded("kxUtilsAPI:__KXSetMessageCBNotifier(buf, errStr, infos)", __LINE__, [&] {
        if (!messageCB) {
            return;
        }
        // Floods of reports have the same second; reports come one at a time.
        static char dateTime[32];
        static int days = -1;
        static int seconds = -1;
        if (days != infos.dateTime.linDays() || seconds != int(infos.dateTime.linSeconds())) {
            days = infos.dateTime.linDays();
            seconds = int(infos.dateTime.linSeconds());
            infos.dateTime.get(dateTime, sizeof dateTime, nullptr);
        }
        const char* parts[] = {
            infos.prefix.c_str(),
            infos.functionLabel.c_str(),
            infos.functionName.c_str(),
            infos.message.c_str(),
            infos.handling.c_str(),
            infos.fileName.c_str(),
            dateTime};
        messageCB(messageCBUserData, infos.errorCode, infos.messageType, messageText, infos.lineNumber, parts);
    });
}

void KXSetMessageCB(void* userData, KXMessageCB callback)
{
    guarded("kxUtilsAPI:_KXSetMessageCB(userData, callback)", __LINE__, [&] {
        messageCBUserData = userData;
        messageCB = callback;
        if (!KXErrorOutput.hasErrorOutputCB(nullptr, forwardToMessageCB)) {
            KXErrorOutput.addErrorOutputCB(nullptr, forwardToMessageCB);
        }
    });
}

void KXGetMessageCB(void** userData, KXMessageCB* callback)
{
    if (userData) {
        *userData = messageCBUserData;
    }
    if (callback) {
        *callback = messageCB;
    }
}

void KXSetMessageFilter(unsigned messageTypes)
{
    guarded("kxUtilsAPI:_KXSetMessageFilter(messageTypes)", __LINE__, [=] {
        KXErrorOutput.setMessageFilter(messageTypes);
    });
}

unsigned KXGetMessageFilter()
{
    return KXErrorOutput.getMessageFilter();
}

int KXEnableFullDebugging(int enable)
{
    return guarded(
        "kxUtilsAPI:_KXEnableFullDebugging(enable)", "KX_UNKNOWN_EXCEPTION", KX_UNKNOWN_EXCEPTION, __LINE__, [=] {
            if (enable != 0 && enable != 1) {
                return KX_BAD_PARAMETER;
            }
            KXErrorOutput.setFullDebuggingOn(enable);
            return KX_OK;
        });
}

int KXIsFullDebuggingEnabled()
{
    return KXErrorOutput.isFullDebuggingOn();
}

void KXSetTerminationType(KXMessageType type, KXTerminator terminator)
{
    guarded("kxUtilsAPI:_KXSetTerminationType(level, term)", __LINE__, [=] {
        KXErrorOutput.setTerminationType(type, terminator);
    });
}

KXTerminator KXGetTerminationType(KXMessageType type)
{
    return guarded("kxUtilsAPI:_KXGetTerminationType(level)", "KX_CONTINUE", KX_CONTINUE, __LINE__, [=] {
        return KXErrorOutput.getTerminationType(type);
    });
}

void KXSetMaxNumTraceListDumps(unsigned lines)
{
    guarded("kxUtilsAPI:_KXSetMaxNumTraceListDumps(num)", __LINE__, [=] {
        KXErrorOutput.setMaxNumTraceListDumps(uint16_t(lines));
    });
}

unsigned KXGetMaxNumTraceListDumps()
{
    return KXErrorOutput.getMaxNumTraceListDumps();
}

void KXSetMaxNumTraceStackDumps(unsigned lines)
{
    guarded("kxUtilsAPI:_KXSetMaxNumTraceStackDumps(num)", __LINE__, [=] {
        KXErrorOutput.setMaxNumTraceStackDumps(uint16_t(lines));
    });
}

unsigned KXGetMaxNumTraceStackDumps()
{
    return KXErrorOutput.getMaxNumTraceStackDumps();
}

void KXSetTraceDumpMessageBits(unsigned messageTypes)
{
    guarded("kxUtilsAPI:_KXSetTraceDumpMessageBits(messageBitMask)", __LINE__, [=] {
        KXErrorOutput.setTraceDumpMessageBits(messageTypes);
    });
}

unsigned KXGetTraceDumpMessageBits()
{
    return KXErrorOutput.getTraceDumpMessageBits();
}

void KXHandleDebugPrint(const char* debugName, const char* prefix, const char* message, const char* fileName, int line)
{
    KXErrorOutput.handleDebugPrint(textOf(debugName), textOf(prefix), message, fileName, line);
}

void KXDebugAddEnvName(const char* name)
{
    guarded("kxUtilsAPI:_KXDebugAddEnvName(envName)", __LINE__, [=] { KXErrorOutput.addDebugEnvName(textOf(name)); });
}

void KXDebugRemoveEnvName(const char* name)
{
    guarded(
        "kxUtilsAPI:_KXDebugRemoveEnvName(envName)", __LINE__, [=] { KXErrorOutput.removeDebugEnvName(textOf(name)); });
}

int KXDebugHasEnvName(const char* name)
{
    return guarded("kxUtilsAPI:_KXDebugHasEnvName(envName)", "0", 0, __LINE__, [=] {
        return int(KXErrorOutput.hasDebugEnvName(textOf(name)));
    });
}

const char* KXDebugGetEnvName(unsigned index)
{
    const auto& names = KXErrorOutput.getDebugEnvNames();
    return index < names.size() ? names[index].c_str() : nullptr;
}

unsigned KXDebugGetNumEnvNames()
{
    return KXErrorOutput.getNumDebugEnvNames();
}

void KXDebugRemoveAllEnvNames()
{
    guarded("kxUtilsAPI:_KXDebugRemoveAllEnvNames()", __LINE__, [] { KXErrorOutput.removeAllDebugEnvNames(); });
}

// --- Notification ----------------------------------------------------------------------------------------------------

int KXSetNotifyEnabled(int flag)
{
    const bool wasEnabled = KXNotify.isEnabled();
    KXNotify.setEnabled(flag);
    return wasEnabled;
}

int KXIsNotifyEnabled()
{
    return KXNotify.isEnabled();
}

// --- Library and switches --------------------------------------------------------------------------------------------

int KXInitializeUtils()
{
    KX_TRACE("KXInitializeUtils( )");
    if (isInitialized) {
        return 1;
    }
    try {
        _KXSetMultithreadingActive(0);
        kx::removeAddedErrorCodes();
        kx::Runtime::init();
        KXEnableExceptionHandling(0);
        if (!kx::Base::getClassTypeId()) {
            kx::Base::initClass();
        }
        isInitialized = true;
        return 1;
    } catch (...) {
        return 0;
    }
}

int KXUtilsDestroy()
{
    KX_TRACE("KXUtilsDestroy( )");
    if (isInitialized) {
        kx::removeAddedErrorCodes();
    }
    isInitialized = false;
    return 1;
}

int KXIsUtilsInitialized()
{
    return isInitialized;
}

int KXEnableExceptionHandling(int enable)
{
    return guarded(
        "kxUtilsAPI:_KXEnableExceptionHandling(enable)", "KX_UNKNOWN_EXCEPTION", KX_UNKNOWN_EXCEPTION, __LINE__, [=] {
            if (enable != 0 && enable != 1) {
                return KX_BAD_PARAMETER;
            }
            KXNotify.notify(kx::NotifyExceptionHandling);
            return KX_OK;
        });
}

int KXIsExceptionHandlingEnabled()
{
    return 1;
}

void KXSetCheckBitMask(unsigned bitMask)
try {
    const unsigned validBits = KX_CHECK_EXTENDED;
    if (bitMask & ~validBits) {
        KXErrorOutput.printAndNotify(
            KX_ERROR, "KX", "Function=", "kxUtilsAPI: Function KXSetCheckBitMask", KX_BAD_PARAMETER,
            "Invalid bit specification in bitMask parameter; see KXCheckBits enumerator in kxTypeDefs for details. "
            "Ignoring invalid bits.",
            __FILE__, __LINE__);
    }
    checkBitMask = bitMask & validBits;
    KXNotify.notify(kx::NotifyCheckBitMask);
} catch (...) {
    KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_UNKNOWN_EXCEPTION);
}

unsigned KXGetCheckBitMask()
{
    return checkBitMask;
}

int _KXSetMultithreadingActive(int active)
{
    isMultithreadingActive = active;
    return active;
}

int KXIsMultithreadingActive()
{
    return isMultithreadingActive;
}

int KXAlwaysExecuted()
{
    return KXAlwaysTrue;
}

// --- Event filters of the host ---------------------------------------------------------------------------------------

void KXSetEventFilterApplicationHook(KXEventFilterApplicationHook hook, void* userData)
{
    eventFilterHook = hook;
    eventFilterHookUserData = userData;
}

KXEventFilterApplicationHook KXGetEventFilterApplicationHookCB()
{
    return eventFilterHook;
}

void* KXGetEventFilterApplicationHookCBUserData()
{
    return eventFilterHookUserData;
}

void KXAddEventFilterCB(void* callback, void* callbackUserData, int fromMessageId, int toMessageId)
{
    guarded("kxUtilsAPI:_KXAddEventFilterCB(cb, usrData, fromMessageId, toMessageId)", __LINE__, [=] {
        if (eventFilterHook) {
            eventFilterHook(eventFilterHookUserData, 0, callback, callbackUserData, fromMessageId, toMessageId);
        }
    });
}

void KXRemoveEventFilterCB(void* callback, void* callbackUserData)
{
    guarded("kxUtilsAPI:_KXRemoveEventFilterCB(cb, usrData)", __LINE__, [=] {
        if (eventFilterHook) {
            eventFilterHook(eventFilterHookUserData, 1, callback, callbackUserData, 0, 0);
        }
    });
}
