#pragma once

#include "ORVAIDEExport.h"

#include <QByteArray>
#include <QLocalServer>
#include <QObject>
#include <QString>

/// Lets the running instances of one user with the same id find each other: the first one receives messages.
class ORVAIDE_EXPORT ORVASingleInstance : public QObject
{
    Q_OBJECT
public:
    explicit ORVASingleInstance(const QString& id);

    /// True when another instance was there first.
    bool isRunning() const { return _isRunning; }
    /// To the first instance; false when it does not take the message in time.
    bool sendMessage(const QByteArray& message, int timeoutMilliseconds) const;

signals:
    void messageReceived(const QByteArray& message);

private:
    void receive();

    QString _name;
    QLocalServer _server;
    bool _isRunning = false;
};
