#include "Q3CheckListItem.h"
#include "Q3ListView.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QScrollBar>
#include <QSignalSpy>
#include <QtTest>

namespace {

QStringList textsBelow(const Q3ListViewItem* first)
{
    QStringList texts;
    for (; first; first = first->itemBelow()) {
        texts.append(first->text(0));
    }
    return texts;
}

Q3ListViewItem* itemNamed(const Q3ListView& view, const QString& text)
{
    Q3ListViewItem* item = view.firstChild();
    while (item && item->text(0) != text) {
        item = item->itemBelow();
    }
    return item;
}

/// A view in a shown window with the items a, b (holding b1 and b2) and c.
class ShownView : public Q3ListView
{
public:
    ShownView()
    {
        addColumn("Name", 120);
        addColumn("Size", 60);
        setRootIsDecorated(true);
        fill();
        resize(300, 260);
        show();
        QApplication::setActiveWindow(this);
    }

    void fill()
    {
        new Q3ListViewItem(this, {"c", "3"});
        auto* b = new Q3ListViewItem(this, {"b", "2"});
        new Q3ListViewItem(b, new Q3ListViewItem(b, {"b1"}), {"b2"});
        auto* a = new Q3ListViewItem(this, {"a", "1"});
        a->setRenameEnabled(0, true);
    }

    QPoint placeOf(const QString& text, int column = 0) const
    {
        const QRect row = itemRect(itemNamed(*this, text));
        return QPoint(header()->sectionViewportPosition(column) + 40, row.center().y());
    }

    void click(const QString& text, int column = 0, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::mouseClick(viewport(), Qt::LeftButton, modifiers, placeOf(text, column));
    }

    QStringList selectedTexts() const
    {
        QStringList texts;
        for (const Q3ListViewItem* item = firstChild(); item; item = item->itemBelow()) {
            if (item->isSelected()) {
                texts.append(item->text(0));
            }
        }
        return texts;
    }
};

} // namespace

class TestListView : public QObject
{
    Q_OBJECT
private slots:
    void initTestCase()
    {
        // Whatever font the desktop has, its texts fit the sizes below.
        QFont font;
        font.setPixelSize(11);
        QApplication::setFont(font);
    }
    void itemsStandWhereTheyWerePut();
    void clicksSelect_data();
    void clicksSelect();
    void scriptsAndClicksShareTheSelection();
    void clicksTellItemColumnAndButton();
    void listenersMayRebuildAndDelete_data();
    void listenersMayRebuildAndDelete();
    void sortingKeepsWhatBelongsToItems();
    void renamingEndsAsTheActionSays_data();
    void renamingEndsAsTheActionSays();
    void checkItemsFollowTheMouse();
    void columnsMakeRoom_data();
    void columnsMakeRoom();
    void positionsStayWhenTheViewScrolls();
    void hundredThousandRowsAreRebuiltFromTheirOwnSignals();
};

void TestListView::itemsStandWhereTheyWerePut()
{
    for (const bool isShown : {false, true}) {
        Q3ListView view;
        view.addColumn("Name");
        if (isShown) {
            view.show();
            new Q3ListViewItem(&view, {"x"});
            QCoreApplication::processEvents();
            delete view.firstChild();
        }
        auto* second = new Q3ListViewItem(&view, {"second"});
        new Q3ListViewItem(&view, {"first"});
        auto* third = new Q3ListViewItem(&view, second, {"third"});
        auto* fourth = new Q3ListViewItem(&view, third, {"fourth"});
        auto* child = new Q3ListViewItem(second, {"child"});
        new Q3ListViewItem(second, child, {"child 2"});
        QCOMPARE(textsBelow(view.firstChild()), QStringList({"first", "second", "third", "fourth"}));
        second->setOpen(true);
        QCOMPARE(
            textsBelow(view.firstChild()), QStringList({"first", "second", "child", "child 2", "third", "fourth"}));
        QCOMPARE(third->itemAbove()->text(0), QString("child 2"));
        QCOMPARE(view.lastItem(), fourth);
        fourth->setVisible(false);
        QCOMPARE(view.lastItem(), third);
        const Q3ListViewItemPointer pointer(child);
        delete second;
        QVERIFY(!pointer.item());
        QCOMPARE(textsBelow(view.firstChild()), QStringList({"first", "third"}));
        view.takeItem(third);
        QVERIFY(!third->listView());
        view.insertItem(third);
        QCOMPARE(textsBelow(view.firstChild()), QStringList({"third", "first"}));
        QCOMPARE(view.itemAt(QPoint(5, 2)), third);
    }
}

void TestListView::clicksSelect_data()
{
    QTest::addColumn<int>("mode");
    QTest::addColumn<QStringList>("plain");
    QTest::addColumn<QStringList>("withControl");
    QTest::newRow("single") << int(Q3ListView::Single) << QStringList{"c"} << QStringList{"a"};
    QTest::newRow("multi") << int(Q3ListView::Multi) << QStringList{"a", "c"} << QStringList{"c"};
    QTest::newRow("extended") << int(Q3ListView::Extended) << QStringList{"c"} << QStringList{"a", "c"};
    QTest::newRow("none") << int(Q3ListView::NoSelection) << QStringList{} << QStringList{};
}

void TestListView::clicksSelect()
{
    QFETCH(int, mode);
    QFETCH(QStringList, plain);
    QFETCH(QStringList, withControl);
    ShownView view;
    view.setSelectionMode(Q3ListView::SelectionMode(mode));
    view.click("a");
    QSignalSpy changes(&view, QOverload<>::of(&Q3ListView::selectionChanged));
    view.click("c");
    QCOMPARE(view.selectedTexts(), plain);
    QCOMPARE(changes.count(), mode == Q3ListView::NoSelection ? 0 : 1);
    view.click("a", 1, Qt::ControlModifier);
    QCOMPARE(view.selectedTexts(), withControl);
}

void TestListView::scriptsAndClicksShareTheSelection()
{
    ShownView view;
    view.clearFocus();
    view.setCurrentItem(view.firstChild()); // by a script, before the user comes
    view.clear();
    view.fill();
    view.setFocus();
    QTest::keyClick(&view, Qt::Key_Return); // means the dialog's button
    QVERIFY(!view.selectedItem());
    QTest::keyClick(&view, Qt::Key_F2);
    QCOMPARE(view.selectedItem(), view.firstChild());
    view.clear(); // as a command does that builds its list anew
    view.fill();
    QTest::keyClick(&view, Qt::Key_F2);
    QVERIFY(!view.selectedItem());
    view.setSelectionMode(Q3ListView::Extended);
    QSignalSpy changes(&view, QOverload<>::of(&Q3ListView::selectionChanged));
    itemNamed(view, "a")->setSelected(true);
    itemNamed(view, "b")->setSelected(true);
    QCOMPARE(changes.count(), 2);
    QCOMPARE(view.selectionModel()->selectedRows().size(), 0);
    view.click("b", 0, Qt::ControlModifier);
    view.click("c", 0, Qt::ControlModifier);
    QCOMPARE(view.selectedTexts(), QStringList({"a", "c"}));
    QCOMPARE(changes.count(), 4);
    itemNamed(view, "b")->setSelected(true);
    view.setSorting(0, false);
    view.deleteItem(itemNamed(view, "a"));
    QCOMPARE(view.selectedTexts(), QStringList({"c", "b"}));
    view.viewport()->repaint();
    QCOMPARE(view.selectionModel()->selectedRows().size(), 2);
    itemNamed(view, "c")->setSelected(false);
    view.clearSelection();
    QCOMPARE(view.selectedTexts(), QStringList());
    QCOMPARE(view.selectionModel()->selectedRows().size(), 0);
}

void TestListView::clicksTellItemColumnAndButton()
{
    ShownView view;
    QStringList told;
    connect(&view, &Q3ListView::clicked, [&](Q3ListViewItem* item, const QPoint&, int column) {
        told.append(QString("clicked %1 %2").arg(item ? item->text(0) : "-").arg(column));
    });
    connect(
        &view, &Q3ListView::mouseButtonClicked,
        [&](int button, Q3ListViewItem* item, const QPoint& position, int column) {
            const QString text = item ? item->text(0) : "-";
            told.append(QString("button %1 %2 %3").arg(button).arg(text).arg(column));
            QVERIFY(view.viewport()->rect().contains(view.viewport()->mapFromGlobal(position)));
        });
    connect(&view, &Q3ListView::doubleClicked, [&](Q3ListViewItem* item) { told.append("double " + item->text(0)); });
    connect(&view, &Q3ListView::expanded, [&](Q3ListViewItem* item) { told.append("open " + item->text(0)); });
    QTest::mouseClick(view.viewport(), Qt::RightButton, {}, view.placeOf("c", 1));
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, QPoint(20, 180));
    QCOMPARE(told, QStringList({"clicked c 1", "button 2 c 1", "clicked - -1", "button 1 - -1"}));
    told.clear();
    view.click("b");
    QTest::mouseDClick(view.viewport(), Qt::LeftButton, {}, view.placeOf("b"));
    QVERIFY(told.contains("double b"));
    QVERIFY(told.contains("open b"));
    told.clear();
    // the decoration closes the branch and is no click on the item
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, QPoint(10, view.placeOf("b").y()));
    QVERIFY(!itemNamed(view, "b")->isOpen());
    QVERIFY(told.isEmpty());
}

void TestListView::listenersMayRebuildAndDelete_data()
{
    QTest::addColumn<QString>("signal");
    QTest::addColumn<bool>("deletesView");
    for (const char* signal :
         {"selectionChanged", "currentChanged", "clicked", "doubleClicked", "returnPressed", "expanded", "itemRenamed",
          "itemRenamed by Tab", "contextMenuRequested", "toggled"}) {
        QTest::newRow(qPrintable(QString(signal) + " rebuilds")) << signal << false;
        QTest::newRow(qPrintable(QString(signal) + " deletes the view")) << signal << true;
    }
}

void TestListView::listenersMayRebuildAndDelete()
{
    QFETCH(QString, signal);
    QFETCH(bool, deletesView);
    QPointer<ShownView> view = new ShownView;
    int calls = 0;
    const auto react = [&](Q3ListViewItem* item) {
        if (++calls > 1) {
            return;
        }
        if (deletesView) {
            delete view;
        } else {
            view->clear();
            view->fill();
        }
        // what a listener was called for stays usable until it returns
        QVERIFY(!item || !item->text(0).isEmpty());
    };
    struct Toggled : Q3CheckListItem
    {
        Toggled(Q3ListView* parent, std::function<void(Q3ListViewItem*)> toldWhenToggled)
            : Q3CheckListItem(parent, "check", CheckBox), listener(std::move(toldWhenToggled))
        {
        }
        void stateChange(bool) override { listener(this); }
        std::function<void(Q3ListViewItem*)> listener;
    };
    new Toggled(view, react);
    if (signal == "selectionChanged") {
        connect(view, QOverload<>::of(&Q3ListView::selectionChanged), [&] { react(nullptr); });
    } else if (signal == "currentChanged") {
        connect(view, QOverload<Q3ListViewItem*>::of(&Q3ListView::currentChanged), react);
    } else if (signal == "clicked") {
        connect(view, &Q3ListView::clicked, react);
    } else if (signal == "doubleClicked") {
        connect(view, &Q3ListView::doubleClicked, react);
    } else if (signal == "returnPressed") {
        connect(view, &Q3ListView::returnPressed, react);
    } else if (signal == "expanded") {
        connect(view, &Q3ListView::expanded, react);
    } else if (signal.startsWith("itemRenamed")) {
        connect(view, &Q3ListView::itemRenamed, react);
    } else if (signal == "contextMenuRequested") {
        connect(view, &Q3ListView::contextMenuRequested, react);
    }
    const QPoint place = view->placeOf("b");
    const auto click = [&](const QPoint& position) {
        QTest::mousePress(view->viewport(), Qt::LeftButton, {}, position);
        if (view) {
            QTest::mouseRelease(view->viewport(), Qt::LeftButton, {}, position);
        }
    };
    if (signal.startsWith("itemRenamed")) {
        itemNamed(*view, "a")->startRename(0);
        QTest::keyClicks(QApplication::focusWidget(), "new");
        QTest::keyPress(QApplication::focusWidget(), signal == "itemRenamed" ? Qt::Key_Return : Qt::Key_Tab);
        QTRY_VERIFY(calls > 0);
    } else if (signal == "contextMenuRequested") {
        QContextMenuEvent event(QContextMenuEvent::Mouse, place, view->viewport()->mapToGlobal(place));
        QApplication::sendEvent(view->viewport(), &event);
    } else if (signal == "toggled") {
        click(QPoint(28, view->placeOf("check").y()));
    } else {
        click(place);
        if (view && (signal == "doubleClicked" || signal == "expanded")) {
            QMouseEvent event(QEvent::MouseButtonDblClick, place, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
            QApplication::sendEvent(view->viewport(), &event);
        }
        if (view && signal == "returnPressed") {
            QTest::keyPress(view, Qt::Key_Return);
        }
    }
    QVERIFY(calls > 0);
    QCOMPARE(view.isNull(), deletesView);
    QCoreApplication::processEvents();
    if (view) {
        QCOMPARE(view->childCount(), 3);
        view->click("a");
        QCOMPARE(view->selectedTexts(), QStringList{"a"});
    }
    delete view;
}

void TestListView::sortingKeepsWhatBelongsToItems()
{
    struct Numbered : Q3ListViewItem
    {
        using Q3ListViewItem::Q3ListViewItem;
        QString key(int column, bool) const override { return text(column).rightJustified(5, '0'); }
    };
    Q3ListView view;
    view.addColumn("Number");
    view.show();
    Q3ListViewItem* ten = nullptr;
    for (const char* text : {"2", "10", "1", "30"}) {
        auto* item = new Numbered(&view, QStringList{text});
        ten = item->text(0) == "10" ? item : ten;
    }
    new Q3ListViewItem(ten, {"child"});
    QCoreApplication::processEvents();
    ten->setSelected(true);
    ten->setOpen(true);
    view.firstChild()->setVisible(false); // 30
    view.setSorting(0);
    QCOMPARE(textsBelow(view.firstChild()), QStringList({"1", "2", "10", "child"}));
    new Numbered(&view, QStringList{"5"});
    QCOMPARE(textsBelow(view.firstChild()), QStringList({"1", "2", "5", "10", "child"}));
    QCOMPARE(view.selectedItem(), ten);
    QTest::mouseClick(view.header()->viewport(), Qt::LeftButton, {}, QPoint(20, 5));
    QCOMPARE(textsBelow(view.firstChild()->itemBelow()), QStringList({"10", "child", "5", "2", "1"}));
    QCOMPARE(view.selectedItem(), ten);
    QVERIFY(view.isExpanded(view.currentIndex()));
}

void TestListView::renamingEndsAsTheActionSays_data()
{
    QTest::addColumn<int>("action");
    QTest::addColumn<int>("key");
    QTest::addColumn<QString>("text");
    QTest::newRow("Return") << int(Q3ListView::Reject) << int(Qt::Key_Return) << "new";
    QTest::newRow("Tab") << int(Q3ListView::Accept) << int(Qt::Key_Tab) << "new";
    QTest::newRow("Escape") << int(Q3ListView::Accept) << int(Qt::Key_Escape) << "a";
    QTest::newRow("focus lost, accepted") << int(Q3ListView::Accept) << 0 << "new";
    QTest::newRow("focus lost, rejected") << int(Q3ListView::Reject) << 0 << "a";
}

void TestListView::renamingEndsAsTheActionSays()
{
    QFETCH(int, action);
    QFETCH(int, key);
    QFETCH(QString, text);
    ShownView view;
    view.setDefaultRenameAction(Q3ListView::RenameAction(action));
    int renamed = 0;
    connect(&view, &Q3ListView::itemRenamed, [&] { ++renamed; });
    itemNamed(view, "b")->startRename(0);
    QVERIFY(!qobject_cast<QLineEdit*>(QApplication::focusWidget()));
    Q3ListViewItem* item = itemNamed(view, "a");
    item->startRename(0);
    const QPointer<QLineEdit> editor = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    QVERIFY(editor);
    QTest::keyClicks(editor, "new");
    if (key) {
        QTest::keyClick(editor, Qt::Key(key));
    } else {
        view.setFocus();
    }
    // the text is taken, the editor deleted and the signal sent in turns of their own
    QTRY_VERIFY(!editor);
    QCOMPARE(item->text(0), text);
    QTRY_COMPARE(renamed, text == "new" ? 1 : 0);
}

void TestListView::checkItemsFollowTheMouse()
{
    Q3ListView view;
    view.addColumn("Choice", 200);
    auto* controller = new Q3CheckListItem(&view, "Choose");
    controller->setOpen(true);
    auto* one = new Q3CheckListItem(controller, "one", Q3CheckListItem::RadioButton);
    auto* two = new Q3CheckListItem(controller, one, "two", Q3CheckListItem::RadioButton);
    auto* box = new Q3CheckListItem(&view, "box", Q3CheckListItem::CheckBox);
    view.show();
    QApplication::setActiveWindow(&view);
    const auto clickIndicator = [&](const Q3CheckListItem* item) {
        const int left = view.indentation() * item->depth();
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, QPoint(left + 8, view.itemRect(item).center().y()));
    };
    clickIndicator(one);
    QVERIFY(one->isOn());
    clickIndicator(two);
    QVERIFY(two->isOn() && !one->isOn());
    clickIndicator(two);
    QVERIFY(two->isOn());
    clickIndicator(box);
    QVERIFY(box->isOn());
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, QPoint(100, view.itemRect(box).center().y()));
    QVERIFY(box->isOn());
    QTest::keyClick(&view, Qt::Key_Space);
    QVERIFY(!box->isOn());
    controller->setOn(true);
    QVERIFY(!controller->isOn());
}

void TestListView::columnsMakeRoom_data()
{
    QTest::addColumn<int>("mode");
    QTest::newRow("none") << int(Q3ListView::NoColumn);
    QTest::newRow("all") << int(Q3ListView::AllColumns);
    QTest::newRow("last") << int(Q3ListView::LastColumn);
}

void TestListView::columnsMakeRoom()
{
    QFETCH(int, mode);
    Q3ListView view;
    view.setResizeMode(Q3ListView::ResizeMode(mode));
    view.addColumn("A");
    view.addColumn("B", 50);
    view.resize(400, 100);
    view.show();
    const QString longText = "A text much longer than the header";
    auto* item = new Q3ListViewItem(&view, {longText, longText});
    QCoreApplication::processEvents();
    const int needed = view.fontMetrics().horizontalAdvance(longText);
    const int first = view.columnWidth(0);
    QVERIFY(first >= needed);
    QVERIFY(mode == Q3ListView::AllColumns || first < needed + 20);
    const int total = first + view.columnWidth(1);
    if (mode == Q3ListView::NoColumn) {
        QCOMPARE(view.columnWidth(1), 50);
    } else {
        QCOMPARE(total, view.viewport()->width());
    }
    item->setText(0, longText + longText + longText);
    QCoreApplication::processEvents();
    QVERIFY(view.columnWidth(0) >= 3 * needed - 10);
}

void TestListView::positionsStayWhenTheViewScrolls()
{
    Q3ListView view;
    view.addColumn("Name");
    Q3ListViewItem* last = nullptr;
    for (int row = 0; row < 100; ++row) {
        last = new Q3ListViewItem(&view, last, {QString::number(row)});
    }
    view.resize(200, 200);
    view.show();
    Q3ListViewItem* middle = itemNamed(view, "50");
    const int position = view.itemPos(middle);
    QCOMPARE(position, 50 * view.plainRowHeight());
    QVERIFY(view.itemRect(middle).isEmpty());
    view.center(0, position);
    QCOMPARE(view.itemPos(middle), position);
    // It scrolls by whole rows.
    QVERIFY(std::abs(view.itemRect(middle).center().y() - view.viewport()->height() / 2) <= 2 * view.plainRowHeight());
    QCOMPARE(view.itemAt(view.contentsToViewport(QPoint(5, position + 2))), middle);
    view.ensureItemVisible(last);
    QVERIFY(view.viewport()->rect().contains(view.itemRect(last)));
}

void TestListView::hundredThousandRowsAreRebuiltFromTheirOwnSignals()
{
    constexpr int count = 100000;
    Q3ListView view;
    view.addColumn("Name");
    view.addColumn("Number");
    view.setSorting(1);
    view.resize(300, 300);
    view.show();
    QApplication::setActiveWindow(&view);
    int fills = 0;
    const auto fill = [&] {
        ++fills;
        view.clear();
        for (int row = 0; row < count; ++row) {
            auto* item = new Q3ListViewItem(&view, {QString("Row %1").arg(row), QString::number((row * 7LL) % count)});
            item->setRenameEnabled(0, true);
        }
    };
    fill();
    connect(&view, &Q3ListView::itemRenamed, fill);
    connect(&view, QOverload<>::of(&Q3ListView::selectionChanged), [&] {
        if (fills < 4) {
            fill();
        }
    });
    for (int turn = 0; turn < 3; ++turn) {
        view.verticalScrollBar()->setValue(view.verticalScrollBar()->maximum() / 2);
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, QPoint(30, 100));
        Q3ListViewItem* item = view.itemAt(QPoint(30, 60));
        QVERIFY(item);
        const int before = fills;
        item->startRename(0);
        QTest::keyClicks(QApplication::focusWidget(), "x");
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        QTRY_COMPARE(fills, before + 1);
        view.setSorting(turn % 2, false);
        view.grab();
    }
    QCOMPARE(view.childCount(), count);
}

QTEST_MAIN(TestListView)
#include "TestListView.moc"
