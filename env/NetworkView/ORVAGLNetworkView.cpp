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
#include <QOpenGLFramebufferObject>
#include <QPainter>

#include <algorithm>
#include <utility>

namespace {

constexpr float smallestZoom = 0.01F;
constexpr float largestZoom = 100;

} // namespace

ORVAGLNetworkView::ORVAGLNetworkView(QWidget* parent)
    : ORVASharedGLWidget(parent), _canvas(std::make_unique<ORVAGLCanvas>()), _tip(new ORVAGLNetworkViewTip(this)),
      _navigator(this)
{
    setAcceptDrops(true);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    setAutoBufferSwap(false);
}

ORVAGLNetworkView::~ORVAGLNetworkView()
{
    if (isValid()) {
        makeCurrent();
        _canvas->free();
    }
}

// --- what is seen ----------------------------------------------------------------------------------------------------

void ORVAGLNetworkView::setNetwork(ORVANetwork* network)
{
    _network = network;
    _index.invalidate();
    if (network) {
        network->createVisuals();
        connect(network, &ORVANetwork::needsRedraw, this, &ORVAGLNetworkView::updateView, Qt::UniqueConnection);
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

float ORVAGLNetworkView::usableZoom(float zoom)
{
    return zoom > smallestZoom ? std::min(zoom, largestZoom) : smallestZoom;
}

void ORVAGLNetworkView::setZoomFactor(float zoom)
{
    if (!(zoom > 0)) {
        orvaError("ORVAGLNetworkView") << "Cannot set the network zoom to \"0\"";
        return;
    }
    _zoom = usableZoom(zoom);
    updateNow(QRect());
}

void ORVAGLNetworkView::zoomToCenter(float newzoom)
{
    const float zoom = usableZoom(newzoom);
    _originX += (float(width()) / _zoom - float(width()) / zoom) * 0.5F;
    _originY += (float(height()) / _zoom - float(height()) / zoom) * 0.5F;
    _zoom = zoom;
    updateNow(QRect());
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
    _index.invalidate();
    update();
}

void ORVAGLNetworkView::updateNow()
{
    _index.invalidate();
    updateGL();
}

void ORVAGLNetworkView::updateNow(const QRect& changed)
{
    _changed = &changed;
    updateGL();
    _changed = nullptr;
}

// --- what lies where -------------------------------------------------------------------------------------------------

ORVANetworkIndex& ORVAGLNetworkView::index() const
{
    if (!_index.isCurrent(*_network)) {
        _canvas->invalidate();
        _index.update(*_network);
    }
    return _index;
}

QRect ORVAGLNetworkView::modulesRect() const
{
    return _network ? index().frames() : QRect();
}

bool ORVAGLNetworkView::shows(const ORVAModule* module) const
{
    return module && _network && index().contains(module);
}

ORVAFieldConnector* ORVAGLNetworkView::connectorOf(const ORVAField* field) const
{
    return shows(ORVAModuleVisualImpl::moduleOf(field)) ? ORVAModuleVisualImpl::connectorOf(field) : nullptr;
}

// --- painting --------------------------------------------------------------------------------------------------------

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
    const QRect* const changed = std::exchange(_changed, nullptr);
    if (changed) {
        _canvas->invalidate(*changed);
    } else {
        _index.invalidate();
        _canvas->invalidate();
    }
    if (_network) {
        emit needsScrollBarUpdate();
        index();
    }
    const double ratio = devicePixelRatioF();
    const ORVAGLCanvas::View view = {size() * ratio,
                                     double(_originX),
                                     double(_originY),
                                     double(_zoom) * ratio,
                                     ratio,
                                     ORVANetworkPrefs::networkBgColor()};
    // QWidget::grab() paints into a picture. The window may be covered or not shown yet.
    const QPaintDevice* const target = redirected(nullptr);
    std::unique_ptr<QOpenGLFramebufferObject> picture;
    if (target && target != this) {
        picture = std::make_unique<QOpenGLFramebufferObject>(view.size);
        picture->bind();
    }
    do {
        _canvas->begin(view);
        if (_network) {
            drawNetwork();
            _canvas->beginOverlay();
            drawOverlay();
            drawSelection();
            drawLogo();
        }
    } while (!_canvas->end(canShowParts() && changed));
    if (picture) {
        QPainter(this).drawImage(rect(), picture->toImage());
        // The canvas takes it for the window's last frame.
        update();
    } else {
        showFrame(_canvas->shownPart());
    }
}

bool ORVAGLNetworkView::wants(const QRect& area, bool belongsToSelection) const
{
    return _canvas->isOverlaying() == (belongsToSelection && isDraggingModules()) && _canvas->wants(area);
}

void ORVAGLNetworkView::drawItems(const std::vector<const ORVANetworkIndex::Item*>& items)
{
    for (const ORVANetworkIndex::Item* const item : items) {
        if (_canvas->wants(item->connections) && !item->module->group()) {
            item->module->visual()->drawConnections(this);
        }
    }
    for (const ORVANetworkIndex::Item* const item : items) {
        if (wants(item->box, item->module->isSelected()) && !item->module->group()) {
            item->module->visual()->drawGL(this);
        }
    }
}

void ORVAGLNetworkView::drawNetwork()
{
    drawItems(_index.itemsIn(_canvas->wantedWorld()));
}

void ORVAGLNetworkView::drawOverlay()
{
    if (isDraggingModules()) {
        drawItems({_index.movingItems().begin(), _index.movingItems().end()});
    }
    ORVAModule* const module = _mode == Mode::Connecting
                                   ? ORVAModuleVisualImpl::moduleOf(_targetField ? _targetField : _sourceField)
                                   : _index.singleSelectedModule();
    if (shows(module)) {
        module->visual()->drawOverlayGL(this);
    }
}

void ORVAGLNetworkView::drawSelection()
{
    if (_mode == Mode::RubberBand) {
        const QRect band = QRect(_bandStart, _bandEnd).normalized();
        const QRgb color = ORVANetworkPrefs::networkSelectionColor();
        const QRectF area(band);
        _canvas->setColor(qRgba(qRed(color), qGreen(color), qBlue(color), 50));
        _canvas->fill(area);
        _canvas->setColor(color);
        _canvas->setLineWidth(2 / double(_zoom));
        const QPointF top(area.center().x(), area.top());
        _canvas->polyline({top, area.topRight(), area.bottomRight(), area.bottomLeft(), area.topLeft(), top});
    } else if (_mode == Mode::Connecting) {
        const ORVAFieldConnector* const source = connectorOf(_sourceField);
        const ORVAFieldConnector* const target = connectorOf(_targetField);
        _canvas->setColor(
            !source || !target             ? ORVANetworkPrefs::networkConnectionLineColor()
            : source->canConnectTo(target) ? ORVANetworkPrefs::networkConnectionPossibleColor()
                                           : ORVANetworkPrefs::networkConnectionNotPossibleColor());
        _canvas->setLineWidth(2.2 / double(_zoom));
        _canvas->polyline({_lineStart, _lineEnd});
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
