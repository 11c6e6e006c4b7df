#include "guest_screens/capture_screen_model.h"

#include <QQuickWindow>

// When everything that has changed until now is on the screen. A frame that was begun before doesn't count.
static void logReaction(QQuickWindow &window) {
    QElapsedTimer time;
    time.start();
    const auto tell = [time] { qInfo("[Timing] touch to reaction %lld ms", time.elapsed()); };
    const auto await = [&window, tell] {
        QObject::connect(&window, &QQuickWindow::frameSwapped, &window, tell,
                         Qt::ConnectionType(Qt::DirectConnection | Qt::SingleShotConnection));
    };
    QObject::connect(&window, &QQuickWindow::afterSynchronizing, &window, await,
                     Qt::ConnectionType(Qt::DirectConnection | Qt::SingleShotConnection));
}

CaptureScreenModel::CaptureScreenModel(std::unique_ptr<CaptureTools> tools, SessionFlow &flow, SessionCamera &camera,
                                       LiveCameras &cameras, Navigator &navigator, QString eventName,
                                       QVariantMap onward, std::chrono::milliseconds patience)
    : tools_(std::move(tools)), flow_(flow), camera_(camera), cameras_(cameras), navigator_(navigator),
      eventName_(std::move(eventName)), onward_(std::move(onward)), session_(flow.recordId()),
      patience_(
          patience, *this, [this] { return !waitsForGuest(); }, [this] { giveUp(); }) {
    connect(tools_.get(), &CaptureTools::changed, this, &CaptureScreenModel::update);
    connect(&flow_, &SessionFlow::completed, this, &CaptureScreenModel::showPrint);
    connect(&cameras_, &LiveCameras::displayChanged, this, &CaptureScreenModel::changed);
    update();
    QMetaObject::invokeMethod(this, &CaptureScreenModel::greet, Qt::QueuedConnection);
}

// Once the page stands, since what is said ends with the page before it, and there is a camera to look at.
void CaptureScreenModel::greet() {
    if (tools_->isLocked()) return;
    if (cameraId().isEmpty())
        connect(&camera_, &SessionCamera::changed, this, &CaptureScreenModel::greet, Qt::SingleShotConnection);
    else
        flow_.cues().say("captureReady");
}

CropGuide CaptureScreenModel::cropGuide() const {
    CropGuide guide{slotRatios(flow_.design(), flow_.currentSlot())};
    if (const auto shape = camera_.photoShape()) {
        guide.quarterTurns = shape->quarterTurns;
        guide.photoAspect = shape->aspect;
    } else {
        guide.quarterTurns = cameras_.quarterTurns() % 2; // by the operator, so that guests stand upright
    }
    return guide;
}

void CaptureScreenModel::update() {
    QList<SlotPhoto> photos;
    for (const SessionShotPtr &shot : flow_.shots())
        photos << SlotPhoto{bool(shot), shot ? shot->picture : QImage()};
    if (photos != photos_) {
        photos_ = photos;
        emit photosChanged();
    }
    emit changed();
}

bool CaptureScreenModel::waitsForGuest() const {
    using enum CaptureTools::Activity;
    const CaptureTools::Activity activity = tools_->activity();
    // A code closes by itself, and the photo is decided after it: whoever has left with it on their phone has a print.
    const bool isUndecided = flow_.isReviewOpen() && !flow_.isReviewHeld() && flow_.reviewSecondsLeft() == 0;
    return activity == Idle || activity == Adjusting || activity == Viewing || activity == Watching || isUndecided;
}

int CaptureScreenModel::keptCount() const {
    const auto &shots = flow_.shots();
    return int(std::count_if(shots.begin(), shots.end(), [](const SessionShotPtr &shot) { return bool(shot); }));
}

bool CaptureScreenModel::isBusy() const {
    const CaptureTools::Activity activity = tools_->activity();
    return activity == CaptureTools::Activity::Shooting || activity == CaptureTools::Activity::Deciding;
}

bool CaptureScreenModel::canShoot() const {
    return !tools_->isLocked() && !tools_->recording()->isChosen() && !isSearching() && !cameraId().isEmpty();
}

QString CaptureScreenModel::exitQuestion() const {
    switch (tools_->activity()) {
    case CaptureTools::Activity::Recording:
        return tools_->recording()->isRecording() ? "capture_exit_video" : "";
    case CaptureTools::Activity::Shooting:
        return countdown() > 0 ? "capture_exit_countdown" : "capture_exit_photos";
    case CaptureTools::Activity::Deciding:
    case CaptureTools::Activity::Viewing:
        return "capture_exit_review";
    default:
        return {};
    }
}

void CaptureScreenModel::shoot(QQuickItem *button) {
    if (button && button->window()) logReaction(*button->window());
    if (canShoot()) flow_.shoot();
}

void CaptureScreenModel::searchCameras() {
    async::detach(&camera_, camera_.find(), [](const Problem &) {});
}

void CaptureScreenModel::leave() {
    // To the print that they had already, or that a failed camera must not cost them.
    const bool hasPrint = flow_.stage() == SessionFlow::Stage::Ready || flow_.hasPrint();
    if (hasPrint && flow_.recordId() == session_ && flow_.keepOldShots()) return;
    endSession();
    navigator_.enterKioskHome();
}

// Who came for a message alone is done: the next group behind them gets an album of its own.
void CaptureScreenModel::endVideo() {
    if (keptCount() == 0 && !flow_.hasPrint()) return leave();
    tools_->recording()->closeSaved();
}

// The guests have gone, perhaps with the code on their phone: a set that is whole has its print. Its page waits no
// longer for them than this one.
void CaptureScreenModel::giveUp() {
    onward_["patience"] = int(std::chrono::duration_cast<std::chrono::seconds>(patience_.intervalAsDuration()).count());
    if (flow_.isReviewOpen() && flow_.isComplete())
        flow_.keepShot();
    else
        leave();
}

void CaptureScreenModel::showPrint() {
    session_.clear();
    navigator_.replaceRoute("/compose", onward_);
}

// The next guest's session may run already when this page dies.
void CaptureScreenModel::endSession() {
    const QString session = std::exchange(session_, {});
    if (!session.isEmpty() && flow_.recordId() == session) flow_.end(SessionStatus::Cancelled);
}
