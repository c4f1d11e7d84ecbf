// How a module runs its scripts: the calls that others make, and the bracket around every script command.

#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleWindowController.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"
#include "ORVAScriptContext.h"
#include "ORVAScriptTimer.h"

// Creates the script context on first use and routes the module's script calls through it. The
// overloads of call and callWithObjectReturn funnel into one call with an argument list, and the
// delayed calls into startScriptTimer. Timers are not kept in a list of their own but looked up
// among the module's direct children. A script command is bracketed by enterScript and
// leaveScript, which must be paired because they enter and leave a command on the same context.
ORVAScriptContext* ORVAModule::scriptContext()
{
    if (!_scriptContext) {
        _scriptContext = new ORVAScriptContext(this);
    }
    return _scriptContext;
}

// --- calls -----------------------------------------------------------------------------------------------------------

bool ORVAModule::hasFunction(const QString& functionName)
{
    return scriptContext()->hasFunction(functionName);
}

QVariant ORVAModule::call(const QString& func, const QVariantList& args)
{
    return scriptContext()->call(func, args);
}

QVariant ORVAModule::call(const QString& func)
{
    return call(func, QVariantList());
}

QVariant ORVAModule::call(const QString& func, QObject* obj)
{
    return call(func, QVariantList{QVariant::fromValue(obj)});
}

QObject* ORVAModule::callWithObjectReturn(const QString& func, const QVariantList& args)
{
    // Yields null when the script returns something that is not a QObject, so callers have to test
    // the result.
    return call(func, args).value<QObject*>();
}

QObject* ORVAModule::callWithObjectReturn(const QString& func)
{
    return callWithObjectReturn(func, QVariantList());
}

QObject* ORVAModule::callWithObjectReturn(const QString& func, QObject* obj)
{
    return callWithObjectReturn(func, QVariantList{QVariant::fromValue(obj)});
}

QObject* ORVAModule::commandHandler(const QString& name)
{
    // Does not go through scriptContext(), so that a mere lookup creates no context; without one
    // there can be no handler.
    return _scriptContext ? _scriptContext->commandHandler(name) : nullptr;
}

void ORVAModule::runBatchCommand(const QStringList& args, const QString& currPath)
{
    // Scripts receive this through the consoleCommand tag, which initModuleScriptHandlers connects
    // to the signal.
    emit batchCommand(args, currPath);
}

void ORVAModule::runApplicationCommand(const QStringList& args, const QString& currPath)
{
    emit applicationCommand(args, currPath);
}

// --- timers ----------------------------------------------------------------------------------------------------------

int ORVAModule::startScriptTimer(double seconds, bool repeat, const QString& func, const QVariantList& args)
{
    // The window id is read when the timer is created, not when it fires. The caller gets just the
    // id, which removeTimer accepts later.
    return (new ORVAScriptTimer(this, seconds, repeat, this, currentWindowID(), func, args))->id();
}

int ORVAModule::callLater(double seconds, const QString& func)
{
    return startScriptTimer(seconds, false, func, {});
}

int ORVAModule::callLater(double seconds, const QString& func, const QVariantList& args)
{
    return startScriptTimer(seconds, false, func, args);
}

int ORVAModule::callWithInterval(double seconds, const QString& func)
{
    return startScriptTimer(seconds, true, func, {});
}

int ORVAModule::callWithInterval(double seconds, const QString& func, const QVariantList& args)
{
    return startScriptTimer(seconds, true, func, args);
}

QList<ORVAScriptTimer*> ORVAModule::timers() const
{
    // The search is not recursive, so timers deeper in the object tree are left out.
    return findChildren<ORVAScriptTimer*>(QString(), Qt::FindDirectChildrenOnly);
}

void ORVAModule::resumeTimers()
{
    for (ORVAScriptTimer* timer : timers()) {
        timer->resume();
    }
    // A module that contains a network passes the call on to its inner modules, and these do the
    // same, down through all levels.
    if (const ORVANetwork* inner = network()) {
        for (ORVAModule* module : inner->modules()) {
            module->resumeTimers();
        }
    }
}

void ORVAModule::removeTimer(int id)
{
    // The loop runs over a list of its own, so a timer that leaves the module's children while
    // being killed does not disturb it. An unknown id has no effect.
    for (ORVAScriptTimer* timer : timers()) {
        if (timer->id() == id) {
            timer->kill();
        }
    }
}

void ORVAModule::removeTimers()
{
    for (ORVAScriptTimer* timer : timers()) {
        timer->kill();
    }
}

// --- the bracket around a command ------------------------------------------------------------------------------------

void ORVAModule::traceScript(const char* step, const ORVATree* command, const ORVATree* scope)
{
    // Leaves before the message is put together, since this runs around every command.
    if (!orvaPrefs->isVerboseScripting()) {
        return;
    }
    // The text has the form "0 entering Foo.Window|Main.initCommand": depth, step, module, the
    // scope's name with its value if it has one, and the command. Without a scope the command
    // follows the module directly.
    QString place = fullName();
    if (scope) {
        place += QLatin1Char('.') + scope->getName();
        if (!scope->getValue().isEmpty()) {
            place += QLatin1Char('|') + scope->getValue();
        }
    }
    orvaNodeMessage("ORVAScriptInfo:", command)
        .escaped(
            QString::number(ORVAScriptContext::commandDepth()) + QLatin1String(step) + place + QLatin1Char('.') +
            command->getName());
}

int ORVAModule::enterScript(ORVATree* command, ORVATree* scope, int windowId)
{
    // Traced before the command is entered, as leaveScript traces after it has left, so both
    // messages read the depth from outside the bracket.
    traceScript(" entering ", command, scope);
    scriptContext()->enterCommand(this, command, scope, windowId);
    return setCurrentWindowID(windowId);
}

void ORVAModule::leaveScript(ORVATree* command, ORVATree* scope, int windowId)
{
    scriptContext()->leaveCommand();
    traceScript(" leaving ", command, scope);
    // Here windowId is the id that shall be current after the command, whereas enterScript takes
    // the one that is current during it.
    setCurrentWindowID(windowId);
}
