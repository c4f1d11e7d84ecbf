#pragma once

#include "PythonInterpreterExport.h"

#include <QByteArray>
#include <QObject>
#include <QString>
#include <QStringList>
#include <QVariant>

/// The program's one Python interpreter. It lives until the process ends.
///
/// GUI thread only. Scripts may start threads of Python's own, which run while the event loop waits. What they write is
/// signalled from there.
class PYTHONINTERPRETER_EXPORT PythonInterpreter : public QObject
{
    Q_OBJECT

public:
    /// Reads the files that Python imports.
    class Files
    {
    public:
        virtual ~Files() = default;
        virtual QString source(const QString& file, bool& isRead) = 0;
        virtual bool exists(const QString& file) = 0;
    };

    /// `home` is the folder of a Python installation of the program's own; without one, the linked library's is used.
    static void init(const QString& home);
    static PythonInterpreter* self() { return _self; }

    /// Shows an object, as long as it lives, as a variable of an importable module, which is made where needed.
    void addObject(const QString& module, const QString& name, QObject* object);
    /// Where scripts find what they import, before the folders of the Python installation.
    void setSearchPath(const QStringList& paths, Files* files);
    /// Runs code in a module that scripts can import; errors are reported.
    void runModule(const QString& name, const QString& code);
    /// Writes Python's pending error, if any, with its traceback to standard error. Ends nothing on SystemExit.
    void handleError();
    /// Lets the threads that scripts have started come to their end, as Python does before it ends, and the event loop
    /// run meanwhile.
    void waitForThreads();
    /// Whether what comes on standard error now is such an error, and not a warning or a script's own text.
    bool isReportingError() const { return _isReportingError; }

    bool eventFilter(QObject* watched, QEvent* event) override;

signals:
    void standardOutput(const QString& text);
    void standardError(const QString& text);
    void helpRequested(const QByteArray& className);

private:
    PythonInterpreter() = default;

    static PythonInterpreter* _self;

    bool _isReportingError = false;
};
