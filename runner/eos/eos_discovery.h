#pragma once

#include "platform/ptp_cameras/ptp_camera_browser.h"
#include "runner/eos/eos_clock.h"

#include <QSet>
#include <QTimer>

// Which Canon EOS cameras are there. The system sometimes misses a camera that is plugged in: so it is asked again and
// again until one is found, and only the cable is believed about an end. Lives on the GUI thread.
class EosDiscovery : public QObject {
public:
    struct Events {
        std::function<void(const PtpCamera &camera)> found;
        std::function<void(const PtpCamera &camera)> lost;
        std::function<bool(const QString &uid)> isConnected; // then no other camera takes its place
        std::function<void(const QString &line)> log;
    };
    using MakeBrowser = std::function<std::unique_ptr<PtpCameraBrowser>()>;

    EosDiscovery(MakeBrowser makeBrowser, EosClock clock, Events events);
    ~EosDiscovery() override;

    void start(); // if it isn't running
    void usbPresenceChanged(bool present);
    bool isAbsent() const { return physicalUsbPresent_ == false; }

    const QList<PtpCamera> &cameras() const { return cameras_; }
    PtpCamera find(const QString &uid) const; // null: not there
    bool has(const PtpCamera &camera) const { return cameras_.contains(camera); }

    // Nothing: the one at this port has not told its name yet.
    std::optional<bool> isEos(const QString &usbPort) const;

    void lose(const PtpCamera &camera); // and find it again, if it is still there

    // Other drivers may have this one until it is taken back, also when it is plugged in anew: it isn't found any more.
    // Whoever has it now lets it go and loses it.
    void leaveAlone(const QString &uid) { leftAlone_.insert(uid); }
    void takeBack(const QString &uid);
    bool isLeftAlone(const QString &uid) const { return leftAlone_.contains(uid); }

    qint64 msSinceAttach() const;

private:
    void openBrowser();
    void poll();
    void rebuildBrowser(const QString &reason);
    bool mayRebuild() const;
    void add(const PtpCamera &camera);
    void list(const PtpCamera &camera);
    void enumerated();
    void searchAgain();

    const MakeBrowser makeBrowser_;
    const EosClock clock_;
    const Events events_;
    std::unique_ptr<PtpCameraBrowser> browser_;
    QList<PtpCamera> cameras_;
    QSet<QString> leftAlone_;
    std::optional<bool> physicalUsbPresent_; // nothing: never told
    std::optional<qsizetype> enumeratedDevices_;
    bool rebuiltForThisAttach_ = false;
    int emptyPolls_ = 0;
    std::optional<double> attachedAt_;
    QTimer pollTimer_;
};
