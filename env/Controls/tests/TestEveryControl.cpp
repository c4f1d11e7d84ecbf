#include "FieldPanel.h"
#include "sceneBridgeGUI.h"

#include <QAbstractButton>
#include <QDropEvent>
#include <QGLWidget>
#include <QMenuBar>
#include <QMimeData>
#include <QTabBar>
#include <QTimer>

/// The tags that all controls share, on each of them, and a panel of many kinds that scripts and people operate.
class TestEveryControl : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void commonTagsWork_data();
    void commonTagsWork();
    void scriptsAndPeopleAreEqual();

private:
    void openMixedPanel();
    void operateByScript();
    void operateByHand();
    QString state();
    QWidget* widget(const char* name) { return _panel->control(name)->widget(); }

    std::unique_ptr<FieldPanel> _panel;
};

void TestEveryControl::initTestCase()
{
    InvInitToolkit();
    _panel = std::make_unique<FieldPanel>();
    orvaPrefs->loadLibrary(QStringLiteral("ORVAQSA"));
    ORVAModuleDatabase::self()->parseFileAndUpdateModules(
        QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/OrvaModules/std/scene/nodes.def"), true, false);
}

void TestEveryControl::commonTagsWork_data()
{
    QTest::addColumn<QString>("value");
    QTest::addColumn<QString>("more");
    const QString children = QStringLiteral("Label A {} Label B {}");
    const QString pages = QStringLiteral("Category A { Label A {} } Category B { Label B {} }");

    const struct
    {
        const char* tag;
        const char* value;
        QString more;
    } needs[] = {
        {"Box", "Title", children},
        {"Button", "go", {}},
        {"ButtonBar", "mode", {}},
        {"Category", "", children},
        {"CheckBox", "on", {}},
        {"ColorEdit", "color", {}},
        {"ComboBox", "text", {}},
        {"Field", "level", {}},
        {"FreeFloat", "", children},
        {"Grid", "", children},
        {"Horizontal", "", children},
        {"HyperLabel", "", "text = words"},
        {"HyperText", "", "text = words"},
        {"Image", "", "autoResize = yes"},
        {"IntervalSlider", "", "lowerField = level upperField = upper"},
        {"Label", "words", {}},
        {"LineEdit", "text", {}},
        {"MenuBar", "", "SubMenu A { MenuItem B {} }"},
        {"NumberEdit", "count", {}},
        {"ProgressBar", "level", {}},
        {"ScrollView", "", children},
        {"Slider", "level", {}},
        {"Splitter", "", children},
        {"Table", "", "Row { Label A {} }"},
        {"TabView", "", pages},
        {"TabViewItem", "", children},
        {"TextView", "text", {}},
        {"ThumbWheel", "level", {}},
        {"ToolButton", "go", {}},
        {"VectorEdit", "vector", {}},
        {"Vertical", "", children},
        {"Viewer", "scene", {}},
    };
    // These make no widget, and the editor wants the node of a material.
    const QStringList untried = {"accel",   "colors",        "definestyle", "eventfilter",
                                 "execute", "fieldlistener", "popupmenu",   "materialeditor"};
    for (const QString& tag : ORVAWidgetControlFactory::widgetControlNames()) {
        const auto* const need = std::find_if(std::begin(needs), std::end(needs), [&tag](const auto& candidate) {
            return tag.compare(QLatin1String(candidate.tag), Qt::CaseInsensitive) == 0;
        });
        if (!untried.contains(tag)) {
            const bool isPlain = need == std::end(needs);
            QTest::newRow(tag.toLatin1()) << (isPlain ? "" : need->value) << (isPlain ? QString() : need->more);
        }
    }
}

void TestEveryControl::commonTagsWork()
{
    QFETCH(QString, value);
    QFETCH(QString, more);
    ORVAWidgetControl* const control = _panel->open(QStringLiteral(R"odl(%1 "%2" { name = x %3
        tooltip = Tip whatsThis = Help visibleOn = on dependsOn = held fw = 170 fh = 70 acceptDrops = yes
        initCommand = "js:ctx.field('empty').value += 'made ' + arguments[0].getName() + ';'"
        droppedFileCommand = "js:ctx.field('empty').value += 'dropped ' + arguments[0] + ';'"
        resizeCommand = "js:ctx.field('list').value = 'resized'" } Label after {})odl")
                                                        .arg(QLatin1String(QTest::currentDataTag()), value, more));
    QVERIFY(control);
    const QPointer<QWidget> widget = control->widget();
    QCOMPARE(widget->toolTip(), QStringLiteral("Tip"));
    QCOMPARE(widget->whatsThis(), QStringLiteral("Help"));
    QTRY_COMPARE(widget->size(), QSize(170, 70));
    QCOMPARE(_panel->field("empty")->stringValue(), QStringLiteral("made x;"));

    QVERIFY(!widget->isEnabled());
    _panel->field("held")->setStringValue(QStringLiteral("TRUE"));
    QVERIFY(widget->isEnabled());
    _panel->field("on")->setStringValue(QStringLiteral("FALSE"));
    QVERIFY(!widget->isVisible());
    _panel->field("on")->setStringValue(QStringLiteral("TRUE"));
    QVERIFY(widget->isVisible());

    QMimeData file;
    file.setUrls({QUrl(QStringLiteral("file:///tmp/a"))});
    QDragEnterEvent enter({5, 5}, Qt::CopyAction, &file, Qt::LeftButton, {});
    QCoreApplication::sendEvent(widget, &enter);
    QDropEvent drop({5, 5}, Qt::CopyAction, &file, Qt::LeftButton, {});
    QCoreApplication::sendEvent(widget, &drop);
    QCOMPARE(_panel->field("empty")->stringValue(), QStringLiteral("made x;dropped /tmp/a;"));

    control->setMinSize({180, 80});
    control->setMaxSize({180, 80});
    QTRY_COMPARE(_panel->field("list")->stringValue(), QStringLiteral("resized"));
    const QString picture = QDir::tempPath() + QStringLiteral("/control%1.png").arg(QCoreApplication::applicationPid());
    QVERIFY(control->createScreenshot(picture));
    QVERIFY(!QImage(picture).isNull());
    QFile::remove(picture);

    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
    _panel->close();
    QTRY_VERIFY(!widget);
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
}

void TestEveryControl::openMixedPanel()
{
    _panel->open(QStringLiteral(R"odl(
        MenuBar { SubMenu Edit { name = edit MenuItem Hold { name = hold field = held } } }
        Accel { name = key key = "Ctrl+K" field = go command = "js:ctx.field('text').value += 'key '" }
        ButtonBar mode { name = bar }
        TabView { name = tabs
            Category One { name = one CheckBox on { name = check } tabDeselectedCommand = "js:ctx.field('text').value += 'left '" }
            Category Two { name = two
                Viewer scene { name = viewer popupMenu { name = viewMenu MenuItem Bright { name = bright command = "js:ctx.field('level').value = 1" checked = no } } }
            }
        }
        Label End { name = x })odl"));
    _panel->field("text")->setStringValue(QString());
}

void TestEveryControl::operateByScript()
{
    ORVAModule* const module = _panel->module();
    module->setCurrentWindowID(_panel->window()->windowID());
    module->scriptContext()->evaluate(
        QStringLiteral("js"), QStringLiteral(R"(
        ctx.control('edit').setItemChecked('hold', true);
        ctx.control('key').accelTriggered();
        ctx.control('bar').updateField(1);
        ctx.field('on').value = false;
        ctx.control('tabs').selectTab(ctx.control('two'));
        ctx.control('viewMenu').setItemChecked('bright', true);
    )"),
        QStringLiteral("test"), 1);
}

void TestEveryControl::operateByHand()
{
    auto* const bar = _panel->window()->widget()->findChild<QMenuBar*>();
    QTest::mouseClick(bar, Qt::LeftButton, {}, bar->actionGeometry(bar->actions().constFirst()).center());
    QMenu* const edit = bar->actions().constFirst()->menu();
    QTest::mouseClick(edit, Qt::LeftButton, {}, edit->actionGeometry(edit->actions().constFirst()).center());
    QTest::keyClick(widget("bar"), Qt::Key_K, Qt::ControlModifier);
    QTest::mouseClick(widget("bar")->findChildren<QAbstractButton*>().value(1), Qt::LeftButton);
    widget("check")->setFocus();
    QTest::keyClick(widget("check"), Qt::Key_Space);
    auto* const tabs = widget("tabs")->findChild<QTabBar*>();
    QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(1).center());

    QGLWidget* view = nullptr;
    QTRY_VERIFY((view = widget("viewer")->findChild<QGLWidget*>()) && view->isVisible());
    QTimer::singleShot(0, this, [] {
        QWidget* const menu = QApplication::activePopupWidget();
        QTest::keyClick(menu, Qt::Key_Down);
        QTest::keyClick(menu, Qt::Key_Return);
    });
    QContextMenuEvent click(QContextMenuEvent::Mouse, QPoint(10, 10), view->mapToGlobal(QPoint(10, 10)));
    QApplication::sendEvent(view, &click);
}

QString TestEveryControl::state()
{
    QStringList values;
    const QStringList names = _panel->module()->parameters();
    for (const QString& name : names.mid(1)) { // the first is the module's own name
        values.append(name + QLatin1Char('=') + _panel->module()->field(name)->stringValue());
    }
    return values.join(QLatin1Char('\n')) + (widget("viewer")->isVisible() ? "\nviewer" : "\nno viewer");
}

void TestEveryControl::scriptsAndPeopleAreEqual()
{
    openMixedPanel();
    const QString untouched = state();
    operateByScript();
    const QString byScript = state();
    openMixedPanel();
    QCOMPARE(state(), untouched);
    operateByHand();
    QCOMPARE(state(), byScript);
    for (const char* change : {"text=key left ", "mode=linear", "on=FALSE", "held=TRUE", "level=1\n", "\nviewer"}) {
        QVERIFY2(byScript.contains(QLatin1String(change)), qPrintable(byScript));
    }
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
}

QTEST_MAIN(TestEveryControl)
#include "TestEveryControl.moc"
