/*
 * Measures now and then how much a camera's preview should be brightened, in a worker, and tells
 * when the gain changes. Frames are dropped while one is measured and for two seconds from its
 * start.
 */
#include "ui/bright_preview_meter.h"

#include "base/worker.h"
#include "ui/brightness_gain.h"

BrightPreviewMeter::BrightPreviewMeter(BrightPreviewStore &store) : store_(store) {
    connect(&store_, &BrightPreviewStore::changed, this, [this] {
        if (!store_.isOn(cameraKey_)) reset();
    });
}

void BrightPreviewMeter::setCamera(const QString &cameraKey) {
    if (cameraKey_ == cameraKey) return;
    cameraKey_ = cameraKey;
    reset();
}

void BrightPreviewMeter::reset() {
    // Makes a measurement that is still running outdated, so its gain is ignored.
    ++generation_;
    last_.invalidate();
    setGain(1);
}

void BrightPreviewMeter::setGain(double gain) {
    if (gain == gain_) return;
    gain_ = gain;
    emit gainChanged();
}

void BrightPreviewMeter::frameArrived(const QImage &picture, bool isBusy) {
    if (!store_.isOn(cameraKey_) || isBusy || measuring_ || (last_.isValid() && last_.elapsed() < 2000)) return;
    measuring_ = true;
    last_.start();
    // A failure must free the flag too, or no frame would be measured again.
    async::detach(this, measure(picture, this), [this](const Problem &) { measuring_ = false; });
}

QCoro::Task<> BrightPreviewMeter::measure(QImage picture, QPointer<BrightPreviewMeter> self) {
    const int generation = self->generation_;
    auto work = async::inWorker([picture] { return brightnessGain(picture); });
    const double gain = co_await work;
    // The meter may be gone after the wait.
    if (!self) co_return;
    self->measuring_ = false;
    if (generation == self->generation_ && self->store_.isOn(self->cameraKey_)) self->setGain(gain);
}
