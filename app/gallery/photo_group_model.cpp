/*
 * Gathers the files behind one print, sorts them into sections by kind and opens a viewer on them.
 * The constructor looks up the print and starts load(), which searches the disks in a thread of
 * its own and hands the result to show(). That fills the sections and the viewer's list in one
 * pass, so that a tile's place is the index of its photo in the viewer.
 */
#include "gallery/photo_group_model.h"

#include "base/worker.h"
#include "gallery/photos_behind.h"
#include "ui/thumbnail_provider.h"

#include <QPointer>

namespace {

// A section of the page: which photos go into it, the key of its texts, its icon, and whether it
// holds finished prints.
struct Kind {
    PhotoKind kind;
    const char *key, *icon;
    bool isLarge;
};
// The sections appear in this order, and a photo whose kind is not listed here gets no tile.
constexpr Kind kinds[] = {
    {PhotoKind::Composed, "composite", "image", true}, {PhotoKind::AiComposed, "ai_composite", "auto-fix", true},
    {PhotoKind::Gif, "gif", "animation", false},       {PhotoKind::Original, "original", "camera", false},
    {PhotoKind::Beauty, "beauty", "face", false},      {PhotoKind::AiStyle, "ai_style", "palette", false}};

// What is recorded in the photo decides; the file name counts only where nothing can be read. Then
// "x-ai.jpg" is an AI print and "x-ai-2.jpg" is not.
bool isAiPrint(const QString &path) {
    const auto info = readPhotoInfo(path);
    return info ? info->variant == "ai" : QFileInfo(path).completeBaseName().endsWith("-ai");
}

} // namespace

PhotoGroupModel::PhotoGroupModel(GalleryService &gallery, EventService &events, EventFolders &folders,
                                 GalleryPrinting &printing, const AiEffectModel::Services &styles, PageHandle &page)
    : gallery_(gallery), events_(events), folders_(folders), printing_(printing), page_(page), styles_(styles) {
    const QString path = page.arguments()["print"].toString();
    // A copy is kept. For an unknown path print_ stays empty, and load() then ends with no
    // sections.
    if (const GalleryItemRef print = gallery_.find(path)) print_ = *print;
    async::detach(this, load(),
                  [](const Problem &problem) { qWarning().noquote() << "[Gallery]" << problem.logged(); });
}

QString PhotoGroupModel::time() const {
    return QDateTime::fromMSecsSinceEpoch(print_.time).toString("yyyy-MM-dd HH:mm");
}

QString PhotoGroupModel::event() const {
    // Where the event is gone, the last part of the group's folder stands in: "a/b/c" gives "c".
    const Event *const event = events_.find(print_.eventId);
    return event ? event->name : print_.groupFolder.section('/', -1);
}

QCoro::Task<> PhotoGroupModel::load() {
    const QPointer self = this;
    const GalleryItem print = print_;
    QList<FoundPhoto> found;
    if (!print.name.isEmpty()) {
        // Collected here, before the search leaves this thread. Without the test for an empty
        // batch, all of the event's prints without one would count as belonging together.
        QStringList others; // of the batch, among the event's prints
        for (const GalleryItemRef &other : gallery_.prints())
            if (!other->isCopy && !print.batch.isEmpty() && other->batch == print.batch &&
                other->eventId == print.eventId && other->name != print.name)
                others << other->path();
        // It runs in another thread and may outlast the page, so it captures copies and not the
        // model.
        const auto search = [print, others, roots = folders_.roots()] {
            QList<FoundPhoto> photos = photosBehind(print, roots);
            const PhotoKind kind = isAiPrint(print.path()) ? PhotoKind::AiComposed : PhotoKind::Composed;
            // Its copy beside the photos is the same picture, but copies of it are counted at the print itself.
            photos.removeIf([&](const FoundPhoto &photo) {
                // Of an imported print everything of its own kind goes, of others just the file
                // with the same name.
                return photo.kind == kind && (print.isImported || QFileInfo(photo.path).fileName() == print.name);
            });
            // If the page shows the plain print and the batch also has an AI one, the AI copy
            // found beside the photos gets the path of the gallery's print.
            for (const QString &other : others) // so are those of the batch's print with or without AI styles
                for (FoundPhoto &photo : photos)
                    if (photo.kind != kind &&
                        photo.kind == (isAiPrint(other) ? PhotoKind::AiComposed : PhotoKind::Composed))
                        photo.path = other;
            // Added after the removal above, so that the print itself leads its section.
            photos.prepend({print.path(), kind});
            return photos;
        };
        try {
            auto searching = async::withTimeout(async::inOwnThread(search), 3 * folders_.diskPatience());
            found = co_await searching;
        } catch (const async::TimedOut &) {
            // When the time is up, the page shows the print alone, as a composed one, without
            // reading its kind from the disk.
            found = {{print.path(), PhotoKind::Composed}};
        }
    }
    // The page may have been closed during the search; from the wait on, members may be touched
    // only behind this check.
    if (self) show(found);
}

// Goes through the kinds outside and the photos inside, so photos_ ends up in the order of the
// page, and swiping in the viewer follows the tiles.
void PhotoGroupModel::show(QList<FoundPhoto> photos) {
    const QString templateId = printing_.templateIdOf(print_); // whose printer prints them
    for (const Kind &kind : kinds) {
        GroupSection section;
        section.key = QLatin1String(kind.key);
        section.icon = QLatin1String(kind.icon);
        section.isLarge = kind.isLarge;
        for (const FoundPhoto &photo : photos) {
            if (photo.kind != kind.kind) continue;
            auto viewed = std::make_shared<GalleryItem>();
            // Split at the last slash: "/a/b/c.jpg" gives the folder "/a/b" and the name "c.jpg".
            viewed->folder = photo.path.section('/', 0, -2);
            viewed->name = photo.path.section('/', -1);
            viewed->title = displayNameOf(photo.path);
            viewed->eventId = print_.eventId;
            viewed->batch = print_.batch;
            // Having a template is what marks a photo as a finished print in view(), so originals
            // and animations get none.
            if (kind.isLarge && !photo.path.endsWith(".gif")) viewed->templateId = templateId;
            GroupPhoto tile;
            tile.picture = ThumbnailProvider::wholeUrlOf(photo.path, 0);
            if (photo.path.endsWith(".gif")) tile.file = photo.path;
            tile.name = viewed->title;
            // Changes the title in the viewer alone, as the tile has already taken the plain name.
            if (print_.isImported && kind.kind == PhotoKind::Original)
                viewed->title = printing_.desk().text("photo_imported", {{"name", viewed->title}});
            // Taken before the photo is appended: with one print and two originals, the print gets
            // 0 and the originals 1 and 2.
            tile.place = int(photos_.size());
            section.photos << tile;
            photos_.push_back(viewed);
        }
        if (section.photos.isEmpty()) continue;
        if (print_.isImported && (kind.kind == PhotoKind::Composed || kind.kind == PhotoKind::Original))
            section.key += "_imported";
        sections_ << section;
    }
    isLoading_ = false;
    emit loaded();
}

void PhotoGroupModel::view(int place) {
    if (viewer_) return; // a second finger, while the first one's photo opens
    // Styles are offered for a photo if it is a finished print and the page's print can be edited
    // at all.
    const auto isPrint = [this](const GalleryItem &photo) { return !photo.templateId.isEmpty() && isStyleable(); };
    viewer_ = std::make_unique<PhotoViewerModel>(photos_, PhotoViewerModel::Photos, place, printing_, isPrint);
    connect(viewer_.get(), &PhotoViewerModel::styleAsked, this,
            [this](const GalleryItem &photo) { styles_.start(print_, photo.path()); });
    // A styled print that is kept joins the open viewer, beside the photo it was made of.
    connect(&styles_, &StyleEditModel::kept, viewer_.get(), &PhotoViewerModel::add);
    connect(viewer_.get(), &PhotoViewerModel::codeAsked, &gallery_, &GalleryService::codeAsked);
    emit viewerChanged();
}

void PhotoGroupModel::closeViewer() {
    if (!viewer_) return;
    // Released first, so that viewer() is null when viewerChanged is emitted, while the object
    // itself lives until control is back in the event loop.
    viewer_.release()->deleteLater(); // it may be the one that asks
    emit viewerChanged();
}
