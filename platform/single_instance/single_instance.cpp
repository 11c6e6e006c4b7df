#include "platform/single_instance/single_instance.h"

#include <QDebug>
#include <QLocalServer>
#include <QLocalSocket>
#include <QLockFile>

SingleInstance::SingleInstance(const QString &dataFolder, std::chrono::milliseconds patience)
    : socket_(dataFolder + "/running.socket"), lock_(std::make_unique<QLockFile>(dataFolder + "/running.lock")) {
    lock_->setStaleLockTime(0); // it lasts as long as its program, however long that runs
    constexpr int longestEnd = 30'000;
    // On a disk that can't be written there is no lock, and nothing to protect.
    const auto lock = [this](int limit) {
        return lock_->tryLock(limit) || lock_->error() != QLockFile::LockFailedError;
    };
    // Where nobody answers, the lock may have come from another computer with the data. One that a program here still
    // holds, since it is ending, can't be removed.
    isFirst_ = lock(0) || (!knock(patience) && (lock_->removeStaleLockFile(), lock(longestEnd)));
    if (!isFirst_) return;
    QLocalServer::removeServer(socket_); // left by a program that was killed
    server_ = std::make_unique<QLocalServer>();
    server_->setSocketOptions(QLocalServer::UserAccessOption);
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
    QLocalSocket socket;
    socket.connectToServer(socket_);
    if (!socket.waitForConnected(1000)) return false;
    isAnswered_ = socket.waitForDisconnected(int(patience.count()));
    return true;
}
