#pragma once

#include "ORVAAccessibleSizeHint.h"
#include "ORVAScriptConsole.h"
#include "ORVAWidgetControl.h"

/// The tag "ScriptConsole": a console for the panel's module, or for the inner one that the tag "module" names.
class ORVATEXTEDITOR_EXPORT ORVAScriptConsoleControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAScriptConsoleControl();
    void setup(QWidget* parent) override;
    void setSizeHint(const QSize& size) override { _console->setSizeHint(size); }

private:
    ORVAWithSizeHint<ORVAScriptConsole>* _console = nullptr;
};
