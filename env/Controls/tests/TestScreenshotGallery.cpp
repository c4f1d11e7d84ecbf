/*
 * Drives a screenshot gallery over a temporary folder with mouse clicks, its context menu and the
 * dialogs that follow. A test makes pictures with shoot, makes them known with announce or a load,
 * acts through click and choose, and then compares folder lists, pixel colours and item texts. The
 * folder and the gallery are new for each test. Because cleanup requires that no message is left,
 * a test that provokes an error has to take its message itself.
 */
#include "FieldPanel.h"
#include "ORVAMoviePlayerWidget.h"
#include "ORVAScreenshotGallery.h"
#include "ORVAThumbView.h"

#include <QAbstractButton>
#include <QContextMenuEvent>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QTimer>

class TestScreenshotGallery : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { _environment = std::make_unique<PanelEnvironment>(); }
    void init();
    void cleanup();

    void showsTheShotsOfItsApplication();
    void newShotsNeverReplaceOthers();
    void aSeriesBecomesAMovie();
    void theMenuIsAboutTheSelectedShot();
    void saveAsAsksBeforeItReplaces();
    void deletesWhatWasChosen();

private:
    static constexpr int besideTheItems = -1;

    QString path(const QString& name) const { return _folder->filePath(name); }
    /// A picture or, for a name that ends in ".images", a series; with its thumbnail.
    QString shoot(const QString& name, const QColor& colour = Qt::red, const QString& comment = {});
    void announce(const QString& file) { orvaPrefs->emitGlobalScreenshotCreated(file, {}, {}, {}, {}, {}); }
    QStringList list(const QString& folder) const
    {
        return QDir(path(folder)).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    }
    void click(int row, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers modifiers = {});
    /// By the context menu of that row; each dialog that opens gets the next answer, a file name or a button's text.
    void choose(int row, const QString& entry, QStringList answers);

    std::unique_ptr<PanelEnvironment> _environment;
    // The gallery is declared after the folder it works on and so is destroyed before it; _view
    // belongs to the gallery and is stale once cleanup has run.
    std::unique_ptr<QTemporaryDir> _folder;
    std::unique_ptr<ORVAScreenshotGallery> _gallery;
    ORVAThumbView* _view = nullptr;
};

void TestScreenshotGallery::init()
{
    _folder = std::make_unique<QTemporaryDir>();
    orvaPrefs->setVariable("ScreenshotPath", path("shots"));
    _gallery = std::make_unique<ORVAScreenshotGallery>(nullptr);
    _view = _gallery->findChild<ORVAThumbView*>();
    _gallery->resize(600, 600);
    _gallery->show();
    QVERIFY(QTest::qWaitForWindowExposed(_gallery.get()));
    NetworkEnvironment::takeMessages();
}

void TestScreenshotGallery::cleanup()
{
    // Ends the gallery before the check, so that messages from its destruction count too.
    _gallery.reset();
    QCOMPARE(takeOwnMessages(), QString());
}

QString TestScreenshotGallery::shoot(const QString& name, const QColor& colour, const QString& comment)
{
    const bool isSeries = name.endsWith(".images");
    QDir().mkpath(isSeries ? path(name) : QFileInfo(path(name)).path());
    QImage image(32, 32, QImage::Format_RGB32);
    image.fill(colour);
    // A series is a folder with two pictures. The format follows the ending of the name, so for
    // ".avi" no picture is written and just the thumbnail appears.
    for (const QString& file : isSeries ? QStringList{"/image0.tif", "/image1.tif"} : QStringList{""}) {
        image.save(path(name) + file);
    }
    image.setText("Comment", comment);
    image.save(path(name) + ".thumb.png");
    return path(name);
}

void TestScreenshotGallery::click(int row, Qt::MouseButton button, Qt::KeyboardModifiers modifiers)
{
    QTest::mouseClick(_view->viewport(), button, modifiers, _view->visualItemRect(_view->item(row)).center());
}

void TestScreenshotGallery::choose(int row, const QString& entry, QStringList answers)
{
    const QPoint position = row == besideTheItems ? _view->viewport()->rect().bottomRight() - QPoint(2, 2)
                                                  : _view->visualItemRect(_view->item(row)).center();
    // The menu opens at the press, so the view sees no release.
    QTest::mousePress(_view->viewport(), Qt::RightButton, {}, position);
    // A simulated press does not bring the context menu event along, so it is sent by hand.
    QContextMenuEvent event(QContextMenuEvent::Mouse, position);
    QApplication::sendEvent(_view->viewport(), &event);
    auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    QVERIFY(menu);
    const auto actions = menu->actions();
    const auto action = std::find_if(actions.begin(), actions.end(), [&](QAction* a) { return a->text() == entry; });
    QVERIFY(action != actions.end());

    // The click on the entry may not return until its dialogs are closed, so a timer answers them
    // from within their event loops. With the answers "picture.dcm" and "No", the file dialog gets
    // the name and the question after it gets No.
    QTimer user;
    connect(&user, &QTimer::timeout, [&answers] {
        auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!dialog) {
            return;
        }
        const QString answer = answers.isEmpty() ? QString() : answers.takeFirst();
        if (qobject_cast<QFileDialog*>(dialog)) {
            dialog->findChild<QLineEdit*>("fileNameEdit")->setText(answer);
            return dialog->accept();
        }
        for (QAbstractButton* button : dialog->findChildren<QAbstractButton*>()) {
            if (button->text().remove('&') == answer) {
                return button->click();
            }
        }
        // Without an answer that fits, the dialog must still be closed, or the click might never
        // return.
        dialog->reject();
        QFAIL(qPrintable("Unexpected dialog " + dialog->windowTitle()));
    });
    user.start(5);
    QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(*action).center());
    QCOMPARE(answers, QStringList());
}

void TestScreenshotGallery::showsTheShotsOfItsApplication()
{
    const QString mine = shoot("shots/screenshot_My_App_12.png", Qt::red, "<b>front");
    shoot("shots/screenshot_Other_3.png");
    shoot("shots/shot.png");
    _gallery->loadAllScreenshots();
    QCOMPARE(_gallery->screenshots().size(), 3);

    _gallery->setApplication("My_App");
    _gallery->loadAllScreenshots();
    announce(path("shots/screenshot_Other_3.png"));
    QCOMPARE(_gallery->screenshots(), QStringList{mine});
    // The number is split off at the last underscore: My_App_12 gives My_App and 12. The comment
    // from the thumbnail follows.
    QCOMPARE(_view->item(0)->text(), "My_App 12 <b>front");
    click(0);
    // The label shows rich text, so the comment's own markup has to be escaped, while the item's
    // text stays raw.
    QCOMPARE(_gallery->findChild<QLabel*>()->text(), "<center>&lt;b&gt;front</center>");

    _gallery->clear();
    _gallery->loadSessionScreenshots();
    // The one shot listed before was loaded from disk and never announced, so it does not belong
    // to this session; the announced one was from another application.
    QCOMPARE(_gallery->screenshots(), QStringList());
}

void TestScreenshotGallery::newShotsNeverReplaceOthers()
{
    const QString older = shoot("case/screenshot_App_0.png", Qt::green);
    _gallery->setDirectory(path("case"));
    announce(older);
    announce(shoot("shots/screenshot_App_0.png", Qt::blue));
    announce(shoot("shots/movie_App_0.images"));
    announce(path("shots/movie_App_0.images"));
    // The older shot already lies in the folder and is not copied again. The blue one of the same
    // name moves on to number 1, and the series, announced twice, is copied once.
    QCOMPARE(
        list("case").join(' '), "movie_App_0.images movie_App_0.images.thumb.png screenshot_App_0.png "
                                "screenshot_App_0.png.thumb.png screenshot_App_1.png screenshot_App_1.png.thumb.png");
    QCOMPARE(list("case/movie_App_0.images").size(), 2);
    QCOMPARE(QImage(older).pixelColor(0, 0), QColor(Qt::green));
    QCOMPARE(QImage(path("case/screenshot_App_1.png")).pixelColor(0, 0), QColor(Qt::blue));

    // A path below a regular file cannot be created, so the copy must fail.
    _gallery->setDirectory(older + "/no/folder");
    announce(path("shots/screenshot_App_0.png"));
    QVERIFY(NetworkEnvironment::takeMessages().contains("could not copy screenshot"));
}

void TestScreenshotGallery::aSeriesBecomesAMovie()
{
    announce(shoot("shots/movie_App_0.images", Qt::red, "turning"));
    choose(0, "Create a movie", {"OK"});
    QTRY_COMPARE(_view->count(), 2);
    QCOMPARE(_view->item(1)->text(), "App 0 turning");
    QCOMPARE(list("shots/movie_App_0.images").size(), 2);
    QVERIFY(!_gallery->findChild<ORVAMoviePlayerWidget*>());

    click(1);
    auto* const player = _gallery->findChild<ORVAMoviePlayerWidget*>();
    QVERIFY(player && player->duration() > 0);
    QTRY_VERIFY(player->isVisible());
    choose(1, "Save As", {path("film")});
    QVERIFY(ORVAFile::haveSameContent(path("film.avi"), path("shots/movie_App_0.avi")));
    choose(1, "Delete selected Screenshots", {"OK"});
    // The player must let go of the deleted movie, which leaves it with no duration.
    QCOMPARE(player->duration(), 0.0);
}

void TestScreenshotGallery::theMenuIsAboutTheSelectedShot()
{
    announce(shoot("shots/movie_App_0.images", Qt::red, "wanted"));
    announce(shoot("shots/movie_App_1.images", Qt::blue, "current"));
    click(0);
    click(1, Qt::LeftButton, Qt::ControlModifier);
    // The second click takes row 1 out of the selection but leaves it current, so the selected and
    // the current shot differ. The movie's comment then tells which one was used.
    click(1, Qt::LeftButton, Qt::ControlModifier);
    choose(besideTheItems, "Create a movie", {"OK"});
    QTRY_COMPARE(_view->count(), 3);
    QVERIFY(_view->item(2)->text().endsWith("wanted"));
}

void TestScreenshotGallery::saveAsAsksBeforeItReplaces()
{
    announce(shoot("shots/screenshot_App_0.png", Qt::blue));
    const QString existing = shoot("picture.dcm.png", Qt::green);
    // The typed name is new, but the shot becomes picture.dcm.png, which exists, so the question
    // follows.
    choose(0, "Save As", {path("picture.dcm"), "No"});
    QCOMPARE(QImage(existing).pixelColor(0, 0), QColor(Qt::green));
    choose(0, "Save As", {path("picture.dcm"), "Yes"});
    QCOMPARE(QImage(existing).pixelColor(0, 0), QColor(Qt::blue));
    // Here the typed ending is kept. Reading the file back as TIFF shows that the shot was
    // converted and not just copied.
    choose(0, "Save As", {path("picture.tif")});
    QCOMPARE(QImage(path("picture.tif"), "TIFF").pixelColor(0, 0), QColor(Qt::blue));
}

void TestScreenshotGallery::deletesWhatWasChosen()
{
    for (const char* name : {"a_App_0.png", "b_App_0.images", "c_App_0.png", "d_App_0.avi"}) {
        announce(shoot(QString("shots/") + name));
    }
    // Not even an administrator removes a folder as a file.
    QVERIFY(QDir().mkdir(path("shots/d_App_0.avi")));
    click(0);
    click(1, Qt::LeftButton, Qt::ControlModifier);
    choose(0, "Delete selected Screenshots", {"Cancel"});
    QCOMPARE(list("shots").size(), 8);

    // Adds d to a and b, which are still selected after Cancel, and leaves c out.
    click(3, Qt::LeftButton, Qt::ControlModifier);
    choose(1, "Delete selected Screenshots", {"OK"});
    // What could not be deleted keeps its thumbnail and its place in the gallery.
    QCOMPARE(list("shots").join(' '), "c_App_0.png c_App_0.png.thumb.png d_App_0.avi d_App_0.avi.thumb.png");
    QCOMPARE(_gallery->screenshots(), QStringList({path("shots/c_App_0.png"), path("shots/d_App_0.avi")}));
    QVERIFY(NetworkEnvironment::takeMessages().contains("could not delete screenshot " + path("shots/d_App_0.avi")));
}

QTEST_MAIN(TestScreenshotGallery)
#include "TestScreenshotGallery.moc"
