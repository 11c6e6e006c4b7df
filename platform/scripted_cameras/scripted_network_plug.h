#pragma once

#include "platform/scripted_cameras/scripted_camera.h"

#include <QTcpServer>
#include <atomic>

// A network as the plug of a scripted camera: PTP/IP as published, each connection with a thread of its own.
class ScriptedNetworkPlug : public QTcpServer {
public:
    explicit ScriptedNetworkPlug(std::shared_ptr<ScriptedCamera> camera) : camera_(std::move(camera)) {}

protected:
    void incomingConnection(qintptr socket) override;

private:
    struct Packet {
        quint32 type = 0;
        QByteArray content;
    };
    class Connection;

    const std::shared_ptr<ScriptedCamera> camera_;
    std::atomic<int> guests_ = 0; // the number of the latest one
};
