#pragma once

#include "ptp/ptp_event_collector.h"
#include "ptp/ptpip_link.h"

#include <QUuid>
#include <atomic>
#include <memory>

// Who we are to a camera. With another identifier it would ask its owner to pair it again.
struct PtpIpGuest {
    QUuid identifier;
    QString name;
};

// A network as the road to a camera: one connection for commands, one for its events.
class PtpIpTransport : public PtpTransport {
public:
    // Greets the camera. Throws a Problem when it's away, or refuses.
    PtpIpTransport(const QHostAddress &address, int port, const PtpIpGuest &guest, const std::stop_token &stop);

    PtpAnswer transact(const PtpOperation &operation, const std::stop_token &stop) override;
    std::optional<PtpEvent> nextEvent(Limit limit, const std::stop_token &stop) override {
        return events_->next(limit, stop);
    }

private:
    void send(const PtpOperation &operation, const std::stop_token &stop);
    PtpAnswer readAnswer(const PtpOperation &operation, const std::stop_token &stop);
    std::optional<PtpEvent> readEvent(Limit limit, const std::stop_token &stop);

    PtpIpLink commands_;
    std::optional<PtpIpLink> eventLink_;
    std::atomic<bool> isBroken_ = false;
    std::optional<PtpEventCollector> events_; // ends first
};

// By the older greeting, where a device refuses the published one.
std::unique_ptr<PtpTransport> connectPtpIp(const QHostAddress &address, int port, const PtpIpGuest &guest,
                                           const std::stop_token &stop);
