#pragma once

#include "platform/fake_eos_camera/fake_eos_body.h"
#include "platform/ptp_cameras/ptp_camera_device.h"
#include "platform/serial_queue/serial_queue.h"

#include <QRandomGenerator>
#include <atomic>
#include <mutex>

// A scripted Canon EOS camera that speaks the real protocol: it answers each PTP command from a thread of its own after
// 5 to 30 ms, keeps a trace of all of them, and goes wrong where its script says so.
class FakeEosCamera {
public:
    struct Setup {
        QString name = "Canon EOS R100 模拟";
        QString nameOnceOpened = {}; // empty: the same
        QString uuid = "SIMULATED-1";
        QString photoFolder; // served in order, byte for byte; empty: numbered pictures
        int firstNumber = 1;
        QList<FakeEosFault> faults = {};
        double pace = 1; // tests shorten every delay
        FakeEosLight light = {};
        FakeEosPictures::Film film = {};
    };

    explicit FakeEosCamera(Setup setup);

    // A new cable between this camera and the computer; the one before is pulled.
    PtpCamera plug();
    void unplug();
    bool isPlugged() const { return bool(cable_.lock()); }

    void addFault(const FakeEosFault &fault);
    void clearFaults();

    // Every command as "9128 [2, 0]", property writes as "D1B0 = 3".
    QStringList trace() const;
    void clearTrace();

    // Looks at the camera while nothing else does.
    template <class Look>
    auto inspect(Look look) {
        return queue_.run([&] { return look(std::as_const(body_)); });
    }
    void turnDial(quint16 code, quint32 value) {
        queue_.run([=, this] { body_.turnDial(code, value); });
    }
    void pressByHand() { // somebody does, at the camera
        queue_.run([this] { body_.pressByHand(); });
    }
    void setLight(const FakeEosLight &light) {
        queue_.run([=, this] { body_.setLight(light); });
    }
    void forgetSession() { sessionForgotten_ = true; }
    bool isFree() const { return !sessionOpen_ && openings_ == 0; }

    // Called on the camera's thread when the script pulls the cable; plugged in again after so many ms, or never (0).
    std::function<void(int replugAfterMs)> onPulled;

private:
    class Cable;

    void openSession(const std::shared_ptr<Cable> &cable, const PtpCameraDevice::Done &done);
    void closeSession(const std::shared_ptr<Cable> &cable, const PtpCameraDevice::Done &done);
    void receive(const std::shared_ptr<Cable> &cable, const QByteArray &command, const QByteArray &dataOut,
                 const PtpCameraDevice::Answered &answered);
    FakeEosBody::Answer obey(quint16 operation, const QList<quint32> &parameters, const QByteArray &dataOut);
    std::optional<FakeEosFault> nextFault(quint32 step);
    std::chrono::milliseconds paced(int ms) const { return std::chrono::milliseconds(int(ms * setup_.pace)); }
    void pull(int replugAfterMs);

    const Setup setup_;
    std::weak_ptr<Cable> cable_; // of the GUI thread
    std::atomic<bool> sessionOpen_ = false, wasOpened_ = false;
    std::atomic<bool> sessionForgotten_ = false; // by the camera alone
    std::atomic<int> openings_ = 0;              // under way

    mutable std::mutex mutex_;
    QList<FakeEosFault> faults_;
    QStringList trace_;

    FakeEosBody body_; // from here on only on the queue
    QRandomGenerator random_{1};
    SerialQueue queue_;
};
