#include "cameras/driver_preview.h"

#include <QDebug>

using namespace std::chrono_literals;

static void note(const QString &line) { qInfo().noquote() << "[DriverPreview]" << line; }

DriverPreview::DriverPreview(QString deviceKey, CameraDriver &driver, LiveFrameCache &cache,
                             std::function<bool()> isShooting)
    : deviceKey_(std::move(deviceKey)), driver_(driver), cache_(cache), isShooting_(std::move(isShooting)) {
    restart_.setSingleShot(true);
    connect(&restart_, &QTimer::timeout, this, [this] {
        if (viewers_ < 1) return;
        if (!isUnsupported()) error_.reset();
        start();
    });
    watchdog_.setInterval(500ms);
    connect(&watchdog_, &QTimer::timeout, this, &DriverPreview::watch);
}

qint64 DriverPreview::now() { return LiveFrameCache::steadyClock().count(); }

void DriverPreview::acquire() {
    suspended_ = false;
    if (viewers_++ > 0) return;
    widths_.reset();
    picture_ = {}; // perhaps of a guest from long ago
    lastShown_.reset();
    if (!frames_ || !live_) return startFresh();

    // The stream still runs: nobody waits for a new one.
    loading_ = false;
    if (cache_.isFresh(deviceKey_)) {
        decode(cache_.frame(deviceKey_), {});
    } else {
        note("常驻 LV 缓存已过期，等待新鲜 EVF 帧 deviceId=" + deviceKey_);
        clearPicture();
    }
    note("复用常驻活跃 LV，跳过重启 deviceId=" + deviceKey_);
    emit changed();
}

void DriverPreview::release() {
    if (viewers_ < 1 || --viewers_ > 0) return;
    ++generation_;
}

void DriverPreview::suspend() {
    if (std::exchange(suspended_, true)) return;
    ++generation_;
    note("预览解码挂起 deviceId=" + deviceKey_);
}

void DriverPreview::resume() {
    if (!std::exchange(suspended_, false)) return;
    if (viewers_ > 0 && cache_.isFresh(deviceKey_)) {
        decode(cache_.frame(deviceKey_), {});
    } else if (viewers_ > 0) {
        clearPicture();
        note("丢弃过期缓存，等待新鲜 EVF 帧 deviceId=" + deviceKey_);
    }
    note("预览解码恢复 deviceId=" + deviceKey_);
}

void DriverPreview::stop() {
    restart_.stop();
    watchdog_.stop();
    stale_ = false;
    endStream();
}

void DriverPreview::cameraIsBack() {
    if (viewers_ < 1 || frames_) return;
    error_.reset();
    start();
}

void DriverPreview::startFresh() {
    error_.reset();
    stale_ = false;
    restarts_ = 0;
    lastShown_.reset();
    statistics_ = {};
    statistics_.windowStart = now();
    start();
}

void DriverPreview::start() {
    restart_.stop();
    ++generation_;
    loading_ = !error_;
    live_ = false;
    startedAt_ = lastFrameAt_ = now();
    watchdog_.start();
    note("startLiveView deviceId=" + deviceKey_ + " driver=" + driver_.id());
    frames_ = driver_.liveViewFrames(deviceKey_);
    connect(frames_.get(), &LiveFrames::frame, this, &DriverPreview::onFrame);
    connect(frames_.get(), &LiveFrames::failed, this, [this](const Problem &error) {
        note("帧流错误: " + error.logged());
        onEnd(error);
    });
    connect(frames_.get(), &LiveFrames::ended, this, [this] {
        note(QString("帧流结束 (frameCount=%1)").arg(statistics_.total));
        onEnd({});
    });
    connect(frames_.get(), &LiveFrames::takenOver, this, [this] {
        endStream();
        loading_ = false;
        error_.emplace("预览已切换到另一台相机");
        emit changed();
    });
    emit changed();
}

void DriverPreview::endStream() {
    ++generation_;
    if (frames_) frames_.release()->deleteLater(); // it may be calling us
    live_ = false;
    cache_.drop(deviceKey_);
    clearPicture();
}

void DriverPreview::onEnd(const std::optional<Problem> &error) {
    endStream();
    error_ = error;
    loading_ = !isUnsupported();
    if (viewers_ > 0) scheduleRestart(error ? "%1s 后自动重试" : "帧流已结束，%1s 后自动重启");
    emit changed();
}

// It is tried again all the same: the camera may only have been busy.
bool DriverPreview::isUnsupported() const { return error_ && error_->code() == LiveFrames::unsupported; }

void DriverPreview::scheduleRestart(const QString &reason) {
    const int seconds = std::min(++restarts_, 3);
    note("⏳ " + reason.arg(seconds) + QString(" LV（第%1次）").arg(restarts_));
    restart_.start(seconds * 1s);
}

void DriverPreview::clearPicture() {
    picture_ = {};
    lastRetouchShown_.reset();
    loading_ = !isUnsupported();
    emit pictureChanged();
    emit changed();
}

void DriverPreview::watch() {
    const bool shooting = isShooting_();
    if (shooting) lastShootingAt_ = now();
    const bool recently = lastShootingAt_ > 0 && now() - lastShootingAt_ < 6000;
    const bool stale = frames_ && !shooting && !recently && now() - lastFrameAt_ > 3000;
    if (std::exchange(stale_, stale) != stale) emit changed();
}

void DriverPreview::onFrame(const QByteArray &jpeg) {
    const qint64 arrival = now();
    restarts_ = 0;
    lastFrameAt_ = arrival;
    live_ = true;
    cache_.put(deviceKey_, jpeg);

    ++statistics_.arrived;
    ++statistics_.total;
    statistics_.lastArrival = arrival;
    if (std::exchange(stale_, false)) emit changed();
    if (suspended_ || viewers_ < 1) {
        ++statistics_.skippedSuspended;
        return;
    }
    if (statistics_.isWindowOver(arrival)) {
        qInfo().noquote() << statistics_.line(arrival, {widths_.width(), frameSize_, picture_.size()}, retouchMs_);
        const QString change = widths_.adapt(statistics_.averageDecodeMs(), statistics_.decodes);
        if (!change.isEmpty()) qInfo().noquote() << change;
        statistics_.startWindow(arrival);
    }
    route(jpeg, arrival);
}

// Plain frames fill every gap that the retouched ones leave.
void DriverPreview::route(const QByteArray &jpeg, qint64 arrival) {
    if (!retouch_ || retouch_->settings() == 0) return decode(jpeg, arrival);
    const auto recent = [arrival](std::optional<qint64> moment) { return moment && arrival - *moment <= 150; };
    const bool bridges =
        picture_.isNull() || !(recent(lastRetouchShown_) || (retouching_ && recent(lastRetouchStart_)));
    const bool rests = isShooting_() || retouch_->isBusy();
    if (bridges || rests) decode(jpeg, arrival);
    if (rests) return;

    const qint64 interval = std::clamp<qint64>(qRound(retouchMs_ * 0.6), 16, 200);
    if (retouching_ || (lastRetouchStart_ && arrival - *lastRetouchStart_ < interval)) {
        ++statistics_.droppedThrottled;
        return;
    }
    async::detach(this, retouchFrame(jpeg, arrival), [this](const Problem &problem) {
        retouching_ = false;
        note("美颜异步失败: " + problem.logged());
    });
}

QCoro::Task<> DriverPreview::retouchFrame(QByteArray jpeg, qint64 arrival) {
    const int generation = generation_;
    const quint64 settings = retouch_->settings();
    const qint64 start = now();
    lastRetouchStart_ = start;
    retouching_ = true;
    auto work = retouch_->retouch(jpeg, QString("%1:%2").arg(deviceKey_).arg(generation));
    const QImage retouched = co_await work;
    retouching_ = false;
    retouchMs_ = now() - start;
    if (!mayShow(arrival, generation) || retouch_->settings() != settings) co_return;
    if (retouched.isNull()) {
        if (!lastRetouchShown_) decode(jpeg, arrival);
    } else if (retouchMs_ <= 150) {
        lastRetouchShown_ = now();
        show(retouched, arrival);
    } else {
        ++statistics_.droppedThrottled;
    }
}

// Without an arrival it is a frame from the cache, older than all that come.
void DriverPreview::decode(const QByteArray &jpeg, std::optional<qint64> arrival) {
    if (arrival && lastShown_ && *arrival < *lastShown_) return;
    if (decoding_) {
        ++statistics_.droppedBusy;
        return;
    }
    decoding_ = true;
    decoder_.post([this, jpeg, arrival, generation = generation_, width = widths_.next()] {
        Decoded decoded;
        const qint64 start = now();
        try {
            decoded.frame = decodeLiveFrame(jpeg, width);
        } catch (const std::exception &error) {
            decoded.problem = QString::fromUtf8(error.what());
        }
        decoded.ms = now() - start;
        QMetaObject::invokeMethod(this, [=, this] { finishDecoding(decoded, arrival, generation); });
    });
}

void DriverPreview::finishDecoding(const Decoded &decoded, std::optional<qint64> arrival, int generation) {
    decoding_ = false;
    if (!decoded.problem.isEmpty()) return note("解码失败: " + decoded.problem);
    if (!mayShow(arrival, generation)) return;
    ++statistics_.decodes;
    statistics_.decodeMs += decoded.ms;
    frameSize_ = decoded.frame.frameSize;
    show(decoded.frame.picture, arrival);
}

bool DriverPreview::mayShow(std::optional<qint64> arrival, int generation) const {
    const bool isOlder = lastShown_ && (!arrival || *arrival < *lastShown_);
    return viewers_ > 0 && !suspended_ && generation == generation_ && !(isOlder && !picture_.isNull());
}

void DriverPreview::show(const QImage &picture, std::optional<qint64> arrival) {
    ++statistics_.decoded;
    ++statistics_.submitted;
    statistics_.lastSubmit = arrival;
    if (arrival) lastShown_ = arrival;
    picture_ = picture;
    emit pictureChanged();
    if (arrival && startedAt_) {
        note(QString("[CAM_LATENCY] stage=first_frame_shown elapsed_ms=%1 deviceId=%2")
                 .arg(now() - *startedAt_)
                 .arg(deviceKey_));
        startedAt_.reset();
    }
    if (!loading_ && !error_) return;
    loading_ = false;
    error_.reset();
    emit changed();
}
