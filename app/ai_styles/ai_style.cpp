/*
 * Paints photos through the style service and asks it as seldom as possible. stylizePhoto() hashes
 * the photo and looks in painted_; on a miss paint() takes the upload from prepared_ or makes it,
 * asks the service and checks the answer. Hashing, decoding and compressing run in workers.
 * Exceptions end in stylizePhoto() as an empty result, with the reason in problem_.
 */
#include "ai_styles/ai_style.h"

#include "base/worker.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <QCryptographicHash>
#include <QElapsedTimer>
#include <QScopeGuard>

namespace {

constexpr int longestSide = 2048;
constexpr qsizetype mostBytes = 1'572'864;

// What the service takes: an upright JPEG of no more than it needs.
QByteArray uploadOf(const QByteArray &photo) {
    // The bytes go out untouched only if the photo is a JPEG of at most 1.5 MiB, needs no turn and
    // has no side over 2048. One of 3000 x 2000 is decoded and compressed anew.
    if (photoFormat(photo) == "jpeg" && photo.size() <= mostBytes) {
        const photo_jpeg::Info info = photo_jpeg::read_info(photo_jpeg::view_of(photo));
        if (info.turn == photo_jpeg::Turn::none && std::max(info.stored.width, info.stored.height) <= longestSide)
            return photo;
    }
    return compressJpeg(decodePhoto(photo, longestSide), 88);
}

// Only a JPEG can take a photo's number, and a page for a hotel's guests is no picture at all.
QByteArray keptForm(const QByteArray &answer) {
    // Decoded even if the answer is a JPEG that is then returned byte for byte: this step looks at
    // the whole picture, not only at its format.
    const QImage picture = decodePhoto(answer);
    return photoFormat(answer) == "jpeg" ? answer : compressJpeg(picture, 92);
}

} // namespace

QCoro::Task<QByteArray> AiStyle::stylizePhoto(QByteArray photo, QString style) {
    if (!isKnownStyle(style)) co_return QByteArray();
    ++running_;
    // Lowers the count on every way out, also when something throws, or isRunning() would stay
    // true.
    const auto end = qScopeGuard([this] { --running_; });
    try {
        auto hashing =
            async::inWorker([photo] { return QCryptographicHash::hash(photo, QCryptographicHash::Blake2b_256); });
        const QByteArray hash = co_await hashing;
        const QString digest = QString::fromLatin1(hash.toHex());
        // The connection's number is part of the key, so a photo painted under one number is asked
        // for anew under another.
        const QString key = QString::number(requests_.connection()) + "|" + digest + "|" + style;
        const auto make = [=, this] { return paint(photo, digest, style); };
        auto painting = painted_.get(key, make);
        co_return co_await painting;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[AiStyle] 风格化异常:" << QString::fromUtf8(error.what());
        problem_ = Problem::of(error).text();
    }
    co_return QByteArray();
}

QCoro::Task<QByteArray> AiStyle::paint(QByteArray photo, QString digest, QString style) {
    QElapsedTimer time;
    time.start();
    const auto prepare = [photo] { return async::inWorker([photo] { return uploadOf(photo); }); };
    // Kept by the photo alone: one photo in five styles is prepared once.
    auto preparing = prepared_.get(digest, prepare);
    const QByteArray upload = co_await preparing;
    qInfo("[AiStyle] prepareMs=%lld inputBytes=%lld uploadBytes=%lld", time.elapsed(), photo.size(), upload.size());
    auto asking = requests_.stylize(upload, style);
    const QByteArray answer = co_await asking;
    // An empty answer comes without an exception, so its reason is fetched here. KeptPictures
    // drops the empty result at the next get(), which lets the photo be asked for again.
    if (answer.isEmpty()) {
        problem_ = requests_.problem();
        co_return QByteArray();
    }
    auto checking = async::inWorker([answer] { return keptForm(answer); });
    co_return co_await checking;
}

QCoro::Task<AiStyle::Frames> AiStyle::stylizeFrames(Template design, QList<QByteArray> photos,
                                                    QMap<QString, QString> styles) {
    struct Painting {
        QString frame;
        QFuture<QByteArray> picture;
    };
    QList<Painting> paintings;
    for (const TemplateElement &frame : photoFrames(design, int(photos.size()))) {
        if (!styles.contains(frame.id)) continue;
        // Each painting starts here and none is awaited yet, so they run side by side. Two frames
        // with the same photo and style meet in painted_ and share one request.
        const async::Shared<QByteArray> picture(stylizePhoto(photos[slotIndexOf(frame)], styles[frame.id]));
        paintings << Painting{frame.id, picture.future()};
    }
    Frames frames;
    for (Painting &painting : paintings) {
        const QByteArray picture = co_await painting.picture;
        if (picture.isEmpty())
            frames.failed << painting.frame;
        else
            frames.pictures[painting.frame] = picture;
    }
    co_return std::move(frames);
}

void AiStyle::clear() {
    // Uploads are forgotten at once, but paintings still under way stay in the list, so that
    // asking for one again joins it.
    prepared_.clear(false);
    painted_.clear(true);
}
