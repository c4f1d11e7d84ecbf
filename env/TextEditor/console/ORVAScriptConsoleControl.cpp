/*
 * Builds a panel's script console for the panel's module or a named inner one, and keeps a
 * separate input history for each module type.
 */
#include "ORVAScriptConsoleControl.h"

#include "ORVAMessage.h"

ORVAScriptConsoleControl::ORVAScriptConsoleControl()
{
    _expandX = true;
    _expandY = true;
}

void ORVAScriptConsoleControl::setup(QWidget* parent)
{
    ORVAModule* target = _module;
    if (const ORVATree* name = findLocal(QStringLiteral("module"))) {
        if (ORVAModule* inner = _module->module(name->getValue())) {
            target = inner;
        } else {
            // After this error the console is still created, for the panel's own module.
            orvaSemanticError(name) << "Module not found";
        }
    }
    _console = new ORVAWithSizeHint<ORVAScriptConsole>(parent, target);
    _console->setHistoryStorage(QLatin1String("ScriptConsoleHistory/") + target->type());
    _widget = _console;
}

#include "moc_ORVAScriptConsoleControl.cpp"
