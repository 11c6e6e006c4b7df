/*
 * Takes pictures and sound blocks on one queue, places both on a time line that begins at start_,
 * and passes them to an MP4 writer that works on a temporary file. start() sets up the state,
 * addPicture() and hear() feed the encoder, and stop() closes the file and hands over its bytes.
 * cancel() clears up, also at the end of stop() and after a start() that failed halfway. Encoder
 * calls go through write(), which remembers the first failure.
 */
#include "runner/video/desktop_video_writer.h"

#include "base/problem.h"

#include <QDebug>
#include <QDir>
#include <QPainter>
#include <QScopeGuard>
#include <QStorageInfo>
#include <QUuid>
#include <cmath>

using namespace std::chrono_literals;

static const QString fileName = QStringLiteral("booth-video-"); // begins the name of a video that is being recorded

DesktopVideoWriter::DesktopVideoWriter(Microphones &microphones, QString folder)
    : microphones_(microphones), folder_(std::move(folder)) {
    // Posted first, so it runs before any start() and can't hit a file of this writer. Two writers
    // must not share a folder: the second would delete the video of the first.
    queue_.post([this] { // what a power cut has left
        for (const QString &left : QDir(folder_).entryList({fileName + "*"}, QDir::Files))
            QFile::remove(folder_ + "/" + left);
    });
}

DesktopVideoWriter::~DesktopVideoWriter() {
    queue_.run([this] { cancel(); });
}

// The first reason counts: afterwards the encoder is only silent.
template <class Work>
void DesktopVideoWriter::write(Work work) {
    try {
        if (problem_.isEmpty()) work();
    } catch (const std::exception &problem) {
        problem_ = QString::fromUtf8(problem.what());
        qWarning().noquote() << "[DesktopVideoWriter]" << problem_;
    }
    if (!problem_.isEmpty()) throw Problem("视频编码失败", {}, problem_);
}

void DesktopVideoWriter::start(const Settings &settings) {
    if (file_) throw Problem("正在录像或保存，请稍候");
    QSize size = settings.size;
    QImage overlay;
    if (!settings.overlay.isEmpty()) {
        overlay = QImage(settings.overlay).convertToFormat(QImage::Format_ARGB32_Premultiplied);
        if (overlay.isNull()) throw Problem("录像模板无法读取，请重新选择模板");
        if (settings.slot.isEmpty()) throw Problem("录像模板没有有效的视频槽位");
        size = overlay.size();
    }
    // Checked before rounding: the odd 4097 is let through because it becomes 4096 below.
    if (std::min(size.width(), size.height()) < 16 || std::max(size.width(), size.height()) > 4097)
        throw Problem("录像画面尺寸无效，请等待预览出画后重试");
    constexpr qint64 longestVideo = 400'000'000; // three minutes
    const QStorageInfo disk(folder_);
    if (disk.isValid() && disk.bytesAvailable() < longestVideo)
        throw Problem("磁盘空间不足，无法录像，请清理磁盘后重试", {}, folder_);

    // From here on a failure, such as a missing microphone, removes the file already begun. The
    // refusals above come before this guard, so that a second start() doesn't end the recording
    // that is running.
    auto undo = qScopeGuard([this] { cancel(); });
    settings_ = settings;
    // Clears the lowest bit to make both sides even: a 300 x 401 template gives a 300 x 400 video.
    settings_.size = {size.width() & ~1, size.height() & ~1};
    overlay_ = overlay;
    problem_.clear();
    lastPicture_ = Mp4FileWriter::Time(-1);
    hasHeard_ = false;
    path_ = folder_ + "/" + fileName + QUuid::createUuid().toString(QUuid::WithoutBraces) + ".mp4";
    write([this] {
        file_ = std::make_unique<Mp4FileWriter>(Mp4FileWriter::Setup{path_.toStdString(), settings_.size.width(),
                                                                     settings_.size.height(), settings_.hasSound});
    });
    if (settings_.hasSound)
        listening_ = microphones_.listen(settings_.microphone, [this](const auto &samples, Clock::time_point begin) {
            queue_.post([this, samples, begin] { hear(samples, begin); });
        });
    start_ = Clock::now(); // a microphone takes its time: nobody speaks before
    undo.dismiss();
}

void DesktopVideoWriter::hear(const std::vector<int16_t> &samples, Clock::time_point begin) {
    // Drops blocks that were still queued when listening ended, and those that began before
    // start_, which would get a negative time.
    if (!listening_ || begin < start_ || samples.empty()) return;
    double power = 0;
    for (const int16_t sample : samples)
        power += double(sample) * sample;
    // The root mean square as a share of full scale: samples of 8000 and -8000 give 8000 / 32767,
    // about 0.244.
    level_ = std::min(1.0, std::sqrt(power / double(samples.size())) / 32'767);
    try {
        write([&] { file_->addSound(samples, std::chrono::duration_cast<Mp4FileWriter::Time>(begin - start_)); });
        hasHeard_ = hasHeard_ || power > 0; // one that is muted delivers zeros
    } catch (const Problem &) {             // stop() tells it
    }
}

void DesktopVideoWriter::addPicture(const QImage &picture, Clock::time_point time) {
    constexpr auto patience = 10s; // an encoder that takes none for so long hangs
    const auto place = std::chrono::duration_cast<Mp4FileWriter::Time>(time - start_);
    if (!file_ || place <= lastPicture_) return;
    write([&] {
        uint8_t *const memory = file_->nextPicture();
        if (!memory && place > lastPicture_ + patience) throw std::runtime_error("the encoder hangs");
        if (!memory) return;
        const QSize size = settings_.size;
        // The canvas wraps the encoder's memory. It must stay the only QImage on it, since
        // painting on a shared one makes Qt copy the pixels first, and the encoder's would stay
        // untouched.
        paint(QImage(memory, size.width(), size.height(), 4 * size.width(), QImage::Format_RGB32), picture);
        file_->addPicture(place);
        lastPicture_ = place;
    });
}

// The picture fills its place and is cropped there.
void DesktopVideoWriter::paint(QImage canvas, const QImage &picture) const {
    const QRectF place = overlay_.isNull() ? canvas.rect() : settings_.slot;
    const QSizeF upright = settings_.quarterTurns % 2 ? picture.size().transposed() : picture.size();
    // The larger ratio fills the place. A 640 x 480 picture turned once is 480 x 640; in a 200 x
    // 200 slot the ratios are 0.417 and 0.313, so it is drawn about 200 x 267 and loses some 33
    // rows each at the top and bottom.
    const double scale = std::max(place.width() / upright.width(), place.height() / upright.height());
    canvas.fill(Qt::black);
    QPainter painter(&canvas);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setClipRect(place);
    painter.translate(place.center());
    painter.rotate(90 * settings_.quarterTurns);
    painter.scale(scale, scale);
    painter.drawImage(QPointF(-picture.width() / 2.0, -picture.height() / 2.0), picture);
    if (overlay_.isNull()) return;
    painter.resetTransform();
    painter.setClipping(false);
    painter.drawImage(0, 0, overlay_);
}

DesktopVideoWriter::Video DesktopVideoWriter::stop() {
    if (!file_) throw Problem("当前没有正在录制的视频");
    // Runs after the bytes are read and also on each throw below, so the recording ends either
    // way.
    const auto end = qScopeGuard([this] { cancel(); });
    listening_.reset();
    // An encoder problem is left to write(), which reports it instead of the missing picture.
    if (lastPicture_.count() < 0 && problem_.isEmpty()) throw Problem("没有收到有效预览画面，请检查相机连接");
    write([this] { file_->finish(lastPicture_ + Mp4FileWriter::Time(1s) / 30, 30s); });
    QFile file(path_);
    if (!file.open(QFile::ReadOnly)) throw Problem("录像文件未完成封装");
    Video video{file.readAll(), hasHeard_};
    if (video.bytes.isEmpty()) throw Problem("录像文件为空");
    return video;
}

void DesktopVideoWriter::cancel() {
    listening_.reset();
    level_ = 0;
    file_.reset();
    QFile::remove(path_);
}
