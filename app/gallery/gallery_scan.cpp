/*
 * Finds the prints in the gallery's folders and remembers them between runs. scanPlace() walks a
 * place and reads again just the folders whose times differ from the known scan; printsIn() then
 * makes one list of the result and drops copies of prints that are already there. readPrint()
 * reads a single file anew after a change. writeScan() and readScan() keep a scan in a file, where
 * a change time of 0 marks a folder that must be read again.
 */
#include "gallery/gallery_scan.h"

#include "base/files.h"
#include "photos/ai_frames.h"
#include "photos/photo_search.h"

#include <QDataStream>
#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>
#include <QSet>
#include <QtConcurrent>
#include <sys/stat.h>

namespace {

constexpr qint64 firstTime = 1'000'000'000'000; // a smaller number in a name is no time
constexpr qint64 stillFresh = 2000;             // a second change in this time may leave the folder's own time as it is
// Counted from 0 at the starting folder, so seven levels are read at most.
constexpr int deepest = 6;
// Raise it whenever the stored fields or their order change; readScan() then drops older files and
// the folders are read anew.
constexpr quint32 scanFormat = 1;

// Goes by the last ending: "a.JPG" is a print, "a.jpg.printed" is not, nor is a name without a
// dot.
bool isPrintFile(const QString &name) {
    static const QSet<QString> known{".jpg", ".jpeg", ".png", ".webp", ".heic", ".gif"};
    return known.contains(name.mid(name.lastIndexOf('.')).toLower());
}

struct FileFacts {
    qint64 size = 0, changed = 0; // ms since the epoch
};

// QFileInfo would turn each time into a local one and back, for which threads wait for each other.
std::optional<FileFacts> factsOf(const QString &path) {
    struct stat facts;
    if (::stat(QFile::encodeName(path).constData(), &facts) != 0) return {};
    // Whole milliseconds: 5 s and 250,000,000 ns become 5250.
    return FileFacts{facts.st_size, qint64(facts.st_mtim.tv_sec) * 1000 + facts.st_mtim.tv_nsec / 1'000'000};
}

// Takes the part before the first dash: "1700000000000-2" gives 1700000000000, while "12" or a
// word gives 0, which callers treat as unknown.
qint64 timeIn(const QString &text) {
    const qint64 time = text.section('-', 0, 0).toLongLong();
    return time > firstTime ? time : 0;
}

// What stands beside a print, by the names in its folder; asking for each of these files would take longer.
struct Beside {
    // Each tells whether a file with the print's full name and one more ending exists.
    bool printed, jobs, imported;
};

// For a single print, where three questions to the disk cost less than listing its folder.
Beside besideOf(const QString &path) {
    return {QFile::exists(path + ".printed"), QFile::exists(path + ".printref"), QFile::exists(path + ".imported")};
}

// "composite_EVENT_TIME.jpg" or "composite_EVENT_TEMPLATE_…_TIME.jpg", from the first releases.
bool takeOldName(GalleryItem &item, const QString &name) {
    const QString stem = name.left(name.lastIndexOf('.'));
    const QStringList parts = stem.split('_');
    // "composite_ab_1700000000000.jpg" has three parts: event "ab" and the time. From four parts
    // on, the third is the template; with fewer than three the name is refused.
    if (parts.size() < 3) return false;
    item.eventId = parts[1];
    item.time = timeIn(parts.last());
    if (parts.size() > 3) item.templateId = parts[2];
    return true;
}

// The copy that lies with its batch's photos.
bool takeCopy(GalleryItem &item, const QString &name, const std::optional<PhotoInfo> &info) {
    // "20240102_030405_合成图_1700000000000.jpg" gives the batch "20240102_030405" and the time
    // 1700000000000. Without a match the captured texts are empty, and so the time is 0.
    static const QRegularExpression old("^(\\d{8}_\\d{6})_合成图_(\\d+)\\.(png|jpe?g)$",
                                        QRegularExpression::CaseInsensitiveOption);
    const auto match = old.match(name);
    item.isCopy = true;
    item.time = timeIn(match.captured(2));
    // The old name decides first, then the stored facts, then whatever batch the file name holds.
    item.batch = match.hasMatch()                 ? match.captured(1)
                 : info && !info->batch.isEmpty() ? info->batch
                                                  : batchInFileName(name).value_or(BatchId());
    if (item.time == 0)
        if (const auto start = batchTime(item.batch)) item.time = start->toMSecsSinceEpoch();
    // A copy without a batch is refused, since printsIn() needs the batch to tell whether its
    // print is shown already.
    return !item.batch.isEmpty();
}

void takeFacts(GalleryItem &item, const PhotoInfo &info) {
    item.eventId = info.eventId;
    item.templateId = info.templateId;
    item.sourceNumber = info.sourceNumber;
    item.printNumber = info.printNumber;
    item.batch = info.batch;
    item.groupFolder = info.groupFolder;
    // A missing or too small time becomes 0, which read() replaces by the time of the file.
    item.time = info.capturedAt.value_or(0) > firstTime ? *info.capturedAt : 0;
}

// A number from the facts gets the file's own ending: "0012" and "x.jpg" make "0012.jpg". If
// neither the facts nor the name offer a number, the title is the date, so item.time must be set
// before.
QString titleOf(const GalleryItem &item, const QString &name, const std::optional<PhotoInfo> &info) {
    const bool isNumbered = info && !info->number.isEmpty();
    const QString label = isNumbered ? info->number + name.mid(name.lastIndexOf('.')) : displayNameOf(item.path());
    const bool hasNumber = isNumbered || (info && info->isEventComposite) || label != name;
    if (hasNumber) return label == name ? name : label;
    return QDateTime::fromMSecsSinceEpoch(item.time).toString("MM-dd HH:mm");
}

// Gives null for a file that is no print. Facts of an event's composite win; then a name with the
// old prefix must have its parts; any other file counts just as a copy, and for that the caller
// must pass a group folder.
std::shared_ptr<GalleryItem> read(const QString &path, const Beside &beside, const QString &groupFolder) {
    auto item = std::make_shared<GalleryItem>();
    const qsizetype slash = path.lastIndexOf('/');
    const QString name = path.mid(slash + 1);
    const auto info = readPhotoInfo(path);
    item->folder = path.left(slash);
    item->name = name;
    if (info && info->isEventComposite)
        takeFacts(*item, *info);
    else if (name.startsWith("composite_") ? !takeOldName(*item, name)
                                           : groupFolder.isEmpty() || !takeCopy(*item, name, info))
        return {};
    const auto file = factsOf(path);
    // The file may have vanished since its folder was listed.
    if (!file) return {};
    item->size = file->size;
    item->changed = file->changed;
    if (item->time == 0) item->time = item->changed;
    if (item->isCopy) item->groupFolder = groupFolder;
    // A marker that is empty or holds no number counts as 0 copies.
    if (beside.printed) item->printCount = std::max(0, readFile(path + ".printed").trimmed().toInt());
    if (beside.jobs)
        if (const auto jobs = GallerySidecars::readPrintReference(path))
            item->jobs = std::make_shared<PrintReference>(*jobs);
    item->isImported = beside.imported;
    // The order matters: the title may need the time from above, and the number is taken from the
    // title.
    item->title = titleOf(*item, name, info);
    item->number = digitsIn(item->title);
    item->numberInPrint = digitsIn(item->printNumber);
    return item;
}

// 0 stands for a folder that isn't there or can't be asked.
qint64 timeOf(const QString &folder) { return factsOf(folder).value_or(FileFacts()).changed; }

// Some folders hold a batch's photos, or those in a print, which are no prints.
bool mayHoldPrints(const QString &name) {
    if (isAiFramesFolder(name) || name == inboxName) return false;
    // The folder of composed photos is let through, because the copies lie in it.
    for (PhotoKind kind : allPhotoKinds)
        if (kind != PhotoKind::Composed && (name == photoKindLabel(kind) || name == photoKindKey(kind))) return false;
    return true;
}

// Thousands of prints share one text for their event, template and folder.
void shareTexts(GalleryItem &item, QSet<QString> &texts) {
    // insert() returns the text that the set already holds, if there is an equal one, so equal
    // texts end up sharing their memory.
    for (QString *text :
         {&item.folder, &item.eventId, &item.templateId, &item.groupFolder, &item.sourceNumber, &item.printNumber})
        *text = *texts.insert(*text);
}

// All names are collected before a print is read, because its markers may come later in the
// listing than the print itself.
ScannedFolder readFolder(const QString &folder, const QString &groupFolder) {
    ScannedFolder found;
    QSet<QString> names, texts;
    QDirIterator entries(folder, QDir::AllEntries | QDir::NoDotAndDotDot | QDir::NoSymLinks);
    while (entries.hasNext()) {
        entries.next();
        if (!entries.fileInfo().isDir())
            names << entries.fileName();
        else if (mayHoldPrints(entries.fileName()))
            found.below << entries.filePath();
    }
    for (const QString &name : std::as_const(names)) {
        if (!isPrintFile(name)) continue;
        const Beside beside{names.contains(name + ".printed"), names.contains(name + ".printref"),
                            names.contains(name + ".imported")};
        if (const auto print = read(folder + "/" + name, beside, groupFolder)) {
            shareTexts(*print, texts);
            found.prints.push_back(print);
        }
    }
    return found;
}

// Adds a folder and those below it to found. An unchanged folder is taken over from known without
// listing it, but its subfolders are still visited, since a folder's time doesn't tell of changes
// further down.
void scanFolder(const QString &folder, const QString &eventFolder, int depth, const ScannedFolders &known,
                ScannedFolders &found) {
    // Both times are taken before the reading, so a change during it leaves a newer time and is
    // found by the next scan. The facts have a time of their own, as writing them need not touch
    // the folder's.
    const qint64 changed = timeOf(folder), factsChanged = timeOf(folder + "/.photo-info");
    if (changed == 0) return;
    const QString name = folder.mid(folder.lastIndexOf('/') + 1);
    // Copies are looked for just inside an event's folder, and there in the folder of composed
    // photos.
    const bool holdsCopies = !eventFolder.isEmpty() &&
                             (name == photoKindLabel(PhotoKind::Composed) || name == photoKindKey(PhotoKind::Composed));
    const auto before = known.constFind(folder);
    const bool isSame =
        before != known.constEnd() && before->changed == changed && before->factsChanged == factsChanged;
    if (isSame) {
        found[folder] = *before;
    } else {
        const qint64 now = QDateTime::currentMSecsSinceEpoch();
        ScannedFolder read = readFolder(folder, holdsCopies ? QFileInfo(folder).path() : QString());
        // A folder changed 500 ms ago is stored with 0. No existing folder has that time here, so
        // the next scan reads it again; one changed 5 seconds ago keeps its time.
        const bool isFresh = now - std::max(changed, factsChanged) < stillFresh;
        read.changed = isFresh ? 0 : changed;
        read.factsChanged = factsChanged;
        found[folder] = std::move(read);
    }
    if (depth == deepest) return;
    // A copy, as the recursion adds to found and a reference into it may not survive that.
    const QStringList below = found[folder].below;
    for (const QString &next : below)
        scanFolder(next, eventFolder, depth + 1, known, found);
}

// The event of a copy is that of the nearest folder that names one: a root may lie in another, even in an event's
// folder.
void giveEvents(ScannedFolders &folders, const QString &usual) {
    for (ScannedFolder &folder : folders) {
        std::optional<QString> eventId;
        for (GalleryItemRef &print : folder.prints) {
            if (!print->isCopy) continue;
            // Asked once for a folder, at its first copy; usual is taken if no folder above names
            // an event.
            if (!eventId) eventId = eventOfFile(print->path()).value_or(EventManifest{usual, {}}).eventId;
            if (print->eventId == eventId) continue;
            // The item may be shared with the known scan, so a changed copy replaces it.
            GalleryItem item = *print;
            item.eventId = *eventId;
            print = std::make_shared<GalleryItem>(std::move(item));
        }
    }
}

} // namespace

GalleryItemRef readPrint(const QString &path, const GalleryItemRef &before) {
    if (!isPrintFile(path)) return nullptr;
    const bool isCopy = before && before->isCopy;
    const std::shared_ptr<GalleryItem> print = read(path, besideOf(path), isCopy ? before->groupFolder : QString());
    // A print is a copy here only if a group folder was passed, which comes from before, so before
    // isn't null.
    if (print && print->isCopy) print->eventId = before->eventId;
    return print;
}

ScannedFolders scanPlace(const GalleryPlace &place, const ScannedFolders &known,
                         const QHash<QString, QString> &eventsByFolder) {
    ScannedFolders found;
    // A place that is no root is scanned without an event folder, so no copies are looked for in
    // it.
    if (!place.isRoot) {
        scanFolder(place.path, {}, 0, known, found);
        return found;
    }
    QStringList events;
    QDirIterator below(place.path, QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks);
    while (below.hasNext())
        if (const QString folder = below.next(); below.fileName() != inboxName) events << folder;
    QThreadPool threads; // a disk that hangs must not keep everybody's
    const auto scanEvent = [&](const QString &folder) {
        // Each task fills a result of its own and merely reads known, so the threads need no lock.
        // The call below waits for all of them, which keeps the captured references valid.
        ScannedFolders inEvent;
        scanFolder(folder, folder, 0, known, inEvent);
        giveEvents(inEvent, eventsByFolder.value(QFileInfo(folder).fileName()));
        return inEvent;
    };
    for (const ScannedFolders &inEvent :
         QtConcurrent::blockingMapped<QList<ScannedFolders>>(&threads, events, scanEvent))
        found.insert(inEvent);
    return found;
}

// Two passes are needed: the first must have noted all batches that have a proper print before the
// second can leave out their copies.
GalleryItems printsIn(const ScannedFolders &folders) {
    GalleryItems prints;
    QSet<std::pair<QString, BatchId>> shown;
    for (const ScannedFolder &folder : folders)
        for (const GalleryItemRef &print : folder.prints) {
            if (print->isCopy) continue;
            prints.push_back(print);
            if (!print->batch.isEmpty()) shown.insert({print->eventId, print->batch});
        }
    QMap<QStringList, GalleryItemRef> copies; // there are more where the disk was copied
    for (const ScannedFolder &folder : folders)
        for (const GalleryItemRef &print : folder.prints) {
            if (!print->isCopy || shown.contains({print->eventId, print->batch})) continue;
            // A new key starts with null. Of several files with the same event, batch and name the
            // smallest path wins, so /a/x.jpg is shown and /b/x.jpg isn't, in whatever order the
            // folders come.
            GalleryItemRef &first = copies[{print->eventId, print->batch, print->name}];
            if (!first || print->path() < first->path()) first = print;
        }
    prints.insert(prints.end(), copies.begin(), copies.end());
    return prints;
}

namespace {

// Texts that many prints share are written once.
struct TextWriter {
    QDataStream &stream;
    QHash<QString, quint32> known;

    void operator()(const QString &text) {
        const auto before = known.constFind(text);
        // A number equal to the count of known texts announces a new one, which follows at once:
        // "A", "B", "A" is written as 0 "A", 1 "B", 0.
        stream << (before == known.constEnd() ? quint32(known.size()) : *before);
        if (before != known.constEnd()) return;
        known.insert(text, quint32(known.size()));
        stream << text;
    }
};

struct TextReader {
    QDataStream &stream;
    QStringList known;

    void operator()(QString &text) {
        quint32 index = 0;
        stream >> index;
        // Mirrors TextWriter: the next free number means that the text follows, a smaller one
        // points back.
        if (index == quint32(known.size())) {
            stream >> text;
            known << text;
        } else if (index < quint32(known.size())) {
            text = known[index];
        } else {
            // A number beyond that can't come from the writer. The bad status ends the loops of
            // readScan().
            stream.setStatus(QDataStream::ReadCorruptData);
        }
    }
};

// Writer and reader both go through this list, so their order can't drift apart. Name and folder
// are handled by the callers, and the two search numbers are derived again after reading.
template <class Item, class Texts, class Number>
void visitFacts(Item &item, Texts &&text, Number &&number) {
    text(item.title);
    text(item.eventId);
    text(item.templateId);
    text(item.sourceNumber);
    text(item.printNumber);
    text(item.batch);
    text(item.groupFolder);
    number(item.time);
    number(item.changed);
    number(item.size);
    number(item.printCount);
    number(item.isImported);
    number(item.isCopy);
}

} // namespace

void writeScan(const QString &path, const ScannedFolders &folders) {
    QByteArray file;
    QDataStream stream(&file, QIODevice::WriteOnly);
    TextWriter text{stream, {}};
    stream << scanFormat << quint32(folders.size());
    for (auto folder = folders.begin(); folder != folders.end(); ++folder) {
        // A photographer's print has facts that aren't kept here.
        const bool isWhole = std::none_of(folder->prints.begin(), folder->prints.end(),
                                          [](const GalleryItemRef &print) { return print->jobs != nullptr; });
        // A change time of 0 makes the next scan read such a folder from the disk, which brings
        // the missing facts back.
        stream << folder.key() << (isWhole ? folder->changed : 0) << folder->factsChanged << folder->below
               << quint32(folder->prints.size());
        for (const GalleryItemRef &print : folder->prints) {
            stream << print->name;
            visitFacts(*print, text, [&](const auto &number) { stream << number; });
        }
    }
    // The format stands at the end once more, so a file that was cut short is noticed.
    stream << scanFormat;
    replaceFile(path, file);
}

// Gives an empty result if anything doesn't fit; the folders are then simply read from the disk
// again.
ScannedFolders readScan(const QString &path) {
    const QByteArray file = readFile(path);
    QDataStream stream(file);
    TextReader text{stream, {}};
    quint32 format = 0, count = 0;
    stream >> format >> count;
    if (format != scanFormat) return {};
    ScannedFolders folders;
    // The counts come from the file and may be wrong, so the stream's status is checked before
    // each round.
    for (; count > 0 && stream.status() == QDataStream::Ok; --count) {
        QString path;
        ScannedFolder folder;
        quint32 prints = 0;
        stream >> path >> folder.changed >> folder.factsChanged >> folder.below >> prints;
        for (; prints > 0 && stream.status() == QDataStream::Ok; --prints) {
            auto print = std::make_shared<GalleryItem>();
            stream >> print->name;
            print->folder = path;
            visitFacts(*print, text, [&](auto &number) { stream >> number; });
            if (print->title == print->name) print->title = print->name; // one text in memory
            // Not stored, but worked out from the texts in the same way as in read().
            print->number = digitsIn(print->title);
            print->numberInPrint = digitsIn(print->printNumber);
            folder.prints.push_back(std::move(print));
        }
        folders[path] = std::move(folder);
    }
    stream >> format;
    // A late error drops the whole result, also the folders that were read before it.
    return stream.status() == QDataStream::Ok && format == scanFormat ? folders : ScannedFolders();
}
