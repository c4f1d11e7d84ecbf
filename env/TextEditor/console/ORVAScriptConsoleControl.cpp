#include "ORVAScriptConsoleControl.h"

#include "ORVAMessage.h"
#include "ORVAScriptConsole.h"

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
            orvaSemanticError(name) << "Module not found";
        }
    }
    auto* const console = new ORVAScriptConsole(parent, target);
    console->setHistoryStorage(QLatin1String("ScriptConsoleHistory/") + target->type());
    _widget = console;
}

#include "moc_ORVAScriptConsoleControl.cpp"
