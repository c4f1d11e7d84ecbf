// Mouse, keyboard, tool tips and context menus of the network view.

#include "ORVACoreServices.h"
#include "ORVAField.h"
#include "ORVAFieldConnector.h"
#include "ORVAFieldMonitor.h"
#include "ORVAGLNetworkView.h"
#include "ORVAModule.h"
#include "ORVAModuleVisual.h"
#include "ORVAModuleVisualImpl.h"
#include "ORVANetwork.h"

#include <QContextMenuEvent>
#include <QCursor>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QWheelEvent>

#include <algorithm>

namespace {

constexpr int autoScrollInterval = 50; // ms
constexpr int dragThreshold = 8;       // pixels
constexpr int largestScrollStep = 16;  // pixels
constexpr int keyStep = 16;            // world units
constexpr float nearestDistance = 1025;
/// The strips of a module's box where its connectors sit.
constexpr int connectorStrip = 14;

} // namespace

// --- connectors by their fields --------------------------------------------------------------------------------------

ORVAGLNetworkView::ConnectorRef& ORVAGLNetworkView::ConnectorRef::operator=(ORVAFieldConnector* connector)
{
    _field = connector ? connector->field() : nullptr;
    return *this;
}

ORVAFieldConnector* ORVAGLNetworkView::ConnectorRef::get() const
{
    return _field ? ORVAModuleVisualImpl::connectorOf(_field) : nullptr;
}

void ORVAGLNetworkView::ConnectorRef::setHighlighted(bool flag) const
{
    if (ORVAFieldConnector* const connector = get()) {
        connector->setHighlighted(flag);
    }
}

ORVAFieldConnector* ORVAGLNetworkView::getHitConnector(const QPoint& worldPoint) const
{
    ORVAModule* const module = _network ? _network->getModuleAt(worldPoint) : nullptr;
    return module ? module->visual()->getHitConnector(worldPoint) : nullptr;
}

ORVAFieldConnector* ORVAGLNetworkView::getNearestConnectorForConnector(
    const QPoint& worldPoint, ORVAFieldConnector* source)
{
    if (ORVAFieldConnector* const hit = getHitConnector(worldPoint)) {
        return hit;
    }
    ORVAFieldConnector* nearest = nullptr;
    float best = nearestDistance;
    constexpr int attraction = 32;
    for (const Item& item : items()) {
        if (!item.box.adjusted(-attraction, -attraction, attraction, attraction).contains(worldPoint)) {
            continue;
        }
        float distance = nearestDistance;
        ORVAFieldConnector* const connector =
            item.module->visual()->getNearestConnectorForConnector(worldPoint, source, distance);
        if (connector && distance < best) {
            best = distance;
            nearest = connector;
        }
    }
    return nearest;
}

// --- press -----------------------------------------------------------------------------------------------------------

void ORVAGLNetworkView::mousePressEvent(QMouseEvent* event)
{
    if (!_network || _panning || _leftButton) {
        return;
    }
    const QPoint worldPoint = mapViewToWorld(event->pos());
    ORVAModule* const selected = _network->getSingleSelectedModule();
    if (selected && selected->visual()->handleOverlayEvent(this, event, worldPoint)) {
        _eventModule = selected;
        _eventPoint = worldPoint;
        return;
    }
    if (event->button() == Qt::MiddleButton) {
        _panning = true;
        _lastPosition = event->pos();
        _lastWorldPosition = worldPoint;
    } else if (event->button() == Qt::LeftButton) {
        pressLeft(event->pos(), worldPoint, event->modifiers() & Qt::ShiftModifier);
    }
}

void ORVAGLNetworkView::pressLeft(const QPoint& position, const QPoint& worldPoint, bool shift)
{
    _autoScrollTimer.start(autoScrollInterval, this);
    _pressPosition = _lastPosition = position;
    _lastWorldPosition = worldPoint;
    _notMoved = true;
    _leftButton = true;

    if (ORVAFieldConnector* const connector = getHitConnector(worldPoint)) {
        _sourceConnector = connector;
        _targetConnector = connector;
        _lineStart = _lineEnd = worldPoint;
        _mode = Mode::Connecting;
        connector->setHighlighted(true);
        updateNow();
        ORVAField* const field = connector->field();
        ORVANetwork::setLastClickedOutputField(field->isInput() ? field->connectedField() : field);
        return;
    }
    ORVAModule* const module = _network->getModuleAt(worldPoint);
    if (!module) {
        _mode = Mode::RubberBand;
        _bandStart = _bandEnd = worldPoint;
        if (shift) {
            _selectedBefore = std::make_unique<QSet<QString>>();
            for (const ORVAModule* const selected : _network->selectedModules()) {
                _selectedBefore->insert(selected->objectName());
            }
        }
        return;
    }
    if (shift) {
        module->setSelected(!module->isSelected());
        _network->redraw();
        _network->emitSelectionChanged();
        return;
    }
    _mode = Mode::MovingModules;
    if (!module->isSelected()) {
        _network->deselectAll();
        module->setSelected(true);
        _network->emitSelectionChanged();
    }
}

// --- move ------------------------------------------------------------------------------------------------------------

void ORVAGLNetworkView::mouseMoveEvent(QMouseEvent* event)
{
    if (!_network || (_eventModule && _eventModule->visual()->handleOverlayEvent(this, event, _eventPoint))) {
        return;
    }
    if (_panning) {
        pan(event->pos());
    } else if (_leftButton) {
        dragLeft(event->pos(), mapViewToWorld(event->pos()), event->modifiers());
    } else {
        hover(mapViewToWorld(event->pos()));
    }
}

void ORVAGLNetworkView::pan(const QPoint& position)
{
    const QPoint way = position - _lastPosition;
    _lastPosition = position;
    setOrigin(_originX - float(way.x()) / _zoom, _originY - float(way.y()) / _zoom);
}

void ORVAGLNetworkView::dragLeft(const QPoint& position, const QPoint& worldPoint, Qt::KeyboardModifiers modifiers)
{
    if (modifiers & Qt::AltModifier) {
        // One move can be as long as the screen is high.
        constexpr int range = 256;
        const int way = std::clamp(position.y() - _lastPosition.y(), -range, range / 2);
        zoomToCenter(_zoom * float(range) / float(range - way));
    } else if (modifiers & Qt::ControlModifier) {
        pan(position);
    } else if (_mode == Mode::MovingModules) {
        _notMoved = _notMoved && (_pressPosition - position).manhattanLength() <= dragThreshold;
        if (!_notMoved) {
            _network->translateSelection(worldPoint - _lastWorldPosition);
            updateMovedItems();
        }
    } else if (_mode == Mode::RubberBand) {
        _bandEnd = worldPoint;
        updateSelection();
        updateNow();
    } else if (_mode == Mode::Connecting) {
        dragConnection(worldPoint);
    }
    _lastPosition = position;
    _lastWorldPosition = mapViewToWorld(position);
}

void ORVAGLNetworkView::dragConnection(const QPoint& worldPoint)
{
    _lineEnd = worldPoint;
    ORVAFieldConnector* const source = _sourceConnector.get();
    if (!source) {
        // Its module was deleted during the drag.
        _mode = Mode::Idle;
        updateNow();
        return;
    }
    ORVAFieldConnector* const oldTarget = _targetConnector.get();
    if (oldTarget && oldTarget != source) {
        oldTarget->setHighlighted(false);
    }
    ORVAFieldConnector* const target = getNearestConnectorForConnector(worldPoint, source);
    if (target) {
        target->setHighlighted(true);
    }
    if (target != oldTarget) {
        _targetConnector = target;
        _connectingModule = qobject_cast<ORVAModule*>((target ? target : source)->field()->owner());
        updateConnector(oldTarget);
    }
    updateConnector(target);
}

void ORVAGLNetworkView::hover(const QPoint& worldPoint)
{
    ORVAFieldConnector* const old = _sourceConnector.get();
    ORVAFieldConnector* const connector = getHitConnector(worldPoint);
    if (connector == old) {
        return;
    }
    _sourceConnector = connector;
    if (old) {
        old->setHighlighted(false);
        updateConnector(old);
    }
    if (connector) {
        connector->setHighlighted(true);
        updateConnector(connector);
    }
}

void ORVAGLNetworkView::updateSelection()
{
    const QRect band = QRect(_bandStart, _bandEnd).normalized();
    for (ORVAModule* const module : _network->modules()) {
        module->setSelected(
            module->frame().intersects(band) || (_selectedBefore && _selectedBefore->contains(module->objectName())));
    }
    _network->redraw();
}

// --- release ---------------------------------------------------------------------------------------------------------

void ORVAGLNetworkView::mouseReleaseEvent(QMouseEvent* event)
{
    _connectingModule = nullptr;
    if (const QPointer<ORVAModule> module = _eventModule) {
        _eventModule = nullptr;
        if (module->visual()->handleOverlayEvent(this, event, _eventPoint)) {
            return;
        }
    }
    if (_panning) {
        _panning = event->button() != Qt::MiddleButton;
        return;
    }
    if (event->button() != Qt::LeftButton || !_leftButton) {
        return;
    }
    _autoScrollTimer.stop();
    _leftButton = false;
    const Mode mode = _mode;
    _mode = Mode::Idle;
    if (_network) {
        if (mode == Mode::RubberBand) {
            _network->emitSelectionChanged();
        } else if (mode == Mode::Connecting) {
            finishConnection();
        } else if (mode == Mode::MovingModules && !_notMoved) {
            _network->snapSelectionToGrid();
        }
    }
    _selectedBefore.reset();
    updateNow();
}

void ORVAGLNetworkView::finishConnection()
{
    ORVAFieldConnector* const source = _sourceConnector.get();
    ORVAFieldConnector* const target = _targetConnector.get();
    _sourceConnector.setHighlighted(false);
    _targetConnector.setHighlighted(false);
    _sourceConnector = nullptr;
    _targetConnector = nullptr;
    if (!source) {
        return;
    }
    const QPointer<ORVAField> field = source->field();
    ORVAFieldMonitor* const monitor = ORVAFieldMonitor::self();
    if (target) {
        if (source->canConnectTo(target)) {
            const QPointer<ORVAField> input = field->isInput() ? field.data() : target->field();
            ORVAField* const output = field->isInput() ? target->field() : field.data();
            input->connectFromUndoable(output);
            if (input) {
                monitor->emitFieldConnectedFromGUI(input);
            }
        }
    } else if (field->isInput()) {
        field->disconnectUndoable();
        if (field) {
            monitor->emitFieldDisconnectedFromGUI(field);
        }
    } else {
        field->disconnectOutputsUndoable();
        // The network announces the field again.
        ORVANetwork::setLastClickedOutputField(ORVANetwork::lastClickedOutputField());
        if (field) {
            monitor->emitFieldDisconnectAllFromGUI(field);
        }
    }
}

void ORVAGLNetworkView::mouseDoubleClickEvent(QMouseEvent* event)
{
    ORVAModule* const module = _network ? _network->getModuleAt(mapViewToWorld(event->pos())) : nullptr;
    if (module) {
        module->doubleClickAction();
    } else {
        showAll(true, true);
    }
}

// --- scrolling -------------------------------------------------------------------------------------------------------

void ORVAGLNetworkView::autoScroll()
{
    if (!_network) {
        return;
    }
    const QPoint cursor = mapFromGlobal(QCursor::pos());
    if (_mode == Mode::MovingModules || _mode == Mode::Connecting) {
        scrollToCursor(cursor);
        const QPoint worldPoint = mapViewToWorld(cursor);
        if (_mode == Mode::Connecting) {
            _lineEnd = worldPoint;
        } else if (!_notMoved) {
            _network->translateSelection(worldPoint - _lastWorldPosition);
        }
        _lastWorldPosition = worldPoint;
    }
    updateNow();
}

void ORVAGLNetworkView::scrollToCursor(const QPoint& position)
{
    const auto step = [this](int at, int size) {
        const int beyond = at < 0 ? at : std::max(0, at - size);
        return float(std::clamp(beyond, -largestScrollStep, largestScrollStep)) / _zoom;
    };
    _originX += step(position.x(), width());
    _originY += step(position.y(), height());
}

void ORVAGLNetworkView::scrollToMakePointVisible(const QPoint& worldPoint)
{
    const auto scrolled = [this](float origin, int size, int point) {
        const int end = int(float(size) / _zoom + origin);
        const float start = std::min(origin, float(point));
        return point > end ? start + float(point - end) : start;
    };
    _originX = scrolled(_originX, width(), worldPoint.x());
    _originY = scrolled(_originY, height(), worldPoint.y());
}

void ORVAGLNetworkView::wheelEvent(QWheelEvent* event)
{
    const int turned = event->angleDelta().y();
    if (turned) {
        zoomToCenter(_zoom * (turned > 0 ? 0.9F : 1.1F));
    }
    event->accept();
}

// --- keyboard --------------------------------------------------------------------------------------------------------

void ORVAGLNetworkView::moveSelection(int x, int y)
{
    if (_network->hasSelection()) {
        _network->translateSelection({x, y});
        _network->snapSelectionToGrid();
        updateNow();
    } else {
        setOrigin(_originX + float(x), _originY + float(y));
    }
}

void ORVAGLNetworkView::keyPressEvent(QKeyEvent* event)
{
    if (!_network) {
        ORVASharedGLWidget::keyPressEvent(event);
        return;
    }
    switch (event->key()) {
    case Qt::Key_Left:
        moveSelection(-keyStep, 0);
        return;
    case Qt::Key_Right:
        moveSelection(keyStep, 0);
        return;
    case Qt::Key_Up:
        moveSelection(0, -keyStep);
        return;
    case Qt::Key_Down:
        moveSelection(0, keyStep);
        return;
    case Qt::Key_Plus:
        zoomIn();
        return;
    case Qt::Key_Minus:
        zoomOut();
        return;
    case Qt::Key_Delete:
    case Qt::Key_Backspace:
        _network->removeSelection();
        updateNow();
        return;
    default:
        break;
    }
    const QString text = event->text();
    if (!text.isEmpty() && text.at(0).isLetterOrNumber()) {
        ORVACoreServices::IDE()->sendEventToQuickSearch(event);
    } else {
        ORVASharedGLWidget::keyPressEvent(event);
    }
}

// --- leaving, menus, tool tips ---------------------------------------------------------------------------------------

void ORVAGLNetworkView::leaveEvent(QEvent* /*event*/)
{
    if (_mode == Mode::Connecting) {
        return;
    }
    ORVAFieldConnector* const connector = _sourceConnector.get();
    _sourceConnector = nullptr;
    if (connector) {
        connector->setHighlighted(false);
        updateConnector(connector);
    }
}

void ORVAGLNetworkView::contextMenuEvent(QContextMenuEvent* event)
{
    event->accept();
    if (!_network || _panning || _leftButton) {
        return;
    }
    if (ORVAModule* const module = _network->getModuleAt(mapViewToWorld(event->pos()))) {
        module->showContextMenu();
    } else {
        emit showNetworkContextMenuRequest();
    }
}

bool ORVAGLNetworkView::getToolTip(const QPoint& position, QRect& rect, QString& text)
{
    const QPoint worldPoint = mapViewToWorld(position);
    ORVAModule* const module = _network ? _network->getModuleAt(worldPoint) : nullptr;
    if (!module) {
        return false;
    }
    const QRect frame = module->frame();
    QRect place = frame.adjusted(0, connectorStrip, 0, -connectorStrip);
    if (const ORVAFieldConnector* const connector = module->visual()->getHitConnector(worldPoint)) {
        place = connector->rect().translated(frame.topLeft());
        text = connector->field()->toolTipInfo();
    } else {
        text = module->toolTipInfo();
    }
    const QPoint topLeft = mapToGlobal(mapWorldToView(place.topLeft()));
    const QPoint end = mapToGlobal(mapWorldToView(place.bottomRight() + QPoint(1, 1)));
    rect = QRect(topLeft, end - QPoint(1, 1));
    return true;
}
