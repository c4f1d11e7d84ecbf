#include "PythonModule.h"

#include "PythonInterpreter.h"
#include "PythonRelay.h"
#include "PythonValue.h"

namespace {

bool _isOneGone = false;

/// Calls a function of the interpreter's own set-up code.
template <class... Arguments>
PythonReference setupCall(const char* function, const char* format, Arguments... arguments)
{
    return PythonReference(PyObject_CallMethod(PyImport_AddModule("_orvane"), function, format, arguments...));
}

/// The statements of a syntax tree as code that prints the values of its expressions. Null after an error.
PythonReference compileInteractively(PyObject* tree, PyObject* file)
{
    const PythonReference ast(PyImport_ImportModule("_ast"));
    const PythonReference body(ast ? PyObject_GetAttrString(tree, "body") : nullptr);
    const PythonReference input(body ? PyObject_CallMethod(ast.get(), "Interactive", "O", body.get()) : nullptr);
    return PythonReference(
        input ? PyObject_CallMethod(PyImport_AddModule("builtins"), "compile", "OOs", input.get(), file, "single")
              : nullptr);
}

} // namespace

PythonModule::PythonModule(const QString& name) : _name(name)
{
    const auto language = ScriptWatch::holdLanguage();
    // Files that a reloaded module had left open must not be written over its new results.
    if (std::exchange(_isOneGone, false)) {
        // A stop meanwhile also holds for the script that makes this module.
        const PythonScope::Run callee(PythonScope::running());
        setupCall("_flush_files", "O", Py_False);
        PythonInterpreter::self()->handleError();
    }
    PythonReference module = PythonReference::borrowed(PyImport_AddModule(name.toUtf8().constData()));
    if (module) {
        _scope = std::make_shared<PythonScope>(std::move(module));
        PyDict_SetItemString(_scope->names(), "__builtins__", PyEval_GetBuiltins());
    }
    PythonInterpreter::self()->handleError();
}

PythonModule::~PythonModule()
{
    const auto language = ScriptWatch::holdLanguage();
    if (_scope) {
        _scope->retire();
    }
    const PythonReference name(PythonValue::fromString(_name));
    setupCall("_forget", "O", name.get());
    _isOneGone = true;
    PythonInterpreter::self()->handleError();
    _scope.reset();
}

void PythonModule::setImportPath(const QStringList& paths)
{
    const auto language = ScriptWatch::holdLanguage();
    const PythonReference list(PythonValue::fromVariant(paths));
    setupCall("_set_import_path", "OO", _scope->module(), list.get());
    PythonInterpreter::self()->handleError();
}

bool PythonModule::run(const QString& code, const QString& location, Code kind)
{
    const PythonScope::Run run(_scope);
    const PythonReference file(PythonValue::fromString(location));
    PyCompilerFlags flags = _PyCompilerFlags_INIT;
    flags.cf_flags = PyCF_SOURCE_IS_UTF8 | PyCF_IGNORE_COOKIE;
    flags.cf_flags |= kind == Code::File ? 0 : PyCF_ONLY_AST;
    PythonReference compiled(Py_CompileStringObject(code.toUtf8().constData(), file.get(), Py_file_input, &flags, -1));
    if (compiled && kind != Code::File) {
        compiled = compileInteractively(compiled.get(), file.get());
    }
    if (compiled) {
        const PythonReference result(PyEval_EvalCode(compiled.get(), _scope->names(), _scope->names()));
    }
    PythonInterpreter::self()->handleError();
    return bool(compiled);
}

QVariant PythonModule::call(const QString& function, const QList<QVariant>& arguments)
{
    const PythonScope::Run run(_scope);
    const PythonReference target = _scope->find(function);
    if (!target) {
        return {};
    }
    const QVector<QVariant> values = arguments.toVector();
    const PythonReference result = PythonRelay::call(target.get(), values.constData(), values.size());
    QVariant value;
    if (result && !PythonValue::toVariant(result.get(), value)) {
        PythonInterpreter::self()->handleError();
    }
    return value;
}

bool PythonModule::hasFunction(const QString& name)
{
    const auto language = ScriptWatch::holdLanguage();
    const PythonReference found = _scope->find(name);
    return found && PyCallable_Check(found.get());
}

bool PythonModule::addSignalHandler(QObject* sender, const char* signal, const QString& function)
{
    const auto language = ScriptWatch::holdLanguage();
    const ScriptMethod* const found = ScriptClass::of(sender).findSignal(signal);
    if (!found || !hasFunction(function)) {
        return false;
    }
    new PythonRelay(sender, *found, _scope, function);
    return true;
}

QVariant PythonModule::variable(const QString& name)
{
    const auto language = ScriptWatch::holdLanguage();
    const PythonReference found = _scope->find(name);
    QVariant value;
    if (found && !PythonValue::toVariant(found.get(), value)) {
        PyErr_Clear();
    }
    return value;
}

void PythonModule::setVariable(const QString& name, const QVariant& value)
{
    const auto language = ScriptWatch::holdLanguage();
    const PythonReference key(PythonValue::fromString(name));
    const PythonReference converted(PythonValue::fromVariant(value));
    if (converted) {
        PyDict_SetItem(_scope->names(), key.get(), converted.get());
    }
    PythonInterpreter::self()->handleError();
}

QStringList PythonModule::names(const QString& object, Names kind)
{
    const auto language = ScriptWatch::holdLanguage();
    static const char* const kinds[] = {"classes", "functions", "variables", "all", "signatures"};
    const PythonReference name(PythonValue::fromString(object));
    const PythonReference names =
        setupCall("_names", "OOs", _scope->module(), name.get(), kinds[static_cast<int>(kind)]);
    QVariant value;
    if (!names || !PythonValue::toVariant(names.get(), value)) {
        PyErr_Clear();
    }
    return value.toStringList();
}

QString PythonModule::sourceOf(const QString& name, int& line)
{
    const auto language = ScriptWatch::holdLanguage();
    line = 0;
    const PythonReference text(PythonValue::fromString(name));
    const PythonReference place = setupCall("_source", "OO", _scope->module(), text.get());
    QVariant value;
    if (!place || !PythonValue::toVariant(place.get(), value)) {
        PyErr_Clear();
        return {};
    }
    const QVariantList parts = value.toList();
    line = parts[1].toInt();
    return parts[0].toString();
}
