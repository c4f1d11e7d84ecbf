#pragma once

#include "sceneInputExport.h"

/// Starts the scene graph and registers the event types of the input devices, once. The devices call it themselves.
extern "C" SCENEINPUT_EXPORT void InvInitInput();
