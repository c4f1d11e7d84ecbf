#pragma once

#include "KXDiagnosisExport.h"
#include "kxErrorOutput.h"
#include "kxMessageKinds.h"

#include <array>
#include <functional>

namespace kx {

/// While it lives, it counts and keeps the kernel's messages, and none of them ends the program.
class KXDIAGNOSIS_EXPORT ErrorCollector
{
public:
    ErrorCollector() { _setKXErrorHandler(true); }
    ~ErrorCollector() { _setKXErrorHandler(false); }
    /// A copy has what was collected so far, and hears nothing more.
    ErrorCollector(const ErrorCollector& other) : _collected(other._collected) {}
    ErrorCollector& operator=(const ErrorCollector& other);

    unsigned long getNumInformation() const { return _collected.information; }
    unsigned long getNumWarnings() const { return _collected.warnings; }
    unsigned long getNumErrors() const { return _collected.errors; }
    unsigned long getNumFatals() const { return _collected.fatals; }
    unsigned long getNumOtherMess() const { return _collected.others; }
    unsigned long getTotalNumMess() const;
    /// The first half megabyte of them.
    const std::string& getMessageStr() const { return _collected.text; }

    /// Stands before each message from now on.
    void setCurrentDescription(const std::string& description);
    const std::string& getCurrentDescription() const { return _collected.description; }

    /// Takes a message as if the kernel had issued it.
    void collect(KXMessageType type, const char* text);
    /// Hears of each message that is collected.
    using Listener = std::function<void(KXMessageType type, const char* text)>;
    void setListener(Listener listener) { _listener = std::move(listener); }
    /// For a test that is repeated: messages are dropped meanwhile.
    void setDeaf(bool isDeaf) { _isDeaf = isDeaf; }

protected:
    void _setKXErrorHandler(bool install);
    void _errorOutput(const char* text, const ErrorOutputInfos& infos);
    static void _errorOutputCB(void* collector, const char* text, const ErrorOutputInfos& infos);

private:
    struct Collected
    {
        unsigned long information = 0;
        unsigned long warnings = 0;
        unsigned long errors = 0;
        unsigned long fatals = 0;
        unsigned long others = 0;
        std::string text;
        std::string description;
    };

    Collected _collected;
    std::array<KXTerminator, numMessageKinds> _formerModes{};
    Listener _listener;
    bool _isInstalled = false;
    bool _isDeaf = false;
};

} // namespace kx
