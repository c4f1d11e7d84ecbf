#include "NetworkViewEnvironment.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QGraphicsItem>
#include <QGraphicsScene>
#include <QGraphicsView>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

#include <algorithm>
#include <cstdio>
#include <functional>

// The network view beside a QGraphicsView with the same boxes, titles, pins and curves, both 1920 x 1080.

namespace {

constexpr int columns = 40;
constexpr int frames = 120;
constexpr int slowFrames = 30;

/// Milliseconds.
double medianOf(int count, const std::function<void(int)>& frame)
{
    std::vector<double> times;
    for (int i = 0; i < count; ++i) {
        QElapsedTimer timer;
        timer.start();
        frame(i);
        times.push_back(double(timer.nsecsElapsed()) / 1e6);
    }
    std::nth_element(times.begin(), times.begin() + count / 2, times.end());
    return times[count / 2];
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

void measure(int count)
{
    ORVANetwork network;
    fill(network, count);
    ORVANetworkView view(nullptr);
    view.resize(1920, 1080);
    view.setNetwork(&network);
    view.show();
    QTest::qWait(300);
    ORVAGLNetworkView* const gl = view.glView();

    Scene scene(network);
    QGraphicsView graphics(&scene.scene);
    // Room to scroll, however small the picture is.
    scene.scene.setSceneRect(QRectF(network.getModulesUnionRect(false)).adjusted(-9999, -9999, 9999, 9999));
    graphics.setRenderHint(QPainter::Antialiasing);
    graphics.resize(1920, 1080);

    ORVAModule* const moved = network.getModuleAt({6 * 136, (count > columns * 4 ? 4 : 0) * 104});
    const QPoint home = moved->frame().center();
    const float fitting = std::min(1.0F, 1900.0F / (columns * 136));
    for (const float zoom : {1.0F, fitting}) {
        view.show();
        QTest::qWait(100);
        gl->setZoomFactor(zoom);
        gl->setOrigin(-100, -60);
        QTest::qWait(300);
        const auto path = [](int i) { return QPoint(900 + i * 7 % 400, 500 + i * 5 % 300); };
        send(gl, QEvent::MouseButtonPress, path(0), Qt::MiddleButton, Qt::MiddleButton);
        const double pan = medianOf(frames, [&](int i) {
            send(gl, QEvent::MouseMove, path(i), Qt::NoButton, Qt::MiddleButton);
        });
        send(gl, QEvent::MouseButtonRelease, path(0), Qt::MiddleButton, Qt::NoButton);

        gl->setOrigin(-100, -60);
        moved->setFrameCenter(home.x(), home.y());
        const QPoint start = gl->mapWorldToView(moved->frame().center());
        const auto way = [&start](int i) { return start + QPoint(20 + i % 60 * 3, i % 40 * 3); };
        send(gl, QEvent::MouseButtonPress, start, Qt::LeftButton, Qt::LeftButton);
        const double drag = medianOf(frames, [&](int i) {
            send(gl, QEvent::MouseMove, way(i), Qt::NoButton, Qt::LeftButton);
        });
        send(gl, QEvent::MouseButtonRelease, start, Qt::LeftButton, Qt::NoButton);
        const double zooming = medianOf(frames, [&](int i) { gl->zoomToCenter(zoom * (1 + 0.002F * float(i % 50))); });
        const double hover = medianOf(frames, [&](int i) {
            send(gl, QEvent::MouseMove, path(i), Qt::NoButton, Qt::NoButton);
        });
        view.hide();

        graphics.resetTransform();
        graphics.scale(double(zoom), double(zoom));
        graphics.show();
        QTest::qWait(300);
        const auto painted = [] { QCoreApplication::processEvents(); };
        graphics.centerOn(moved->frame().center());
        const int left = graphics.horizontalScrollBar()->value();
        const int top = graphics.verticalScrollBar()->value();
        const double otherPan = medianOf(slowFrames, [&](int i) {
            graphics.horizontalScrollBar()->setValue(left + i * 7 % 400);
            graphics.verticalScrollBar()->setValue(top + i * 5 % 300);
            painted();
        });
        graphics.centerOn(moved->frame().center());
        painted();
        const auto index = size_t(network.modules().indexOf(moved));
        const double otherDrag = medianOf(slowFrames, [&](int i) {
            const QPoint to = (way(i) - start) / zoom;
            moved->setFrameCenter(home.x() + to.x(), home.y() + to.y());
            scene.boxes[index]->setPos(moved->frame().topLeft());
            for (const Scene::Curve& curve : scene.curves) {
                if (curve.source == moved || curve.target == moved) {
                    curve.update();
                }
            }
            painted();
        });
        const double otherZoom = medianOf(slowFrames, [&](int i) {
            graphics.resetTransform();
            const double factor = double(zoom) * (1 + 0.002 * (i % 50));
            graphics.scale(factor, factor);
            painted();
        });
        graphics.hide();
        std::printf(
            "%5d modules, zoom %.2f | pan %5.2f ms, QGraphicsView %6.2f, %4.1fx | drag %5.2f, %6.2f, %4.1fx"
            " | zoom %5.2f, %6.2f, %4.1fx | hover %.3f\n",
            count, double(zoom), pan, otherPan, otherPan / pan, drag, otherDrag, otherDrag / drag, zooming, otherZoom,
            otherZoom / zooming, hover);
        std::fflush(stdout);
    }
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
        QStringLiteral("MacroModule Station { Interface { Inputs { Field a { type = Image } Field b { type = Image }"
                       " Field c { type = Image } Field d { type = Image } } Outputs { Field r { type = Image } } } }"));
    for (const int count : {100, 1000, 5000}) {
        measure(count);
    }
    return 0;
}
