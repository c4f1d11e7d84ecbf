#include "PythonInterpreter.h"

#include "PythonObjects.h"
#include "PythonScope.h"
#include "PythonSetup.h"
#include "PythonValue.h"
#include "ScriptWatch.h"

#include <csignal>
#include <cstring>
#include <dlfcn.h>
#include <poll.h>
#include <pthread.h>
#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QScopedValueRollback>
#include <QThreadPool>
#include <QTimer>
#include <typeinfo>
#include <unistd.h>

PythonInterpreter* PythonInterpreter::_self = nullptr;

namespace {

constexpr int depthForReports = 200;
constexpr int threadInterval = 20; // ms
PythonInterpreter::Files* _files = nullptr;

PyObject* writeOutput(PyObject*, PyObject* text)
{
    emit PythonInterpreter::self() -> standardOutput(PythonValue::describe(text));
    Py_RETURN_NONE;
}

PyObject* writeError(PyObject*, PyObject* text)
{
    emit PythonInterpreter::self() -> standardError(PythonValue::describe(text));
    Py_RETURN_NONE;
}

PyObject* readSource(PyObject*, PyObject* file)
{
    bool isRead = false;
    const QString source = _files ? _files->source(PythonValue::describe(file), isRead) : QString();
    if (!isRead) {
        PyErr_Format(PyExc_ImportError, "%U can't be read", file);
        return nullptr;
    }
    return PythonValue::fromString(source);
}

PyObject* fileExists(PyObject*, PyObject* file)
{
    return PyBool_FromLong(_files && _files->exists(PythonValue::describe(file)));
}

PyObject* isFolder(PyObject*, PyObject* path)
{
    return PyBool_FromLong(QFileInfo(PythonValue::describe(path)).isDir());
}

PyObject* requestHelp(PyObject*, PyObject* object)
{
    if (const QObject* target = PythonObjects::toObject(object)) {
        emit PythonInterpreter::self() -> helpRequested(target->metaObject()->className());
        Py_RETURN_TRUE;
    }
    Py_RETURN_FALSE;
}

/// An exception that ended a thread, or a function that a compiled module called.
PyObject* reportError(PyObject*, PyObject* arguments)
{
    PyObject* const error = PyTuple_GetItem(arguments, 1);
    if (!error) {
        return nullptr;
    }
    const auto report = [error = Py_NewRef(error)] {
        {
            const PythonReference kept(error); // not the event's: the end may delete that while threads run
            // A stop also holds for the script that has called the module.
            const PythonScope::Run callee(PythonScope::running());
            PyErr_SetObject(reinterpret_cast<PyObject*>(Py_TYPE(kept.get())), kept.get());
            PythonInterpreter::self()->handleError();
        }
        // Python heeds this once the module has returned.
        if (PythonScope::takeStop()) {
            PyErr_SetInterrupt();
        }
    };
    QMetaObject::invokeMethod(PythonInterpreter::self(), report);
    Py_RETURN_NONE;
}

/// Python looks for signals between two steps of a script, on the thread that runs it.
class StoppablePython : public ScriptWatch::Engine
{
public:
    StoppablePython() { enter(); }
    ~StoppablePython() override { leave(); }

    void askSoon() override
    {
        if (PythonScope::isRunning()) {
            pthread_kill(_scriptThread, askSignal());
        }
    }
    void interrupt() override
    {
        setEndingWaits(true);
        askSoon();
    }

    static int askSignal() { return SIGRTMIN + 7; }

    /// Compiled modules need not expect that the signal ends their reading or waiting. But once the user wants to stop,
    /// it must end a wait for another thread.
    static void setEndingWaits(bool flag)
    {
        struct sigaction action = {};
        sigaction(askSignal(), nullptr, &action);
        action.sa_flags = flag ? action.sa_flags & ~SA_RESTART : action.sa_flags | SA_RESTART;
        sigaction(askSignal(), &action, nullptr);
    }

private:
    pthread_t _scriptThread = pthread_self();
};

/// Handles that signal.
PyObject* askUser(PyObject*, PyObject*)
{
    StoppablePython::setEndingWaits(false);
    if (PythonInterpreter::self()->isReportingError()) {
        Py_RETURN_NONE; // or the report would break off
    }
    if (!ScriptWatch::isStopAsked()) {
        Py_RETURN_NONE;
    }
    ScriptWatch::letCleanUp();
    PyErr_SetString(PyExc_KeyboardInterrupt, "interrupted by the user");
    return nullptr;
}

PyMethodDef _functions[] = {
    {"_write_output", writeOutput, METH_O, nullptr},
    {"_write_error", writeError, METH_O, nullptr},
    {"_read_source", readSource, METH_O, nullptr},
    {"_file_exists", fileExists, METH_O, nullptr},
    {"_is_folder", isFolder, METH_O, nullptr},
    {"_request_help", requestHelp, METH_O, nullptr},
    {"_ask_user", askUser, METH_VARARGS, nullptr},
    {"_report_error", reportError, METH_VARARGS, nullptr},
    {}};

/// Compiled modules expect Python's symbols to be everybody's, but a plug-in is loaded with symbols of its own.
/// Gives the library's file.
QString publishPythonLibrary()
{
    Dl_info library = {};
    if (!dladdr(reinterpret_cast<void*>(&Py_InitializeFromConfig), &library)) {
        return {};
    }
    dlopen(library.dli_fname, RTLD_NOW | RTLD_GLOBAL | RTLD_NOLOAD);
    return QFileInfo(QFile::decodeName(library.dli_fname)).canonicalFilePath();
}

QString versionedName()
{
    return QStringLiteral("python%1.%2").arg(PY_MAJOR_VERSION).arg(PY_MINOR_VERSION);
}

/// The nearest folder above the library that holds its standard modules; empty when there is none.
QString installationOf(const QString& library)
{
    for (QDir folder = QFileInfo(library).dir(); !library.isEmpty() && folder.cdUp();) {
        if (folder.exists(QStringLiteral("lib/%1/os.py").arg(versionedName()))) {
            return folder.path();
        }
    }
    return {};
}

/// Writing to a program or a server that is gone is only an error of the script. But the program ends, as others do,
/// when the reader of its own output is gone. Unlike an ignored signal, this doesn't pass to the programs it starts.
void handleBrokenPipe(int)
{
    pollfd outputs[] = {{STDOUT_FILENO, 0, 0}, {STDERR_FILENO, 0, 0}};
    poll(outputs, 2, 0);
    if (outputs[0].revents == POLLERR || outputs[1].revents == POLLERR) {
        std::signal(SIGPIPE, SIG_DFL);
        std::raise(SIGPIPE);
    }
}

void startPython(const QString& ownHome)
{
    const QString library = publishPythonLibrary();
    PyConfig config;
    PyConfig_InitPythonConfig(&config);
    // Signals end the program as they would without Python; variables of other installations mislead this one.
    config.install_signal_handlers = 0;
    if (std::signal(SIGPIPE, handleBrokenPipe) == SIG_IGN) {
        std::signal(SIGPIPE, SIG_IGN); // services start programs so, and then they outlive their readers
    }
    config.use_environment = 0;
    config.parse_argv = 0;
    // Or sys.exit() ends the program where a compiled module calls a script back.
    config.inspect = 1;
    // Left to itself, Python moves in with the first "python3" on the PATH.
    const QString home = QFileInfo(ownHome).isDir() ? QDir(ownHome).canonicalPath() : installationOf(library);
    if (!home.isEmpty()) {
        const QString program = home + QStringLiteral("/bin/") + versionedName();
        PyConfig_SetBytesString(&config, &config.home, QFile::encodeName(home).constData());
        PyConfig_SetBytesString(&config, &config.program_name, QFile::encodeName(program).constData());
    }
    const PyStatus status = Py_InitializeFromConfig(&config);
    PyConfig_Clear(&config);
    if (PyStatus_Exception(status)) {
        qFatal("Python can't be started: %s", status.err_msg ? status.err_msg : "unknown reason");
    }
}

using PollFunction = int (*)(void* files, unsigned count, int timeout);
PollFunction _waitForEvents = nullptr;

/// Other threads have the interpreter while this one waits. In all else that it does it keeps it: compiled modules like
/// VTK rely on that when they call a script back.
template <typename Wait> auto waitWithoutPython(const Wait& wait)
{
    PyThreadState* const state = PyGILState_Check() ? PyEval_SaveThread() : nullptr;
    const auto result = wait();
    if (state) {
        PyEval_RestoreThread(state);
    }
    return result;
}

/// Qt's event loop is that of GLib, which is loaded with it. Without GLib threads run only beside scripts.
void letThreadsRunWhileIdle()
{
    const auto getFunction =
        reinterpret_cast<PollFunction (*)(void*)>(dlsym(RTLD_DEFAULT, "g_main_context_get_poll_func"));
    const auto setFunction =
        reinterpret_cast<void (*)(void*, PollFunction)>(dlsym(RTLD_DEFAULT, "g_main_context_set_poll_func"));
    if (getFunction && setFunction) {
        _waitForEvents = getFunction(nullptr);
        setFunction(nullptr, [](void* files, unsigned count, int timeout) {
            return waitWithoutPython([=] { return _waitForEvents(files, count, timeout); });
        });
    }
}

/// Its classes have names like "sipQDialog". Those of a library without type information, like QtWebKit, have none,
/// and typeid() crashes on them.
bool isOfPyQt5(const QObject* object)
{
    const auto* const type = (*reinterpret_cast<const std::type_info* const* const*>(object))[-1];
    return type && std::strstr(type->name(), "sipQ");
}

} // namespace

void PythonInterpreter::init(const QString& home)
{
    if (_self) {
        return;
    }
    startPython(home);
    _self = new PythonInterpreter;
    PythonObjects::init();
    const PythonReference module = PythonReference::borrowed(PyImport_AddModule("_orvane"));
    PyModule_AddFunctions(module.get(), _functions);
    PyModule_AddIntConstant(module.get(), "_ask_signal", StoppablePython::askSignal());
    // Importing "signal" takes Ctrl+C from the program.
    struct sigaction interruption = {};
    sigaction(SIGINT, nullptr, &interruption);
    _self->runModule(QStringLiteral("_orvane"), QString::fromUtf8(pythonSetupSource));
    sigaction(SIGINT, &interruption, nullptr);
    static StoppablePython stoppable;
    ScriptWatch::holdLanguage = [] {
        return PyGILState_Check() ? nullptr : std::shared_ptr<void>(nullptr, [state = PyGILState_Ensure()](void*) {
            PyGILState_Release(state);
        });
    };

    letThreadsRunWhileIdle();
    QCoreApplication::instance()->installEventFilter(_self);
    // Before Qt waits for these jobs, when the application is deleted.
    qAddPostRoutine([] { waitWithoutPython([] { return QThreadPool::globalInstance()->waitForDone(); }); });
}

bool PythonInterpreter::eventFilter(QObject* watched, QEvent* event)
{
    // Qt waits for the end of the threads that it deletes, and objects of PyQt5's that end with them need Python.
    if (event->type() == QEvent::DeferredDelete) {
        QList<QThread*> threads = watched->findChildren<QThread*>();
        threads.append(qobject_cast<QThread*>(watched));
        for (QThread* thread : qAsConst(threads)) {
            if (thread && thread->isFinished()) {
                waitWithoutPython([thread] { return thread->wait(); });
            }
        }
        // Also for locks of Qt's that objects of PyQt5's hold while they end in other threads.
        if (PyGILState_Check() && isOfPyQt5(watched)) {
            waitWithoutPython([&] { return QCoreApplication::sendEvent(watched, event); });
            return true;
        }
    }
    return false;
}

void PythonInterpreter::waitForThreads()
{
    const auto language = ScriptWatch::holdLanguage(); // plt.show() at the end brings another end
    const auto call = [](const char* function) {
        const PythonReference result(PyObject_CallMethod(PyImport_AddModule("_orvane"), function, nullptr));
        self()->handleError();
        return result.get() == Py_True;
    };
    call("_end_thread_pools");
    QTimer alarm;
    alarm.start(threadInterval);
    while (call("_are_threads_left")) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    // Their last words.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::MetaCall);
    call("_flush_files");
}

void PythonInterpreter::runModule(const QString& name, const QString& code)
{
    const auto language = ScriptWatch::holdLanguage();
    PyObject* const module = PyImport_AddModule(name.toUtf8().constData());
    PyObject* const names = module ? PyModule_GetDict(module) : nullptr;
    if (names) {
        PyDict_SetItemString(names, "__builtins__", PyEval_GetBuiltins());
        const PythonReference result(
            PyRun_StringFlags(code.toUtf8().constData(), Py_file_input, names, names, nullptr));
    }
    handleError();
}

void PythonInterpreter::addObject(const QString& module, const QString& name, QObject* object)
{
    const auto language = ScriptWatch::holdLanguage();
    PyObject* const target = PyImport_AddModule(module.toUtf8().constData());
    const PythonReference value(PythonObjects::fromObject(object));
    if (target && value) {
        PyObject_SetAttrString(target, name.toUtf8().constData(), value.get());
        connect(object, &QObject::destroyed, this, [target, name] {
            const auto held = ScriptWatch::holdLanguage();
            PyObject_DelAttrString(target, name.toUtf8().constData());
            PyErr_Clear();
        });
    }
    handleError();
}

void PythonInterpreter::setSearchPath(const QStringList& paths, Files* files)
{
    const auto language = ScriptWatch::holdLanguage();
    _files = files;
    const PythonReference list(PythonValue::fromVariant(paths));
    PyObject* const setup = PyImport_AddModule("_orvane");
    const PythonReference done(PyObject_CallMethod(setup, "_set_search_path", "O", list.get()));
    handleError();
}

void PythonInterpreter::handleError()
{
    if (!PyErr_Occurred()) {
        return;
    }
    PyObject* type = nullptr;
    PyObject* value = nullptr;
    PyObject* traceback = nullptr;
    PyErr_Fetch(&type, &value, &traceback);
    PyErr_NormalizeException(&type, &value, &traceback);
    if (traceback) {
        PyException_SetTraceback(value, traceback);
    }
    // An endless recursion leaves no depth to tell of it.
    const int recursionLimit = Py_GetRecursionLimit();
    Py_SetRecursionLimit(recursionLimit + depthForReports);
    {
        const QScopedValueRollback<bool> reporting(_isReportingError, true);
        PyErr_Display(type, value, traceback);
    }
    Py_SetRecursionLimit(recursionLimit);
    PyErr_Clear();
    const bool isStopped = PyErr_GivenExceptionMatches(type, PyExc_KeyboardInterrupt);
    Py_XDECREF(type);
    Py_XDECREF(value);
    Py_XDECREF(traceback);
    // A caller that was stopped before is cleaning up.
    const PythonReference handled(isStopped ? PyErr_GetHandledException() : nullptr);
    if (isStopped && !PyErr_GivenExceptionMatches(handled.get(), PyExc_KeyboardInterrupt)) {
        PythonScope::stopCaller();
    }
}

#include "moc_PythonInterpreter.cpp"
