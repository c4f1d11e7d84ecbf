#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

#include <QHash>
#include <QList>

class QStackedWidget;
class QTabWidget;
class QToolBox;

/// Tells the scripts of one page that it appears or goes. A child of the page.
class ORVATabViewItemHandler : public QObject
{
    Q_OBJECT
public:
    explicit ORVATabViewItemHandler(QObject* page) : QObject(page) {}

signals:
    void selected();
    void deselected();
};

/// The tag "TabView": its children as pages of which one is seen, chosen by tabs, in a tool box or by scripts alone.
///
/// Fewer than two pages need no tabs and get none. The content of every window is built as one.
class ORVACONTROLS_EXPORT ORVATabViewControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVATabViewControl();
    void setup(QWidget* parent) override;
    void setupChildren() override;
    void postLayoutCall() override;
    void applyStyle() override;

public slots:
    void runTabChangedScripts(QWidget* qw);
    void runTabChangedScripts(int index);
    void selectTabAtIndex(int index);
    void selectTab(ORVAWidgetControl* control);
    int currentTab() const;
    ORVAWidgetControl* controlForTab(int idx);
    void setTabEnabled(int idx, bool flag);
    bool isTabEnabled(int idx, bool);
    bool isTabEnabled(int idx);
    int countTabs() const { return _pages.size(); }

private:
    struct Page
    {
        QWidget* widget;
        /// The child control's widget on the page.
        QWidget* content;
    };
    void addPage(QWidget* page, ORVAWidgetControl* child, ORVATree* tree);
    void replaceTabsByStack();
    void connectPageChanges();

    QTabWidget* _tabs = nullptr;
    QStackedWidget* _stack = nullptr;
    QToolBox* _toolBox = nullptr;
    QWidget* _currentPage = nullptr;
    int _initialIndex = 0;
    QHash<QWidget*, ORVATabViewItemHandler*> _handlers;
    QList<Page> _pages;
};
