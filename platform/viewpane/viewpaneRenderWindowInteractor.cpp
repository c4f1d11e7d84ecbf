#include "viewpaneRenderWindowInteractor.h"

#include "ScriptWatch.h"

#include <QKeyEvent>
#include <vtkCommand.h>
#include <vtkObjectFactory.h>

#include <cstdlib>
#include <map>
#include <utility>

namespace {

/// As X11 names the key.
QByteArray symbolOf(const QKeyEvent& event)
{
    static const std::map<int, const char*> names = {
        {Qt::Key_Space, "space"},         {Qt::Key_Plus, "plus"},         {Qt::Key_Minus, "minus"},
        {Qt::Key_Period, "period"},       {Qt::Key_Comma, "comma"},       {Qt::Key_Escape, "Escape"},
        {Qt::Key_Backspace, "BackSpace"}, {Qt::Key_Enter, "Return"},      {Qt::Key_Insert, "Insert"},
        {Qt::Key_Delete, "Delete"},       {Qt::Key_PageUp, "Prior"},      {Qt::Key_PageDown, "Next"},
        {Qt::Key_Shift, "Shift_L"},       {Qt::Key_Control, "Control_L"}, {Qt::Key_Alt, "Alt_L"},
    };
    static const std::map<int, const char*> signs = {
        {'!', "exclam"},       {'"', "quotedbl"},    {'#', "numbersign"}, {'$', "dollar"},      {'%', "percent"},
        {'&', "ampersand"},    {'\'', "quoteright"}, {'(', "parenleft"},  {')', "parenright"},  {'*', "asterisk"},
        {'/', "slash"},        {':', "colon"},       {';', "semicolon"},  {'<', "less"},        {'=', "equal"},
        {'>', "greater"},      {'?', "question"},    {'@', "at"},         {'[', "bracketleft"}, {'\\', "backslash"},
        {']', "bracketright"}, {'^', "asciicircum"}, {'_', "underscore"}, {'`', "quoteleft"},   {'{', "braceleft"},
        {'|', "bar"},          {'}', "braceright"},  {'~', "asciitilde"},
    };
    for (const auto* const table : {&names, &signs}) {
        const auto found = table->find(event.key());
        if (found != table->end()) {
            return found->second;
        }
    }
    const QString name = QKeySequence(event.key()).toString(QKeySequence::PortableText);
    return (name.size() == 1 && !event.modifiers().testFlag(Qt::ShiftModifier) ? name.toLower() : name).toUtf8();
}

unsigned long eventOf(const QMouseEvent& event)
{
    struct Events
    {
        unsigned long press;
        unsigned long doubleClick;
        unsigned long release;
    };
    static const std::map<Qt::MouseButton, Events> buttons = {
        {Qt::LeftButton,
         {vtkCommand::LeftButtonPressEvent, vtkCommand::LeftButtonDoubleClickEvent,
          vtkCommand::LeftButtonReleaseEvent}},
        {Qt::MiddleButton,
         {vtkCommand::MiddleButtonPressEvent, vtkCommand::MiddleButtonDoubleClickEvent,
          vtkCommand::MiddleButtonReleaseEvent}},
        {Qt::RightButton,
         {vtkCommand::RightButtonPressEvent, vtkCommand::RightButtonDoubleClickEvent,
          vtkCommand::RightButtonReleaseEvent}},
    };
    if (event.type() == QEvent::MouseMove) {
        return vtkCommand::MouseMoveEvent;
    }
    const auto found = buttons.find(event.button());
    if (found == buttons.end()) {
        return vtkCommand::NoEvent;
    }
    return event.type() == QEvent::MouseButtonPress      ? found->second.press
           : event.type() == QEvent::MouseButtonDblClick ? found->second.doubleClick
                                                         : found->second.release;
}

} // namespace

vtkStandardNewMacro(viewpaneRenderWindowInteractor);

viewpaneRenderWindowInteractor::viewpaneRenderWindowInteractor()
{
    _redraw.setSingleShot(true);
    QObject::connect(&_redraw, &QTimer::timeout, [this] {
        const auto language = ScriptWatch::holdLanguage();
        Render();
    });
}

void viewpaneRenderWindowInteractor::TakeEvent(const QEvent* event, double pixelRatio)
{
    const bool isInput = event->type() <= QEvent::Leave || event->type() == QEvent::Wheel;
    if (!isInput || !GetEnabled()) {
        return;
    }
    const auto language = ScriptWatch::holdLanguage();
    const auto setMouse = [&](const QPointF& position, Qt::KeyboardModifiers modifiers, bool isRepeated) {
        SetEventInformationFlipY(
            qRound(position.x() * pixelRatio), qRound(position.y() * pixelRatio),
            modifiers.testFlag(Qt::ControlModifier), modifiers.testFlag(Qt::ShiftModifier), 0, isRepeated);
        SetAltKey(modifiers.testFlag(Qt::AltModifier));
    };
    switch (event->type()) {
    case QEvent::Enter:
        InvokeEvent(vtkCommand::EnterEvent);
        break;
    case QEvent::Leave:
        InvokeEvent(vtkCommand::LeaveEvent);
        break;
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonRelease: {
        const auto& mouse = *static_cast<const QMouseEvent*>(event);
        setMouse(mouse.localPos(), mouse.modifiers(), event->type() == QEvent::MouseButtonDblClick);
        if (const unsigned long vtkEvent = eventOf(mouse)) {
            InvokeEvent(vtkEvent);
        }
        break;
    }
    case QEvent::Wheel: {
        const auto& wheel = *static_cast<const QWheelEvent*>(event);
        setMouse(wheel.position(), wheel.modifiers(), false);
        _wheelAngle += wheel.angleDelta().y();
        if (std::abs(_wheelAngle) >= QWheelEvent::DefaultDeltasPerStep) {
            const bool isForward = std::exchange(_wheelAngle, 0) > 0;
            InvokeEvent(isForward ? vtkCommand::MouseWheelForwardEvent : vtkCommand::MouseWheelBackwardEvent);
        }
        break;
    }
    case QEvent::KeyPress:
    case QEvent::KeyRelease: {
        const auto& key = *static_cast<const QKeyEvent*>(event);
        const char code = key.text().isEmpty() ? '\0' : key.text()[0].toLatin1();
        SetKeyEventInformation(
            key.modifiers().testFlag(Qt::ControlModifier), key.modifiers().testFlag(Qt::ShiftModifier), code,
            key.count(), symbolOf(key));
        SetAltKey(key.modifiers().testFlag(Qt::AltModifier));
        if (event->type() == QEvent::KeyRelease) {
            InvokeEvent(vtkCommand::KeyReleaseEvent);
            break;
        }
        InvokeEvent(vtkCommand::KeyPressEvent);
        if (code) {
            InvokeEvent(vtkCommand::CharEvent);
        }
        break;
    }
    default:
        break;
    }
}

int viewpaneRenderWindowInteractor::InternalCreateTimer(int, int, unsigned long duration)
{
    return startTimer(int(duration));
}

int viewpaneRenderWindowInteractor::InternalDestroyTimer(int platformTimerId)
{
    killTimer(platformTimerId);
    return 1;
}

void viewpaneRenderWindowInteractor::timerEvent(QTimerEvent* event)
{
    const auto language = ScriptWatch::holdLanguage();
    int timer = GetVTKTimerId(event->timerId());
    InvokeEvent(vtkCommand::TimerEvent, &timer);
    if (IsOneShotTimer(timer)) {
        DestroyTimer(timer);
    }
}
