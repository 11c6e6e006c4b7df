/*
 * Lets a guest choose video over photos, starts and stops the recording, and holds the path and
 * cover of the one just saved. The SessionVideo may still be busy for another guest's model, so
 * its results are taken only if isOurs(); press() hands this model to start() for that. The usual
 * way is choose(), press(), press() again, then onSaved() or onFailure(). The microphones are
 * listed per camera, and a late answer for an earlier camera is dropped.
 */
#include "guest_screens/capture/recording_model.h"

#include <QPointer>

using namespace std::chrono_literals;

RecordingModel::RecordingModel(SessionVideo &video, SessionFlow &flow, SessionCamera &camera, NoticeService &notices,
                               std::function<bool()> isFree)
    : video_(video), flow_(flow), camera_(camera), notices_(notices), isFree_(std::move(isFree)) {
    connect(&video_, &SessionVideo::changed, this, &RecordingModel::changed);
    connect(&video_, &SessionVideo::silent, this, &RecordingModel::tellSilence);
    connect(&video_, &SessionVideo::saved, this, &RecordingModel::onSaved);
    connect(&video_, &SessionVideo::failed, this, &RecordingModel::onFailure);
    connect(&flow_, &SessionFlow::changed, this, &RecordingModel::followSession);
    connect(&camera_, &SessionCamera::changed, this, &RecordingModel::followCamera);
}

RecordingModel::~RecordingModel() {
    video_.disconnect(this); // the page that would hear of it is dying as well
    // A video that belongs to another page's model is left alone.
    if (isOurs()) video_.discard();
}

QString RecordingModel::time() const {
    // 75 seconds give 75 / 60 = 1 and 75 % 60 = 15. Two digits are the least, not the most: 100
    // minutes read 100:00.
    return QStringLiteral("%1:%2")
        .arg(video_.seconds() / 60, 2, 10, QChar('0'))
        .arg(video_.seconds() % 60, 2, 10, QChar('0'));
}

void RecordingModel::choose(bool chosen) {
    // Going back to photos needs a free page as well; followSession() clears the choice without
    // asking.
    if (isChosen_ == chosen || !isFree_()) return;
    if (chosen && !isAvailable()) return notices_.tellGuests("notice_video_unavailable", NoticeService::Info, 4s);
    isChosen_ = chosen;
    flow_.cues().say(chosen ? "videoReady" : "captureReady");
    if (chosen) findMicrophones();
    emit changed();
}

// Who looks at a photo may take it again: then it is photos that are wanted.
void RecordingModel::followSession() {
    if (!isChosen_ || flow_.stage() == SessionFlow::Stage::Ready) return;
    isChosen_ = false;
    emit changed();
}

void RecordingModel::followCamera() {
    // The signal may come without a new key. The list, and with it the guest's choice, is renewed
    // only for another camera, and not during a recording.
    if (isChosen_ && !isRecording() && !camera_.key().isEmpty() && camera_.key() != microphonesOf_) findMicrophones();
    emit changed();
}

void RecordingModel::press() {
    if (!isReady()) return;
    if (isRecording()) {
        if (video_.seconds() > 0) video_.stop(); // else it is the second tap on the button that began it
        return;
    }
    if (camera_.key().isEmpty()) return notices_.tellGuests("notice_video_no_camera", NoticeService::Info, 4s);
    flow_.cues().silence();
    // The choice counts from 1 and the list from 0: 2 takes microphones_[1]. At 0 the id stays
    // empty, for the system's own choice.
    const QString microphone = microphone_ > 0 ? microphones_[microphone_ - 1].id : QString();
    video_.start(*this, camera_.key(), flow_.design(), {hasSound_, microphone});
}

void RecordingModel::setSound(bool sound) {
    // start() is given the sound once, so it can't be switched while a video runs or is being
    // saved.
    if (isRecording() || isBusy()) return;
    hasSound_ = sound;
    emit changed();
}

void RecordingModel::setMicrophone(int microphone) {
    // The size itself is allowed, since 0 is the system's choice: with two microphones, 0, 1 and 2
    // are valid.
    if (microphone < 0 || microphone > microphones_.size()) return;
    microphone_ = microphone;
    emit changed();
}

QStringList RecordingModel::microphones() const {
    QStringList names;
    for (const auto &microphone : microphones_)
        names << microphone.name;
    return names;
}

void RecordingModel::findMicrophones() {
    // Set before the listing starts, because answers are checked against it. The choice goes back
    // to 0, as its number belonged to the old list.
    microphonesOf_ = camera_.key();
    microphones_.clear();
    microphone_ = 0;
    async::detach(this, listMicrophones(microphonesOf_), [this, camera = microphonesOf_](const Problem &) {
        if (camera != microphonesOf_) return;
        areMicrophonesUnknown_ = true;
        emit changed();
    });
}

QCoro::Task<> RecordingModel::listMicrophones(QString camera) {
    const QPointer self = this;
    auto listing = video_.recorder().microphones(camera);
    const auto list = co_await listing;
    // The model may have died during the wait, so self is tested before any member is read. camera
    // is the coroutine's own copy and still names the one that was asked about.
    if (!self || camera != microphonesOf_) co_return;
    microphones_ = list;
    areMicrophonesUnknown_ = false;
    emit changed();
}

void RecordingModel::onSaved(const QString &path, const QByteArray &cover, bool lacksSound) {
    if (!isOurs()) return;
    // Asked before savedPath_ is set: with a path there, activity() becomes Watching, isFree_ says
    // no, and the cue would be left out.
    if (isFree_()) flow_.cues().say("videoSaved"); // else the guest has gone on to photos, and sees it after them
    savedPath_ = path;
    savedCover_ = QImage::fromData(cover);
    if (lacksSound) tellSilence();
    emit changed();
}

void RecordingModel::tellSilence() {
    if (isOurs()) notices_.tellGuests("notice_video_silent", NoticeService::Info, 6s);
}

void RecordingModel::onFailure(bool atStart) {
    if (!isOurs()) return;
    notices_.tellGuests(atStart ? "notice_video_not_started" : "notice_video_lost", NoticeService::Problem, 4s);
}

void RecordingModel::closeSaved() {
    // The empty path is what ends Watching in CaptureTools::activity().
    savedPath_.clear();
    savedCover_ = {};
    emit changed();
}
