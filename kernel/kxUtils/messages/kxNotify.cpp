/*
 * Keeps pairs of a callback and its user data in two parallel vectors, where one index stands for
 * one registration, and calls the pairs in turn when something is announced. Each change must
 * therefore treat both vectors alike. Exceptions from copying, adding or a callback are reported
 * and still reach the caller.
 */
#include "kxNotify.h"
#include "kxGuard.h"
#include "kxTraceBuffer.h"

#include <ostream>

namespace kx {

Notify::Notify()
{
    _notifyCBUserDataList.reserve(256);
    _notifyCBList.reserve(256);
}

Notify::Notify(const Notify& other) : Notify()
{
    *this = other;
}

Notify& Notify::operator=(const Notify& other)
{
    return reportExceptions(__FILE__, __LINE__, [&]() -> Notify& {
        _notifyCBUserDataList = other._notifyCBUserDataList;
        _notifyCBList = other._notifyCBList;
        _isEnabled = other._isEnabled;
        return *this;
    });
}

Notify::~Notify() = default;

void Notify::addNotifyCB(void* userData, KXNotifyCB callback)
{
    KX_TRACE("Notify::addNotifyCB( )");
    if (!callback) {
        return;
    }
    reportExceptions(__FILE__, __LINE__, [&] {
        // Room for the user data is made first, so the second push_back cannot throw. A failure
        // here leaves both vectors as they were, never a callback without its user data.
        _notifyCBUserDataList.reserve(_notifyCBUserDataList.size() + 1);
        _notifyCBList.push_back(callback);
        _notifyCBUserDataList.push_back(userData);
    });
}

void Notify::removeNotifyCB(void* userData, KXNotifyCB callback)
{
    KX_TRACE("Notify::removeNotifyCB( )");
    // Backwards, because erasing moves the later entries down by one; going forwards would skip
    // the entry behind an erased one.
    for (size_t i = _notifyCBList.size(); i-- > 0;) {
        if (_notifyCBList[i] == callback && _notifyCBUserDataList[i] == userData) {
            _notifyCBList.erase(_notifyCBList.begin() + i);
            _notifyCBUserDataList.erase(_notifyCBUserDataList.begin() + i);
        }
    }
}

void Notify::removeAllNotifyCBs()
{
    KX_TRACE("Notify::removeAllNotifyCBs( )");
    _notifyCBList.clear();
    _notifyCBUserDataList.clear();
}

void Notify::notify(unsigned int notificationType, void* data1, void* data2) const
{
    if (!_isEnabled) {
        return;
    }
    KX_TRACE("Notify::notify( )");
    reportExceptions(__FILE__, __LINE__, [&] {
        // An index and a fresh size() each turn, since a callback that adds another may reallocate
        // the vectors, which would invalidate iterators.
        for (size_t i = 0; i < _notifyCBList.size(); ++i) {
            _notifyCBList[i](notificationType, _notifyCBUserDataList[i], data1, data2);
        }
    });
}

void Notify::reset()
{
    KX_TRACE("Notify::reset( )");
    removeAllNotifyCBs();
    _isEnabled = true;
}

std::ostream& operator<<(std::ostream& stream, const Notify& notify)
{
    stream << "notify.isEnabled()            = " << notify.isEnabled() << '\n';
    stream << "List of (cb, user data) pairs = \n";
    const auto& callbacks = notify.getCallbackList();
    for (size_t i = 0; i < callbacks.size(); ++i) {
        // Without the cast the stream would print the function pointer as a bool.
        stream << "(_notifyCBList[" << i << "], _notifyCBUserDataList[" << i << "]): ("
               << reinterpret_cast<const void*>(callbacks[i]) << ", " << notify.getUserDataList()[i] << ")"
               << (i + 1 < callbacks.size() ? ",\n" : "\n");
    }
    return stream;
}
} // namespace kx
