/*
 * Polls the X server over a connection of its own for the state of Escape and the mouse buttons.
 * The first query opens the connection and looks up the key code and the process property; later
 * ones reuse them. A pressed key counts only if the focused window, or one around it, carries this
 * process's number.
 */
#include "ScriptStopKey.h"

#include <cstdlib>
#include <cstring>
#include <QGuiApplication>
#include <unistd.h>
#include <xcb/xcb.h>

namespace {

constexpr xcb_keysym_t escape = 0xff1b;

/// Replies come from malloc().
template <class Reply> using Answer = std::unique_ptr<Reply, decltype(&std::free)>;

template <class Reply> Answer<Reply> answer(Reply* reply)
{
    return {reply, &std::free};
}

} // namespace

ScriptStopKey::ScriptStopKey()
{
    // Other platforms may have a display variable, too.
    _isTried = QGuiApplication::platformName() != QLatin1String("xcb");
}

void ScriptStopKey::Disconnect::operator()(xcb_connection_t* connection) const
{
    xcb_disconnect(connection);
}

// Tries only once. Each failure leaves `_keyCode` at 0, which later calls report as false without
// asking again.
bool ScriptStopKey::connect()
{
    if (_isTried) {
        return _keyCode != 0;
    }
    _isTried = true;
    // xcb_connect() never returns null; a failed connection is an object in an error state that
    // has to be released as well.
    _connection.reset(xcb_connect(nullptr, nullptr));
    xcb_connection_t* const x = _connection.get();
    if (xcb_connection_has_error(x)) {
        return false;
    }
    const xcb_setup_t* const setup = xcb_get_setup(x);
    const int count = setup->max_keycode - setup->min_keycode + 1;
    const auto keys = answer(xcb_get_keyboard_mapping_reply(
        x, xcb_get_keyboard_mapping(x, setup->min_keycode, std::uint8_t(count)), nullptr));
    const char process[] = "_NET_WM_PID";
    const auto property =
        answer(xcb_intern_atom_reply(x, xcb_intern_atom(x, 1, std::strlen(process), process), nullptr));
    if (!keys || !property) {
        return false;
    }
    _processProperty = property->atom;
    const xcb_keysym_t* const symbols = xcb_get_keyboard_mapping_keysyms(keys.get());
    for (int i = 0; i < count && _keyCode == 0; ++i) {
        // The table has a row of `keysyms_per_keycode` symbols for each key, and only the first is
        // compared. With 7 a row and a lowest code of 8, a match at symbols[7] means i = 1 and key
        // code 9.
        if (symbols[i * keys->keysyms_per_keycode] == escape) {
            _keyCode = setup->min_keycode + i;
        }
    }
    return _keyCode != 0;
}

bool ScriptStopKey::hasFocus() const
{
    xcb_connection_t* const x = _connection.get();
    const auto focus = answer(xcb_get_input_focus_reply(x, xcb_get_input_focus(x), nullptr));
    // The values 0 and 1 mean no focus and focus that follows the pointer; neither is a window, so
    // the loop doesn't start.
    xcb_window_t window = focus ? focus->focus : 0;
    // The focus may be in a window inside the one that names its process.
    while (window > XCB_INPUT_FOCUS_POINTER_ROOT) {
        const auto process = answer(xcb_get_property_reply(
            x, xcb_get_property(x, 0, window, _processProperty, XCB_ATOM_CARDINAL, 0, 1), nullptr));
        // One 32-bit number is 4 bytes. The first window that has it decides, even if the process
        // is another one.
        if (process && xcb_get_property_value_length(process.get()) == 4) {
            return *static_cast<const std::uint32_t*>(xcb_get_property_value(process.get())) == std::uint32_t(getpid());
        }
        const auto tree = answer(xcb_query_tree_reply(x, xcb_query_tree(x, window), nullptr));
        // Ends the climb below the root window.
        window = tree && tree->parent != tree->root ? tree->parent : 0;
    }
    return false;
}

bool ScriptStopKey::isPressed()
{
    if (!connect()) {
        return false;
    }
    xcb_connection_t* const x = _connection.get();
    const auto keys = answer(xcb_query_keymap_reply(x, xcb_query_keymap(x), nullptr));
    // The key map has one bit a key: code 9 is bit 1 of byte 1. The focus is asked for last, since
    // it takes several round trips and matters only while the key is down.
    return keys && (keys->keys[_keyCode / 8] >> (_keyCode % 8) & 1) && hasFocus();
}

bool ScriptStopKey::isMouseHeld()
{
    if (!connect()) {
        return true;
    }
    xcb_connection_t* const x = _connection.get();
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x)).data->root;
    const auto pointer = answer(xcb_query_pointer_reply(x, xcb_query_pointer(x, root), nullptr));
    // The button state doesn't depend on the window asked about, so the first screen's root will
    // do.
    return !pointer || pointer->mask & (XCB_BUTTON_MASK_1 | XCB_BUTTON_MASK_2 | XCB_BUTTON_MASK_3);
}
