#pragma once

#include "session/session_flow.h"
#include "session/session_video.h"
#include "ui/notice_service.h"

#include <QtQml/qqmlregistration.h>

// Guests record a blessing in place of taking photos. What is recorded while the page closes is dropped; what is being
// saved goes on, and the next guest's page tells nothing of it.
class RecordingModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool chosen READ isChosen NOTIFY changed)       // in place of photos
    Q_PROPERTY(bool available READ isAvailable NOTIFY changed) // there is a camera for it
    Q_PROPERTY(bool recording READ isRecording NOTIFY changed)
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)   // it starts, or is being saved
    Q_PROPERTY(bool held READ isHeld NOTIFY changed)   // no disk takes the last one now
    Q_PROPERTY(bool ready READ isReady NOTIFY changed) // for press()
    Q_PROPERTY(QString time READ time NOTIFY changed)
    Q_PROPERTY(bool sound READ hasSound WRITE setSound NOTIFY changed)
    Q_PROPERTY(double soundLevel READ soundLevel NOTIFY changed)
    Q_PROPERTY(QStringList microphones READ microphones NOTIFY changed)           // beside the system's own choice
    Q_PROPERTY(int microphone READ microphone WRITE setMicrophone NOTIFY changed) // from 1; 0: that choice
    Q_PROPERTY(bool microphonesUnknown READ areMicrophonesUnknown NOTIFY changed)
    Q_PROPERTY(QString savedPath READ savedPath NOTIFY changed)    // empty: none was saved just now
    Q_PROPERTY(QVariant savedCover READ savedCover NOTIFY changed) // a QImage

public:
    // `isFree`: whether something may begin at the page now.
    RecordingModel(SessionVideo &video, SessionFlow &flow, SessionCamera &camera, NoticeService &notices,
                   std::function<bool()> isFree);
    ~RecordingModel() override;

    bool isChosen() const { return isChosen_; }
    bool isAvailable() const { return video_.recorder().canRecord(camera_.key()); }
    bool isRecording() const { return isOurs() && video_.stage() == SessionVideo::Stage::Recording; }
    bool isBusy() const { return !isRecording() && video_.stage() != SessionVideo::Stage::Idle; }
    bool isHeld() const { return video_.stage() == SessionVideo::Stage::Held; }
    bool isReady() const { return isRecording() || (isChosen_ && isFree_() && !isBusy()); }
    QString time() const; // 01:15
    bool hasSound() const { return hasSound_; }
    void setSound(bool sound);
    double soundLevel() const { return video_.soundLevel(); }
    QStringList microphones() const;
    int microphone() const { return microphone_; }
    void setMicrophone(int microphone);
    bool areMicrophonesUnknown() const { return areMicrophonesUnknown_; }
    const QString &savedPath() const { return savedPath_; }
    QVariant savedCover() const { return savedCover_; }

    Q_INVOKABLE void choose(bool chosen);
    Q_INVOKABLE void press(); // starts it, or ends and keeps it
    Q_INVOKABLE void cancel() { video_.discard(); }
    Q_INVOKABLE void findMicrophones();
    void closeSaved();

signals:
    void changed();

private:
    bool isOurs() const { return video_.isOf(*this); }
    QCoro::Task<> listMicrophones(QString camera);
    void followSession();
    void followCamera();
    void onSaved(const QString &path, const QByteArray &cover, bool lacksSound);
    void tellSilence();
    void onFailure(bool atStart);

    SessionVideo &video_;
    SessionFlow &flow_;
    SessionCamera &camera_;
    NoticeService &notices_;
    const std::function<bool()> isFree_;
    bool isChosen_ = false, hasSound_ = true, areMicrophonesUnknown_ = false;
    QList<Microphone> microphones_;
    QString microphonesOf_; // for which camera: some have their own
    int microphone_ = 0;
    QString savedPath_;
    QImage savedCover_;
};
