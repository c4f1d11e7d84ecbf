#pragma once

#include "kxLoggerBase.h"

namespace kx {

/// Appends each of the kernel's messages to a file at once, and holds no file open.
///
/// It writes to "trueLogFile". Its definition's script fills that from "logFile", which may hold variables.
class KXDIAGNOSIS_EXPORT KXLogFile : public LoggerBase
{
    KX_CLASS(KXLogFile, LoggerBase)
public:
    KXLogFile();
    ~KXLogFile() override;

    BoolField& getEnableLogFld() const { return *_enableLog; }
    StringField& getLogFileFld() const { return *_logFile; }
    StringField& getTrueLogFileFld() const { return *_trueLogFile; }
    StringField& getLogStatusFld() const { return *_logStatus; }

protected:
    void _appendStringToOutput(const std::string& text) override;
    void _copyOutputSettings() override;
    void _showOutput() override;
    void _clearOutput() override;

private:
    BoolField* _enableLog;
    StringField* _logFile;
    StringField* _trueLogFile;
    StringField* _logStatus;

    /// Under _mutex; empty while nothing is to be written.
    std::string _file;
    std::atomic<const char*> _waitingStatus{nullptr};
};

} // namespace kx
