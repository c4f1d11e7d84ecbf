#include "ORVAPythonGlobal.h"

#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"
#include "ORVAScriptContext.h"
#include "ORVAScriptContextFactory.h"
#include "ORVAUtils.h"
#include "PythonInterpreter.h"

#include <QRegularExpression>

ORVAPythonGlobal* ORVAPythonGlobal::_self = nullptr;

namespace {

constexpr int warningType = 1;
constexpr int debuggerInterval = 1000; // ms
/// Threads write the parts of a line one after another.
constexpr int flushDelay = 50; // ms

const char* const helpSource = R"py(
import builtins, _orvane

class _DocHelper:
    def __repr__(self):
        return ('Type help(object) to get help on the passed object.\n'
                ' Help on ORVA* objects will show the Orvane HTML scripting help, '
                'help on Qt objects will show the Qt online docs.\n ')
    def __call__(self, *args):
        if len(args) != 1:
            return self
        if not _orvane._request_help(args[0]):
            import pydoc, stelmar
            text = pydoc.plain(pydoc.render_doc(args[0]))
            stelmar.ORVA.priv().showScriptingDocBrowser('Python Documentation', text)

builtins.help = _DocHelper()
)py";

/// A progress bar writes over its line again and again.
QString lastStateOf(const QString& line)
{
    const QLatin1Char lineStart('\r');
    return line.startsWith(lineStart) ? line.section(lineStart, -1, -1, QString::SectionSkipEmpty) : line;
}

} // namespace

void ORVAPythonGlobal::init(const QList<QObject*>& globalObjects)
{
    if (!_self) {
        _self = new ORVAPythonGlobal(globalObjects);
    }
}

ORVAPythonGlobal::ORVAPythonGlobal(const QList<QObject*>& globalObjects)
{
    PythonInterpreter* const python = PythonInterpreter::self();
    for (QObject* object : globalObjects) {
        python->addObject(QStringLiteral("stelmar"), object->objectName(), object);
    }
    connect(python, &PythonInterpreter::standardOutput, this, &ORVAPythonGlobal::stdOut);
    connect(python, &PythonInterpreter::standardError, this, &ORVAPythonGlobal::stdErr);
    connect(python, &PythonInterpreter::helpRequested, this, &ORVAPythonGlobal::helpRequest);
    _flushTimer.setSingleShot(true);
    _flushTimer.setInterval(flushDelay);
    connect(&_flushTimer, &QTimer::timeout, this, &ORVAPythonGlobal::flush);
    connect(ORVAScriptContextFactory::self(), &ORVAScriptContextFactory::scriptsEnding, this, [this, python] {
        python->waitForThreads();
        flush();
    });
    setSearchPath();
    python->runModule(QStringLiteral("__orvaneDocHelper"), QString::fromUtf8(helpSource));

    auto* const timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &ORVAPythonGlobal::debugTimerTriggered);
    timer->start(debuggerInterval);
}

void ORVAPythonGlobal::setSearchPath()
{
    const QString program = orvaExecutablePath();
    QStringList paths = {
        orvaPrefs->variable(QStringLiteral("ModulePath")) + QStringLiteral("/std/scripts/python"),
        ORVAUtils::cleanupPath(program + QStringLiteral("/../python/Lib")), ORVAUtils::cleanupPath(program)};
    const QStringList own =
        orvaPrefs->variable(QStringLiteral("PythonPath")).split(QLatin1Char(','), Qt::SkipEmptyParts);
    for (const QString& path : own) {
        paths += ORVAUtils::cleanupPath(path.trimmed());
    }
    PythonInterpreter::self()->setSearchPath(paths, &_importer);
}

// --- output ----------------------------------------------------------------------------------------------------------

void ORVAPythonGlobal::stdOut(const QString& text)
{
    _output += text;
    for (int end = _output.indexOf(QLatin1Char('\n')); end >= 0; end = _output.indexOf(QLatin1Char('\n'))) {
        const QString line = lastStateOf(_output.left(end));
        _output.remove(0, end + 1);
        orvaInfo().escaped(line);
    }
    if (!_output.isEmpty()) {
        _flushTimer.start();
    }
}

void ORVAPythonGlobal::flush()
{
    if (!_output.isEmpty()) {
        stdOut(QStringLiteral("\n"));
    }
    if (!_errors.isEmpty()) {
        stdErr(QStringLiteral("\n"));
    }
}

void ORVAPythonGlobal::stdErr(const QString& text)
{
    if (!_output.isEmpty()) {
        // It was written before.
        stdOut(QStringLiteral("\n"));
    }
    _errors += text;
    for (int end = _errors.indexOf(QLatin1Char('\n')); end >= 0; end = _errors.indexOf(QLatin1Char('\n'))) {
        const QString line = lastStateOf(_errors.left(end));
        _errors.remove(0, end + 1);
        readErrorLine(line);
    }
    if (!_errors.isEmpty()) {
        _flushTimer.start();
    }
}

void ORVAPythonGlobal::readErrorLine(const QString& line)
{
    static const QRegularExpression frame(QStringLiteral("\\s*File\\s*\"([^\"]*)\", line ([0-9]+)"));
    const QRegularExpressionMatch match = frame.match(line);
    if (match.hasMatch()) {
        _errorFile = ORVAScriptContext::getFileAndLine(match.captured(1), match.captured(2).toInt(), _errorLine);
    }
    // A traceback's first line waits for the place that it is about.
    if (!_tracebackTitle.isEmpty()) {
        printErrorLine(std::exchange(_tracebackTitle, {}));
    }
    if (match.hasMatch() && PythonInterpreter::self()->isReportingError()) {
        printErrorText(QStringLiteral("error, see below"));
    } else if (line.startsWith(QLatin1String("Traceback "))) {
        _tracebackTitle = line;
    } else {
        printErrorLine(line);
    }
}

void ORVAPythonGlobal::printErrorLine(const QString& line)
{
    printErrorText(
        QStringLiteral("<code>%1</code>").arg(line.toHtmlEscaped().replace(QLatin1Char(' '), QLatin1String("&nbsp;"))));
}

void ORVAPythonGlobal::printErrorText(const QString& html)
{
    // Code without a file has no place to link to.
    const QByteArray file = _errorFile.startsWith(QLatin1String("@@")) ? QByteArray() : _errorFile.toUtf8();
    if (PythonInterpreter::self()->isReportingError()) {
        ORVAMessage(warningType, "ORVAScriptError:", "", file, _errorLine) << html;
    } else {
        // The place of the last traceback is not that of a warning, which names its own.
        ORVAMessage(warningType, "ORVAScriptWarning:", "", QByteArray(), 0) << html;
    }
}

// --- help and debugger -----------------------------------------------------------------------------------------------

void ORVAPythonGlobal::helpRequest(const QByteArray& cppClassName)
{
    orvaPrefs->showScriptingHelp(QString::fromLatin1(cppClassName));
}

void ORVAPythonGlobal::debugTimerTriggered()
{
    // An attached debugger stops only where Python code runs.
    if (orvaPrefs->variableIsTrue(QStringLiteral("PythonAllowDebuggerBreaks"))) {
        PythonInterpreter::self()->runModule(
            QStringLiteral("__main__"), QStringLiteral("for i in range(0,100):\n None;\n"));
    }
}

#include "moc_ORVAPythonGlobal.cpp"
