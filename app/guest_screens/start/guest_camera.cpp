/*
 * Runs the first search for the session's camera and later rescans as detached coroutines, and
 * signals when their state changes.
 */
#include "guest_screens/start/guest_camera.h"

GuestCamera::GuestCamera(LiveCameras &live, SessionCamera &camera) : live_(live), camera_(camera) {
    connect(&camera_, &SessionCamera::changed, this, &GuestCamera::changed);
    async::detach(this, find(&camera_, this), [](const Problem &) {});
}

// Being static, it touches the page's object only through the guarded pointer, since the page may
// close during the search.
QCoro::Task<> GuestCamera::find(SessionCamera *camera, QPointer<GuestCamera> self) {
    auto finding = camera->find();
    co_await finding;
    if (!self) co_return;
    self->searching_ = false;
    emit self->changed();
}

void GuestCamera::rescan() {
    // The flag turns away further taps until the running scan has ended.
    if (std::exchange(rescanning_, true)) return;
    emit changed();
    async::detach(this, lookAnew(&live_.hub(), this), [](const Problem &) {});
}

QCoro::Task<> GuestCamera::lookAnew(CameraHub *cameras, QPointer<GuestCamera> self) {
    try {
        auto looking = cameras->lookAnew();
        co_await looking;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[欢迎屏] 重新扫描失败:" << error.what();
    }
    // A failed scan gets here as well, so the flag is cleared and guests can try again.
    if (!self) co_return;
    self->rescanning_ = false;
    emit self->changed();
}
