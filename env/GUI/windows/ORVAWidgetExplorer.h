#pragma once

#include "ORVAGUICoreExport.h"

#include <QMainWindow>
#include <QPointer>
#include <QStringList>
#include <QTreeWidgetItem>

class QCheckBox;
class QPlainTextEdit;
class QTreeWidget;

/// Stands for one widget of the application in the explorer's tree.
class ORVAGUICORE_EXPORT ORVAWidgetExplorerTreeItem : public QTreeWidgetItem
{
public:
    using QTreeWidgetItem::QTreeWidgetItem;

    /// Null once the widget is gone.
    QWidget* widget() const { return _widget; }
    void setWidget(QWidget* widget) { _widget = widget; }

private:
    QPointer<QWidget> _widget;
};

/// Shows panel authors the live widgets of the application and what their layout depends on.
///
/// The selected widget is highlighted in place; a double click hides or shows it.
class ORVAGUICORE_EXPORT ORVAWidgetExplorer : public QMainWindow
{
    Q_OBJECT
public:
    explicit ORVAWidgetExplorer(QWidget* parent = nullptr);

protected:
    /// The highlighted widget gets its colours back.
    void closeEvent(QCloseEvent* event) override;

private slots:
    void update();
    void treeWidgetItemChanged(QTreeWidgetItem* item, QTreeWidgetItem* previous);
    void treeWidgetItemDoubleClicked(QTreeWidgetItem* item, int column);

private:
    QStringList classFilters() const;
    bool isShown(const QWidget* widget) const;
    void addWidgetsRecursive(ORVAWidgetExplorerTreeItem* parent, const QWidget* widget);
    void showAttributes(QWidget* widget);

    QStringList _classFilters;
    QCheckBox* _filterExcludes;
    QPlainTextEdit* _filterEdit;
    QTreeWidget* _attributeTree;
    QTreeWidget* _widgetTree;
};
