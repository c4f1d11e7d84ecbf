#include "kxLoggerBase.h"

#include "kxErrorOutput.h"
#include "kxHandlingOff.h"
#include "kxHost.h"

#include <cmath>
#include <cstdio>

namespace kx {

KX_ABSTRACT_CLASS_SOURCE(LoggerBase)

LoggerBase::LoggerBase(int numInputs, int numOutputs) : BaseOp(numInputs, numOutputs)
{
    const HandlingOff quiet(*this);
    const char* const pieces[] = {"Line",   "FileName", "Time",          "Func",
                                  "Reason", "Handling", "LibraryPrefix", "MessageType"};
    for (size_t i = 0; i < _switches.size(); ++i) {
        const std::string name = i < numMessageKinds ? messageKinds[i].fieldSuffix : pieces[i - numMessageKinds];
        _switches[i] = getFieldContainer().addBool("log" + name);
        _switches[i]->setBoolValue(true);
    }
    _clear = getFieldContainer().addNotify("clear");
}

void LoggerBase::_startLogging()
{
    _copySettings();
    KXErrorOutput.addErrorOutputCB(this, _handleErrorCB);
}

void LoggerBase::_stopLogging()
{
    _subscription.end();
    KXErrorOutput.removeErrorOutputCB(this, _handleErrorCB);
}

void LoggerBase::activateAttachments()
{
    BaseOp::activateAttachments();
    _copySettings();
}

void LoggerBase::handleNotification(Field* field)
{
    _copySettings();
    if (field == _clear) {
        _clearOutput();
    }
}

void LoggerBase::_copySettings()
{
    const std::lock_guard<std::mutex> lock(_mutex);
    for (size_t i = 0; i < _switches.size(); ++i) {
        _isOn[i] = _switches[i]->getBoolValue();
    }
    _copyOutputSettings();
}

void LoggerBase::_handleError(const ErrorOutputInfos& infos)
{
    if (!Host::isKernelThread()) {
        _log(infos);
        return;
    }
    // Off while the output is shown: what its sensors report would be logged without end.
    if (isHandleNotificationOn()) {
        _copySettings();
        _log(infos);
        _showSoon();
    }
}

void LoggerBase::_log(const ErrorOutputInfos& infos)
{
    const std::lock_guard<std::mutex> lock(_mutex);
    if (_typeOfOpenBlock && _typeOfOpenBlock != infos.messageType) {
        _typeOfOpenBlock = 0;
        if (!_endsWithLineFeed) {
            _appendMessage("\n");
        }
    }
    for (size_t i = 0; i < numMessageKinds; ++i) {
        const MessageKind& kind = messageKinds[i];
        if (kind.type != infos.messageType || !_isOn[i]) {
            continue;
        }
        if (kind.blockHeader) {
            _appendMessage((_typeOfOpenBlock ? "" : kind.blockHeader) + infos.message);
            _typeOfOpenBlock = kind.type;
        } else {
            _appendMessage(_messageLine(infos, kind));
        }
    }
}

std::string LoggerBase::_messageLine(const ErrorOutputInfos& infos, const MessageKind& kind) const
{
    std::string line;
    const auto add = [&line](bool isWanted, std::initializer_list<std::string_view> parts) {
        for (const std::string_view part : parts) {
            line += isWanted ? part : std::string_view();
        }
    };
    const bool hasFile = _isOn[FileName] && !infos.fileName.empty();
    const bool hasLine = _isOn[Line] && infos.lineNumber >= 0;
    const std::string number = std::to_string(infos.lineNumber);
    char time[48];
    std::snprintf(
        time, sizeof time, "%02d:%02d:%02ld:, ", infos.dateTime.hour(), infos.dateTime.minute(),
        std::lrint(infos.dateTime.second()));

    add(hasFile && hasLine, {infos.fileName, "(", number, "):"});
    add(hasFile && !hasLine, {"File=", infos.fileName, ":"});
    add(hasLine && !hasFile, {"Line=", number, ":"});
    add(_isOn[Prefix], {infos.prefix});
    add(_isOn[Label], {kind.label});
    add(_isOn[Time] && !infos.fileName.empty(), {time});
    add(_isOn[Function] && !infos.functionName.empty(), {infos.functionLabel, infos.functionName, ", "});
    add(_isOn[Reason] && !infos.message.empty(), {"Message='", infos.message, "'."});
    add(_isOn[Handling] && !infos.handling.empty(), {"Handling='", infos.handling, "'."});
    return line + '\n';
}

void LoggerBase::_appendMessage(const std::string& text)
{
    if (text.empty()) {
        return;
    }
    _endsWithLineFeed = text.back() == '\n';
    _appendStringToOutput(text);
    _isWaiting = true;
}

/// Sensors of the output may wait for threads that report.
void LoggerBase::_showSoon()
{
    KXErrorOutput.callWithoutLock(this, [](void* logger) { static_cast<LoggerBase*>(logger)->_showWhatWaits(); });
}

void LoggerBase::_showWhatWaits()
{
    if (isHandleNotificationOn() && _isWaiting.exchange(false)) {
        const HandlingOff quiet(*this);
        _showOutput();
        _copySettings(); // a sensor may have changed one unheard
    }
}

void LoggerBase::_handleErrorCB(void* user, const char* /*text*/, const ErrorOutputInfos& infos)
{
    static_cast<LoggerBase*>(user)->_handleError(infos);
}

void LoggerBase::_handleKXNotifyCB(unsigned /*code*/, void* user, void*, void*)
{
    LoggerBase& self = *static_cast<LoggerBase*>(user);
    if (self._isWaiting && Host::isKernelThread() && self.isHandleNotificationOn()) {
        self._showSoon();
    }
}

} // namespace kx
