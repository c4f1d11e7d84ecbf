#pragma once

#include "kxDateTime.h"
#include "kxErrorCodes.h"
#include "kxMutex.h"
#include "kxRelaxed.h"
#include "kxTypeDefs.h"
#include "kxUtilsExport.h"

#include <cstdint>
#include <iosfwd>
#include <streambuf>
#include <string>
#include <string_view>
#include <vector>

namespace kx {

/// The parts of one report, as output callbacks receive them.
class KXUTILS_EXPORT ErrorOutputInfos
{
public:
    ErrorOutputInfos();

    KXMessageType messageType = KX_WARNING;
    int errorCode = 0;
    std::string prefix = "KX";
    std::string functionLabel;
    std::string functionName;
    std::string message;
    std::string handling; ///< with the dumps of object and function trace
    std::string fileName;
    DateTime dateTime;
    int lineNumber = 0; ///< negative when unknown
};

/// Through KXErrorOutput, its one instance, every kernel-side library reports.
///
/// A report is filtered, composed into one text, given to the output callbacks in their order, written to the console
/// and followed by the termination mode of its type, also when it was filtered out. Reports of several threads are
/// delivered one at a time; a callback may itself report, but must not wait for another thread, which may want to
/// report too. Single callbacks may be added and removed meanwhile; debug names are changed on the thread that
/// configures the process, before others report.
class KXUTILS_EXPORT ErrorOutput
{
public:
    ErrorOutput();

    void printAndNotify(
        KXMessageType type, std::string_view prefix, std::string_view functionLabel, std::string_view functionName,
        std::string_view message, std::string_view handling, std::string_view fileName, int line,
        const void* object = nullptr, const RuntimeType* objectType = nullptr,
        int errorCode = KX_NO_ERROR_MESSAGE) const;
    /// The same, but the program goes on whatever the termination mode.
    void printAndGoOn(
        KXMessageType type, std::string_view prefix, std::string_view functionLabel, std::string_view functionName,
        std::string_view message, std::string_view handling, std::string_view fileName, int line,
        const void* object = nullptr, const RuntimeType* objectType = nullptr,
        int errorCode = KX_NO_ERROR_MESSAGE) const;

    /// The message is the code with its description; the record carries KX_NO_ERROR_MESSAGE, not the code.
    void printAndNotify(
        KXMessageType type, std::string_view prefix, std::string_view functionLabel, std::string_view functionName,
        int errorCode, std::string_view handling, std::string_view fileName, int line, const void* object = nullptr,
        const RuntimeType* objectType = nullptr) const;

    /// Prints when full debugging is on, or when debug messages pass the filter and the name was added as debug name
    /// or is an environment variable with a number other than 0.
    void handleDebugPrint(
        std::string_view debugName, std::string_view prefix, const char* message, const char* fileName, int line) const;
    void handleDebugPrint(
        std::string_view debugName, std::string_view prefix, const std::ostringstream& message, const char* fileName,
        int line) const;

    void setMessageFilter(unsigned messageTypeBits);
    unsigned getMessageFilter() const { return _messageTypeBits; }
    /// Shows every report regardless of the filter.
    void setFullDebuggingOn(bool on);
    bool isFullDebuggingOn() const { return _isFullDebuggingOn; }
    void sendMessagesToCout(bool send);
    bool areMessagesSentToCout() const { return _sendToCout; }
    void sendMessagesToCerr(bool send);
    bool areMessagesSentToCerr() const { return _sendToCerr; }

    void setMaxNumTraceListDumps(uint16_t lines);
    uint16_t getMaxNumTraceListDumps() const { return _maxNumTraceListDumps; }
    void setMaxNumTraceStackDumps(uint16_t lines);
    uint16_t getMaxNumTraceStackDumps() const { return _maxNumTraceStackDumps; }
    void setTraceDumpMessageBits(unsigned messageTypeBits);
    unsigned getTraceDumpMessageBits() const { return _traceDumpMessageBits; }

    /// Types that are not a single message type and modes that do not exist are reported and ignored.
    void setTerminationType(KXMessageType type, KXTerminator terminator);
    KXTerminator getTerminationType(KXMessageType type) const;

    void setDumpCB(KXObjectDumpCB callback) { _dumpCB = callback; }
    KXObjectDumpCB getDumpCB() const { return _dumpCB; }

    void addErrorOutputCB(void* userData, KXErrorOutputCB callback);
    /// Removes every registration of this pair.
    void removeErrorOutputCB(void* userData, KXErrorOutputCB callback);
    bool hasErrorOutputCB(void* userData, KXErrorOutputCB callback) const;
    void removeAllErrorOutputCBs();
    /// Calls back on this thread: at once, or after the report that this thread is delivering. There the callback may
    /// do what an output callback may not. Removing an output callback of `userData` on this thread takes it back.
    void callWithoutLock(void* userData, void (*callback)(void* userData)) const;
    unsigned getNumOutputCBs() const { return unsigned(_errorOutputCBList.size()); }

    /// Debug names are kept and compared in upper case.
    void addDebugEnvName(std::string_view name);
    void removeDebugEnvName(std::string_view name);
    bool hasDebugEnvName(std::string_view name) const;
    void removeAllDebugEnvNames();
    unsigned getNumDebugEnvNames() const { return unsigned(_debugEnvStrings.size()); }
    const std::vector<std::string>& getDebugEnvNames() const { return _debugEnvStrings; }

    /// Back to the state after construction, without callbacks and notifications.
    void reset();
    void init() {}
    void destroy() {}

    KXUTILS_EXPORT friend std::ostream& operator<<(std::ostream& stream, const ErrorOutput& output);

protected:
    ErrorOutput(const ErrorOutput& other);
    ErrorOutput& operator=(const ErrorOutput& other);

private:
    struct Report;

    bool isShown(KXMessageType type) const;
    void deliver(const Report& report) const;
    void writeToConsole(const std::string& text) const;
    void terminate(KXMessageType type, int errorCode) const;
    std::string getTraceDump() const;
    using Terminator = Relaxed<KXTerminator> ErrorOutput::*;
    /// Null for a value that is not a single message type.
    static Terminator terminatorOf(KXMessageType type);

    std::streambuf* _defaultCoutBuffer = nullptr;
    std::streambuf* _defaultCerrBuffer = nullptr;
    Relaxed<bool> _sendToCout = true;
    Relaxed<bool> _sendToCerr = false;
    Relaxed<bool> _isFullDebuggingOn = false;
    Relaxed<unsigned> _messageTypeBits = 255u & ~unsigned(KX_DEBUG);
    Relaxed<KXObjectDumpCB> _dumpCB = nullptr;
    Relaxed<KXTerminator> _infoTerm = KX_CONTINUE;
    Relaxed<KXTerminator> _warnTerm = KX_CONTINUE;
    Relaxed<KXTerminator> _errorTerm = KX_CONTINUE;
    Relaxed<KXTerminator> _fatalTerm = KX_CONTINUE;
    Relaxed<KXTerminator> _debugTerm = KX_CONTINUE;
    Relaxed<KXTerminator> _coutTerm = KX_CONTINUE;
    Relaxed<KXTerminator> _cerrTerm = KX_CONTINUE;
    Relaxed<KXTerminator> _otherTerm = KX_CONTINUE;
    Relaxed<uint16_t> _maxNumTraceListDumps = 128;
    Relaxed<uint16_t> _maxNumTraceStackDumps = 128;
    Relaxed<unsigned> _traceDumpMessageBits = KX_FATAL;
    std::vector<void*> _errorUserDataList;
    std::vector<KXErrorOutputCB> _errorOutputCBList;
    std::vector<std::string> _debugEnvStrings;
    mutable Mutex _mutex;
};

/// Lives until the process ends, so that threads still running during exit can report.
extern KXUTILS_EXPORT ErrorOutput& KXErrorOutput;
} // namespace kx
