#pragma once

#include "GlintExport.h"

/// Tells long drawing that the user wants to go on with something else.
///
/// The library knows no window system. Its host installs a probe that looks for waiting input (a key, a press of the
/// left button, a drag) without taking it away.
class GLINT_EXPORT gnBreakChecker
{
public:
    explicit gnBreakChecker(void* window = nullptr) : _window(window) {}

    short checkForBreakEvent() const { return _checkForBreakEvent(_window); }
    /// The probe's answer, whatever the window; 0 without a probe.
    static short _checkForBreakEvent(void* window);
    /// Null removes it.
    static void setInputProbe(bool (*probe)());

private:
    void* _window;
};
