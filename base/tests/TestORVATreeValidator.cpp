#include "MessageLog.h"
#include "ORVAODLParser.h"
#include "ORVATreeValEntryList.h"
#include "ORVATreeValidator.h"
#include "ORVATreeValidatorGroupEntry.h"
#include "ORVATreeValueValidator.h"

#include <QTemporaryDir>
#include <QtTest>

class TestORVATreeValidator : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase();

    void goodTreesAreCorrectedAndMarked();
    void unknownTagsAreNamed();
    void values_data();
    void values();
    void filesAreLookedUp();
    void groupsWithOtherRules();
    void styleInForceAddsTags();
    void entriesDescribeTags();
    void definitionErrorsAreReported();
    void retiredValidatorsStay();

private:
    static ORVATreePtr parse(const QString& text)
    {
        ORVAODLParser parser;
        return parser.parseORVAODLString(text) ? parser.getTree() : nullptr;
    }
    /// The first node of the text, validated; the messages are put aside.
    ORVATreePtr validated(const QString& text, bool* ok = nullptr, bool silent = false)
    {
        const ORVATreePtr tree = parse(text)->getChild(0);
        const bool result = _validator->validate(tree, silent, false);
        if (ok) {
            *ok = result;
        }
        _messages = _log->take();
        return tree;
    }
    static QString text(const ORVATree* tree) { return tree->writeToString().simplified(); }

    std::unique_ptr<MessageLog> _log;
    std::unique_ptr<ORVATreeValidator> _validator;
    QStringList _messages;
};

void TestORVATreeValidator::initTestCase()
{
    _log = std::make_unique<MessageLog>();
    _validator = std::make_unique<ORVATreeValidator>(parse(R"(
        Group Window {
            allow = Common
            allowChildren { Box = "" Button = "" Any = "" Prototypes = "" Each = "" }
            allowTags { title = TRANSLATEDSTRING style = STRING }
            aliases { Caption = title }
        }
        Group Common {
            allowTags {
                Name = name
                field = field
                authors = authors
                keywords = keywords
                names = namelist
                width { value = int min = 0 max = 10 }
                count { value = UINT }
                ratio { value = double max = 0.5 }
                shown = bool
                color { value = enum values = "Red , Green,,Blue" }
                image = imagefile
                page = htmlfile
                script = scriptfile
                network = orvafile
                definition = odlfile
                free = STRING
            }
        }
        Group Box { allow = Common allowChildren { Box = "" Button = "" } scriptingHelp = BoxClass }
        Group push { name = Button alias = Yes allow = Common odlHelp = push }
        Group Button { allow = Common odlHelp = push valueRecommended = Yes }
        Group Any { allowAny = Yes }
        Group Each { allowGroupForAnyChild = Box }
        Group Prototypes { allowGroupForAnyChild = _Prototype }
        Group _Prototype { allowTags { parent = STRING } }
    )"));
    QCOMPARE(_log->take(), QStringList());
}

void TestORVATreeValidator::cleanupTestCase()
{
    _validator.reset();
    ORVATreeValidator::cleanup();
    _log.reset();
}

void TestORVATreeValidator::goodTreesAreCorrectedAndMarked()
{
    bool ok = false;
    const ORVATreePtr window = validated(
        "WINDOW w { TITLE = Hi caption = there BOX { Color = green BUTTON b { name = n SHOWN = oN } } }", &ok);
    QVERIFY(ok);
    QCOMPARE(_messages, QStringList());
    QCOMPARE(window->getName(), QString("Window"));
    QCOMPARE(text(window), QString("title = Hi title = there Box { color = Green Button b { Name = n shown = oN } }"));
    const ORVATree* const title = window->getChild(0);
    QVERIFY(title->isValid() && title->needsTranslation());
    const ORVATree* const box = window->getChild(2);
    QVERIFY(box->isValid() && !box->needsTranslation());
    const auto entryOf = [](const ORVATree* node) { return static_cast<ORVATreeValidatorTagEntry*>(node->userData()); };
    QCOMPARE(entryOf(window)->name(), QString("Window"));
    QCOMPARE(entryOf(title), entryOf(window));
    QCOMPARE(entryOf(box)->name(), QString("Box"));
}

void TestORVATreeValidator::unknownTagsAreNamed()
{
    bool ok = true;
    const QString text = "Window {\n Wrong = 1\n Box {\n width = x\n Title = 2\n }\n}";
    const ORVATreePtr window = validated(text, &ok);
    QVERIFY(!ok);
    QCOMPARE(_messages.size(), 3);
    QVERIFY2(_messages[0].contains("(2) Wrong 1 :Validator: Unknown tag (help)"), qPrintable(_messages[0]));
    QVERIFY2(_messages[1].contains("(4) width x :value is not an integer number"), qPrintable(_messages[1]));
    QVERIFY2(_messages[2].contains("(5) Title 2 :Validator: Unknown tag"), qPrintable(_messages[2]));
    QVERIFY(!window->getChild(0)->isValid());
    QVERIFY(!window->getChild(1)->getChild(0)->isValid());
    QVERIFY(window->getChild(1)->isValid());

    validated(text, &ok, true);
    QVERIFY(!ok);
    QCOMPARE(_messages.size(), 1);

    validated("Unknown = 1", &ok);
    QVERIFY(!ok);
    QCOMPARE(_messages.size(), 1);
}

void TestORVATreeValidator::values_data()
{
    QTest::addColumn<QString>("tag");
    QTest::addColumn<QString>("value");
    QTest::addColumn<bool>("valid");
    QTest::addColumn<QString>("message");
    const auto row = [](const char* tag, const char* value, bool valid, const char* message = "") {
        QTest::addRow("%s %s", tag, value) << QString(tag) << QString(value) << valid << QString(message);
    };
    row("width", "10", true);
    row("width", "11", true, "value 11 is bigger than 10");
    row("width", "-1", true, "value -1 is smaller than 0");
    row("width", "1.5", false, "value is not an integer number");
    row("count", "-3", true, "value -3 is smaller than 0");
    row("ratio", "0.75", true, "value 0.75 is bigger than 0.5");
    row("ratio", "0,5", false, "value is not a floating point number");
    row("shown", "Off", true);
    row("shown", "y", false, "value is not a boolean, use one of");
    row("color", "BLUE", true);
    row("color", "Pink", false, "possible values are (case insensitve) Red , Green,,Blue");
    row("field", "a.b:c_1", true);
    row("field", "a b", false, "Fieldname may only contain a-zA-Z0-9_:.");
    row("field", "", false, "Fieldname may only contain");
    row("name", "", true);
    row("name", "a\n", false, "Names may only contain");
    row("authors", "Jörg Müller, A-B", true);
    row("authors", "a.b", false, "Author may only contain");
    row("keywords", "a;b", false, "Keywords may only contain");
    row("names", "a, b-c", true);
    row("names", "ä", false, "Tag may only contain");
    row("image", "/x/a.PNG", true);
    row("image", "a.png.txt", false, "Images have to be named *.(png|tif|tiff|jpg|jpeg|xpm|bmp|ico)");
    row("page", "a.html#part", true);
    row("script", "a.js", true);
    row("network", "a.script", false, "Orvane network files have to be named *.orva");
    row("definition", "a.script", true);
    row("free", "anything ü", true);
}

void TestORVATreeValidator::values()
{
    QFETCH(QString, tag);
    QFETCH(QString, value);
    QFETCH(bool, valid);
    QFETCH(QString, message);
    const ORVATreePtr window = new ORVATree("Window");
    window->addTree(tag, value);
    QVERIFY(_validator->validate(window, false, false));
    QCOMPARE(window->getChild(0)->isValid(), valid);
    const QStringList messages = _log->take();
    QCOMPARE(messages.size(), message.isEmpty() ? 0 : 1);
    QVERIFY2(messages.join("").contains(message), qPrintable(messages.join("")));
}

void TestORVATreeValidator::filesAreLookedUp()
{
    QTemporaryDir directory;
    QFile file(directory.filePath("Icon.png"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    const QString text = "Window { image = %1/Icon.png image = file://%1/icon.png image = %1/none.png"
                         "         image = http://x.png }";
    ORVATreeValidator::setFileExistsCheck(true);
    const ORVATreePtr window = validated(text.arg(directory.path()));
    ORVATreeValidator::setFileExistsCheck(false);
    QCOMPARE(_messages.size(), 2);
    QVERIFY(_messages[0].endsWith("File exists but has wrong case spelling: " + file.fileName()));
    QVERIFY(_messages[1].endsWith("File does not exist"));
    QVERIFY(window->getChild(2)->isValid());
}

void TestORVATreeValidator::groupsWithOtherRules()
{
    bool ok = false;
    ORVATreePtr window = validated("Window { any { whatever { x = 1 } box { WIDTH = 1 } } }", &ok);
    QVERIFY(ok);
    QCOMPARE(text(window), QString("Any { whatever { x = 1 } Box { width = 1 } }"));

    validated("Any { box { wrong = 1 } }", &ok);
    QVERIFY(!ok);

    window = validated("Each { Whatever { WIDTH = 1 } }", &ok);
    QVERIFY(ok);
    QCOMPARE(text(window), QString("Whatever { width = 1 }"));

    window = validated("Prototypes { MyButton { Parent = button } Other { parent = nothing } }", &ok);
    QVERIFY(!ok);
    QCOMPARE(window->getChild(0)->getName(), QString("MyButton"));
    QVERIFY(_messages[0].contains("Parent button :Validator: Unknown tag"));
    QVERIFY(_messages[1].contains("Other :unknown prototype parent"));
    validated("Prototypes { Endless = _Prototype }", &ok);
    QVERIFY(_messages[0].contains("unknown prototype parent"));
}

void TestORVATreeValidator::styleInForceAddsTags()
{
    const ORVATreePtr window =
        parse("Window { style { Prototype BigButton { parent = Button } } BigButton { WIDTH = 1 } }");
    QVERIFY(!_validator->validate(window->getChild(0), true, false));
    _log->take();
    QVERIFY(_validator->validate(window->getChild(0), false, true));
    const ORVATree* const button = window->getChild(0)->getChild(1);
    QCOMPARE(text(button), QString("width = 1"));
    QCOMPARE(button->getName(), QString("BigButton"));
    _log->take();
}

void TestORVATreeValidator::entriesDescribeTags()
{
    const ORVATreePtr box = validated("Box { }");
    const auto* const group = static_cast<ORVATreeValidatorGroupEntry*>(box->userData());
    QVERIFY(group->isGroupEntry());
    QCOMPARE(group->getODLHelpAnchor(), QString("odl_Box"));
    QCOMPARE(group->getScriptingClassName(), QString("BoxClass"));
    QCOMPARE(group->getAllowedValue(), QString("STRING"));
    const ORVATreeValEntryList children(group->getAllowedChildren());
    QCOMPARE(children.size(), 2);
    QCOMPARE(children[0]->name(), QString("Box"));
    const ORVATreeValEntryList tags(group->getAllowedSimpleTags());
    QCOMPARE(tags.first()->name(), QString("Name"));

    const ORVATreeValidatorTagEntry* const color = group->getAllowedSimpleTags().value("color");
    QCOMPARE(color->getODLHelpAnchor(), QString("odl_Common_color"));
    QCOMPARE(color->getAllowedValue(), QString("enum"));
    QStringList colors = color->valueValidator()->possibleValues();
    colors.sort();
    QCOMPARE(colors, (QStringList{"Blue", "Green", "Red"}));
    QCOMPARE(
        group->getAllowedSimpleTags().value("script")->valueValidator()->possibleFileExtensions(),
        (QStringList{"py", "js"}));
    QVERIFY(!group->getAllowedSimpleTags().value("free")->valueValidator());

    // An alias group shows the help of the group it allows.
    const ORVATreePtr push = validated("push { }");
    QCOMPARE(static_cast<ORVATreeValidatorGroupEntry*>(push->userData())->getODLHelpAnchor(), QString("odl_Common"));
}

void TestORVATreeValidator::definitionErrorsAreReported()
{
    const ORVATreeValidator validator(parse("Group A { allow = B allow = None allowChildren { No = 1 } }\n"
                                            "Group B { allow = A allowTags { x = enum } }\n"
                                            "Group C { allow = D allow = B }\n"
                                            "Group D { allowTags { X = int } allowGroupForAnyChild = No }"));
    QStringList messages = _log->take();
    const auto takeOne = [&](const char* text) {
        const int at = messages.indexOf(QRegularExpression(".*" + QRegularExpression::escape(text) + ".*"));
        return at >= 0 && !messages.takeAt(at).isEmpty();
    };
    QVERIFY(takeOne("Validator Group allows itself"));
    QVERIFY(takeOne("allow None :Validator Group not found"));
    QVERIFY(takeOne("No 1 :Validator Group not found"));
    QVERIFY(takeOne("allowGroupForAnyChild No :Validator Group not found"));
    QVERIFY(takeOne("x enum :missing possible enum values"));
    QVERIFY(takeOne("Allowed tag overwritten"));
    QCOMPARE(messages, QStringList());
}

void TestORVATreeValidator::retiredValidatorsStay()
{
    const ORVATreePtr tree = parse("x = 1")->getChild(0);
    auto* const validator = new ORVATreeValidator(parse("Group x { }"));
    validator->validate(tree, true, false);
    ORVATreeValidator::retire(validator);
    QCOMPARE(static_cast<ORVATreeValidatorTagEntry*>(tree->userData())->name(), QString("x"));
}

QTEST_MAIN(TestORVATreeValidator)
#include "TestORVATreeValidator.moc"
