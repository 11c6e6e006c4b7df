#pragma once

#include "ptp/ptp_session.h"

// A Sony keeps its photos in one place of its memory until they are fetched, one after the other, and says by a
// property that one lies there. What was taken before a shot has to be fetched first.
class SonyPtpSession : public PtpSession {
public:
    explicit SonyPtpSession(Link link) : PtpSession(std::move(link)) {}

    void startLiveView() override { isLive_ = true; }
    void stopLiveView() override {
        if (std::exchange(isLive_, false)) pause(afterLiveView);
    }
    std::optional<PtpBytes> liveFrame() override;

    void settle(const Keep &keep) override;
    void collect(const Keep &keep) override;
    void fire() override;
    std::optional<PtpBytes> awaitPhoto(Limit limit) override;

    bool remember(const Known &) override { return true; } // it says by itself what it still has

    PtpPropDesc property(uint16_t code) override;
    void setProperty(uint16_t code, int64_t value) override;

    using Properties = std::map<uint16_t, PtpPropDesc>;
    static Properties parse(PtpView bytes); // all that it has; of an answer cut short, what came before

private:
    void takeControl() override;
    void giveControlBack() override { keepHeldFile(); }

    Properties properties();
    uint64_t current(uint16_t code);
    void press(uint16_t button, bool down);
    uint64_t awaitFocus();
    struct Object {
        PtpObjectInfo about;
        PtpAnswer content;
    };
    Object fetch(uint32_t handle, Limit limit, int busyRetries = 0);
    std::optional<PtpBytes> wholePhoto(Object object); // nothing: it was cut short
    void hold(Object file);
    void keepHeldFile();
    bool isPhotoWaiting(); // false also while it is too busy to tell

    // Some earlier bodies shoot as the standard has it, and tell of their photos so.
    const bool shootsByStandard_ = info().offers(PtpCommand::InitiateCapture);
    bool isUnfocused_ = false; // when the shutter was pressed

    // A RAW file that was fetched, until its JPEG comes: then nobody needs it.
    std::optional<Object> held_;
    std::chrono::steady_clock::time_point heldSince_;
    PtpObjectInfo latestPhoto_;
};
