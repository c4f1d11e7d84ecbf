#pragma once

#include "ScriptObjectsExport.h"

#include <cstdint>
#include <memory>

struct xcb_connection_t;

/// Tells whether the Escape key is held down in a window of this program.
///
/// It asks the X server itself, since the program's own events wait while the GUI thread is busy. Without an X server
/// the key is never pressed. For one thread.
class SCRIPTOBJECTS_EXPORT ScriptStopKey
{
public:
    ScriptStopKey();
    bool isPressed();
    /// Whether a mouse button is held down, in any window. True also where that can't be told.
    bool isMouseHeld();

private:
    bool connect();
    bool hasFocus() const;

    struct SCRIPTOBJECTS_EXPORT Disconnect
    {
        void operator()(xcb_connection_t* connection) const;
    };

    bool _isTried = false;
    std::unique_ptr<xcb_connection_t, Disconnect> _connection;
    /// 0 when the keyboard has none.
    int _keyCode = 0;
    std::uint32_t _processProperty = 0;
};
