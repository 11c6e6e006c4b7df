#include "cloud/album_page/event_album_model.h"

#include "base/worker.h"
#include "cloud/album_page/album_files.h"
#include "cloud/page_work.h"
#include "platform/app_paths/app_paths.h"
#include "printing/deleted_prints.h"
#include "ui/file_tile.h"
#include "ui/thumbnail_provider.h"

#include <QPointer>

using namespace file_tile;
using namespace std::chrono_literals;

namespace {

// Older releases wrote it elsewhere, and a session of theirs may belong to no event.
QString printFolder(const QString &eventFolder) {
    const QString known = kindFolderIn(eventFolder, PhotoKind::Composed);
    return known.isEmpty() ? eventFolder + "/" + photoKindLabel(PhotoKind::Composed) : known;
}

// All that the event has on the disks that answer. Sessions without an event are known by their folder, as in the
// album.
QCoro::Task<QList<FoundPhoto>> photosOn(EventFolders &folders, QString eventId, QString photo) {
    auto listing = folders.album(albumKinds);
    const EventFolders::Album album = co_await listing;
    QList<FoundPhoto> photos;
    for (const AlbumFolder &folder : album.folders) {
        const bool isIts = !eventId.isEmpty() || photo.contains("/" + QFileInfo(folder.path).fileName() + "/");
        if (folder.event.eventId == eventId && isIts) photos += folder.photos;
    }
    co_return std::move(photos);
}

// The event's folder for handing over may have been another one. A disk that hangs must not keep photos in the album.
QCoro::Task<QStringList> formerNegatives(const EventFolders &folders) {
    const auto look = [places = folders.knownPlaces()] {
        QStringList there;
        for (const PhotoRoot &place : places)
            if (QFileInfo(place.path).isDir()) there << place.path;
        return there;
    };
    auto looking = async::withTimeout(async::inOwnThread(look), folders.diskPatience());
    try {
        co_return co_await looking;
    } catch (const async::TimedOut &) {
    }
    co_return QStringList();
}

} // namespace

EventAlbumModel::EventAlbumModel(const Services &services, const AlbumEvent &event, const QString &name)
    : services_(services), manifest_(event.event), key_(event.key), name_(name) {
    async::detach(this, show(), [](const Problem &) {});
}

const AlbumEvent *EventAlbumModel::event() const {
    for (const AlbumEvent &event : services_.album.events())
        if (event.event.eventId == manifest_.eventId && (!manifest_.eventId.isEmpty() || event.key == key_))
            return &event;
    return nullptr;
}

QList<EventAlbumModel::Item> EventAlbumModel::read(const AlbumEvent &event) {
    QList<Item> items;
    for (PhotoKind kind : albumKinds) {
        const QMap<QString, QString> photos = event.photos.value(kind);
        for (auto photo = photos.begin(); photo != photos.end(); ++photo) {
            const QFileInfo file(*photo);
            if (file.exists()) items << Item{*photo, photo.key(), kind, ThumbnailProvider::urlOf(file)};
        }
    }
    return items;
}

QCoro::Task<> EventAlbumModel::show() {
    const QPointer self = this;
    const int reading = ++reading_;
    const AlbumEvent *const known = event();
    const auto look = [event = known ? *known : AlbumEvent()] { return read(event); };
    auto looking = async::inOwnThread(look);
    const QList<Item> items = co_await looking;
    if (!self || reading != reading_) co_return;
    loading_ = false;
    change(items_, items);
    QSet<QString> paths;
    for (const Item &item : items)
        paths << item.path;
    chosen_.intersect(paths);
    emit changed();
}

QCoro::Task<> EventAlbumModel::readAnew() {
    const QPointer self = this;
    co_await services_.album.rescan();
    if (self) co_await show();
}

QVariant EventAlbumModel::data(const QModelIndex &index, int role) const {
    const Item &item = items_[index.row()];
    switch (role) {
    case Name:
        return item.name;
    case Details:
        return services_.locale.text("album_kind_" + photoKindKey(item.kind));
    case IsFolder:
        return false;
    case Thumbnail:
        return item.thumbnail;
    case Chosen:
        return chosen_.contains(item.path);
    }
    return {};
}

QHash<int, QByteArray> EventAlbumModel::roleNames() const { return file_tile::roleNames(); }

void EventAlbumModel::tap(int row) {
    const QString &path = items_.at(row).path;
    if (!chosen_.remove(path)) chosen_ << path;
    emit dataChanged(index(row), index(row), {Chosen});
    emit changed();
}

void EventAlbumModel::refresh() { work(this, busy_, readAnew(), services_.notices); }

void EventAlbumModel::removeChosen() {
    QList<FoundPhoto> photos;
    for (const Item &item : items_)
        if (chosen_.contains(item.path)) photos << FoundPhoto{item.path, item.kind};
    if (!photos.isEmpty()) work(this, busy_, removeNow(photos), services_.notices);
}

void EventAlbumModel::add(const QStringList &files) { work(this, busy_, addNow(files), services_.notices); }

QCoro::Task<> EventAlbumModel::removeNow(QList<FoundPhoto> photos) {
    const QPointer self = this;
    const Services services = services_;
    const QString eventId = manifest_.eventId;
    const Event *const event = services.events.find(eventId);
    QStringList negatives;
    if (event) negatives << expandHome(event->negativeFolder);
    QStringList prints;
    const bool mayHavePrints = std::any_of(photos.begin(), photos.end(), [](const FoundPhoto &photo) {
        return photo.kind == PhotoKind::Composed || photo.kind == PhotoKind::AiComposed;
    });
    if (event && mayHavePrints) {
        auto finding = services.composites.compositesOf(eventId);
        prints = co_await finding;
    }
    auto looking = formerNegatives(services.folders);
    negatives += co_await looking;
    auto listing = photosOn(services.folders, eventId, photos.first().path);
    const QList<FoundPhoto> present = co_await listing;
    const auto remove = [=] { return removeFromEventAlbum(photos, present, prints, negatives); };
    auto removing = async::inOwnThread(remove);
    const QList<PhotoRemoval> removals = co_await removing;
    QStringList left;
    DeletedPhotos deleted{eventId, {}, {}};
    int removed = 0;
    for (const PhotoRemoval &photo : removals) {
        deleted.files << photo.path;
        deleted.photoIds += photo.photoIds;
        if (!photo.left.contains(photo.path)) services.uploads.remove(photo.batch, photo.path);
        for (const QString &print : photo.prints) {
            if (print != photo.path && !photo.left.contains(print)) services.uploads.remove(photo.batch, print);
            services.composites.noteRemoved(eventId, print);
            deleted.files << print;
        }
        removed += photo.left.isEmpty();
        left << photo.left;
    }
    auto forgetting = forgetPrintsOf(services.printing, deleted);
    const QString problem = co_await forgetting;
    if (!self) co_return;
    chosen_.clear();
    co_await readAnew();
    if (!self) co_return;
    if (!problem.isEmpty()) throw Problem(problem);
    if (left.isEmpty()) co_return tell("album_removed", removed);
    const qsizetype named = std::min<qsizetype>(left.size(), 3);
    QString files = left.first(named).join("、");
    if (named < left.size()) files += QStringLiteral(" … +%1").arg(left.size() - named);
    services_.notices.show(services_.locale.text("album_partly_removed", {{"count", removed}, {"files", files}}),
                           NoticeService::Problem, 15s);
}

QCoro::Task<> EventAlbumModel::addNow(QStringList files) {
    const QPointer self = this;
    QString folder;
    if (!manifest_.eventId.isEmpty()) {
        auto finding = services_.folders.ensure(manifest_);
        folder = co_await finding;
    } else if (!items_.isEmpty()) { // an old session's folder
        folder = QFileInfo(QFileInfo(items_.first().path).path()).path();
    }
    if (!self || folder.isEmpty()) co_return;
    const auto copy = [folder, files] { return addPhotosToEventAlbum(printFolder(folder), files); };
    auto copying = async::inOwnThread(copy);
    const AddedPhotos added = co_await copying;
    if (!self) co_return;
    co_await readAnew();
    if (!self) co_return;
    if (added.problem.isEmpty()) co_return tell(added.count > 0 ? "album_added" : "album_none_added", added.count);
    const LocaleService &locale = services_.locale;
    const QVariantMap left{{"count", files.size() - added.count}, {"reason", added.problem}};
    services_.notices.show(locale.text("album_added", {{"count", added.count}}) + " " +
                               locale.text("workspace_failed", left),
                           NoticeService::Problem, 10s);
}

void EventAlbumModel::tell(const QString &key, int count) {
    services_.notices.show(services_.locale.text(key, {{"count", count}}),
                           count > 0 ? NoticeService::Success : NoticeService::Problem, 4s);
}
