#include "TestFolders.h"

#include <QScreen>
#include <QtTest>

#include <functional>
#include <set>

namespace {

constexpr int patience = 60000; // ms

/// What a glance from afar sees.
QImage glance(const QImage& picture)
{
    return picture.scaled(32, 20, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

int largestDifference(const QImage& left, const QImage& right)
{
    int result = 0;
    for (int y = 0; y < left.height(); ++y) {
        for (int x = 0; x < left.width(); ++x) {
            result = qMax(result, qAbs(qGray(left.pixel(x, y)) - qGray(right.pixel(x, y))));
        }
    }
    return result;
}

template <class Matches> QRect placeOf(const QImage& picture, Matches matches)
{
    QRect result;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            if (matches(qGray(picture.pixel(x, y)))) {
                result |= QRect(x, y, 1, 1);
            }
        }
    }
    return result;
}

/// The viewers of the examples are dark and their panels light. An empty viewer has few colours.
int coloursInViewer(const QImage& window)
{
    const QImage small = glance(window);
    const QRect dark = placeOf(small, [](int gray) { return gray < 80; });
    std::set<QRgb> colours;
    for (int y = dark.top() * window.height() / small.height(); y < dark.bottom() * window.height() / small.height();
         ++y) {
        for (int x = dark.left() * window.width() / small.width(); x < dark.right() * window.width() / small.width();
             ++x) {
            colours.insert(window.pixel(x, y));
        }
    }
    return int(colours.size());
}

} // namespace

/// Starts the examples as on the screens that people have. Needs a black screen without a window manager.
class TestDesktops : public QObject
{
    Q_OBJECT

private slots:
    void examplesLookTheSameEverywhere_data();
    void examplesLookTheSameEverywhere();

private:
    /// The window of an example once it is as wanted, or when the patience has ended.
    QImage pictureOf(
        const QString& example, const QByteArray& variable, const QByteArray& value,
        const std::function<bool(const QImage&)>& isWanted);

    QTemporaryDir _home;
};

QImage TestDesktops::pictureOf(
    const QString& example, const QByteArray& variable, const QByteArray& value,
    const std::function<bool(const QImage&)>& isWanted)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const char* folder : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR", "TMPDIR"}) {
        environment.insert(folder, _home.path());
    }
    environment.insert(variable, value);
    QProcess program;
    program.setProcessEnvironment(environment);
    program.setStandardOutputFile(QProcess::nullDevice());
    program.start(QString::fromLocal8Bit(buildFolder()) + "/bin/orvane", {"-nosplash", "-runapp", example});

    QElapsedTimer clock;
    clock.start();
    QImage window;
    QRect place;
    do {
        QTest::qWait(300);
        const QImage screen = QGuiApplication::primaryScreen()->grabWindow(0).toImage();
        place = placeOf(screen, [](int gray) { return gray > 0; });
        window = screen.copy(place);
        if (!place.isEmpty() && isWanted(window)) {
            break;
        }
    } while (clock.elapsed() < patience && program.state() != QProcess::NotRunning);
    program.kill();
    program.waitForFinished();
    // A window that reaches the edge may go on beyond it.
    const QRect inner = QGuiApplication::primaryScreen()->geometry().adjusted(1, 1, -1, -1);
    return inner.contains(place) ? window : QImage();
}

void TestDesktops::examplesLookTheSameEverywhere_data()
{
    QTest::addColumn<QString>("example");
    const QDir examples(QString::fromLocal8Bit(sourceFolder()) + "/modules/std/examples");
    const QFileInfoList definitions = examples.entryInfoList({"*Example.def"});
    for (const QFileInfo& definition : definitions) {
        QTest::newRow(qPrintable(definition.baseName())) << definition.baseName();
    }
    QVERIFY(!definitions.isEmpty());
}

void TestDesktops::examplesLookTheSameEverywhere()
{
    QFETCH(QString, example);
    QImage last;
    const QImage plain = pictureOf(example, "QT_SCALE_FACTOR", "1", [&](const QImage& window) {
        // Some pictures get finer while one looks.
        const bool isSettled = window == std::exchange(last, window);
        return isSettled && coloursInViewer(window) > 100;
    });
    QVERIFY(coloursInViewer(plain) > 100);

    const std::pair<const char*, const char*> desktops[] = {
        {"QT_SCALE_FACTOR", "1.5"},
        {"QT_SCALE_FACTOR", "2"},
        // As over a network: GLX has no OpenGL to offer.
        {"LIBGL_ALWAYS_INDIRECT", "1"},
    };
    for (const auto& [variable, value] : desktops) {
        const auto looksAsPlain = [&](const QImage& window) {
            return largestDifference(glance(window), glance(plain)) < 64;
        };
        const QImage window = pictureOf(example, variable, value, looksAsPlain);
        QVERIFY2(!window.isNull() && looksAsPlain(window), qPrintable(QString("%1=%2").arg(variable, value)));
        const double scale = variable == QByteArray("QT_SCALE_FACTOR") ? QByteArray(value).toDouble() : 1;
        QVERIFY(qAbs(window.width() - plain.width() * scale) < 10);
    }
}

QTEST_MAIN(TestDesktops)
#include "TestDesktops.moc"
