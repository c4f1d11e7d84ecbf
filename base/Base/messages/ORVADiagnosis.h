#pragma once

#include "ORVABaseExport.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <QObject>
#include <QString>
#include <QStringList>

class QFile;

/// Receives every message of the process: the environment's, the kernel's and the toolkit's, from any thread.
///
/// Each becomes one line of HTML with a link to its source. Console, log file, messages() and the signal all have the
/// lines in the same order; the signal comes on the GUI thread.
class ORVABASE_EXPORT ORVADiagnosis : public QObject
{
    Q_OBJECT

public:
    enum ErrorSource {
        /// Definitions, scripts, networks.
        FromEnvironment = 1,
        FromKernel = 2,
        /// Whatever a library writes to the error stream.
        FromStandardError = 4
    };

    static void init();
    static void cleanup();
    /// Null before init() and after cleanup().
    static ORVADiagnosis* self();

    explicit ORVADiagnosis(QObject* parent);
    ~ORVADiagnosis() override;

    /// The toolkit's message handler. A fatal message aborts the process after it was printed.
    static void qMessageOutput(QtMsgType type, const QMessageLogContext& context, const QString& text);

    /// One message from the kernel utilities. The parts are UTF-8: library ("ORVA" for the environment), label (the
    /// prefix of the environment's messages), function or class, message, handling, source file, date and time.
    void handleError(int errorCode, int messageType, const char* messageLine, int line, const char* const* parts);

    /// Closes the log file and opens this one, replacing it; an empty name only closes.
    void setNewLogfile(const QString& fileName, bool html);
    /// The same, and the new file begins with the lines collected so far.
    void setLogfile(const QString& fileName, bool html);

    void enableConsoleOutput(bool on) { _consoleOutput = on; }
    /// Errors and warnings go to standard error, and not to the console's standard output as well.
    void enableErrorOutput(bool on) { _errorOutput = on; }

    bool hadError() const { return _errorSources != 0; }
    bool hadErrorFrom(int sources) const { return _errorSources & sources; }
    bool hadWarning() const { return _hadWarning; }
    void setHadError(bool on) { _errorSources = on ? FromEnvironment : 0; }
    void setHadWarning(bool on) { _hadWarning = on; }
    void clearErrorState();

    /// Whether messages are to be shown in the GUI; returns what was set before.
    bool enableDiagnosisGUI(bool on);
    bool isDiagnosisGUIEnabled() const { return _diagnosisGUIEnabled; }

    /// Value for _orvaDebugState.
    static void setDebugState(int state);

public slots:
    /// The newest 20,000 lines, oldest first. Each of them was signalled; what other threads reported meanwhile is
    /// signalled now.
    const QStringList& messages();

signals:
    void message(const QString& message);

private:
    class LogFile;

    void openLog(const QString& fileName, bool html, bool withCollectedLines);
    void deliver();

    static ORVADiagnosis* _self;

    std::atomic<bool> _consoleOutput;
    std::atomic<bool> _errorOutput{false};
    std::atomic<int> _errorSources{0};
    std::atomic<bool> _hadWarning{false};
    bool _diagnosisGUIEnabled = true;
    bool _delivering = false;

    /// Guards what follows; never held while others are called.
    std::mutex _mutex;
    QStringList _messages;
    QStringList _undelivered;
    bool _deliveryScheduled = false;
    std::unique_ptr<LogFile> _log;
};
