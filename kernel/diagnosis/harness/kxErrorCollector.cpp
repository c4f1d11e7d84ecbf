/*
 * Registers the object with the kernel's error output and turns incoming messages into counts and,
 * up to a limit, into text. The static callback gets the object back from its first argument;
 * _errorOutput then drops the message when deaf or passes it to collect. Installing also sets the
 * message kinds to KX_CONTINUE, and removal restores the modes saved at that moment.
 */
#include "kxErrorCollector.h"

#include "kxMemoryTester.h"

namespace kx {

ErrorCollector& ErrorCollector::operator=(const ErrorCollector& other)
{
    // Listener, deafness and registration stay those of this object.
    _collected = other._collected;
    return *this;
}

unsigned long ErrorCollector::getTotalNumMess() const
{
    return getNumInformation() + getNumWarnings() + getNumErrors() + getNumFatals() + getNumOtherMess();
}

void ErrorCollector::setCurrentDescription(const std::string& description)
{
    const MemoryTester::Sleep uncounted;
    _collected.description = description;
}

void ErrorCollector::collect(KXMessageType type, const char* text)
{
    const MemoryTester::Sleep uncounted;
    switch (type) {
    case KX_INFORMATION:
        ++_collected.information;
        break;
    case KX_WARNING:
        ++_collected.warnings;
        break;
    case KX_ERROR:
        ++_collected.errors;
        break;
    case KX_FATAL:
        ++_collected.fatals;
        break;
    default:
        ++_collected.others;
    }
    // A module that reports in a loop would fill the memory, and a view would take minutes to show it all.
    constexpr size_t maxTextSize = 500000;
    // Tested before appending, so the message that crosses the limit is kept whole and the notice
    // follows it once. At 499,990 characters a message of 50 still goes in; the next one is only
    // counted.
    if (_collected.text.size() < maxTextSize) {
        _collected.text += _collected.description + "\n" + text + "\n";
        _collected.text += _collected.text.size() < maxTextSize ? "" : "\nFurther messages are only counted.\n";
    }
    if (_listener) {
        _listener(type, text);
    }
}

void ErrorCollector::_setKXErrorHandler(bool install)
{
    // A copy is not installed, so its destructor returns here and leaves the kernel's modes alone.
    // A second install would save KX_CONTINUE as the former mode.
    if (install == _isInstalled) {
        return;
    }
    _isInstalled = install;
    if (install) {
        _collected = Collected();
        _collected.text.reserve(64000);
        KXErrorOutput.addErrorOutputCB(this, _errorOutputCB);
    } else {
        KXErrorOutput.removeErrorOutputCB(this, _errorOutputCB);
    }
    for (size_t i = 0; i < numMessageKinds; ++i) {
        if (install) {
            _formerModes[i] = KXErrorOutput.getTerminationType(messageKinds[i].type);
        }
        KXErrorOutput.setTerminationType(messageKinds[i].type, install ? KX_CONTINUE : _formerModes[i]);
    }
}

void ErrorCollector::_errorOutput(const char* text, const ErrorOutputInfos& infos)
{
    if (!_isDeaf) {
        collect(infos.messageType, text ? text : "");
    }
}

void ErrorCollector::_errorOutputCB(void* collector, const char* text, const ErrorOutputInfos& infos)
{
    static_cast<ErrorCollector*>(collector)->_errorOutput(text, infos);
}

} // namespace kx
