#pragma once

#include "PendingInputExport.h"

enum class PendingInput {
    Presses,        ///< of a key or a mouse button
    PressesAndDrags ///< and moves of the mouse while a button is held, and the release that ends a drag or click
};

/// Whether such input waits for the event loop. It stays in the queue. For the GUI thread; off X11 the answer is no.
PENDINGINPUT_EXPORT bool hasPendingInput(PendingInput kind);
