#pragma once

#include "ptp/mdns_camera_answer.h"

#include <QTimer>
#include <QUdpSocket>
#include <memory>

// Asks for cameras on every network that this machine is in: a camera's own Wi-Fi is rarely the one that leads to the
// internet. Each is told of as it answers.
class MdnsCameraSearch : public QObject {
    Q_OBJECT

public:
    MdnsCameraSearch();

    void start(); // anew, for 3 s
    bool isRunning() const { return ending_.isActive(); }

signals:
    void found(const MdnsCameraAnswer &camera);
    void ended();

private:
    void ask();
    void listen(QUdpSocket &socket);

    std::vector<std::unique_ptr<QUdpSocket>> sockets_;
    QTimer again_, ending_;
};
