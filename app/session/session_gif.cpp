/*
 * Makes an animated GIF of a guest's photos each time a set of several is complete. make() waits
 * for the composition, the folder and the retouched photos in turn, encodes in the background and
 * then saves into the guest's own group. sets_ and latest_ tell after the encoding whether a newer
 * set of the same guest has made this one stale.
 */
#include "session/session_gif.h"

#include "base/background.h"
#include "pictures/photo_codec.h"
#include "platform/gif_writer/gif_writer.h"

#include <QElapsedTimer>

using namespace std::chrono_literals;

static constexpr int widest = 720;

QByteArray gifOf(const QList<QByteArray> &photos) {
    GifWriter gif;
    int frames = 0;
    for (const QByteArray &photo : photos)
        try {
            const QSize size = photoSize(photo);
            // Limits the width, while decodePhoto() is given the longer side: 6000x4000 has the
            // scale 0.12 and asks for 720, 4000x6000 has 0.18 and asks for 1080. Narrower photos
            // keep their size.
            const double scale = std::min(1.0, double(widest) / size.width());
            gif.add(decodePhoto(photo, qMax(1, qRound(std::max(size.width(), size.height()) * scale))), 500ms);
            ++frames;
        } catch (const std::exception &error) {
            qWarning().noquote() << "[SessionFolder] ⚠️ GIF 缺少一帧:" << error.what();
        }
    return frames < 2 ? QByteArray() : gif.finish();
}

SessionGif::SessionGif(SessionFlow &flow, SessionFolder &folder, PreComposition &composition, PhotoArchive &archive)
    : folder_(folder), composition_(composition), archive_(archive) {
    connect(&flow, &SessionFlow::completed, this, [this, &flow] {
        if (flow.shots().size() > 1) async::detach(this, make(folder_.place(), flow.shots()), [](const Problem &) {});
    });
}

QCoro::Task<> SessionGif::make(SessionFolder::Place place, Shots shots) {
    const SessionFolder::Writing writing = folder_.startWriting();
    // A higher number alone doesn't stop this film: if the next guest's set raised it, latest_
    // holds another place and this one is still saved.
    const int set = ++sets_;
    latest_ = place;
    try {
        auto composed = composition_.settled();
        co_await composed;
        const QFuture<PhotoGroup> started = place->future();
        const PhotoGroup group = co_await started;
        auto finishing = PreComposition::retouched(shots);
        const QList<QByteArray> photos = co_await finishing;
        QElapsedTimer time;
        time.start();
        auto making = async::inBackground([photos] { return gifOf(photos); });
        const QByteArray gif = co_await making;
        // This guest has taken a photo again meanwhile: the film of the new set comes.
        if (gif.isEmpty() || (set != sets_ && latest_.lock() == place)) co_return;
        // Cleared only now, so that a failure before this leaves the earlier film alone.
        auto clearing = archive_.clear(group, PhotoKind::Gif);
        co_await clearing;
        auto saving = archive_.save(group, {.content = gif, .kind = PhotoKind::Gif, .extension = ".gif"});
        const SavedPhoto saved = co_await saving;
        qInfo().noquote() << QString(
                                 "[SessionFolder] 🎞️ GIF 生成完成: %1帧 %2B 耗时=%3ms（后台编码）")
                                 .arg(photos.size())
                                 .arg(gif.size())
                                 .arg(time.elapsed());
    } catch (const std::exception &error) {
        qWarning().noquote() << "[SessionFolder] ❌ GIF 生成失败:" << error.what();
    }
}
