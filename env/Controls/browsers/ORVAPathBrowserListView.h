#pragma once

#include "ORVAControlsExport.h"
#include "Q3ListView.h"

/// The widget of a PathBrowser. It takes the drop of one DICOM node, for the directory of its file.
class ORVACONTROLS_EXPORT ORVAPathBrowserListView : public Q3ListView
{
    Q_OBJECT

public:
    explicit ORVAPathBrowserListView(QWidget* parent);

signals:
    void pathDropped(const QString& absolutepath);
    void dblClick(Q3ListViewItem* item);
    void reloadPath();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contentsMouseDoubleClickEvent(QMouseEvent* event) override;
    void contentsDragMoveEvent(QDragMoveEvent* event) override;
    void contentsDropEvent(QDropEvent* event) override;
};
