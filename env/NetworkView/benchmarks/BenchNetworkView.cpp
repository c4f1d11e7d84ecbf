#include "NetworkViewEnvironment.h"
#include "ORVAGLTexture.h"
#include "ORVAImageField.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QGraphicsItem>
#include <QGraphicsScene>
#include <QGraphicsView>
#include <QMouseEvent>
#include <QOpenGLWidget>
#include <QPainter>
#include <QScreen>
#include <QScrollBar>

#include <algorithm>
#include <cstdio>
#include <functional>

// The network view beside a QGraphicsView with the same boxes, titles, pins and curves, both 1920 x 1080:
// tools/bench BenchNetworkView [NUMBER OF MODULES]

namespace {

constexpr int columns = 40;
const QSize windowSize(1920, 1080);

/// Mean milliseconds from an input to its picture in the window system, with all that timers do meanwhile.
double timeOf(const std::function<void(int)>& frame)
{
    constexpr int frames = 120;
    QElapsedTimer timer;
    timer.start();
    for (int i = 1; i <= frames; ++i) {
        frame(i);
        QCoreApplication::processEvents();
        // Waits for the X server's answer, and so for what it was sent before.
        QCursor::pos();
    }
    return double(timer.nsecsElapsed()) / 1e6 / frames;
}

/// The mouse in frame i, in pixels from where it began. Panning goes away and comes back.
QPoint panWay(int i)
{
    return QPoint(-18, -6) * (60 - std::abs(i - 60));
}

QPoint dragWay(int i)
{
    return {20 + 3 * (60 - std::abs(i - 60)), 2 * i};
}

float zoomWay(int i)
{
    return 1 + 0.002F * float(i);
}

/// Every other row takes four images each from the row below it: twice as many connections as modules.
void fill(ORVANetwork& network, int count)
{
    std::vector<ORVAModule*> modules;
    for (int i = 0; i < count; ++i) {
        ORVAModule* const module = network.createModule(QStringLiteral("Station"));
        module->visual();
        module->setFrameCenter(i % columns * 136, i / columns * 104);
        module->visual()->snapToGrid();
        modules.push_back(module);
    }
    for (int i = 0; i + columns < count; ++i) {
        if (i / columns % 2 == 0) {
            for (int input = 0; input < 4; ++input) {
                const int source = i / columns * columns + columns + (i + 2 * input) % columns;
                modules[size_t(i)]->inputFields()[input]->connectFrom(
                    modules[size_t(std::min(source, count - 1))]->outputFields().first());
            }
        }
    }
}

class BoxItem : public QGraphicsItem
{
public:
    explicit BoxItem(ORVAModule* module) : _rect(QPointF(), module->frame().size()), _title(module->getDrawText())
    {
        setPos(module->frame().topLeft());
        setZValue(1);
    }

    QRectF boundingRect() const override { return _rect; }
    void paint(QPainter* painter, const QStyleOptionGraphicsItem* /*option*/, QWidget* /*widget*/) override
    {
        painter->setPen(QColor(60, 80, 140));
        painter->setBrush(QColor(90, 115, 190));
        painter->drawRoundedRect(_rect.adjusted(2, 1, -2, -5), 6, 6);
        painter->setBrush(Qt::white);
        const qreal middle = _rect.width() / 2;
        painter->drawEllipse(QPointF(middle, 6), 4, 4);
        for (const int offset : {-21, -7, 7, 21}) {
            painter->drawEllipse(QPointF(middle + offset, _rect.height() - 10), 4, 4);
        }
        painter->setPen(Qt::white);
        painter->drawText(_rect, Qt::AlignCenter, _title);
    }

private:
    QRectF _rect;
    QString _title;
};

struct Scene
{
    explicit Scene(ORVANetwork& network)
    {
        for (ORVAModule* const module : network.modules()) {
            boxes.push_back(new BoxItem(module));
            scene.addItem(boxes.back());
            for (ORVAField* const field : module->inputFields()) {
                if (field->connectedField()) {
                    auto* const source = static_cast<ORVAModule*>(field->connectedField()->owner());
                    curves.push_back({scene.addPath({}, QPen(QColor(44, 67, 216), 2.2)), source, module});
                    curves.back().update();
                }
            }
        }
    }

    struct Curve
    {
        QGraphicsPathItem* item;
        ORVAModule* source;
        ORVAModule* target;

        void update() const
        {
            const QPointF a(source->frame().center().x(), source->frame().top() - 8);
            const QPointF b(target->frame().center().x(), target->frame().bottom() + 3);
            const QPointF bend(0, std::abs(a.y() - b.y()) / 4 + 8);
            QPainterPath path(a);
            path.cubicTo(a - bend, b + bend, b);
            item->setPath(path);
        }
    };

    QGraphicsScene scene;
    std::vector<BoxItem*> boxes;
    std::vector<Curve> curves;
};

void send(QWidget* widget, QEvent::Type type, const QPoint& at, Qt::MouseButton button, Qt::MouseButtons buttons)
{
    QMouseEvent event(type, at, widget->mapToGlobal(at), button, buttons, Qt::NoModifier);
    QCoreApplication::sendEvent(widget, &event);
}

struct Times
{
    double pan, drag, zoom, pointing;
};

double dragTime(ORVAGLNetworkView* view, Qt::MouseButton button, const QPoint& start, QPoint (*way)(int))
{
    send(view, QEvent::MouseButtonPress, start, button, button);
    const double time = timeOf([&](int i) { send(view, QEvent::MouseMove, start + way(i), Qt::NoButton, button); });
    send(view, QEvent::MouseButtonRelease, start, button, Qt::NoButton);
    return time;
}

/// Microseconds.
double pointingTime(const std::function<void(const QPoint&)>& pointAt)
{
    constexpr int points = 20000;
    QElapsedTimer timer;
    timer.start();
    for (int i = 0; i < points; ++i) {
        pointAt({i * 37 % windowSize.width(), i * 11 % windowSize.height()});
    }
    return double(timer.nsecsElapsed()) / 1e3 / points;
}

const QPoint corner(-100, -60);

Times measureNetworkView(ORVANetwork& network, ORVAModule* moved, float zoom)
{
    ORVANetworkView window(nullptr);
    window.resize(windowSize);
    window.setNetwork(&network);
    window.show();
    ORVAGLNetworkView* const view = window.glView();
    const QRect home = moved->frame();
    const auto reset = [&] {
        moved->setFrame(home);
        network.deselectAll();
        view->setZoomFactor(zoom);
        view->setOrigin(float(corner.x()), float(corner.y()));
        QTest::qWait(300);
    };
    Times times = {};
    reset();
    times.pan = dragTime(view, Qt::MiddleButton, {1500, 900}, panWay);
    reset();
    times.drag = dragTime(view, Qt::LeftButton, view->mapWorldToView(home.center()), dragWay);
    reset();
    times.zoom = timeOf([&](int i) { view->zoomToCenter(zoom * zoomWay(i)); });
    reset();
    times.pointing = pointingTime([view](const QPoint& at) { view->getHitConnector(view->mapViewToWorld(at)); });

    const double band = dragTime(view, Qt::LeftButton, {2, 2}, [](int i) { return QPoint(9 * i, 5 * i); });
    reset();
    const QPoint pin = home.topLeft() + ORVAModuleVisualImpl::connectorOf(moved->inputFields().first())->center();
    const double connecting = dragTime(view, Qt::LeftButton, view->mapWorldToView(pin), dragWay);
    network.undo();
    std::printf("  rubber band %.2f ms, dragging a connection %.2f ms\n", band, connecting);
    return times;
}

Times measureGraphicsView(ORVANetwork& network, ORVAModule* moved, float zoom)
{
    Scene scene(network);
    // Room to scroll, however small the picture is.
    scene.scene.setSceneRect(QRectF(network.getModulesUnionRect(false)).adjusted(-9999, -9999, 9999, 9999));
    QGraphicsView view(&scene.scene);
    view.setRenderHint(QPainter::Antialiasing);
    view.resize(windowSize);
    view.scale(double(zoom), double(zoom));
    view.show();
    const auto scroll = [&](const QPoint& way) {
        view.horizontalScrollBar()->setValue(int(float(corner.x()) * zoom) - way.x());
        view.verticalScrollBar()->setValue(int(float(corner.y()) * zoom) - way.y());
    };
    const auto reset = [&] {
        scroll({});
        QTest::qWait(300);
    };
    Times times = {};
    reset();
    times.pan = timeOf([&](int i) { scroll(panWay(i)); });
    reset();
    BoxItem* const box = scene.boxes[size_t(network.modules().indexOf(moved))];
    std::vector<Scene::Curve> curves;
    std::copy_if(scene.curves.begin(), scene.curves.end(), std::back_inserter(curves), [moved](const auto& curve) {
        return curve.source == moved || curve.target == moved;
    });
    const QRect home = moved->frame();
    times.drag = timeOf([&](int i) {
        moved->setFrame(home.translated(dragWay(i) / zoom));
        box->setPos(moved->frame().topLeft());
        for (const Scene::Curve& curve : curves) {
            curve.update();
        }
    });
    moved->setFrame(home);
    times.pointing = pointingTime([&](const QPoint& at) { scene.scene.items(view.mapToScene(at)); });
    times.zoom = timeOf([&](int i) {
        const auto factor = double(zoom * zoomWay(i));
        view.setTransform(QTransform::fromScale(factor, factor));
    });
    return times;
}

void measure(int count)
{
    ORVANetwork network;
    fill(network, count);
    ORVAModule* const moved = network.getModuleAt({6 * 136, (count > columns * 5 ? 4 : 0) * 104});
    // At the second zoom a thousand modules are all in sight.
    for (const float zoom : {1.0F, 0.35F}) {
        std::printf("%d modules, zoom %.2f\n", count, double(zoom));
        const Times ours = measureNetworkView(network, moved, zoom);
        const Times theirs = measureGraphicsView(network, moved, zoom);
        const auto print = [](const char* what, const char* unit, double time, double other) {
            std::printf(
                "  %-9s %6.2f %s, QGraphicsView %6.2f: %4.1f times as fast\n", what, time, unit, other, other / time);
        };
        print("pan", "ms", ours.pan, theirs.pan);
        print("drag", "ms", ours.drag, theirs.drag);
        print("zoom", "ms", ours.zoom, theirs.zoom);
        print("hit test", "us", ours.pointing, theirs.pointing);
        std::fflush(stdout);
    }
}

/// What each of Qt's two OpenGL widgets needs to show a frame with nothing in it.
template <class Widget> double emptyFrameTime()
{
    struct Empty : Widget
    {
        void paintGL() override { glClear(GL_COLOR_BUFFER_BIT); }
    } widget;
    widget.resize(windowSize);
    widget.show();
    QTest::qWait(300);
    return timeOf([&widget](int) { widget.update(); });
}

void measureThumbnail()
{
    constexpr int side = 4096;
    constexpr int thumbnailSide = 256;
    ORVANetwork network;
    ORVAModule* const module = network.createModule(QStringLiteral("TestFormula"));
    module->lookupField(QStringLiteral("extent"))->setStringValue(QStringLiteral("4096 4096 500 1 1 1"));
    void* const image = module->outputFields().first()->getInputKXField();
    std::vector<uchar> slice(size_t(side) * side);
    const auto wholeSlice = [&] {
        void* buffer = slice.data();
        KXImageGetScaledTile6D(image, &buffer, 0, 0, 7, 0, 0, 0, side, side, 1, 1, 1, 1, 1, 0, 20000, 0, 255.99);
    };
    const auto scaled = [&] {
        return QImage(slice.data(), side, side, QImage::Format_Grayscale8)
            .scaled(thumbnailSide, thumbnailSide, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    };
    // All find the slice computed.
    wholeSlice();
    ORVAGLTexture texture;
    const double ours = timeOf([&](int) { texture.setImageFromKX(image, 7, 0, thumbnailSide); });
    const double fetching = timeOf([&](int) { wholeSlice(); });
    const double scaling = timeOf([&](int) { scaled(); });
    std::printf(
        "thumbnail of 4096 x 4096 x 500: %.1f ms; the whole slice %.1f ms and QImage::scaled %.1f ms\n", ours, fetching,
        scaling);
}

} // namespace

int main(int argc, char** argv)
{
    NetworkViewEnvironment::requestOpenGL();
    QApplication application(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    const NetworkViewEnvironment environment;
    environment.define(
        QStringLiteral("bench.def"),
        QStringLiteral(
            "MacroModule Station { Interface { Inputs { Field a { type = Image } Field b { type = Image }"
            " Field c { type = Image } Field d { type = Image } } Outputs { Field r { type = Image } } } }"));
    if (QGuiApplication::primaryScreen()->size().width() < windowSize.width()) {
        std::fprintf(stderr, "The display is too small.\n");
        return 1;
    }
    if (argc > 1) {
        measure(std::atoi(argv[1]));
        return 0;
    }
    for (const int count : {100, 1000, 5000}) {
        measure(count);
    }
    std::printf("empty frame: QGLWidget %.2f ms, ", emptyFrameTime<QGLWidget>());
    std::printf("QOpenGLWidget %.2f ms\n", emptyFrameTime<QOpenGLWidget>());
    measureThumbnail();
    return 0;
}
