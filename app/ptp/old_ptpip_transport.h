#pragma once

#include "ptp/ptpip_transport.h"

#include <deque>

// A device on the network with the packets from before the published standard: other numbers, one connection for all,
// and an answer that may come before or after its data. For one thread.
class OldPtpIpTransport : public PtpTransport {
public:
    OldPtpIpTransport(const QHostAddress &address, int port, const PtpIpGuest &guest, const std::stop_token &stop);

    PtpAnswer transact(const PtpOperation &operation, const std::stop_token &stop) override;
    std::optional<PtpEvent> nextEvent(Limit limit, const std::stop_token &stop) override;
    bool isOldFashioned() const override { return true; }

private:
    void send(const PtpOperation &operation, const std::stop_token &stop);
    PtpAnswer readAnswer(const PtpOperation &operation, const std::stop_token &stop);
    std::optional<PtpIpLink::Packet> receive(Limit limit, const std::stop_token &stop); // keeps events aside

    PtpIpLink link_;
    std::deque<PtpEvent> events_;
    bool isBroken_ = false;
};
