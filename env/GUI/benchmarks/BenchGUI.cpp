// Speed of the framework around the controls, each figure beside a known one from the same run: panels of growing size,
// the event filter, stopping a computation, and movies.

#include "MovieReader.h"
#include "ORVAAviFile.h"
#include "ORVAPushButton.h"
#include "PanelBenchmark.h"

#include <cstdio>
#include <QTimer>

namespace {

constexpr int columns = 5;
constexpr int fieldsPerBox = 20;

// --- panels ----------------------------------------------------------------------------------------------------------

/// Boxes side by side and below each other, whose labels and editors stand in common columns.
double timeOfColumns(PanelEnvironment& environment, int fields)
{
    QString content;
    for (int i = 0; i < fields; ++i) {
        if (i % (fields / columns) == 0) {
            content += QStringLiteral("%1Vertical {\n").arg(i ? "}\n" : "");
        }
        if (i % fieldsPerBox == 0) {
            content += QStringLiteral("Box \"Part %1\" { labelAlignGroup = labels\n").arg(i / fieldsPerBox);
        }
        content += QStringLiteral("Field parameter%1 {}\n").arg(i);
        if (i % fieldsPerBox == fieldsPerBox - 1) {
            content += QStringLiteral("}\n");
        }
    }
    return timeOfPanel(environment, fields, QStringLiteral("Horizontal { %1 } }").arg(content));
}

double timeOfQtColumns(int fields)
{
    QString content;
    for (int i = 0; i < fields; ++i) {
        if (i % (fields / columns) == 0) {
            content += QStringLiteral("%1<item><layout class=\"QVBoxLayout\">").arg(i ? "</layout></item>" : "");
        }
        const int row = i % fieldsPerBox;
        if (row == 0) {
            content +=
                QStringLiteral("<item><widget class=\"QGroupBox\"><property name=\"title\"><string>Part %1</string>"
                               "</property><layout class=\"QGridLayout\">")
                    .arg(i / fieldsPerBox);
        }
        content +=
            QStringLiteral("<item row=\"%1\" column=\"0\"><widget class=\"QLabel\"><property name=\"text\"><string>"
                           "Parameter%2:</string></property></widget></item><item row=\"%1\" column=\"1\">"
                           "<widget class=\"%3\"/></item>")
                .arg(row)
                .arg(i)
                .arg(kindOfField(i).qtEditor);
        if (row == fieldsPerBox - 1) {
            content += QStringLiteral("</layout></widget></item>");
        }
    }
    return timeOfForm(QStringLiteral("<layout class=\"QHBoxLayout\">%1</layout></item></layout>").arg(content));
}

void measurePanels(PanelEnvironment& environment)
{
    for (const int fields : {200, 500, 1000, 2000}) {
        const double panel = best(5, [&] { return timeOfColumns(environment, fields); });
        const double uiFile = best(5, [&] { return timeOfQtColumns(fields); });
        std::printf(
            "%d fields on the screen: %.0f ms (%.0f us each), QUiLoader %.0f ms, ratio %.2f\n", fields, panel,
            1000 * panel / fields, uiFile, panel / uiFile);
    }
}

// --- events ----------------------------------------------------------------------------------------------------------

double nanosecondsPerEvent(QObject* receiver, QEvent::Type type)
{
    constexpr int count = 1000000;
    return best(5, [&] {
        QElapsedTimer timer;
        timer.start();
        for (int i = 0; i < count; ++i) {
            QEvent event(type);
            QCoreApplication::sendEvent(receiver, &event);
        }
        return double(timer.nsecsElapsed()) / count;
    });
}

void measureEvents()
{
    QWidget widget;
    const double with = nanosecondsPerEvent(&widget, QEvent::User);
    qApp->removeEventFilter(ORVAGlobalEventFilter::self());
    const double without = nanosecondsPerEvent(&widget, QEvent::User);
    qApp->installEventFilter(ORVAGlobalEventFilter::self());
    std::printf(
        "an event with the filter: %.0f ns, without %.0f ns, difference %.0f ns\n", with, without, with - without);

    const double check = best(5, [] {
        QElapsedTimer timer;
        timer.start();
        for (int i = 0; i < 10000; ++i) {
            ORVAGlobalEventFilter::self()->breakCheck(nullptr);
        }
        return double(timer.nsecsElapsed()) / 10000;
    });
    const double plain = best(5, [] {
        QElapsedTimer timer;
        timer.start();
        for (int i = 0; i < 10000; ++i) {
            QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
        }
        return double(timer.nsecsElapsed()) / 10000;
    });
    std::printf("a break check: %.0f ns, processEvents %.0f ns, ratio %.2f\n", check, plain, check / plain);
}

/// A computation of five seconds that the user ends by a click after three.
void measureStop(PanelEnvironment& environment)
{
    ORVAModule* module = environment.network().createModule(QStringLiteral("TestSlow"));
    module->field(QStringLiteral("seconds"))->setStringValue(QStringLiteral("5"));
    ORVAWindowControl* window = module->showWindowFromString(
        QStringLiteral("Window { Vertical { Button start {} Button skip { name = stop } } }"));
    waitUntilPainted(window->widget());
    QWidget* stop = window->control(QStringLiteral("stop"))->widget();
    int messages = 0;
    QObject::connect(ORVAGlobalEventFilter::self(), &ORVAGlobalEventFilter::message, [&] { ++messages; });
    QElapsedTimer sinceClick;
    QObject owner;
    auto* timer = new QTimer(&owner);
    timer->setSingleShot(true);
    QObject::connect(timer, &QTimer::timeout, [&] {
        sinceClick.start();
        QTest::mouseClick(stop, Qt::LeftButton);
    });
    timer->start(3000);
    module->field(QStringLiteral("start"))->touch();
    std::printf(
        "a computation ended %.1f ms after the click on its button; %d messages of progress before\n",
        milliseconds(sinceClick), messages);
}

// --- movies ----------------------------------------------------------------------------------------------------------

const QSize movieSize(1024, 768);

/// Something like a rendered volume: smooth shapes, some noise.
QList<QImage> movieFrames()
{
    QList<QImage> frames;
    for (int number = 0; number < 20; ++number) {
        QImage frame(movieSize, QImage::Format_RGB32);
        unsigned noise = 1;
        for (int y = 0; y < frame.height(); ++y) {
            auto* row = reinterpret_cast<QRgb*>(frame.scanLine(y));
            for (int x = 0; x < frame.width(); ++x) {
                noise = noise * 1664525 + 1013904223;
                const int value =
                    int(127 + 100 * std::sin(x / 60.0 + number / 5.0) * std::cos(y / 45.0)) + int(noise >> 29);
                row[x] = qRgb(value, value / 2 + 40, 255 - value);
            }
        }
        frames.append(frame);
    }
    return frames;
}

double timeOfAvi(const QList<QImage>& frames, int count, const QString& file, const ORVAAviCompression& compression)
{
    QElapsedTimer timer;
    timer.start();
    ORVAAviFile* avi = createAvi(file, 40);
    setAviVideoCompression(avi, frames[0], compression);
    for (int i = 0; i < count; ++i) {
        if (addAviFrame(avi, frames[i % frames.size()]) != AVIERR_OK) {
            qFatal("a frame could not be written");
        }
    }
    if (closeAvi(avi) != AVIERR_OK) {
        qFatal("the movie could not be written");
    }
    return milliseconds(timer);
}

/// FFmpeg's AVI file with its own Motion JPEG encoder, on one thread like ours.
double timeOfFfmpeg(const QList<QImage>& frames, int count, const QString& file)
{
    QElapsedTimer timer;
    timer.start();
    AVFormatContext* format = nullptr;
    avformat_alloc_output_context2(&format, nullptr, "avi", file.toUtf8().constData());
    const AVCodec* codec = avcodec_find_encoder(AV_CODEC_ID_MJPEG);
    AVCodecContext* encoder = avcodec_alloc_context3(codec);
    encoder->width = movieSize.width();
    encoder->height = movieSize.height();
    encoder->pix_fmt = AV_PIX_FMT_YUVJ420P;
    encoder->time_base = {1, 25};
    encoder->thread_count = 1;
    encoder->flags |= AV_CODEC_FLAG_QSCALE;
    encoder->global_quality = 3 * FF_QP2LAMBDA;
    avcodec_open2(encoder, codec, nullptr);
    AVStream* stream = avformat_new_stream(format, codec);
    avcodec_parameters_from_context(stream->codecpar, encoder);
    stream->time_base = encoder->time_base;
    avio_open(&format->pb, file.toUtf8().constData(), AVIO_FLAG_WRITE);
    if (avformat_write_header(format, nullptr) < 0) {
        qFatal("FFmpeg writes no movie");
    }
    SwsContext* converter = sws_getContext(
        encoder->width, encoder->height, AV_PIX_FMT_BGRA, encoder->width, encoder->height, encoder->pix_fmt,
        SWS_FAST_BILINEAR, nullptr, nullptr, nullptr);
    AVFrame* picture = av_frame_alloc();
    picture->format = encoder->pix_fmt;
    picture->width = encoder->width;
    picture->height = encoder->height;
    picture->quality = encoder->global_quality;
    av_frame_get_buffer(picture, 0);
    AVPacket* packet = av_packet_alloc();
    for (int i = 0; i < count; ++i) {
        const QImage& frame = frames[i % frames.size()];
        const uchar* const source[] = {frame.constBits()};
        const int lineLength[] = {frame.bytesPerLine()};
        av_frame_make_writable(picture);
        sws_scale(converter, source, lineLength, 0, frame.height(), picture->data, picture->linesize);
        picture->pts = i;
        avcodec_send_frame(encoder, picture);
        while (avcodec_receive_packet(encoder, packet) >= 0) {
            av_packet_rescale_ts(packet, encoder->time_base, stream->time_base);
            av_interleaved_write_frame(format, packet);
        }
    }
    av_write_trailer(format);
    avio_closep(&format->pb);
    av_packet_free(&packet);
    av_frame_free(&picture);
    sws_freeContext(converter);
    avcodec_free_context(&encoder);
    avformat_free_context(format);
    return milliseconds(timer);
}

void measureMovies(const PanelEnvironment& environment)
{
    av_log_set_level(AV_LOG_ERROR);
    const QList<QImage> frames = movieFrames();
    const QString ours = environment.path(QStringLiteral("ours.avi"));
    const QString theirs = environment.path(QStringLiteral("theirs.avi"));
    constexpr int count = 1000;
    const double time = timeOfAvi(frames, count, ours, {"MJPG", 90});
    const double reference = timeOfFfmpeg(frames, count, theirs);
    std::printf(
        "%d frames of 1024 x 768 as Motion JPEG: %.0f frames/s, %.0f MB; FFmpeg %.0f frames/s, %.0f MB; ratio %.2f\n",
        count, count / time * 1000, double(QFileInfo(ours).size()) / 1e6, count / reference * 1000,
        double(QFileInfo(theirs).size()) / 1e6, time / reference);
    QFile::remove(theirs);

    const double plain = timeOfAvi(frames, count, ours, {"DIB ", 0});
    std::printf(
        "the same uncompressed: %.0f frames/s, %.0f MB; FFmpeg reads %d frames of it\n", count / plain * 1000,
        double(QFileInfo(ours).size()) / 1e6, MovieReader::countFrames(ours));
}

} // namespace

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    PanelEnvironment environment;
    const QString only = QString::fromLocal8Bit(argc > 1 ? argv[1] : "panels events stop movies");
    if (only.contains(QStringLiteral("panels"))) {
        measurePanels(environment);
    }
    if (only.contains(QStringLiteral("events"))) {
        measureEvents();
    }
    if (only.contains(QStringLiteral("stop"))) {
        measureStop(environment);
    }
    if (only.contains(QStringLiteral("movies"))) {
        measureMovies(environment);
    }
    return 0;
}
