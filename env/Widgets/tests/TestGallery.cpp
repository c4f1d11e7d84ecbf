#include "ActiveWindow.h"
#include "ORVAColorEditButton.h"
#include "ORVAIncrementalFindTool.h"
#include "ORVAMoviePlayerWidget.h"
#include "ORVASplashScreen.h"
#include "ORVATabbedWorkspace.h"
#include "Q3CheckListItem.h"
#include "Q3IconView.h"
#include "Q3ListBox.h"
#include "RealUser.h"
#include "WidgetGallery.h"

#include <QClipboard>
#include <QColorDialog>
#include <QDrag>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScreen>
#include <QScrollBar>
#include <QSplitter>
#include <QTabWidget>
#include <QTextEdit>
#include <QToolButton>
#include <QtTest>
#include <QWindow>

/// The gallery under the X server's mouse and keys. With ORVANE_PICTURES set, it leaves pictures in that folder.
class TestGallery : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanup();
    void cleanupTestCase() { _gallery.reset(); }
    void linksTellTheirListeners();
    void typingFindsText();
    void consoleHasItsMenu();
    void tabsLeadToTheirWindows();
    void slidersFollowTheMouse();
    void coloursArePickedAndDragged();
    void listsAreClickedAndEdited();
    void movieIsPlayedWithItsButtons();
    void programAndDialogAnswer();
    void splashScreenShowsItsProgress();

private:
    template <class Widget = QWidget> Widget* widget(const char* name) { return _gallery->findChild<Widget*>(name); }
    bool openPage(int index);
    static QPoint placeOf(const QTextEdit* edit, const QString& word);
    /// As the X server shows it.
    static QColor colorAt(const QWidget* widget, const QPoint& position);
    /// The first move starts the drag; the drop needs a further one.
    void dragAndDrop(QWidget* source, const QPoint& from, QWidget* target, const QPoint& to);

    std::unique_ptr<WidgetGallery> _gallery;
    RealUser _user;
};

void TestGallery::initTestCase()
{
    QApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QApplication::setStyle("Windows");
    _gallery = std::make_unique<WidgetGallery>();
    _gallery->move(0, 0);
    _gallery->show();
    QVERIFY(QTest::qWaitForWindowExposed(_gallery.get()));
}

void TestGallery::cleanup()
{
    if (const QString folder = qEnvironmentVariable("ORVANE_PICTURES"); !folder.isEmpty()) {
        QTest::qWait(200);
        const QPixmap picture = _gallery->screen()->grabWindow(0);
        const qreal ratio = _gallery->devicePixelRatioF();
        const bool hasSplash = _gallery->findChild<ORVASplashScreen*>()->isVisible();
        (hasSplash ? picture : picture.copy(QRect(QPoint(), _gallery->size() * ratio)))
            .save(QString("%1/%2-%3x.png").arg(folder, QTest::currentTestFunction()).arg(ratio));
    }
}

bool TestGallery::openPage(int index)
{
    const QTabBar* const bar = _gallery->pages()->tabBar();
    return becomesActive(_gallery.get()) &&
           _user.click(bar, bar->tabRect(index).center()).then([=] { return bar->currentIndex() == index; }).play();
}

QPoint TestGallery::placeOf(const QTextEdit* edit, const QString& word)
{
    QTextCursor cursor = edit->document()->find(word);
    cursor.setPosition(cursor.selectionStart() + word.size() / 2);
    return edit->cursorRect(cursor).center();
}

QColor TestGallery::colorAt(const QWidget* widget, const QPoint& position)
{
    const QPoint pixel = widget->mapToGlobal(position) * widget->devicePixelRatioF();
    return widget->screen()->grabWindow(0).toImage().pixelColor(pixel);
}

void TestGallery::dragAndDrop(QWidget* source, const QPoint& from, QWidget* target, const QPoint& to)
{
    _user.moveTo(source, from).press().moveTo(source, from + QPoint(0, 15));
    _user.then([source] { return source->findChild<QDrag*>(); });
    _user.moveTo(target, to - QPoint(2, 0)).moveTo(target, to).release();
}

void TestGallery::linksTellTheirListeners()
{
    QVERIFY(openPage(0));
    const auto* const label = widget<QTextEdit>("label");
    QVERIFY(_user.click(label->viewport(), placeOf(label, "command")).play());
    QTRY_COMPARE(_gallery->lastTold(), "command reload");

    const auto* const browser = widget<QTextEdit>("browser");
    QScrollBar* const bar = browser->verticalScrollBar();
    QVERIFY(_user.click(browser->viewport(), placeOf(browser, "end")).play());
    QTRY_VERIFY(bar->value() > 0);
    // A jump within the text leaves its links working.
    bar->setValue(0);
    QVERIFY(_user.click(browser->viewport(), placeOf(browser, "scripts")).play());
    QTRY_COMPARE(_gallery->lastTold(), "script print(1)");
}

void TestGallery::typingFindsText()
{
    QVERIFY(openPage(0));
    const auto* const browser = widget<QTextEdit>("browser");
    const QLineEdit* const field = widget<ORVAIncrementalFindTool>("find")->lineEdit();
    const QPoint behindText(field->width() - 10, field->height() / 2);
    QVERIFY(_user.click(field).type("slice 25x").play());
    QTRY_COMPARE(colorAt(field, behindText), QColor(255, 102, 102));
    QVERIFY(_user.key("BackSpace").key("Return").play());
    QTRY_COMPARE(colorAt(field, behindText), QColor(Qt::white));
    QCOMPARE(browser->textCursor().selectedText(), "Slice 25");
    QVERIFY(browser->viewport()->rect().contains(browser->cursorRect()));
    QVERIFY(_user.key("Escape").play());
    QTRY_VERIFY(browser->hasFocus());
}

void TestGallery::consoleHasItsMenu()
{
    QVERIFY(openPage(0));
    const auto* const console = widget<QTextEdit>("console");
    const auto menuIsOpen = [] { return QApplication::activePopupWidget(); };
    QVERIFY(_user.click(console->viewport(), {300, 100}, 3).then(menuIsOpen).key("a").play());
    QTRY_VERIFY(QGuiApplication::clipboard()->text().contains("gaps between its slices"));
    QVERIFY(_user.key("ctrl+plus").then(menuIsOpen).key("l").play());
    QTRY_VERIFY(console->document()->isEmpty());
}

void TestGallery::tabsLeadToTheirWindows()
{
    QVERIFY(openPage(1));
    const auto* const workspace = widget<ORVATabbedWorkspace>("workspace");
    QTabBar* const bar = workspace->tabBar();
    const auto tab = [bar](int index) { return bar->tabRect(index).center(); };
    const auto titles = [bar] {
        QStringList texts;
        for (int i = 0; i < bar->count(); ++i) {
            texts += bar->tabText(i);
        }
        return texts.join('|');
    };
    QCOMPARE(titles(), "Liver|Lung|A title tha...|Untitled");
    dragAndDrop(bar, bar->tabRect(0).topRight() + QPoint(-5, 8), bar, tab(2));
    QVERIFY(_user.play());
    QTRY_COMPARE(titles(), "Lung|A title tha...|Liver|Untitled");
    QTRY_COMPARE(_gallery->lastTold(), "window Liver");

    QVERIFY(_user.click(bar, tab(0)).then([this] { return _gallery->lastTold() == "window Lung"; }).type("Hi ").play());
    QTRY_VERIFY(static_cast<QTextEdit*>(workspace->activeWindow())->toPlainText().startsWith("Hi "));
    QVERIFY(_user.click(bar, tab(3), 2).play());
    QTRY_COMPARE(titles(), "Lung|A title tha...|Liver");
    QVERIFY(_user.click(workspace->findChild<QAbstractButton*>({}, Qt::FindDirectChildrenOnly)).play());
    QTRY_COMPARE(titles(), "A title tha...|Liver");
    QCOMPARE(bar->tabToolTip(bar->currentIndex()), workspace->activeWindow()->windowTitle());
}

void TestGallery::slidersFollowTheMouse()
{
    QVERIFY(openPage(2));
    const QWidget* const slider = widget("interval");
    const auto across = [slider](int value) { return QPoint(4 + (slider->width() - 22) * value / 100, 8); };
    QVERIFY(
        _user.command({"keydown", "shift"}).drag(slider, across(20), across(10)).command({"keyup", "shift"}).play());
    QTRY_COMPARE(_gallery->lastTold(), "interval 10 70");
    const QWidget* const upright = widget("upright");
    QVERIFY(_user.drag(upright, {8, upright->height() * 4 / 10}, {8, upright->height()}).play());
    QTRY_COMPARE(_gallery->lastTold(), "interval 60 100");

    const auto* const wheel = widget<QAbstractSlider>("wheel");
    const QPoint middle = wheel->rect().center();
    QVERIFY(_user.drag(wheel, middle, middle + QPoint(wheel->width() / 2, 0)).play());
    // Half the wheel is one radian of the turn that covers 1000.
    QTRY_VERIFY(!wheel->isSliderDown() && qAbs(wheel->value() - 159) <= 1);
    const int turned = wheel->value();
    QVERIFY(_user.key("Left").play());
    QTRY_COMPARE(wheel->value(), turned - 10);
}

void TestGallery::coloursArePickedAndDragged()
{
    QVERIFY(openPage(2));
    auto* const color = widget<ORVAColorEditButton>("color");
    auto* const other = widget<ORVAColorEditButton>("otherColor");
    // Cyan lies on the left of the ring.
    const QWidget* const triangle = widget("triangle");
    QVERIFY(_user.click(triangle, QPoint(triangle->width() / 2 - triangle->height() * 45 / 100, triangle->height() / 2))
                .play());
    QTRY_VERIFY(qAbs(color->color().hue() - 180) <= 2);
    const QRgb picked = color->color().rgb();

    dragAndDrop(color, color->rect().center(), other, other->rect().center());
    QVERIFY(_user.play());
    QTRY_COMPARE(colorAt(other, other->rect().center()).rgb(), picked);

    const QSignalSpy changes(other, &ORVAColorEditButton::colorChanged);
    const QPoint middle = other->rect().center();
    _user.drag(other, middle, middle + QPoint(2, 2)); // the hand moves a little
    _user.then([] { return qobject_cast<QColorDialog*>(QApplication::activeModalWidget()); });
    _user.then([] { return QApplication::activeModalWidget()->close(); });
    QVERIFY(_user.play());
    QCOMPARE(changes.size(), 0);
    QCOMPARE(other->color().rgb(), picked);
}

void TestGallery::listsAreClickedAndEdited()
{
    QVERIFY(openPage(3));
    const auto* const rich = widget<Q3ListView>("rich");
    const QRect series = rich->itemRect(rich->firstChild()->firstChild());
    QVERIFY(_user.click(rich->viewport(), series.center()).play());
    QTRY_COMPARE(
        colorAt(rich->viewport(), {rich->columnWidth(0) - 3, series.top() + 2}), rich->palette().highlight().color());
    QCOMPARE(colorAt(rich->viewport(), series.topRight() + QPoint(-3, 2)), rich->palette().base().color());

    const auto* const striped = widget<Q3ListView>("striped");
    const auto colorOfLine = [striped](int line) {
        return colorAt(striped->viewport(), {striped->viewport()->width() - 3, line * striped->plainRowHeight() + 3});
    };
    QVERIFY(_user.click(striped->viewport(), {20, 3}).key("Down").key("Down").key("F2").play());
    QVERIFY(_user.then([] { return qobject_cast<QLineEdit*>(QApplication::focusWidget()); })
                .type("Gauss")
                .key("Return")
                .play());
    QTRY_COMPARE(_gallery->lastTold(), "renamed Gauss");
    QTRY_COMPARE(colorOfLine(2), QColor(230, 230, 230));
    QCOMPARE(colorOfLine(0), QColor(250, 248, 235));
    QCOMPARE(colorOfLine(1), QColor(Qt::white));

    const auto* const checks = widget<Q3ListView>("checks");
    QVERIFY(_user.click(checks->viewport(), {9, 8}).play());
    QTRY_VERIFY(static_cast<Q3CheckListItem*>(checks->firstChild())->isOn());
    QVERIFY(_user.click(widget<Q3ListBox>("listBox")->viewport(), {20, 5}).key("Down").key("Return").play());
    QTRY_COMPARE(_gallery->lastTold(), "selected Lung");
    const auto* const icons = widget<Q3IconView>("icons");
    QVERIFY(_user.click(icons->viewport(), icons->visualItemRect(icons->lastItem()).center()).play());
    QTRY_COMPARE(_gallery->lastTold(), "icon Show all");

    const int width = rich->width();
    const QPoint handle = widget<QSplitter>("splitter")->handle(1)->geometry().center();
    QVERIFY(_user.drag(widget("splitter"), handle, handle + QPoint(30, 0)).play());
    QTRY_COMPARE(rich->width(), width + 30);
}

void TestGallery::movieIsPlayedWithItsButtons()
{
    QVERIFY(openPage(4));
    auto* const player = widget<ORVAMoviePlayerWidget>("player");
    player->setLoop(true);
    const QWidget* const picture = player->findChild<QFrame*>();
    const auto ballIsAt = [picture](int x) {
        return colorAt(picture, {picture->width() * x / 320, picture->height() / 2}).red() > 200;
    };
    QTRY_VERIFY(ballIsAt(40));
    const QList<QToolButton*> buttons = player->findChildren<QToolButton*>();
    QVERIFY(_user.click(buttons[0]).then([&] { return !ballIsAt(40); }).click(buttons[1]).play());
    QTRY_COMPARE(player->currentPosition(), 0.0);

    const QWidget* const slider = player->findChild<QSlider*>();
    QVERIFY(_user.drag(slider, {4, slider->height() / 2}, {slider->width() + 20, slider->height() / 2}).play());
    QTRY_VERIFY(ballIsAt(277));
    QCOMPARE(player->currentPosition(), 3.95);
}

void TestGallery::programAndDialogAnswer()
{
    QVERIFY(openPage(5));
    QVERIFY(_user.click(widget("run")).play());
    const auto* const output = widget("process")->findChild<QPlainTextEdit*>();
    QTRY_VERIFY(output->toPlainText().endsWith("exit code 3"));
    QVERIFY(output->toPlainText().contains("apple\npear\n"));

    _user.click(widget("ask")).then([] {
        QWidget* const dialog = QApplication::activeModalWidget();
        if (dialog) {
            dialog->activateWindow();
        }
        return dialog && QApplication::activeWindow() == dialog;
    });
    QVERIFY(_user.type("two").key("Return").type("lines").key("alt+o").play());
    QTRY_COMPARE(_gallery->lastTold(), "text two lines");
}

void TestGallery::splashScreenShowsItsProgress()
{
    QVERIFY(openPage(5));
    auto* const splash = _gallery->findChild<ORVASplashScreen*>();
    QVERIFY(_user.click(widget("splash"))
                .then([splash] { return splash->windowHandle() && splash->windowHandle()->isExposed(); })
                .play());
    QVERIFY((splash->geometry().center() - splash->screen()->geometry().center()).manhattanLength() <= 2);
    const QPoint endOfBar(splash->width() - 38, splash->height() - 16);
    // No event loop runs between a message and the look at the screen.
    splash->showMessage("Ready.", 1);
    QCOMPARE(colorAt(splash, endOfBar), QColor(32, 54, 73));
    splash->showMessage("Parsing files...", 0.5);
    QVERIFY(colorAt(splash, endOfBar) != QColor(32, 54, 73));
}

QTEST_MAIN(TestGallery)
#include "TestGallery.moc"
