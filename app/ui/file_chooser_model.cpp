/*
 * Lists one folder at a time as a Qt model and turns taps into a list of chosen paths. Each move
 * to a folder goes through enter() and show(), which reads the disk in a thread and then swaps
 * folder_ and entries_ together within one model reset. Meanwhile isReading_ is set and the answer
 * is empty. Taps change the choice through setChosen(), and answer() derives the result from the
 * choice, the folder or the typed name, depending on wanted_.
 */
#include "ui/file_chooser_model.h"

#include "base/async.h"
#include "base/file_names.h"
#include "base/worker.h"
#include "ui/file_tile.h"
#include "ui/thumbnail_provider.h"

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>

using namespace file_tile;

namespace {

const QStringList photoEndings{"jpg", "jpeg", "png", "webp", "heic", "heif", "avif", "gif", "bmp", "tif", "tiff"};

// The home folder is added without a test, so the list is never empty and showDisks() may take its
// first place.
QList<FilePlace> ownPlaces() {
    const struct {
        QStandardPaths::StandardLocation location;
        const char *key, *icon;
    } known[] = {{QStandardPaths::PicturesLocation, "place_pictures", "image"},
                 {QStandardPaths::DocumentsLocation, "place_documents", "file-document"},
                 {QStandardPaths::DownloadLocation, "place_downloads", "download"},
                 {QStandardPaths::DesktopLocation, "place_desktop", "monitor"}};
    const QString home = QDir::homePath();
    QList<FilePlace> places;
    for (const auto &[location, key, icon] : known) {
        const QString path = QStandardPaths::writableLocation(location);
        // A location that resolves to the home folder is left out, as home comes last anyway.
        if (path != home && QFileInfo(path).isDir()) places.append({key, {}, icon, path});
    }
    return places << FilePlace{"place_home", {}, "home", home};
}

} // namespace

// disks_ is also the flag behind isActive(), so a second call with the same value does nothing.
void FileChooserModel::setActive(bool active) {
    if (active == isActive()) return;
    disks_.reset();
    if (active) {
        disks_ = std::make_unique<PluggedDisks>();
        connect(disks_.get(), &PluggedDisks::changed, this, &FileChooserModel::showDisks);
        showDisks();
        // Needed because show() clears the choice only when the folder is another one; reopened in
        // the same folder, the list would keep the choice of last time.
        setChosen({});
    }
    emit changed();
}

void FileChooserModel::showDisks() {
    emit placesChanged();
    enter(folder_.isEmpty() ? ownPlaces().first().path : folder_); // which may have gone with its stick
}

QVariantList FileChooserModel::places() const {
    QVariantList places;
    for (const QString &disk : disks())
        places << QVariant::fromValue(FilePlace{{}, QFileInfo(disk).fileName(), "usb", disk});
    for (const FilePlace &place : ownPlaces())
        places << QVariant::fromValue(place);
    return places;
}

QString FileChooserModel::folderName() const { return folder_ == "/" ? folder_ : QFileInfo(folder_).fileName(); }

// The top folder of a stick counts as a root, so nobody climbs from it into the system's mount
// folders.
bool FileChooserModel::canGoUp() const { return !folder_.isEmpty() && folder_ != "/" && !disks().contains(folder_); }

void FileChooserModel::goUp() {
    if (canGoUp()) enter(QFileInfo(folder_).path());
}

void FileChooserModel::enter(const QString &folder) {
    auto showing = show(this, folder);
    async::detach(this, std::move(showing), [](const Problem &) {});
}

QCoro::Task<> FileChooserModel::show(QPointer<FileChooserModel> self, QString folder) {
    // Each call takes a new number. If folder B is entered while A is still being read, A finds a
    // higher number after its reading and gives up, even if it ends last.
    const int visit = ++self->visit_;
    self->isReading_ = true;
    emit self->changed();
    emit self->answerChanged();
    // The thread gets copies of the folder, the kind and the endings, so it never touches the
    // model, which may change or be deleted meanwhile.
    auto reading = async::inOwnThread(
        [folder, wanted = self->wanted_, endings = self->endings_] { return read(folder, wanted == Folder, endings); });
    auto entries = co_await reading;
    // The model may have been deleted during the reading, so `self` is tested before its number is
    // read.
    if (!self || visit != self->visit_) co_return;
    if (!entries) { // it is gone
        const QString home = QDir::homePath();
        // Home itself is not entered again, or a missing home would be read over and over.
        if (folder != home) self->enter(home);
        co_return;
    }
    self->isReading_ = false;
    const bool isOther = folder != self->folder_;
    self->beginResetModel();
    self->folder_ = folder;
    self->entries_ = std::move(*entries);
    self->endResetModel();
    // Reading the same folder again, as when some stick comes or goes, keeps the choice.
    if (isOther) self->chosen_.clear();
    self->lastTapped_ = 0;
    emit self->changed();
    emit self->answerChanged();
}

// Blocking. The newest come first, since that is what people look for; nothing when there is no such folder.
std::optional<FileChooserModel::Entries> FileChooserModel::read(const QString &folder, bool foldersOnly,
                                                                const QStringList &endings) {
    const QDir dir(folder);
    if (!dir.exists()) return {};
    const QDir::Filters kinds = QDir::Dirs | QDir::NoDotAndDotDot | (foldersOnly ? QDir::Dirs : QDir::Files);
    Entries entries;
    for (const QFileInfo &file : dir.entryInfoList(kinds, QDir::Time | QDir::DirsFirst)) {
        const QString ending = file.suffix().toLower(), time = file.lastModified().toString("yyyy-MM-dd HH:mm");
        // Folders pass whatever the endings are, so that people can still walk through them.
        if (!file.isDir() && !endings.isEmpty() && !endings.contains(ending)) continue;
        const bool isPhoto = !file.isDir() && photoEndings.contains(ending);
        entries.push_back({file.fileName(), file.filePath(), time, file.isDir(),
                           isPhoto ? ThumbnailProvider::quickUrlOf(file) : QUrl(),
                           file.lastModified().toMSecsSinceEpoch()});
    }
    return entries;
}

void FileChooserModel::tap(int row) {
    if (row < 0 || row >= count()) return;
    const Entry entry = entries_[size_t(row)];
    if (entry.isFolder) return enter(entry.path);
    // With File or NewFile a tap replaces the choice, and a second tap on the same file keeps it.
    // Only with Files does a tap add or remove.
    if (wanted_ != Files) return setChosen({entry.path});
    lastTapped_ = row;
    QStringList chosen = chosen_;
    if (!chosen.removeOne(entry.path)) chosen << entry.path;
    setChosen(chosen);
}

// Photos that go into prints by fours belong together as they were taken. Cards tell the time in steps of two seconds;
// within one, the cameras' names tell the order.
QStringList FileChooserModel::filesAsTaken(int first, int last) const {
    std::vector<const Entry *> files;
    for (int i = first; i <= last; ++i)
        if (const Entry &entry = entries_[size_t(i)]; !entry.isFolder) files.push_back(&entry);
    // Sorts pointers, so the rows themselves stay newest first.
    std::ranges::sort(files, {}, [](const Entry *file) { return std::tie(file->changed, file->name); });
    QStringList paths;
    for (const Entry *file : files)
        paths << file->path;
    return paths;
}

void FileChooserModel::chooseTo(int row) {
    if (wanted_ != Files || row < 0 || row >= count()) return tap(row);
    const auto [first, last] = std::minmax(row, std::min(lastTapped_, count() - 1));
    // Only adds: with c chosen before and a span of a, b and c, the choice becomes c, a, b.
    QStringList chosen = chosen_;
    const QSet<QString> before(chosen.begin(), chosen.end());
    for (const QString &path : filesAsTaken(first, last))
        if (!before.contains(path)) chosen << path;
    lastTapped_ = row;
    setChosen(chosen);
}

void FileChooserModel::chooseAll() {
    const QStringList all = filesAsTaken(0, count() - 1);
    // When as many are chosen as there are files, the call clears the choice instead.
    setChosen(chosen_.size() == all.size() ? QStringList() : all);
}

void FileChooserModel::setChosen(const QStringList &chosen) {
    chosen_ = chosen;
    // Tapping an existing file takes over its name, which can then still be edited.
    if (wanted_ == NewFile && !chosen.isEmpty()) fileName_ = QFileInfo(chosen.first()).fileName();
    emit answerChanged();
    // Every row is told, since a new choice can also unmark a row other than the tapped one.
    if (count() > 0) emit dataChanged(index(0), index(count() - 1), {Chosen});
}

void FileChooserModel::setFileName(const QString &name) {
    fileName_ = name;
    emit answerChanged();
}

QStringList FileChooserModel::answer() const {
    if (isReading_) return {}; // what is chosen lies in the folder before
    if (wanted_ == File || wanted_ == Files) return chosen_;
    if (wanted_ == Folder) return folder_.isEmpty() ? QStringList() : QStringList(folder_);
    QString name = fileName_.trimmed();
    if (!isPlainFileName(name) || name.startsWith('.')) return {};
    // With "jpg" as the only ending, "party" becomes "party.jpg" and "party.png" becomes
    // "party.png.jpg", while "party.JPG" stays.
    if (!endings_.isEmpty() && !endings_.contains(QFileInfo(name).suffix().toLower())) name += "." + endings_.first();
    return {QDir(folder_).filePath(name)};
}

// False while a folder is being read, since answer() is empty then and entries_ still holds the
// folder before.
bool FileChooserModel::replaces() const {
    const QStringList path = answer();
    return wanted_ == NewFile && !path.isEmpty() &&
           std::any_of(entries_.begin(), entries_.end(), [&](const Entry &entry) {
               return entry.path.compare(path.first(), Qt::CaseInsensitive) == 0; // the same file on most sticks
           });
}

QStringList FileChooserModel::scriptedAnswer() const {
    return qEnvironmentVariable("BOOTH_CHOOSE").split(':', Qt::SkipEmptyParts);
}

QVariant FileChooserModel::data(const QModelIndex &index, int role) const {
    const Entry &entry = entries_[size_t(index.row())];
    switch (role) {
    case Name:
        return entry.name;
    case Details:
        return entry.details;
    case IsFolder:
        return entry.isFolder;
    case Thumbnail:
        return entry.thumbnail;
    case Chosen:
        return chosen_.contains(entry.path);
    }
    return {};
}

QHash<int, QByteArray> FileChooserModel::roleNames() const { return file_tile::roleNames(); }
