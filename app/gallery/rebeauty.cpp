/*
 * Makes a print again in a batch of its own. sourceOf() collects the originals, the design and the
 * placement, and make() turns them, with a chosen look, into retouched photos and a new print. The
 * retouching is finished before the archive is touched, so a photo that fails there leaves no
 * half-filled batch behind.
 */
#include "gallery/rebeauty.h"

#include "base/files.h"
#include "base/worker.h"
#include "gallery/photos_behind.h"
#include "photos/shared_file.h"
#include "pictures/photo_codec.h"
#include "templates/cut_out.h"
#include "templates/template_json.h"

QCoro::Task<Rebeauty::Source> Rebeauty::sourceOf(GalleryItem print, std::optional<Template> today) {
    // Runs in another thread, so it captures copies and nothing of this object.
    const auto search = [print, today, roots = services_.folders.roots()] {
        Source source{{}, designOf(print, today), placementOf(print)};
        for (const Shot &shot : shotsBehind(print, roots))
            source.originals << shot.original;
        return source;
    };
    auto searching =
        async::withTimeout(async::inOwnThread(search), 3 * services_.folders.diskPatience(), "磁盘没有响应");
    co_return co_await searching;
}

void Rebeauty::checkEvent(const QString &eventId) const {
    if (services_.events.isDeleted(eventId)) throw Problem("活动已删除");
}

// Takes the edit by value, so that it lasts through the waits. The object itself must live until
// the task ends, since the guard and the services are reached through it.
QCoro::Task<> Rebeauty::make(Edit edit) {
    // A count and not a flag, as several edits may run at once. The guard lowers it on failure
    // too.
    ++running_;
    const auto end = qScopeGuard([this] { --running_; });
    QList<QByteArray> photos;
    for (const QString &original : edit.originals) {
        const auto read = [original] {
            const QByteArray photo = readFile(original);
            if (photo.isEmpty()) throw Problem("找不到对应原图，未能生成");
            return asJpeg(photo);
        };
        auto reading = async::inOwnThread(read);
        const QByteArray photo = co_await reading;
        auto processing = services_.beauty.processImage(edit.look, photo);
        const QByteArray retouched = co_await processing;
        // The original is read once more from its file and not taken from the JPEG, as that format
        // can't hold transparency.
        auto cutting = async::inOwnThread([original, retouched] { return cutOutLike(readPhoto(original), retouched); });
        const QByteArray result = co_await cutting;
        photos << result;
    }
    const QString eventId = edit.print.eventId;
    // Asked again before each save, as the event may be deleted while this waits.
    checkEvent(eventId);
    auto starting = services_.archive.startGroup({eventId, edit.eventName});
    const PhotoGroup group = co_await starting;
    // Written before the photos. sourcesOf() follows this stamp back to the originals, which the
    // new batch doesn't store itself.
    auto linking = services_.archive.addFacts(group, {{"sourceStamp", edit.print.batch}});
    co_await linking;
    const PhotoPlace place{group.folder, eventId, group.batch};
    // The number has to be known before the composing, which gets it in its options.
    auto numbering = services_.numbering.assign(place);
    const BatchRecord record = co_await numbering;

    PrintOptions options;
    options.eventId = eventId;
    options.batch = group.batch;
    options.givenNumber = record.compositeNumber(eventId);
    options.framings = edit.placement.framings;
    options.layerOrder = edit.placement.layer;
    auto composing = services_.composer.composeWithCodes(edit.design, photos, options);
    const QByteArray print = co_await composing;
    // Counts from 1, like the places that shotsBehind() checks, while the list counts from 0.
    for (int index = 1; index <= photos.size(); ++index) {
        checkEvent(eventId);
        const QByteArray &content = photos[index - 1];
        const NewPhoto photo{
            .content = content, .kind = PhotoKind::Beauty, .index = index, .extension = photoExtension(content)};
        auto saving = services_.archive.save(group, photo);
        co_await saving;
    }
    checkEvent(eventId);
    const NewPhoto copy{.content = print, .kind = PhotoKind::Composed};
    auto copying = services_.archive.save(group, copy);
    co_await copying;
    // Comes last, when the batch has its photos. The design is stored with its placement, next to
    // the template's id.
    const NewComposite composite{.content = print,
                                 .eventId = eventId,
                                 .templateId = edit.design.id,
                                 .design = withPlacement(templateToJson(edit.design), edit.placement),
                                 .folder = group.folder,
                                 .batch = group.batch};
    auto saving = services_.composites.save(composite);
    co_await saving;
}
