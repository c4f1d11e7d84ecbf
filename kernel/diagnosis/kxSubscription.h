#pragma once

#include "kxNotifications.h"
#include "kxNotify.h"

namespace kx {

/// A callback's place in KXNotify, for as long as this lives. It is called for every change of any field, so it looks
/// at the code before anything else.
class Subscription
{
public:
    Subscription(void* user, KXNotifyCB callback) : _user(user), _callback(callback)
    {
        KXNotify.addNotifyCB(user, callback);
    }
    ~Subscription() { end(); }
    Subscription(const Subscription&) = delete;
    Subscription& operator=(const Subscription&) = delete;

    /// For a destructor that causes notifications itself.
    void end() { KXNotify.removeNotifyCB(_user, _callback); }

private:
    void* _user;
    KXNotifyCB _callback;
};

} // namespace kx
