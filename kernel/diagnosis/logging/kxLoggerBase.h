#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"
#include "kxMessageKinds.h"
#include "kxSubscription.h"

#include <array>
#include <atomic>
#include <bitset>
#include <mutex>

namespace kx {

/// Receives the kernel's messages, filters them, lays them out, and hands the text to a subclass.
///
/// Messages come on any thread, but fields belong to the kernel's. So a logger works from a copy of its settings, and
/// what it has to show waits until the kernel's thread comes by with a message or a notification.
class KXDIAGNOSIS_EXPORT LoggerBase : public BaseOp
{
    KX_CLASS(LoggerBase, BaseOp)
public:
    explicit LoggerBase(int numInputs = 0, int numOutputs = 0);

    void handleNotification(Field* field) override;
    void activateAttachments() override;

    BoolField& getLogInformationFld() const { return *_switches[0]; }
    BoolField& getLogWarningsFld() const { return *_switches[1]; }
    BoolField& getLogErrorsFld() const { return *_switches[2]; }
    BoolField& getLogFatalsFld() const { return *_switches[3]; }
    BoolField& getLogDebugsFld() const { return *_switches[4]; }
    BoolField& getLogCoutsFld() const { return *_switches[5]; }
    BoolField& getLogCerrsFld() const { return *_switches[6]; }
    BoolField& getLogOtherFld() const { return *_switches[7]; }
    BoolField& getLogLineFld() const { return *_switches[Line]; }
    BoolField& getLogFileNameFld() const { return *_switches[FileName]; }
    BoolField& getLogTimeFld() const { return *_switches[Time]; }
    BoolField& getLogFuncFld() const { return *_switches[Function]; }
    BoolField& getLogReasonFld() const { return *_switches[Reason]; }
    BoolField& getLogHandlingFld() const { return *_switches[Handling]; }
    BoolField& getLogLibraryPrefixFld() const { return *_switches[Prefix]; }
    BoolField& getLogMessageTypeFld() const { return *_switches[Label]; }
    NotifyField& getClearOutputFld() const { return *_clear; }

protected:
    /// A subclass calls these last in its constructor and first in its destructor, as another thread may report at any
    /// moment.
    void _startLogging();
    void _stopLogging();

    /// On any thread, with _mutex held: touches no field and reports nothing.
    virtual void _appendStringToOutput(const std::string& text) = 0;
    /// On the kernel's thread, with _mutex held: copies the fields that _appendStringToOutput depends on.
    virtual void _copyOutputSettings() = 0;
    /// These two run on the kernel's thread, without the lock.
    virtual void _showOutput() = 0;
    virtual void _clearOutput() = 0;

    std::mutex _mutex;

private:
    /// After one switch for each kind of message.
    enum Switch { Line = numMessageKinds, FileName, Time, Function, Reason, Handling, Prefix, Label, NumSwitches };

    void _copySettings();
    void _handleError(const ErrorOutputInfos& infos);
    void _log(const ErrorOutputInfos& infos);
    std::string _messageLine(const ErrorOutputInfos& infos, const MessageKind& kind) const;
    void _appendMessage(const std::string& text);
    void _showSoon();
    void _showWhatWaits();
    static void _handleErrorCB(void* user, const char* text, const ErrorOutputInfos& infos);
    static void _handleKXNotifyCB(unsigned code, void* user, void*, void*);

    std::array<BoolField*, NumSwitches> _switches;
    NotifyField* _clear;

    // Under _mutex.
    std::bitset<NumSwitches> _isOn;
    unsigned _typeOfOpenBlock = 0;
    bool _endsWithLineFeed = true;

    std::atomic<bool> _isWaiting{false};
    Subscription _subscription{this, _handleKXNotifyCB};
};

} // namespace kx
