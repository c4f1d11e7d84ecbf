/*
 * Drives popup menus and menu bars with key presses, mouse clicks and scripts, and checks what
 * their items do. Many items run script commands that write into the panel's "text" field;
 * takeText reads and empties it, so a check sees what was written since the last one. All panel
 * tests share one panel, so they first reopen it with their own definition, through openMenu or
 * directly. Other tests hand parsed definitions to ORVAMenuCreator with plain widgets.
 */
#include "FieldPanel.h"
#include "ORVABoolField.h"
#include "ORVAMenuCreator.h"
#include "ORVAPopupMenuControl.h"
#include "ORVAScriptMenu.h"

#include <QMenuBar>
#include <QSignalSpy>

/// Menus of panels and of the application, from their definitions and changed by scripts.
class TestMenus : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void itemsRunCommands();
    void itemsFollowFields();
    void itemsCallSlots();
    void sharedActionsOutliveMenus();
    void badItemsAreReported();
    void scriptsChangeMenus();
    void unknownItemsAreReported();
    void commandsMayClearTheirMenu();
    void menuBarsHoldSubMenus();

private:
    ORVAPopupMenuControl* openMenu(const QString& items);
    // Searches anew at every call, because openMenu reopens the panel and a pointer kept from
    // before could be stale.
    QMenu* menu() { return _panel->window()->widget()->findChild<ORVAScriptMenu*>(); }
    static QAction* find(const QObject* menus, const QString& text);
    static QString texts(const QMenu* menu);
    ORVATreePtr parse(const QString& text);
    QString takeText();
    void run(const QString& script);

    std::unique_ptr<FieldPanel> _panel;
};

void TestMenus::initTestCase()
{
    _panel = std::make_unique<FieldPanel>();
    orvaPrefs->loadLibrary(QStringLiteral("ORVAQSA"));
}

ORVAPopupMenuControl* TestMenus::openMenu(const QString& items)
{
    _panel->open(QStringLiteral("Label A {} PopupMenu { name = menu %1 }").arg(items));
    _panel->field("text")->setStringValue(QString());
    return qobject_cast<ORVAPopupMenuControl*>(_panel->control("menu"));
}

QAction* TestMenus::find(const QObject* menus, const QString& text)
{
    // The search covers nested objects too, so items of submenus are found from the top menu. With
    // equal texts the first match counts.
    const auto actions = menus->findChildren<QAction*>();
    for (QAction* action : actions) {
        if (action->text() == text) {
            return action;
        }
    }
    return nullptr;
}

// Writes a menu as one line: separators become "-" and a submenu's items follow its title in
// parentheses, as in "First - D E(F) G". Hidden items are listed too, since actions() does not
// leave them out.
QString TestMenus::texts(const QMenu* menu)
{
    QStringList result;
    const auto actions = menu->actions();
    for (const QAction* action : actions) {
        result.append(action->isSeparator() ? QStringLiteral("-") : action->text());
        if (action->menu()) {
            result.last() += QLatin1Char('(') + texts(action->menu()) + QLatin1Char(')');
        }
    }
    return result.join(QLatin1Char(' '));
}

ORVATreePtr TestMenus::parse(const QString& text)
{
    const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
    parser->parseORVAODLString(text);
    // The definition is the first child of the parser's tree. The parser ends with this function,
    // while callers go on using the returned node.
    return ORVATreePtr(parser->getTree()->getChild(0));
}

QString TestMenus::takeText()
{
    const QString text = _panel->field("text")->stringValue();
    _panel->field("text")->setStringValue(QString());
    return text;
}

void TestMenus::run(const QString& script)
{
    ORVAModule* const module = _panel->module();
    // The script runs with the panel's window as the current one. The call returns the former
    // window ID, which is put back afterwards.
    const int before = module->setCurrentWindowID(_panel->window()->windowID());
    module->scriptContext()->evaluate(QStringLiteral("js"), script, QStringLiteral("test"), 1);
    module->setCurrentWindowID(before);
}

void TestMenus::itemsRunCommands()
{
    // Appends a label, the command's first argument and a semicolon. An item named one gives "run
    // one;", while a missing argument becomes an empty text, as in "show ;".
    const QString note = QStringLiteral("\"js:ctx.field('text').value += '%1 ' + (arguments[0] || '') + ';'\"");
    ORVAPopupMenuControl* const control = openMenu(
        QStringLiteral(R"(
        showCommand = %1 hideCommand = %2 itemActivatedCommand = %3
        MenuItem First { name = one command = %4 }
        MenuItem Second { command = %4 checked = yes }
        SubMenu More { itemActivatedCommand = %5 MenuItem Deep { name = deep command = %4 } })")
            .arg(note.arg("show"), note.arg("hide"), note.arg("activated"), note.arg("run"), note.arg("more")));
    QVERIFY(control);
    QCOMPARE(takeText(), QString());

    control->popup(QPoint(10, 10));
    QTest::keyClick(menu(), Qt::Key_Down);
    QTest::keyClick(menu(), Qt::Key_Return);
    const QString chosen = takeText();
    // Counting instead of comparing the whole text leaves the order of run, activated and hide
    // open; show must come first.
    QCOMPARE(chosen.count(QStringLiteral("run one;")), 1);
    QCOMPARE(chosen.count(QStringLiteral("activated one;")), 1);
    QVERIFY2(
        chosen.startsWith(QStringLiteral("show ;")) && chosen.contains(QStringLiteral("hide ;")), qPrintable(chosen));

    QVERIFY(find(menu(), QStringLiteral("Second"))->isChecked());
    // Changing the state from code runs the item's command but not the menu's
    // itemActivatedCommand. The item has no name, so the argument is empty.
    find(menu(), QStringLiteral("Second"))->setChecked(false);
    QCOMPARE(takeText(), QStringLiteral("run ;"));

    control->popup(QPoint(10, 10));
    // With nothing selected, Up goes to the last entry, which is the submenu, and Right opens it
    // with its first item selected.
    QTest::keyClick(menu(), Qt::Key_Up);
    QTest::keyClick(menu(), Qt::Key_Right);
    QMenu* const more = find(menu(), QStringLiteral("Deep"))->parent()->inherits("QMenu")
                            ? static_cast<QMenu*>(find(menu(), QStringLiteral("Deep"))->parent())
                            : nullptr;
    QVERIFY(more && more->isVisible());
    takeText();
    QTest::keyClick(more, Qt::Key_Return);
    const QString deep = takeText();
    QVERIFY2(
        deep.contains(QStringLiteral("run deep;")) && deep.contains(QStringLiteral("more deep;")), qPrintable(deep));
}

void TestMenus::itemsFollowFields()
{
    openMenu(QStringLiteral("MenuItem On { field = on command = \"js:ctx.field('text').value += 'x'\" checked = no } "
                            "MenuItem Go { field = go } MenuItem Mode { field = mode }"));
    QAction* const on = find(menu(), QStringLiteral("On"));
    // The field decides over "checked = no", and taking over its state at the start does not run
    // the command.
    QVERIFY(on->isChecked());
    QCOMPARE(takeText(), QString());
    const Arrivals states(_panel->field("on"));
    on->trigger();
    QCOMPARE(states.text(), QStringLiteral("user FALSE"));
    QCOMPARE(takeText(), QStringLiteral("x"));
    _panel->field("on")->setStringValue(QStringLiteral("TRUE"));
    QVERIFY(on->isChecked());
    // One arrival comes from the trigger and one from setStringValue: the item follows the field
    // without sending the value back.
    QCOMPARE(states.count(), 2);

    const Arrivals touches(_panel->field("go"));
    QAction* const go = find(menu(), QStringLiteral("Go"));
    QVERIFY(!go->isCheckable());
    go->trigger();
    QCOMPARE(touches.count(), 1);
}

void TestMenus::itemsCallSlots()
{
    QWidget owner;
    QWidget other;
    // Names that "receiver" in a definition may refer to. Item A names none and so acts on the
    // owner.
    const ORVAMenuCreator::Receivers receivers = {{QStringLiteral("other"), &other}};
    const ORVATreePtr tree = parse(QStringLiteral(R"odl(Menu {
        MenuItem A { slot = "hide()" command = ignored }
        MenuItem B { slot = "setDisabled(bool)" receiver = other checked = no accel = "Ctrl+B" enabled = yes }
    })odl"));
    QMenu* const menu = ORVAMenuCreator::createMenu(tree, &owner, &owner, &receivers);
    // A widget that was never shown already counts as hidden, so without this the check after item
    // A would prove nothing.
    owner.show();
    menu->actions().at(0)->trigger();
    QVERIFY(owner.isHidden());
    // Being given "checked = no" makes B checkable. The trigger turns it on, so setDisabled
    // receives true, and it reaches other instead of the owner.
    menu->actions().at(1)->trigger();
    QVERIFY(!other.isEnabled() && owner.isEnabled());
    QCOMPARE(menu->actions().at(1)->shortcut(), QKeySequence(QStringLiteral("Ctrl+B")));
}

void TestMenus::sharedActionsOutliveMenus()
{
    QWidget window;
    ORVAMenuCreator::Actions actions;
    ORVAMenuCreator::createActions(
        parse(QStringLiteral("Actions { Action show { text = Show menuText = \"Show it\" slot = \"show()\" } "
                             "Action able { text = Able slot = \"setEnabled(bool)\" toggle = yes state = yes } }")),
        &window, nullptr, &actions);
    QCOMPARE(actions.size(), 2);
    QVERIFY(actions[QStringLiteral("able")]->isChecked());
    const ORVATreePtr tree = parse(QStringLiteral("Menu { Action show { name = shown } Separator {} Action able {} }"));
    ORVAMenuCreator::Actions named;
    // The first menu is deleted at once. The second is built from the same actions, which works
    // only if the first did not own them.
    delete ORVAMenuCreator::createMenu(tree, &window, &window, nullptr, &actions, &named);
    auto* const menu =
        static_cast<ORVAScriptMenu*>(ORVAMenuCreator::createMenu(tree, &window, &window, nullptr, &actions, &named));
    QCOMPARE(texts(menu), QStringLiteral("Show it - Able"));
    named[QStringLiteral("shown")]->trigger();
    QVERIFY(window.isVisible());
    // The action began checked, so the trigger unchecks it and calls setEnabled with false.
    actions[QStringLiteral("able")]->trigger();
    QVERIFY(!window.isEnabled());
    // A menu forgets an action that ends first.
    delete actions[QStringLiteral("show")];
    QVERIFY(!menu->actionForName(QStringLiteral("shown")));
}

void TestMenus::badItemsAreReported()
{
    QWidget owner;
    const ORVAMenuCreator::Receivers receivers;
    ORVAMenuCreator::Actions actions;
    NetworkEnvironment::takeMessages();
    ORVAMenuCreator::createActions(
        parse(QStringLiteral("Actions { Action none {} Action idle { text = Idle } }")), &owner, &receivers, &actions);
    // The action none has no text and is dropped; idle merely lacks a slot, which is reported, but
    // the action is kept.
    QCOMPARE(actions.keys(), QStringList{QStringLiteral("idle")});
    const ORVATreePtr tree = parse(QStringLiteral(R"odl(Menu {
        MenuItem A { receiver = nobody slot = "hide()" } MenuItem B { icon = "none.png" } Action gone {} Nonsense C {} })odl"));
    // An unknown receiver or an unreadable icon does not cost an item its place in the menu,
    // whereas an unknown action or node type adds nothing.
    QCOMPARE(texts(ORVAMenuCreator::createMenu(tree, &owner, &owner, &receivers, &actions)), QStringLiteral("A B"));
    ORVAMenuCreator::createMenu(tree, &owner, &owner);
    const QString messages = NetworkEnvironment::takeMessages();
    for (const char* message :
         {"Action requires at least a text", "has not valid slot", "Receiver not found", "could not read image",
          "Could not find Action", "No actions available"}) {
        QVERIFY2(messages.contains(QLatin1String(message)), message);
    }
}

void TestMenus::scriptsChangeMenus()
{
    openMenu(QStringLiteral("MenuItem A { name = a } SubMenu B { name = b MenuItem C { name = c } }"));
    // The menu grows from A B(C) to A B(C) D, then A - B(C) D, then A - B(C) D E(F). Inserting G
    // at 0 puts it at the end, not the front. Renaming A and removing B leaves First - D E(F) G.
    run(QStringLiteral(R"(
        var menu = ctx.control('menu');
        menu.appendItem('D', "js:ctx.field('text').value = arguments[0]", 'd');
        menu.insertSeparator(1, 'line');
        menu.appendPopupItem('E', 'e').appendItem('F', "js:ctx.field('text').value = 'F'");
        menu.insertItem(0, 'G', 'js:', 'g');
        menu.setItemChecked('c', true);
        menu.setItemText('a', 'First');
        menu.setItemEnabled('d', false);
        menu.setItemVisible('g', false);
        menu.removeItem('b');
        ctx.field('text').value = [menu.isItemChecked('c'), menu.isItemEnabled('d'), menu.isItemVisible('g'),
                                   menu.hasItem('line'), menu.itemText('a', '')].join(' ');
    )"));
    // The first value is true because c can still be looked up after its submenu was removed from
    // the menu. The separator, too, is found by its name.
    QCOMPARE(takeText(), QStringLiteral("true false false true First"));
    QCOMPARE(texts(menu()), QStringLiteral("First - D E(F) G"));
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
    run(QStringLiteral("ctx.control('menu').setItemEnabled('d', true)"));
    find(menu(), QStringLiteral("D"))->trigger();
    QCOMPARE(takeText(), QStringLiteral("d"));
    find(menu(), QStringLiteral("F"))->trigger();
    QCOMPARE(takeText(), QStringLiteral("F"));
    run(QStringLiteral("ctx.control('menu').popup()"));
    QVERIFY(menu()->isVisible());
    menu()->close();
}

void TestMenus::unknownItemsAreReported()
{
    ORVAPopupMenuControl* const control =
        openMenu(QStringLiteral("MenuItem A { name = a } SubMenu B { MenuItem C { name = c } }"));
    QVERIFY(control->hasItem(QStringLiteral("a")) && control->hasItem(QStringLiteral("c")));
    // Clearing also forgets c, which sat in a submenu, unlike removing a submenu by its name.
    control->clearItems();
    QVERIFY(menu()->isEmpty());
    NetworkEnvironment::takeMessages();
    for (const char* name : {"a", "c", "x"}) {
        QVERIFY(!control->hasItem(QLatin1String(name)));
        QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("item not found: ") + QLatin1String(name)));
    }
    control->setItemText(QStringLiteral("a"), QStringLiteral("b"));
    QCOMPARE(control->itemText(QStringLiteral("a"), QString()), QString());
}

void TestMenus::commandsMayClearTheirMenu()
{
    // The menu rebuilds itself whenever it opens, and the command of New clears the menu while New
    // itself is being triggered. The action must therefore outlive its removal until the trigger
    // is done. The inner command is quoted twice: once for the definition and once for the script.
    openMenu(QStringLiteral("showCommand = \"js:var m = ctx.control('menu'); m.clearItems(); m.appendItem('New', "
                            "\\\"js:ctx.control('menu').clearItems(); ctx.field('text').value = 'done'\\\", 'new')\""));
    for (int i = 0; i < 3; ++i) {
        run(QStringLiteral("ctx.control('menu').popup()"));
        QCOMPARE(texts(menu()), QStringLiteral("New"));
        QTest::keyClick(menu(), Qt::Key_Down);
        QTest::keyClick(menu(), Qt::Key_Return);
        QCOMPARE(takeText(), QStringLiteral("done"));
        QVERIFY(menu()->isEmpty());
    }
    // Nothing of the old items stays behind.
    QVERIFY(menu()->findChildren<QObject*>().size() < 12);
}

void TestMenus::menuBarsHoldSubMenus()
{
    // Lost stands directly in the bar, outside a submenu, and gets no place there, so File and
    // Edit make the two entries.
    ORVAWidgetControl* const control =
        _panel->open(QStringLiteral("MenuBar { name = x MenuItem Lost {} SubMenu File { name = file MenuItem Go { "
                                    "field = go accel = \"Ctrl+G\" } } SubMenu Edit {} } LineEdit text {}"));
    auto* const bar = control ? qobject_cast<QMenuBar*>(control->widget()) : nullptr;
    QVERIFY(bar);
    QCOMPARE(bar->actions().size(), 2);
    QVERIFY(_panel->control("file"));
    const Arrivals touches(_panel->field("go"));
    QTest::mouseClick(bar, Qt::LeftButton, {}, bar->actionGeometry(bar->actions().constFirst()).center());
    QMenu* const file = bar->actions().constFirst()->menu();
    QVERIFY(file->isVisible());
    QTest::mouseClick(file, Qt::LeftButton, {}, file->actionGeometry(file->actions().constFirst()).center());
    QCOMPARE(touches.count(), 1);
    // The accelerator works from the window while the menu is closed, and reaches the field just
    // as the click did.
    QTest::keyClick(_panel->window()->widget(), Qt::Key_G, Qt::ControlModifier);
    QCOMPARE(touches.count(), 2);
}

QTEST_MAIN(TestMenus)
#include "TestMenus.moc"
