#pragma once

#include "PythonInterpreterExport.h"

#include <QList>
#include <QObject>
#include <QString>
#include <QStringList>
#include <QVariant>

#include <memory>

class PythonScope;

/// The scripts of one owner: a Python module with names of its own.
class PYTHONINTERPRETER_EXPORT PythonModule
{
public:
    enum class Code { File, InteractiveStatement };
    /// What names() lists.
    enum class Names { Classes, Functions, Variables, All, CallSignatures };

    /// The name must be unique in the process.
    explicit PythonModule(const QString& name);
    ~PythonModule();
    PythonModule(const PythonModule&) = delete;
    PythonModule& operator=(const PythonModule&) = delete;

    /// Only these scripts find what they import here.
    void setImportPath(const QStringList& paths);

    /// False when the code could not be compiled. Errors are reported.
    bool run(const QString& code, const QString& location, Code kind);
    QVariant call(const QString& function, const QList<QVariant>& arguments);
    bool hasFunction(const QString& name);
    bool addSignalHandler(QObject* sender, const char* signal, const QString& function);
    /// The name may lead through objects, like "viewer.size".
    QVariant variable(const QString& name);
    void setVariable(const QString& name, const QVariant& value);
    /// In the module, or in its object of that name.
    QStringList names(const QString& object, Names kind);
    /// The file that defines a function, a class or a module; empty when unknown. The line is 0 when only the file is
    /// known.
    QString sourceOf(const QString& name, int& line);

private:
    std::shared_ptr<PythonScope> _scope;
    QString _name;
};
