#include "ptp/mdns_camera_search.h"

#include <QNetworkDatagram>
#include <QNetworkInterface>

using namespace std::chrono_literals;

MdnsCameraSearch::MdnsCameraSearch() {
    again_.setSingleShot(true);
    connect(&again_, &QTimer::timeout, this, [this] { // a question may get lost, or come before the camera is ready
        ask();
        again_.start(1s);
    });
    ending_.setSingleShot(true);
    connect(&ending_, &QTimer::timeout, this, [this] {
        again_.stop();
        sockets_.clear();
        emit ended();
    });
}

void MdnsCameraSearch::start() {
    sockets_.clear();
    // Played cameras are found on this machine alone, and only by a booth that was started with them.
    const bool arePlayed = qEnvironmentVariableIsSet("BOOTH_NETWORK_CAMERAS");
    for (const QNetworkInterface &network : QNetworkInterface::allInterfaces()) {
        const auto flags = network.flags();
        if (!(flags & QNetworkInterface::IsUp) || flags.testFlag(QNetworkInterface::IsLoopBack) != arePlayed) continue;
        auto socket = std::make_unique<QUdpSocket>();
        if (!socket->bind(QHostAddress::AnyIPv4, 0)) continue;
        socket->setMulticastInterface(network);
        connect(socket.get(), &QUdpSocket::readyRead, this, [this, socket = socket.get()] { listen(*socket); });
        sockets_.push_back(std::move(socket));
    }
    ask();
    again_.start(100ms);
    ending_.start(3s);
}

// The answer comes to the port that has asked.
void MdnsCameraSearch::ask() {
    for (const auto &socket : sockets_)
        socket->writeDatagram(mdnsCameraQuestion(), QHostAddress("224.0.0.251"), 5353);
}

void MdnsCameraSearch::listen(QUdpSocket &socket) {
    while (socket.hasPendingDatagrams()) {
        const QNetworkDatagram datagram = socket.receiveDatagram();
        for (const MdnsCameraAnswer &camera : readMdnsCameraAnswer(datagram.data(), datagram.senderAddress()))
            emit found(camera);
    }
}
