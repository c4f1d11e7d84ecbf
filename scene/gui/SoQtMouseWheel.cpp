#include "SoQtMouseWheel.h"

#include "SoMouseWheelEvent.h"

#include <QWheelEvent>

#include <Inventor/SbTime.h>

#include <cstdlib>

SoQtMouseWheel::SoQtMouseWheel() = default;

SoQtMouseWheel::~SoQtMouseWheel() = default;

void SoQtMouseWheel::enable(QWidget*, SoQtEventHandler*, void*) {}

void SoQtMouseWheel::disable(QWidget*, SoQtEventHandler*, void*) {}

const SoEvent* SoQtMouseWheel::translateEvent(QEvent* event)
{
    if (event->type() != QEvent::Wheel) {
        return nullptr;
    }
    auto* wheel = static_cast<QWheelEvent*>(event);
    if (!_event) {
        _event = std::make_unique<SoMouseWheelEvent>();
    }
    // One Qt event may turn both ways; the larger turn is the one that was meant.
    const QPoint turn = wheel->angleDelta();
    const bool isHorizontal = std::abs(turn.x()) > std::abs(turn.y());
    _event->setWheelRotation(int16_t(isHorizontal ? turn.x() : turn.y()));
    _event->setWheelOrientation(isHorizontal ? SoMouseWheelEvent::HORIZONTAL : SoMouseWheelEvent::VERTICAL);
    _event->setShiftDown(wheel->modifiers().testFlag(Qt::ShiftModifier));
    _event->setCtrlDown(wheel->modifiers().testFlag(Qt::ControlModifier));
    _event->setAltDown(wheel->modifiers().testFlag(Qt::AltModifier));
    const QPoint position = wheel->position().toPoint();
    _event->setPosition(SbVec2s(short(position.x()), short(getWindowSize()[1] - position.y() - 1)));
    _event->setTime(SbTime::getTimeOfDay());
    event->accept();
    return _event.get();
}
