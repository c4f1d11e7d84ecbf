#include "Q3IconView.h"
#include "Q3ListBox.h"

#include <QLineEdit>
#include <QtTest>

namespace {

QStringList textsOf(const Q3IconView& view)
{
    QStringList texts;
    for (const Q3IconViewItem* item = view.firstItem(); item; item = item->nextItem()) {
        texts.append(item->text());
    }
    return texts;
}

QPixmap square(Qt::GlobalColor color)
{
    QPixmap pixmap(32, 32);
    pixmap.fill(color);
    return pixmap;
}

} // namespace

class TestIconViewAndListBox : public QObject
{
    Q_OBJECT
private slots:
    void iconsStandWhereTheyWerePut();
    void iconsTellWhatTheUserDoes();
    void iconsAreRenamedInPlace();
    void listBoxTakesIndexes();
    void listBoxTellsWhatTheUserDoes();
    void listenersMayRefill();
};

void TestIconViewAndListBox::iconsStandWhereTheyWerePut()
{
    Q3IconView view;
    auto* a = new Q3IconViewItem(&view, "a", square(Qt::red));
    new Q3IconViewItem(&view, "b");
    new Q3IconViewItem(&view, a, "a2");
    QCOMPARE(textsOf(view), QStringList({"a", "a2", "b"}));
    QCOMPARE(view.lastItem()->index(), 2);
    view.sort(false);
    QCOMPARE(textsOf(view), QStringList({"b", "a2", "a"}));
    view.setSelectionMode(Q3ListView::Extended);
    view.setSelected(a, true);
    view.setSelected(view.firstItem(), true, true);
    QCOMPARE(view.selectedItems().count(), 2);
    view.setSelected(view.firstItem(), true);
    QVERIFY(!a->isSelected());
    view.deleteItem(a);
    QCOMPARE(view.count(), 2);
}

void TestIconViewAndListBox::iconsTellWhatTheUserDoes()
{
    Q3IconView view;
    new Q3IconViewItem(&view, "a", square(Qt::red));
    auto* b = new Q3IconViewItem(&view, "b", square(Qt::blue));
    view.resize(300, 200);
    view.show();
    QStringList told;
    connect(&view, &Q3IconView::clicked, [&](Q3IconViewItem* item) { told.append(item ? item->text() : "-"); });
    connect(&view, &Q3IconView::doubleClicked, [&](Q3IconViewItem* item) { told.append("double " + item->text()); });
    connect(&view, &Q3IconView::returnPressed, [&](Q3IconViewItem* item) { told.append("return " + item->text()); });
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, view.visualItemRect(b).center());
    QVERIFY(b->isSelected());
    QTest::mouseDClick(view.viewport(), Qt::LeftButton, {}, view.visualItemRect(b).center());
    QTest::keyClick(&view, Qt::Key_Return);
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, QPoint(280, 180));
    QCOMPARE(told.first(), QString("b"));
    QVERIFY(told.contains("double b"));
    QCOMPARE(told.mid(told.count() - 2), QStringList({"return b", "-"}));
}

void TestIconViewAndListBox::iconsAreRenamedInPlace()
{
    Q3IconView view;
    auto* item = new Q3IconViewItem(&view, "old", square(Qt::red));
    view.show();
    QApplication::setActiveWindow(&view);
    view.setCurrentItem(item);
    QTest::keyClick(&view, Qt::Key_F2);
    QVERIFY(!qobject_cast<QLineEdit*>(QApplication::focusWidget()));
    item->setRenameEnabled(true);
    QString told;
    connect(&view, &Q3IconView::itemRenamed, [&](Q3IconViewItem*, const QString& text) { told = text; });
    QTest::keyClick(&view, Qt::Key_F2);
    auto* editor = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    QVERIFY(editor);
    QTest::keyClicks(editor, "new");
    QTest::keyClick(editor, Qt::Key_Return);
    QTRY_COMPARE(told, QString("new"));
    QCOMPARE(item->text(), QString("new"));
}

void TestIconViewAndListBox::listBoxTakesIndexes()
{
    Q3ListBox box;
    box.insertStringList({"a", "b"});
    box.insertItem("first", 0);
    box.insertItem(square(Qt::red), "last");
    box.insertStringList({"x", "y"}, 1);
    QStringList texts;
    for (int index = 0; index < box.count(); ++index) {
        texts.append(box.text(index));
    }
    QCOMPARE(texts, QStringList({"first", "x", "y", "a", "b", "last"}));
    box.changeItem("changed", 1);
    QCOMPARE(box.text(1), QString("changed"));
    QVERIFY(box.itemHeight(5) >= 32);
    for (const int missing : {-1, 6, 99}) {
        box.removeItem(missing);
        box.changeItem("?", missing);
        box.setSelected(missing, true);
        box.setCurrentItem(missing);
        QVERIFY(!box.isSelected(missing));
        QVERIFY(box.text(missing).isNull());
        QCOMPARE(box.itemHeight(missing), 0);
    }
    QCOMPARE(box.count(), 6);
    QVERIFY(!box.selectedItem());
    box.setSelected(2, true);
    QCOMPARE(box.index(box.selectedItem()), 2);
    box.removeItem(0);
    QCOMPARE(box.index(box.selectedItem()), 1);
}

void TestIconViewAndListBox::listBoxTellsWhatTheUserDoes()
{
    Q3ListBox box;
    box.insertStringList({"a", "b"});
    box.resize(200, 200);
    box.show();
    QList<int> chosen;
    connect(&box, &Q3ListBox::selected, [&](int index) { chosen.append(index); });
    int doubleClicks = 0;
    connect(&box, &Q3ListBox::doubleClicked, [&] { ++doubleClicks; });
    QTest::mouseClick(box.viewport(), Qt::LeftButton, {}, box.visualItemRect(box.item(1)).center());
    QCOMPARE(box.currentItem(), 1);
    QTest::mouseDClick(box.viewport(), Qt::LeftButton, {}, box.visualItemRect(box.item(1)).center());
    QTest::keyClick(&box, Qt::Key_Up);
    QTest::keyClick(&box, Qt::Key_Return);
    QCOMPARE(chosen, QList<int>({1, 0}));
    QTest::mouseDClick(box.viewport(), Qt::LeftButton, {}, QPoint(100, 180));
    QCOMPARE(doubleClicks, 2);
    QCOMPARE(chosen.count(), 2);
}

void TestIconViewAndListBox::listenersMayRefill()
{
    Q3ListBox box;
    box.insertStringList({"a", "b", "c"});
    box.show();
    connect(&box, QOverload<Q3ListBoxItem*>::of(&Q3ListBox::currentChanged), [&](Q3ListBoxItem* item) {
        const QString text = item->text();
        if (box.count() < 10) {
            box.clear();
            box.insertStringList(QStringList(QVector<QString>(10, "new").toList()));
        }
        QCOMPARE(item->text(), text);
    });
    QTest::mouseClick(box.viewport(), Qt::LeftButton, {}, box.visualItemRect(box.item(1)).center());
    QCOMPARE(box.count(), 10);
}

QTEST_MAIN(TestIconViewAndListBox)
#include "TestIconViewAndListBox.moc"
