#include "ORVAODLParser.h"
#include "ORVAStyle.h"
#include "PreferencesEnvironment.h"

#include <QApplication>
#include <QtTest>

class TestORVAStyle : public QObject
{
    Q_OBJECT

private slots:
    void init() { _environment = std::make_unique<PreferencesEnvironment>(); }
    void cleanup()
    {
        _parser.reset();
        _environment.reset();
    }

    void stylesBuildOnEachOther()
    {
        define(R"(
            DefineStyle warm {
                derive = base
                colors { bg = #ff0000  buttonText = own  boxText = blue }
                disabledColors { foreground = #111111 }
                boxFont { weight = Bold  size = 0 }
            }
            DefineStyle base {
                colors { foreground = #00ff00  windowText = #0000ff }
                editFont { size = 20  italic = yes }
                Prototype BigButton { parent = Button }
            })");
        orvaPrefs->setColorForName("own", QColor(1, 2, 3));
        const ORVAStyle* warm = ORVAStyle::lookupStyle("warm", "Panel", QString());
        QVERIFY(warm);
        const QPalette& palette = warm->defaultPalette();
        QCOMPARE(palette.color(QPalette::Inactive, QPalette::Window), QColor("#ff0000"));
        QCOMPARE(palette.color(QPalette::Active, QPalette::ButtonText), QColor(1, 2, 3));
        QCOMPARE(palette.color(QPalette::Active, QPalette::Text), QColor("#00ff00"));
        QCOMPARE(palette.color(QPalette::Active, QPalette::WindowText), QColor("#0000ff"));
        QCOMPARE(palette.color(QPalette::Disabled, QPalette::WindowText), QColor("#111111"));
        QCOMPARE(warm->boxPalette().color(QPalette::Active, QPalette::Text), QColor("blue"));
        QVERIFY(warm->lookupPrototype("BigButton"));
        QVERIFY(warm->editFont(1).italic());
        QCOMPARE(warm->editFont(1.5).pointSize(), 30);
        QCOMPARE(warm->editFont(0.1f).pointSize(), orvaPrefs->globalFontMinSize());
        QVERIFY(warm->boxFont(1).bold());
        QCOMPARE(_environment->reported("size must be a positive integer"), 1);
    }

    void widgetsWithinOthersHaveTheWholeStyle()
    {
        define(R"(
            DefineStyle plain { colors { } }
            DefineStyle dark { colors { bg = black  fg = white } disabledColors { fg = gray } }
            DefineStyle titled { derive = dark  colors { tabText = red }  boxFont { weight = bold } })");
        const auto styled = [](const char* name) { return ORVAStyle::lookupStyle(name, "Panel", QString()); };
        QWidget outer;
        QWidget inner(&outer);
        outer.setPalette(styled("dark")->defaultPalette());
        inner.setPalette(styled("plain")->defaultPalette());
        for (const QPalette::ColorRole role : {QPalette::Window, QPalette::WindowText, QPalette::Text}) {
            QCOMPARE(inner.palette().color(role), QApplication::palette().color(role));
        }

        outer.setFont(styled("titled")->boxFont(1));
        inner.setFont(styled("titled")->titleFont(1));
        QVERIFY(outer.font().bold() && !inner.font().bold());

        // Titles look like other texts unless the style says otherwise.
        QCOMPARE(styled("dark")->boxPalette().color(QPalette::Active, QPalette::WindowText), QColor("white"));
        QCOMPARE(styled("dark")->tabPalette().color(QPalette::Disabled, QPalette::WindowText), QColor("gray"));
        QCOMPARE(styled("titled")->tabPalette().color(QPalette::Active, QPalette::WindowText), QColor("red"));
        QCOMPARE(styled("titled")->boxPalette().color(QPalette::Active, QPalette::WindowText), QColor("white"));
    }

    void stylesThatDeriveFromEachOtherAreRefused()
    {
        define(R"(
            DefineStyle a { derive = b  colors { bg = #010101 } }
            DefineStyle b { derive = c  colors { fg = #020202 } }
            DefineStyle c { derive = a }
            DefineStyle self { derive = self }
            DefineStyle Other.loop { derive = loop })");
        const ORVAStyle* style = ORVAStyle::lookupStyle("a", "Panel", QString());
        QVERIFY(style && ORVAStyle::lookupStyle("self", "Panel", QString()));
        QVERIFY(ORVAStyle::lookupStyle("loop", "Panel", "Other"));
        QCOMPARE(_environment->reported("can't derive style from itself"), 3);
        QCOMPARE(style->defaultPalette().color(QPalette::Window), QColor("#010101"));
        QCOMPARE(style->defaultPalette().color(QPalette::Text), QColor("#020202"));
    }

    void referenceLeavesTheDefinitionInPlace()
    {
        define("DefineStyle known { colors { bg = #123456 } }");
        ORVATree reference("DefineStyle", "known");
        ORVAStyle* style = ORVAStyle::addStyle(&reference, "Panel", QString());
        QVERIFY(style);
        QCOMPARE(style->defaultPalette().color(QPalette::Window), QColor("#123456"));
        QCOMPARE(ORVAStyle::lookupStyle("known", "Panel", QString()), style);
    }

    void styleInUseOutlivesItsDefinition()
    {
        define("DefineStyle kept { Prototype Big { parent = Button } }");
        const ORVASmartPtr<ORVAStyle> style = ORVAStyle::lookupStyle("kept", "Panel", QString());
        ORVAStyle::clear();
        define("DefineStyle kept { Prototype Small { parent = Label } }");
        QCOMPARE(style->lookupPrototype("Big")->getValue(), QString("Big"));
    }

    void stackHoldsItsStyles()
    {
        QCOMPARE(ORVAStyle::top(), ORVAStyle::top());
        QCOMPARE(_environment->reported("missing default style"), 1);

        define("DefineStyle light { colors { bg = white } }  DefineStyle default { colors { bg = black } }");
        ORVAStyle::pushDefault("Panel", QString());
        ORVAStyle* light = ORVAStyle::createStyle(_parser->getTree()->getChild(0), "Panel", QString(), true);
        const QPointer<ORVAStyle> watched = light;
        ORVAStyle::push(light);
        QCOMPARE(ORVAStyle::top(), light);
        ORVAStyle::pop();
        QVERIFY(!watched);
        QCOMPARE(ORVAStyle::top()->defaultPalette().color(QPalette::Window), QColor("black"));
        ORVAStyle::pop();
        ORVAStyle::pop();
        QCOMPARE(ORVAStyle::stackSize(), 0);
    }

private:
    void define(const QString& text)
    {
        _parser = std::make_unique<ORVAODLParser>();
        QVERIFY(_parser->parseORVAODLString(text));
        for (ORVATree* style : _parser->getTree()->children()) {
            ORVAStyle::registerStyle(style);
        }
    }

    std::unique_ptr<PreferencesEnvironment> _environment;
    std::unique_ptr<ORVAODLParser> _parser;
};

QTEST_MAIN(TestORVAStyle)
#include "TestORVAStyle.moc"
