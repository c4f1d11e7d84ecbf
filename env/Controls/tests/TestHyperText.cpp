#include "FieldPanel.h"
#include "ORVAActiveLabel.h"
#include "ORVAHyperTextControl.h"
#include "ORVATextEditSearchDialog.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTextBlock>
#include <QTextLayout>

/// Texts whose links do things.
class TestHyperText : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void linksRunScripts_data();
    void linksRunScripts();
    void onlyFilesOfModulesRunScripts();
    void filesAreBrowsed();
    void filesLieInArchives();
    void elementsAreReplaced();
    void textFollowsItsField();
    void labelsHoldTheirText();
    void keywordsAreFound();

private:
    /// Clicks the first link of the text.
    static void clickLink(ORVAWidgetControl* control);
    QString value(const char* field) { return _panel->field(field)->stringValue(); }

    std::unique_ptr<FieldPanel> _panel;
};

void TestHyperText::initTestCase()
{
    _panel = std::make_unique<FieldPanel>();
    orvaPrefs->loadLibrary(QStringLiteral("ORVAQSA"));
}

void TestHyperText::clickLink(ORVAWidgetControl* control)
{
    auto* const browser = static_cast<QTextBrowser*>(control->widget());
    QTextCursor cursor(browser->document());
    while (!cursor.atEnd() && cursor.charFormat().anchorHref().isEmpty()) {
        cursor.movePosition(QTextCursor::NextCharacter);
    }
    QTest::mouseClick(browser->viewport(), Qt::LeftButton, {}, browser->cursorRect(cursor).center() + QPoint(2, 0));
}

void TestHyperText::linksRunScripts_data()
{
    QTest::addColumn<QString>("link");
    QTest::addColumn<QString>("result");
    QTest::newRow("script") << "js:ctx.field('text').value = 7 % 4 + ' A'"
                            << "3 A";
    QTest::newRow("encoded script") << "js:ctx.field('text').value%20=%20'%C3%A4'" << QStringLiteral("ä");
    QTest::newRow("command of the panel") << "usercmd:Some Command"
                                          << "got Some Command";
    QTest::newRow("tip") << "tooltip:ctx"
                         << "some words";
}

void TestHyperText::linksRunScripts()
{
    QFETCH(QString, link);
    for (const char* tag : {"HyperText", "HyperLabel"}) {
        ORVAWidgetControl* const control =
            _panel->open(QStringLiteral("%1 { name = x text = \"A <a href=\\\"%2\\\">link</a>\" command = "
                                        "\"js:ctx.field('text').value = 'got ' + arguments[0]\" }")
                             .arg(QLatin1String(tag), link));
        QVERIFY(control);
        clickLink(control);
        QTEST(value("text"), "result");
        QCOMPARE(static_cast<QTextBrowser*>(control->widget())->toPlainText(), QStringLiteral("A link"));
    }
}

void TestHyperText::onlyFilesOfModulesRunScripts()
{
    const QString page = QStringLiteral("<a href=\"js:ctx.field('text').value = 'ran'\">link</a>");
    QTemporaryDir modules;
    QTemporaryDir elsewhere;
    orvaPrefs->setVariable(QStringLiteral("UserModulePath"), modules.path());
    for (const QTemporaryDir* folder : {&elsewhere, &modules}) {
        const QString path = folder->filePath(QStringLiteral("page.html"));
        QFile file(path);
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(page.toUtf8());
        file.close();
        ORVAWidgetControl* const control =
            _panel->open(QStringLiteral("HyperText { name = x textFile = \"%1\" }").arg(path));
        QVERIFY(control);
        clickLink(control);
        const bool isTrusted = folder == &modules;
        QCOMPARE(value("text"), isTrusted ? QStringLiteral("ran") : QStringLiteral("some words"));
        // A text that the panel sets afterwards is its own.
        auto* const text = static_cast<ORVAHyperTextControl*>(control);
        text->setText(QString(page).replace(QStringLiteral("ran"), QStringLiteral("own")));
        clickLink(control);
        QCOMPARE(value("text"), QStringLiteral("own"));
    }
}

void TestHyperText::filesAreBrowsed()
{
    QTemporaryDir folder;
    for (const char* name : {"one", "two"}) {
        QFile file(folder.filePath(QLatin1String(name) + QStringLiteral(".html")));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(QByteArray("<p>Page ") + name + "</p><a href='two.html'>next</a>");
    }
    auto* const control = static_cast<ORVAHyperTextControl*>(_panel->open(QStringLiteral("HyperText { name = x }")));
    QVERIFY(control);
    control->setTextFile(folder.filePath(QStringLiteral("one.html")));
    clickLink(control);
    QCOMPARE(control->document()->firstBlock().text(), QStringLiteral("Page two"));
    control->backward();
    QCOMPARE(control->document()->firstBlock().text(), QStringLiteral("Page one"));
    control->forward();
    QCOMPARE(control->document()->firstBlock().text(), QStringLiteral("Page two"));

    QFile written(folder.filePath(QStringLiteral("two.html")));
    QVERIFY(written.open(QIODevice::WriteOnly));
    written.write("<p>Page written anew</p>" + QByteArray("<p>more</p>").repeated(200) + "<a name='end'>end</a>");
    written.close();
    control->setTextFile(written.fileName() + QStringLiteral("#end"));
    QCOMPARE(control->document()->firstBlock().text(), QStringLiteral("Page written anew"));
    QVERIFY(static_cast<QTextBrowser*>(control->widget())->verticalScrollBar()->value() > 0);
    control->backward();
    control->backward();
    QCOMPARE(control->document()->firstBlock().text(), QStringLiteral("Page one"));
}

void TestHyperText::filesLieInArchives()
{
    const QTemporaryDir folder;
    QProcess python;
    python.start(
        QStringLiteral("/usr/bin/python3"), {QStringLiteral("-c"), QStringLiteral(R"(
import sys, zipfile
with zipfile.ZipFile(sys.argv[1], "w") as archive:
    archive.writestr("Pack/page.html", "<p>Größe <img src='dot.ppm'></p>")
    archive.writestr("Pack/dot.ppm", "P3 7 5 255" + 105 * " 9"))"),
                                             folder.filePath(QStringLiteral("Pack.zip"))});
    QVERIFY(python.waitForFinished() && python.exitCode() == 0);
    QVERIFY(orvaPrefs->addZipFileForPath(folder.filePath(QStringLiteral("Pack"))));
    auto* const control = static_cast<ORVAHyperTextControl*>(
        _panel->open(QStringLiteral("HyperText { name = x textFile = \"%1/Pack/page.html\" }").arg(folder.path())));
    QVERIFY(control);
    QVERIFY(control->document()->toPlainText().startsWith(QStringLiteral("Größe")));
    const QVariant picture =
        control->document()->resource(QTextDocument::ImageResource, QUrl(QStringLiteral("dot.ppm")));
    QCOMPARE(picture.value<QPixmap>().size(), QSize(7, 5));
}

void TestHyperText::elementsAreReplaced()
{
    auto* const control = static_cast<ORVAHyperTextControl*>(
        _panel->open(QStringLiteral("HyperText { name = x text = \"<i>a</i> <b>one</b> <b>t\nwo</b>\" }")));
    QVERIFY(control);
    control->appendText(QStringLiteral("more"));
    QCOMPARE(control->document()->toPlainText(), QStringLiteral("a one t wo\nmore"));
    control->replaceText(QStringLiteral("x"), QStringLiteral("u"));
    QCOMPARE(control->document()->toPlainText(), QStringLiteral("a one t wo\nmore"));
    control->replaceText(QStringLiteral("x"), QStringLiteral("b"));
    QCOMPARE(control->document()->toPlainText(), QStringLiteral("a x x"));
}

void TestHyperText::textFollowsItsField()
{
    auto* const control = static_cast<ORVAHyperTextControl*>(
        _panel->open(QStringLiteral("HyperText { name = x text = old textField = text }")));
    QVERIFY(control);
    QCOMPARE(control->document()->toPlainText(), QStringLiteral("some words"));
    _panel->field("text")->setStringValue(QStringLiteral("<b>new</b>"));
    QCOMPARE(control->document()->toPlainText(), QStringLiteral("new"));
}

void TestHyperText::labelsHoldTheirText()
{
    auto* const control = static_cast<ORVAHyperTextControl*>(_panel->open(
        QStringLiteral("HyperLabel { name = x text = \"%1\" }").arg(QStringLiteral("several words ").repeated(20))));
    QVERIFY(control);
    const auto* const label = static_cast<ORVAActiveLabel*>(control->widget());
    QVERIFY(label->minimumSizeHint().width() <= 400);
    QVERIFY(control->document()->firstBlock().layout()->lineCount() > 2);
    QVERIFY(control->document()->size().height() <= label->viewport()->height());
    const int height = label->minimumSizeHint().height();
    control->setText(QStringLiteral("short"));
    QVERIFY(label->minimumSizeHint().height() < height);
}

void TestHyperText::keywordsAreFound()
{
    auto* const control = static_cast<ORVAHyperTextControl*>(
        _panel->open(QStringLiteral("HyperText { name = x text = \"one Two one twofold\" }")));
    QVERIFY(control);
    auto* const browser = static_cast<QTextBrowser*>(control->widget());
    browser->setFocus();
    QTest::keyClick(browser, Qt::Key_F, Qt::ControlModifier);
    QWidget* dialog = nullptr;
    QTRY_VERIFY((dialog = QApplication::activeWindow()) && qobject_cast<ORVATextEditSearchDialog*>(dialog));
    QTest::keyClicks(dialog->findChild<QLineEdit*>(), QStringLiteral("two"));
    const auto places = [browser](QWidget* pressed, Qt::Key key) {
        QString found;
        for (int i = 0; i < 3; ++i) {
            QTest::keyClick(pressed, key);
            found += QString::number(browser->textCursor().selectionStart()) + QLatin1Char(' ');
        }
        return found;
    };
    QCOMPARE(places(dialog->findChild<QLineEdit*>(), Qt::Key_Return), QStringLiteral("4 12 4 "));
    QCOMPARE(places(dialog->findChildren<QPushButton*>().constFirst(), Qt::Key_Space), QStringLiteral("12 4 12 "));
    dialog->findChildren<QCheckBox*>().constLast()->click();
    QCOMPARE(places(dialog->findChild<QLineEdit*>(), Qt::Key_Return), QStringLiteral("4 4 4 "));
    _panel->close();
    QTRY_VERIFY(!_panel->window());
    QTest::keyClick(dialog->findChild<QLineEdit*>(), Qt::Key_Return);
    dialog->close();
}

QTEST_MAIN(TestHyperText)
#include "TestHyperText.moc"
