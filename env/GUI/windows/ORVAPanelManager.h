#pragma once

#include "ORVAGUICoreExport.h"

#include <QList>
#include <QObject>

class ORVANetwork;
class ORVAWindowControl;
class QWidget;

/// The open module panels of the process, and the form in which new ones open. Panels add and remove themselves.
class ORVAGUICORE_EXPORT ORVAPanelManager : public QObject
{
    Q_OBJECT
public:
    static void init();
    static void cleanup();
    /// Null before init() and after cleanup().
    static ORVAPanelManager* self() { return _self; }

    /// ORVAModule::WindowHasParent (child windows) or ORVAModule::WindowIsMainWindow.
    int currentGlobalWindowMode() const { return _mode; }
    /// Stored with the user's settings; open panels keep their form until applyWindowMode().
    void setCurrentGlobalWindowMode(int mode);
    void applyWindowMode(int mode);
    /// In the panels of the network's own modules.
    void applyTyped(const ORVANetwork* network);
    /// Window managers give the keys to a window when they show it, which may be after another one was activated.
    static void setLeavesKeys(QWidget* panel, bool leaves);

signals:
    void panelAdded(ORVAWindowControl* panel);
    void panelRemoved(ORVAWindowControl* panel);
    void panelsChanged();

public slots:
    void add(ORVAWindowControl* panel);
    void remove(ORVAWindowControl* panel);
    const QList<ORVAWindowControl*>& panels() const { return _panels; }
    void setupFromPrefs();
    void showAllOpenPanelsForVisibleNetworks();
    void showOpenPanelsForNetwork(ORVANetwork* network);
    void showAllOpenPanels();

private:
    explicit ORVAPanelManager(QObject* parent);
    template <class Use> void forEachPanel(Use use);
    template <class Decision> void showOrHide(Decision decision);

    static ORVAPanelManager* _self;
    QList<ORVAWindowControl*> _panels;
    int _mode;
};
