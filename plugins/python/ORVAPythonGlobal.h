#pragma once

#include "ORVAPythonImporter.h"

#include <QObject>
#include <QTimer>

/// What all modules' Python has in common: the module "stelmar" with the global objects, the search path, and the way
/// of Python's output into the messages. Made with the first context, it lives until the process ends.
class ORVAPythonGlobal : public QObject
{
    Q_OBJECT

public:
    static void init(const QList<QObject*>& globalObjects);
    static ORVAPythonGlobal* self() { return _self; }

    /// Prints the last line of output also when it isn't finished. Once control is back in the event loop this happens
    /// by itself.
    void flush();

public slots:
    void stdOut(const QString& text);
    void stdErr(const QString& text);
    void helpRequest(const QByteArray& cppClassName);
    void debugTimerTriggered();

private:
    explicit ORVAPythonGlobal(const QList<QObject*>& globalObjects);
    void setSearchPath();
    void readErrorLine(const QString& line);
    void printErrorLine(const QString& line);
    void printErrorText(const QString& html);

    static ORVAPythonGlobal* _self;

    ORVAPythonImporter _importer;
    QTimer _flushTimer;
    QString _output;
    QString _errors;
    QString _tracebackTitle;
    /// Of the traceback's last frame.
    QString _errorFile;
    int _errorLine = 0;
};
