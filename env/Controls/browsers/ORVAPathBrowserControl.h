#pragma once

#include "ORVABrowserControl.h"

#include <QDir>

class ORVAPathBrowserListView;

/// The tag "PathBrowser": the directories below a root. Each is read anew whenever it is opened. All paths that it
/// gives are absolute.
class ORVACONTROLS_EXPORT ORVAPathBrowserControl : public ORVABrowserControl
{
    Q_OBJECT

public:
    explicit ORVAPathBrowserControl(const QString& path = QStringLiteral("."));

    void setup(QWidget* parent) override;

    /// The root.
    const QString& currentPath() const { return _rootDir; }
    /// The directory that was last opened or gone to.
    const QString& currentDir() const { return _currentDir; }
    /// The directories in the current one, with "." and "..".
    QStringList list() const { return QDir(_currentDir).entryList(QDir::Dirs, QDir::Name); }
    QDir::SortFlag sorting() const { return _sorting; }

signals:
    void pathSelected(const QString& path);
    /// Also when the root is set, be there such a directory or not.
    void pathDblClicked(const QString& path);

public slots:
    void setRootDir(const QString& path);
    /// A path that begins with "/" becomes the root; any other starts at the current directory.
    void cd(const QString& path);
    /// "name", "size", "time" or "unsorted".
    void setSortMode(const QString& mode = QStringLiteral("name"));
    /// Reads the directories again; what was open stays so.
    void refresh();

protected slots:
    void itemExpanded(Q3ListViewItem* item);
    void itemCollapsed(Q3ListViewItem* item);
    void itemDblClicked(Q3ListViewItem* item);
    void itemSelected(Q3ListViewItem* item);
    /// Back to the first root.
    void reloadPath() { setRootDir(_initialRoot); }

private:
    void takeRoot(const QString& path);
    void setupListItems();
    /// Opens the items on the way to a directory, and gives the last of them.
    Q3ListViewItem* openItemsTo(const QString& path);
    void openDirView(const QString& path);

    ORVAPathBrowserListView* _listView = nullptr;
    QString _rootDir;
    QString _initialRoot;
    QString _currentDir;
    QDir::SortFlag _sorting = QDir::Name;
};
