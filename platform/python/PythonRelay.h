#pragma once

#include "PythonCAPI.h"
#include "PythonScope.h"
#include "ScriptRelay.h"

/// Calls a Python function at every signal, or what a name means in a scope then.
///
/// A function with fewer parameters than the signal gets the first ones.
class PythonRelay : public ScriptRelay
{
public:
    /// Belongs to the running scope.
    PythonRelay(QObject* sender, const ScriptMethod& signal, const PythonReference& function);
    PythonRelay(
        QObject* sender, const ScriptMethod& signal, const std::shared_ptr<PythonScope>& scope, const QString& name);
    ~PythonRelay() override;

    /// True when the function was connected to the signal.
    static bool disconnect(const QObject* sender, const ScriptMethod& signal, PyObject* function);

    /// Calls a function with as many of the arguments as it takes. Errors are reported and give null.
    static PythonReference call(PyObject* function, const QVariant* arguments, int count);

protected:
    void receive(const QVariant* arguments, int count) override;

private:
    std::weak_ptr<PythonScope> _scope;
    PythonReference _function;
    PythonReference _name;
};
