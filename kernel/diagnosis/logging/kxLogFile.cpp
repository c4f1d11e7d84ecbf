#include "kxLogFile.h"

#include "kxHandlingOff.h"
#include "kxTools.h"

namespace kx {

KX_CLASS_SOURCE(KXLogFile)

KXLogFile::KXLogFile()
{
    const HandlingOff quiet(*this);
    FieldContainer& fields = getFieldContainer();
    _enableLog = fields.addBool("enableLog");
    _logFile = fields.addString("logFile");
    _logFile->setStringValue("$(HOME)/KXLogFile.log");
    _trueLogFile = fields.addString("trueLogFile");
    _logStatus = fields.addString("logStatus");
    _logStatus->setStringValue("Log file okay.");
    _startLogging();
}

KXLogFile::~KXLogFile()
{
    _stopLogging();
}

void KXLogFile::_copyOutputSettings()
{
    _file = _enableLog->getBoolValue() ? _trueLogFile->getStringValue() : std::string();
}

void KXLogFile::_appendStringToOutput(const std::string& text)
{
    if (!_file.empty()) {
        _waitingStatus =
            Tools::appendToLog(_file, text) ? "Message appended to log file." : "Error on log file writing.";
    }
}

void KXLogFile::_showOutput()
{
    const char* const status = _waitingStatus.exchange(nullptr);
    if (status && _logStatus->getStringValue() != status) {
        _logStatus->setStringValue(status);
    }
}

void KXLogFile::_clearOutput()
{
    const std::string file = _trueLogFile->getStringValue();
    _waitingStatus = nullptr;
    if (file.empty()) {
        _logStatus->setStringValue("Invalid file name");
        return;
    }
    _logStatus->setStringValue(Tools::clearLogFile(file, false) ? "Log file cleared." : "Error on log file clearing.");
}

} // namespace kx
