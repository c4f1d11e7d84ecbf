#pragma once

#include "ORVADicomBrowserTableControl.h"
#include "ORVADicomTree.h"
#include "ORVAPathBrowserControl.h"

/// The tag "DicomBrowser": the DICOM files of a directory as a tree of patients, studies and series, or by another
/// hierarchy. Scripts pair it with a table, whose selection follows the tree's and leads it, and with a path browser.
///
/// A command may reload the browser or close its window: signals are sent last, and with copies of the file names.
class ORVACONTROLS_EXPORT ORVADicomBrowserControl : public ORVABrowserControl
{
    Q_OBJECT

public:
    ORVADicomBrowserControl() = default;
    ~ORVADicomBrowserControl() override;

    void setupTypicalTags() override;
    void setup(QWidget* parent) override;

signals:
    void datasetSelected(const QString& datasetAbsPath);
    /// For a group it is sent once, with its first file.
    void datasetDeletionRequested(const QString& datasetAbsPath);
    void datasetDblClicked(const QString& datasetAbsPath);

public slots:
    int numDatasets();
    QString rootDir() { return _rootDir; }
    QString currentDir() { return _currentDir; }
    /// During a drag it waits for the drop, and otherwise until the browser is seen or asked: the window of a panel
    /// need not wait for thousands of files.
    void reload();
    void setProject(const QString& name);
    void setDicomHierarchy(const QString& name);
    /// Lists with commas; they hold from the next reload on.
    void setFilter(const QString& extension, const QString& include, const QString& exclude, bool recursive);
    /// An empty path empties the browser, and so does one without a directory.
    void setRootDir(const QString& path);
    /// The directory that is searched: the root or one below it.
    void setCurrentDir(const QString& path);
    void setPathBrowser(ORVAPathBrowserControl* pathBrowser);
    void setTableView(ORVADicomBrowserTableControl* table);

    bool setDataset(const QString& path);
    bool selectNextDataset() { return selectNeighbour(true); }
    bool selectPrevDataset() { return selectNeighbour(false); }
    bool isFirstSelected() { return _listView->isFirstSelected(); }
    bool isLastSelected() { return _listView->isLastSelected(); }

    // These act on the selection of the tree for the id 0, else on that of the table.
    void deleteSelectedDatasets(int listViewID);
    void expandSelectedDataset(int listViewID);
    void selectedParentDataset(int listViewID);

    void updateTable();
    void updateTree();

protected slots:
    void dblClickedItem(Q3ListViewItem* item);
    void clickedItem(Q3ListViewItem* item);
    void expandTree(Q3ListViewItem* item);

private:
    struct Filter
    {
        QString fileExtension;
        QString include;
        QString exclude;
        bool isRecursive = true;
    };

    bool eventFilter(QObject* watched, QEvent* event) override;
    void readSearchTags(const ORVATree* definition);
    void connectView(ORVADicomListView* view);
    /// Null for the table when there is none.
    ORVADicomListView* viewOf(int listViewID) const;
    ORVADicomScope* scope() const;
    bool selectNeighbour(bool next);
    /// When it is due.
    void rebuild();
    void readFiles();
    Q3ListViewItem* addItem(Q3ListViewItem* parent, Q3ListViewItem* after, const QString& title, ORVADicomTree* node);
    void addChildItems(Q3ListViewItem* parent, const ORVADicomTree& node);
    void showInTable(ORVADicomTree* node);
    void resetTable();
    void followTreeSelection();
    bool askToDelete(const ORVADicomTreeList& chosen);

    ORVADicomListView* _listView = nullptr;
    ORVADicomDatasets _datasets;
    std::unique_ptr<ORVADicomTree> _rootTree;
    /// Without one it is the first hierarchy. The scopes themselves change with each reload of the definitions.
    std::optional<QString> _hierarchy;
    /// Absolute, or empty.
    QString _rootDir;
    QString _currentDir;
    Filter _filter{QStringLiteral("dcm"), {}, {}, true};
    std::optional<QString> _rootTitle;
    QPointer<ORVADicomBrowserTableControl> _table;
    QPointer<ORVAPathBrowserControl> _pathBrowser;
    bool _showDicomFiles = true;
    bool _isReady = false;
    bool _isEmptied = true;
    bool _isDue = false;
    bool _isUpdating = false;
    bool _rebuildWaits = false;
    bool _isReading = false;
    /// Whose files the tree shows.
    QString _shownDir;
};
