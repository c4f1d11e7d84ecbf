#include "ORVAGLNetworkView.h"

#include "ORVAField.h"
#include "ORVAFieldConnector.h"
#include "ORVAGLCanvas.h"
#include "ORVAGLNetworkViewTip.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleVisual.h"
#include "ORVAModuleVisualImpl.h"
#include "ORVANetwork.h"
#include "ORVANetworkPrefs.h"

#include <QHelpEvent>

#include <algorithm>

namespace {

constexpr float smallestZoom = 0.01F;
constexpr float largestZoom = 100;

} // namespace

ORVAGLNetworkView::ORVAGLNetworkView(QWidget* parent) :
    ORVASharedGLWidget(parent), _canvas(std::make_unique<ORVAGLCanvas>()), _tip(new ORVAGLNetworkViewTip(this)),
    _navigator(this)
{
    setAcceptDrops(true);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
}

ORVAGLNetworkView::~ORVAGLNetworkView()
{
    makeCurrent();
    _canvas->free();
}

// --- what is seen ----------------------------------------------------------------------------------------------------

void ORVAGLNetworkView::setNetwork(ORVANetwork* network)
{
    _network = network;
    if (network) {
        network->createVisuals();
        connect(
            network, &ORVANetwork::needsRedraw, this, &ORVAGLNetworkView::updateView, Qt::UniqueConnection);
    }
    updateView();
}

ORVANetwork* ORVAGLNetworkView::network() const
{
    return _network;
}

QSize ORVAGLNetworkView::sizeHint() const
{
    return {400, 400};
}

void ORVAGLNetworkView::setOrigin(float x, float y)
{
    _originX = x;
    _originY = y;
    updateNow(QRect());
}

void ORVAGLNetworkView::setZoomFactor(float zoom)
{
    if (!(zoom > 0)) {
        orvaError("ORVAGLNetworkView") << "Cannot set the network zoom to \"" << double(zoom) << "\"";
        return;
    }
    _zoom = std::clamp(zoom, smallestZoom, largestZoom);
    updateNow();
}

void ORVAGLNetworkView::zoomToCenter(float newzoom)
{
    const float zoom = std::clamp(newzoom, smallestZoom, largestZoom);
    _originX += (float(width()) / _zoom - float(width()) / zoom) * 0.5F;
    _originY += (float(height()) / _zoom - float(height()) / zoom) * 0.5F;
    _zoom = zoom;
    updateNow();
}

QPoint ORVAGLNetworkView::mapViewToWorld(const QPoint& p) const
{
    const QPointF exact = mapViewToWorldF(p);
    return {int(exact.x()), int(exact.y())};
}

QPointF ORVAGLNetworkView::mapViewToWorldF(const QPoint& p) const
{
    return {float(p.x()) / _zoom + _originX, float(p.y()) / _zoom + _originY};
}

QPoint ORVAGLNetworkView::mapWorldToView(const QPoint& p) const
{
    return {int((float(p.x()) - _originX) * _zoom), int((float(p.y()) - _originY) * _zoom)};
}

void ORVAGLNetworkView::updateView()
{
    update();
}

void ORVAGLNetworkView::updateNow()
{
    updateGL();
}

void ORVAGLNetworkView::updateNow(const QRect& changed)
{
    _changed = &changed;
    updateGL();
    _changed = nullptr;
}

// --- items -----------------------------------------------------------------------------------------------------------

std::vector<ORVAGLNetworkView::Item>& ORVAGLNetworkView::items()
{
    if (!_network->modules().isSharedWith(_listedModules)) {
        listItems();
    }
    return _items;
}

void ORVAGLNetworkView::listItems()
{
    _listedModules = _network->modules();
    _items.clear();
    _movingItems.clear();
    for (auto module = _listedModules.crbegin(); module != _listedModules.crend(); ++module) {
        if ((*module)->group()) {
            continue;
        }
        const auto* const visual = static_cast<ORVAModuleVisualImpl*>((*module)->visual());
        if (_mode == Mode::MovingModules && ((*module)->isSelected() || visual->hasSelectedSource())) {
            _movingItems.push_back(_items.size());
        }
        _items.push_back({*module, visual->boxArea(), visual->connectionsArea()});
    }
}

void ORVAGLNetworkView::updateMovedItems()
{
    if (!_network->modules().isSharedWith(_listedModules) || _movingItems.empty()) {
        listItems();
    }
    QRect changed;
    for (const size_t index : _movingItems) {
        Item& item = _items[index];
        const auto* const visual = static_cast<ORVAModuleVisualImpl*>(item.module->visual());
        changed |= item.area();
        item.box = visual->boxArea();
        item.connections = visual->connectionsArea();
        changed |= item.area();
    }
    updateNow(changed);
}

void ORVAGLNetworkView::updateConnector(const ORVAFieldConnector* connector)
{
    if (ORVANetworkPrefs::self()->showConnectorDetails()) {
        updateNow();
        return;
    }
    auto* const module = connector ? qobject_cast<ORVAModule*>(connector->field()->owner()) : nullptr;
    updateNow(module ? module->frame() : QRect());
}

// --- painting --------------------------------------------------------------------------------------------------------

void ORVAGLNetworkView::initializeGL()
{
    ORVASharedGLWidget::initializeGL();
}

void ORVAGLNetworkView::resizeGL(int /*width*/, int /*height*/) {}

void ORVAGLNetworkView::glDraw()
{
    // The old picture stays while the network is being changed.
    if (!_network || !_network->redrawLocked()) {
        ORVASharedGLWidget::glDraw();
    }
}

void ORVAGLNetworkView::paintGL()
{
    // What listens to the signal may repaint in turn.
    const QRect* const changed = _changed;
    _changed = nullptr;
    if (_network) {
        emit needsScrollBarUpdate();
        if (!changed) {
            listItems();
        }
    }
    const double ratio = devicePixelRatioF();
    const ORVAGLCanvas::View view = {size() * ratio, double(_originX), double(_originY), double(_zoom) * ratio, ratio,
                                     ORVANetworkPrefs::networkBgColor()};
    const QRectF changedPart = changed ? QRectF(*changed) : QRectF();
    do {
        _canvas->begin(view, changed ? &changedPart : nullptr);
        if (_network) {
            drawNetwork();
            _canvas->beginOverlay();
            drawSelection();
            drawLogo();
        }
    } while (!_canvas->end());
}

void ORVAGLNetworkView::drawNetwork()
{
    const QRectF wanted = _canvas->wantedWorld();
    if (wanted.isEmpty()) {
        return;
    }
    for (const Item& item : items()) {
        if (wanted.intersects(item.connections)) {
            item.module->visual()->drawConnections(this);
        }
    }
    for (const Item& item : items()) {
        if (wanted.intersects(item.box)) {
            item.module->visual()->drawGL(this);
        }
    }
    ORVAModule* const module = ORVANetworkPrefs::self()->showConnectorDetails() ? overlayModule() : nullptr;
    if (module) {
        module->visual()->drawOverlayGL(this);
    }
}

ORVAModule* ORVAGLNetworkView::overlayModule() const
{
    return _mode == Mode::Connecting && _connectingModule ? _connectingModule.data()
                                                          : _network->getSingleSelectedModule();
}

void ORVAGLNetworkView::drawSelection()
{
    if (_mode == Mode::RubberBand) {
        const QRect band = QRect(_bandStart, _bandEnd).normalized();
        const QRgb color = ORVANetworkPrefs::networkSelectionColor();
        const QPointF corners[] = {band.topLeft(), band.topRight() + QPoint(1, 0), band.bottomRight() + QPoint(1, 1),
                                   band.bottomLeft() + QPoint(0, 1)};
        _canvas->setColor(qRgba(qRed(color), qGreen(color), qBlue(color), 50));
        _canvas->rectangle(
            QRectF(_canvas->map(corners[0]), _canvas->map(corners[2])), ORVAGLAtlas::self().white());
        _canvas->setColor(color);
        _canvas->setLineWidth(2 / double(_zoom));
        for (int i = 0; i < 4; ++i) {
            _canvas->line(corners[i], corners[(i + 1) % 4]);
        }
    } else if (_mode == Mode::Connecting) {
        const ORVAFieldConnector* const source = _sourceConnector.get();
        const ORVAFieldConnector* const target = _targetConnector.get();
        _canvas->setColor(
            !source || !target              ? ORVANetworkPrefs::networkConnectionLineColor()
                : source->canConnectTo(target) ? ORVANetworkPrefs::networkConnectionPossibleColor()
                                               : ORVANetworkPrefs::networkConnectionNotPossibleColor());
        _canvas->setLineWidth(2.2 / double(_zoom));
        _canvas->line(_lineStart, _lineEnd);
    }
}

void ORVAGLNetworkView::drawBezierCurve(const QPointF points[4])
{
    ORVAGLCanvas::current()->bezier(points);
}

bool ORVAGLNetworkView::event(QEvent* event)
{
    if (event->type() == QEvent::ToolTip) {
        _tip->maybeTip(static_cast<QHelpEvent*>(event)->pos());
        event->accept();
        return true;
    }
    if (event->type() == QEvent::FocusIn) {
        updateView();
    }
    return ORVASharedGLWidget::event(event);
}

#include "moc_ORVAGLNetworkView.cpp"
