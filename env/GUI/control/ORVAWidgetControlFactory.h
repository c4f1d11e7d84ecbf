#pragma once

#include "ORVAGUICoreExport.h"
#include "ORVAWidgetControlCreator.h"

#include <QObject>
#include <QString>

class ORVAModuleWindowController;

/// Turns the nodes of panel definitions into controls and their widgets.
///
/// Creators are found by tag name, in any letter case. Plug-in controls that the global definition tree names load
/// their library on first use.
class ORVAGUICORE_EXPORT ORVAWidgetControlFactory : public QObject
{
    Q_OBJECT
public:
    static void init();
    static void cleanup();

    /// Replaces and deletes an earlier creator of that name.
    static void addWidgetControlCreator(const QString& name, ORVAWidgetControlCreatorBase* creator);
    static ORVAWidgetControlCreatorBase* getWidgetControlCreator(const QString& name);
    /// In lower case.
    static QStringList widgetControlNames();
    /// True also for the prototypes of the current style.
    static bool hasWidgetControl(const QString& name);

    /// The name, when not empty, stands in for the tag. Null for an unknown tag and after a static creator has acted.
    static ORVAWidgetControl* createControl(
        const QString& tagName, const QString& name, QWidget* parent, ORVATree* tree, ORVAModule* module,
        ORVAWidgetControlContextInfo* contextInfo);
    static QWidget* createWidget(
        ORVAWidgetControl* parentControl, QWidget* parent, ORVATree* tree, const QString& name, ORVAModule* module,
        ORVAWidgetControlContextInfo* contextInfo, ORVAWidgetControl** control = nullptr);
    /// Builds a whole panel below one node and lays it out.
    static QWidget* createSubPanel(
        ORVAWidgetControl* parentControl, QWidget* parent, ORVATree* tree, const QString& name, ORVAModule* module,
        ORVAWidgetControlContextInfo* contextInfo);
    /// The same under a new window id and in the module's style.
    static QWidget* createWindow(
        ORVAWidgetControl* parentControl, QWidget* parent, ORVATree* tree, const QString& name, ORVAModule* module,
        ORVAWidgetControlContextInfo* contextInfo);

    static bool couldCreateWidget(ORVATree* tree);
    /// Counts the children that make widgets.
    static int howManyWidgets(ORVATree* tree, ORVATree** first = nullptr);

    static ORVAModuleWindowController* createWindowControllerCB(void* userData, ORVAModule* module);

protected:
    static void addWidgetControlsFromGlobalTree();
    /// Registers what plug-in libraries provide, as the tree's "WidgetControl" entries say.
    static void addWidgetControls(ORVATree* tree);
};
