// Mouse, keyboard, tool tips and context menus of the network view.

#include "ORVACoreServices.h"
#include "ORVAField.h"
#include "ORVAFieldConnector.h"
#include "ORVAFieldMonitor.h"
#include "ORVAGLCanvas.h"
#include "ORVAGLNetworkView.h"
#include "ORVAModule.h"
#include "ORVAModuleVisual.h"
#include "ORVAModuleVisualImpl.h"
#include "ORVANetwork.h"
#include "ORVAObjectMimeData.h"
#include "ORVAUndoManager.h"

#include <QContextMenuEvent>
#include <QCursor>
#include <QDrag>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QWheelEvent>

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int autoScrollInterval = 50; // ms
constexpr int dragThreshold = 8;       // pixels
constexpr int largestScrollStep = 16;  // pixels
constexpr int keyStep = 16;            // world units
/// The strips of a module's box where its connectors sit.
constexpr int connectorStrip = 14;

} // namespace

// --- connectors ------------------------------------------------------------------------------------------------------

QRect ORVAGLNetworkView::highlight(const ORVAField* field, bool flag)
{
    ORVAFieldConnector* const connector = ORVAModuleVisualImpl::connectorOf(field);
    if (!connector || connector->isHighlighted() == flag) {
        return {};
    }
    connector->setHighlighted(flag);
    return ORVAModuleVisualImpl::moduleOf(field)->frame();
}

void ORVAGLNetworkView::clearConnectorHighlights()
{
    const QRect changed = highlight(_sourceField, false) | highlight(_targetField, false);
    _canvas->invalidate(changed);
    _sourceField = nullptr;
    _targetField = nullptr;
    _hasTarget = false;
}

ORVAFieldConnector* ORVAGLNetworkView::getHitConnector(const QPoint& worldPoint) const
{
    ORVAModule* const module = _network ? index().moduleAt(worldPoint) : nullptr;
    return module ? module->visual()->getHitConnector(worldPoint) : nullptr;
}

ORVAFieldConnector*
ORVAGLNetworkView::getNearestConnectorForConnector(const QPoint& worldPoint, ORVAFieldConnector* source)
{
    if (ORVAFieldConnector* const hit = getHitConnector(worldPoint)) {
        return hit;
    }
    ORVAFieldConnector* nearest = nullptr;
    float best = ORVAModuleVisualImpl::attraction;
    const int reach = int(std::sqrt(best)) + 1;
    const auto items = index().itemsIn(QRect(worldPoint, worldPoint).adjusted(-reach, -reach, reach, reach));
    for (auto item = items.rbegin(); item != items.rend(); ++item) {
        float distance = best;
        ORVAFieldConnector* const connector =
            (*item)->module->visual()->getNearestConnectorForConnector(worldPoint, source, distance);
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
    // Scripts move and select modules without telling the views.
    _index.invalidate();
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
        updateNow();
    }
}

void ORVAGLNetworkView::pressLeft(const QPoint& position, const QPoint& worldPoint, bool shift)
{
    _autoScrollTimer.start(autoScrollInterval, this);
    _pressPosition = _lastPosition = position;
    _lastWorldPosition = worldPoint;
    _notMoved = true;
    _leftButton = true;
    _toggledModule = nullptr;

    clearConnectorHighlights();
    if (const ORVAFieldConnector* const connector = getHitConnector(worldPoint)) {
        ORVAField* const field = connector->field();
        _sourceField = _targetField = field;
        _hasTarget = true;
        _lineStart = _lineEnd = worldPoint;
        _mode = Mode::Connecting;
        highlight(field, true);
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
        _network->emitSelectionChanged();
        _toggledModule = module;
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
    if (!_network || (shows(_eventModule) && _eventModule->visual()->handleOverlayEvent(this, event, _eventPoint))) {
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
        if (!_notMoved || (_pressPosition - position).manhattanLength() > dragThreshold) {
            dragModules(worldPoint - _lastWorldPosition);
        }
    } else if (_mode == Mode::RubberBand) {
        updateNow(updateSelection(worldPoint));
    } else if (_mode == Mode::Connecting) {
        dragConnection(worldPoint);
    } else if (shows(_toggledModule) && (_pressPosition - position).manhattanLength() > dragThreshold) {
        dragOut(_toggledModule);
        return;
    }
    _lastPosition = position;
    _lastWorldPosition = mapViewToWorld(position);
}

void ORVAGLNetworkView::dragOut(ORVAModule* module)
{
    // The release goes to where the module is dropped.
    _autoScrollTimer.stop();
    _leftButton = false;
    module->setSelected(!module->isSelected());
    _network->emitSelectionChanged();
    updateNow();
    auto* const drag = new QDrag(this);
    drag->setMimeData(new ORVAObjectMimeData(module));
    drag->exec(Qt::CopyAction);
}

void ORVAGLNetworkView::dragModules(const QPoint& way)
{
    if (std::exchange(_notMoved, false)) {
        // They leave the kept picture.
        _canvas->invalidate();
    }
    index().translateSelection(way);
    updateNow(QRect());
}

bool ORVAGLNetworkView::endBrokenConnection()
{
    if (connectorOf(_sourceField) && (!_hasTarget || connectorOf(_targetField))) {
        return false;
    }
    clearConnectorHighlights();
    _mode = Mode::Idle;
    updateNow();
    return true;
}

void ORVAGLNetworkView::dragConnection(const QPoint& worldPoint)
{
    if (endBrokenConnection()) {
        return;
    }
    _lineEnd = worldPoint;
    const ORVAFieldConnector* const target = getNearestConnectorForConnector(worldPoint, connectorOf(_sourceField));
    ORVAField* const field = target ? target->field() : nullptr;
    if (_targetField != field && _targetField != _sourceField) {
        _canvas->invalidate(highlight(_targetField, false));
    }
    _targetField = field;
    _hasTarget = field != nullptr;
    updateNow(highlight(field, true));
}

void ORVAGLNetworkView::hover(const QPoint& worldPoint)
{
    const ORVAFieldConnector* const connector = getHitConnector(worldPoint);
    ORVAField* const field = connector ? connector->field() : nullptr;
    if (field != _sourceField) {
        clearConnectorHighlights();
        _sourceField = field;
        updateNow(highlight(field, true));
    }
}

QRect ORVAGLNetworkView::updateSelection(const QPoint& corner)
{
    const QRect before = QRect(_bandStart, _bandEnd).normalized();
    const QRect band = QRect(_bandStart, corner).normalized();
    _bandEnd = corner;
    // The first move deselects modules anywhere; later ones reach only what the band does or did.
    const QRect reach = std::exchange(_notMoved, false) ? index().frames() : before | band;
    QRect changed;
    for (const ORVANetworkIndex::Item* const item : index().itemsIn(reach)) {
        const bool wasSelected = _selectedBefore && _selectedBefore->contains(item->module->objectName());
        changed |= _index.setSelected(item->module, wasSelected || item->frame.intersects(band));
    }
    return changed;
}

// --- release ---------------------------------------------------------------------------------------------------------

void ORVAGLNetworkView::mouseReleaseEvent(QMouseEvent* event)
{
    ORVAModule* const module = std::exchange(_eventModule, nullptr);
    if (shows(module) && module->visual()->handleOverlayEvent(this, event, _eventPoint)) {
        return;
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
            _network->redraw();
        }
    }
    _selectedBefore.reset();
    updateNow();
}

void ORVAGLNetworkView::finishConnection()
{
    if (endBrokenConnection()) {
        return;
    }
    const ORVAFieldConnector* const source = connectorOf(_sourceField);
    const ORVAFieldConnector* const target = connectorOf(_targetField);
    clearConnectorHighlights();
    const bool isOnTarget = target && target == getHitConnector(_lastWorldPosition);
    if (!isOnTarget && (_pressPosition - _lastPosition).manhattanLength() <= dragThreshold) {
        return; // a finger trembles
    }
    const QPointer<ORVAField> field = source->field();
    ORVAFieldMonitor* const monitor = ORVAFieldMonitor::self();
    // One step back undoes a drag, however many connections it ended.
    const auto step = ORVAUndoManager::group(_network->undoManager());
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
    if (!_network || (_mode != Mode::MovingModules && _mode != Mode::Connecting)) {
        return;
    }
    const QPoint cursor = mapFromGlobal(QCursor::pos());
    if (rect().contains(cursor)) {
        // The mouse moves do all there is to do.
        return;
    }
    scrollToCursor(cursor);
    const QPoint worldPoint = mapViewToWorld(cursor);
    const QPoint way = worldPoint - std::exchange(_lastWorldPosition, worldPoint);
    if (_mode == Mode::Connecting) {
        _lineEnd = worldPoint;
        updateNow(QRect());
    } else {
        dragModules(way);
    }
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
    if (_mode != Mode::Connecting && _sourceField) {
        clearConnectorHighlights();
        updateNow(QRect());
    }
}

void ORVAGLNetworkView::contextMenuEvent(QContextMenuEvent* event)
{
    event->accept();
    if (!_network || _panning || _leftButton) {
        return;
    }
    if (ORVAModule* const module = _network->getModuleAt(mapViewToWorld(event->pos()))) {
        // Some of the menu's entries work on the selection.
        if (!module->isSelected()) {
            _network->selectSingleModule(module);
            updateNow();
        }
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
