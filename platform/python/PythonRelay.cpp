#include "PythonRelay.h"

#include "PythonInterpreter.h"
#include "PythonValue.h"

#include <frameobject.h>
#include <QVarLengthArray>

namespace {

/// Null for a callable that is not written in Python.
PyCodeObject* codeOf(PyObject* function)
{
    if (PyMethod_Check(function)) {
        function = PyMethod_GET_FUNCTION(function);
    }
    return PyFunction_Check(function) ? reinterpret_cast<PyCodeObject*>(PyFunction_GET_CODE(function)) : nullptr;
}

/// The number of arguments that a function written in Python takes; other callables get all.
int argumentLimit(PyObject* function, int count)
{
    const PyCodeObject* const code = codeOf(function);
    if (!code || code->co_flags & CO_VARARGS) {
        return count;
    }
    return qBound(0, code->co_argcount - (PyMethod_Check(function) ? 1 : 0), count);
}

/// A call that fails before the function runs, for want of arguments, is reported at the function's first line.
void placeError(PyObject* function)
{
    PyObject* type = nullptr;
    PyObject* value = nullptr;
    PyObject* traceback = nullptr;
    PyErr_Fetch(&type, &value, &traceback);
    const PyCodeObject* const code = traceback ? nullptr : codeOf(function);
    // The code itself would begin behind its first line, depending on Python's version.
    const PythonReference line(
        code ? reinterpret_cast<PyObject*>(PyCode_NewEmpty(
                   PyUnicode_AsUTF8(code->co_filename), PyUnicode_AsUTF8(code->co_name), code->co_firstlineno))
             : nullptr);
    const PythonReference frame(
        line ? reinterpret_cast<PyObject*>(PyFrame_New(
                   PyThreadState_Get(), reinterpret_cast<PyCodeObject*>(line.get()), PyEval_GetBuiltins(), nullptr))
             : nullptr);
    PyErr_Restore(type, value, traceback);
    if (frame) {
        PyTraceBack_Here(reinterpret_cast<PyFrameObject*>(frame.get()));
    }
}

} // namespace

PythonRelay::PythonRelay(QObject* sender, const ScriptMethod& signal, const PythonReference& function)
    : ScriptRelay(sender, signal), _scope(PythonScope::running()), _function(function)
{
    if (const std::shared_ptr<PythonScope> scope = _scope.lock()) {
        scope->addRelay(this);
    }
}

PythonRelay::PythonRelay(
    QObject* sender, const ScriptMethod& signal, const std::shared_ptr<PythonScope>& scope, const QString& name)
    : ScriptRelay(sender, signal), _scope(scope), _name(PythonValue::fromString(name))
{
    scope->addRelay(this);
}

PythonRelay::~PythonRelay()
{
    if (const std::shared_ptr<PythonScope> scope = _scope.lock()) {
        scope->removeRelay(this);
    }
}

bool PythonRelay::disconnect(const QObject* sender, const ScriptMethod& signal, PyObject* function)
{
    for (QObject* child : sender->children()) {
        auto* const relay = dynamic_cast<PythonRelay*>(child);
        if (relay && &relay->signal() == &signal && relay->_function &&
            PyObject_RichCompareBool(relay->_function.get(), function, Py_EQ) == 1) {
            relay->stop();
            return true;
        }
    }
    return false;
}

PythonReference PythonRelay::call(PyObject* function, const QVariant* arguments, int count)
{
    const PythonReference kept = PythonReference::borrowed(function);
    const int taken = argumentLimit(function, count);
    QVarLengthArray<PyObject*, 4> values;
    for (int i = 0; i < taken; ++i) {
        values.append(PythonValue::fromVariant(arguments[i]));
    }
    const bool isComplete = !values.contains(nullptr);
    PythonReference result(
        isComplete ? PyObject_Vectorcall(function, values.constData(), size_t(taken), nullptr) : nullptr);
    for (PyObject* value : qAsConst(values)) {
        Py_XDECREF(value);
    }
    if (!result) {
        placeError(function);
        PythonInterpreter::self()->handleError();
    }
    return result;
}

void PythonRelay::receive(const QVariant* arguments, int count)
{
    const PythonScope::Run run(_scope.lock());
    const PythonScope* const scope = run.scope();
    if (!scope && !_function) {
        return;
    }
    if (_function) {
        call(_function.get(), arguments, count);
    } else if (PyObject* const function = PyDict_GetItemWithError(scope->names(), _name.get())) {
        call(function, arguments, count);
    } else if (const PythonReference member = scope->find(PythonValue::toString(_name.get()))) {
        call(member.get(), arguments, count);
    } else {
        PyErr_Format(PyExc_NameError, "name '%U' is not defined any more", _name.get());
        PythonInterpreter::self()->handleError();
    }
}
