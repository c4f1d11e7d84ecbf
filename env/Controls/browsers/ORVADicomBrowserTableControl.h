#pragma once

#include "ORVABrowserControl.h"
#include "ORVADicomListView.h"

/// The tag "DicomBrowserTable": the children of one node of a DicomBrowser, with a column for each tag of their scope.
class ORVACONTROLS_EXPORT ORVADicomBrowserTableControl : public ORVABrowserControl
{
    Q_OBJECT

public:
    void setup(QWidget* parent) override;
    ORVADicomListView* listView() const { return _listView; }

signals:
    // It is the browser that sends these.
    void datasetSelected(const QString& datasetAbsPath);
    void datasetDeletionRequested(const QString& datasetAbsPath);
    void datasetDblClicked(const QString& datasetAbsPath);

public slots:
    /// Nothing is selected afterwards. The node must live until another one, or null, is shown.
    void showDicomTree(ORVADicomTree* node);
    /// Adds the node's row to the selection.
    void selectTree(ORVADicomTree* node);
    QStringList selectedDatasets();

private:
    ORVADicomListView* _listView = nullptr;
    ORVADicomTree* _shownNode = nullptr;
};
