#include "ORVADicomBrowserControl.h"

#include "ORVABasics.h"
#include "ORVADicomHierarchyManager.h"
#include "ORVADicomListViewItems.h"
#include "ORVAFlagGuard.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAMessage.h"
#include "ORVAODLParser.h"
#include "ORVAPrefs.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVAUtils.h"

#include <QElapsedTimer>
#include <QEvent>
#include <QHeaderView>
#include <QMessageBox>
#include <QPushButton>
#include <QScrollBar>

namespace {

const QMap<QString, QString> dicomBrowserCommands = {
    {"selectedCommand", "datasetSelected(const QString&)"},
    {"deletionRequestedCommand", "datasetDeletionRequested(const QString&)"},
    {"dblClickedCommand", "datasetDblClicked(const QString&)"},
};

void warnAsDicomBrowser(const QString& text)
{
    orvaWarning("ORVADicomBrowserControl").escaped(QStringLiteral("DicomBrowser: ") + text);
}

bool hasSelectedAncestor(const Q3ListViewItem* item)
{
    const Q3ListViewItem* const parent = item->parent();
    // The item with the root's title is never deleted, so it doesn't stand for what is below it.
    return parent &&
           ((parent->isSelected() && ORVADicomListView::nodeOf(parent)->dataset()) || hasSelectedAncestor(parent));
}

/// Tells how far a reading is that takes long, and lets the user stop it like a computation.
class ReadingNotice
{
public:
    using Show = std::function<void(const QString& text)>;

    explicit ReadingNotice(Show show) : _show(std::move(show)) { _timer.start(); }
    ~ReadingNotice() { _show({}); }
    ReadingNotice(const ReadingNotice&) = delete;
    ReadingNotice& operator=(const ReadingNotice&) = delete;

    template <class TextFunction> bool goesOn(const TextFunction& textOf)
    {
        if (!_isStopped && _timer.elapsed() >= _nextUpdate) {
            update(textOf());
        }
        return !_isStopped;
    }
    bool isStopped() const { return _isStopped; }

private:
    void update(const QString& text)
    {
        _show(text);
        if (ORVAGlobalEventFilter* const filter = ORVAGlobalEventFilter::self()) {
            filter->progress("DicomBrowser:", text.toUtf8().constData());
            _isStopped = filter->breakCheck(nullptr);
        }
        _nextUpdate = _timer.elapsed() + 50;
    }

    const Show _show;
    QElapsedTimer _timer;
    qint64 _nextUpdate = 500;
    bool _isStopped = false;
};

/// Nodes of their own for what is selected, with each file once. No reload can take them away.
ORVADicomTreeList copyOfSelection(const ORVADicomListView& view)
{
    ORVADicomTreeList copies;
    for (const Q3ListViewItem* item : view.getSelectedItems()) {
        const ORVADicomTree* const node = ORVADicomListView::nodeOf(item);
        if (!node->dataset() || hasSelectedAncestor(item)) {
            continue;
        }
        copies.push_back(std::make_unique<ORVADicomTree>(node->dataset()));
        for (DicomTagList* dataset : node->leafDatasets()) {
            copies.back()->addChild(std::make_unique<ORVADicomTree>(dataset));
        }
    }
    return copies;
}

QString patientOf(const DicomTagList& dataset)
{
    for (const char* name : {"PatientName", "PatientID"}) {
        const DicomTag* const tag = dataset.byName(name);
        const QString text = tag ? QString::fromStdString(tag->getString()).trimmed() : QString();
        if (!text.isEmpty()) {
            return text;
        }
    }
    return ORVADicomBrowserControl::tr("Patient without a name");
}

} // namespace

ORVADicomBrowserControl::~ORVADicomBrowserControl()
{
    // The tree's widget has gone before its control; the table may live on in another window.
    setTableView(nullptr);
}

void ORVADicomBrowserControl::setup(QWidget* parent)
{
    using Self = ORVADicomBrowserControl;
    _listView = new ORVADicomListView(parent, ORVADicomListView::TreeId);
    _widget = _listView;
    _listView->addColumn(QStringLiteral("RootColumn"), 8);
    _listView->setColumnWidthMode(0, Q3ListView::Maximum);
    _listView->setSorting(0);
    _listView->header()->hide();
    connectView(_listView);
    connect(_listView, qOverload<>(&Q3ListView::selectionChanged), this, &Self::updateTable);
    connect(_listView, &Q3ListView::expanded, this, &Self::expandTree);
    connect(ORVAPrefs::self(), &ORVAPrefs::globalTreeReloaded, this, [this] {
        if (!_isEmptied) {
            reload();
        }
    });
}

void ORVADicomBrowserControl::connectView(ORVADicomListView* view)
{
    using Self = ORVADicomBrowserControl;
    connect(view, &ORVADicomListView::deletePressed, this, &Self::deleteSelectedDatasets);
    connect(view, &ORVADicomListView::returnPressed, this, &Self::expandSelectedDataset);
    connect(view, &ORVADicomListView::backspacePressed, this, &Self::selectedParentDataset);
    connect(view, &ORVADicomListView::needUpdate, this, &Self::reload);
    connect(view, &Q3ListView::doubleClicked, this, &Self::dblClickedItem);
    view->viewport()->installEventFilter(this);
}

void ORVADicomBrowserControl::setupTypicalTags()
{
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, dicomBrowserCommands);
    if (const ORVATree* tag = findLocal(QStringLiteral("showDicomFiles"))) {
        _showDicomFiles = tag->boolValue();
    }
    if (const ORVATree* tag = findLocal(QStringLiteral("hierarchy"))) {
        _hierarchy = tag->getValue();
    }
    if (const ORVATree* tag = findLocal(QStringLiteral("project"))) {
        setProject(tag->getValue());
    }
    if (const ORVATree* tag = findLocal(QStringLiteral("treeRootTitle"))) {
        _rootTitle = tag->getValue();
    }
    readSearchTags(_tree);
    setupMinimumSize(_listView, _listView->fontMetrics().horizontalAdvance(QLatin1Char('X')));
    _isReady = true;
    reload();
}

// What is searched

void ORVADicomBrowserControl::readSearchTags(const ORVATree* definition)
{
    const auto find = [&](const char* name) {
        return definition == _tree ? findLocal(QLatin1String(name)) : definition->findLocal(QLatin1String(name));
    };
    const std::pair<const char*, QString*> texts[] = {
        {"fileExtension", &_filter.fileExtension},
        {"includeFilter", &_filter.include},
        {"excludeFilter", &_filter.exclude}};
    for (const auto& [name, text] : texts) {
        if (const ORVATree* tag = find(name)) {
            *text = tag->getValue();
        }
    }
    if (const ORVATree* tag = find("recursive")) {
        _filter.isRecursive = tag->boolValue();
    }
    if (const ORVATree* tag = find("rootDir")) {
        setRootDir(tag->getValue());
    }
}

void ORVADicomBrowserControl::setProject(const QString& name)
{
    QString file =
        ORVAPrefs::self()->variable(QStringLiteral("SettingsPath")) + QStringLiteral("/DicomBrowserProjects");
    file.replace(QLatin1Char('~'), QDir::homePath());
    const std::unique_ptr<ORVAODLParser> parser(ORVAPrefs::self()->createODLParser());
    parser->parseORVAODL(file);
    const ORVATree* const section = parser->getTree()->findLocal(QStringLiteral("DicomBrowserProjects"));
    if (!section) {
        warnAsDicomBrowser(QStringLiteral("No DicomBrowserProjects-Section found in file ") + file);
        return;
    }
    ORVATreeVector projects;
    section->findAllLocal(projects, QStringLiteral("project"), name, ORVATree::MatchNameAndValue);
    if (projects.empty()) {
        warnAsDicomBrowser(QStringLiteral("No project %1 found in file %2").arg(name, file));
        return;
    }
    _filter = Filter();
    const ORVATree* const root = projects.front()->findLocal(QStringLiteral("rootDir"));
    if (!root || root->getValue().isEmpty()) {
        _rootDir.clear();
        _currentDir.clear();
        setRootDir(QString());
    }
    readSearchTags(projects.front());
}

void ORVADicomBrowserControl::setDicomHierarchy(const QString& name)
{
    const ORVADicomHierarchyManager* const manager = ORVADicomHierarchyManager::self();
    if (manager && manager->getScope(name)) {
        _hierarchy = name;
        reload();
    }
}

ORVADicomScope* ORVADicomBrowserControl::scope() const
{
    const ORVADicomHierarchyManager* const manager = ORVADicomHierarchyManager::self();
    return manager ? manager->getScope(_hierarchy.value_or(manager->available().value(0))) : nullptr;
}

void ORVADicomBrowserControl::setFilter(
    const QString& extension, const QString& include, const QString& exclude, bool recursive)
{
    _filter = {extension, include, exclude, recursive};
}

void ORVADicomBrowserControl::setRootDir(const QString& path)
{
    if (path.isEmpty()) {
        _isEmptied = _isDue = true;
        rebuild();
        return;
    }
    _rootDir = _currentDir = QDir::cleanPath(QDir(path).absolutePath());
    if (!QFileInfo(path).isDir()) {
        warnAsDicomBrowser(QStringLiteral("Invalid path for \"setRootPath()\": ") + path);
    }
    reload();
}

void ORVADicomBrowserControl::setCurrentDir(const QString& path)
{
    const QString directory = QDir::cleanPath(QDir(_rootDir).absoluteFilePath(path));
    if (!_rootDir.isEmpty() && directory != _currentDir && orvaIsBelowDirectory(directory, _rootDir) &&
        QFileInfo(directory).isDir()) {
        _currentDir = directory;
        reload();
    }
}

// Pairing

void ORVADicomBrowserControl::setPathBrowser(ORVAPathBrowserControl* pathBrowser)
{
    if (_pathBrowser) {
        disconnect(_pathBrowser, &ORVAPathBrowserControl::pathDblClicked, this, &ORVADicomBrowserControl::setRootDir);
    }
    _pathBrowser = pathBrowser;
    if (!pathBrowser) {
        return;
    }
    _rootDir = pathBrowser->currentPath();
    _currentDir = orvaIsBelowDirectory(pathBrowser->currentDir(), _rootDir) ? pathBrowser->currentDir() : _rootDir;
    connect(pathBrowser, &ORVAPathBrowserControl::pathDblClicked, this, &ORVADicomBrowserControl::setRootDir);
    reload();
}

void ORVADicomBrowserControl::setTableView(ORVADicomBrowserTableControl* table)
{
    if (_table) {
        _table->listView()->disconnect(this);
        _table->listView()->setRoot(QString());
        showInTable(nullptr);
    }
    _table = table;
    if (table) {
        connectView(table->listView());
        connect(
            table->listView(), qOverload<>(&Q3ListView::selectionChanged), this, &ORVADicomBrowserControl::updateTree);
        resetTable();
    }
}

ORVADicomListView* ORVADicomBrowserControl::viewOf(int listViewID) const
{
    if (listViewID == ORVADicomListView::TreeId) {
        return _listView;
    }
    return _table ? _table->listView() : nullptr;
}

// Filling the views

void ORVADicomBrowserControl::reload()
{
    if (!_isReady) {
        return;
    }
    _isEmptied = _rootDir.isEmpty();
    _isDue = true;
    if (_listView->isVisible() || (_table && _table->listView()->isVisible())) {
        rebuild();
    }
}

bool ORVADicomBrowserControl::eventFilter(QObject* watched, QEvent* event)
{
    if (_isDue && event->type() == QEvent::Paint) {
        QMetaObject::invokeMethod(this, &ORVADicomBrowserControl::rebuild, Qt::QueuedConnection);
    }
    return ORVABrowserControl::eventFilter(watched, event);
}

void ORVADicomBrowserControl::rebuild()
{
    if (!_isDue || _rebuildWaits || _isReading) {
        return;
    }
    _rebuildWaits = ORVADicomListView::waitsForDrag(this, [this] {
        _rebuildWaits = false;
        rebuild();
    });
    if (_rebuildWaits) {
        return;
    }
    _isDue = false;
    // While a notice tells of a long reading, the empty view goes to its top.
    const int place = _shownDir == _currentDir ? _listView->verticalScrollBar()->value() : 0;
    _shownDir = _currentDir;
    showInTable(nullptr);
    _listView->clear();
    _rootTree.reset();

    const bool hasFiles = checkDirectory(_isEmptied ? QString() : _currentDir);
    _listView->setRoot(hasFiles ? _rootDir : QString());
    if (hasFiles) {
        readFiles();
    } else {
        _datasets.clear();
    }
    if (ORVADicomScope* top = hasFiles ? scope() : nullptr) {
        _rootTree = std::make_unique<ORVADicomTree>(&_datasets, top);
        if (_rootTitle) {
            addItem(nullptr, nullptr, *_rootTitle, _rootTree.get());
        } else {
            addChildItems(nullptr, *_rootTree);
        }
    }
    _listView->doItemsLayout();
    _listView->verticalScrollBar()->setValue(place);
    resetTable();
}

/// Thousands of files take long. Who waits sees how far it is, and can stop it.
void ORVADicomBrowserControl::readFiles()
{
    const ORVAFlagGuard reading(this, _isReading);
    ReadingNotice notice([this](const QString& text) { showNotice(text); });
    QStringList files;
    ORVAUtils::findFiles(
        files, _currentDir, _filter.fileExtension, _filter.exclude, _filter.include, _filter.isRecursive,
        [&] { return notice.goesOn([&] { return tr("%1 files found. Escape stops.").arg(files.size()); }); });
    _datasets.setFiles(files, [&](int done) {
        return notice.goesOn(
            [&] { return tr("Reading file %1 of %2. Escape stops.").arg(done + 1).arg(files.size()); });
    });
    if (notice.isStopped()) {
        _listView->showFailure(tr("The reading was stopped, so files are missing here."));
    }
}

Q3ListViewItem* ORVADicomBrowserControl::addItem(
    Q3ListViewItem* parent, Q3ListViewItem* after, const QString& title, ORVADicomTree* node)
{
    const QString empty = QStringLiteral("&lt;empty&gt;");
    QString shown = title.trimmed().replace(QLatin1String("<b></b>"), empty);
    if (shown.isEmpty()) {
        shown = empty;
    }
    Q3ListViewItem* const item = parent ? new ORVADicomListViewTreeItem(parent, after, shown, node)
                                        : new ORVADicomListViewTreeItem(_listView, after, shown, node);
    if (node->isDataset()) {
        item->setVisible(_showDicomFiles);
    } else {
        item->setExpandable(true);
        item->setOpen(true);
        addChildItems(item, *node);
    }
    return item;
}

void ORVADicomBrowserControl::addChildItems(Q3ListViewItem* parent, const ORVADicomTree& node)
{
    Q3ListViewItem* last = nullptr;
    for (const auto& child : node.children()) {
        last = addItem(parent, last, child->scope()->getExpandedTitle(child->dataset()), child.get());
    }
}

void ORVADicomBrowserControl::showInTable(ORVADicomTree* node)
{
    if (_table) {
        const ORVAFlagGuard updating(this, _isUpdating);
        _table->showDicomTree(node);
    }
}

void ORVADicomBrowserControl::resetTable()
{
    if (_table) {
        _table->listView()->setRoot(_listView->root());
        showInTable(ORVADicomListView::nodeOf(_listView->firstChild()));
    }
}

// What was found

int ORVADicomBrowserControl::numDatasets()
{
    rebuild();
    return _datasets.count();
}

// Selection

bool ORVADicomBrowserControl::selectNeighbour(bool next)
{
    rebuild();
    return _listView->selectNeighbour(next);
}

bool ORVADicomBrowserControl::setDataset(const QString& path)
{
    rebuild();
    Q3ListViewItem* const item = _listView->getItemOfDataset(path);
    if (item) {
        _listView->selectOnly(item);
    }
    return item;
}

void ORVADicomBrowserControl::updateTable()
{
    if (!_isUpdating) {
        followTreeSelection();
        clickedItem(_listView->onlySelectedItem());
    }
}

void ORVADicomBrowserControl::followTreeSelection()
{
    const QList<Q3ListViewItem*> selected = _listView->getSelectedItems();
    if (!_table || selected.isEmpty()) {
        return;
    }
    const Q3ListViewItem* const first = selected.first();
    ORVADicomTree* const node = ORVADicomListView::nodeOf(first);
    if (!first->parent()) {
        showInTable(node);
        return;
    }
    for (const Q3ListViewItem* other : selected) {
        if (other->parent() != first->parent()) {
            showInTable(other->parent() ? ORVADicomListView::nodeOf(other->parent()) : _rootTree.get());
            return;
        }
    }
    showInTable(node->isLeaf() ? ORVADicomListView::nodeOf(first->parent()) : node);
    const ORVAFlagGuard updating(this, _isUpdating);
    _table->listView()->selectNodes(_listView->selectedNodes());
}

void ORVADicomBrowserControl::updateTree()
{
    if (_isUpdating || !_table) {
        return;
    }
    {
        const ORVAFlagGuard updating(this, _isUpdating);
        _listView->selectNodes(_table->listView()->selectedNodes());
    }
    clickedItem(_table->listView()->onlySelectedItem());
}

void ORVADicomBrowserControl::clickedItem(Q3ListViewItem* item)
{
    if (const ORVADicomTree* node = ORVADicomListView::nodeOf(item); node && node->isDataset()) {
        emit datasetSelected(node->filename());
    }
}

void ORVADicomBrowserControl::dblClickedItem(Q3ListViewItem* item)
{
    const ORVADicomTree* const node = ORVADicomListView::nodeOf(item);
    Q3ListViewItem* const inTree = _listView->getItemOfTagwood(node);
    if (!inTree) {
        return;
    }
    if (node->isDataset()) {
        emit datasetDblClicked(node->filename());
    } else if (inTree != item) {
        inTree->setOpen(true);
        _listView->selectOnly(inTree);
    }
}

void ORVADicomBrowserControl::expandTree(Q3ListViewItem* item)
{
    const ORVADicomTree* const node = ORVADicomListView::nodeOf(item);
    if (node && node->children().size() == 1 && !node->children().front()->isLeaf()) {
        _listView->setOpen(item->firstChild(), true);
    }
}

void ORVADicomBrowserControl::expandSelectedDataset(int listViewID)
{
    const ORVADicomListView* const view = viewOf(listViewID);
    Q3ListViewItem* const item = view ? view->onlySelectedItem() : nullptr;
    if (item && view == _listView && !ORVADicomListView::nodeOf(item)->isLeaf()) {
        item->setOpen(true);
    } else {
        dblClickedItem(item);
    }
}

void ORVADicomBrowserControl::selectedParentDataset(int listViewID)
{
    const ORVADicomListView* const view = viewOf(listViewID);
    const ORVADicomTree* const node = view ? ORVADicomListView::nodeOf(view->onlySelectedItem()) : nullptr;
    if (const Q3ListViewItem* item = _listView->getItemOfTagwood(node); item && item->parent()) {
        _listView->selectOnly(item->parent());
    }
}

// Deleting

bool ORVADicomBrowserControl::askToDelete(const ORVADicomTreeList& chosen)
{
    int count = 0;
    QStringList patients;
    for (const auto& node : chosen) {
        for (const DicomTagList* dataset : node->leafDatasets()) {
            ++count;
            patients += patientOf(*dataset);
        }
    }
    patients.removeDuplicates();
    const int mostNames = 5;
    if (patients.size() > mostNames) {
        const int others = patients.size() - mostNames + 1;
        patients = patients.mid(0, mostNames - 1) << tr("%1 other patients").arg(others);
    }
    const QString question = count == 1 ? tr("Really delete 1 DICOM file from the disk?")
                                        : tr("Really delete %1 DICOM files from the disk?").arg(count);
    // The box goes with the window, should a script close that meanwhile.
    const QPointer<QMessageBox> box =
        new QMessageBox(QMessageBox::Warning, QStringLiteral("Orvane"), {}, QMessageBox::NoButton, _listView);
    box->setTextFormat(Qt::PlainText);
    box->setText(question + QLatin1Char('\n') + patients.join(QStringLiteral(", ")));
    box->setDefaultButton(box->addButton(tr("Cancel"), QMessageBox::RejectRole));
    const QPushButton* const confirm = box->addButton(tr("Delete"), QMessageBox::DestructiveRole);
    box->exec();
    const bool isConfirmed = box && box->clickedButton() == confirm;
    delete box;
    return isConfirmed;
}

void ORVADicomBrowserControl::deleteSelectedDatasets(int listViewID)
{
    const ORVADicomListView* const view = viewOf(listViewID);
    const ORVADicomTreeList chosen = view ? copyOfSelection(*view) : ORVADicomTreeList();
    if (chosen.empty() || !askToDelete(chosen)) {
        return;
    }
    const QPointer<ORVADicomBrowserControl> self = this;
    bool areAllDeleted = true;
    for (const auto& node : chosen) {
        emit datasetDeletionRequested(node->filename());
        if (!self) {
            return;
        }
        areAllDeleted = node->deleteDatasetsRecursively() && areAllDeleted;
    }
    reload();
    if (!areAllDeleted) {
        _listView->showFailure(tr("Not all files could be deleted."));
    }
}

#include "moc_ORVADicomBrowserControl.cpp"
