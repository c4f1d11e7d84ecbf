#include "FieldPanel.h"
#include "ORVAListViewControl.h"
#include "ORVAScriptListViewItemWrapper.h"
#include "Q3IconView.h"
#include "Q3ListBox.h"

#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMenu>

/// The tags ListView, ListBox and IconView, driven by fields, scripts, mouse and keys.
class TestLists : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanup() { QCOMPARE(takeOwnMessages(), QString()); }

    void rowsComeFromAText_data();
    void rowsComeFromAText();
    void rowsFollowTheirField();
    void typingGoesOn_data();
    void typingGoesOn();
    void scriptsInsertItems_data();
    void scriptsInsertItems();
    void theUserRunsCommands_data() { languages(); }
    void theUserRunsCommands();
    void itemsThatAreGoneAreHarmless_data();
    void itemsThatAreGoneAreHarmless();
    void commandsMayClearTheirList();
    void ticksAndTheirFieldAgree();
    void commandsMayTickWhileATextIsApplied();
    void listBox();
    void iconView();
    void contextMenus_data();
    void contextMenus();

private:
    static void languages();
    /// A panel with the control, whose script has `def run(x)` with that body, `note` and `null`. Lines are the same
    /// in both languages.
    ORVAWidgetControl* open(const QString& control, const QString& language = "py", const QString& body = "0");
    void run() { _panel->module()->call("run", {QVariant::fromValue<QObject*>(_panel->control("x"))}); }
    /// What the script has noted since the last call.
    QString notes();
    Q3ListView* view() { return FieldPanel::part<Q3ListView>(_panel->control("x")); }
    /// "a|1 b(c d)", with "+" for a tick and "-" for an empty box or button.
    QString tree(const Q3ListViewItem* first);
    QString tree() { return tree(view()->firstChild()); }
    QPoint cell(int id, int x);

    std::unique_ptr<FieldPanel> _panel;
    QTemporaryDir _folder;
};

void TestLists::initTestCase()
{
    _panel = std::make_unique<FieldPanel>();
    orvaPrefs->loadLibrary("ORVAQSA");
    orvaPrefs->loadLibrary("ORVAPython");
    QImage icon(16, 16, QImage::Format_RGB32);
    icon.fill(Qt::red);
    QVERIFY(icon.save(_folder.filePath("icon.png")));
}

void TestLists::languages()
{
    QTest::addColumn<QString>("language");
    QTest::newRow("js") << "js";
    QTest::newRow("py") << "py";
}

ORVAWidgetControl* TestLists::open(const QString& control, const QString& language, const QString& body)
{
    static const QString python = R"(
null, true, false, kept = None, True, False, {}
def note(*values):
    texts = ['%d:%s' % (v.id(), v.text(0)) if hasattr(v, 'texts') else str(v).lower() for v in values]
    ctx.field('empty').value += ' '.join(texts) + ';'
def run(x):
    %1
)";
    static const QString javaScript = R"(
var kept = {};
function note(...values) {
    ctx.field('empty').value += values.map(v => v && v.texts ? v.id() + ':' + v.text(0) : String(v)).join(' ') + ';';
}
function run(x) { %1 }
)";
    static int number = 0;
    QFile script(_folder.filePath(QString("script%1.%2").arg(++number).arg(language)));
    script.open(QIODevice::WriteOnly);
    script.write(QString(language == "py" ? python : javaScript).replace("%1", body).toUtf8());
    script.close();
    return _panel->open(
        control, ORVAModule::DefaultWindowFlags, QString("Commands { source = \"%1\" }").arg(script.fileName()));
}

QString TestLists::notes()
{
    const QString text = _panel->field("empty")->stringValue();
    _panel->field("empty")->setStringValue({});
    return text;
}

QString TestLists::tree(const Q3ListViewItem* first)
{
    QStringList items;
    for (const Q3ListViewItem* item = first; item; item = item->nextSibling()) {
        const auto* check = dynamic_cast<const Q3CheckListItem*>(item);
        const bool hasState = check && check->type() != Q3CheckListItem::RadioButtonController;
        QString text = (hasState ? check->isOn() ? "+" : "-" : "") + item->text(0);
        text += item->text(1).isEmpty() ? "" : "|" + item->text(1);
        items += item->childCount() ? text + "(" + tree(item->firstChild()) + ")" : text;
    }
    return items.join(' ');
}

QPoint TestLists::cell(int id, int x)
{
    return {x, view()->itemRect(static_cast<ORVAIdListView*>(view())->itemForId(id)).center().y()};
}

void TestLists::rowsComeFromAText_data()
{
    QTest::addColumn<QString>("tags");
    QTest::addColumn<QString>("rows");
    QTest::addColumn<QString>("columnsAndNextId");
    const auto row = [](const char* name, const char* tags, const char* rows, const char* rest) {
        QTest::newRow(name) << tags << rows << rest;
    };
    row("table", "values = \"Name@Size\nb@1\na@2\"", "b|1 a|2", "name size 3;");
    row("empty last row", "values = \"A\nx\n\"", "x ", "a  3;");
    row("more cells than columns", "values = \"A;x,y\" rowSeparator = \";\" columnSeparator = \",\"", "x|y", "a  2;");
    row("sorted", "values = \"A;a;c;b\" rowSeparator = \";\" sortByColumn = 0 sortAscending = no", "c b a", "a  4;");
    row("ticks by layout", "values = \"A\nx\" layout = t", "-x", "a  2;");
    row("no ticks after all", "values = \"A\nx\" toggleField = text checkList = no", "x", "a  2;");
    row("no text", "values = \"\"", "", "  0;");
}

void TestLists::rowsComeFromAText()
{
    QFETCH(QString, tags);
    QVERIFY(open(
        "ListView { name = x " + tags + " }", "py", "note(x.columnText(0), x.columnText(1), x.insertItem().id())"));
    QTEST(tree(), "rows");
    run();
    QTEST(notes(), "columnsAndNextId");
}

void TestLists::rowsFollowTheirField()
{
    QVERIFY(open("ListView text { name = x rowSeparator = \";\" layout = \"l,rle\" resizeMode = NoColumn }"));
    ORVAField* const field = _panel->field("text");
    field->setStringValue({});
    field->setStringValue("A@B@C;a;b;c");
    view()->setSelected(view()->lastItem(), true, 1);
    const Q3ListViewItemPointer first(view()->firstChild());
    field->touch();
    QVERIFY(first.item());

    field->setStringValue("A@B;1;2;3;4");
    QCOMPARE(view()->columns(), 2);
    QCOMPARE(view()->selectedItem()->text(0), "3");
    QCOMPARE(view()->currentIndex().column(), 1);
    QVERIFY(view()->columnAlignment(1) & Qt::AlignRight);
    QCOMPARE(view()->resizeMode(), Q3ListView::NoColumn);
    field->setStringValue("A;x;y");
    QCOMPARE(view()->selectedItem()->text(0), "y");

    // The text that the rows were first built from is no empty one.
    QVERIFY(open("ListView list { name = x rowSeparator = \",\" updateDelay = 5 }"));
    QCOMPARE(tree(), " y");
    _panel->field("list")->setStringValue("A,passing");
    _panel->field("list")->setStringValue({});
    QCOMPARE(tree(), " y");
    QTRY_COMPARE(view()->childCount(), 0);
}

void TestLists::typingGoesOn_data()
{
    QTest::addColumn<QString>("command");
    QTest::addColumn<QString>("notes");
    const char* const store = "ctx.field('text').value = 'A@B;%1' + '@'.join(args[0].texts())";
    QTest::newRow("rows built anew") << QString(store).arg("") << "1 2;1 23;";
    QTest::newRow("row moved") << QString(store).arg("x@b;") << "1 2;1 23;";
    QTest::newRow("another row came here")
        << QString("note(args[0].text(0)); ctx.field('text').value = 'A@B;x@b;one@b'") << "1;one b;one b;";
    QTest::newRow("command opens next cell")
        << QString("args[1] or args[0].startRename(1) or ctx.control('x').setSelected(args[0], True)") << "1 2;1 23;";
    QTest::newRow("command goes elsewhere") << QString(store).arg("") + "; ctx.control('y').setFocus()" << "1 b;1 b;";
    QTest::newRow("text refused") << "ctx.field('text').touch()" << "a b;a b;";
    QTest::newRow("text to be corrected")
        << "args[2] == '1' and (args[0].setText(0, 'a') or args[0].startRename(0))" << "2 b;23 b;";
}

void TestLists::typingGoesOn()
{
    QFETCH(QString, command);
    QVERIFY(open(
        "ListView text { name = x layout = \"e,e\" rowSeparator = \";\" itemRenamedCommand = \"py:" + command +
        "\" } LineEdit { name = y } Accel { key = F7 command = \"py:note(*ctx.control('x').lastItem().texts())\" }"));
    _panel->field("text")->setStringValue("A@B;a@b");
    view()->firstChild()->startRename(0);
    for (const auto& [text, key] : {std::pair("1", Qt::Key_Tab), {"2", Qt::Key_F7}, {"3", Qt::Key_F7}}) {
        QTest::keyClicks(QApplication::focusWidget(), text);
        QTest::keyClick(QApplication::focusWidget(), key);
    }
    QTEST(notes(), "notes");
}

void TestLists::scriptsInsertItems_data()
{
    QTest::addColumn<QString>("language");
    QTest::addColumn<QString>("call");
    QTest::addColumn<QString>("result");
    static const std::pair<const char*, const char*> calls[] = {
        {"insertItem()", "n a(c) b"},
        {"insertItem(null)", "n a(c) b"},
        {"insertItem(0)", "n a(c) b"},
        {"insertItem(a)", "a(c) n b"},
        {"insertItem(['', 't'])", "n|t a(c) b"},
        {"insertItem(0, ['', 't'])", "n|t a(c) b"},
        {"insertItem(null, ['', 't'])", "n|t a(c) b"},
        {"insertItem(b, ['', 't'])", "a(c) b n|t"},
        {"insertItem(a, c)", "a(c n) b"},
        {"insertItem(a, null)", "a(n c) b"},
        {"insertItem(a, 0)", "a(n c) b"},
        {"insertItem(null, a)", "a(c) n b"},
        {"insertItem(a, c, ['', 't'])", "a(c n|t) b"},
        {"insertItem(b, 0, ['', 't'])", "a(c) b(n|t)"},
        {"insertItem(x.control('other').insertItem(), null)", "n a(c) b"},
        {"insertCheckBoxItem()", "-n a(c) b"},
        {"insertCheckBoxItem(a)", "a(c) -n b"},
        {"insertCheckBoxItem(a, c)", "a(c -n) b"},
        {"insertCheckBoxItem(a, 0)", "a(-n c) b"},
        {"insertRadioItem(b)", "a(c) b -n"},
        {"insertRadioItem(x.insertRadioControllerItem(), 0)", "(-n) a(c) b"},
        {"insertRadioItem(x.insertRadioControllerItem(a), null)", "a(c) (-n) b"},
        {"insertRadioControllerItem(a, c)", "a(c n) b"},
        {"insertRadioControllerItem(c, 0)", "a(c(n)) b"},
    };
    for (const char* language : {"js", "py"}) {
        for (const auto& [call, result] : calls) {
            QTest::addRow("%s %s", language, call) << language << call << result;
        }
    }
}

void TestLists::scriptsInsertItems()
{
    QFETCH(QString, language);
    QFETCH(QString, call);
    QVERIFY(open(
        "ListView { name = x values = \"A@B\na\nb\" } ListView { name = other }", language,
        "a = x.itemForId(0); b = a.nextSibling(); c = x.insertItem(a, 0, ['c']); x." + call + ".setText(0, 'n')"));
    run();
    QTEST(tree(), "result");
}

void TestLists::theUserRunsCommands()
{
    QFETCH(QString, language);
    QString tags;
    for (const char* event :
         {"clicked", "doubleClicked", "returnPressed", "itemRenamed", "checkListItemChanged", "itemExpanded"}) {
        tags += QString(" %1Command = note").arg(event);
    }
    QVERIFY(open(
        "ListView { name = x w = 300 selectionMode = Extended layout = \"l,e\" values = \"Name@B\na@1\nb@2\"" + tags +
            " }",
        language,
        "x.setRootIsDecorated(true); x.setColumnWidth(0, 150); x.insertItem(x.itemForId(1), 0, ['c']);"
        " x.insertCheckBoxItem(x.lastItem()).setText(0, 'd')"));
    run();
    QWidget* const viewport = view()->viewport();

    QTest::mouseClick(viewport, Qt::LeftButton, {}, cell(0, 200));
    QTest::keyClick(view(), Qt::Key_Return);
    QCOMPARE(notes(), "0:a 1;0:a;");

    QTest::keyClick(view(), Qt::Key_F2);
    auto* const editor = view()->findChild<QLineEdit*>();
    QVERIFY(editor);
    QTest::keyClicks(editor, "new");
    QTest::keyClick(editor, Qt::Key_Return);
    QTRY_COMPARE(_panel->field("empty")->stringValue(), "0:a 1 new;");
    notes();

    QTest::keyClick(view(), Qt::Key_F2);
    QTest::keyClicks(QApplication::focusWidget(), "newer");
    QTest::mouseClick(viewport, Qt::LeftButton, {}, cell(1, 100));
    QTest::mouseDClick(viewport, Qt::LeftButton, {}, cell(1, 100));
    QCOMPARE(notes(), "0:a 1 newer;1:b 0;1:b;1:b;");

    QTest::mouseClick(viewport, Qt::LeftButton, Qt::ControlModifier, cell(4, view()->treeStepSize() + 8));
    QCOMPARE(notes(), "4:d 0;4:d;");
    QCOMPARE(tree(), "a|newer b|2(c) +d");
    auto* const control = qobject_cast<ORVAListViewControl*>(_panel->control("x"));
    QCOMPARE(control->checkedItemIds(), QVariantList{4});
    control->setSelected(control->itemForId(3), true);
    QCOMPARE(control->selectedItemIds().mid(0, 2), QVariantList({1, 3}));
}

void TestLists::itemsThatAreGoneAreHarmless_data()
{
    QTest::addColumn<QString>("language");
    QTest::addColumn<QString>("removal");
    for (const char* language : {"js", "py"}) {
        for (const char* removal :
             {"x.clearItems()", "x.removeItem(a)", "ctx.field('text').value = 'B'", "x.removeItem(c)"}) {
            QTest::addRow("%s %s", language, removal) << language << removal;
        }
    }
}

void TestLists::itemsThatAreGoneAreHarmless()
{
    QFETCH(QString, language);
    QFETCH(QString, removal);
    // The new items are likely to get the addresses of the old ones.
    const QString use = "c.setText(0, 'lost'); c.setOn(true); c.startRename(0); c.showChildren(false); "
                        "note(c.id(), c.text(0), c.isCheckBox(), c.childCount(), not_(c.parent()))";
    const QString negation = language == "py" ? "not " : "!";
    QVERIFY(open(
        "ListView text { name = x }", language,
        "a = x.insertItem(['a']); c = x.insertCheckBoxItem(a, 0); kept['item'] = c; " + removal +
            "; x.insertCheckBoxItem().setText(0, 'n'); x.removeItem(c); x.setSelected(c, true); "
            "x.insertItem(c, c, ['top']); " +
            QString(use).replace("not_", negation)));
    run();
    QCOMPARE(notes(), "-1  false 0 true;");
    QCOMPARE(tree(), removal == "x.removeItem(c)" ? "top -n a" : "top -n");
    if (removal.contains("removeItem")) {
        QVERIFY(!qobject_cast<ORVAListViewControl*>(_panel->control("x"))->itemForId(2));
        QVERIFY(NetworkEnvironment::takeMessages().contains("item not found for given id: 2"));
    }

    ORVAScriptListViewItemWrapper survivor(view()->firstChild());
    QCOMPARE(survivor.texts(), QStringList{"top"});
    const QPointer<Q3ListView> closed = view();
    _panel->close();
    QTRY_VERIFY(!closed);
    survivor.setTexts({"lost"});
    QCOMPARE(survivor.texts(), QStringList());
}

void TestLists::commandsMayClearTheirList()
{
    for (const char* event : {"currentChanged", "selectionChanged", "checkListItemChanged", "clicked"}) {
        QVERIFY(open(
            QString(R"odl(ListView { name = x values = "A;a;b" rowSeparator = ";" toggleField = list
            checkList = no %1Command = "py:ctx.control('x').clearItems()" %1Command = note
            mouseButtonClickedCommand = "py:note(args[1])" })odl")
                .arg(event),
            "py", "x.insertCheckBoxItem()"));
        run();
        QTest::mouseClick(view()->viewport(), Qt::LeftButton, {}, cell(3, 8));
        QCOMPARE(view()->childCount(), 0);
        QVERIFY2(!notes().endsWith("3:;"), event);
    }
}

void TestLists::ticksAndTheirFieldAgree()
{
    QVERIFY(open(
        R"(ListView text { name = x rowSeparator = ";" toggleField = ticks checkListItemChangedCommand = note })"));
    ORVAField* const ticks = _panel->field("ticks");
    const Arrivals arrivals(ticks);
    _panel->field("text")->setStringValue("A;a;b;c");
    QCOMPARE(tree(), "+a -b -c");
    QTest::mouseClick(view()->viewport(), Qt::LeftButton, {}, cell(2, 8));
    QCOMPARE(notes(), "0:a;2:c;");
    ticks->setStringValue("010");
    QCOMPARE(tree(), "-a +b -c");
    QCOMPARE(notes(), "0:a;1:b;2:c;");
    QCOMPARE(arrivals.text(), "user 100|101|010");

    ticks->setStringValue("1x1");
    QCOMPARE(tree(), "+a +b +c");
    QCOMPARE(NetworkEnvironment::takeMessages().count("Invalid toggleField-Value: x"), 1);
}

void TestLists::commandsMayTickWhileATextIsApplied()
{
    const QString list = R"odl(ListView { name = x values = "A;a;b;c" rowSeparator = ";" toggleField = ticks
        checkListItemChangedCommand = "py:if args[0].id() == 1 and args[0].isOn(): %1" })odl";
    QVERIFY(open(list.arg("ctx.control('x').itemForId(0).setOn(False)")));
    const Arrivals arrivals(_panel->field("ticks"));
    _panel->field("ticks")->setStringValue("111");
    QCOMPARE(tree(), "-a +b +c");
    QVERIFY(!arrivals.text().contains("010"));
    QCOMPARE(_panel->field("ticks")->stringValue(), "011");

    QVERIFY(open(list.arg("ctx.field('ticks').value = '000'")));
    _panel->field("ticks")->setStringValue("111");
    QCOMPARE(tree(), "-a -b -c");
}

void TestLists::listBox()
{
    QVERIFY(open(
        R"(ListBox list { name = x rowSeparator = "," visibleRows = 3 selectedCommand = note doubleClickedCommand = note
            currentChangedCommand = note })",
        "js",
        QString("x.insertItems(['p', 'q'], 1); x.insertPixmapItem('%1', 'z'); x.removeItem(0); x.changeItem(2, 'e');"
                "x.removeItem(99); note(x.countItems(), x.itemText(0), x.itemText(2), x.itemText(4), x.selectedItem())")
            .arg(_folder.filePath("icon.png"))));
    auto* const box = FieldPanel::part<Q3ListBox>(_panel->control("x"));
    QCOMPARE(box->minimumHeight(), 3 * box->itemHeight() + 4);
    QTest::mouseClick(box->viewport(), Qt::LeftButton, {}, box->visualItemRect(box->item(2)).center());
    QTest::keyClick(box, Qt::Key_Return);
    QVERIFY(notes().endsWith("2;2;"));
    run();
    QVERIFY(notes().endsWith("5 p e z 3;"));

    _panel->field("list")->touch();
    QCOMPARE(box->count(), 3);
    _panel->field("list")->setStringValue({});
    QCOMPARE(box->count(), 0);
}

void TestLists::iconView()
{
    QVERIFY(open(
        R"odl(IconView { name = x w = 400 h = 200 allowRenaming = yes clickedCommand = note itemRenamedCommand = note
            rightButtonClickedCommand = "py:ctx.control('x').clearItems()" } Accel { key = F7 field = go })odl",
        "py",
        QString("p = '%1'; x.insertItems([p] * 3, ['a', 'b']); x.insertItems([p] * 2, ['1', '2'], 0); x.removeItem(99);"
                "x.changeItem(99, p, 'lost'); note(*[x.itemText(i) for i in range(6)])")
            .arg(_folder.filePath("icon.png"))));
    run();
    QCOMPARE(notes(), "a 2 1 b  ;");
    auto* const icons = FieldPanel::part<Q3IconView>(_panel->control("x"));
    const QPoint second = icons->visualItemRect(icons->item(1)).center();
    QTest::mouseClick(icons->viewport(), Qt::LeftButton, {}, {380, 180});
    QTest::mouseClick(icons->viewport(), Qt::LeftButton, {}, second);
    QCOMPARE(notes(), "-1;1;");

    for (const Qt::Key end : {Qt::Key_Return, Qt::Key_F7}) {
        QTest::keyClick(icons, Qt::Key_F2);
        QWidget* const editor = icons->viewport()->focusWidget();
        QTest::keyClicks(editor, "new");
        QTest::keyClick(editor, end);
        QTRY_COMPARE(_panel->field("empty")->stringValue(), "1 new;");
        notes();
    }
    QTest::mouseClick(icons->viewport(), Qt::RightButton, {}, second);
    QCOMPARE(icons->count(), 0);
}

void TestLists::contextMenus_data()
{
    QTest::addColumn<QString>("tags");
    QTest::addColumn<bool>("opens");
    for (const char* tag : {"ListView", "ListBox", "IconView"}) {
        QTest::addRow("%s", tag) << QString("%1 {").arg(tag) << true;
        QTest::addRow("%s refuses", tag) << QString("%1 { contextMenuOnEmptyList = no").arg(tag) << false;
    }
    QTest::newRow("with items") << "ListView { contextMenuOnEmptyList = no values = \"A\na\"" << true;
}

void TestLists::contextMenus()
{
    QFETCH(QString, tags);
    ORVAWidgetControl* const control =
        open(tags + R"odl( name = x contextMenu { MenuItem Go { command = "py:note('go')" } } })odl");
    QVERIFY(control);
    QContextMenuEvent event(QContextMenuEvent::Mouse, {5, 5});
    QApplication::sendEvent(FieldPanel::part<QAbstractItemView>(control)->viewport(), &event);
    auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    QTEST(menu != nullptr, "opens");
    if (menu) {
        QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(menu->actions().first()).center());
        QCOMPARE(notes(), "go;");
    }
}

QTEST_MAIN(TestLists)
#include "TestLists.moc"
