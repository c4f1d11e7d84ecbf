#include "YTStatus.h"

#include "kxCAPI.h"

bool YTStatus::_wasAborted = false;
bool YTStatus::_abortIsHandled = false;
bool YTStatus::_drawsPicture = false;
void* YTStatus::_activeViewer = nullptr;
YTStatus::BreakCB* YTStatus::_breakCallback = nullptr;
YTStatus::CursorCB* YTStatus::_cursorCallback = nullptr;
YTStatus::MouseCB* YTStatus::_mouseCallback = nullptr;

void YTStatus::updateProgress(const char* source, const char* status)
{
    KXHostUpdateProgress(source, status);
}

void YTStatus::setBreakCheckCallback(BreakCB* callback)
{
    _breakCallback = callback;
}

bool YTStatus::shouldTerminate()
{
    return _breakCallback && _breakCallback() != 0;
}

bool YTStatus::wasAborted()
{
    return _wasAborted;
}

void YTStatus::setWasAborted(bool flag)
{
    _wasAborted = flag;
}

bool YTStatus::abortIsHandled()
{
    return _abortIsHandled;
}

void YTStatus::setAbortIsHandled(bool flag)
{
    _abortIsHandled = flag;
}

void YTStatus::setActiveViewer(void* viewer, CursorCB* cursorCallback, MouseCB* mouseCallback)
{
    _activeViewer = viewer;
    _cursorCallback = cursorCallback;
    _mouseCallback = mouseCallback;
}

void YTStatus::unsetActiveViewer()
{
    setActiveViewer(nullptr, nullptr, nullptr);
}

void YTStatus::setCursor(void* cursor)
{
    if (_cursorCallback) {
        _cursorCallback(_activeViewer, cursor);
    }
}

void YTStatus::setNormalCursor()
{
    setCursor(nullptr);
}

bool YTStatus::getMouseOverPosition(SbVec2s& position, SbVec2s& size)
{
    if (_mouseCallback) {
        return _mouseCallback(_activeViewer, position, size);
    }
    position.setValue(0, 0);
    size.setValue(0, 0);
    return false;
}
