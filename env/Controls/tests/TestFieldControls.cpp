#include "FieldPanel.h"
#include "ORVAColorWidget.h"
#include "ORVAFieldControl.h"
#include "ORVAFieldMimeData.h"
#include "ORVALabelControl.h"
#include "ORVALabelWidget.h"
#include "ORVANumberField.h"
#include "ORVAObjectMimeData.h"
#include "ORVAQtCommandHandler.h"
#include "ORVAQtCommandHandlerFactory.h"
#include "ORVAQtScriptContext.h"
#include "ORVAScriptContextCreator.h"
#include "ORVAScriptContextFactory.h"
#include "ORVAUndoManager.h"

#include <QAbstractButton>
#include <QClipboard>
#include <QComboBox>
#include <QDrag>
#include <QDropEvent>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMimeData>
#include <QTimer>

/// Takes the commands of panels: "qt:diary.note" writes down what it was given.
class PanelDiary : public ORVAQtCommandHandler
{
    Q_OBJECT

public:
    using ORVAQtCommandHandler::ORVAQtCommandHandler;
    static QStringList entries;

public slots:
    void note() { entries.append(QStringLiteral("called")); }
    void noteText(const QString& text) { entries.append(text); }
    void noteField(ORVAField* field) { entries.append(field->objectName()); }
    void closePanel() { _module->control(QStringLiteral("x"))->widget()->window()->close(); }
    void deleteModule() { _module->remove(); }
};

QStringList PanelDiary::entries;

class PanelDiaryCreator : public ORVAQtCommandHandlerCreatorBase
{
public:
    ORVAQtCommandHandler* create(ORVAModule* module) override { return new PanelDiary(module); }
};

namespace {

const QString diary =
    QStringLiteral("Commands { CommandHandler diary { type = qt class = PanelDiary DLL = KXTestModules } }");

void dropOn(QWidget* target, const QMimeData* data)
{
    QDragEnterEvent enter({0, 2}, Qt::CopyAction, data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(target, &enter);
    QDropEvent drop({0, 2}, Qt::CopyAction, data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(target, &drop);
}

} // namespace

/// What controls of fields do beside editing: titles, connections, lists, commands, and what they make of bad input.
class TestFieldControls : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init() { PanelDiary::entries.clear(); }

    void commonTagsHoldForAll_data();
    void commonTagsHoldForAll();
    void editorsAlignInEachBox();
    void labelIsTheFieldsHandle();
    void titlesFollowTheirSource_data();
    void titlesFollowTheirSource();
    void fieldValuesHaveNoMarkup();
    void longTextsFitTheirWidth();
    void grownLabelsHaveRoomAtOnce();
    void turnedLabelsHaveRoomForTheirText();
    void narrowLabelsHaveRoomForTheirLines();
    void listsFollowTheirSource_data();
    void listsFollowTheirSource();
    void enumShowsWhatTheFieldHolds();
    void coloursAreOnlyWrittenByTheUser();
    void badDefinitionsAreReported_data();
    void badDefinitionsAreReported();
    void commandsRun();
    void browsingWritesTheChosenFile();
    void dropsReachTheCommands_data();
    void dropsReachTheCommands();
    void scriptsDoWhatUsersDo_data();
    void scriptsDoWhatUsersDo();
    void buttonsOpenTheirMenus();
    void commandsMayCloseTheirPanel_data();
    void commandsMayCloseTheirPanel();
    void passwordsStayInTheField();
    void passwordsAreSecretBeforeTheirPanelOpens();
    void toolButtonsHaveRoomForTheirTitle();

private:
    std::unique_ptr<FieldPanel> _panel;
};

void TestFieldControls::initTestCase()
{
    _panel = std::make_unique<FieldPanel>();
    ORVAScriptContextFactory::self()->addScriptLanguage(
        QStringLiteral("qt"), new ORVAScriptContextCreator<ORVAQtScriptContext>);
    QVERIFY(orvaPrefs->loadLibrary(QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/lib/libORVAQSA.so")));
    ORVAQtCommandHandlerFactory::init();
    ORVAQtCommandHandlerFactory::self()->addCommandHandler(QStringLiteral("PanelDiary"), new PanelDiaryCreator);
}

void TestFieldControls::commonTagsHoldForAll_data()
{
    QTest::addColumn<QString>("tag");
    for (const char* tag :
         {"Field text", "Field count", "Field on", "Field mode", "Field vector", "Field color", "Label Text",
          "LineEdit text", "NumberEdit count", "VectorEdit vector", "Slider level", "ThumbWheel level", "CheckBox on",
          "ComboBox text", "Button go", "ToolButton go", "IntervalSlider"}) {
        QTest::newRow(tag) << QString::fromLatin1(tag);
    }
}

void TestFieldControls::commonTagsHoldForAll()
{
    QFETCH(QString, tag);
    const QString fields =
        tag == QLatin1String("IntervalSlider") ? QStringLiteral("lowerField = level upperField = upper") : QString();
    QVERIFY(_panel->open(QStringLiteral(R"(
        Horizontal { %1 { name = x %2 title = T tooltip = Tip whatsThis = Why mw = 211 mh = 47 dependsOn = on
                          visibleOn = !held } }
        Horizontal { %1 { name = y %2 scale = 3 enabled = no visible = no } })")
                             .arg(tag, fields)));
    QWidget* const widget = _panel->control("x")->widget();
    QCOMPARE(widget->toolTip(), QStringLiteral("Tip"));
    QCOMPARE(widget->whatsThis(), QStringLiteral("Why"));
    QVERIFY(widget->width() >= 211 && widget->height() >= 47);
    QVERIFY(widget->isEnabled() && widget->isVisible());
    _panel->field("on")->setStringValue(QStringLiteral("no"));
    _panel->field("held")->setStringValue(QStringLiteral("yes"));
    qobject_cast<ORVANumberField*>(_panel->field("level"))->setMaxValue(2);
    QVERIFY(!widget->isEnabled() && !widget->isVisible());
    _panel->field("held")->setStringValue(QStringLiteral("no"));
    QVERIFY(widget->isVisible());

    const QWidget* const large = _panel->control("y")->widget();
    QVERIFY(!large->isEnabled() && !large->isVisible());
    QVERIFY(
        tag.contains(QLatin1String("Slider")) || tag.contains(QLatin1String("Wheel")) ||
        large->fontInfo().pixelSize() > widget->fontInfo().pixelSize());
}

void TestFieldControls::editorsAlignInEachBox()
{
    // Many boxes, since each is a group of its own to lay out.
    QString tags = QStringLiteral("Label All { name = x }");
    for (int i = 0; i < 120; ++i) {
        const QString title = QString(1 + i % 7, QLatin1Char('m'));
        tags += QStringLiteral("Box B%1 { Field count { name = a%1 title = %2 } Field on { name = b%1 title = title } "
                               "Field text { name = c%1 title = longer } Field vector { name = d%1 title = t } }")
                    .arg(i)
                    .arg(title);
    }
    QVERIFY(_panel->open(tags));
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(!messages.contains(QStringLiteral("Error")), qPrintable(messages));
    const auto editorOf = [this](char row, int box) {
        auto* control =
            qobject_cast<ORVAFieldControl*>(_panel->control(qPrintable(QStringLiteral("%1%2").arg(row).arg(box))));
        const QWidget* const editor = control->getWidget(1);
        return editor->mapTo(_panel->window()->widget(), QPoint(0, 0)).x();
    };
    QSet<int> positions;
    for (int i = 0; i < 120; ++i) {
        positions.insert(editorOf('a', i));
        for (const char row : {'b', 'c', 'd'}) {
            QCOMPARE(editorOf(row, i), editorOf('a', i));
        }
    }
    // Boxes with longer titles stand apart from the others.
    QVERIFY(positions.size() > 1);
}

void TestFieldControls::labelIsTheFieldsHandle()
{
    ORVAWidgetControl* control =
        _panel->open(QStringLiteral("Field on { name = x } Field held { name = y }"), ORVAModule::ParameterWindowFlags);
    auto* label = FieldPanel::part<ORVALabelWidget>(control);
    auto* other = FieldPanel::part<ORVALabelWidget>(_panel->control("y"));
    Arrivals on(_panel->field("on"));
    // The hand moves a little. A drag would wait for the user.
    QTimer::singleShot(0, label, &QDrag::cancel);
    QTest::mousePress(label, Qt::LeftButton, {}, {4, 4});
    QMouseEvent move(QEvent::MouseMove, {6, 5}, Qt::NoButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(label, &move);
    QTest::mouseRelease(label, Qt::LeftButton, {}, {6, 5});
    QCOMPARE(on.text(), QStringLiteral("user FALSE"));

    const QSize size = label->sizeHint();
    ORVAFieldMimeData dragged(_panel->field("on"));
    dropOn(other, &dragged);
    QCOMPARE(_panel->field("held")->connectedField(), _panel->field("on"));
    QCOMPARE(label->sizeHint(), size);

    // A plain window has plain labels.
    label = FieldPanel::part<ORVALabelWidget>(_panel->open(QStringLiteral("Field on { name = x }")));
    Arrivals untouched(_panel->field("on"));
    QTest::mouseClick(label, Qt::LeftButton);
    QCOMPARE(untouched.text(), QString());
}

void TestFieldControls::titlesFollowTheirSource_data()
{
    QTest::addColumn<QString>("tag");
    QTest::addColumn<QString>("title");

    QTest::newRow("automatic") << "Field count { name = x }"
                               << "Count:";
    QTest::newRow("from the author") << "Field count { name = x title = \"How many\" }"
                                     << "How many";
    QTest::newRow("from a field") << "Field count { name = x titleField = text }"
                                  << "some words";
    QTest::newRow("unknown field") << "Field missing { name = x }"
                                   << "missing:";
    QTest::newRow("Label") << "Label Words { name = x }"
                           << "Words";
    QTest::newRow("Label with title") << "Label Words { name = x title = More }"
                                      << "More";
    QTest::newRow("Label of a field") << "Label Words { name = x titleField = text }"
                                      << "some words";
    QTest::newRow("rotated Label") << "Label Words { name = x rotate = RIGHT }"
                                   << "Words";
}

void TestFieldControls::titlesFollowTheirSource()
{
    QFETCH(QString, tag);
    QFETCH(QString, title);
    auto* label = FieldPanel::part<QLabel>(_panel->open(tag));
    QCOMPARE(label->text(), title);
    _panel->field("text")->setStringValue(QStringLiteral("changed"));
    QCOMPARE(label->text(), tag.contains(QLatin1String("titleField")) ? QStringLiteral("changed") : title);
}

/// A file's content must not hide text or load images.
void TestFieldControls::fieldValuesHaveNoMarkup()
{
    for (const char* tag :
         {"Label { name = x titleField = text }", "Field count { name = x titleField = text }",
          "Field text { name = x edit = no crashAt5OClock = yes title = T }"}) {
        ORVAWidgetControl* control = _panel->open(QString::fromLatin1(tag));
        _panel->field("text")->setStringValue(QStringLiteral("<b>bold</b>"));
        const auto labels = control->widget()->findChildren<QLabel*>();
        const QLabel* label = labels.isEmpty() ? static_cast<QLabel*>(control->widget()) : labels.last();
        if (QString::fromLatin1(tag).contains(QLatin1String("titleField")) && !labels.isEmpty()) {
            label = labels.first();
        }
        QCOMPARE(label->text(), QStringLiteral("<b>bold</b>"));
        QCOMPARE(label->textFormat(), Qt::PlainText);
    }
}

void TestFieldControls::longTextsFitTheirWidth()
{
    const QString words = QStringLiteral("one two three four five six seven eight nine ten eleven twelve");
    _panel->open(QStringLiteral(R"(
        Label { name = x titleField = text trim = right } LineEdit text { name = y trim = left } LineEdit { name = z }
        Horizontal { Label whole { name = framed trim = right frameMargin = 20 } Empty { expandX = yes } })"));
    _panel->field("text")->setStringValue(words);
    auto* label = FieldPanel::part<QLabel>(_panel->control("x"));
    auto* edit = FieldPanel::part<QLineEdit>(_panel->control("y"));
    _panel->control("z")->setFocus();
    for (const int width : {150, 250, 800, 200}) {
        _panel->window()->resize(width, 200);
        QCoreApplication::processEvents();
        QCOMPARE(_panel->window()->widget()->width(), width);
        const bool fits = width == 800;
        QCOMPARE(label->text() == words, fits);
        QVERIFY(fits || label->text().startsWith(QLatin1String("one")));
        QVERIFY(label->fontMetrics().horizontalAdvance(label->text()) <= label->width());
        QCOMPARE(edit->text() == words, fits);
        QVERIFY(fits || edit->text().endsWith(QLatin1String("twelve")));
    }
    QCOMPARE(FieldPanel::part<QLabel>(_panel->control("framed"))->text(), QStringLiteral("whole"));
    edit->setFocus();
    QCOMPARE(edit->text(), words);

    label->setPixmap(QPixmap(5, 5));
    _panel->window()->resize(300, 200);
    QCoreApplication::processEvents();
    QCOMPARE(label->text(), QString());
}

/// Before the next computation, which may keep the window from being painted for long.
void TestFieldControls::grownLabelsHaveRoomAtOnce()
{
    _panel->open(QStringLiteral(
        "Vertical { w = 200 Box { Field text { name = y } Label { name = x titleField = text textWrap = wordbreak } } "
        "Empty { expandY = yes } }"));
    _panel->window()->resize(220, 300);
    QCoreApplication::processEvents();
    const auto* const label = FieldPanel::part<QLabel>(_panel->control("x"));
    const int height = label->height();
    _panel->field("text")->setStringValue(QStringLiteral("several words ").repeated(8));
    QVERIFY(label->height() > height);
    QVERIFY(label->height() >= label->heightForWidth(label->width()));
}

void TestFieldControls::turnedLabelsHaveRoomForTheirText()
{
    _panel->open(
        QStringLiteral("Label \"Distance to the next slice\" { name = x rotate = left textWrap = wordbreak }"));
    const auto* const label = FieldPanel::part<QLabel>(_panel->control("x"));
    QVERIFY(label->height() >= label->fontMetrics().horizontalAdvance(label->text()));
}

void TestFieldControls::narrowLabelsHaveRoomForTheirLines()
{
    _panel->open(
        QStringLiteral("Label \"Distance to the next slice of the picture\" { name = x fw = 100 } Empty { w = 200 }"));
    const auto* const label = FieldPanel::part<QLabel>(_panel->control("x"));
    QCOMPARE(label->width(), 100);
    QVERIFY(label->height() > 2 * label->fontMetrics().height());
}

void TestFieldControls::listsFollowTheirSource_data()
{
    QTest::addColumn<QString>("tag");
    QTest::addColumn<QString>("items");
    QTest::addColumn<QString>("current");
    QTest::addColumn<QString>("value");

    QTest::newRow("items, editable") << "ComboBox text { name = x items { item a {} item { title = b } other c {} } }"
                                     << "a/b/some words"
                                     << "some words"
                                     << "some words";
    // The first entry takes the place of an empty text and of 0, but not of another value that the list does not offer.
    QTest::newRow("items, fixed") << "ComboBox text { name = x editable = no items { item a {} item b {} } }"
                                  << "a/b"
                                  << ""
                                  << "some words";
    QTest::newRow("items, fixed, empty") << "ComboBox empty { name = x editable = no items { item a {} item b {} } }"
                                         << "a/b"
                                         << "a"
                                         << "a";
    QTest::newRow("items, fixed, 0") << "ComboBox unset { name = x editable = no items { item 5 {} item 7 {} } }"
                                     << "5/7"
                                     << "5"
                                     << "5";
    QTest::newRow("list of a field") << "ComboBox text { name = x comboField = list }"
                                     << "x//y/some words"
                                     << "some words"
                                     << "some words";
    QTest::newRow("empty list, fixed") << "ComboBox text { name = x editable = no comboField = empty }"
                                       << ""
                                       << ""
                                       << "some words";
    QTest::newRow("full box") << "ComboBox text { name = x maxCount = 1 items { item a {} } }"
                              << "a"
                              << "some words"
                              << "some words";
    QTest::newRow("Field") << "Field text { name = x comboBox = yes comboField = list comboSeparator = \",,\" }"
                           << "x/y"
                           << "some words"
                           << "some words";
}

void TestFieldControls::listsFollowTheirSource()
{
    QFETCH(QString, tag);
    QFETCH(QString, items);
    QFETCH(QString, current);
    QFETCH(QString, value);
    auto* box = FieldPanel::part<QComboBox>(_panel->open(tag));
    const auto texts = [box] {
        QStringList all;
        for (int i = 0; i < box->count(); ++i) {
            all.append(box->itemText(i));
        }
        return all.join(QLatin1Char('/'));
    };
    QCOMPARE(texts(), items);
    QCOMPARE(box->currentText(), current);
    QCOMPARE(_panel->module()->field(tag.section(' ', 1, 1))->stringValue(), value);

    if (tag.contains(QLatin1String("comboField"))) {
        ORVAField* const source = _panel->field(tag.contains(QLatin1String("empty")) ? "empty" : "list");
        source->setStringValue(QStringLiteral("new,,some words"));
        QVERIFY(texts().startsWith(QLatin1String("new/")));
        QCOMPARE(box->currentText(), QStringLiteral("some words"));
        source->setStringValue(QStringLiteral("new"));
        QCOMPARE(box->currentText(), box->isEditable() ? QStringLiteral("some words") : QString());
        QCOMPARE(_panel->field("text")->stringValue(), value);
    }
}

void TestFieldControls::enumShowsWhatTheFieldHolds()
{
    auto* box = FieldPanel::part<QComboBox>(_panel->open(QStringLiteral("Field mode { name = x }")));
    Arrivals arrivals(_panel->field("mode"));
    // The last two items have the same title.
    for (int i = 2; i >= 0; --i) {
        box->setCurrentIndex(i);
        emit box->textActivated(box->currentText());
    }
    QCOMPARE(arrivals.text(), QStringLiteral("user other|user linear|user nearest"));
    _panel->field("mode")->setStringValue(QStringLiteral("other"));
    QCOMPARE(box->currentIndex(), 2);
}

void TestFieldControls::coloursAreOnlyWrittenByTheUser()
{
    _panel->open(QStringLiteral("Field color { name = x }"));
    Arrivals colors(_panel->field("color"));
    auto* swatch = FieldPanel::part<ORVAColorWidget>(_panel->control("x"));
    QCOMPARE(swatch->color(), QColor(31, 128, 0));

    for (const char* text : {"[1 0 0] [0 1 0]", "red", "2 0 0", ""}) {
        _panel->field("text")->setStringValue(QString::fromLatin1(text));
        ORVAColorWidget other(_panel->field("text"), QString(), nullptr);
        QVERIFY(!other.color().isValid());
        QCOMPARE(_panel->field("text")->stringValue(), QString::fromLatin1(text));
    }
    ORVAColorWidget vector(_panel->field("vector"), QString(), nullptr);
    QMimeData dragged;
    dragged.setColorData(QColor(255, 0, 51));
    for (QWidget* target : {static_cast<QWidget*>(swatch), static_cast<QWidget*>(&vector)}) {
        dropOn(target, &dragged);
    }
    QCOMPARE(colors.text(), QStringLiteral("user 1 0 0.2"));
    QCOMPARE(_panel->field("vector")->stringValue(), QStringLiteral("1 0 0.2"));
}

void TestFieldControls::badDefinitionsAreReported_data()
{
    QTest::addColumn<QString>("tag");
    QTest::addColumn<QString>("message");

    QTest::newRow("no field") << "Field { name = x }"
                              << "No Field given in Field Control";
    QTest::newRow("missing field") << "Field missing { name = x }"
                                   << "Field not found";
    QTest::newRow("wrong class") << "NumberEdit text { name = x }"
                                 << "Field is not a ORVANumberField";
    QTest::newRow("format of a text") << "Field count { name = x format = \"%s\" }"
                                      << "exactly one conversion";
    QTest::newRow("format of two numbers") << "Field real { name = x format = \"%g %g\" }"
                                           << "exactly one conversion";
    QTest::newRow("format of a float") << "Slider count { name = x format = \"%g\" }"
                                       << "exactly one conversion";
    QTest::newRow("width from outside") << "VectorEdit vector { name = x format = \"%*f\" }"
                                        << "exactly one conversion";
    QTest::newRow("Button") << "Button count { name = x }"
                            << "neither an ORVABoolField nor an ORVATriggerField";
    QTest::newRow("CheckBox") << "CheckBox text { name = x }"
                              << "Field is not a Bool or Int Field";
    QTest::newRow("ThumbWheel") << "ThumbWheel text { name = x }"
                                << "Field must be an integer, float, double or rotation";
    QTest::newRow("half an interval") << "IntervalSlider { name = x lowerField = level }"
                                      << "You must give a lower/upper or width/center field pair";
    QTest::newRow("buddy") << "Label A { name = x buddy = nobody }"
                           << "buddy control not found";
    QTest::newRow("pattern") << "LineEdit text { name = x validator = \"(\" }"
                             << "No regular expression";
    QTest::newRow("image") << "Button go { name = x image = nowhere.png }"
                           << "image file does not exist";
}

void TestFieldControls::badDefinitionsAreReported()
{
    QFETCH(QString, tag);
    QFETCH(QString, message);
    QVERIFY(_panel->open(tag));
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(messages.contains(message), qPrintable(messages));
}

void TestFieldControls::commandsRun()
{
    _panel->open(
        QStringLiteral(R"(
        Button Press { name = x command = "qt:diary.note" }
        LineEdit { name = edit returnPressedCommand = "qt:diary.note" textChangedCommand = "qt:diary.noteText" }
        ComboBox { name = box items { item a {} item b {} } textChangedCommand = "qt:diary.noteText" }
        )"),
        ORVAModule::DefaultWindowFlags, diary);
    PanelDiary::entries.clear();
    FieldPanel::part<QAbstractButton>(_panel->control("x"))->click();
    auto* edit = FieldPanel::part<QLineEdit>(_panel->control("edit"));
    QTest::keyClicks(edit, QStringLiteral("ab"));
    QTest::keyClick(edit, Qt::Key_Return);
    FieldPanel::part<QComboBox>(_panel->control("box"))->setCurrentIndex(1);
    QCOMPARE(PanelDiary::entries, QStringList({"called", "a", "ab", "called", "b"}));

    // A listener shows nothing and lives as long as its panel, wherever it stands.
    PanelDiary::entries.clear();
    ORVAWindowControl* window = _panel->module()->showWindowFromString(QStringLiteral(
        "Window { Label L {} FieldListener count { listenField = on command = \"qt:diary.noteField\" } }"));
    QVERIFY(window);
    _panel->field("count")->touch();
    _panel->field("on")->touch();
    QCOMPARE(PanelDiary::entries, QStringList({"count", "on"}));
    delete window->widget();
    _panel->field("count")->touch();
    QCOMPARE(PanelDiary::entries.size(), 2);
}

void TestFieldControls::browsingWritesTheChosenFile()
{
    QTemporaryDir folder;
    QFile file(folder.filePath(QStringLiteral("a.txt")));
    QVERIFY(file.open(QIODevice::WriteOnly));
    const QString before = QDir::currentPath();
    _panel->open(
        QStringLiteral(R"(
        Field text { name = x browseButton = yes browseSelectedCommand = "qt:diary.noteText" }
        Field text { name = y browseButton = yes browseMode = DIRECTORY droppedFileCommand = "qt:diary.noteText" })"),
        ORVAModule::DefaultWindowFlags, diary);
    Arrivals arrivals(_panel->field("text"));
    const auto browse = [this](const char* name, const QString& chosen) {
        QTimer::singleShot(50, this, [chosen] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            dialog->findChild<QLineEdit*>()->setText(chosen);
            QMetaObject::invokeMethod(dialog, chosen.isEmpty() ? "reject" : "accept");
        });
        FieldPanel::part<QAbstractButton>(_panel->control(name))->click();
    };
    browse("x", QString());
    QCOMPARE(arrivals.text(), QString());
    QCOMPARE(QDir::currentPath(), before);
    browse("x", file.fileName());
    QCOMPARE(arrivals.text(), QStringLiteral("user ") + file.fileName());
    QCOMPARE(PanelDiary::entries, QStringList(file.fileName()));
    QCOMPARE(QDir::currentPath(), folder.path());
    browse("y", folder.path());
    QCOMPARE(_panel->field("text")->stringValue(), folder.path());

    // From a file manager.
    auto* const edit = FieldPanel::part<QLineEdit>(_panel->control("x"));
    const QStringList names = {"M\u00fcller #1 %41", "second"};
    auto* const files = new QMimeData;
    files->setUrls({QUrl::fromLocalFile("/usr/" + names[0]), QUrl::fromLocalFile("/usr/" + names[1])});
    PanelDiary::entries.clear();
    dropOn(edit, files);
    QCOMPARE(_panel->field("text")->stringValue(), "/usr/" + names[0]);
    _panel->field("text")->setStringValue("before");
    QApplication::clipboard()->setMimeData(files);
    QTest::keySequence(edit, QKeySequence::Paste);
    QCOMPARE(_panel->field("text")->stringValue(), "/usr/" + names[0]);
    QCOMPARE(PanelDiary::entries.size(), 2);
    auto* const other = FieldPanel::part<QLineEdit>(_panel->control("y"));
    dropOn(other, files);
    QCOMPARE(PanelDiary::entries.mid(2), QStringList({"/usr/" + names[0], "/usr/" + names[1]}));
    QMimeData words;
    words.setText("words");
    QVERIFY(becomesActive(other));
    dropOn(other, &words);
    edit->setFocus();
    QVERIFY(_panel->field("text")->stringValue().contains("words"));
    edit->selectAll();
    QTest::keyClicks(edit, " typed");
    QWindow otherProgram;
    otherProgram.show();
    QVERIFY(becomesActive(&otherProgram));
    dropOn(edit, &words);
    QCOMPARE(_panel->field("text")->stringValue(), "words typed");
    _panel->field("text")->setStringValue(QString(40000, QLatin1Char('x')));
    dropOn(other, &words);
    QCOMPARE(_panel->field("text")->stringValue().size(), 40005);
    otherProgram.close();
    QVERIFY(becomesActive(edit));
    QCOMPARE(QDir::currentPath(), folder.path());
    QDir::setCurrent(before);

    // From a terminal.
    QApplication::clipboard()->setText(" /usr/a b \n");
    edit->selectAll();
    QTest::keySequence(edit, QKeySequence::Paste);
    QTest::keyClick(edit, Qt::Key_Return);
    QCOMPARE(_panel->field("text")->stringValue(), "/usr/a b");

    // A timer of a script takes the panel away.
    QTimer::singleShot(50, this, [this] { _panel->window()->close(); });
    FieldPanel::part<QAbstractButton>(_panel->control("x"))->click();
    QTRY_VERIFY(!_panel->window());
}

void TestFieldControls::dropsReachTheCommands_data()
{
    QTest::addColumn<QString>("control");
    QTest::addColumn<QStringList>("files");
    for (const char* control : {"Field text {", "ListView {", "TextView text {"}) {
        QTest::newRow(control) << control << QStringList("/usr/one");
    }
    QTest::newRow("another control within") << "TabView { TabViewItem a { TextView text {} }" << QStringList();
}

void TestFieldControls::dropsReachTheCommands()
{
    QFETCH(QString, control);
    QFETCH(QStringList, files);
    _panel->open(
        control + QStringLiteral(R"( name = x droppedFileCommand = "qt:diary.noteText" })"),
        ORVAModule::DefaultWindowFlags, diary);
    QWidget* const widget = _panel->control("x")->widget();
    QWidget* const part = widget->childAt(widget->rect().center());
    QMimeData urls;
    urls.setUrls({QUrl::fromLocalFile("/usr/one")});
    urls.setText("file:///usr/one");
    dropOn(part, &urls);
    QCOMPARE(PanelDiary::entries, files);

    const QSignalSpy objects(_panel->control("x"), SIGNAL(droppedObjectCommand(QObject*)));
    const ORVAObjectMimeData object(this);
    dropOn(part, &object);
    QCOMPARE(objects.size(), 1);
}

void TestFieldControls::scriptsDoWhatUsersDo_data()
{
    QTest::addColumn<QString>("tag");
    QTest::addColumn<QString>("script");
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("arrived");
    QTest::addColumn<QString>("result");

    const auto row = [](const char* tag, const char* script, const char* name, const char* arrived,
                        const char* result) { QTest::newRow(tag) << tag << script << name << arrived << result; };
    row("LineEdit text { name = x }", "x.setText('typed'); x.text()", "text", "user typed", "typed");
    row("ComboBox text { name = x editable = no items { item a {} } }",
        "x.setItems(['b', 'c']); x.insertItem('d', 0); x.setCurrentItem(2); x.updateField(); x.currentText()", "text",
        "user c", "c");
    row("ComboBox real { name = x editable = no comboField = list }",
        "var list = ctx.field('list'); list.value = '1.0,2.0'; x.setCurrentItem(1); x.updateField();"
        "list.value = '0.5,1.0,2.0'; x.currentText()",
        "real", "user 2", "2.0");
    row("ComboBox real { name = x editable = no items { item 1 {} item 123456.7890 {} item 123456.78900 {} } }",
        "var opened = x.currentText(); x.setCurrentItem(2); x.updateField(); opened + ' ' + x.currentText()", "real",
        "user 123456.789", "123456.7890 123456.78900");
    row("ComboBox text { name = x editable = no items { item a {} item b {} } }",
        "ctx.field('text').value = '\"b\"'; x.currentText()", "text", "\"b\"", "b"); // so scenes write it
    row("CheckBox on { name = x }", "ctx.field('on').value = false; x.updateField(); x.setTitle('Off')", "on",
        "FALSE|user FALSE", "");
    row("Button go { name = x }", "x.setTitle('Run'); x.updateTriggerField()", "go", "user ", "");
    row("Field text { name = x comboBox = yes }", "x.setTitle('T'); x.updateField(); x.scaleFactor()", "text",
        "user some words", "1");
    row("Label Words { name = x }", "x.setTitle('<b>More</b>'); x.title()", "text", "", "<b>More</b>");
}

void TestFieldControls::scriptsDoWhatUsersDo()
{
    QFETCH(QString, tag);
    QFETCH(QString, script);
    QFETCH(QString, name);
    QFETCH(QString, arrived);
    QFETCH(QString, result);
    QVERIFY(_panel->open(tag));
    Arrivals arrivals(_panel->field(qPrintable(name)));
    _panel->module()->setCurrentWindowID(_panel->window()->windowID());
    const QVariant returned = _panel->module()->scriptContext()->evaluate(
        QStringLiteral("js"), QStringLiteral("var x = ctx.control('x'); ") + script, QString(), 1);
    QCOMPARE(arrivals.text(), arrived);
    QCOMPARE(returned.toString(), result);
}

void TestFieldControls::buttonsOpenTheirMenus()
{
    const QString menu = QStringLiteral("popupMenu { MenuItem Note { command = \"qt:diary.note\" } }");
    for (const QString& tag :
         {QStringLiteral("Button { name = x title = Menu %1 }"),
          QStringLiteral("ToolButton go { name = x title = Menu popupDelay = 0.01 %1 }")}) {
        ORVAWidgetControl* control = _panel->open(tag.arg(menu), ORVAModule::DefaultWindowFlags, diary);
        PanelDiary::entries.clear();
        // The menu has its own event loop.
        QTimer::singleShot(100, this, [] {
            if (QWidget* opened = QApplication::activePopupWidget()) {
                QTest::keyClick(opened, Qt::Key_Down);
                QTest::keyClick(opened, Qt::Key_Return);
            }
        });
        QTest::mousePress(control->widget(), Qt::LeftButton);
        QTRY_COMPARE_WITH_TIMEOUT(PanelDiary::entries, QStringList("called"), 1000);
        QTest::mouseRelease(control->widget(), Qt::LeftButton);
    }
}

void TestFieldControls::commandsMayCloseTheirPanel_data()
{
    QTest::addColumn<QString>("tag");
    for (const char* tag :
         {"Button go", "ToolButton on", "CheckBox on", "Field text", "Field count", "Field vector", "Field go",
          "Field on", "Slider level", "ThumbWheel level", "NumberEdit count", "LineEdit text", "VectorEdit vector"}) {
        QTest::newRow(tag) << QString::fromLatin1(tag);
    }
}

void TestFieldControls::commandsMayCloseTheirPanel()
{
    QFETCH(QString, tag);
    for (const char* command : {"closePanel", "deleteModule"}) {
        ORVAWidgetControl* control = _panel->open(
            QStringLiteral(R"(
            %1 { name = x }
            FieldListener %2 { command = "qt:diary.%3" }
            )")
                .arg(tag, tag.section(QLatin1Char(' '), 1), QLatin1String(command)),
            ORVAModule::DefaultWindowFlags, diary);
        QVERIFY(control);
        const QPointer<QWidget> window = _panel->window()->widget();
        if (auto* button = FieldPanel::part<QAbstractButton>(control)) {
            QTest::mouseClick(button, Qt::LeftButton, {}, {5, button->height() / 2});
        } else if (auto* edit = FieldPanel::part<QLineEdit>(control)) {
            QTest::keyClicks(edit, QStringLiteral("1"));
            QTest::keyClick(edit, Qt::Key_Return);
        } else {
            QTest::keyClick(control->widget(), Qt::Key_Right);
        }
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(!window || !window->isVisible());
    }
}

void TestFieldControls::passwordsStayInTheField()
{
    auto* edit =
        FieldPanel::part<QLineEdit>(_panel->open(QStringLiteral("LineEdit text { name = x editMode = password }")));
    QCOMPARE(edit->echoMode(), QLineEdit::Password);
    edit->clear();
    QTest::keyClicks(edit, QStringLiteral("open sesame"));
    QTest::keyClick(edit, Qt::Key_Return);
    ORVAField* field = _panel->field("text");
    QCOMPARE(field->stringValue(), QStringLiteral("open sesame"));
    QVERIFY(!field->needsToBeStored());
    QVERIFY(!field->infoString().contains(QStringLiteral("sesame")));
    field->setPersistent(true);
    QVERIFY(field->needsToBeStored());
}

void TestFieldControls::passwordsAreSecretBeforeTheirPanelOpens()
{
    ORVAModule* const module = _panel->createModule(QStringLiteral(R"(
        Interface { Parameters { Field word { type = String } } }
        Window Login { Box { LineEdit word { editMode = password } } }
        Window Other { Vertical { Field word {} Field word { edit = no crashAt5OClock = yes } Field word { comboBox = yes } } })"));
    module->field(QStringLiteral("word"))->setStringValue(QStringLiteral("open sesame"));
    QVERIFY(!module->field(QStringLiteral("word"))->needsToBeStored());

    const auto edits = module->showWindow(QStringLiteral("Other"))->widget()->findChildren<QLineEdit*>();
    QCOMPARE(edits.size(), 3);
    for (const QLineEdit* edit : edits) {
        QVERIFY(!edit->displayText().contains(QStringLiteral("sesame")));
    }
    module->remove();
}

void TestFieldControls::toolButtonsHaveRoomForTheirTitle()
{
    ORVAWidgetControl* const control =
        _panel->open(QStringLiteral("Horizontal { ToolButton go { name = x title = Tool } Button go {} }"));
    QVERIFY(QMetaObject::invokeMethod(control, "setPixmap", Q_ARG(QPixmap, QPixmap(40, 40))));
    _panel->window()->updateFrame();
    QTRY_VERIFY(control->height() >= 40 + control->widget()->fontMetrics().height());
}

QTEST_MAIN(TestFieldControls)
#include "TestFieldControls.moc"
