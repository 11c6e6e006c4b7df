#pragma once

#include "platform/fake_eos_camera/fake_eos_pictures.h"
#include "platform/fake_eos_camera/fake_eos_script.h"
#include "platform/ptp_usb/ptp_data.h"

#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <set>

// A scripted camera of a maker other than Canon's EOS, as PTP sees it, whatever the plug: what every body can stands
// here, and each maker's own ways in a class of their own. It takes photos as the scripted EOS does, and goes wrong
// where its script says so. Like real bodies it is strict with transaction ids. Any thread.
class ScriptedCamera {
public:
    using Clock = std::chrono::steady_clock;

    struct Setup {
        QString photoFolder = {}; // served in order, byte for byte; empty: numbered pictures
        QList<FakeEosFault> faults = {};
        std::string serial = "000000000001";
        int firstNumber = 1;
        double pace = 1;           // tests shorten every delay
        bool isCardReader = false; // as its USB menu may have it: it gives files and can't shoot
        bool isOld = false;        // an earlier body, with other numbers for some things
    };
    struct Request {
        uint16_t operation = 0;
        uint32_t transactionId = 0;
        std::vector<uint32_t> parameters = {};
        PtpBytes data = {};

        uint32_t parameter(size_t index) const { return index < parameters.size() ? parameters[index] : 0; }
    };
    struct Answer {
        uint16_t code = PtpCode::Ok;
        PtpBytes data = {};
        bool isSilent = false;
    };

    virtual ~ScriptedCamera() = default;

    uint16_t vendorId() const { return about_.vendorId; }
    uint16_t productId() const { return about_.productId; }
    const std::string &model() const { return about_.model; }
    const std::string &serial() const { return setup_.serial; }
    bool isOld() const { return setup_.isOld; }

    virtual bool takesData(uint16_t operation) const; // from the computer
    Answer handle(const Request &request);
    std::optional<PtpEvent> nextEvent(std::chrono::milliseconds limit);

    void plugOut();     // forgets its session
    void pressByHand(); // the shutter, at the camera
    void changeCard(const QList<QByteArray> &photos);
    void addFault(const FakeEosFault &fault);
    std::vector<uint16_t> trace(); // all operations since the last call
    bool isFree();                 // no session, no live view
    QByteArray latestPhoto();      // the JPEG of the latest shot, whether it was fetched or not
    bool isWriting();              // what it has taken
    bool hasOnCard(const QByteArray &photo);
    int shots();
    Clock::time_point announcedAt();

    // Called when the script pulls the cable; plugged in again after so many ms, or never (0).
    std::function<void(int replugAfterMs)> onPulled;

protected:
    struct About {
        uint16_t vendorId, productId;
        uint32_t extension;
        std::string maker, model;
        std::vector<uint16_t> operations;
        std::vector<uint16_t> events;
    };
    struct Property {
        uint16_t type = PtpType::Uint16;
        int64_t current = 0;
        std::vector<int64_t> choices = {};
    };
    struct File {
        QByteArray bytes; // shared with the folder it came from: a camera keeps what it has taken, maybe for days
        uint16_t format = jpeg;
        std::string name = {};
        bool isOnCard = true; // else in the camera's memory, until it is fetched
    };
    static constexpr uint16_t jpeg = 0x3801, invalidObject = 0x2009, invalidParameter = 0x201D;

    ScriptedCamera(About about, Setup setup);

    // Called with the lock held.
    virtual Answer obey(const Request &request);
    virtual void shoot(); // photos arrive as files, a moment later
    virtual void endSession() {}
    QByteArray liveFrame();                                                  // empty: there is no new one yet
    QByteArray awaitedLiveFrame() { return nextFrameAt_ = {}, liveFrame(); } // of a camera that lets the computer wait
    Answer giveLiveFrame(qsizetype headerSize, uint16_t notYet = PtpCode::DeviceBusy); // behind the maker's own header
    static Answer give(const QByteArray &bytes) {
        const auto *begin = reinterpret_cast<const uint8_t *>(bytes.constData());
        return {PtpCode::Ok, PtpBytes(begin, begin + bytes.size())};
    }
    void later(int ms, std::function<void()> happening);
    void tell(PtpEvent event);
    std::vector<File> expose(); // what the next shot gives, as its fault wants it
    uint32_t keep(File file);
    const File *file(uint32_t handle) const;
    std::optional<FakeEosFault> nextFault(uint32_t step);
    Answer set(uint16_t code, PtpView value);
    static PtpBytes describe(const File &file);

    std::map<uint16_t, Property> properties_;
    bool isLive_ = false;
    uint16_t newObject_ = 0x4002; // the event that announces one

private:
    bool isOffered(uint16_t operation) const;
    PtpBytes deviceInfo() const;
    PtpBytes describe(uint16_t code, const Property &property) const;
    void advance();

    static About asItStands(About about, const Setup &setup);

    const About about_;
    const Setup setup_;
    std::mutex mutex_;
    std::condition_variable changed_;
    FakeEosPictures pictures_;
    QList<FakeEosFault> faults_;
    std::multimap<Clock::time_point, std::function<void()>> happenings_;
    std::vector<PtpEvent> events_;
    std::map<uint32_t, File> files_;
    std::vector<uint16_t> trace_;
    QByteArray latestPhoto_;
    Clock::time_point announcedAt_;
    Clock::time_point nextFrameAt_;
    bool isOpen_ = false;
    uint32_t lastTransaction_ = 0;
    int shots_ = 0;
};

// "nikon", "sony", "fujifilm", "panasonic" or "powershot"; null for another name.
std::shared_ptr<ScriptedCamera> makeScriptedCamera(const std::string &maker, ScriptedCamera::Setup setup);
