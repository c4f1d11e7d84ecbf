/*
 * Turns a report into one line of text and passes it to the registered callbacks and the console,
 * then ends the process if the termination mode of the message type says so. A report runs through
 * isShown, deliver and terminate; deliver collects the dumps first and then holds _mutex while it
 * composes, calls back and writes. Thread-local state counts nested deliveries and queues calls
 * that have to wait until the lock is free. The setters store a value and notify listeners when it
 * changed.
 */
#include "kxErrorOutput.h"
#include "kxGuard.h"
#include "kxMemory.h"
#include "kxNotify.h"
#include "kxTraceBuffer.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <initializer_list>
#include <iostream>
#include <memory>
#include <sstream>

const char* const KXTerminatorStrings[4] = {"Continue", "Abort", "ExitWithZero", "ExitWithErrorCode"};

namespace kx {
namespace {

// Up to this many callbacks or debug names, adding one does not move the existing entries in
// memory.
const size_t reservedEntries = 256;

struct Label
{
    KXMessageType type;
    const char* text;
};
// The type is tested bit by bit in this order, so a report with the warning and the error bit
// starts with "Warning:Error:".
const Label messageLabels[] = {
    {KX_INFORMATION, "Information:"},
    {KX_WARNING, "Warning:"},
    {KX_ERROR, "Error:"},
    {KX_FATAL, "Fatal Error:"},
    {KX_DEBUG, "Debug:"},
    {KX_COUT, "Cout:"},
    {KX_CERR, "Cerr:"},
};

// While an exception that came out of a report is reported, the next one is not: a callback that always throws would
// otherwise be called for ever.
thread_local bool isReportingException = false;

// How many reports this thread is delivering, one inside the other, and what it is to call afterwards.
thread_local int deliveryDepth = 0;
// The list is never destroyed: reports come also while the process ends.
using Calls = std::vector<std::pair<void*, void (*)(void*)>>;
thread_local Calls* callsAfterDelivery = nullptr;

// Counts by scope, so that the depth is right again also when a callback throws.
struct Delivery
{
    Delivery() { ++deliveryDepth; }
    ~Delivery() { --deliveryDepth; }
};

// Does nothing inside a delivery: a nested report leaves the queue to the outermost one, which
// comes here after its lock is released.
void makeCallsAfterDelivery()
{
    while (deliveryDepth == 0 && callsAfterDelivery && !callsAfterDelivery->empty()) {
        // Copied and taken off the queue before the call, because the callback may itself queue or
        // withdraw calls, and because a call that throws must not be repeated.
        const auto [userData, callback] = callsAfterDelivery->front();
        callsAfterDelivery->erase(callsAfterDelivery->begin());
        callback(userData);
    }
}

// Taken by the thread that ends the process and never given back: exit must not run on two threads.
std::recursive_mutex exitMutex;

// Changes ASCII letters only and ignores the locale, so a name gives the same key everywhere;
// other bytes stay as they are.
std::string toUpper(std::string_view name)
{
    std::string upper(name);
    for (char& c : upper) {
        if (c >= 'a' && c <= 'z') {
            c = char(c - 'a' + 'A');
        }
    }
    return upper;
}

void append(std::string& text, std::initializer_list<std::string_view> parts)
{
    for (const std::string_view part : parts) {
        text += part;
    }
}

void appendLocation(std::string& text, std::string_view fileName, int line)
{
    const size_t shownLength = 30;
    const bool isShortened = fileName.size() > shownLength;
    const std::string_view dots = isShortened ? "..." : "";
    const std::string_view file = isShortened ? fileName.substr(fileName.size() - shownLength) : fileName;
    if (line >= 0 && file.empty()) {
        append(text, {"Line=", std::to_string(line), ":"});
    } else if (line >= 0) {
        append(text, {dots, file, "(", std::to_string(line), "):"});
    } else if (!file.empty()) {
        append(text, {"File=", dots, file, ":"});
    }
}

/// Hours, minutes and rounded seconds, so that a minute may end with second 60.
void appendTime(std::string& text, const DateTime& time)
{
    int hour, minute;
    double second;
    time.getHMS(&hour, &minute, &second);
    // Two digits and a colon each, so 9:05 and 7.6 seconds become "09:05:08:". The digit
    // arithmetic holds for 0 to 99.
    for (const int number : {hour, minute, int(std::lrint(second))}) {
        text += char('0' + number / 10);
        text += char('0' + number % 10);
        text += ':';
    }
}

// Lists entries from the newest to the oldest, where `index` is the slot after the newest one.
// Slots without text are skipped but still counted, so the printed number is the distance from the
// newest entry and the output may have fewer lines than the limit.
void appendTraceTable(
    std::string& dump, const char* title, unsigned limit, const TraceBuffer<uint16_t>::Table& table, uint16_t index)
{
    if (limit == 0) {
        return;
    }
    dump += title;
    dump += " (limited to " + std::to_string(limit) + " lines):\n";
    for (unsigned i = 0; i < limit; ++i) {
        // The cast makes the index wrap: with index 1 the slots read are 0, then 65535, then
        // 65534.
        const char* text = table[uint16_t(index - 1 - i)];
        if (!text) {
            continue;
        }
        char number[16];
        std::snprintf(number, sizeof number, "%5u ", i);
        dump += number;
        dump += text;
        dump += '\n';
    }
}

// Setting the value that is already there notifies nobody. A listener is called after the store,
// so it reads the new value.
template <class Value> void change(Relaxed<Value>& setting, Value value, Notification notification)
{
    if (setting == value) {
        return;
    }
    setting = value;
    KXNotify.notify(notification);
}
} // namespace

// The time is that of construction. As deliver constructs this before it waits for the lock,
// reports of several threads may appear slightly out of time order.
ErrorOutputInfos::ErrorOutputInfos()
{
    dateTime.now();
}

// Holds views and pointers into the caller's arguments, so it must not outlive the call; what
// callbacks get is the copy in ErrorOutputInfos.
struct ErrorOutput::Report
{
    KXMessageType type;
    std::string_view prefix;
    std::string_view functionLabel;
    std::string_view functionName;
    std::string_view message;
    std::string_view handling;
    std::string_view fileName;
    int line;
    const void* object;
    const RuntimeType* objectType;
    int errorCode;
};

// Remembers the console buffers as they are now. Output redirected later does not affect where
// reports are written, while a redirection made earlier is taken for the console.
ErrorOutput::ErrorOutput() : _defaultCoutBuffer(std::cout.rdbuf()), _defaultCerrBuffer(std::cerr.rdbuf())
{
    _errorUserDataList.reserve(reservedEntries);
    _errorOutputCBList.reserve(reservedEntries);
    _debugEnvStrings.reserve(reservedEntries);
}

ErrorOutput::ErrorOutput(const ErrorOutput& other)
{
    *this = other;
}

// Each object keeps its own mutex, and neither side is locked here. A new setting must be added to
// this list, or copies and reset() will miss it.
ErrorOutput& ErrorOutput::operator=(const ErrorOutput& other)
{
    _defaultCoutBuffer = other._defaultCoutBuffer;
    _defaultCerrBuffer = other._defaultCerrBuffer;
    _sendToCout = other._sendToCout;
    _sendToCerr = other._sendToCerr;
    _isFullDebuggingOn = other._isFullDebuggingOn;
    _messageTypeBits = other._messageTypeBits;
    _dumpCB = other._dumpCB;
    _infoTerm = other._infoTerm;
    _warnTerm = other._warnTerm;
    _errorTerm = other._errorTerm;
    _fatalTerm = other._fatalTerm;
    _debugTerm = other._debugTerm;
    _coutTerm = other._coutTerm;
    _cerrTerm = other._cerrTerm;
    _otherTerm = other._otherTerm;
    _maxNumTraceListDumps = other._maxNumTraceListDumps;
    _maxNumTraceStackDumps = other._maxNumTraceStackDumps;
    _traceDumpMessageBits = other._traceDumpMessageBits;
    _errorUserDataList = other._errorUserDataList;
    _errorOutputCBList = other._errorOutputCBList;
    _debugEnvStrings = other._debugEnvStrings;
    return *this;
}

void ErrorOutput::reset()
{
    *this = ErrorOutput();
}

void ErrorOutput::printAndNotify(
    KXMessageType type, std::string_view prefix, std::string_view functionLabel, std::string_view functionName,
    std::string_view message, std::string_view handling, std::string_view fileName, int line, const void* object,
    const RuntimeType* objectType, int errorCode) const
{
    printAndGoOn(
        type, prefix, functionLabel, functionName, message, handling, fileName, line, object, objectType, errorCode);
    // Runs even if the report was filtered out, so hiding a message type does not switch off its
    // termination mode.
    terminate(type, errorCode);
}

void ErrorOutput::printAndGoOn(
    KXMessageType type, std::string_view prefix, std::string_view functionLabel, std::string_view functionName,
    std::string_view message, std::string_view handling, std::string_view fileName, int line, const void* object,
    const RuntimeType* objectType, int errorCode) const
{
    if (isShown(type)) {
        try {
            deliver(
                {type, prefix, functionLabel, functionName, message, handling, fileName, line, object, objectType,
                 errorCode});
            makeCallsAfterDelivery();
        } catch (...) {
            if (!isReportingException) {
                isReportingException = true;
                try {
                    KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_UNKNOWN_EXCEPTION);
                } catch (...) {
                    // The first exception is the one that the caller gets.
                }
                // The inner handler swallows whatever the second report throws, so this line is
                // always reached and later exceptions are reported again.
                isReportingException = false;
            }
            throw;
        }
    }
}

// Code 19 becomes the message "KX Error 19:BadParameter". The text is built only for a report that
// will be shown, since filtered reports should cost little.
void ErrorOutput::printAndNotify(
    KXMessageType type, std::string_view prefix, std::string_view functionLabel, std::string_view functionName,
    int errorCode, std::string_view handling, std::string_view fileName, int line, const void* object,
    const RuntimeType* objectType) const
{
    const std::string message =
        isShown(type) ? "KX Error " + std::to_string(errorCode) + ":" + KXGetErrorCodeDescription(errorCode)
                      : std::string();
    // The exit status also comes from this constant in the mode that exits with the error code.
    printAndNotify(
        type, prefix, functionLabel, functionName, message, handling, fileName, line, object, objectType,
        KX_NO_ERROR_MESSAGE);
}

bool ErrorOutput::isShown(KXMessageType type) const
{
    // Comes before the filter and the check for outputs, so with full debugging a report is
    // composed even if nobody receives it.
    if (_isFullDebuggingOn) {
        return true;
    }
    if (!(_messageTypeBits & type)) {
        return false;
    }
    // Guards the callback list. A callback that reports comes through here while its own thread
    // holds the lock, so the mutex must let its owner lock it again.
    const std::lock_guard<Mutex> lock(_mutex);
    return _sendToCout || _sendToCerr || !_errorOutputCBList.empty();
}

void ErrorOutput::deliver(const Report& report) const
{
    // First of all, before anything that records itself.
    const std::string traceDump = _traceDumpMessageBits & report.type ? getTraceDump() : std::string();

    // Strings are copied here because callbacks get this record, and the dumps are appended to its
    // handling text.
    ErrorOutputInfos infos;
    infos.messageType = report.type;
    infos.errorCode = report.errorCode;
    infos.prefix = report.prefix;
    infos.functionLabel = report.functionLabel;
    infos.functionName = report.functionName;
    infos.message = report.message;
    infos.handling = report.handling;
    infos.fileName = report.fileName;
    infos.lineNumber = report.line;

    // Read once, so that the pointer that was tested is the one called even if another thread
    // changes the setting. The dump callback runs before the lock is taken.
    const KXObjectDumpCB dumpCB = _dumpCB;
    if (report.object && report.objectType && dumpCB) {
        if (char* dump = dumpCB(report.object, report.objectType)) {
            // The dump belongs to this function and goes back through Memory::freeMemory, so the
            // callback has to allocate it to match. The owner frees it also when appending throws.
            const std::unique_ptr<char, void (*)(void*)> owner(dump, Memory::freeMemory);
            infos.handling += "\nThe following structure has been dumped for error diagnosis:\n";
            infos.handling += dump;
            infos.handling += ".";
        }
    }
    infos.handling += traceDump;

    // Declared before the lock and so destroyed after it: when the depth is back at 0, this
    // thread's lock is already released and the queued calls can run.
    const Delivery delivery;
    const std::lock_guard<Mutex> lock(_mutex);
    std::string text;
    text.reserve(160 + infos.message.size() + infos.handling.size());
    appendLocation(text, infos.fileName, infos.lineNumber);
    if (!infos.prefix.empty()) {
        append(text, {infos.prefix, ":"});
    }
    bool isLabelled = false;
    for (const Label& label : messageLabels) {
        if (report.type & label.type) {
            text += label.text;
            isLabelled = true;
        }
    }
    // A type without a label of its own is marked as debug output, but just while full debugging
    // is on.
    if (!isLabelled && _isFullDebuggingOn) {
        text += "Debug:";
    }
    appendTime(text, infos.dateTime);
    if (!infos.functionName.empty()) {
        append(text, {infos.functionLabel, infos.functionName, ", "});
    }
    if (!infos.message.empty()) {
        append(text, {"Message='", infos.message, "'."});
    }
    if (!infos.handling.empty()) {
        append(text, {"Handling='", infos.handling, "'."});
    }

    // By index: a callback may add or remove callbacks.
    for (size_t i = 0; i < _errorOutputCBList.size(); ++i) {
        // The two lists are parallel: the same index gives a callback and its user data. A
        // callback added during the loop still receives this report.
        _errorOutputCBList[i](_errorUserDataList[i], text.c_str(), infos);
    }

    // Callbacks get the full line, but the console gets the bare message for these two types. The
    // message "abc" sent as KX_COUT is printed as "abc", without time, label or added line end.
    if (report.type == KX_COUT || report.type == KX_CERR) {
        // In the other branch back() is valid because appendTime has put at least the time into
        // the text.
        text = infos.message;
    } else if (text.back() != '\n') {
        text += '\n';
    }
    writeToConsole(text);
}

// Writes through the remembered buffers, past any redirection of std::cout or std::cerr. A
// redirecting buffer that turns output into reports would otherwise receive its own reports again.
void ErrorOutput::writeToConsole(const std::string& text) const
{
    const auto write = [&text](std::ostream& stream, std::streambuf* buffer) {
        // Flushed first, so that what was written to the current buffer earlier goes out before
        // the report.
        stream.flush();
        std::streambuf* redirected = stream.rdbuf(buffer);
        stream << text << std::flush;
        stream.rdbuf(redirected);
    };
    if (_sendToCerr) {
        write(std::cerr, _defaultCerrBuffer);
    }
    if (_sendToCout) {
        write(std::cout, _defaultCoutBuffer);
    }
}

void ErrorOutput::terminate(KXMessageType type, int errorCode) const
{
    // For a type that is not a single message type this call reports a fatal error itself and
    // yields the fatal mode.
    const KXTerminator terminator = getTerminationType(type);
    if (terminator == KX_CONTINUE) {
        return;
    }
    if (terminator == KX_ABORT) {
        std::abort();
    }
    // Another thread that wants to exit stops here until the process is gone. Aborting does not
    // wait for the lock.
    exitMutex.lock();
    if (terminator == KX_EXIT_WITH_ZERO) {
        std::exit(0);
    }
    // The system keeps the lowest 8 bits of the status; a failure must not look like a success.
    const bool isFailure = type == KX_ERROR || type == KX_FATAL;
    // Error code 256 has 0 in its lowest 8 bits, so an error exits with 1 instead; code 19 stays
    // 19. For other types the code is passed on unchanged, even if it is 0.
    std::exit(isFailure && (errorCode & 0xff) == 0 ? 1 : errorCode);
}

std::string ErrorOutput::getTraceDump() const
{
    try {
        std::string dump;
        appendTraceTable(
            dump, "\nCall stack of functions which specified trace infos", _maxNumTraceStackDumps,
            KXGlobalTraceBuffer.getTraceStack(), KXGlobalTraceBuffer.getTraceStackIndex());
        appendTraceTable(
            dump, "\nMost recently called functions which specified trace infos", _maxNumTraceListDumps,
            KXGlobalTraceBuffer.getTraceList(), KXGlobalTraceBuffer.getTraceListIndex());
        return dump;
    } catch (...) {
        // A trace that cannot be built must not cost the report itself, so this text takes its
        // place.
        return "<Could not determine last called functions or function stack>";
    }
}

// A pointer to member serves both the const getter and the setter, so the mapping from type to
// field exists once. Combined bits match no case and give null.
ErrorOutput::Terminator ErrorOutput::terminatorOf(KXMessageType type)
{
    switch (type) {
    case KX_WARNING:
        return &ErrorOutput::_warnTerm;
    case KX_ERROR:
        return &ErrorOutput::_errorTerm;
    case KX_FATAL:
        return &ErrorOutput::_fatalTerm;
    case KX_DEBUG:
        return &ErrorOutput::_debugTerm;
    case KX_COUT:
        return &ErrorOutput::_coutTerm;
    case KX_CERR:
        return &ErrorOutput::_cerrTerm;
    case KX_INFORMATION:
        return &ErrorOutput::_infoTerm;
    case KX_OTHER:
        return &ErrorOutput::_otherTerm;
    }
    return nullptr;
}

KXTerminator ErrorOutput::getTerminationType(KXMessageType type) const
{
    if (const Terminator terminator = terminatorOf(type)) {
        return this->*terminator;
    }
    // This cannot recurse without end, because the nested report has the type KX_FATAL, which
    // terminatorOf knows. If the fatal mode ends the process, the call does not return.
    printAndNotify(
        KX_FATAL, "KX", "Function=", "ErrorOutput::getTerminationType", KX_BAD_PARAMETER,
        "Returning KX_FATAL termination state.", __FILE__, __LINE__);
    return _fatalTerm;
}

void ErrorOutput::setTerminationType(KXMessageType type, KXTerminator terminator)
{
    const Terminator stored = terminatorOf(type);
    // The range test relies on the modes being numbered without gaps from KX_CONTINUE to
    // KX_EXIT_WITH_ERROR_CODE.
    if (!stored || terminator < KX_CONTINUE || terminator > KX_EXIT_WITH_ERROR_CODE) {
        printAndNotify(
            KX_FATAL, "KX", "Function=", "ErrorOutput::setTerminationType", KX_BAD_PARAMETER, "Ignoring call.",
            __FILE__, __LINE__);
        return;
    }
    change(this->*stored, terminator, NotifyTerminationType);
}

void ErrorOutput::setMessageFilter(unsigned messageTypeBits)
{
    change(_messageTypeBits, messageTypeBits, NotifyMessageFilter);
}

void ErrorOutput::setFullDebuggingOn(bool on)
{
    change(_isFullDebuggingOn, on, NotifyFullDebugging);
}

void ErrorOutput::sendMessagesToCout(bool send)
{
    change(_sendToCout, send, NotifyOutputSettings);
}

void ErrorOutput::sendMessagesToCerr(bool send)
{
    change(_sendToCerr, send, NotifyOutputSettings);
}

void ErrorOutput::setMaxNumTraceListDumps(uint16_t lines)
{
    change(_maxNumTraceListDumps, lines, NotifyOutputSettings);
}

void ErrorOutput::setMaxNumTraceStackDumps(uint16_t lines)
{
    change(_maxNumTraceStackDumps, lines, NotifyOutputSettings);
}

void ErrorOutput::setTraceDumpMessageBits(unsigned messageTypeBits)
{
    change(_traceDumpMessageBits, messageTypeBits, NotifyOutputSettings);
}

void ErrorOutput::addErrorOutputCB(void* userData, KXErrorOutputCB callback)
{
    reportExceptions(__FILE__, __LINE__, [&] {
        if (callback) {
            const std::lock_guard<Mutex> lock(_mutex);
            // Makes room in the second list before the first one grows. If memory runs out, it
            // happens while both still have the same length, and the last push_back cannot fail.
            _errorUserDataList.reserve(_errorUserDataList.size() + 1);
            _errorOutputCBList.push_back(callback);
            _errorUserDataList.push_back(userData);
        }
        // Outside the block that holds the lock, so listeners run without this call's lock. They
        // are notified also when the callback was null and nothing was added.
        KXNotify.notify(NotifyOutputCallbacks);
    });
}

void ErrorOutput::removeErrorOutputCB(void* userData, KXErrorOutputCB callback)
{
    // Waits for a report of another thread, so that the callback's owner may go afterwards.
    std::unique_lock<Mutex> lock(_mutex);
    // Backwards, so that erasing an entry moves only entries that have been checked already.
    for (size_t i = _errorOutputCBList.size(); i-- > 0;) {
        if (_errorOutputCBList[i] == callback && _errorUserDataList[i] == userData) {
            _errorOutputCBList.erase(_errorOutputCBList.begin() + i);
            _errorUserDataList.erase(_errorUserDataList.begin() + i);
        }
    }
    lock.unlock();
    // Withdraws the queued calls for this user data, whichever function they name, since their
    // target may be gone when the delivery ends. The queue is per thread, so calls queued on other
    // threads stay.
    if (Calls* calls = callsAfterDelivery) {
        const auto isOfUser = [userData](const auto& call) { return call.first == userData; };
        calls->erase(std::remove_if(calls->begin(), calls->end(), isOfUser), calls->end());
    }
    KXNotify.notify(NotifyOutputCallbacks);
}

// Queues first and then tries to run the queue. Outside a delivery the call is made before this
// returns, after any calls queued earlier; inside one it waits for printAndGoOn.
void ErrorOutput::callWithoutLock(void* userData, void (*callback)(void*)) const
{
    if (!callsAfterDelivery) {
        callsAfterDelivery = new Calls;
    }
    callsAfterDelivery->emplace_back(userData, callback);
    makeCallsAfterDelivery();
}

bool ErrorOutput::hasErrorOutputCB(void* userData, KXErrorOutputCB callback) const
{
    for (size_t i = 0; i < _errorOutputCBList.size(); ++i) {
        if (_errorOutputCBList[i] == callback && _errorUserDataList[i] == userData) {
            return true;
        }
    }
    return false;
}

// Unlike the removal of a single callback, this takes no lock and leaves queued calls in place, so
// no other thread may be reporting meanwhile.
void ErrorOutput::removeAllErrorOutputCBs()
{
    _errorOutputCBList.clear();
    _errorUserDataList.clear();
    KXNotify.notify(NotifyOutputCallbacks);
}

void ErrorOutput::addDebugEnvName(std::string_view name)
{
    // The test ignores case, so adding "Abc" after "ABC" changes nothing and notifies nobody.
    if (name.empty() || hasDebugEnvName(name)) {
        return;
    }
    reportExceptions(__FILE__, __LINE__, [&] { _debugEnvStrings.push_back(toUpper(name)); });
    KXNotify.notify(NotifyDebugNames);
}

void ErrorOutput::removeDebugEnvName(std::string_view name)
{
    const auto removed = std::remove(_debugEnvStrings.begin(), _debugEnvStrings.end(), toUpper(name));
    if (removed == _debugEnvStrings.end()) {
        return;
    }
    _debugEnvStrings.erase(removed, _debugEnvStrings.end());
    KXNotify.notify(NotifyDebugNames);
}

bool ErrorOutput::hasDebugEnvName(std::string_view name) const
{
    return std::find(_debugEnvStrings.begin(), _debugEnvStrings.end(), toUpper(name)) != _debugEnvStrings.end();
}

void ErrorOutput::removeAllDebugEnvNames()
{
    if (_debugEnvStrings.empty()) {
        return;
    }
    _debugEnvStrings.clear();
    KXNotify.notify(NotifyDebugNames);
}

void ErrorOutput::handleDebugPrint(
    std::string_view debugName, std::string_view prefix, const char* message, const char* fileName, int line) const
{
    // The cheap test comes first, so a disabled debug print costs neither a string nor a look into
    // the environment.
    if (!_isFullDebuggingOn && !(_messageTypeBits & KX_DEBUG)) {
        return;
    }
    const std::string name = toUpper(debugName);
    if (!_isFullDebuggingOn && !hasDebugEnvName(name)) {
        // Looked up in upper case and anew at each call: "myFilter" needs the variable MYFILTER.
        // The value 1 prints, while 0 and words such as "yes", which atoi reads as 0, do not.
        const char* value = std::getenv(name.c_str());
        if (!value || std::atoi(value) == 0) {
            return;
        }
    }
    printAndNotify(
        KX_DEBUG, prefix, "DebugCode=", name.empty() ? "<EMPTY>" : name, message ? message : "", "",
        fileName ? fileName : "", line);
}

void ErrorOutput::handleDebugPrint(
    std::string_view debugName, std::string_view prefix, const std::ostringstream& message, const char* fileName,
    int line) const
{
    // The same test as in the other overload, made here already to avoid copying the stream's text
    // for a message that is not printed.
    if (_isFullDebuggingOn || (_messageTypeBits & KX_DEBUG)) {
        handleDebugPrint(debugName, prefix, message.str().c_str(), fileName, line);
    }
}

std::ostream& operator<<(std::ostream& stream, const ErrorOutput& output)
{
    const auto line = [&stream](const char* label, const auto& value) { stream << label << value << '\n'; };
    // Without the cast, the stream would print the contents of the buffer instead of its address.
    line("_defaultCoutBuffer     = ", static_cast<const void*>(output._defaultCoutBuffer));
    line("_defaultCerrBuffer     = ", static_cast<const void*>(output._defaultCerrBuffer));
    line("_sendToCout            = ", bool(output._sendToCout));
    line("_sendToCerr            = ", bool(output._sendToCerr));
    line("_isFullDebuggingOn     = ", bool(output._isFullDebuggingOn));
    line("_messageTypeBits       = ", unsigned(output._messageTypeBits));
    // A function pointer without this cast would be printed as a bool.
    line("_dumpCB                = ", reinterpret_cast<const void*>(output.getDumpCB()));
    line("_infoTerm              = ", int(KXTerminator(output._infoTerm)));
    line("_warnTerm              = ", int(KXTerminator(output._warnTerm)));
    line("_errorTerm             = ", int(KXTerminator(output._errorTerm)));
    line("_fatalTerm             = ", int(KXTerminator(output._fatalTerm)));
    line("_debugTerm             = ", int(KXTerminator(output._debugTerm)));
    line("_coutTerm              = ", int(KXTerminator(output._coutTerm)));
    line("_cerrTerm              = ", int(KXTerminator(output._cerrTerm)));
    line("_otherTerm             = ", int(KXTerminator(output._otherTerm)));
    line("_maxNumTraceListDumps  = ", output.getMaxNumTraceListDumps());
    line("_maxNumTraceStackDumps = ", output.getMaxNumTraceStackDumps());
    line("_traceDumpMessageBits  = ", output.getTraceDumpMessageBits());
    stream << "_errorUserDataList and   \n_errorOutputCBList     = \n";
    const size_t numCallbacks = output._errorOutputCBList.size();
    for (size_t i = 0; i < numCallbacks; ++i) {
        stream << "(_errorOutputCBList[" << i << "], _errorUserDataList[" << i << "]): ("
               << reinterpret_cast<const void*>(output._errorOutputCBList[i]) << ", " << output._errorUserDataList[i]
               << ")" << (i + 1 < numCallbacks ? ",\n" : "\n");
    }
    stream << "_debugEnvStrings       = \n";
    const size_t numNames = output._debugEnvStrings.size();
    for (size_t i = 0; i < numNames; ++i) {
        stream << "_debugEnvStrings[" << i << "]: " << output._debugEnvStrings[i] << (i + 1 < numNames ? ",\n" : "\n");
    }
    return stream;
}
} // namespace kx
