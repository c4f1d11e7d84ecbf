#include "FieldPanel.h"
#include "ORVAImageControl.h"
#include "ORVAImageView.h"
#include "QtColorTriangle.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>

/// Controls that show a field's value among others or as a picture.
class TestFieldChoices : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { _panel = std::make_unique<FieldPanel>(); }
    void buttonBarsOfferValues_data();
    void buttonBarsOfferValues();
    void buttonBarsWriteOnce_data();
    void buttonBarsWriteOnce();
    void triangleEditsTheColor();
    void progressIsShown_data();
    void progressIsShown();
    void picturesHaveTheirSize_data();
    void picturesHaveTheirSize();
    void badFieldsAreReported_data();
    void badFieldsAreReported();

private:
    /// The texts of the buttons, a "/" between rows, the checked ones in brackets.
    static QString shownBy(QWidget* bar);

    std::unique_ptr<FieldPanel> _panel;
};

QString TestFieldChoices::shownBy(QWidget* bar)
{
    if (auto* const box = qobject_cast<QComboBox*>(bar)) {
        QStringList texts;
        for (int i = 0; i < box->count(); ++i) {
            texts.append(i == box->currentIndex() ? QStringLiteral("[%1]").arg(box->itemText(i)) : box->itemText(i));
        }
        return texts.join(QLatin1Char(' '));
    }
    QStringList rows;
    auto* const grid = static_cast<QGridLayout*>(bar->layout());
    for (int row = 0; row < grid->rowCount(); ++row) {
        QStringList texts;
        for (int column = 0; column < grid->columnCount(); ++column) {
            if (QLayoutItem* item = grid->itemAtPosition(row, column)) {
                auto* const button = static_cast<QAbstractButton*>(item->widget());
                texts.append(button->isChecked() ? QStringLiteral("[%1]").arg(button->text()) : button->text());
            }
        }
        rows.append(texts.join(QLatin1Char(' ')));
    }
    return rows.join(QLatin1Char('/'));
}

void TestFieldChoices::buttonBarsOfferValues_data()
{
    QTest::addColumn<QString>("tags");
    QTest::addColumn<QString>("shown");

    const auto numbers = [](const char* more) {
        return QStringLiteral("ButtonBar count { name = x %1 items { item 1 { title = One } item two {} skipped {} "
                              "item 12 { title = Dozen } item 4 {} item 8 {} item 16 {} } }")
            .arg(QLatin1String(more));
    };
    QTest::newRow("one row by default") << numbers("") << "One [Dozen] 4 8 16";
    QTest::newRow("strips") << numbers("strips = 2") << "One [Dozen] 4/8 16";
    QTest::newRow("columns") << numbers("strips = 1 direction = vertical") << "One 4 16/[Dozen] 8";
    QTest::newRow("names only") << numbers("enumAutoFormat = no") << "1 [12] 4 8 16";
    QTest::newRow("internals") << numbers("showItemInternals = yes") << "One:1 [Dozen:12] 4:4 8:8 16:16";
    QTest::newRow("combo box") << numbers("show = one") << "One [Dozen] 4 8 16";
    QTest::newRow("no item has the value") << "ButtonBar free { name = x items { item 1 {} item 2 {} } }"
                                           << "1 2";
    QTest::newRow("enum") << "ButtonBar mode { name = x }"
                          << "[nearest] Smooth Smooth";
    QTest::newRow("some enum items") << "ButtonBar mode { name = x show = radio items { item other {} item none {} "
                                        "item nearest { title = Close } } }"
                                     << "Smooth [Close]";
}

void TestFieldChoices::buttonBarsOfferValues()
{
    QFETCH(QString, tags);
    ORVAWidgetControl* const control = _panel->open(tags);
    QVERIFY(control);
    QTEST(shownBy(control->widget()), "shown");
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
}

void TestFieldChoices::buttonBarsWriteOnce_data()
{
    QTest::addColumn<QString>("show");
    for (const char* show : {"buttons", "radio", "toolbuttons", "one"}) {
        QTest::newRow(show) << show;
    }
}

void TestFieldChoices::buttonBarsWriteOnce()
{
    QFETCH(QString, show);
    const bool isBox = show == QLatin1String("one");
    for (const char* field : {"mode", "count"}) {
        const bool isEnum = qstrcmp(field, "mode") == 0;
        const QString items =
            isEnum ? QString() : QStringLiteral("items { item 12 {} item 3 { accel = \"Alt+T\" } item 5 {} }");
        ORVAWidgetControl* const control =
            _panel->open(QStringLiteral("ButtonBar %1 { name = x show = %2 %3 } LineEdit text { name = y }")
                             .arg(QLatin1String(field), show, items));
        QVERIFY(control);
        const Arrivals arrivals(_panel->field(field));
        const QString second = isEnum ? QStringLiteral("user linear") : QStringLiteral("user 3");
        if (isBox) {
            auto* const line = FieldPanel::part<QLineEdit>(_panel->control("y"));
            line->setFocus();
            QTest::keyClicks(line, QStringLiteral("typed"));
            QTest::keyClick(control->widget(), Qt::Key_Down); // as the wheel does, the keyboard being elsewhere
            QCOMPARE(arrivals.text(), second);
            QCOMPARE(_panel->field("text")->stringValue(), line->text());
            continue;
        }
        const auto buttons = control->widget()->findChildren<QAbstractButton*>();
        QTest::mouseClick(buttons[1], Qt::LeftButton, {}, {8, 8});
        QCOMPARE(arrivals.text(), second);
        // The value's own button stays down and tells observers again.
        QTest::mouseClick(buttons[1], Qt::LeftButton, {}, {8, 8});
        QCOMPARE(arrivals.text(), second + QLatin1Char('|') + second);
        // A press that leaves the button is taken back.
        QTest::mousePress(buttons[0], Qt::LeftButton, {}, {8, 8});
        QTest::mouseMove(buttons[0], {8, 300});
        QTest::mouseRelease(buttons[0], Qt::LeftButton, {}, {8, 300});
        QCOMPARE(arrivals.count(), 2);
        QVERIFY(!buttons[0]->isChecked() && buttons[1]->isChecked() && !buttons[2]->isChecked());
        _panel->field(field)->setStringValue(isEnum ? QStringLiteral("other") : QStringLiteral("5"));
        QVERIFY(!buttons[1]->isChecked() && buttons[2]->isChecked());
    }
}

void TestFieldChoices::triangleEditsTheColor()
{
    ORVAWidgetControl* const control = _panel->open(QStringLiteral("ColorEdit color { name = x MODE = triangle }"));
    auto* const triangle = control ? qobject_cast<QtColorTriangle*>(control->widget()) : nullptr;
    QVERIFY(triangle);
    const Arrivals arrivals(_panel->field("color"));
    triangle->resize(200, 200);
    QTest::mouseClick(triangle, Qt::LeftButton, {}, {190, 100});
    QCOMPARE(triangle->color().hsvHue(), 0);
    QCOMPARE(arrivals.count(), 1);
    // To the lower left lies black; the way back to the full colour is the same red.
    const auto moveTo = [triangle](const QPointF& place) {
        QMouseEvent move(QEvent::MouseMove, place, Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(triangle, &move);
    };
    QTest::mousePress(triangle, Qt::LeftButton, {}, {100, 100});
    moveTo({0, 200});
    QCOMPARE(_panel->field("color")->stringValue(), QStringLiteral("0 0 0"));
    moveTo({199, 100});
    QTest::mouseRelease(triangle, Qt::LeftButton, {}, {199, 100});
    QCOMPARE(_panel->field("color")->stringValue(), QStringLiteral("1 0 0"));

    const int count = arrivals.count();
    _panel->field("color")->setStringValue(QStringLiteral("0 0 1"));
    QCOMPARE(triangle->color(), QColor(Qt::blue));
    QCOMPARE(arrivals.count(), count + 1);

    QVERIFY(!qobject_cast<QtColorTriangle*>(
        _panel->open(QStringLiteral("ColorEdit color { name = x mode = Triangle }"))->widget()));
}

void TestFieldChoices::progressIsShown_data()
{
    QTest::addColumn<QString>("value");
    QTest::addColumn<int>("percent");
    QTest::newRow("half") << "0.5" << 50;
    QTest::newRow("not yet all") << "0.999" << 99;
    QTest::newRow("too much") << "1.7" << 100;
    QTest::newRow("first step") << "0.01" << 1;
    QTest::newRow("rounded down in binary") << "0.29" << 29;
    QTest::newRow("nothing") << "0" << -1;
    QTest::newRow("negative") << "-3" << -1;
}

void TestFieldChoices::progressIsShown()
{
    for (const char* field : {"upper", "real"}) {
        ORVAWidgetControl* const control = _panel->open(
            QStringLiteral("ProgressBar %1 { name = x }").arg(QLatin1String(field)), ORVAModule::DefaultWindowFlags);
        QFETCH(QString, value);
        _panel->field(field)->setStringValue(value);
        QTEST(static_cast<QProgressBar*>(control->widget())->value(), "percent");
    }
}

void TestFieldChoices::picturesHaveTheirSize_data()
{
    QTest::addColumn<QString>("tags");
    QTest::addColumn<QSize>("size");
    QTest::newRow("as it is") << "image = FILE" << QSize(100, 50);
    QTest::newRow("in a larger panel") << "image = FILE scale = 1" << QSize(120, 60);
    QTest::newRow("halved") << "image = FILE scaleFactor = 0.5 scale = 1" << QSize(60, 30);
    QTest::newRow("empty") << "" << QSize(0, 0);
    QTest::newRow("not there") << "image = none.png" << QSize(0, 0);
}

void TestFieldChoices::picturesHaveTheirSize()
{
    QTemporaryDir folder;
    const QString file = folder.filePath(QStringLiteral("picture.png"));
    QImage picture(100, 50, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QVERIFY(picture.save(file));
    QFETCH(QString, tags);
    auto* const control = qobject_cast<ORVAImageControl*>(_panel->open(
        QStringLiteral("Image { name = x %1 } Label Below {}").arg(tags.replace(QStringLiteral("FILE"), file))));
    QVERIFY(control);
    QTEST(control->widget()->size(), "size");
    control->setImage(picture.scaled(70, 70));
    QCOMPARE(control->widget()->size(), QSize(70, 70) * double(control->scaleFactor()));
}

void TestFieldChoices::badFieldsAreReported_data()
{
    QTest::addColumn<QString>("tag");
    QTest::addColumn<QString>("message");
    QTest::addColumn<QString>("label");
    QTest::newRow("text in a button bar") << "ButtonBar text { name = x }"
                                          << "field must be Int or Enum field"
                                          << "";
    QTest::newRow("progress of nothing") << "ProgressBar { name = x }"
                                         << "missing field after \"ProgressBar\""
                                         << "ProgressBar: No Field";
    QTest::newRow("unknown progress") << "ProgressBar none { name = x }"
                                      << "unknown field after \"ProgressBar\""
                                      << "ProgressBar: No such Field";
    QTest::newRow("integer progress") << "ProgressBar count { name = x }"
                                      << "field is not a Float/Double Field"
                                      << "";
    QTest::newRow("text as colour") << "ColorEdit text { name = x }"
                                    << "Field is not a ORVAColorField"
                                    << "";
}

void TestFieldChoices::badFieldsAreReported()
{
    QFETCH(QString, tag);
    QFETCH(QString, message);
    const ORVAWidgetControl* const control = _panel->open(tag + QStringLiteral(" Label After {}"));
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(messages.contains(message), qPrintable(messages));
    const auto* const label = control ? qobject_cast<QLabel*>(control->widget()) : nullptr;
    QTEST(label ? label->text() : QString(), "label");
}

QTEST_MAIN(TestFieldChoices)
#include "TestFieldChoices.moc"
