#include "ORVASecureTimer.h"

ORVASecureTimer::ORVASecureTimer(QObject* parent, const char* name)
    : QTimer(parent)
{
    setObjectName(QString::fromUtf8(name));
}

void ORVASecureTimer::singleShot(int milliseconds, QObject* receiver, const char* slot)
{
    auto* timer = new ORVASecureTimer; // deletes itself in timeoutCalled
    connect(timer, SIGNAL(timeout()), receiver, slot);
    connect(timer, &QTimer::timeout, timer, &ORVASecureTimer::timeoutCalled);
    timer->setSingleShot(true);
    timer->start(milliseconds);
}

void ORVASecureTimer::timeoutCalled()
{
    deleteLater();
}

#include "moc_ORVASecureTimer.cpp"
