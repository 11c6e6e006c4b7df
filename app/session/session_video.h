#pragma once

#include "cameras/video_recorder_client.h"
#include "session/session_folder.h"
#include "templates/composition.h"

#include <QPointer>

// The blessing that a guest records, from the camera to the album, one at a time. It goes where the photos of its guest
// go, whatever happens to the event meanwhile. One that can't be saved is held and tried again. Other guests may stand
// there by then: only the page that asked for it tells what became of it.
class SessionVideo : public QObject {
    Q_OBJECT

public:
    enum class Stage { Idle, Starting, Recording, Saving, Held }; // Held: no disk takes it now
    using MakeOverlay = std::function<QCoro::Task<VideoOverlay>(Template)>;

    SessionVideo(VideoRecorderClient &recorder, SessionFolder &folder, PhotoArchive &archive, MakeOverlay makeOverlay,
                 std::chrono::milliseconds pause = std::chrono::seconds(5));
    void setBeforeStart(std::function<void()> check) { beforeStart_ = std::move(check); } // throws if none may begin

    static constexpr int longest = 180; // seconds

    VideoRecorderClient &recorder() { return recorder_; }
    Stage stage() const { return stage_; }
    bool isUnsaved() const { return stage_ == Stage::Saving || stage_ == Stage::Held; }     // it would be lost now
    bool isOf(const QObject &page) const { return page_ == &page; }                         // the latest one
    bool usesCamera() const { return stage_ == Stage::Starting || recorder_.usesCamera(); } // no photo can be taken
    SessionFolder::Place place() const { return place_; } // where the latest one lies, or will
    int seconds() const { return seconds_; }
    double soundLevel() const { return soundLevel_; }

    struct Sound {
        bool isOn = true;
        QString microphone = {}; // empty: the system's own choice
    };
    void start(const QObject &page, const QString &cameraId, const Template &design, const Sound &sound);
    void stop();    // and keep it
    void discard(); // what is recorded now; not what is being saved

    QCoro::Task<> saveHeld(); // tries it once more; never fails

signals:
    void changed();
    void silent(); // no microphone takes part in the one that begins
    void saved(const QString &path, const QByteArray &cover, bool lacksSound);
    void failed(bool atStart);
    void lost(const Problem &problem, bool atStart); // the same for the operator, afterwards
    void held(const QString &reason);                // empty: it is saved now

private:
    QCoro::Task<> startNow(QString cameraId, Template design, Sound sound);
    QCoro::Task<> startRecorder(QString cameraId, VideoRecorderClient::Wish wish);
    QCoro::Task<> finish();
    QCoro::Task<> store();
    QCoro::Task<std::optional<SavedPhoto>> saveCover(PhotoGroup group, int index);
    QCoro::Task<> tryStore();
    QCoro::Task<> pollSound();
    void tick();
    void setStage(Stage stage);
    QCoro::Task<> drop();
    void fail(const Problem &problem, bool atStart);

    VideoRecorderClient &recorder_;
    SessionFolder &folder_;
    PhotoArchive &archive_;
    const MakeOverlay makeOverlay_;
    std::function<void()> beforeStart_ = [] {};
    Stage stage_ = Stage::Idle;
    QPointer<const QObject> page_;
    bool isUnwanted_ = false; // its guest has gone while it started
    bool wantsSound_ = true, isPolling_ = false, isStalled_ = false;
    QElapsedTimer recording_, waiting_; // the guest waits for its start, or until it is saved
    int seconds_ = 0;
    double soundLevel_ = 0;
    QTimer ticks_, pause_;

    SessionFolder::Place place_; // of the guest who records
    RecordedVideo video_;        // until it is saved
    QHash<BatchId, int> counts_; // of the latest guest
    SingleFlight<void> saving_;
};
