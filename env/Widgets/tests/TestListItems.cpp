#include "ActiveWindow.h"
#include "ORVAListViewItem.h"
#include "ORVARichListViewItem.h"
#include "Q3ListView.h"
#include "WidgetEnvironment.h"

#include <QJSEngine>
#include <QLineEdit>
#include <QPainter>
#include <QScrollBar>
#include <QtTest>

/// A long list of rich items that a script can fill.
class ScriptedList : public Q3ListView
{
    Q_OBJECT
public:
    static constexpr int rows = 100'000;
    int fills = 0;

public slots:
    void fill()
    {
        ++fills;
        clear();
        for (int row = 0; row < rows; ++row) {
            auto* item =
                new ORVARichListViewItem(this, QString("<b>Row</b> %1").arg(row), QString::number(row * 7 % rows));
            item->setRenameEnabled(0, true);
        }
    }
};

class TestListItems : public QObject
{
    Q_OBJECT

private slots:
    void piecesAreAlignedEachOnItsOwn();
    void anyNumberOfPieces();
    void richRowsFollowTextAndFont();
    void stripesAlternateWhereverTheViewStands();
    void scriptRebuildsALongListWhileItIsUsed();

private:
    WidgetEnvironment _environment;
};

void TestListItems::piecesAreAlignedEachOnItsOwn()
{
    const auto block = [](const char* color) {
        return QString("<span style='background:%1'>&nbsp;&nbsp;</span>").arg(color);
    };
    const QChar rightToLeft(0x200f);
    const ORVASimpleRichTextRow row(
        "<align=bottom>" + block("red") + "<split><align=center>" + block("lime") + "<split>" + block("blue") +
            rightToLeft,
        QFont());
    const int width = ORVASimpleRichTextRow(block("red"), QFont()).widthUsed();
    QCOMPARE(row.widthUsed(), 3 * width + 2 * 4);

    QImage image(100, 100, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    row.draw(&painter, 0, 0, image.rect(), QPalette(), nullptr);
    QCOMPARE(image.pixelColor(2, 96), QColor(Qt::red));
    QCOMPARE(image.pixelColor(width + 6, 50), QColor(Qt::green));
    QCOMPARE(image.pixelColor(2 * width + 10, 3), QColor(Qt::blue));
    QCOMPARE(image.pixelColor(2, 3), QColor(Qt::white));
}

void TestListItems::anyNumberOfPieces()
{
    const std::pair<QString, int> cases[] = {
        {"", 0}, {"<split><split>A", 1}, {"a<SPLIT>b", 1}, {QString("<align=bottom>x<split>").repeated(2000), 2000}};
    for (const auto& [text, count] : cases) {
        const ORVASimpleRichTextRow row(text, QFont());
        QCOMPARE(row.count(), count);
        QCOMPARE(row.height() > 0, count > 0);
        QCOMPARE(row.widthUsed() > 0, count > 0);
    }
}

void TestListItems::richRowsFollowTextAndFont()
{
    Q3ListView view;
    for (const char* title : {"a", "b", "c", "d"}) {
        view.addColumn(title);
    }
    auto* const item = new ORVARichListViewItem(&view, "<b>one</b>", "");
    view.show();
    const int oneLine = view.itemRect(item).height();
    QCOMPARE(item->width(view.fontMetrics(), &view, 2), 8);

    item->setText(3, "a longer line<br>and a second one");
    QCOMPARE(item->width(view.fontMetrics(), &view, 2), 2 * view.itemMargin());
    QTRY_VERIFY(view.itemRect(item).height() > oneLine * 3 / 2);
    QTRY_VERIFY(view.columnWidth(3) >= view.fontMetrics().horizontalAdvance("and a second one"));
    view.setFont(QFont(view.font().family(), 3 * view.font().pointSize()));
    QTRY_VERIFY(view.itemRect(item).height() > 4 * oneLine);
}

void TestListItems::stripesAlternateWhereverTheViewStands()
{
    Q3ListView view;
    view.addColumn("Name", 100);
    view.setHeaderHidden(true);
    for (int row = 0; row < 200; ++row) {
        new ORVAListViewItem(&view, "");
    }
    view.show();
    const auto stripes = [&view] {
        const QImage image = view.viewport()->grab().toImage();
        QString found;
        for (int line = 0; line < 4; ++line) {
            found += image.pixelColor(50, line * view.plainRowHeight() + 3) == Qt::white ? 'w' : 'c';
        }
        return found;
    };
    QCOMPARE(stripes(), "cwcw");
    view.verticalScrollBar()->setValue(101);
    QCOMPARE(stripes(), "wcwc");
    delete view.firstChild();
    QCOMPARE(stripes(), "wcwc");
}

void TestListItems::scriptRebuildsALongListWhileItIsUsed()
{
    QJSEngine script;
    QWidget window;
    auto* const list = new ScriptedList;
    list->setParent(&window);
    list->addColumn("Name");
    list->addColumn("Number");
    list->setSorting(1);
    list->fill();
    window.show();
    QVERIFY(becomesActive(&window));
    script.globalObject().setProperty("list", script.newQObject(list));
    const auto rebuild = [handler = script.evaluate("(function () { list.fill() })")] { QJSValue(handler).call(); };
    connect(list, qOverload<>(&Q3ListView::selectionChanged), rebuild);
    connect(list, &Q3ListView::itemRenamed, rebuild);
    const auto startTyping = [list] {
        list->verticalScrollBar()->setValue(ScriptedList::rows / 2);
        list->itemAt({30, 40})->startRename(0);
        QTest::keyClicks(QApplication::focusWidget(), "x");
        return QPointer(qobject_cast<QLineEdit*>(QApplication::focusWidget()));
    };

    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, {30, 40});
    QCOMPARE(list->fills, 2);
    QPointer editor = startTyping();
    QVERIFY(editor);
    QTest::keyClick(editor, Qt::Key_Return);
    QTRY_COMPARE(list->fills, 3);
    // Now the list goes from under the open editor.
    editor = startTyping();
    QVERIFY(editor);
    rebuild();
    QTRY_VERIFY(!editor);
    QCOMPARE(list->fills, 4);

    list->setSorting(1, false);
    QVERIFY(!list->grab().isNull());
    QCOMPARE(list->childCount(), ScriptedList::rows);
    QCOMPARE(list->firstChild()->text(1), "99999");
}

QTEST_MAIN(TestListItems)
#include "TestListItems.moc"
