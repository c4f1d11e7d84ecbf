#pragma once

#include "ScriptClass.h"
#include "ScriptObjectsExport.h"

#include <QObject>
#include <QVariant>

/// Hands a signal of any object on to a script function. It is a child of the sender and goes with it.
class SCRIPTOBJECTS_EXPORT ScriptRelay : public QObject
{
public:
    /// Connects at once. `signal` must live as long as the relay, as those of ScriptClass do.
    ScriptRelay(QObject* sender, const ScriptMethod& signal);

    const ScriptMethod& signal() const { return _signal; }
    /// No more signals from now on; the object goes once control is back in the event loop.
    void stop();

    int qt_metacall(QMetaObject::Call call, int id, void** arguments) override;

protected:
    /// The relay may be stopped meanwhile.
    virtual void receive(const QVariant* arguments, int count) = 0;

private:
    const ScriptMethod& _signal;
    bool _isStopped = false;
};
