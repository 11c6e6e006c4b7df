/*
 * Leaves out of the USB ports what a registered host may have, and opens the rest under a claim on
 * their maker, so that an open pipe and the maker's host exclude each other. The claim is taken
 * before the port is opened and then travels inside the pipe, whose end releases it. News from the
 * ports and from the hosts reaches the same callback.
 */
#include "cameras/makers/ports_beside_hosts.h"

#include <QThread>
#include <algorithm>

namespace {

class ClaimedPipe : public PtpPipe {
public:
    ClaimedPipe(MakerClaims::Claim claim, std::unique_ptr<PtpPipe> pipe)
        : claim_(std::move(claim)), pipe_(std::move(pipe)) {}

    int write(PtpView bytes, Limit limit) override { return pipe_->write(bytes, limit); }
    int read(std::span<uint8_t> bytes, Limit limit) override { return pipe_->read(bytes, limit); }
    PtpBytes readEvent(Limit limit) override { return pipe_->readEvent(limit); }
    void cancelTransaction(uint32_t transactionId) override { pipe_->cancelTransaction(transactionId); }
    void reset() override { pipe_->reset(); }
    PtpSessionRule sessionRule() const override { return pipe_->sessionRule(); }

private:
    const MakerClaims::Claim claim_; // ends last
    const std::unique_ptr<PtpPipe> pipe_;
};

} // namespace

void PortsBesideHosts::add(const SdkHostDriver &host) {
    hosts_.push_back(&host);
    // Reads changed_ when the signal comes, so a host added before watch() still reaches the
    // callback that is set later.
    QObject::connect(&host, &SdkHostDriver::bodiesDecided, &context_, [this] { changed_(); });
}

void PortsBesideHosts::watch(std::function<void()> changed) {
    changed_ = changed;
    ports_.watch(std::move(changed));
}

std::vector<UsbDevice> PortsBesideHosts::cameras() {
    std::vector<UsbDevice> cameras = ports_.cameras();
    std::erase_if(cameras, [this](const UsbDevice &device) {
        return std::ranges::any_of(hosts_, [&](const SdkHostDriver *host) { return host->mayHave(device); });
    });
    return cameras;
}

std::unique_ptr<PtpPipe> PortsBesideHosts::open(const UsbDevice &device) const {
    const auto host = std::ranges::find(hosts_, device.vendorId, [](auto *known) { return known->maker().usbVendor; });
    if (host == hosts_.end()) return ports_.open(device);
    const QString &maker = (*host)->maker().name, road = "ptp";
    // Blocks the calling thread for about 2 s at most. If the maker is still taken then, the claim
    // is tried all the same, and its Problem becomes PtpCameraTaken.
    for (const QDeadlineTimer patience(2000); claims_.isTaken(maker, road) && !patience.hasExpired();)
        QThread::msleep(20); // its host may only be looking for cameras
    try {
        MakerClaims::Claim claim = claims_.claim(maker, road);
        return std::make_unique<ClaimedPipe>(std::move(claim), ports_.open(device));
    } catch (const Problem &taken) {
        throw PtpCameraTaken(taken.text().toStdString());
    }
}
