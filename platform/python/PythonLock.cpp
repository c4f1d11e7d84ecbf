#include "PythonLock.h"

namespace {
/// Since the innermost lock.
thread_local PythonCall* _innermostCall = nullptr;
} // namespace

PythonLock::PythonLock() : _outerCall(std::exchange(_innermostCall, nullptr)), _state(PyGILState_Ensure()) {}

PythonLock::~PythonLock()
{
    PyGILState_Release(_state);
    _innermostCall = _outerCall;
}

PythonCall::PythonCall() : _outer(std::exchange(_innermostCall, this)) {}

PythonCall::~PythonCall()
{
    if (_resting) {
        PyEval_RestoreThread(_resting);
    }
    _innermostCall = _outer;
}

void PythonCall::rest()
{
    if (_innermostCall && !_innermostCall->_resting) {
        _innermostCall->_resting = PyEval_SaveThread();
    }
}
