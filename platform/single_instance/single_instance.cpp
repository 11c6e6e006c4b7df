#include "platform/single_instance/single_instance.h"

#include <QDebug>
#include <QLocalServer>
#include <QLocalSocket>
#include <QLockFile>

SingleInstance::SingleInstance(const QString &dataFolder)
    : socket_(dataFolder + "/running.socket"), lock_(std::make_unique<QLockFile>(dataFolder + "/running.lock")) {
    lock_->setStaleLockTime(0); // it lasts as long as its program, however long that runs
    if (!lock_->tryLock()) return;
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

// On a disk that can't be written there is no lock, and nothing to protect.
bool SingleInstance::isFirst() const { return lock_->error() != QLockFile::LockFailedError; }

void SingleInstance::knock() {
    QLocalSocket socket;
    socket.connectToServer(socket_);
    socket.waitForConnected(1000);
}
