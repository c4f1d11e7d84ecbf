#include "PendingInput.h"

#include <QX11Info>

#include <xcb/xinput.h>

namespace {

bool isXInputEvent(const xcb_ge_generic_event_t* event)
{
    const xcb_query_extension_reply_t* extension = xcb_get_extension_data(QX11Info::connection(), &xcb_input_id);
    return extension && extension->present && event->extension == extension->major_opcode;
}

/// Buttons and motion come this way wherever the server has XInput 2.
bool isWantedXInput(const xcb_ge_generic_event_t* event, bool withDrags)
{
    if (event->event_type == XCB_INPUT_MOTION) {
        const auto* motion = reinterpret_cast<const xcb_input_motion_event_t*>(event);
        const uint32_t firstThreeButtons = 0b1110;
        return withDrags && motion->buttons_len > 0 && *xcb_input_button_press_button_mask(motion) & firstThreeButtons;
    }
    if (event->event_type == XCB_INPUT_BUTTON_RELEASE) {
        return withDrags;
    }
    return event->event_type == XCB_INPUT_BUTTON_PRESS || event->event_type == XCB_INPUT_KEY_PRESS;
}

bool isWanted(xcb_generic_event_t* event, void* kind)
{
    const bool withDrags = *static_cast<PendingInput*>(kind) == PendingInput::PressesAndDrags;
    const uint8_t sentByClient = 0x80;
    switch (event->response_type & ~sentByClient) {
    case XCB_KEY_PRESS:
    case XCB_BUTTON_PRESS:
        return true;
    case XCB_BUTTON_RELEASE:
        return withDrags;
    case XCB_MOTION_NOTIFY:
        return withDrags && reinterpret_cast<xcb_motion_notify_event_t*>(event)->state &
                                (XCB_BUTTON_MASK_1 | XCB_BUTTON_MASK_2 | XCB_BUTTON_MASK_3);
    case XCB_GE_GENERIC: {
        const auto* generic = reinterpret_cast<xcb_ge_generic_event_t*>(event);
        return isXInputEvent(generic) && isWantedXInput(generic, withDrags);
    }
    default:
        return false;
    }
}

} // namespace

bool hasPendingInput(PendingInput kind)
{
    return QX11Info::isPlatformX11() && QX11Info::peekEventQueue(isWanted, &kind);
}
