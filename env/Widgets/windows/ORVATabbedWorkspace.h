#pragma once

#include "ORVAWidgetsExport.h"

#include <QBrush>
#include <QHash>
#include <QList>
#include <QMdiArea>
#include <QWidget>

class ORVATabbedWidgetCloseButton;
class QTabBar;

/// Documents as child windows, with a tab for each.
class ORVAWIDGETS_EXPORT ORVATabbedWorkspace : public QWidget
{
    Q_OBJECT
public:
    /// Without a tab bar it makes an ORVATabBar.
    ORVATabbedWorkspace(QTabBar* tabBar, QWidget* parent);
    ~ORVATabbedWorkspace() override;

    /// The widget becomes the content of a child window, which is returned. Both go when the window closes.
    QWidget* addWindow(QWidget* widget, Qt::WindowFlags flags = {});
    /// The content of the active window, or null.
    QWidget* activeWindow() const;
    QList<QWidget*> windowList(QMdiArea::WindowOrder order = QMdiArea::CreationOrder) const;
    QTabBar* tabBar() const { return _tabBar; }
    QBrush background() const;
    void setBackground(const QBrush& brush);
    bool scrollBarsEnabled() const;
    void setScrollBarsEnabled(bool on);
    void setPaletteBackgroundColor(const QColor& color);
    /// What is transparent in it shows grey.
    void setPaletteBackgroundPixmap(const QPixmap& pixmap);
    bool eventFilter(QObject* watched, QEvent* event) override;

signals:
    /// Null when the last window is gone.
    void windowActivated(QWidget* w);

public slots:
    void activateNextWindow();
    void activatePreviousWindow();
    /// Lines the minimized windows up at the bottom.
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
    void updateCloseButtonHeight();

private:
    /// -1, with a warning, for a widget from elsewhere.
    int tabOfOwnWindow(const QWidget* widget) const;
    int tabOfWindow(const QObject* widget) const;
    QMdiSubWindow* subWindow(const QWidget* widget) const;

    QTabBar* _tabBar;
    ORVATabbedWidgetCloseButton* _closeButton;
    QMdiArea* _area;
    QPixmap _backgroundPixmap;
    bool _showIcons = false;
    bool _closeButtonHeightIsKnown = false;
    /// Tabs carry the id of their window as data, so they may be moved freely.
    QHash<QObject*, uint> _ids;
};
