#pragma once

#include "PythonCAPI.h"

class PythonCall;

/// Holds the interpreter, which other threads use meanwhile. Around all that touches Python's objects; one lock may lie
/// within another.
class PythonLock
{
public:
    PythonLock();
    ~PythonLock();
    PythonLock(const PythonLock&) = delete;
    PythonLock& operator=(const PythonLock&) = delete;

private:
    PythonCall* _outerCall;
    PyGILState_STATE _state;
};

/// Around a call from Python into the application: other threads get the interpreter once the event loop waits in it.
class PythonCall
{
public:
    PythonCall();
    ~PythonCall();
    PythonCall(const PythonCall&) = delete;
    PythonCall& operator=(const PythonCall&) = delete;

    /// The event loop of this thread is about to wait.
    static void rest();

private:
    PythonCall* _outer;
    PyThreadState* _resting = nullptr;
};
