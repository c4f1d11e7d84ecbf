#pragma once

#include <QPointer>

/// Raises a flag of an object for a scope. The object may be deleted meanwhile: whoever writes a field runs any script.
class ORVAFlagGuard
{
public:
    ORVAFlagGuard(QObject* owner, bool& flag) : _owner(owner), _flag(flag), _before(flag) { _flag = true; }
    ~ORVAFlagGuard()
    {
        if (_owner) {
            _flag = _before;
        }
    }
    ORVAFlagGuard(const ORVAFlagGuard&) = delete;
    ORVAFlagGuard& operator=(const ORVAFlagGuard&) = delete;

    bool ownerLives() const { return _owner; }

private:
    QPointer<QObject> _owner;
    bool& _flag;
    bool _before;
};
