/*
 * Shows a shop's cloud albums as a list model with two states: the list in albums_, and the photos
 * of one album while open_ is set. Calls that go to the cloud are coroutines handed to work() with
 * loading_ or busy_. After waiting they look at a QPointer before they touch the model again,
 * since it may be gone by then. Adding and removing end by loading the same album once more.
 * Pictures take a way of their own: fetch() queues a photo, fetchNext() starts it, and fetchNow()
 * writes it to a temporary file whose address data() hands out.
 */
#include "cloud/vendor_cloud/workspace_album_model.h"

#include "base/files.h"
#include "base/worker.h"
#include "cloud/page_work.h"
#include "ui/file_tile.h"

#include <QPointer>

using namespace file_tile;
using namespace std::chrono_literals;

WorkspaceAlbumModel::WorkspaceAlbumModel(const Services &services) : services_(services), cloud_(services.api) {
    showList();
}

QList<WorkspaceAlbumRow> WorkspaceAlbumModel::albums() const {
    QList<WorkspaceAlbumRow> rows;
    for (const WorkspaceAlbum &album : albums_)
        rows << WorkspaceAlbumRow{album.eventName, album.photoCount};
    return rows;
}

void WorkspaceAlbumModel::showList() {
    // count() falls to 0 once open_ is empty, so both changes must lie between the begin and the
    // end of the reset. albums_ keeps the former list until the new one has come.
    beginResetModel();
    open_.reset();
    chosen_.clear();
    endResetModel();
    work(this, loading_, loadList(), services_.notices);
}

QCoro::Task<> WorkspaceAlbumModel::loadList() {
    const QPointer self = this;
    auto asking = cloud_.list();
    const QList<WorkspaceAlbum> albums = co_await asking;
    if (self) albums_ = albums;
}

void WorkspaceAlbumModel::openAlbum(int album) {
    // The coroutine holds its own copy of the id, so albums_ may be replaced while it waits.
    work(this, loading_, load(albums_.at(album).eventId, false), services_.notices);
}

QCoro::Task<> WorkspaceAlbumModel::load(QString eventId, bool again) {
    const QPointer self = this;
    auto asking = cloud_.open(eventId);
    const WorkspaceAlbum album = co_await asking;
    // Only a reload asks whether its album is still the open one. Without that, a finished upload
    // would bring back an album that people have left.
    if (!self || (again && (!isOpen() || open_->eventId != eventId))) co_return; // people have gone back
    beginResetModel();
    open_ = album;
    chosen_.clear();
    endResetModel();
}

void WorkspaceAlbumModel::tap(int row) {
    const QString &key = open_->photos.at(row).key;
    // remove() tells whether the key was there: a first tap chooses the photo, a second one lets
    // it go.
    if (!chosen_.remove(key)) chosen_ << key;
    emit dataChanged(index(row), index(row), {Chosen});
    emit changed();
}

void WorkspaceAlbumModel::removeChosen() {
    // values() makes a copy, so taps during the removal do not change what is removed.
    if (isOpen() && !open_->eventId.isEmpty() && !chosen_.isEmpty())
        work(this, busy_, removeNow(open_->eventId, chosen_.values()), services_.notices);
}

QCoro::Task<> WorkspaceAlbumModel::removeNow(QString eventId, QStringList keys) {
    const QPointer self = this;
    CloudUpload &uploads = services_.uploads; // also if the page has gone meanwhile
    auto removing = cloud_.remove(eventId, keys);
    co_await removing;
    // The uploads learn of the erased keys before the check of self, so they are told even when
    // the model is gone.
    uploads.noteErased(keys);
    if (!self) co_return;
    auto loading = load(eventId, true);
    co_await loading;
}

void WorkspaceAlbumModel::add(const QStringList &files) {
    if (isOpen() && !open_->eventId.isEmpty()) work(this, busy_, addNow(open_->eventId, files), services_.notices);
}

// The server takes no larger ones, which most cameras make: people read how many stay out, and why.
QCoro::Task<> WorkspaceAlbumModel::addNow(QString eventId, QStringList files) {
    // 5 << 20 is 5,242,880 bytes. A file of exactly that size is still sent.
    constexpr qint64 largest = 5 << 20;
    const QPointer self = this;
    int added = 0, tooLarge = 0;
    QString problem;
    for (const QString &file : files) {
        if (QFileInfo(file).size() > largest) {
            ++tooLarge;
            continue;
        }
        const auto read = [file] { return readFile(file); };
        auto reading = async::inOwnThread(read);
        const QByteArray image = co_await reading;
        if (!self) co_return;
        // Each file has its own try, so one that fails does not keep the later ones from being
        // sent. Only the last reason is kept for the notice.
        try {
            if (image.isEmpty()) throw Problem(services_.locale.text("workspace_unreadable"));
            auto adding = cloud_.add(eventId, image);
            co_await adding;
            ++added;
        } catch (const Problem &error) {
            problem = error.text();
        }
        if (!self) co_return;
    }
    const LocaleService &locale = services_.locale;
    QString told = locale.text("workspace_added", {{"count", added}});
    if (tooLarge > 0) told += " " + locale.text("workspace_too_large", {{"count", tooLarge}});
    // What was neither added nor too large has failed: of 5 files with 3 added and 1 too large, 5
    // - 3 - 1 = 1. Success is shown only if every file was added.
    if (!problem.isEmpty())
        told +=
            " " + locale.text("workspace_failed", {{"count", files.size() - added - tooLarge}, {"reason", problem}});
    services_.notices.show(told, added == files.size() ? NoticeService::Success : NoticeService::Problem, 4s);
    auto loading = load(eventId, true);
    co_await loading;
}

void WorkspaceAlbumModel::fetch(int row) {
    const WorkspaceAlbum::Photo &photo = open_->photos.at(row);
    if (pictures_.contains(photo.key)) return;
    // The empty address marks the photo as asked for, so a row that is seen again does not queue
    // it twice.
    pictures_[photo.key] = QUrl();
    wanted_ << photo;
    fetchNext();
}

void WorkspaceAlbumModel::fetchNext() {
    constexpr int mostAtOnce = 4;
    // Four run at once. If six photos are asked for in a row, the first four start, then the sixth
    // goes before the fifth, as takeLast() prefers what was seen last.
    if (fetching_ == mostAtOnce || wanted_.isEmpty()) return;
    ++fetching_;
    async::detach(this, fetchNow(wanted_.takeLast()), [this](const Problem &) {
        --fetching_;
        fetchNext();
    });
}

QCoro::Task<> WorkspaceAlbumModel::fetchNow(WorkspaceAlbum::Photo photo) {
    const QPointer self = this;
    // The running number gives each picture a file name of its own, whatever its key looks like.
    const QString path = folder_.filePath(QString::number(++files_) + ".jpg");
    auto asking = cloud_.picture(photo);
    const QByteArray picture = co_await asking;
    const auto write = [path, picture] { replaceFile(path, picture); };
    co_await async::inWorker(write);
    if (!self) co_return;
    pictures_[photo.key] = QUrl::fromLocalFile(path);
    // The row is looked up anew, because the album may have been reloaded or closed meanwhile.
    // When closed, count() is 0 and open_ is not touched.
    for (int row = 0; row < count(); ++row)
        if (open_->photos[row].key == photo.key) emit dataChanged(index(row), index(row), {Thumbnail});
    --fetching_;
    fetchNext();
}

QVariant WorkspaceAlbumModel::data(const QModelIndex &index, int role) const {
    const QString &key = open_->photos[index.row()].key;
    switch (role) {
    case Name:
        // "a/b/c.jpg" gives "c.jpg". Without a slash lastIndexOf() is -1, so mid(0) gives the
        // whole key.
        return key.mid(key.lastIndexOf('/') + 1);
    case Details:
        return QString();
    case IsFolder:
        return false;
    case Thumbnail:
        return pictures_.value(key);
    case Chosen:
        return chosen_.contains(key);
    }
    return {};
}

QHash<int, QByteArray> WorkspaceAlbumModel::roleNames() const { return file_tile::roleNames(); }
