#pragma once

#include "ptp/ptp_session.h"

#include <deque>

// Which numbers a Canon wants depends on its family, and that on its model.
struct CanonModelProfile {
    bool isCompact = false, isRSeries = false;

    static CanonModelProfile of(const std::string &model);
    uint32_t remoteMode() const { return isCompact ? 21 : 1; }
    uint32_t eventMode() const { return isCompact ? 2 : 1; }
    uint32_t liveOutput() const { return isCompact ? 8 : isRSeries ? 3 : 2; }
    bool operator==(const CanonModelProfile &) const = default;
};

// One record of what a Canon has to tell; it has to be asked for that.
struct CanonRecord {
    uint32_t type = 0;
    PtpView bytes; // the whole record

    static std::vector<CanonRecord> split(PtpView data); // up to the first one that can't be right
    uint32_t word(size_t offset) const { return offset + 4 <= bytes.size() ? ptpRead32(bytes, offset) : 0; }
};

// A Canon that the runner leaves to others: a PowerShot, or one on another road than the cable. It tells its settings
// and its photos as records.
class CanonPtpSession : public PtpSession {
public:
    explicit CanonPtpSession(Link link) : PtpSession(std::move(link)), profile_(CanonModelProfile::of(info().model)) {}

    void startLiveView() override;
    void stopLiveView() override;
    std::optional<PtpBytes> liveFrame() override;
    bool autoFocus() override;

    void settle(const Keep &keep) override;
    void fire() override;
    std::optional<PtpBytes> awaitPhoto(Limit limit) override;
    void endShot() override;

    bool remember(const Known &) override { return true; } // it says by itself what it still has

    PtpPropDesc property(uint16_t code) override;
    void setProperty(uint16_t code, int64_t value) override;

    struct Notice { // of a photo
        uint32_t handle = 0;
        uint32_t size = 0;       // 0: not told
        uint16_t format = 0;     // 0: not told
        bool isTransfer = false; // the camera waits until it is confirmed, and has it nowhere else

        bool mayBeJpeg() const { return format == 0x3801 || !format; }

        static std::optional<Notice> in(const CanonRecord &record);
        bool operator==(const Notice &) const = default;
    };

private:
    void takeControl() override;
    void giveControlBack() override;

    void readEvents();
    void keep(const CanonRecord &record);
    PtpAnswer write(uint16_t code, int64_t value, int busyRetries = 4);
    void directPhotosToComputer();
    bool halfPress(); // false: it has found no focus
    void release(uint32_t button);
    std::optional<PtpBytes> download(const Notice &notice); // nothing: the camera is busy, and has it still
    void finishNotice();                                    // the foremost

    const CanonModelProfile profile_;
    uint32_t firstWord_ = 12; // of what is written; some bodies want another one
    std::map<uint16_t, PtpPropDesc> reported_;
    std::deque<Notice> notices_;
    std::set<uint32_t> given_;     // photos; some bodies announce one twice
    std::optional<uint8_t> focus_; // of the latest half press: 1 found, 2 not
};
