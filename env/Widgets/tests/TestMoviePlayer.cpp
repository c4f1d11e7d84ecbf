#include "ORVAAviFile.h"
#include "ORVAImageView.h"
#include "ORVAMoviePlayerWidget.h"
#include "WidgetEnvironment.h"

#include <QPainter>
#include <QtTest>

class TestMoviePlayer : public QObject
{
    Q_OBJECT

private slots:
    void framesStandAtTheirTimes_data();
    void framesStandAtTheirTimes();
    void playsToTheEndOrInALoop();
    void otherFilesAreReported();
    void damagedFilesDoNoHarm();

private:
    /// Ten frames of 20 ms. The upper half of frame n has 20 n of red, the lower half is blue.
    QString record(const QByteArray& codec) const;
    static QImage picture(const ORVAMoviePlayerWidget& player) { return player.findChild<ORVAImageView*>()->image(); }
    static int shownFrame(const ORVAMoviePlayerWidget& player) { return (qRed(picture(player).pixel(5, 0)) + 10) / 20; }
    static QByteArray contentsOf(const QString& fileName)
    {
        QFile file(fileName);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    WidgetEnvironment _environment;
};

QString TestMoviePlayer::record(const QByteArray& codec) const
{
    const QString fileName = _environment.home() + "/movie.avi";
    ORVAAviFile* const movie = createAvi(fileName, 20);
    // Rows of this width need padding.
    QImage frame(17, 32, QImage::Format_RGB32);
    setAviVideoCompression(movie, frame, {codec});
    for (int i = 0; i < 10; ++i) {
        frame.fill(Qt::blue);
        QPainter(&frame).fillRect(0, 0, 17, 16, QColor(20 * i, 0, 0));
        addAviFrame(movie, frame);
    }
    closeAvi(movie);
    return fileName;
}

void TestMoviePlayer::framesStandAtTheirTimes_data()
{
    QTest::addColumn<QByteArray>("codec");
    QTest::newRow("Motion JPEG") << QByteArray("MJPG");
    QTest::newRow("uncompressed") << QByteArray("DIB ");
}

void TestMoviePlayer::framesStandAtTheirTimes()
{
    QFETCH(QByteArray, codec);
    ORVAMoviePlayerWidget player(nullptr);
    player.setFilename(record(codec));
    QCOMPARE(player.duration(), 0.2);
    QCOMPARE(picture(player).size(), QSize(17, 32));
    QVERIFY(qBlue(picture(player).pixel(16, 31)) > 240);
    QTest::qWait(30);
    QCOMPARE(player.currentPosition(), 0.0);
    for (int frame = 0; frame < 12; ++frame) {
        QCOMPARE(shownFrame(player), qMin(frame, 9));
        player.next();
    }
    player.setPosition(0.11);
    QCOMPARE(shownFrame(player), 5);
    player.previous();
    QCOMPARE(shownFrame(player), 4);
    player.setPosition(-3);
    QCOMPARE(shownFrame(player), 0);
}

void TestMoviePlayer::playsToTheEndOrInALoop()
{
    ORVAMoviePlayerWidget player(nullptr);
    player.setAutoStart(true);
    player.setFilename(record("DIB "));
    QTRY_COMPARE(shownFrame(player), 9);
    QTRY_COMPARE(player.currentPosition(), 0.2);

    player.setLoop(true);
    player.play();
    QTest::qWait(250);
    QTRY_VERIFY(shownFrame(player) > 0 && shownFrame(player) < 9);
    player.pause();
    const double paused = player.currentPosition();
    QTest::qWait(30);
    QCOMPARE(player.currentPosition(), paused);
    player.stop();
    QCOMPARE(shownFrame(player), 0);
}

void TestMoviePlayer::otherFilesAreReported()
{
    const QString good = record("MJPG");
    const std::pair<QString, const char*> cases[] = {
        {_environment.home() + "/missing.avi", "could not play .*missing.avi"},
        {_environment.write("text.avi", "no movie at all"), "no AVI file"},
        {_environment.write("other.avi", contentsOf(good).replace("MJPG", "H264")), "only Motion JPEG"}};
    ORVAMoviePlayerWidget player(nullptr);
    for (const auto& [file, message] : cases) {
        player.setFilename(good);
        player.play();
        player.setFilename(file);
        QCOMPARE(_environment.reported(message), 1);
        player.play();
        player.next();
        QVERIFY(picture(player).isNull() && player.duration() == 0 && player.currentPosition() == 0);
    }
}

void TestMoviePlayer::damagedFilesDoNoHarm()
{
    const QByteArray whole = contentsOf(record("DIB "));
    ORVAMoviePlayerWidget player(nullptr);
    player.setFilename(_environment.write("cut.avi", whole.left(whole.indexOf("ix00") - 100)));
    QCOMPARE(player.duration(), 0.18);

    // Every number of the headers takes on the extreme values in turn.
    for (int offset = 4; offset < whole.indexOf("indx"); offset += 4) {
        for (const quint32 number : {0u, 0x7fffffffu, 0x80000000u, 0xffffffffu}) {
            QByteArray damaged = whole;
            qToLittleEndian(number, damaged.data() + offset);
            player.setFilename(_environment.write("damaged.avi", damaged));
            player.play();
            player.setPosition(player.duration());
            QVERIFY(picture(player).width() <= 17 && picture(player).height() <= 32);
        }
    }
}

QTEST_MAIN(TestMoviePlayer)
#include "TestMoviePlayer.moc"
