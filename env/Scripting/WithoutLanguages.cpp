// Scripting as it is while no language can be used: nothing is bound, every call says so.

#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAQtCommandHandler.h"
#include "ORVAQtCommandHandlerFactory.h"
#include "ORVAQtScriptContext.h"
#include "ORVAScriptContext.h"
#include "ORVAScriptContextFactory.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVAScriptTimer.h"
#include "ORVAScriptWrapperFactory.h"

// Gives the module, script context, signal handler and timer classes bodies that run no script:
// lookups come back empty, no handler is set up, and a call is reported as an error. What is still
// kept is the nesting of commands, which enterCommand() raises and leaveCommand() lowers, so those
// two must be called in pairs.
void ORVAModule::setupScripts(ORVATree*) {}
void ORVAModule::initModuleScriptHandlers(ORVATree*) {}
void ORVAModule::removeModuleScriptHandlers() {}
QStringList ORVAModule::callableFunctions() { return {}; }
void ORVAModule::attachPythonDebugger() {}

int ORVAScriptContext::_commandDepth = 0;
QList<ORVAScriptStackFrame> ORVAScriptContext::_commandStack;
ORVAScriptContext::ORVAScriptContext(QObject* parent) : QObject(parent), _owner(parent) {}
ORVAScriptContext::~ORVAScriptContext() = default;
void ORVAScriptContext::init() {}
void ORVAScriptContext::cleanup() {}
// The caller gets an invalid QVariant, so the logged error is the only sign that the function did
// not run.
QVariant ORVAScriptContext::call(const QString& function, const QList<QVariant>&)
{
    orvaError("ORVAScriptContext").escaped(QStringLiteral("call to an unkown/unavailable script language: ") + function);
    return {};
}
bool ORVAScriptContext::hasFunction(const QString&) { return false; }
QObject* ORVAScriptContext::commandHandler(const QString&) { return nullptr; }
bool ORVAScriptContext::isRunning() { return _runningDepth > 0; }
void ORVAScriptContext::enterCommand(ORVAModule*, ORVATree*, ORVATree*, int)
{
    ++_runningDepth;
    ++_commandDepth;
}
// Must match an earlier enterCommand(). One call too many takes the depth from 0 to -1, and
// isRunning() would then say false during the next command.
void ORVAScriptContext::leaveCommand()
{
    --_runningDepth;
    --_commandDepth;
}

bool ORVAScriptSignalHandler::setupSignalHandler(QObject*, ORVAModule*, int, const QString&, ORVATree*, ORVATree*)
{
    return false;
}
void ORVAScriptSignalHandler::setupSignalHandlers(
    ORVATree*, QObject*, ORVAModule*, int, const QMap<QString, QString>&) {}

// The interval is ignored and no timer is started, so the object only holds its data until kill().
ORVAScriptTimer::ORVAScriptTimer(
    QObject* parent, double, bool repeat, ORVAModule* module, int windowId, const QString& function,
    const QList<QVariant>& arguments) :
    QObject(parent), _module(module), _windowId(windowId), _number(1), _function(function), _arguments(arguments),
    _repeat(repeat)
{
}
ORVAScriptTimer::~ORVAScriptTimer() = default;
// Deletion waits for the event loop, so code that is still using the timer can finish first.
void ORVAScriptTimer::kill() { deleteLater(); }
void ORVAScriptTimer::trigger() {}
void ORVAScriptTimer::timerEvent(QTimerEvent*) {}

#include "moc_ORVAScriptContext.cpp"
#include "moc_ORVAScriptTimer.cpp"
