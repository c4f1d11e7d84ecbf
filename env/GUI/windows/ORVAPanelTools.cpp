#include "ORVAPanelTools.h"

#include "ORVACoreServices.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAWidgetExplorer.h"

#include <QCoreApplication>
#include <QMenu>

void ORVAPanelTools::showWidgetExplorer()
{
    static QPointer<ORVAWidgetExplorer> explorer;
    if (!explorer) {
        explorer = new ORVAWidgetExplorer;
        explorer->setAttribute(Qt::WA_DeleteOnClose);
        explorer->setAttribute(Qt::WA_QuitOnClose, false);
        QObject::connect(qApp, &QCoreApplication::aboutToQuit, explorer, &QObject::deleteLater);
    }
    explorer->showNormal();
    explorer->raise();
    explorer->activateWindow();
}

void ORVAPanelTools::showMenu()
{
    auto* const menu = new QMenu;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    QAction* const debugClick = menu->addAction(QObject::tr("Debug Click"), menu, [](bool on) {
        // Such clicks lead into the editor, which has the switch.
        ORVAIDEService* const ide = ORVACoreServices::IDE();
        if (on && !ide->mainWindow()) {
            ide->showMainWindow();
        }
        ide->setActionChecked(QStringLiteral("debugWidgets"), on);
    });
    debugClick->setCheckable(true);
    debugClick->setChecked(ORVAGlobalEventFilter::self()->debugWidgets());
    menu->addAction(QObject::tr("Widget Explorer"), showWidgetExplorer);
    menu->popup(QCursor::pos());
}
