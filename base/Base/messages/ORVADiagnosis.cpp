#include "ORVADiagnosis.h"

#include "kxUtilsAPI.h"
#include "ORVABasics.h"
#include "ORVADiagnosisLine.h"
#include "ORVAKXInterface.h"
#include "ORVAMessage.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QMetaObject>
#include <QScopedValueRollback>
#include <QThread>
#include <sys/file.h>
#include <unistd.h>
#include <utility>

ORVADiagnosis* ORVADiagnosis::_self = nullptr;

namespace {

/// So that a process that runs for weeks does not fill the memory with what its log file has anyway.
constexpr int maximumLines = 20'000;

const qint64 programStart = QDateTime::currentMSecsSinceEpoch();

void forwardKernelMessage(
    void* diagnosis, int errorCode, KXMessageType type, const char* text, int line, const char** parts)
{
    static_cast<ORVADiagnosis*>(diagnosis)->handleError(errorCode, type, text, line, parts);
}

} // namespace

/// The open log. Every line goes to the file at once: a crash loses none.
///
/// Programs that run at the same time may share a log. The first one begins it anew. One that has ended while this one
/// was starting ran at the same time, too.
class ORVADiagnosis::LogFile
{
public:
    LogFile(const QString& fileName, bool html, bool fromTheStart)
        : _file(QFileInfo(fileName).absoluteFilePath()), _html(html), _fromTheStart(fromTheStart)
    {
        if (!_file.open(QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered)) {
            return;
        }
        if (isAlone()) {
            const QDateTime lastLine = _file.fileTime(QFileDevice::FileModificationTime);
            if (!_fromTheStart || lastLine.toMSecsSinceEpoch() < programStart) {
                _file.resize(0);
            }
            if (_html && _file.size() == 0) {
                _file.write("<HTML>\n");
            }
        }
        flock(_file.handle(), LOCK_SH);
    }
    ~LogFile()
    {
        if (_file.isOpen() && _html && isAlone()) {
            _file.write("</HTML>\n");
        }
    }

    bool isOpen() const { return _file.isOpen(); }
    QString fileName() const { return _file.fileName(); }

    bool hasAllLines(const QString& name, bool html) const
    {
        return _fromTheStart && _html == html && QFileInfo(name).absoluteFilePath() == fileName() && _file.exists();
    }

    bool write(std::string_view htmlLine)
    {
        _line.clear();
        if (_html) {
            _line.append(htmlLine).append("<BR>\n");
        } else {
            ORVADiagnosisLine::appendWithDetails(_line, htmlLine);
        }
        return ::write(_file.handle(), _line.data(), _line.size()) == ssize_t(_line.size());
    }

private:
    /// Others have to wait then.
    bool isAlone() const { return flock(_file.handle(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; }

    QFile _file;
    bool _html;
    bool _fromTheStart;
    /// Keeps its memory from line to line.
    std::string _line;
};

void ORVADiagnosis::init()
{
    if (!_self) {
        _self = new ORVADiagnosis(orvaGlobalParent());
        qInstallMessageHandler(qMessageOutput);
    }
}

void ORVADiagnosis::cleanup()
{
    delete _self;
}

ORVADiagnosis* ORVADiagnosis::self()
{
    return _self;
}

ORVADiagnosis::ORVADiagnosis(QObject* parent)
    : QObject(parent), _consoleOutput(qEnvironmentVariableIsSet("ORVANE_CONSOLE"))
{
    KXSetMessageCB(this, forwardKernelMessage);
}

ORVADiagnosis::~ORVADiagnosis()
{
    KXSetMessageCB(nullptr, nullptr);
    if (_self == this) {
        _self = nullptr;
    }
}

void ORVADiagnosis::qMessageOutput(QtMsgType type, const QMessageLogContext& context, const QString& text)
{
    // The toolkit goes on after these, and a closed dialog often causes one.
    if (type == QtWarningMsg && text.startsWith(QLatin1String("QXcbConnection: XCB error"))) {
        return;
    }
    const QByteArray message = text.toHtmlEscaped().toUtf8();
    const char* file = context.file ? context.file : __FILE__;
    const int line = context.file ? context.line : __LINE__;
    if (_globalDebugStream) {
        switch (type) {
        case QtDebugMsg:
        case QtInfoMsg:
            ORVAKXInterface::orvaDebugConstPrint(
                1, "ORVAInfo: ", "InfoConst", ("qDebug: " + message).constData(), "", "", -1);
            break;
        case QtWarningMsg:
            ORVAKXInterface::orvaDebugConstPrint(1, "ORVAWarning: ", "qWarning", message.constData(), "", file, line);
            break;
        case QtCriticalMsg:
            ORVAKXInterface::orvaDebugConstPrint(2, "ORVAError: ", "qCritical", message.constData(), "", file, line);
            break;
        case QtFatalMsg:
            ORVAKXInterface::orvaDebugConstPrint(2, "ORVAError: ", "qFatal", message.constData(), "", file, line);
            break;
        }
    }
    if (type == QtFatalMsg) {
        std::fprintf(stderr, "%s\n", text.toLocal8Bit().constData());
        std::abort();
    }
}

void ORVADiagnosis::handleError(int, int messageType, const char*, int line, const char* const* parts)
{
    const ORVADiagnosisLine text(messageType, line, parts);
    if (text.isError) {
        _errorSources |= text.source;
    }
    if (text.isWarning) {
        _hadWarning = true;
    }

    const bool isGuiThread = QThread::currentThread() == thread();
    std::unique_ptr<LogFile> brokenLog;
    {
        const std::lock_guard lock(_mutex);
        const bool isForErrorOutput = _errorOutput && (text.isError || text.isWarning);
        if (_consoleOutput || isForErrorOutput) {
            FILE* const stream = isForErrorOutput ? stderr : stdout;
            std::string plain;
            ORVADiagnosisLine::appendPlainText(plain, text.html);
            std::fputs(plain.c_str(), stream);
            std::fflush(stream);
        }
        if (_log && !_log->write(text.html)) {
            brokenLog = std::move(_log);
        }
        _undelivered.append(QString::fromStdString(text.html));
        if (!isGuiThread && !_deliveryScheduled) {
            _deliveryScheduled = true;
            QMetaObject::invokeMethod(this, &ORVADiagnosis::deliver, Qt::QueuedConnection);
        }
    }
    if (isGuiThread) {
        deliver();
    }
    if (brokenLog) {
        orvaError("ORVADiagnosis") << "could not write logfile: " << brokenLog->fileName().toHtmlEscaped();
    }
}

/// Signals what arrived, in order. A message that a receiver prints meanwhile waits for its turn.
void ORVADiagnosis::deliver()
{
    if (_delivering) {
        return;
    }
    const QScopedValueRollback<bool> delivering(_delivering, true);
    for (;;) {
        QString line;
        {
            const std::lock_guard lock(_mutex);
            if (_undelivered.isEmpty()) {
                _deliveryScheduled = false;
                return;
            }
            line = _undelivered.takeFirst();
            _messages.append(line);
            if (_messages.size() > maximumLines) {
                _messages.removeFirst();
            }
        }
        emit message(line);
    }
}

const QStringList& ORVADiagnosis::messages()
{
    deliver();
    return _messages;
}

void ORVADiagnosis::setNewLogfile(const QString& fileName, bool html)
{
    openLog(fileName, html, false);
}

void ORVADiagnosis::setLogfile(const QString& fileName, bool html)
{
    openLog(fileName, html, true);
}

void ORVADiagnosis::openLog(const QString& fileName, bool html, bool withCollectedLines)
{
    {
        const std::lock_guard lock(_mutex);
        // Every change of the settings asks for the log again. It may hold more lines than are still collected.
        if (withCollectedLines && _log && _log->hasAllLines(fileName, html)) {
            return;
        }
        _log.reset();
    }
    if (fileName.isEmpty()) {
        return;
    }
    auto log = std::make_unique<LogFile>(fileName, html, withCollectedLines);
    if (!log->isOpen()) {
        orvaError("ORVADiagnosis") << "could not create logfile: " << fileName.toHtmlEscaped();
        return;
    }
    const std::lock_guard lock(_mutex);
    if (withCollectedLines) {
        for (const QStringList* lines : {&_messages, &_undelivered}) {
            for (const QString& line : *lines) {
                log->write(line.toStdString());
            }
        }
    }
    _log = std::move(log);
}

void ORVADiagnosis::clearErrorState()
{
    _errorSources = 0;
    _hadWarning = false;
}

bool ORVADiagnosis::enableDiagnosisGUI(bool on)
{
    return std::exchange(_diagnosisGUIEnabled, on);
}

void ORVADiagnosis::setDebugState(int state)
{
    _orvaDebugState = state;
}

#include "moc_ORVADiagnosis.cpp"
