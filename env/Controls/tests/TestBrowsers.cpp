#include "FieldPanel.h"
#include "ORVADicomBrowserControl.h"
#include "ORVADicomHierarchyManager.h"
#include "ScannerFolder.h"

#include <QLabel>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTimer>

/// The tags DicomBrowser, DicomBrowserTable and PathBrowser, on a folder with two series of one patient.
class TestBrowsers : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init();
    void cleanup();

    void treeAndTableFollowEachOther();
    void imagesAreVisitedByTheirNumbers();
    void columnsSortByValue();
    void deletingTakesTheChosenFiles();
    void anotherPatientsFilesStay();
    void oldNamesAreNoUtf8();
    void aReadOnlyFolderKeepsItsRows();
    void draggingLosesNoFile();
    void commandsMayReloadOrClose();
    void eitherWindowMayCloseFirst();
    void projectsAndDirectories();
    void anotherFolderStartsAtItsTop();
    void thePathBrowserLeads();

private:
    /// What a reload of the global tree means for hierarchies; the modules of these tests would not survive a real one.
    static void reloadDefinitions();
    void open(const QString& tags = QString());
    ORVADicomListView* tree() { return FieldPanel::part<ORVADicomListView>(_browser); }
    ORVADicomListView* table() { return _table->listView(); }
    Q3ListViewItem* image(const QString& file) { return tree()->getItemOfDataset(_folder->path(file)); }
    /// "a(b *c)": the star marks what is selected.
    static QString outline(const Q3ListViewItem* first);
    static QString outline(const Q3ListView* view) { return outline(view->firstChild()); }
    static QPoint placeOf(Q3ListViewItem* item);
    static void click(Q3ListViewItem* item, Qt::KeyboardModifiers modifiers = {});
    static void doubleClick(Q3ListViewItem* item);
    /// Presses Delete and answers. Gives the question.
    static QString pressDelete(QWidget* view, const QString& answer);
    void drag(Q3ListViewItem* item, QWidget* target, Qt::MouseButton button, const std::function<void()>& meanwhile);

    std::unique_ptr<FieldPanel> _panel;
    std::unique_ptr<ScannerFolder> _folder;
    QPointer<ORVADicomBrowserControl> _browser;
    QPointer<ORVADicomBrowserTableControl> _table;
    /// What the browser has announced.
    QStringList _heard;
};

void TestBrowsers::initTestCase()
{
    _panel = std::make_unique<FieldPanel>();
    ORVADicomHierarchyManager::init();
    reloadDefinitions();
    orvaPrefs->loadLibrary("ORVAQSA");
}

void TestBrowsers::reloadDefinitions()
{
    emit orvaPrefs->globalTreeReloadedInternal();
    ORVAODLParser parser;
    parser.parseORVAODL(QString(sourceFolder()) + "/modules/std/core/definitions/dicom.def");
    ORVADicomHierarchyManager::self()->addScope(parser.getTree()->getChild(0));
    emit orvaPrefs->globalTreeReloaded();
}

void TestBrowsers::init()
{
    _heard.clear();
    _folder = std::make_unique<ScannerFolder>();
    _folder->addImage("in/a/IM1", "<b>Ann", 1, 10);
    _folder->addImage("in/a/IM2", "<b>Ann", 1, 2);
    _folder->addImage("in/b/IM1", "<b>Ann", 2, 1);
    _folder->write("in/b/IM1.tif", "voxels");
    QFile::link("..", _folder->path("in/a/up"));
    QDir().mkpath(_folder->path("out"));
}

void TestBrowsers::cleanup()
{
    _panel->close();
    // Without a window manager X may refuse a dialog the focus.
    QCOMPARE(takeOwnMessages().remove(QRegularExpression(".*SetInputFocus.*\n?")), QString());
}

void TestBrowsers::open(const QString& tags)
{
    const QString controls = R"(
        DicomBrowser { name = x  w = 400  h = 180  rootDir = "%1/in"  fileExtension = ""  %2 }
        DicomBrowserTable { name = table  h = 100 }
        DicomBrowser { name = other  h = 60  rootDir = "%1/out"  fileExtension = "" }
        PathBrowser { name = paths  h = 120  root = "%1" })";
    _browser = qobject_cast<ORVADicomBrowserControl*>(_panel->open(controls.arg(_folder->path(), tags)));
    _table = qobject_cast<ORVADicomBrowserTableControl*>(_panel->control("table"));
    _browser->setTableView(_table);
    // Else the network would make the panel anew along with the definitions.
    orvaPrefs->disconnect(_panel->module()->parent());
    const auto listen = [this](auto signal, const QString& word) {
        connect(_browser, signal, this, [this, word](const QString& file) { _heard += word + ' ' + file.right(5); });
    };
    listen(&ORVADicomBrowserControl::datasetSelected, "select");
    listen(&ORVADicomBrowserControl::datasetDblClicked, "open");
    listen(&ORVADicomBrowserControl::datasetDeletionRequested, "delete");
    // The files are read once the window is seen.
    QTRY_VERIFY(tree()->firstChild());
}

QString TestBrowsers::outline(const Q3ListViewItem* first)
{
    QStringList parts;
    for (const Q3ListViewItem* item = first; item; item = item->nextSibling()) {
        parts += (item->isSelected() ? "*" : "") + item->text(0) +
                 (item->firstChild() ? '(' + outline(item->firstChild()) + ')' : "");
    }
    return parts.join(' ');
}

QPoint TestBrowsers::placeOf(Q3ListViewItem* item)
{
    QCoreApplication::processEvents();
    item->listView()->ensureItemVisible(item);
    return {item->listView()->treeStepSize() * (item->depth() + 1) + 5, item->listView()->itemRect(item).center().y()};
}

void TestBrowsers::click(Q3ListViewItem* item, Qt::KeyboardModifiers modifiers)
{
    QTest::mouseClick(item->listView()->viewport(), Qt::LeftButton, modifiers, placeOf(item));
}

void TestBrowsers::doubleClick(Q3ListViewItem* item)
{
    click(item);
    QTest::mouseDClick(item->listView()->viewport(), Qt::LeftButton, {}, placeOf(item));
}

QString TestBrowsers::pressDelete(QWidget* view, const QString& answer)
{
    QString question;
    QObject context;
    QTimer::singleShot(0, &context, [&] {
        auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        question = box->text();
        QCOMPARE(box->defaultButton()->text(), "Cancel");
        for (QAbstractButton* button : box->buttons()) {
            if (button->text() == answer) {
                button->click();
            }
        }
    });
    QKeyEvent press(QEvent::KeyPress, Qt::Key_Delete, Qt::NoModifier);
    QCoreApplication::sendEvent(view, &press);
    return question;
}

void TestBrowsers::drag(
    Q3ListViewItem* item, QWidget* target, Qt::MouseButton button, const std::function<void()>& meanwhile)
{
    QWidget* const top = target->window();
    const QPoint from = item->listView()->viewport()->mapTo(top, placeOf(item));
    const QPoint to = target->mapTo(top, target->rect().center());
    QTest::mousePress(top->windowHandle(), button, {}, from);
    QTimer inDrag;
    inDrag.callOnTimeout([&] {
        if (ORVADicomListView::waitsForDrag(&inDrag, [] {})) {
            inDrag.stop();
            meanwhile();
            QTest::mouseMove(top->windowHandle(), to - QPoint(1, 0));
            QTest::mouseMove(top->windowHandle(), to);
            QTest::mouseRelease(top->windowHandle(), button, {}, to);
        }
    });
    inDrag.start(0);
    QTest::mouseMove(top->windowHandle(), from + QPoint(30, 0));
}

void TestBrowsers::treeAndTableFollowEachOther()
{
    open();
    QCOMPARE(outline(tree()), "<b>&lt;b&gt;Ann</b>(2008-09-20(1  MR(Image 2 Image 10) 2  MR(Image 1)))");
    QCOMPARE(outline(table()), "2008-09-20");
    doubleClick(table()->firstChild());
    QCOMPARE(outline(table()), "1 2");
    click(table()->firstChild());
    QTest::keyClick(table(), Qt::Key_Return);
    QCOMPARE(outline(table()), "2 10");
    QCOMPARE(_heard, QStringList());

    click(table()->lastItem());
    QVERIFY(outline(tree()).contains("(1  MR(Image 2 *Image 10)"));
    QTest::keyClick(table(), Qt::Key_Return);
    QTest::keyClick(table(), Qt::Key_Backspace);
    QVERIFY(outline(tree()).contains("(*1  MR(Image 2 Image 10)"));
    QCOMPARE(outline(table()), "2 10");

    doubleClick(image("in/b/IM1"));
    QCOMPARE(outline(table()), "*1");
    QCOMPARE(_heard.join(','), "select a/IM1,open a/IM1,select b/IM1,open b/IM1");

    click(image("in/a/IM1"));
    table()->selectAll(true);
    QVERIFY(outline(tree()).contains("(*Image 2 *Image 10) 2  MR(Image 1)"));
    QCOMPARE(_table->selectedDatasets().size(), 2);
}

void TestBrowsers::imagesAreVisitedByTheirNumbers()
{
    open("treeRootTitle = All");
    _browser->setTableView(nullptr);
    image("in/b/IM1")->parent()->setOpen(false);
    while (_browser->selectNextDataset()) {
        QCOMPARE(_browser->isFirstSelected(), _heard.size() == 1);
    }
    QVERIFY(_browser->isLastSelected() && _browser->selectPrevDataset());
    QVERIFY(_browser->setDataset(_folder->path("in/a/../b/IM1")) && !_browser->setDataset("IM1"));
    QCOMPARE(_heard.join(','), "select a/IM2,select a/IM1,select b/IM1,select a/IM1,select b/IM1");

    open("showDicomFiles = no");
    QVERIFY(!_browser->selectNextDataset() && !_browser->selectPrevDataset());
}

void TestBrowsers::columnsSortByValue()
{
    _folder->addImage("in/a/IM3", "<b>Ann", 1, -3);
    _folder->addImage("in/a/IM4", "<b>Ann", 1, -20);
    open();
    click(image("in/a/IM1")->parent());
    QCOMPARE(outline(table()), "-20 -3 2 10");

    _folder->write("in/c", ScannerFolder::image("<b>Ann", 1, 1).replace("20080920", "20071231"));
    _browser->reload();
    click(tree()->firstChild());
    QCOMPARE(outline(table()), "2007-12-31 2008-09-20");
}

void TestBrowsers::deletingTakesTheChosenFiles()
{
    open();
    click(image("in/b/IM1")->parent());
    click(image("in/b/IM1"), Qt::ControlModifier);
    click(image("in/a/IM1"), Qt::ControlModifier);
    QCOMPARE(pressDelete(tree(), "Cancel"), "Really delete 2 DICOM files from the disk?\n<b>Ann");
    QCOMPARE(_folder->files(), "in/a/IM1 in/a/IM2 in/b/IM1 in/b/IM1.tif");
    connect(_browser, &ORVADicomBrowserControl::datasetDeletionRequested, _browser, &ORVADicomBrowserControl::reload);
    pressDelete(tree(), "Delete");
    QCOMPARE(_folder->files(), "in/a/IM2");
    QCOMPARE(_heard.join(','), "delete a/IM1,delete b/IM1");

    click(table()->firstChild());
    QCOMPARE(pressDelete(table(), "Delete"), "Really delete 1 DICOM file from the disk?\n<b>Ann");
    QCOMPARE(_folder->files() + outline(tree()) + outline(table()), "");
}

void TestBrowsers::anotherPatientsFilesStay()
{
    open();
    auto* const paths = qobject_cast<ORVAPathBrowserControl*>(_panel->control("paths"));
    _browser->setPathBrowser(paths);
    paths->setRootDir(_folder->path("in/a"));
    auto* const other = qobject_cast<ORVADicomBrowserControl*>(_panel->control("other"));
    drag(tree()->firstChild(), other->widget(), Qt::LeftButton, [this] {
        _folder->addImage("in/a/IM1", "<b>Bob", 1, 10);
    });
    QTRY_COMPARE(_folder->files("out"), "IM2");
    QVERIFY(other->widget()->findChild<QMessageBox*>()->close());
    QCOMPARE(pressDelete(tree(), "Delete"), "Really delete 2 DICOM files from the disk?\n<b>Ann");
    QCOMPARE(_folder->files("in/a"), "IM1");
    QVERIFY(tree()->firstChild()->text(0).contains("Bob"));
    QVERIFY(takeOwnMessages().contains("it has changed since it was read"));

    for (const QString& missing : {_folder->path("gone"), QString()}) {
        paths->setRootDir(missing);
        QCOMPARE(outline(tree()) + outline(table()) + outline(FieldPanel::part<Q3ListView>(paths)), "");
        QCOMPARE(_browser->numDatasets(), 0);
        QCOMPARE(tree()->findChild<QLabel*>()->text(), missing.isEmpty() ? "" : "There is no such folder");
    }
    takeOwnMessages();
}

void TestBrowsers::oldNamesAreNoUtf8()
{
    const QByteArray folder = QFile::encodeName(_folder->path("in")) + "/M\xfcller\xc3\xbc";
    _folder->addImage("in/new/IM\u00fc", "Zoe", 1, 1);
    QCOMPARE(std::rename(QFile::encodeName(_folder->path("in/new")), folder), 0);
    open();
    QCOMPARE(_browser->numDatasets(), 4);
    Q3ListViewItem* const zoe = tree()->lastItem();
    const QString file = ORVADicomListView::nodeOf(zoe)->filename();
    QCOMPARE(QFile::encodeName(file), folder + "/IM\xc3\xbc");
    QVERIFY(_browser->setDataset(file));
    pressDelete(tree(), "Delete");
    QVERIFY(!QFile::exists(file) && QFile::exists(QFile::decodeName(folder)));
}

void TestBrowsers::aReadOnlyFolderKeepsItsRows()
{
    open();
    const QString rows = outline(tree());
    click(image("in/b/IM1"));
    _folder->whileReadOnly("in/b", [this] { pressDelete(tree(), "Delete"); });
    QCOMPARE(outline(tree()), rows);
    QVERIFY(takeOwnMessages().contains("DicomBrowser: Deleting file"));
    QVERIFY(tree()->findChild<QMessageBox*>()->close());
}

void TestBrowsers::draggingLosesNoFile()
{
    open();
    auto* const other = qobject_cast<ORVADicomBrowserControl*>(_panel->control("other"));
    drag(tree()->firstChild(), other->widget(), Qt::LeftButton, [this] {
        _folder->addImage("in/late", "Bob", 1, 1);
        _browser->reload();
        reloadDefinitions();
        QCOMPARE(_browser->numDatasets(), 3);
    });
    QTRY_COMPARE(_folder->files("out"), "IM1 IM1_2 IM1_2.tif IM2");
    QCOMPARE(_browser->numDatasets(), 4);
    QCOMPARE(other->numDatasets(), 3);

    drag(tree()->firstChild(), other->widget(), Qt::RightButton, [] {});
    QTRY_VERIFY(other->widget()->findChild<QMenu*>());
    auto* const menu = other->widget()->findChild<QMenu*>();
    menu->actions().last()->trigger();
    menu->close();
    QCOMPARE(_folder->files(), "in/late out/IM1 out/IM1_2 out/IM1_2.tif out/IM2");
    QCOMPARE(_browser->numDatasets(), 1);

    other->setRootDir("");
    drag(tree()->firstChild(), other->widget(), Qt::LeftButton, [] {});
    QVERIFY(!_folder->files("out").contains("late") && !QFile::exists("late"));
}

void TestBrowsers::commandsMayReloadOrClose()
{
    open(R"x(selectedCommand = "js:ctx.control('x').reload()")x");
    const QString rows = outline(tree());
    click(image("in/a/IM1"));
    click(image("in/a/IM1")->parent());
    click(table()->firstChild());
    QCOMPARE(_heard.join(','), "select a/IM1,select a/IM2");
    QCOMPARE(outline(tree()), rows);

    reloadDefinitions();
    click(image("in/a/IM1")->parent());
    QCOMPARE(outline(table()), "2 10");

    connect(_browser, &ORVADicomBrowserControl::datasetDeletionRequested, this, [this] { delete tree(); });
    pressDelete(tree(), "Delete");
    QCOMPARE(outline(table()), "");
}

void TestBrowsers::eitherWindowMayCloseFirst()
{
    open();
    delete table();
    click(image("in/a/IM1"));
    _browser->reload();
    _browser->deleteSelectedDatasets(ORVADicomListView::TableId);
    QCOMPARE(_heard.join(','), "select a/IM1");

    open();
    drag(tree()->firstChild(), _panel->control("other")->widget(), Qt::LeftButton, [this] { delete tree(); });
    QCOMPARE(_folder->files("out"), "");
    QCOMPARE(outline(table()), "");
}

void TestBrowsers::projectsAndDirectories()
{
    const QString projects = R"(DicomBrowserProjects { Project b { rootDir = "%1" excludeFilter = a } project no {} })";
    _folder->write("DicomBrowserProjects", projects.arg(_folder->path("in")).toUtf8());
    orvaPrefs->setVariable("SettingsPath", _folder->path());
    open();
    _browser->setCurrentDir("a");
    _browser->setCurrentDir("../out");
    QCOMPARE(_browser->currentDir(), _folder->path("in/a"));
    _browser->setProject("b");
    QCOMPARE(_browser->numDatasets(), 1);
    _browser->setProject("c");
    QVERIFY(takeOwnMessages().contains("DicomBrowser: No project c found in file"));
    _browser->setProject("no");
    _browser->reload();
    QCOMPARE(outline(tree()) + outline(table()), "");
}

void TestBrowsers::anotherFolderStartsAtItsTop()
{
    for (int i = 0; i < 200; ++i) {
        _folder->addImage(QString("%1/%2/IM").arg(i % 2 ? "one" : "two").arg(i), "Patient", 1 + i % 4, i);
    }
    open();
    auto* const paths = qobject_cast<ORVAPathBrowserControl*>(_panel->control("paths"));
    _browser->setPathBrowser(paths);
    const auto scrolledViews = [&] {
        QCoreApplication::processEvents();
        QStringList scrolled;
        const QAbstractItemView* const views[] = {FieldPanel::part<Q3ListView>(paths), tree(), table()};
        for (const QAbstractItemView* view : views) {
            scrolled += view->verticalScrollBar()->value() > 0 ? "yes" : "no";
        }
        return scrolled.join(' ');
    };
    const auto scrollAll = [&] {
        tree()->selectOnly(image("one/1/IM")->parent());
        QCoreApplication::processEvents();
        FieldPanel::part<Q3ListView>(paths)->scrollToBottom();
        tree()->scrollToBottom();
        table()->scrollToBottom();
        return scrolledViews();
    };
    paths->setRootDir(_folder->path("one"));
    QCOMPARE(scrollAll(), "yes yes yes");
    tree()->selectOnly(image("one/3/IM")->parent()); // the other series
    QCOMPARE(scrolledViews(), "yes yes no");
    scrollAll();
    // The notice of a long reading comes and goes over the empty view.
    struct : QObject
    {
        bool eventFilter(QObject* notice, QEvent* event) override
        {
            if (event->type() == QEvent::Hide) {
                static_cast<QTreeView*>(notice->parent()->parent())->doItemsLayout();
            }
            return false;
        }
    } onlooker;
    auto* const notice = tree()->viewport()->findChild<QLabel*>();
    notice->installEventFilter(&onlooker);
    notice->show();
    _browser->reload();
    QCOMPARE(scrolledViews(), "yes yes no");
    paths->setRootDir(_folder->path("two"));
    QCOMPARE(scrolledViews(), "no no no");
}

void TestBrowsers::thePathBrowserLeads()
{
    open();
    auto* const paths = qobject_cast<ORVAPathBrowserControl*>(_panel->control("paths"));
    auto* const view = FieldPanel::part<Q3ListView>(paths);
    _browser->setPathBrowser(paths);
    paths->cd("in");
    QDir().mkpath(_folder->path("in/c"));
    paths->refresh();
    QCOMPARE(outline(view), "*in(a b c) out");
    doubleClick(view->firstChild()->firstChild()->nextSibling());
    QCOMPARE(_browser->rootDir(), _folder->path("in/b"));
    QTest::keyClick(view, Qt::Key_R);
    QCOMPARE(_browser->numDatasets(), 3);

    drag(image("in/a/IM1"), view, Qt::LeftButton, [] {});
    QTRY_COMPARE(_browser->rootDir(), _folder->path("in/a"));
    QCOMPARE(outline(view), "up");
}

QTEST_MAIN(TestBrowsers)
#include "TestBrowsers.moc"
