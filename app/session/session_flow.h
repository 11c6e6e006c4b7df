#pragma once

#include "ai_styles/ai_choice.h"
#include "beauty/session_retouch.h"
#include "core/app_config.h"
#include "session/pre_composition.h"
#include "session/session_camera.h"
#include "session/session_cues.h"
#include "session/session_records.h"
#include "ui/countdown_ticker.h"

#include <QElapsedTimer>

// One guest's photos, from the first countdown to the last "keep". It decides what happens and keeps what has been
// taken; pages only show it. After every wait it checks that the guest is still the same one.
class SessionFlow : public QObject {
    Q_OBJECT

public:
    enum class Stage {
        Closed,
        Ready,     // waits for the shutter button
        Countdown, //
        Shooting,  // until the photo has come
        Review,    // shows `picture`; once the photo is ready it waits for keepShot() or retakeShot()
    };
    Q_ENUM(Stage)

    SessionFlow(SessionCamera &camera, SessionFolder &folder, SessionRetouch &retouch, PreComposition &composition,
                SessionRecords &records, const AppConfig &config);
    void setCues(SessionCues cues) { cues_ = std::move(cues); }
    const SessionCues &cues() const { return cues_; }

    // A new guest, with the template of the print. Whatever was left of the one before is dropped.
    void begin(const Template &design);
    // The same guest wants another template, or all photos anew, and is photographed for that. What was taken before
    // stays in its batch. Until the first new photo is there, keepOldShots() leads back to a set that was whole.
    void changeDesign(const Template &design);
    void end(SessionStatus how); // the guest has gone

    void shoot(); // the shutter button: takes all photos that are missing
    void keepShot();
    void retakeShot();
    void holdReview(bool isHeld); // while the guest looks at something else, no clock decides about a photo
    bool isReviewHeld() const { return isHeld_; }
    void shootAgain(int slot); // a photo that was kept
    bool keepOldShots();       // after all; true if no photo is missing, so that the print comes next

    Stage stage() const { return stage_; }
    const Template &design() const { return design_; }
    const PhotoLook &look() const { return look_; }                     // of this guest's photos
    const std::vector<SessionShotPtr> &shots() const { return shots_; } // one for each slot; null: not taken yet
    bool isComplete() const { return nextSlot() < 0; }
    // What the guest wants of the AI, as long as these are the photos: whoever looks at the camera page again and takes
    // none has it still.
    const AiChoice &aiChoice() const { return aiChoice_; }
    void chooseAi(const AiChoice &choice) { aiChoice_ = choice; }
    int currentSlot() const { return slot_; }
    int countdown() const { return countdown_; } // seconds; 0: none
    const QImage &picture() const { return picture_; }
    bool isReviewOpen() const { return decision_.has_value(); }
    int reviewSecondsLeft() const { return secondsLeft_; } // 0: it waits for the guest
    const QString &error() const { return error_; }        // the key of what guests read when the last press has failed
    const QString &recordId() const { return record_; }
    const QElapsedTimer &sincePhoto() const { return sincePhoto_; }         // the camera's last file
    const QElapsedTimer &sinceCompleted() const { return sinceCompleted_; } // invalid: these photos had no print yet
    bool hasPrint() const { return earlier_ || sinceCompleted_.isValid(); } // of these photos, or of those before them

signals:
    void changed();
    void groupStarted(const PhotoGroup &group); // where this guest's photos go
    void shotTaken(int slot);                   // shots() has it
    void completed();                           // all photos are kept
    void ended(SessionStatus how);              // recordId() still tells whose session
    void shotFailed(const QString &reason);     // for the operator

private:
    enum class Decision { Keep, Retake };
    struct Set {
        Template design;
        std::vector<SessionShotPtr> shots;
        std::shared_ptr<int> lastNumber;
        AiChoice aiChoice;
        SessionFolder::Place place;
    };

    QCoro::Task<> press(int run);
    QCoro::Task<bool> takeShot(int run, int slot, bool isFirst, bool isRetake);
    QCoro::Task<bool> countDown(int run, int seconds, const char *prompt);
    QCoro::Task<> keepLatePhoto(SessionFolder::Place place, std::shared_ptr<int> number, QString cameraKey,
                                QByteArray raw);
    QCoro::Task<QImage> showNewShot(int run, QByteArray raw);
    QCoro::Task<QByteArray> upright(QByteArray raw);
    QCoro::Task<> followRetouch(SessionShotPtr shot);
    QCoro::Task<Decision> review(int slot);
    void decide(Decision decision);
    void startReviewTime();
    bool hasCamera(); // else the press ends, and the guest reads why
    void fail(const QString &key);
    void useDesign(const Template &design);
    void replaceDesign(const Template &design);
    void takeBack(const Set &set);
    void startBatch();
    void abandonShot();
    void dropShots();
    void setStage(Stage stage);
    void detach(QCoro::Task<> task);
    void put(int slot, SessionShotPtr shot);
    int nextSlot() const; // -1: all are taken
    bool isCurrent(int run) const { return run == run_ && stage_ != Stage::Closed; }

    SessionCamera &camera_;
    SessionFolder &folder_;
    SessionRetouch &retouch_;
    PreComposition &composition_;
    SessionRecords &records_;
    const AppConfig &config_;
    SessionCues cues_;

    Stage stage_ = Stage::Closed;
    int run_ = 0; // raised by each press and each end: what an older one still does changes nothing
    Template design_;
    PhotoLook look_;
    std::vector<SessionShotPtr> shots_;
    std::shared_ptr<int> lastNumber_; // of this guest's photos; those beside the set, such as late ones, get the next
    std::optional<int> again_;        // a photo to be taken again; it stays until the new one has come
    std::optional<Set> earlier_;      // the whole set before this one, until a new photo has come
    AiChoice aiChoice_;
    QString record_;
    bool hasPhotos_ = false; // in the present batch, or soon

    int slot_ = 0;
    int countdown_ = 0;
    QImage picture_;
    std::optional<QPromise<Decision>> decision_; // the open review
    bool isHeld_ = false;
    CountdownTicker reviewTime_;
    int secondsLeft_ = 0;
    QString error_;
    QElapsedTimer sincePhoto_, sinceCompleted_;
};
