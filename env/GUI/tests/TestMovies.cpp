#include "../../Controls/tests/PanelEnvironment.h"
#include "MovieReader.h"
#include "ORVAAviFile.h"
#include "ORVAMovieCreationDialog.h"
#include "ORVAMovieCreationHandler.h"
#include "ORVAMovieCreator.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalSpy>
#include <QTimer>

namespace {

/// Odd in width and height, with a colour of its own in each corner.
QImage frameNumber(int number, const QSize& size = {101, 53})
{
    QImage frame(size, QImage::Format_RGB32);
    frame.fill(QColor(0, 0, 2 * number));
    const auto paint = [&frame](int x, int y, const QColor& color) {
        for (int i = 0; i < 16; ++i) {
            for (int j = 0; j < 16; ++j) {
                frame.setPixelColor(x + i, y + j, color);
            }
        }
    };
    paint(0, 0, Qt::red);
    paint(size.width() - 16, 0, Qt::green);
    paint(0, size.height() - 16, Qt::white);
    return frame;
}

bool isNear(const QColor& a, const QColor& b, int tolerance)
{
    return qAbs(a.red() - b.red()) <= tolerance && qAbs(a.green() - b.green()) <= tolerance &&
           qAbs(a.blue() - b.blue()) <= tolerance;
}

} // namespace

class TestMovies : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init();

    void framesBecomeAMovie_data();
    void framesBecomeAMovie();
    void misuseAndFailuresAreTold();
    void recordedFramesGoToTheGallery();
    void moviesThatAreMadeTogetherBothStay();
    void incompleteMoviesFail();
    void anotherMovieIsReplacedOnlyWhenItMay();
    void theProgramsEndWaits();
    void framesAreKept();
    void cancelledRecordingsAreRemoved();

private:
    /// Files image0.png, image1.png, ... in a folder of their own.
    QString record(int count)
    {
        QDir(_environment->path(QString())).mkpath(QStringLiteral("frames"));
        const QString base = _environment->path(QStringLiteral("frames/image"));
        for (int i = 0; i < count; ++i) {
            frameNumber(i).save(base + QStringLiteral("%1.png").arg(i, 3, 10, QLatin1Char('0')));
        }
        return base;
    }
    /// Runs a handler to its end. answer is called with each dialog that it opens.
    template <class Answer> void handle(const QString& frames, const QString& outputFile, Answer answer);

    std::unique_ptr<PanelEnvironment> _environment;
    QString _gallery;
};

void TestMovies::initTestCase()
{
    _environment = std::make_unique<PanelEnvironment>();
    _gallery = _environment->path(QStringLiteral("gallery"));
    orvaPrefs->setVariable(QStringLiteral("ScreenshotPath"), _gallery);
}

void TestMovies::init()
{
    _environment->takeMessages();
    QDir(_gallery).removeRecursively();
    QDir(_environment->path(QStringLiteral("frames"))).removeRecursively();
}

void TestMovies::framesBecomeAMovie_data()
{
    QTest::addColumn<QByteArray>("codec");
    QTest::addColumn<int>("tolerance");
    QTest::newRow("uncompressed") << QByteArray("DIB ") << 0;
    QTest::newRow("compressed") << QByteArray("MJPG") << 12;
}

void TestMovies::framesBecomeAMovie()
{
    QFETCH(QByteArray, codec);
    QFETCH(int, tolerance);
    const QString file = _environment->path(QStringLiteral("movie.avi"));
    ORVAAviFile* avi = createAvi(file, 40);
    QVERIFY(avi);
    QCOMPARE(setAviVideoCompression(avi, frameNumber(0), {codec, 95}), AVIERR_OK);
    for (int i = 0; i < 100; ++i) {
        QCOMPARE(addAviFrame(avi, frameNumber(i)), AVIERR_OK);
    }
    QCOMPARE(closeAvi(avi), AVIERR_OK);

    const MovieReader movie(file);
    QCOMPARE(movie.size(), QSize(101, 53));
    QCOMPARE(movie.framesPerSecond(), 25.0);
    QCOMPARE(movie.announcedFrames(), 100);
    QCOMPARE(movie.frames().size(), 100);
    for (const int number : {0, 99}) {
        const QImage frame = movie.frames()[number];
        QVERIFY(isNear(frame.pixelColor(5, 5), Qt::red, tolerance));
        QVERIFY(isNear(frame.pixelColor(95, 5), Qt::green, tolerance));
        QVERIFY(isNear(frame.pixelColor(5, 47), Qt::white, tolerance));
        QVERIFY(isNear(frame.pixelColor(50, 26), QColor(0, 0, 2 * number), tolerance));
    }
}

void TestMovies::misuseAndFailuresAreTold()
{
    const QImage frame = frameNumber(0);
    QVERIFY(!createAvi(QStringLiteral("/nowhere/at/all.avi"), 40));
    QCOMPARE(addAviFrame(nullptr, frame), AVIERR_BADHANDLE);
    QCOMPARE(closeAvi(nullptr), AVIERR_BADHANDLE);

    const QString file = _environment->path(QStringLiteral("misused.avi"));
    ORVAAviFile* avi = createAvi(file, 0);
    QCOMPARE(addAviFrame(avi, QImage()), AVIERR_BADPARAM);
    QCOMPARE(addAviFrame(avi, frame), AVIERR_OK);
    QCOMPARE(setAviVideoCompression(avi, frame, {"MJPG", 50}), AVIERR_COMPRESSOR);
    QCOMPARE(addAviFrame(avi, frameNumber(0, {100, 53})), AVIERR_BADPARAM);
    QCOMPARE(addAviFrame(avi, frame), AVIERR_OK);
    QCOMPARE(closeAvi(avi), AVIERR_OK);
    const MovieReader movie(file);
    QCOMPARE(movie.frames().size(), 2);
    QCOMPARE(movie.framesPerSecond(), 1000.0);

    avi = createAvi(file, 40);
    QCOMPARE(setAviVideoCompression(avi, frame, {"none", 50}), AVIERR_NOCOMPRESSOR);
    QCOMPARE(addAviFrame(avi, frame), AVIERR_ERROR);
    closeAvi(avi);

    // A full disk
    avi = createAvi(QStringLiteral("/dev/full"), 40);
    QVERIFY(avi);
    const ORVAAviResult added = addAviFrame(avi, frameNumber(0, {1000, 1000}));
    QVERIFY(closeAvi(avi) == AVIERR_FILEWRITE || added == AVIERR_FILEWRITE);
}

template <class Answer> void TestMovies::handle(const QString& frames, const QString& outputFile, Answer answer)
{
    QTimer timer;
    QPointer<QWidget> answered;
    connect(&timer, &QTimer::timeout, this, [&] {
        QWidget* dialog = QApplication::activeModalWidget();
        if (dialog && dialog->isActiveWindow() && dialog != answered) {
            answered = dialog;
            answer(dialog);
        }
    });
    timer.start(5);
    QEventLoop loop;
    auto* handler = new ORVAMovieCreationHandler;
    connect(handler, &QObject::destroyed, &loop, &QEventLoop::quit);
    QTimer::singleShot(0, handler, [&] {
        handler->createMovie(
            frames, QStringLiteral(".png"), 0, 20, outputFile, false, QStringLiteral("App/1"), QStringLiteral("Viewer"),
            QStringLiteral("Viewer2"), QStringLiteral("a comment"), QStringLiteral("details"));
    });
    loop.exec();
}

void TestMovies::recordedFramesGoToTheGallery()
{
    QSignalSpy announced(orvaPrefs, &ORVAPrefs::globalScreenshotCreated);
    QSignalSpy progress(orvaPrefs, &ORVAPrefs::splashMessageChanged);
    const QString frames = record(5);
    handle(frames, QString(), [](QWidget* dialog) { qobject_cast<QDialog*>(dialog)->accept(); });
    QCOMPARE(_environment->takeMessages(), QString());

    const QString file = _gallery + QStringLiteral("/movie_App_1_0.avi");
    QCOMPARE(MovieReader(file).frames().size(), 5);
    QCOMPARE(MovieReader(file).framesPerSecond(), 20.0);
    QCOMPARE(QImage(file + QStringLiteral(".thumb.png")).text(QStringLiteral("Comment")), QStringLiteral("a comment"));
    QCOMPARE(announced.size(), 1);
    QCOMPARE(announced.first().first().toString(), file);
    QCOMPARE(progress.last().last().toFloat(), 1.0f);
    QVERIFY(!QFileInfo::exists(QFileInfo(frames).path()));
}

void TestMovies::moviesThatAreMadeTogetherBothStay()
{
    QSignalSpy announced(orvaPrefs, &ORVAPrefs::globalScreenshotCreated);
    const QString frames = record(3);
    ORVAMovieCreationDialog::setShouldAsk(false);
    QTimer::singleShot(0, qApp, [&] {
        for (const char* const suffix : {"1.png", "2.png"}) {
            (new ORVAMovieCreationHandler)->createMovie(frames, suffix, 0, 20, {}, false, "App", {}, {}, {}, {});
        }
    });
    QTRY_COMPARE(announced.size(), 2);
    ORVAMovieCreationDialog::setShouldAsk(true);
    for (const int number : {0, 1}) {
        const MovieReader movie(_gallery + QStringLiteral("/movie_App_%1.avi").arg(number));
        QCOMPARE(movie.frames().size(), 1);
        QVERIFY(isNear(movie.frames()[0].pixelColor(50, 26), QColor(0, 0, 2 * (number + 1)), 12));
    }
}

void TestMovies::incompleteMoviesFail()
{
    const QString frames = record(5);
    frameNumber(2, {50, 50}).save(frames + QStringLiteral("002.png"));
    const QString file = _environment->path(QStringLiteral("incomplete.avi"));
    int questions = 0;
    bool sawWarning = false;
    handle(frames, file, [&](QWidget* dialog) {
        if (qobject_cast<QMessageBox*>(dialog)) {
            sawWarning = true;
            QCOMPARE(QDir(QFileInfo(frames).path()).count(), 2u + 5u);
            frameNumber(2).save(frames + QStringLiteral("002.png"));
        } else {
            ++questions;
        }
        qobject_cast<QDialog*>(dialog)->accept();
    });
    QVERIFY(sawWarning);
    QCOMPARE(questions, 2);
    QVERIFY(_environment->takeMessages().contains(QStringLiteral("images in movie vary in size, image skipped")));
    QCOMPARE(MovieReader(file).frames().size(), 5);
}

void TestMovies::anotherMovieIsReplacedOnlyWhenItMay()
{
    const QString file = _environment->path(QStringLiteral("earlier.avi"));
    const auto write = [&file] {
        QFile earlier(file);
        return earlier.open(QIODevice::WriteOnly) && earlier.write("earlier") == 7;
    };
    QVERIFY(write());
    for (const bool isReplaced : {false, true}) {
        int questions = 0;
        // The dialog adds the ending.
        handle(record(3), file.chopped(4), [&](QWidget* dialog) {
            if (auto* const question = qobject_cast<QMessageBox*>(dialog)) {
                ++questions;
                question->button(isReplaced ? QMessageBox::Yes : QMessageBox::No)->click();
                if (!isReplaced) {
                    QTimer::singleShot(0, qobject_cast<QDialog*>(question->parent()), &QDialog::reject);
                }
            } else {
                QTimer::singleShot(0, qobject_cast<QDialog*>(dialog), &QDialog::accept);
            }
        });
        QCOMPARE(questions, 1);
        QCOMPARE(QFileInfo(file).size() == 7, !isReplaced);
    }

    // A frame is missing in the middle: what was there stays.
    QVERIFY(write());
    const QString frames = record(3);
    QFile::resize(frames + QStringLiteral("001.png"), 9);
    ORVAMovieCreator creator(nullptr);
    creator.setInputFiles(frames, QStringLiteral(".png"));
    QSignalSpy ready(&creator, &ORVAMovieCreator::movieReady);
    creator.createMovie(20, file, QStringLiteral("MJPG"), 90);
    QVERIFY(ready.wait());
    QVERIFY(!ready.first().first().toBool());
    QVERIFY(creator.failure().contains(QStringLiteral("image001.png")));
    QCOMPARE(QFileInfo(file).size(), 7);
    QCOMPARE(
        QDir(_environment->path(QString())).entryList({QStringLiteral("*.part")}, QDir::Files | QDir::Hidden),
        QStringList());
    _environment->takeMessages();
}

void TestMovies::theProgramsEndWaits()
{
    const QString file = _environment->path(QStringLiteral("last.avi"));
    const QString frames = record(50);
    QPointer<ORVAMovieCreationHandler> handler = new ORVAMovieCreationHandler;
    ORVAMovieCreationDialog::setShouldAsk(false);
    QTimer::singleShot(0, handler, [&] {
        handler->createMovie(
            frames, QStringLiteral(".png"), 0, 20, file, false, QString(), QString(), QString(), QString(), QString());
        QCoreApplication::exit();
    });
    QCoreApplication::exec();
    ORVAMovieCreationDialog::setShouldAsk(true);
    QVERIFY(!handler);
    QCOMPARE(MovieReader(file).frames().size(), 50);
}

void TestMovies::framesAreKept()
{
    QSignalSpy announced(orvaPrefs, &ORVAPrefs::globalScreenshotCreated);
    const auto keep = [](QWidget* dialog) {
        for (QRadioButton* choice : dialog->findChildren<QRadioButton*>()) {
            choice->setChecked(choice->text().contains(QStringLiteral("keep")));
        }
        qobject_cast<QDialog*>(dialog)->accept();
    };
    handle(record(3), QString(), keep);
    const QString folder = _gallery + QStringLiteral("/movie_App_1_0.images");
    QCOMPARE(
        QDir(folder).entryList(QDir::Files).join(QLatin1Char(' ')),
        QStringLiteral("image000.png image001.png image002.png"));
    QCOMPARE(QImage(folder + QStringLiteral(".thumb.png")).size(), QSize(64, 64));
    QCOMPARE(announced.first().first().toString(), folder);

    // Into a folder where one of the names is taken: nothing is lost.
    const QImage earlier(folder + QStringLiteral("/image001.png"));
    const QString frames = record(3);
    frameNumber(77).save(frames + QStringLiteral("001.png"));
    handle(frames, folder + QStringLiteral("/movie.avi"), keep);
    QCOMPARE(QImage(folder + QStringLiteral("/image001.png")), earlier);
    QVERIFY(QFileInfo::exists(frames + QStringLiteral("001.png")));
    QVERIFY(_environment->takeMessages().contains(QStringLiteral("frames of the movie are left in")));
    QCOMPARE(announced.size(), 1);

    // The frames are there already.
    handle(folder + QStringLiteral("/image"), folder + QStringLiteral("/movie.avi"), keep);
    QCOMPARE(QDir(folder).count(), 2u + 3u);
}

void TestMovies::cancelledRecordingsAreRemoved()
{
    const QString frames = record(2);
    handle(frames, QString(), [](QWidget* dialog) { qobject_cast<QDialog*>(dialog)->reject(); });
    QVERIFY(!QFileInfo::exists(QFileInfo(frames).path()));
    QVERIFY(!QFileInfo::exists(_gallery));
}

QTEST_MAIN(TestMovies)
#include "TestMovies.moc"
