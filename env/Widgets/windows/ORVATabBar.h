#pragma once

#include "ORVAWidgetsExport.h"

#include <QPoint>
#include <QTabBar>

/// A tab bar whose tabs are closed with the middle mouse button and moved by dragging.
class ORVAWIDGETS_EXPORT ORVATabBar : public QTabBar
{
    Q_OBJECT
public:
    explicit ORVATabBar(QWidget* parent);
    /// -1 beside all tabs.
    int tabIndex(const QPoint& position) const { return tabAt(position); }

signals:
    void closeTab(int index);
    void tabMoved(int oldIndex, int newIndex);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    /// The index of the tab that was dragged from this very bar; -1 for any other drag.
    int draggedTab(const QDropEvent* event) const;

    QPoint _pressPosition{-1000, -1000};
};
