/*
 * Runs a script function from the timer events of the object itself. Each event decides whether
 * the timer rests, ends or triggers. If the module is removed at that moment, the timer stops
 * until resume() starts it with the full interval; otherwise trigger() makes the call with the
 * timer's window as the module's current one.
 */
#include "ORVAScriptTimer.h"

#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleWindowController.h"
#include "ORVAScriptContext.h"

#include <limits>
#include <QSet>
#include <QTimerEvent>

namespace {

/// The numbers of living timers: scripts stop a timer by its number, so no other may have it.
QSet<int>& numbersInUse()
{
    static QSet<int> numbers;
    return numbers;
}

int newNumber()
{
    static int last = 0;
    do {
        // After the largest int the count goes on at 1, so 0 is never the number of a timer.
        last = last == std::numeric_limits<int>::max() ? 1 : last + 1;
    } while (numbersInUse().contains(last));
    numbersInUse().insert(last);
    return last;
}

} // namespace

ORVAScriptTimer::ORVAScriptTimer(
    QObject* parent, double seconds, bool repeat, ORVAModule* module, int windowId, const QString& function,
    const QList<QVariant>& arguments)
    : QObject(parent), _module(module), _windowId(windowId), _number(newNumber()),
      _interval(static_cast<int>(qBound(0., seconds * 1000, double(std::numeric_limits<int>::max())))),
      _function(function), _arguments(arguments), _repeat(repeat)
{
    // A missing function is only reported; the timer starts all the same.
    if (!module->scriptContext()->hasFunction(function)) {
        orvaSemanticError(module->odlTree())
            << "ScriptTimer: Scripting function not found: " << function.toHtmlEscaped();
    }
    _timerId = startTimer(_interval);
}

ORVAScriptTimer::~ORVAScriptTimer()
{
    numbersInUse().remove(_number);
}

void ORVAScriptTimer::timerEvent(QTimerEvent*)
{
    _isPaused = _module->isRemoved();
    if (!_repeat || _isPaused) {
        // Also stops a single call that has to rest. Its object stays, as only trigger() and
        // kill() ask for deletion.
        killTimer(std::exchange(_timerId, 0));
    }
    // Window numbers of 0 or less are not checked, so such an interval goes on.
    if (_repeat && _windowId > 0 && !_module->windowController()->isOpen(_windowId)) {
        kill();
    } else if (!_isPaused) {
        trigger();
    }
}

void ORVAScriptTimer::trigger()
{
    if (!_module) {
        return;
    }
    // Asked for before the call, since the object may be gone after it.
    if (!_repeat) {
        deleteLater();
    }
    const QPointer<ORVAModule> module = _module;
    const int previousWindow = module->setCurrentWindowID(_windowId);
    // Copies, since the function may end the module and the timer with it.
    module->scriptContext()->call(QString(_function), QList<QVariant>(_arguments));
    if (module) {
        module->setCurrentWindowID(previousWindow);
    }
}

void ORVAScriptTimer::resume()
{
    if (std::exchange(_isPaused, false)) {
        _timerId = startTimer(_interval);
    }
}

void ORVAScriptTimer::kill()
{
    _isPaused = false;
    if (_timerId != 0) {
        killTimer(_timerId);
        _timerId = 0;
    }
    deleteLater();
}

#include "moc_ORVAScriptTimer.cpp"
