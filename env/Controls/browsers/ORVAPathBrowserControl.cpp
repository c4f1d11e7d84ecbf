/*
 * Shows the directories below a root as a tree that is read one level at a time. Expanding an item
 * lists its directory and collapsing deletes what is below, so the next expansion reads the disk
 * again. _rootDir is the top of the tree and _currentDir the place that relative paths start from;
 * expanding items moves the latter, so methods that open items set it again afterwards. setup()
 * makes the view and connects it before anything is filled, because opening a path relies on the
 * expanded signal.
 */
#include "ORVAPathBrowserControl.h"

#include "ORVABasics.h"
#include "ORVADirectoryWalk.h"
#include "ORVAPathBrowserListView.h"
#include "ORVAScriptSignalHandler.h"

#include <QDateTime>
#include <QHeaderView>
#include <QLocale>

namespace {

const QMap<QString, QString> pathBrowserCommands = {
    {"pathSelectedCommand", "pathSelected(const QString&)"},
    {"pathDblClickedCommand", "pathDblClicked(const QString&)"},
};

class ORVADirListItem : public Q3ListViewItem
{
public:
    template <class Parent>
    ORVADirListItem(Parent* parent, const QFileInfo& directory, const ORVAPathBrowserControl* control)
        : Q3ListViewItem(parent, {directory.fileName()}), _directory(directory), _control(control)
    {
        setExpandable(true);
    }

    /// Makes an item for each directory in that one.
    template <class Parent> static void fill(Parent* parent, const QString& path, const ORVAPathBrowserControl* control)
    {
        for (const QFileInfo& entry : orvaListDirectory(path)) {
            if (entry.isDir()) {
                new ORVADirListItem(parent, entry, control);
            }
        }
    }

    static QString pathOf(const Q3ListViewItem* item)
    {
        return static_cast<const ORVADirListItem*>(item)->_directory.absoluteFilePath();
    }

    QString key(int, bool) const override
    {
        // The mode is read anew for each key. Keys are compared as text, so numbers are padded: a
        // size of 512 becomes 0000000512 and comes before 0000004096. The C locale keeps the
        // digits of times plain.
        switch (_control->sorting()) {
        case QDir::Time:
            return QLocale::c().toString(_directory.lastModified(), QStringLiteral("yyyyMMddhhmmsszzz"));
        case QDir::Size:
            return QString::asprintf("%010lli", _directory.size());
        default:
            return text(0);
        }
    }

private:
    QFileInfo _directory;
    const ORVAPathBrowserControl* _control;
};

} // namespace

ORVAPathBrowserControl::ORVAPathBrowserControl(const QString& path)
{
    _alignsWith = AlignsWith::OwnClass;
    takeRoot(path);
}

void ORVAPathBrowserControl::setup(QWidget* parent)
{
    using Self = ORVAPathBrowserControl;
    if (const ORVATree* root = findLocal(QStringLiteral("root"))) {
        takeRoot(root->getValue());
    }
    _listView = new ORVAPathBrowserListView(parent);
    _widget = _listView;
    _listView->addColumn(QString());
    _listView->setRootIsDecorated(true);
    _listView->setAllColumnsShowFocus(true);
    _listView->setResizeMode(Q3ListView::LastColumn);
    _listView->header()->hide();
    connect(_listView, &Q3ListView::clicked, this, &Self::itemSelected);
    connect(_listView, &Q3ListView::expanded, this, &Self::itemExpanded);
    connect(_listView, &Q3ListView::collapsed, this, &Self::itemCollapsed);
    connect(_listView, &Q3ListView::doubleClicked, this, &Self::itemDblClicked);
    connect(_listView, &ORVAPathBrowserListView::pathDropped, this, &Self::setRootDir);
    connect(_listView, &ORVAPathBrowserListView::reloadPath, this, &Self::reloadPath);
    setupMinimumSize(_listView, _listView->fontMetrics().maxWidth());

    const ORVATree* const sortBy = findLocal(QStringLiteral("sortBy"));
    setSortMode(sortBy ? sortBy->getValue().toLower() : QStringLiteral("name"));
    // After setSortMode(), whose refresh() has made the items that a relative path is looked up
    // in.
    if (const ORVATree* path = findLocal(QStringLiteral("cd"))) {
        cd(path->getValue());
    }
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, pathBrowserCommands);
    // Taken after "cd", because an absolute path there replaces the root.
    _initialRoot = _rootDir;
}

void ORVAPathBrowserControl::takeRoot(const QString& path)
{
    // "/data/x/../y/" becomes "/data/y". An empty path stays empty, where QDir would make the
    // working directory of it.
    _rootDir = _currentDir = path.isEmpty() ? QString() : QDir::cleanPath(QDir(path).absolutePath());
}

void ORVAPathBrowserControl::setupListItems()
{
    _listView->clear();
    if (checkDirectory(_rootDir)) {
        ORVADirListItem::fill<Q3ListView>(_listView, _rootDir, this);
    }
}

void ORVAPathBrowserControl::setRootDir(const QString& path)
{
    takeRoot(path);
    setupListItems();
    _listView->scrollToTop();
    // A copy: a command may set another root.
    emit pathDblClicked(QString(_rootDir));
}

void ORVAPathBrowserControl::cd(const QString& path)
{
    // An absolute path becomes the new root, a relative one only opens items below the present
    // root. With the root /data and /data/a as current directory, "../b" opens the item b, while
    // "/data/b" shows only what is in b. A path that is no directory changes nothing.
    if (path.startsWith(QLatin1Char('/'))) {
        if (QFileInfo(path).isDir()) {
            takeRoot(path);
            setupListItems();
        }
        return;
    }
    const QString directory = QDir::cleanPath(QDir(_currentDir).filePath(path));
    if (QFileInfo(directory).isDir()) {
        openDirView(directory);
    }
}

Q3ListViewItem* ORVAPathBrowserControl::openItemsTo(const QString& path)
{
    if (!orvaIsBelowDirectory(path, _rootDir)) {
        return nullptr;
    }
    Q3ListViewItem* reached = nullptr;
    for (const QString& name : path.mid(_rootDir.size()).split(QLatin1Char('/'), Qt::SkipEmptyParts)) {
        Q3ListViewItem* item = reached ? reached->firstChild() : _listView->firstChild();
        while (item && item->text(0) != name) {
            item = item->nextSibling();
        }
        if (!item) {
            // The deepest item found is returned, even if it is only a parent of the path.
            break;
        }
        // Fills the item through itemExpanded(), so that the next round finds its children.
        item->setOpen(true);
        reached = item;
    }
    return reached;
}

void ORVAPathBrowserControl::openDirView(const QString& path)
{
    if (Q3ListViewItem* item = openItemsTo(path)) {
        _listView->ensureItemVisible(item);
        _listView->center(0, _listView->itemPos(item));
        _listView->setSelected(item, true);
    }
    // After the opening, since itemExpanded() sets it to each directory that it reads on the way.
    _currentDir = path;
}

void ORVAPathBrowserControl::setSortMode(const QString& mode)
{
    static const QMap<QString, QDir::SortFlag> flags = {
        {"name", QDir::Name}, {"size", QDir::Size}, {"time", QDir::Time}, {"unsorted", QDir::Unsorted}};
    _sorting = flags.value(mode, _sorting);
    // Descending for times, so the newest directory comes first.
    _listView->setSorting(0, _sorting != QDir::Time);
    refresh();
}

void ORVAPathBrowserControl::refresh()
{
    const QString current = _currentDir;
    // Paths and not items, as setupListItems() deletes those. Parents come before their children,
    // so each is open again when its child is looked up.
    QStringList open;
    bool isCurrentClosed = false;
    for (const Q3ListViewItem* item = _listView->firstChild(); item; item = item->itemBelow()) {
        if (item->isOpen()) {
            open.append(ORVADirListItem::pathOf(item));
        } else if (orvaIsBelowDirectory(current, ORVADirListItem::pathOf(item))) {
            // A current directory inside a closed item stays out of sight: with /data/c closed,
            // /data/c/d is not opened again.
            isCurrentClosed = true;
        }
    }
    setupListItems();
    for (const QString& path : qAsConst(open)) {
        openItemsTo(path);
    }
    if (!isCurrentClosed) {
        openDirView(current);
    }
    _currentDir = current;
}

void ORVAPathBrowserControl::itemExpanded(Q3ListViewItem* item)
{
    // An item that has children was read before, and filling it again would double them.
    if (item && item->childCount() == 0) {
        _currentDir = ORVADirListItem::pathOf(item);
        ORVADirListItem::fill(item, _currentDir, this);
    }
}

void ORVAPathBrowserControl::itemCollapsed(Q3ListViewItem* item)
{
    while (item && item->listView() == _listView && item->firstChild()) {
        _listView->deleteItem(item->firstChild());
    }
}

void ORVAPathBrowserControl::itemDblClicked(Q3ListViewItem* item)
{
    if (item) {
        // The path is a string of its own, so a command may clear the tree during the signal.
        emit pathDblClicked(ORVADirListItem::pathOf(item));
    }
}

void ORVAPathBrowserControl::itemSelected(Q3ListViewItem* item)
{
    if (item) {
        emit pathSelected(ORVADirListItem::pathOf(item));
    }
}

#include "moc_ORVAPathBrowserControl.cpp"
