#include "ORVADiagnosis.h"

#include "ORVABasics.h"
#include "ORVAKXInterface.h"
#include "ORVAMessage.h"
#include "ORVAUtils.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <utility>
#include <QDir>
#include <QFile>
#include <QHash>
#include <QMetaObject>
#include <QPair>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QThread>

ORVADiagnosis* ORVADiagnosis::_self = nullptr;

namespace {

/// So that a process that runs for weeks does not fill the memory with what its log file has anyway.
constexpr int maximumLines = 100'000;

/// Order of the texts that come with a kernel message.
enum MessagePart { LibraryPart, LabelPart, FunctionPart, TextPart, HandlingPart, FilePart, TimePart };

QString diagnosisLine(const QString& line, bool html)
{
    if (html) {
        return line;
    }
    QString text = ORVAUtils::removeTags(line);
    if (text.contains(QLatin1Char('&'))) {
        text.replace(QLatin1String("&lt;"), QLatin1String("<"));
        text.replace(QLatin1String("&gt;"), QLatin1String(">"));
        text.replace(QLatin1String("&quot;"), QLatin1String("\""));
        text.replace(QLatin1String("&amp;"), QLatin1String("&"));
    }
    return text;
}

QString bold(const QString& text)
{
    return QLatin1String("<b>") + text + QLatin1String("</b>");
}

/// Where the source that reported can be opened.
struct SourcePlace
{
    QString file;
    /// Empty when the file was not found.
    QString link;
};

/// A source file of another machine, or of a build that names its sources relative to the build folder, looked up below
/// this installation's sources.
QString findSource(const QString& file)
{
    static const struct
    {
        QString root;
        QString marker;
    } places[] = {
        {qEnvironmentVariable("STELMAR_LIB"), QStringLiteral("stelmar/Orvane")},
        {qEnvironmentVariable("ORVANE_ROOT"), QStringLiteral("stelmar/Libraries")},
    };
    for (const auto& place : places) {
        if (place.root.isEmpty()) {
            continue;
        }
        QString below;
        if (const int at = file.indexOf(place.marker); at >= 0) {
            below = file.mid(at + place.marker.length());
        } else if (QDir::isRelativePath(file)) {
            const int end = file.lastIndexOf(QLatin1String("../"));
            below = QLatin1Char('/') + (end < 0 ? file : file.mid(end + 3));
        }
        if (!below.isEmpty() && QFile::exists(place.root + below)) {
            return place.root + below;
        }
    }
    return QString();
}

SourcePlace lookUpSource(const QString& file, int line)
{
    if (file.isEmpty() || QFile::exists(file)) {
        return {file, orvaCreateHyperLinkWithLine(file, line)};
    }
    const QString found = findSource(file);
    return found.isEmpty() ? SourcePlace{file, QString()}
                           : SourcePlace{found, orvaCreateHyperLinkWithLine(found, line)};
}

/// Floods of messages come from few places: each is looked up on disk once a second at most. Called in the kernel's
/// message callback, one thread at a time, but guarded for callers that come another way.
SourcePlace sourcePlace(const char* file, int line)
{
    using Clock = std::chrono::steady_clock;
    struct Known
    {
        SourcePlace place;
        Clock::time_point time;
    };
    static std::mutex mutex;
    static QHash<QPair<QByteArray, int>, Known> known;

    const std::lock_guard lock(mutex);
    const QPair<QByteArray, int> key(QByteArray(file), line);
    const Clock::time_point now = Clock::now();
    const auto found = known.constFind(key);
    if (found != known.constEnd() && now - found->time < std::chrono::seconds(1)) {
        return found->place;
    }
    if (known.size() > 1000) {
        known.clear();
    }
    return known.insert(key, {lookUpSource(QString::fromUtf8(file), line), now})->place;
}

/// Errors and warnings of the environment, by the beginning of their label.
bool isAlarm(const QString& label)
{
    static const QString alarms[] = {
        QStringLiteral("ORVAError"),       QStringLiteral("ORVAWarning"),         QStringLiteral("ORVAScriptError"),
        QStringLiteral("ORVAParserError"), QStringLiteral("ORVASemanticWarning"), QStringLiteral("ORVASemanticError"),
    };
    return std::any_of(std::begin(alarms), std::end(alarms), [&](const QString& word) { return label.startsWith(word); });
}

QString coloredLabel(const char* color, const QString& label)
{
    return QLatin1String("<font color=") + QLatin1String(color) + QLatin1Char('>') + label + QLatin1String("</font>");
}

QString environmentLine(const QString& label, int line, const char* const* parts)
{
    const QString message = QString::fromUtf8(parts[TextPart]);
    const bool alarm = isAlarm(label);
    const QString shownLabel = coloredLabel(alarm ? "red" : "gray", label.mid(4)) + QLatin1Char(' ');
    if (label.startsWith(QLatin1String("ORVAInfo"))) {
        return shownLabel + message;
    }

    const SourcePlace place = sourcePlace(parts[FilePart], line);
    QString source = place.link;
    if (source.isEmpty()) {
        static const QRegularExpression sourceName(QStringLiteral("^orva(\\w*)\\.cpp"));
        const QString name = orvaStringLastPathComponent(place.file);
        const QRegularExpressionMatch match = sourceName.match(name);
        source = bold((match.hasMatch() ? match.captured(1) : name).toHtmlEscaped());
    }
    return shownLabel + source + QLatin1Char('(') + QString::number(line) + QLatin1String(") ")
         + bold(alarm ? QLatin1String("<font color = red>") + message + QLatin1String("</font>") : message);
}

struct KernelType
{
    int bit;
    const char* name;
    const char* color;
    bool isError;
};

KernelType kernelType(int bits)
{
    static const KernelType types[] = {
        {KX_INFORMATION, "Information", "black", false},
        {KX_WARNING, "Warning", "red", false},
        {KX_ERROR, "Error", "red", true},
        {KX_FATAL, "Fatal Error", "red", true},
        {KX_DEBUG, "Debug", "black", false},
        {KX_COUT, "Cout", "black", false},
        {KX_CERR, "Cerr", "red", true},
        {KX_OTHER, "Other", "black", false},
    };
    KernelType result = {0, "", "gray", false};
    for (const KernelType& type : types) {
        if (bits & type.bit) {
            const bool isError = result.isError || type.isError;
            result = type;
            result.isError = isError;
        }
    }
    return result;
}

QString kernelLine(const KernelType& type, int line, const char* const* parts)
{
    const QString start = coloredLabel(type.color, QString::fromUtf8(parts[LibraryPart]).toHtmlEscaped() + QLatin1Char(' ')
                                                       + QLatin1String(type.name))
                        + QLatin1String(": ");
    QString message = QString::fromUtf8(parts[TextPart]);
    if (type.bit == KX_COUT || type.bit == KX_CERR) {
        if (message.endsWith(QLatin1Char('\n'))) {
            message.chop(1);
        }
        return start + message.toHtmlEscaped();
    }

    QString body;
    if (*parts[FilePart]) {
        const SourcePlace place = sourcePlace(parts[FilePart], line);
        body += QLatin1Char(':') + (place.link.isEmpty() ? place.file.toHtmlEscaped() : place.link);
    }
    if (line >= 0) {
        body += QLatin1String(": Line ") + bold(QString::number(line));
    }
    if (*parts[FunctionPart]) {
        body += QLatin1String(": Function ") + bold(QString::fromUtf8(parts[FunctionPart]).toHtmlEscaped());
    }
    body += QLatin1String(": Message ") + bold(message.toHtmlEscaped());
    if (*parts[HandlingPart]) {
        body += QLatin1String(": Handling ") + bold(QString::fromUtf8(parts[HandlingPart]).toHtmlEscaped());
    }
    return start + body;
}

void forwardKernelMessage(void* diagnosis, int errorCode, KXMessageType type, const char* text, int line,
                          const char** parts)
{
    static_cast<ORVADiagnosis*>(diagnosis)->handleError(errorCode, type, text, line, parts);
}

}

/// The open log. Every line goes to the file at once: a crash loses none.
class ORVADiagnosis::LogFile
{
public:
    LogFile(const QString& fileName, bool html)
        : _file(fileName)
        , _html(html)
    {
        if (_file.open(QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered) && _html) {
            _file.write("<HTML>\n");
        }
    }
    ~LogFile()
    {
        if (_file.isOpen() && _html) {
            _file.write("</HTML>\n");
        }
    }

    bool isOpen() const { return _file.isOpen(); }
    QString fileName() const { return _file.fileName(); }

    bool write(const QString& line)
    {
        const QByteArray bytes = (diagnosisLine(line, _html) + QLatin1String(_html ? "<BR>\n" : "\n")).toUtf8();
        return _file.write(bytes) == bytes.size();
    }

private:
    QFile _file;
    bool _html;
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
    : QObject(parent)
    , _consoleOutput(qEnvironmentVariableIsSet("ORVANE_CONSOLE"))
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
    const QByteArray message = text.toHtmlEscaped().toUtf8();
    const char* file = context.file ? context.file : __FILE__;
    const int line = context.file ? context.line : __LINE__;
    if (_globalDebugStream) {
        switch (type) {
        case QtDebugMsg:
        case QtInfoMsg:
            ORVAKXInterface::orvaDebugConstPrint(1, "ORVAInfo: ", "InfoConst", ("qDebug: " + message).constData(), "", "",
                                                 -1);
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
        std::abort();
    }
}

void ORVADiagnosis::handleError(int, int messageType, const char*, int line, const char* const* parts)
{
    const QString label = QString::fromUtf8(parts[LabelPart]);
    QString text = QString::fromUtf8(parts[TimePart]) + QLatin1Char(' ');
    if (label.startsWith(QLatin1String("ORVA"))) {
        text += environmentLine(label, line, parts);
        if (label.contains(QLatin1String("Error"))) {
            _hadError = true;
        } else if (isAlarm(label)) {
            _hadWarning = true;
        }
    } else {
        const KernelType type = kernelType(messageType);
        text += kernelLine(type, line, parts);
        if (type.isError) {
            _hadError = true;
        }
    }
    text.replace(QLatin1String("\n"), QLatin1String("<br>"));

    const bool isGuiThread = QThread::currentThread() == thread();
    std::unique_ptr<LogFile> brokenLog;
    {
        const std::lock_guard lock(_mutex);
        if (_consoleOutput) {
            std::fprintf(stdout, "%s\n", diagnosisLine(text, false).toUtf8().constData());
            std::fflush(stdout);
        }
        if (_log && !_log->write(text)) {
            brokenLog = std::move(_log);
        }
        _undelivered.append(text);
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
        _log.reset();
    }
    if (fileName.isEmpty()) {
        return;
    }
    auto log = std::make_unique<LogFile>(fileName, html);
    if (!log->isOpen()) {
        orvaError("ORVADiagnosis") << "could not create logfile: " << fileName.toHtmlEscaped();
        return;
    }
    const std::lock_guard lock(_mutex);
    if (withCollectedLines) {
        for (const QStringList* lines : {&_messages, &_undelivered}) {
            for (const QString& line : *lines) {
                log->write(line);
            }
        }
    }
    _log = std::move(log);
}

void ORVADiagnosis::clearErrorState()
{
    _hadError = false;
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
