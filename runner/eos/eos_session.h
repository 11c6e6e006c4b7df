#pragma once

#include "runner/eos/eos_link.h"
#include "runner/eos/ic_camera_property_cache.h"
#include "runner/eos/owed_photos.h"

// What is remembered of a camera across its sessions.
struct EosMemory {
    std::weak_ptr<PtpCameraDevice> cable; // photos that it owes are lost when this is gone
    OwedPhotos owed;
    QMap<quint16, quint32> settings; // those that we have changed, as they were before
};

// The conversation with one camera: its events, its settings, and the photos that it still owes. Plain blocking code,
// which runs on the PTP queue only. Shooting and the live picture build on it.
class EosSession {
public:
    using FocusOutcome = ICCanonFocusProtocol::Outcome;

    struct Setup {
        EosLink &link;
        QString photoFolder;
        // Both are called on the queue.
        std::function<void(const QVariantMap &report)> changed; // see ICCameraPropertyCache::report()
        std::function<void(const QVariantMap &photo)> rescued;  // one that nobody waits for any more
    };

    EosSession(Setup setup, const PtpCamera &camera, std::shared_ptr<EosMemory> memory);
    ~EosSession() { link_.setCamera(nullptr); }
    Q_DISABLE_COPY(EosSession)

    void enterRemoteMode(double timeout);
    void leaveRemoteMode();
    void resetBody();      // at the program's end, when there is little time
    void releaseShutter(); // a camera that got stuck in the middle of something may still hold a button down
    void keepAlive();      // while no live picture does
    void poll();           // what happened meanwhile

    bool readEvents(double timeout);
    // Reads events until the camera has reported what we wait for. False: it didn't within these seconds.
    bool awaitReport(double seconds, double interval, const std::function<bool()> &reported);

    const ICCameraPropertyCache &properties() const { return properties_; }
    QVariantList readProperties();                     // all that a photographer sets, as they are now
    QVariant readProperty(quint32 code, int attempts); // null: the camera has told nothing about it
    bool writeAndConfirm(quint16 code, quint32 value);
    void directPhotosTo(quint32 destination);
    void rememberSetting(quint16 code); // before it is changed: the camera's owner finds it as it was

    OwedPhotos &owed() { return memory_->owed; }
    QByteArray download(const OwedPhotos::Notice &notice);
    QString save(const OwedPhotos::Notice &notice, const QByteArray &photo);
    void rescueOwedPhotos();
    void fetchOwedPhotos(); // before the camera is left

    // The camera's word on the attempt to focus that runs now.
    struct Focus {
        std::optional<quint8> status;
        FocusOutcome outcome = FocusOutcome::Pending;
    };
    const Focus &focus() const { return focus_; }
    void awaitNewFocus() { focus_ = {}; }

private:
    bool apply(const QByteArray &dataset);
    void apply(const ICCanonRecord &record);
    void applyOptions(const ICCanonRecord &record);
    void applyFocusReport(const ICCanonRecord &record);
    void confirm(const OwedPhotos::Notice &notice);
    void rescue(const OwedPhotos::Photo &photo);
    void restoreSettings(double timeout);
    void releaseButtons();
    void logOnce(const QString &key, const QString &message);

    const Setup setup_;
    EosLink &link_;
    const std::shared_ptr<EosMemory> memory_;
    ICCameraPropertyCache properties_;
    Focus focus_;
    double rescueAgainAt_ = 0; // after a photo could not be written
    QSet<QString> logged_;
};
