#include "platform/single_instance/single_instance.h"

#include <QDeadlineTimer>
#include <QDebug>
#include <QLocalServer>
#include <QLocalSocket>
#include <sys/file.h>
#include <thread>

using namespace std::chrono_literals;

SingleInstance::SingleInstance(const QString &dataFolder, std::chrono::milliseconds patience)
    : socket_(dataFolder + "/running.socket"), lock_(dataFolder + "/running.lock") {
    if (!lock_.open(QFile::ReadWrite))
        lock_.open(QFile::ReadOnly); // left by an earlier one on a disk that is read-only
    // It ends with its program, however that ended. Where there can't be any, the booth starts all the same.
    const auto lock = [this] { return ::flock(lock_.handle(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; };
    // Where nobody answers, the first one is ending, or only beginning.
    const QDeadlineTimer longestEnd(30s);
    while (!lock() && !knock(patience) && !longestEnd.hasExpired())
        std::this_thread::sleep_for(50ms);
    isFirst_ = lock(); // one that is being killed closes the connection, too
    if (!isFirst_) return;
    server_ = std::make_unique<QLocalServer>();
    server_->setSocketOptions(QLocalServer::AbstractNamespaceOption); // no file: the disk may be read-only
    connect(server_.get(), &QLocalServer::newConnection, this, [this] {
        delete server_->nextPendingConnection();
        emit knocked();
    });
    if (!server_->listen(socket_)) qWarning().noquote() << "[runner]" << socket_ << server_->errorString();
}

SingleInstance::~SingleInstance() = default;

void SingleInstance::leave() { server_.reset(); }

// The system lets us in even when the first program hangs. Only one that is well closes the connection.
bool SingleInstance::knock(std::chrono::milliseconds patience) {
    for (const auto options : {QLocalSocket::AbstractNamespaceOption, QLocalSocket::NoOptions}) { // as earlier releases
        QLocalSocket socket;
        socket.setSocketOptions(options);
        socket.connectToServer(socket_);
        if (!socket.waitForConnected(1000)) continue;
        isAnswered_ = socket.waitForDisconnected(int(patience.count()));
        return true;
    }
    return false;
}
