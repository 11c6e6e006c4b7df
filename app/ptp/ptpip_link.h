#pragma once

#include "platform/ptp_usb/ptp_container.h"

#include <QHostAddress>
#include <chrono>
#include <optional>
#include <stop_token>

// One TCP connection to a camera, and the packets on it: 32-bit length with these 8 bytes, 32-bit type, content. It
// throws a Problem when the connection breaks, and what waits ends at once when the stop is asked for.
class PtpIpLink {
public:
    using Limit = std::chrono::milliseconds;

    struct Packet {
        uint32_t type = 0;
        PtpBytes content;
    };

    PtpIpLink(const QHostAddress &address, int port, Limit limit, const std::stop_token &stop);
    explicit PtpIpLink(int socket) : socket_(socket) {} // takes it
    ~PtpIpLink();
    Q_DISABLE_COPY(PtpIpLink)

    void send(uint32_t type, PtpView content, const std::stop_token &stop = {});
    std::optional<Packet> receive(Limit limit, const std::stop_token &stop = {}); // nothing: silence for so long

private:
    bool isReady(short event, Limit limit, const std::stop_token &stop) const;
    void readInto(PtpBytes &bytes, size_t count, const std::stop_token &stop);

    int socket_;
};
