#pragma once

#include "ORVABaseExport.h"

#include <QTimer>

/// A timer that the global event filter tells from others by its class name, and that keeps running during modal work.
class ORVABASE_EXPORT ORVASecureTimer : public QTimer
{
    Q_OBJECT

public:
    explicit ORVASecureTimer(QObject* parent = nullptr, const char* name = nullptr);

    /// Calls the slot once, from the event loop; not when the receiver was deleted meanwhile. slot as in SLOT(...).
    static void singleShot(int milliseconds, QObject* receiver, const char* slot);
    /// QTimer's own form calls at once with 0 ms: no timer event tells the event filter to hold it.
    template <class Receiver> static void singleShot(int milliseconds, Receiver* receiver, void (Receiver::*slot)())
    {
        connect(startSingleShot(milliseconds), &QTimer::timeout, receiver, slot);
    }

public slots:
    void timeoutCalled();

private:
    static ORVASecureTimer* startSingleShot(int milliseconds);
};
