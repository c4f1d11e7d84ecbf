#pragma once

#include "../../Network/tests/NetworkEnvironment.h"
#include "ORVAControls.h"
#include "ORVAControlsServiceImpl.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAMacroModule.h"
#include "ORVAODLParser.h"
#include "ORVAPanelManager.h"
#include "ORVAStyle.h"
#include "ORVAWidgetControl.h"
#include "ORVAWidgetControlFactory.h"
#include "ORVAWindowControl.h"

#include <QApplication>

/// What panels need to live in a test program, and one module that shows them.
class PanelEnvironment : public NetworkEnvironment
{
public:
    PanelEnvironment()
    {
        QApplication::setStyle(QStringLiteral("Windows"));
        const QString modules = QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/OrvaModules");
        orvaPrefs->setVariable(QStringLiteral("ModulePath"), modules);
        const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
        if (parser->parseORVAODL(modules + QStringLiteral("/std/core/definitions/styles.def"))) {
            for (ORVATree* style : parser->getTree()->children()) {
                ORVAStyle::registerStyle(style);
            }
        }
        ORVAGlobalEventFilter::init();
        ORVAPanelManager::init();
        ORVAControlsServiceImpl::init();
        ORVAWidgetControlFactory::init();
        ORVAControls::init();
    }

    /// A module with the interface, commands and windows of the text, which is the body of its definition.
    ORVAModule* createModule(const QString& body)
    {
        static int number = 0;
        const QString type = QStringLiteral("PanelTest%1").arg(++number);
        define(type + QStringLiteral(".def"), QStringLiteral("MacroModule %1 {\n%2\n}\n").arg(type, body));
        return _network.createModule(type);
    }

    /// A module with that window, shown.
    ORVAWindowControl* show(const QString& window, const QString& moreOfModule = QString())
    {
        ORVAModule* module = createModule(moreOfModule + QStringLiteral("\nWindow {\n%1\n}").arg(window));
        ORVAWindowControl* shown = module ? module->showWindow() : nullptr;
        if (shown && !QTest::qWaitForWindowExposed(shown->widget())) {
            return nullptr;
        }
        return shown;
    }

    ORVANetwork& network() { return _network; }

private:
    ORVANetwork _network;
};
