#pragma once

#include "base/problem.h"
#include "platform/ptp_usb/ptp_device_info.h"
#include "ptp/ptp_transport.h"

#include <map>
#include <set>

// The numbers that every PTP camera understands. Those of a maker stand beside its session.
namespace PtpCommand {
constexpr uint16_t GetDeviceInfo = 0x1001, OpenSession = 0x1002, CloseSession = 0x1003;
constexpr uint16_t GetStorageIds = 0x1004, GetObjectHandles = 0x1007, GetObjectInfo = 0x1008, GetObject = 0x1009;
constexpr uint16_t DeleteObject = 0x100B, InitiateCapture = 0x100E;
constexpr uint16_t GetPropDesc = 0x1014, GetPropValue = 0x1015, SetPropValue = 0x1016;
constexpr uint16_t TerminateOpenCapture = 0x1018, GetPartialObject = 0x101B, InitiateOpenCapture = 0x101C;
} // namespace PtpCommand

// The failures of a camera that programs tell apart.
namespace PtpProblem {
inline constexpr const char *silent = "CAMERA_SILENT";
inline constexpr const char *cancelled = "SESSION_CHANGED";
inline constexpr const char *cannotShoot = "CAMERA_CANNOT_SHOOT"; // as its menu stands now
inline constexpr const char *noCard = "CARD_MISSING", *cardFull = "CARD_FULL";
inline constexpr const char *otherCard = "CARD_CHANGED"; // so the photo can't come any more
inline constexpr const char *noFocus = "FOCUS_FAILED";
inline constexpr const char *rawOnly = "RAW_ONLY", *incomplete = "PHOTO_INCOMPLETE";
inline constexpr const char *refused = "CAMERA_REFUSED";
} // namespace PtpProblem

// By what the camera says of itself, so that it is the same on every road.
enum class PtpBrand { canon, sony, nikon, fuji, panasonic, generic };
PtpBrand brandOf(const PtpDeviceInfo &info);

// Which entry of its menu keeps the camera from shooting for a computer, for the operator. Empty: none does.
QString obstacleToShooting(const PtpDeviceInfo &info);

// One PTP camera under remote control: what all makers have in common. Plain blocking code for one thread; it throws a
// Problem, and at once when the stop is asked for. Each maker's own ways are a class of their own.
class PtpSession {
public:
    using Limit = PtpTransport::Limit;
    struct Close {
        void operator()(PtpSession *session) const; // leaves the camera free, whatever it was doing
    };
    using Opened = std::unique_ptr<PtpSession, Close>;

    static PtpDeviceInfo ask(PtpTransport &transport, const std::stop_token &stop);
    // Chooses the class by what the camera tells of itself.
    static Opened open(std::unique_ptr<PtpTransport> transport, std::stop_token stop);

    virtual ~PtpSession() = default;
    const PtpDeviceInfo &info() const { return info_; }

    virtual void startLiveView();
    virtual void stopLiveView() {}
    virtual std::optional<PtpBytes> liveFrame() { return {}; } // nothing: no new one yet
    bool isLive() const { return isLive_; }

    virtual bool autoFocus() { return false; } // false: it can't, or doesn't find its focus

    // A shot is: settle() with what lies in the camera, fire(), awaitPhoto(), endShot(). Who gave up waiting can go on
    // later, also with a limit of 0, which takes a look. Photos that somebody took at the camera stay on its card;
    // those that have no place there go to `keep`.
    using Keep = std::function<void(const PtpBytes &photo)>;
    virtual void settle(const Keep &keep);
    virtual void fire();
    virtual std::optional<PtpBytes> awaitPhoto(Limit limit); // the JPEG; nothing: it hasn't come
    virtual void endShot() {}
    // Between shots, now and then: those photos get there before the camera is switched off.
    virtual void collect(const Keep &) {}
    // Gets each file without a JPEG that the camera lets go of, whenever that is.
    std::function<void(const std::string &name, const PtpBytes &file)> keepFile = [](auto &, auto &) {};

    // What lay in the camera before the shot. A later session that remembers it finds a photo that the cable's end held
    // up. False: the camera has counted anew, and nobody can tell.
    struct Known {
        std::set<uint32_t> objects;
        bool isAll = false; // else it gave no list, and only what it announces is new
    };
    const Known &known() const { return known_; } // since settle()
    virtual bool remember(const Known &known);

    virtual PtpPropDesc property(uint16_t code);
    virtual void setProperty(uint16_t code, int64_t value);

protected:
    struct Link {
        std::unique_ptr<PtpTransport> transport;
        PtpDeviceInfo info;
        std::stop_token stop;
    };
    explicit PtpSession(Link link);

    virtual void takeControl() {} // after the session has opened
    virtual void giveControlBack() {}

    // While the camera is busy, transact() tries again, for a second at most, or for as long as it may focus, or write
    // what it has taken.
    static constexpr int whileItWorks = 12;
    PtpAnswer transact(PtpOperation operation, int busyRetries = 4);
    PtpAnswer transactOnce(PtpOperation operation) { return transact(std::move(operation), 0); }
    static void require(const PtpAnswer &answer, const QString &step);
    static Problem problemOf(uint16_t code, const QString &step);
    static Problem incomplete();
    static Problem rawOnly();
    static constexpr uint16_t noFocusCode = 0xA002; // as Nikon says it
    static constexpr Limit afterLiveView{150};      // a body takes so long until it can shoot
    void pause(Limit duration) const;
    std::optional<PtpEvent> nextEvent(Limit limit);
    uint32_t lastTransaction() const { return rule_.latestTransaction(); }

    std::optional<std::vector<uint32_t>> objectHandles(int busyRetries); // nothing: the camera gives no list now
    std::optional<PtpBytes> fetchPhoto(uint32_t handle); // nothing: it is none, no new one, or the camera is busy
    static std::optional<PtpBytes> frameIn(PtpAnswer answer);

    bool isLive_ = false;

private:
    static PtpSession *make(Link link);
    void connect();
    void close();
    std::optional<PtpBytes> findPhoto(Limit limit);

    const std::unique_ptr<PtpTransport> transport_;
    const PtpDeviceInfo info_;
    std::stop_token stop_;
    PtpSessionRule rule_;
    std::map<uint16_t, uint16_t> types_;                               // of properties that were written or read
    Known known_;                                                      // what lay there before the shot
    std::set<uint32_t> seen_;                                          // since then, and no photo to give any more
    std::vector<uint32_t> announced_;                                  // since the shot began
    std::optional<std::chrono::steady_clock::time_point> otherFileAt_; // a file that is no JPEG came with this shot
};
