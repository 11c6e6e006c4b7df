#pragma once

#include "platform/scripted_cameras/scripted_camera.h"

#include <QTcpServer>
#include <atomic>
#include <set>

// A network as the plug of a scripted camera: PTP/IP as published, or for an old one as it was before. Each connection
// has a thread of its own.
class ScriptedNetworkPlug : public QTcpServer {
public:
    explicit ScriptedNetworkPlug(std::shared_ptr<ScriptedCamera> camera) : camera_(std::move(camera)) {}

    ~ScriptedNetworkPlug() override;

    void leave(); // out of the network: all connections break

protected:
    void incomingConnection(qintptr socket) override;

private:
    struct Packet {
        quint32 type = 0;
        QByteArray content;
    };
    class Connection;
    int welcome();

    const std::shared_ptr<ScriptedCamera> camera_;
    std::atomic<int> guests_ = 0; // the number of the latest one
    std::mutex mutex_;            // of the sockets, and of who has the camera
    std::condition_variable isIdle_;
    std::set<qintptr> sockets_;
};
