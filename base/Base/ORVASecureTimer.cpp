#include "ORVASecureTimer.h"

ORVASecureTimer::ORVASecureTimer(QObject* parent, const char* name) : QTimer(parent)
{
    setObjectName(QString::fromUtf8(name));
}

void ORVASecureTimer::singleShot(int milliseconds, QObject* receiver, const char* slot)
{
    connect(startSingleShot(milliseconds), SIGNAL(timeout()), receiver, slot);
}

ORVASecureTimer* ORVASecureTimer::startSingleShot(int milliseconds)
{
    auto* timer = new ORVASecureTimer; // deletes itself in timeoutCalled
    connect(timer, &QTimer::timeout, timer, &ORVASecureTimer::timeoutCalled);
    timer->setSingleShot(true);
    timer->start(milliseconds);
    return timer;
}

void ORVASecureTimer::timeoutCalled()
{
    deleteLater();
}

#include "moc_ORVASecureTimer.cpp"
