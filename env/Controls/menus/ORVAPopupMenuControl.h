#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

class ORVAScriptMenu;
class QAction;
class QMenu;

/// The script control of a menu: the tag "PopupMenu", and every menu that is made for a module.
///
/// Items are addressed by their names, also those of sub-menus; an unknown name is reported. The control lives as long
/// as its menu.
class ORVACONTROLS_EXPORT ORVAPopupMenuControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    void setup(QWidget* parent) override;
    void setup(ORVATree* tree, ORVAModule* module, int windowId, QMenu* menu);

signals:
    void itemActivated(const QString& name);
    void aboutToShow();
    void aboutToHide();

public slots:
    ORVAPopupMenuControl* appendPopupItem(const QString& text, const QString& name);
    ORVAPopupMenuControl* appendPopupItem(const QString& text);
    // New items go to the end, whatever the index.
    ORVAPopupMenuControl* insertPopupItem(int index, const QString& text, const QString& name);
    ORVAPopupMenuControl* insertPopupItem(int index, const QString& text);
    void appendItem(const QString& text, const QString& script, const QString& name);
    void appendItem(const QString& text, const QString& script);
    void appendSeparator();
    void insertSeparator(QAction* action);
    void appendSeparator(const QString& name);
    void insertSeparator(QAction* action, const QString& name);
    void insertSeparator(int index);
    void insertSeparator(int index, const QString& name);
    void insertItem(int index, const QString& text, const QString& script, const QString& name);
    void insertItem(int index, const QString& text, const QString& script);
    bool hasItem(const QString& name);
    bool isItemChecked(const QString& name);
    void setItemChecked(const QString& name, bool flag);
    bool isItemEnabled(const QString& name);
    void setItemEnabled(const QString& name, bool flag);
    bool isItemVisible(const QString& name);
    void setItemVisible(const QString& name, bool flag);
    void setItemText(const QString& name, const QString& text);
    QString itemText(const QString& name, const QString& text);
    void setItemIcon(const QString& name, const QString& pixmapfile);
    void setItemPixmap(const QString& name, const QString& pixmapfile);
    void setItemAccel(const QString& name, const QString& accel);
    void setItemWhatsThis(const QString& name, const QString& whatsthis);
    void removeItem(const QString& name);
    void clearItems();
    /// At the mouse.
    void popup();
    void popup(const QPoint& pos);

private slots:
    void activated(QAction* action);

protected:
    /// The menu that holds the item; null, after a message, when there is none.
    ORVAScriptMenu* findNamedItem(const QString& name, QAction*& action);

private:
    void adoptMenu();
    QAction* item(const QString& name);

    QPointer<QMenu> _menu;
};
