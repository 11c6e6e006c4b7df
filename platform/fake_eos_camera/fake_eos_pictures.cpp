/*
 * Supplies photos for shots and small JPEG frames for live view, both from the same next photo.
 * That photo is kept until a shot takes it; with more than one to show, the shot then drops all
 * that was made from it and prepares the following scene. Frames belong to one scene in one light,
 * and a change of either discards them; otherwise a loop of them is drawn once and played again. A
 * film replaces the frames, but not the photos.
 */
#include "platform/fake_eos_camera/fake_eos_pictures.h"

#include <QBuffer>
#include <QDir>
#include <QImageReader>
#include <QPainter>
#include <cmath>

namespace {

constexpr QSize liveSize(1024, 683);
constexpr int margin = 24;
constexpr int framesInALoop = 50;

QByteArray toJpeg(const QImage &image, int quality) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    image.save(&buffer, "JPG", quality);
    return bytes;
}

// Digits of seven bars, since a camera has no fonts.
void drawNumber(QPainter &painter, int number, QPoint place, int size) {
    constexpr std::array<uint8_t, 10> bars{0x77, 0x24, 0x5D, 0x6D, 0x2E, 0x6B, 0x7B, 0x25, 0x7F, 0x6F};
    const int thick = size / 5;
    // A shape's place in this array is the bit that switches it on in `bars`, so the order must
    // stay.
    const std::array<QRect, 7> shapes{QRect(0, 0, size, thick),
                                      QRect(0, 0, thick, size),
                                      QRect(size - thick, 0, thick, size),
                                      QRect(0, size - thick, size, thick),
                                      QRect(0, size, thick, size),
                                      QRect(size - thick, size, thick, size),
                                      QRect(0, 2 * size - thick, size, thick)};
    for (const QChar digit : QString::number(number)) {
        for (size_t bar = 0; bar < shapes.size(); ++bar)
            if (bars[size_t(digit.digitValue())] >> bar & 1) painter.fillRect(shapes[bar].translated(place), Qt::white);
        // At size 400 a bar is 80 thick, and the next digit starts 560 further right.
        place.rx() += size + thick * 2;
    }
}

QByteArray numberedPhoto(int number) {
    QImage photo(3000, 2000, QImage::Format_RGB32);
    // 47 and 360 share no factor, so the hue repeats only after 360 numbers: 1 gives 47, 8 gives
    // 16.
    photo.fill(QColor::fromHsv(number * 47 % 360, 120, 150));
    QPainter painter(&photo);
    drawNumber(painter, number, {1000, 600}, 400);
    painter.end();
    return toJpeg(photo, 90);
}

QImage sceneOf(QByteArray photo) {
    QBuffer buffer(&photo);
    QImageReader reader(&buffer);
    const QSize size = liveSize + QSize(2 * margin, 2 * margin);
    // Scaled to cover 1072 × 731, the live size with its margin on all sides. A photo of 3000 ×
    // 2000 becomes 1096 × 731 and loses 12 columns left and right.
    reader.setScaledSize(reader.size().scaled(size, Qt::KeepAspectRatioByExpanding));
    const QImage photoInSize = reader.read();
    return photoInSize
        .copy({QPoint((photoInSize.width() - size.width()) / 2, (photoInSize.height() - size.height()) / 2), size})
        .convertToFormat(QImage::Format_RGB32);
}

} // namespace

FakeEosPictures::FakeEosPictures(const QString &folder, int firstNumber, Film film)
    : firstNumber_(firstNumber), film_(std::move(film)) {
    if (folder.isEmpty()) return;
    const QDir photos(folder);
    for (const QString &name : photos.entryList({"*.jpg", "*.jpeg"}, QDir::Files, QDir::Name))
        files_ << photos.filePath(name);
    if (files_.isEmpty()) throw std::runtime_error("no JPEG files in " + folder.toStdString());
}

QByteArray FakeEosPictures::nextPhoto() {
    // Stays the same until shoot() clears it, so live view and the shot agree on the photo.
    if (!next_.isEmpty()) return next_;
    if (files_.isEmpty()) return next_ = numberedPhoto(firstNumber_ + shots_);
    QByteArray &photo = photos_[shots_ % files_.size()];
    if (photo.isEmpty()) {
        QFile file(files_[shots_ % files_.size()]);
        if (!file.open(QIODevice::ReadOnly)) qWarning("[模拟相机] can't read %s", qPrintable(file.fileName()));
        photo = file.readAll();
    }
    return next_ = photo;
}

QByteArray FakeEosPictures::shoot(const FakeEosGain &gain) {
    const QByteArray photo = nextPhoto();
    const QByteArray shot = gain == asTaken ? photo : exposedPhoto(photo, gain);
    ++shots_;
    // With a single file the next photo is this one, so its scene and frames remain good.
    if (files_.size() == 1) return shot; // the same again
    next_.clear();
    // Must be emptied before drawAhead(), which draws only when there is no scene.
    scene_ = litScene_ = {};
    frames_.clear();
    drawAhead();
    return shot;
}

void FakeEosPictures::drawAhead() {
    if (scene_.isNull()) scene_ = sceneOf(nextPhoto());
}

QByteArray FakeEosPictures::liveFrame(const FakeEosGain &gain) {
    if (film_) return film_(std::chrono::steady_clock::now());
    drawAhead();
    // The lit scene is also empty after a change of photo, so the new one is lit even if the gain
    // is the same.
    if (litScene_.isNull() || gain != gain_) {
        gain_ = gain;
        litScene_ = gain == asTaken ? scene_ : exposed(scene_, gain);
        frames_.clear();
    }
    const int index = frame_++ % framesInALoop;
    // The index runs on across scenes, but the list fills from its start: at index 30 with no
    // frames yet, the first is drawn and shown.
    if (index < frames_.size()) return frames_[index];

    // One turn takes 50 frames. The first is cut at (24, 48), and both offsets stay within 0 to
    // 48, so the cut never leaves the scene.
    const double turn = 2 * M_PI * frames_.size() / framesInALoop;
    const QPoint sway(qRound(margin * (1 + std::sin(turn))), qRound(margin * (1 + std::cos(turn))));
    frames_ << toJpeg(litScene_.copy({sway, liveSize}), 80);
    return frames_.last();
}
