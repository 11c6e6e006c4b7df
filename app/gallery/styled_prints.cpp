/*
 * Opens a finished print for work on its AI styles, makes it anew with the style of one frame
 * changed, and saves the result. open() lets read() collect on another thread what this takes: the
 * unstyled photos, the present picture, the frames already in styles and the placement. The
 * StyledPrint that comes out goes by value through restyle(), as often as needed, and then to
 * keep(), so the class holds no print between calls. What it keeps is running_, raised while
 * restyle() or keep() is at work. Whatever is found missing on the way is thrown as a Problem.
 */
#include "gallery/styled_prints.h"

#include "base/files.h"
#include "base/worker.h"
#include "gallery/offered_template.h"
#include "gallery/photos_behind.h"
#include "photos/event_folder.h"
#include "photos/photo_number_mark.h"
#include "photos/shared_file.h"

#include <QDir>
#include <QRegularExpression>
#include <QScopeGuard>

namespace {

// Retouched where they were, as the guest got them.
QList<QByteArray> photosOf(const GalleryItem &print, const QStringList &roots) {
    QList<QByteArray> photos;
    for (const Shot &shot : shotsBehind(print, roots)) {
        // A retouched file that reads as empty counts as none, and the original takes its place,
        // so each shot gives one entry. restyle() looks photos up by their position in this list.
        const QByteArray retouched = shot.retouched.isEmpty() ? QByteArray() : readFile(shot.retouched);
        photos << (retouched.isEmpty() ? readPhoto(shot.original) : retouched);
    }
    if (photos.isEmpty()) throw Problem("未找到本批次原图");
    return photos;
}

// Older releases kept no record, but named each picture after its photo and style: BATCH_AI_s0_anime_1.jpg.
AiFrames namedFrames(const QString &groupFolder, const BatchId &batch, const Template &design) {
    // The style may hold underscores itself, since just the last digits before the ending are
    // split off: BATCH_AI_s0_old_film_2.jpg gives slot 0 and style old_film. The batch is escaped
    // so that its characters stand for themselves.
    const QRegularExpression form("^" + QRegularExpression::escape(batch) + "_AI_s(\\d+)_(.+)_(\\d+)\\.jpg$");
    const QDir folder(groupFolder + "/" + photoKindLabel(PhotoKind::AiStyle));
    AiFrames frames;
    for (const QString &name : folder.entryList(QDir::Files, QDir::Name)) {
        const auto match = form.match(name);
        if (!match.hasMatch() || !isKnownStyle(match.captured(2))) continue;
        const QString path = folder.filePath(name);
        // Several frames may show the same slot, and each of them gets the picture. The names come
        // sorted, so of two files for one slot the later name wins: anime_2 replaces anime_1.
        for (const TemplateElement &frame : design.elements)
            if (frame.type == ElementType::Photo && slotIndexOf(frame) == match.captured(1).toInt())
                frames[frame.id] = {readFile(path), match.captured(2), path};
    }
    return frames;
}

// A batch has one print in styles: in the event, and a copy of it with the photos. Without any, `chosen`.
QString styledOf(const GalleryItem &print, const QString &chosen, const QStringList &roots) {
    if (hasAiFrames(chosen)) return chosen;
    QFileInfo latest; // after trouble with a disk there are several
    for (const FoundPhoto &photo : photosBehind(print, roots)) {
        const QFileInfo copy(photo.path);
        const bool isStyled = photo.kind == PhotoKind::AiComposed && hasAiFrames(photo.path);
        // Until a first one is found, latest is no file, and a candidate is taken whatever its
        // date.
        if (isStyled && (!latest.isFile() || copy.lastModified() > latest.lastModified())) latest = copy;
    }
    return latest.isFile() ? latest.filePath() : chosen;
}

StyledPrint read(const GalleryItem &print, const QString &chosen, const Template &design, const QStringList &roots) {
    const GroupReference group = groupBehind(print, roots);
    if (group.folder.isEmpty()) throw Problem("缺少拍摄批次关联");
    if (!isBatchId(group.batch)) throw Problem("缺少明确的拍摄批次");
    StyledPrint styled;
    styled.design = design;
    styled.photos = photosOf(print, roots);
    // More photos than slots are fine. With 2 photos for 3 slots, one slot would have nothing to
    // show.
    if (styled.photos.size() < photoSlotCount(design.elements)) throw Problem("原模板或槽位照片不完整");
    const QString present = styledOf(print, chosen, roots);
    // Picture and frames both come from the same file. Only if it carries no frames are they
    // looked up by file name.
    styled.jpeg = readPhoto(present);
    styled.frames =
        hasAiFrames(present) ? readAiFrames(present, roots) : namedFrames(group.folder, group.batch, design);
    styled.folder = group.folder;
    styled.options.eventId = print.eventId;
    styled.options.batch = group.batch;
    styled.options.givenNumber = readPhotoNumber(styled.jpeg);
    const PhotoPlacement placement = placementOf(print);
    styled.options.framings = placement.framings;
    styled.options.layerOrder = placement.layer;
    return styled;
}

} // namespace

bool StyledPrints::canOpen(const GalleryItem &print) const {
    return !print.isImported && !print.name.isEmpty() && services_.templates.findTemplate(print.templateId);
}

QCoro::Task<StyledPrint> StyledPrints::open(GalleryItem print, QString chosen) {
    co_await services_.templates.ensureLoaded();
    const Template *const found = services_.templates.findTemplate(print.templateId);
    if (!found) throw Problem("原模板或槽位照片不完整");
    // The thread gets copies of the template and the roots, so it doesn't depend on the services
    // while it reads.
    const auto work = [print, chosen, today = *found, roots = services_.folders.roots()] {
        return read(print, chosen, *designOf(print, today), roots);
    };
    auto reading = async::withTimeout(async::inOwnThread(work), 3 * services_.folders.diskPatience(), "磁盘没有响应");
    co_return co_await reading;
}

QCoro::Task<StyledPrint> StyledPrints::restyle(StyledPrint print, QString frame, QString style) {
    ++running_;
    // Lowers the count on each way out, also when stylizing or composing throws.
    const auto end = qScopeGuard([this] { --running_; });
    // Without a design the frame is a position, so "2" means the third photo. With one it is an
    // element's id, and that element's slot index replaces the number.
    int photo = frame.toInt();
    if (print.design)
        for (const TemplateElement &element : print.design->elements)
            if (element.id == frame) photo = slotIndexOf(element);
    if (style.isEmpty()) {
        print.frames.remove(frame);
    } else {
        auto painting = services_.styles.stylizePhoto(print.photos.value(photo), style);
        const QByteArray picture = co_await painting;
        if (picture.isEmpty()) throw Problem("生成失败，请检查 AI 服务配置或网络");
        print.frames[frame] = {picture, style, {}};
    }
    print.isChanged = true;
    if (!print.design) {
        const QByteArray first = print.frames.value("0").picture;
        print.jpeg = first.isEmpty() ? print.photos.first() : first;
        co_return std::move(print);
    }
    // The overrides go into a copy. Left in print.options, they would outlast their frames: after
    // a frame lost its style, the next composing would still put the old picture there.
    PrintOptions options = print.options;
    for (auto styled = print.frames.begin(); styled != print.frames.end(); ++styled)
        options.imageOverrides[styled.key()] = styled->picture;
    auto composing = services_.composer.composeWithCodes(*print.design, print.photos, options);
    const QByteArray jpeg = co_await composing;
    print.jpeg = jpeg;
    co_return std::move(print);
}

QCoro::Task<QString> StyledPrints::keep(GalleryItem print, StyledPrint styled) {
    ++running_;
    const auto end = qScopeGuard([this] { --running_; });
    const Event *const event = services_.events.find(print.eventId);
    if (!event) throw Problem("活动不存在或已删除");
    // The design is taken without a check, so a print that has none must not come here.
    CompositeVariants::Print kept{.jpeg = styled.jpeg,
                                  .group = {{event->id, event->name}, styled.folder, styled.options.batch},
                                  .design = *styled.design,
                                  .taskIds = {},
                                  .recordId = {},
                                  .capturedAt = print.time};
    for (auto frame = styled.frames.begin(); frame != styled.frames.end(); ++frame)
        kept.look.framePictures[frame.key()] = {frame->picture, frame->style};
    auto keeping = services_.variants.replaceStyled(kept);
    co_return co_await keeping;
}
