// The connectors of a module's visual, and the curves between them.

#include "ORVAField.h"
#include "ORVAFieldList.h"
#include "ORVAGLCanvas.h"
#include "ORVAGLNetworkView.h"
#include "ORVAImageField.h"
#include "ORVAKXBaseField.h"
#include "ORVAMacroModule.h"
#include "ORVAModule.h"
#include "ORVAModuleVisualImpl.h"
#include "ORVANetwork.h"
#include "ORVANetworkPrefs.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float parameterLineWidth = 1.5F;
constexpr float connectionLineWidth = 2.2F;
constexpr int stub = 8;
constexpr int parameterStub = 5;
/// How far a connection that has to run downwards swings out above and below.
constexpr int swing = 32;

void drawLine(const QPoint& from, const QPoint& to)
{
    ORVAGLCanvas::current()->polyline({from, to});
}

void drawCurve(const QPointF& start, const QPointF& control1, const QPointF& control2, const QPointF& end)
{
    const QPointF points[] = {start, control1, control2, end};
    ORVAGLNetworkView::drawBezierCurve(points);
}

/// Where a parameter connection between two boxes runs.
QRect parameterArea(const QRect& frame, const QRect& otherFrame)
{
    const QRect both = frame.united(otherFrame);
    const int reach = 2 * parameterStub + both.height() / 4;
    return both.adjusted(-reach, 0, reach, 0);
}

/// Where a module's connections to the outside of its network are named.
QRect markerArea(const QRect& frame)
{
    constexpr int longestText = 600;
    constexpr int farthestText = 200;
    return frame.adjusted(-longestText, -farthestText, longestText, farthestText);
}

} // namespace

// --- connectors ------------------------------------------------------------------------------------------------------

ORVAModule* ORVAModuleVisualImpl::moduleOf(const ORVAField* field)
{
    return field ? qobject_cast<ORVAModule*>(field->owner()) : nullptr;
}

ORVAFieldConnector* ORVAModuleVisualImpl::connectorOf(const ORVAField* field)
{
    ORVAModule* const module = moduleOf(field);
    auto* const visual = module ? static_cast<ORVAModuleVisualImpl*>(module->visual()) : nullptr;
    if (!visual) {
        return nullptr;
    }
    for (const Connectors* connectors : {&visual->_inputs, &visual->_outputs}) {
        for (const auto& connector : *connectors) {
            if (connector->field() == field) {
                return connector.get();
            }
        }
    }
    return nullptr;
}

void ORVAModuleVisualImpl::createConnectors()
{
    createConnectors(_module->inputFields(), _inputs);
    createConnectors(_module->outputFields(), _outputs);
}

void ORVAModuleVisualImpl::createConnectors(const ORVAFieldList& fields, Connectors& connectors)
{
    connectors.clear();
    for (ORVAField* const field : fields) {
        connectors.push_back(std::make_unique<ORVAFieldConnector>(field, ORVAFieldConnector::Normal));
    }
}

QSize ORVAModuleVisualImpl::getTotalConnectorsSize(const Connectors& connectors)
{
    QSize total(0, 0);
    for (const auto& connector : connectors) {
        if (!connector->field()->isHidden()) {
            total = {total.width() + connector->width(), std::max(total.height(), connector->height())};
        }
    }
    return total;
}

void ORVAModuleVisualImpl::layoutConnectors(bool inputs, const QSize& total, const Connectors& connectors)
{
    const QRect frame = _module->frame();
    const int y = inputs ? frame.height() - total.height() - int(ORVANetworkPrefs::connectorBottomMargin())
                         : int(ORVANetworkPrefs::connectorTopMargin());
    int x = (frame.width() - total.width()) / 2;
    for (const auto& connector : connectors) {
        if (!connector->field()->isHidden()) {
            connector->setRect({x, y, connector->width(), total.height()});
            x += connector->width();
        }
    }
}

void ORVAModuleVisualImpl::drawConnectors(const Connectors& connectors)
{
    for (const auto& connector : connectors) {
        if (!connector->field()->isHidden()) {
            connector->draw(_module->frame().topLeft());
        }
    }
}

void ORVAModuleVisualImpl::setInputConnectorState(int index, bool visible)
{
    if (index >= 0 && index < int(_inputs.size())) {
        _inputs[size_t(index)]->setState(visible ? ORVAFieldConnector::Normal : ORVAFieldConnector::Slot);
    }
}

void ORVAModuleVisualImpl::insertInputConnector(int index, ORVAField* field)
{
    const int at = std::clamp(index, 0, int(_inputs.size()));
    _inputs.insert(_inputs.begin() + at, std::make_unique<ORVAFieldConnector>(field, ORVAFieldConnector::Slot));
}

void ORVAModuleVisualImpl::removeInputConnector(int index)
{
    if (index >= 0 && index < int(_inputs.size())) {
        _inputs.erase(_inputs.begin() + index);
    }
}

void ORVAModuleVisualImpl::setMultiInputs()
{
    if (_inputs.size() >= 2) {
        for (size_t i = 0; i < _inputs.size(); i += 2) {
            _inputs[i]->setState(ORVAFieldConnector::Slot);
        }
    }
}

void ORVAModuleVisualImpl::clearConnectorHighlights()
{
    for (const Connectors* connectors : {&_inputs, &_outputs}) {
        for (const auto& connector : *connectors) {
            connector->setHighlighted(false);
        }
    }
}

ORVAFieldConnector* ORVAModuleVisualImpl::getOutputConnectorForField(ORVAField* field)
{
    const auto found = std::find_if(
        _outputs.begin(), _outputs.end(), [field](const auto& connector) { return connector->field() == field; });
    return found == _outputs.end() ? nullptr : found->get();
}

ORVAFieldConnector* ORVAModuleVisualImpl::getHitConnector(const QPoint& position)
{
    ORVAFieldConnector* const input = getHitConnector(position, _inputs);
    return input ? input : getHitConnector(position, _outputs);
}

ORVAFieldConnector* ORVAModuleVisualImpl::getHitConnector(const QPoint& position, const Connectors& connectors) const
{
    const QPoint inFrame = position - _module->frame().topLeft();
    const auto hit = std::find_if(connectors.begin(), connectors.end(), [&inFrame](const auto& connector) {
        return !connector->field()->isHidden() && connector->rect().contains(inFrame);
    });
    return hit == connectors.end() ? nullptr : hit->get();
}

ORVAFieldConnector* ORVAModuleVisualImpl::getNearestConnectorForConnector(
    const QPoint& position, ORVAFieldConnector* source, float& distance)
{
    if (!source) {
        return nullptr;
    }
    const QPoint inFrame = position - _module->frame().topLeft();
    ORVAFieldConnector* nearest = nullptr;
    qint64 best = attraction;
    for (const auto& connector : source->field()->isInput() ? _outputs : _inputs) {
        const ORVAField* const field = connector->field();
        if (field->isHidden() || field->connectedField() == source->field() || !source->canConnectTo(connector.get())) {
            continue;
        }
        const QPoint away = connector->center() - inFrame;
        const qint64 squared = qint64(away.x()) * away.x() + qint64(away.y()) * away.y();
        if (squared < best) {
            best = squared;
            nearest = connector.get();
        }
    }
    distance = float(best);
    return nearest;
}

// --- areas -----------------------------------------------------------------------------------------------------------

QRect ORVAModuleVisualImpl::connectionArea(const ORVAFieldConnector* input, ORVAModule* source) const
{
    const QRect from = source->frame();
    const QRect to = _module->frame();
    if (from.top() - to.bottom() > 2 * stub) {
        const QRect end(to.left() + input->middle(), to.bottom(), 1, 1);
        return (QRect(from.topLeft(), from.topRight()) | end).adjusted(-stub, -stub, stub, stub);
    }
    const QRect both = from | to;
    const int sideways = 2 * stub + both.width() / 8;
    const int upAndDown = stub + std::max(swing, both.height() / 8);
    return both.adjusted(-sideways, -upAndDown, sideways, upAndDown);
}

QRect ORVAModuleVisualImpl::connectionsArea() const
{
    const QRect frame = _module->frame();
    QRect area;
    for (const auto& input : _inputs) {
        if (ORVAModule* const source = moduleOf(input->field()->connectedField())) {
            area |= source->owner() == _module->owner() ? connectionArea(input.get(), source) : markerArea(frame);
        }
    }
    for (const ORVAField* const field : _module->parameterFields()) {
        ORVAModule* const source = moduleOf(field->connectedField());
        if (source && source->owner() == _module->owner()) {
            area |= parameterArea(source->frame(), frame);
        }
    }
    for (const auto& output : _outputs) {
        if (!externalNames(output->field()).isEmpty()) {
            area |= markerArea(frame);
        }
    }
    return area;
}

bool ORVAModuleVisualImpl::hasSelectedSource() const
{
    const auto isSelected = [](const ORVAField* field) {
        const ORVAModule* const source = moduleOf(field->connectedField());
        return source && source->isSelected();
    };
    const ORVAFieldList& parameters = _module->parameterFields();
    return std::any_of(parameters.begin(), parameters.end(), isSelected) ||
           std::any_of(_inputs.begin(), _inputs.end(), [&](const auto& input) { return isSelected(input->field()); });
}

// --- connections -----------------------------------------------------------------------------------------------------

void ORVAModuleVisualImpl::setFieldConnectionColor(const ORVAField* field)
{
    const QMetaObject* const type = field->metaObject();
    ORVAGLCanvas::current()->setColor(
        type == &ORVAImageField::staticMetaObject    ? ORVANetworkPrefs::imageConnectionColor()
        : type == &ORVAKXBaseField::staticMetaObject ? ORVANetworkPrefs::kxbaseConnectionColor()
                                                     : ORVANetworkPrefs::inventorConnectionColor());
}

void ORVAModuleVisualImpl::drawConnections(ORVAGLNetworkView* view)
{
    ORVAGLCanvas::current()->setLineWidth(parameterLineWidth);
    drawParameterConnections(view);
    ORVAGLCanvas::current()->setLineWidth(connectionLineWidth);
    drawInputConnections(view);
    drawOutputConnections(view);
}

void ORVAModuleVisualImpl::drawInputConnections(ORVAGLNetworkView* view)
{
    int counter = 0;
    for (const auto& input : _inputs) {
        ORVAField* const source = input->field()->connectedField();
        ORVAModule* const sourceModule = moduleOf(source);
        if (sourceModule && !input->field()->isHidden()) {
            drawInputConnection(input.get(), source, sourceModule, view, counter);
        }
    }
}

void ORVAModuleVisualImpl::drawInputConnection(
    const ORVAFieldConnector* input, ORVAField* source, ORVAModule* sourceModule, ORVAGLNetworkView* view, int& counter)
{
    if (sourceModule->owner() != _module->owner()) {
        drawMacroInOut(input, QStringLiteral("(extern) ") + source->objectName(), view, counter);
        return;
    }
    const QRect from = sourceModule->frame();
    const QRect to = _module->frame();
    if (!view->wants(connectionArea(input, sourceModule), _module->isSelected() || sourceModule->isSelected())) {
        return;
    }
    const ORVAFieldConnector* const output = sourceModule->visual()->getOutputConnectorForField(source);
    if (!output) {
        return;
    }
    setFieldConnectionColor(input->field());
    const QPoint a(from.left() + output->middle(), from.top() + int(ORVANetworkPrefs::connectorTopMargin()));
    const QPoint b(to.left() + input->middle(), to.bottom() - int(ORVANetworkPrefs::connectorBottomMargin()));
    const QPoint start = a - QPoint(0, stub);
    const QPoint end = b + QPoint(0, stub);
    if (std::abs(start.y() - end.y()) < 2 * stub) {
        ORVAGLCanvas::current()->polyline({a, start, end, b});
        return;
    }
    drawLine(a, start);
    drawLine(end, b);
    if (start.y() >= end.y()) {
        const QPoint bend(0, (start.y() - end.y()) / 4);
        drawCurve(start, start - bend, end + bend, end);
        return;
    }
    // The source lies above: the curve leaves it upwards, swings out beside the boxes and comes back from below.
    QPoint side((start.x() + end.x()) / 2, (start.y() + end.y()) / 2);
    if (to.left() <= from.right() && to.right() >= from.left()) {
        side.setX(
            start.x() < end.x() ? std::max(from.right(), to.right()) + stub : std::min(from.left(), to.left()) - stub);
    }
    const QPoint slope((end.x() - start.x()) / 8, (end.y() - start.y()) / 8);
    drawCurve(start, start - QPoint(0, swing), QPoint(side.x() - slope.x(), start.y() - slope.y()), side);
    drawCurve(side, QPoint(side.x() + slope.x(), end.y() + slope.y()), end + QPoint(0, swing), end);
}

QString ORVAModuleVisualImpl::externalNames(ORVAField* output) const
{
    const QList<ORVAField*>* const targets = output->isHidden() ? nullptr : output->outputFields();
    if (!targets || !_module->parent()) {
        return {};
    }
    QString names;
    for (const ORVAField* const target : *targets) {
        ORVAModule* const module = moduleOf(target);
        if (module == _module->parent() && module->owner() != _module->owner()) {
            names += QLatin1Char(' ') + target->objectName();
        }
    }
    return names;
}

void ORVAModuleVisualImpl::drawOutputConnections(ORVAGLNetworkView* view)
{
    int counter = 0;
    for (const auto& output : _outputs) {
        const QString names = externalNames(output->field());
        if (!names.isEmpty()) {
            drawMacroInOut(output.get(), QStringLiteral("(extern)") + names, view, counter);
        }
    }
}

void ORVAModuleVisualImpl::drawMacroInOut(
    const ORVAFieldConnector* connector, const QString& text, ORVAGLNetworkView* view, int& counter)
{
    if (!view->wants(markerArea(_module->frame()), _module->isSelected())) {
        return;
    }
    constexpr int lineLength = 12;
    const bool input = connector->field()->isInput();
    const QRect frame = _module->frame();
    const QPoint start(
        frame.left() + connector->middle(), input ? frame.bottom() - int(ORVANetworkPrefs::connectorBottomMargin())
                                                  : frame.top() + int(ORVANetworkPrefs::connectorTopMargin()));
    ++counter;
    const QPoint end = start + QPoint(0, (input ? lineLength : -lineLength) * counter);
    setFieldConnectionColor(connector->field());
    drawLine(start, end);
    const float size = ORVANetworkPrefs::self()->defaultFontSize();
    ORVAGLCanvas::current()->fill(textGround(end, size, text, view->zoomFactor()));
    static constexpr float textColor[] = {1, 1, 1, 1};
    drawCenteredText(end, size, text, textColor, view, true, ORVAGLText::AlignXCenter);
}

void ORVAModuleVisualImpl::drawParameterConnections(ORVAGLNetworkView* view)
{
    for (ORVAField* const field : _module->parameterFields()) {
        ORVAModule* const source = moduleOf(field->connectedField());
        if (source && source->owner() == _module->owner() &&
            view->wants(
                parameterArea(source->frame(), _module->frame()), _module->isSelected() || source->isSelected())) {
            drawParameterConnection(field);
        }
    }
}

void ORVAModuleVisualImpl::drawParameterConnection(ORVAField* field)
{
    const QRect from = moduleOf(field->connectedField())->frame();
    const QRect to = _module->frame();
    const int fromY = from.top() + from.height() / 2;
    const int toY = to.top() + to.height() / 2;
    const bool toTheRight = to.left() - parameterStub > from.right() + parameterStub + 1;
    const bool toTheLeft = !toTheRight && from.left() - parameterStub > to.right() + parameterStub + 1;

    QPoint first(to.left(), toY);
    QPoint second(toTheRight ? from.right() + 1 : from.left(), fromY);
    ORVAGLCanvas::current()->setColor(ORVANetworkPrefs::parameterConnectionColor());
    if (toTheLeft) {
        first = {from.left(), fromY};
        second = {to.right() + 1, toY};
        drawTriangleAt(second, false);
    } else {
        drawTriangleAt(first, true);
    }
    // Boxes above each other are joined around their left sides.
    const int direction = toTheRight || toTheLeft ? 1 : -1;
    const QPoint firstStub = first - QPoint(parameterStub, 0);
    const QPoint secondStub = second + QPoint(direction * parameterStub, 0);
    drawLine(first, firstStub);
    drawLine(secondStub, second);
    const int bend = std::abs(first.y() - second.y()) / 4;
    drawCurve(firstStub, firstStub - QPoint(bend, 0), secondStub + QPoint(direction * bend, 0), secondStub);
}

void ORVAModuleVisualImpl::drawTriangleAt(const QPoint& tip, bool pointsRight)
{
    const int back = pointsRight ? -5 : 5;
    ORVAGLCanvas::current()->triangle(tip, tip + QPoint(back, -4), tip + QPoint(back, 4));
}
