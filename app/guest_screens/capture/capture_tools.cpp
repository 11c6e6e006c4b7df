/*
 * Joins the camera, the template, the recording and the look at kept photos into one state of the
 * capture page, and lets camera, mirror and template be changed only while that state is Idle.
 * activity() works it out anew at each call from the session's stage and the members here; nothing
 * stores it. isLocked() and the isFree_ handed to both models rest on it, so they agree on whether
 * something may begin. Signals of the services end in update() or are passed straight on, and the
 * page then reads the properties again.
 */
#include "guest_screens/capture/capture_tools.h"

#include <QScopeGuard>

using namespace std::chrono_literals;

// isFree_ is declared before recording_ and review_, so it is ready when they copy it. It reads
// both models through activity(), so neither may call it in its constructor.
CaptureTools::CaptureTools(const Services &services, QStringList templatesOfEvent)
    : services_(services), recording_(services.video, services.flow, services.camera, services.notices, isFree_),
      review_(services.flow, isFree_), ofEvent_(std::move(templatesOfEvent)) {
    connect(&recording_, &RecordingModel::changed, this, &CaptureTools::changed);
    connect(&review_, &ShotReviewModel::changed, this, &CaptureTools::changed);
    connect(this, &CaptureTools::settingsChanged, this, &CaptureTools::changed);
    // Both models connected to this signal in their own constructors, and Qt calls slots in the
    // order of connection: review_ has dropped its viewed photo by the time update() runs.
    connect(&services_.flow, &SessionFlow::changed, this, &CaptureTools::update); // of its camera, too
    connect(&services_.control.center.hub(), &CameraHub::devicesChanged, this, &CaptureTools::update);
    connect(&services_.templates, &TemplateService::changed, this, &CaptureTools::templatesChanged);
    connect(&services_.animations, &CaptureAnimations::changed, this, &CaptureTools::changed);
    async::detach(&services_.animations, services_.animations.load(), [](const Problem &) {});
    update();
}

void CaptureTools::update() {
    const CameraList &cameras = services_.control.live.service().devices();
    QStringList names;
    for (const CameraDescriptor &camera : cameras)
        names << camera.name;
    // Names are compared too, so a new name under an old id counts as a change.
    if (names != cameraNames_ || idsOf(cameras) != cameraIds_ || cameraId_ != services_.camera.key()) {
        cameraNames_ = names;
        cameraIds_ = idsOf(cameras);
        cameraId_ = services_.camera.key();
        emit camerasChanged();
    }
    if (templateId_ != services_.flow.design().id) {
        templateId_ = services_.flow.design().id;
        emit templateChanged();
    }
    emit changed();
}

CaptureTools::Activity CaptureTools::activity() const {
    switch (services_.flow.stage()) {
    case SessionFlow::Stage::Closed:
        return Activity::Over;
    case SessionFlow::Stage::Countdown:
    case SessionFlow::Stage::Shooting:
        return Activity::Shooting;
    case SessionFlow::Stage::Review:
        return Activity::Deciding;
    case SessionFlow::Stage::Ready:
        break;
    }
    // The order decides from here on: a video that uses the camera outranks an open panel, and
    // that outranks a viewed photo. A saved video comes last, so it is watched only when nothing
    // else goes on.
    if (services_.video.usesCamera()) return Activity::Recording;
    if (settings_) return Activity::Adjusting;
    if (review_.isViewing()) return Activity::Viewing;
    return recording_.savedPath().isEmpty() ? Activity::Idle : Activity::Watching;
}

void CaptureTools::setMirrored(bool mirrored) {
    if (!isLocked()) services_.camera.setMirror(mirrored);
}

// Whoever scans a code is not photographed meanwhile.
static QCoro::Task<> showWhileHeld(SessionFlow *flow, CaptureTools::ShowCode code) {
    flow->holdReview(true);
    // Runs also when code() throws, so the review isn't left held.
    const auto end = qScopeGuard([flow] { flow->holdReview(false); });
    auto showing = code();
    co_await showing;
}

void CaptureTools::show(const ShowCode &code) {
    SessionFlow &flow = services_.flow;
    // One code at a time. The coroutine gets its own copy of the function, which keeps a lambda's
    // captures alive while it is suspended.
    if (!flow.isReviewHeld()) async::detach(&flow, showWhileHeld(&flow, code), [](const Problem &) {});
}

void CaptureTools::chooseCamera(int index) {
    if (!isLocked() && index >= 0 && index < cameraIds_.size()) services_.camera.pick(cameraIds_[index]);
}

void CaptureTools::openSettings() {
    // An open panel makes activity() Adjusting, so a second call ends here and doesn't replace the
    // model in use.
    if (!canAdjust()) return;
    settings_ = std::make_unique<CameraSettingsModel>(services_.control, cameraId_);
    emit settingsChanged();
}

void CaptureTools::closeSettings() {
    if (!settings_ || !settings_->isIdle()) return;
    // Released before the signal, so settings() is already null when the page reads it again.
    CameraSettingsModel *closed = settings_.release();
    emit settingsChanged();
    closed->deleteLater(); // after the page's part that shows it
}

QList<TemplateChoice> CaptureTools::templates() const {
    const QList<const Template *> offered = forGuests(services_.templates.templates(), ofEvent_);
    QList<TemplateChoice> choices;
    for (const Template *design : offered)
        choices << choiceOf(*design, services_.templates);
    return choices;
}

void CaptureTools::switchTemplate(const QString &id) {
    const Template *design = services_.templates.findTemplate(id);
    // templateId_ is the design seen by the last update(): choosing that one again changes nothing
    // and tells the guests nothing.
    if (!design || isLocked() || id == templateId_) return;
    services_.flow.changeDesign(*design);
    services_.notices.tellGuests("capture_template_switched", NoticeService::Info, 1s, {{"name", design->name}});
}

QList<SlotPlace> CaptureTools::places() const {
    QList<SlotPlace> places;
    // An element's x and y are its centre, but a QRectF starts at its corner: x 0.5 with w 0.4
    // begins at 0.3. Slots count from 0 and shots from 1; elements of the same slot get the same
    // number.
    for (const TemplateElement &element : services_.flow.design().elements)
        if (element.type == ElementType::Photo)
            places << SlotPlace{{element.x - element.w / 2, element.y - element.h / 2, element.w, element.h},
                                element.rotation,
                                slotIndexOf(element) + 1};
    return places;
}
