/*
 * Makes the first instance listen on a local socket and lets later ones send to it. The
 * constructor decides the role by trying to connect. A message travels as one line, and the
 * receiver answers before it emits its signal, so a true from sendMessage() means that the message
 * arrived, not that it was handled.
 */
#include "ORVASingleInstance.h"

#include <memory>
#include <QLocalSocket>
#include <QStandardPaths>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int connectTimeout = 500; // ms
constexpr int maximumMessage = 1 << 20;
const QByteArray received = QByteArrayLiteral("ok");

/// In the user's own folder; in the common one somebody else could take the name.
QString socketName(const QString& id)
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    // The id "viewer" of user 1000 gives "viewer-1000", inside the folder if there is one.
    return (folder.isEmpty() ? QString() : folder + QLatin1Char('/')) + QStringLiteral("%1-%2").arg(id).arg(getuid());
}

bool leadsToSameUser(const QLocalSocket& socket)
{
    ucred peer{};
    socklen_t size = sizeof peer;
    // A failed query counts as another user.
    return getsockopt(int(socket.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 &&
           peer.uid == getuid();
}

} // namespace

ORVASingleInstance::ORVASingleInstance(const QString& id) : _name(socketName(id))
{
    _server.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&_server, &QLocalServer::newConnection, this, &ORVASingleInstance::receive);
    // Asked first: with access options set, listening takes the name away from whoever has it.
    QLocalSocket probe;
    probe.connectToServer(_name);
    _isRunning = probe.waitForConnected(connectTimeout) && leadsToSameUser(probe);
    if (!_isRunning) {
        // A crashed instance leaves its socket file behind.
        QLocalServer::removeServer(_name);
        _server.listen(_name);
    }
}

bool ORVASingleInstance::sendMessage(const QByteArray& message, int timeoutMilliseconds) const
{
    QLocalSocket socket;
    socket.connectToServer(_name);
    if (!socket.waitForConnected(timeoutMilliseconds) || !leadsToSameUser(socket)) {
        return false;
    }
    // The newline ends the message, so the message must not contain one itself.
    socket.write(message + '\n');
    // Each wait has the full time: with 500 ms the call can take about 1500.
    return socket.waitForBytesWritten(timeoutMilliseconds) && socket.waitForReadyRead(timeoutMilliseconds) &&
           socket.readAll() == received;
}

void ORVASingleInstance::receive()
{
    while (QLocalSocket* socket = _server.nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        connect(socket, &QLocalSocket::readyRead, this, [this, socket] {
            if (socket->bytesAvailable() > maximumMessage) {
                socket->abort();
                return;
            }
            // A part of a line stays in the buffer until more arrives.
            if (!socket->canReadLine()) {
                return;
            }
            const QByteArray message = socket->readLine().chopped(1);
            socket->write(received);
            // Sent now, so the sender need not wait for the signal's receivers.
            socket->flush();
            emit messageReceived(message);
        });
    }
}

#include "moc_ORVASingleInstance.cpp"
