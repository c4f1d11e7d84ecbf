#include "ORVAProcessConsole.h"

#include <QPlainTextEdit>
#include <QVBoxLayout>

namespace {
constexpr int startTimeout = 30'000;
}

ORVAProcessConsole::ORVAProcessConsole(QWidget* parent, Qt::WindowFlags flags)
    : QWidget(parent, flags), _text(new QPlainTextEdit(this))
{
    _text->setReadOnly(true);
    _text->setUndoRedoEnabled(false);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(_text);
}

ORVAProcessConsole::~ORVAProcessConsole()
{
    releaseProcess();
}

void ORVAProcessConsole::releaseProcess()
{
    if (!_process) {
        return;
    }
    _process->disconnect(this);
    if (_killOnDestruction && _process->state() != QProcess::NotRunning) {
        _process->kill();
        _process->waitForFinished();
    }
    if (_ownsProcess) {
        delete _process;
    }
}

void ORVAProcessConsole::setProcess(QProcess* process, bool ownsProcess, bool killOnDestruction)
{
    if (process && process != _process) {
        connect(process, &QProcess::readyReadStandardOutput, this, &ORVAProcessConsole::stdOutReady);
        connect(process, &QProcess::readyReadStandardError, this, &ORVAProcessConsole::stdErrReady);
        connect(process, qOverload<int, QProcess::ExitStatus>(&QProcess::finished), this, &ORVAProcessConsole::exited);
        connect(process, &QProcess::errorOccurred, this, [this](QProcess::ProcessError kind) { errorOccurred(kind); });
    }
    if (process != _process) {
        releaseProcess();
    }
    _process = process;
    _ownsProcess = ownsProcess;
    _killOnDestruction = killOnDestruction;
}

bool ORVAProcessConsole::start(const QString& program, const QString& input, const QStringList& arguments)
{
    show();
    if (!_process) {
        errorOccurred(QProcess::FailedToStart, QStringLiteral("no process set!"));
        return false;
    }
    _process->start(program, arguments, QIODevice::ReadWrite);
    if (!_process->waitForStarted(startTimeout)) {
        return false;
    }
    _process->write(input.toLocal8Bit());
    _process->closeWriteChannel();
    return true;
}

void ORVAProcessConsole::showLines(QProcess::ProcessChannel channel)
{
    const QString prefix = channel == QProcess::StandardError ? QStringLiteral("stderr: ") : QString();
    const bool hasEnded = _process->state() == QProcess::NotRunning;
    _process->setReadChannel(channel);
    while (_process->canReadLine() || (hasEnded && _process->bytesAvailable() > 0)) {
        QString line = QString::fromLocal8Bit(_process->readLine());
        while (line.endsWith(QLatin1Char('\n')) || line.endsWith(QLatin1Char('\r'))) {
            line.chop(1);
        }
        _text->appendPlainText(prefix + line);
    }
}

void ORVAProcessConsole::stdOutReady()
{
    showLines(QProcess::StandardOutput);
}

void ORVAProcessConsole::stdErrReady()
{
    showLines(QProcess::StandardError);
}

void ORVAProcessConsole::exited(int exitCode, QProcess::ExitStatus exitStatus)
{
    stdOutReady();
    stdErrReady();
    QString line = QStringLiteral("Finished, exit status %1").arg(exitStatus);
    // A program that crashed has no exit code.
    if (exitStatus == QProcess::NormalExit) {
        line += QStringLiteral(", exit code %1").arg(exitCode);
    }
    _text->appendPlainText(line);
}

void ORVAProcessConsole::errorOccurred(QProcess::ProcessError error, const QString& message)
{
    _text->appendPlainText(message.isEmpty() ? QStringLiteral("error launching process: %1").arg(error) : message);
    emit this->error(_process, error);
}

#include "moc_ORVAProcessConsole.cpp"
