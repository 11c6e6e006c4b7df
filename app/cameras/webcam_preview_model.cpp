/*
 * Shows a webcam's session and gets a new one after a failure. attach() listens to the driver and
 * calls restart(), which drops the old session and opens another; use() then takes its pictures,
 * and fail() clears them and leaves the error. Each restart and detach raises start_, by which a
 * late answer is recognised.
 */
#include "cameras/webcam_preview_model.h"

using namespace std::chrono_literals;

WebcamPreviewModel::WebcamPreviewModel() {
    retry_.setSingleShot(true);
    retry_.setInterval(2s);
    connect(&retry_, &QTimer::timeout, this, &WebcamPreviewModel::restart);
}

void WebcamPreviewModel::attach() {
    driver_ = cameras()->webcamDriverFor(cameraId());
    if (!driver_) return;
    connect(driver_, &CameraDriver::devicesChanged, this, [this](const CameraList &webcams) {
        // Only a preview in error is restarted, so a change in the list doesn't disturb a running
        // picture.
        if (!error_.isEmpty() && idsOf(webcams).contains(cameraId())) restart();
    });
    connect(driver_, &UvcWebcamDriver::opened, this, [this](const QString &opened) {
        if (!error_.isEmpty() && opened == cameraId()) restart(); // somebody else has mended it
    });
    restart();
}

void WebcamPreviewModel::detach() {
    // An opening still under way now finds another number and its session isn't taken up.
    ++start_;
    brokeOff_ = false;
    retry_.stop();
    if (driver_) driver_->disconnect(this);
    driver_ = nullptr;
    endSession();
}

void WebcamPreviewModel::endSession() {
    if (session_) session_->disconnect(this);
    session_.reset();
}

void WebcamPreviewModel::restart() {
    if (!driver_) return;
    ++start_;
    retry_.stop();
    endSession();
    show({}); // it may be another webcam's
    error_.clear();
    emit changed();
    async::detach(this, open(driver_, cameraId(), this), [this, start = start_](const Problem &problem) {
        if (start == start_) fail(problem.text());
    });
}

QCoro::Task<> WebcamPreviewModel::open(UvcWebcamDriver *driver, QString cameraId, QPointer<WebcamPreviewModel> self) {
    // Remembered before the wait. If a second restart raises start_ from 4 to 5 meanwhile, the
    // first opening comes back with 4 and is ignored. `self` is checked first, as the page may be
    // gone by then.
    const int start = self->start_;
    auto opening = driver->openSession(cameraId);
    const UvcWebcamDriver::Session session = co_await opening;
    if (self && start == self->start_) self->use(session);
}

void WebcamPreviewModel::use(const UvcWebcamDriver::Session &session) {
    session_ = session;
    brokeOff_ = false;
    connect(session.get(), &CameraFeed::pictureArrived, this, [this] { show(session_->picture()); });
    connect(session.get(), &CameraFeed::interrupted, this, [this](const QString &reason) {
        // Must be set before fail(), which reads it. It outlasts failed retries, until a session
        // is in use again or the page detaches.
        brokeOff_ = true;
        fail(reason);
    });
    connect(session.get(), &CameraFeed::stopped, this, [this] { fail("摄像头已停止或断开"); });
    show(session->picture());
    emit changed();
}

void WebcamPreviewModel::fail(const QString &error) {
    endSession();
    show({});
    error_ = error;
    const bool isThere = idsOf(cameras()->service().devices()).contains(cameraId());
    // A webcam missing from the list gets no timer; devicesChanged brings it back.
    if (brokeOff_ && isThere) retry_.start();
    emit changed();
}
