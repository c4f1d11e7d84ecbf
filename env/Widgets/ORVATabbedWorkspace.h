#pragma once

#include "ORVAWidgetsExport.h"

#include <QBrush>
#include <QHash>
#include <QList>
#include <QWidget>

class QMdiArea;
class QMdiSubWindow;
class QTabBar;
class QToolButton;

/// Documents as child windows, with a tab for each.
class ORVAWIDGETS_EXPORT ORVATabbedWorkspace : public QWidget
{
    Q_OBJECT
public:
    /// Without a tab bar it makes an ORVATabBar.
    ORVATabbedWorkspace(QTabBar* tabBar, QWidget* parent);

    /// The widget becomes the content of a child window, which is returned. Both go when the window closes.
    QWidget* addWindow(QWidget* widget, Qt::WindowFlags flags = {});
    /// The content of the active window, or null.
    QWidget* activeWindow() const;
    QList<QWidget*> windowList() const;
    QTabBar* tabBar() const { return _tabBar; }
    QBrush background() const;
    void setBackground(const QBrush& brush);
    void setScrollBarsEnabled(bool on);
    void setPaletteBackgroundPixmap(const QPixmap& pixmap);

signals:
    /// Null when the last window is gone.
    void windowActivated(QWidget* w);

public slots:
    void activateNextWindow();
    void activatePreviousWindow();
    void arrangeIcons();
    void cascade();
    void closeActiveWindow();
    void closeAllWindows();
    void setActiveWindow(QWidget* w);
    void tile();
    void setTabBarVisible(bool visible);
    bool isTabBarVisible() const;
    /// Tabs take the icon of their window when its title changes.
    void setShowIcons(bool flag) { _showIcons = flag; }
    void windowTitleChanged(QWidget* w, const QString& shortTitle, const QString& fullTitle);
    void hideBackgroundPixmap();
    void showBackgroundPixmap();

protected slots:
    void activateWindow(QWidget* w);
    void closeTab(int index);
    void tabSelected(int index);
    void tabMoved(int oldIndex, int newIndex);
    void widgetDestroyed(QObject* object);
    QWidget* getTabWidget(int index) const;

private:
    int tabOfWindow(const QObject* widget) const;
    QMdiSubWindow* subWindow(const QWidget* widget) const;

    QTabBar* _tabBar;
    QToolButton* _closeButton;
    QMdiArea* _area;
    bool _showIcons = false;
    /// Tabs carry the id of their window as data, so they may be moved freely.
    QHash<QObject*, uint> _ids;
};
