#pragma once

#include "kxLoggerBase.h"

namespace kx {

/// Collects the kernel's messages in a string field, whose oldest part is cut off.
class KXDIAGNOSIS_EXPORT Console : public LoggerBase
{
    KX_CLASS(Console, LoggerBase)
public:
    Console();
    ~Console() override;

    void activateAttachments() override;

    IntField& getMaxConsoleSizeFld() const { return *_maxConsoleSize; }
    StringField& getConsoleStringFld() const { return *_consoleString; }

protected:
    void _appendStringToOutput(const std::string& text) override;
    void _copyOutputSettings() override;
    void _showOutput() override;
    void _clearOutput() override;

private:
    std::string _takeWaitingText();

    IntField* _maxConsoleSize;
    StringField* _consoleString;

    // Under _mutex.
    size_t _limit = 0;
    std::string _waitingText;
};

} // namespace kx
