#pragma once

#include "ORVAWidgetsExport.h"

#include <QPointer>
#include <QProcess>
#include <QWidget>

class QPlainTextEdit;

/// A window that runs a program and shows what it writes and how it ended.
class ORVAWIDGETS_EXPORT ORVAProcessConsole : public QWidget
{
    Q_OBJECT
public:
    explicit ORVAProcessConsole(QWidget* parent, Qt::WindowFlags flags = {});
    ~ORVAProcessConsole() override;

    /// An earlier process is let go as on destruction.
    void setProcess(QProcess* process, bool ownsProcess, bool killOnDestruction);
    /// Shows the window and tells whether the program started. It reads the input and then the end of the file.
    bool start(const QString& program, const QString& input, const QStringList& arguments);

signals:
    /// The process is null when none was set.
    void error(QProcess* process, QProcess::ProcessError error);

private slots:
    void stdOutReady();
    void stdErrReady();
    void exited(int exitCode, QProcess::ExitStatus exitStatus);
    void errorOccurred(QProcess::ProcessError error, const QString& message = QString());

private:
    /// The last line counts without a line feed when the program has ended.
    void showLines(QProcess::ProcessChannel channel);
    void releaseProcess();

    QPointer<QProcess> _process;
    QPlainTextEdit* _text;
    bool _ownsProcess = false;
    bool _killOnDestruction = true;
};
