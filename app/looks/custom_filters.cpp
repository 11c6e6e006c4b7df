/*
 * Keeps the operator's own filters as files in a folder, with a JSON list beside them. entries_ is
 * the list in memory, filters_ is drawn from it by use(), and tables_ holds the tables used last,
 * newest first. Import and removal work on a copy of the entries, save it, and only then take it
 * over, so a failed save leaves memory as it was. They share the chain changes_, while table
 * readings have their own. File work goes to a worker, which is given copies of what it needs
 * rather than the object.
 */
#include "looks/custom_filters.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"

#include <QDateTime>
#include <QDebug>
#include <QDir>
#include <QRegularExpression>

namespace {

// 64 << 20 is 67108864 bytes, or 64 MiB.
constexpr qint64 mostBytes = 64 << 20;
// A table of size 65 holds 823875 floats, about 3.3 MB.
constexpr qsizetype keptTables = 4;

void report(const QString &line) { qWarning().noquote() << "[FilterService]" << line; }

QByteArray readSmallFile(const QString &path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) throw Problem(fileProblem(errno), "unreadable_filter", file.errorString());
    // Looks at the size before reading, so that a huge file is never drawn into memory.
    if (file.size() > mostBytes) throw Problem("文件太大，不是滤镜文件", "bad_filter");
    return file.read(mostBytes);
}

} // namespace

// The subtitle is the name of the file as it was imported: "Look.CUBE" gives "cube". path() builds
// on it, so another subtitle means another file on disk.
QString CustomFilters::endingOf(const Filter &filter) { return QFileInfo(filter.subtitle).suffix().toLower(); }

// Ids and endings become parts of paths, so only our own are taken.
QList<CustomFilters::Entry> CustomFilters::readList(const QString &folder) {
    static const QRegularExpression ownId("^usr_f_[0-9]+$");
    const QString path = folder + "/filters_meta.json";
    // No list yet is the normal state before the first import, and not worth a report.
    if (!QFile::exists(path)) return {};
    const auto list = json::parseArray(readFile(path));
    if (!list) {
        report("自定义滤镜列表已损坏，保留在 " + setFileAside(path));
        return {};
    }
    QList<Entry> entries;
    for (const QJsonValue &value : *list) {
        const QJsonObject object = value.toObject();
        // A missing matrix means the identity; one that is there but can't be read makes the entry
        // be skipped below.
        const auto matrix = object["matrix"].isArray() ? matrixFromJson(object["matrix"]) : identityMatrix;
        const Filter filter{.id = json::text(object, u"id"),
                            .name = json::text(object, u"name", "自定义滤镜"),
                            .subtitle = json::text(object, u"sourceFile", "custom.json"),
                            .matrix = matrix.value_or(identityMatrix),
                            .isCustom = true};
        // One bad entry costs only itself, not the whole list.
        if (!matrix || !ownId.match(filter.id).hasMatch() || !filterEndings().contains(endingOf(filter)))
            report("跳过无法读取的自定义滤镜 " + filter.name);
        else
            entries << Entry{filter, json::flag(object, u"isHald"), json::flag(object, u"isLut")};
    }
    return entries;
}

QCoro::Task<> CustomFilters::load() {
    auto reading = async::inWorker([folder = folder_] { return readList(folder); });
    const QList<Entry> entries = co_await reading;
    use(entries);
}

// Replaces both lists together and tells listeners. Pointers and iterators into the old ones end
// here.
void CustomFilters::use(QList<Entry> entries) {
    entries_ = std::move(entries);
    filters_.clear();
    for (const Entry &entry : entries_)
        filters_ << entry.filter;
    emit changed();
}

QCoro::Task<> CustomFilters::save(QList<Entry> entries) {
    QJsonArray list;
    // The names must match those in readList(); hasTable is stored as "isLut".
    for (const auto &[filter, isHald, hasTable] : entries)
        list << QJsonObject{{"id", filter.id},  {"name", filter.name}, {"sourceFile", filter.subtitle},
                            {"isHald", isHald}, {"isLut", hasTable},   {"matrix", toJson(filter.matrix)}};
    const QString path = folder_ + "/filters_meta.json";
    auto writing = async::inWorker([path, list] { replaceFile(path, json::compact(list)); });
    co_await writing;
}

QCoro::Task<QString> CustomFilters::import(QString file, QString name) {
    // Both imports and removals start from entries_ and save the whole list. If they overlapped,
    // the later save would undo the earlier one.
    return changes_.run([this, file, name] { return importNow(file, name); });
}

QCoro::Task<QString> CustomFilters::importNow(QString file, QString name) {
    const QFileInfo info(file);
    Entry entry{.filter = {.id = "usr_f_" + QString::number(QDateTime::currentMSecsSinceEpoch()),
                           .name = name.trimmed().isEmpty() ? info.completeBaseName() : name,
                           .subtitle = info.fileName(),
                           .isCustom = true}};
    // Two imports can fall into the same millisecond. The prefix has six characters, so mid(6) is
    // the number: if usr_f_1700 is taken, usr_f_1701 is tried, and so on.
    while (std::any_of(entries_.begin(), entries_.end(), [&](auto &one) { return one.filter.id == entry.filter.id; }))
        entry.filter.id = "usr_f_" + QString::number(entry.filter.id.mid(6).toLongLong() + 1);
    const QString copy = path(entry.filter);
    auto reading = async::inWorker([file, copy, ending = endingOf(entry.filter)] {
        const QByteArray content = readSmallFile(file);
        // Parsed before anything is written, so a file that can't be read leaves no copy behind.
        const ImportedFilter imported = readFilterFile(ending, content);
        QDir().mkpath(QFileInfo(copy).path());
        replaceFile(copy, content);
        return imported;
    });
    const ImportedFilter imported = co_await reading;
    entry.filter.matrix = imported.matrix;
    entry.isHald = imported.isHald;
    entry.hasTable = imported.table.has_value();
    const QList<Entry> entries = entries_ + QList{entry};
    try {
        auto saving = save(entries);
        co_await saving;
    } catch (...) {
        // Without its entry in the list the copy would belong to nobody.
        QFile::remove(copy);
        throw;
    }
    // Comes before use(), so that listeners to changed() already find the table.
    if (imported.table) keepTable(entry.filter.id, *imported.table);
    use(entries);
    co_return entry.filter.id;
}

QCoro::Task<> CustomFilters::remove(QString id) {
    return changes_.run([this, id] { return removeNow(id); });
}

QCoro::Task<> CustomFilters::removeNow(QString id) {
    QList<Entry> entries = entries_;
    const auto gone = std::find_if(entries.begin(), entries.end(), [&](auto &one) { return one.filter.id == id; });
    if (gone == entries.end()) co_return;
    // Worked out before the erase, which ends the iterator.
    const QString file = path(gone->filter);
    entries.erase(gone);
    auto saving = save(entries);
    co_await saving;
    QFile::remove(file); // after the list: a file too many does no harm
    use(entries);
}

// Null until prepare() has read the table. The pointer leads into tables_ and holds only until
// keepTable() changes that list, so don't keep it across a co_await.
const ColorTable *CustomFilters::table(const QString &id) const {
    const auto found = std::find_if(tables_.begin(), tables_.end(), [&](const auto &one) { return one.first == id; });
    return found == tables_.end() ? nullptr : &found->second;
}

// Puts the table in front and drops the one unused for longest. The table passed in must not lie
// in tables_ itself, since its old place is removed first.
void CustomFilters::keepTable(const QString &id, const ColorTable &table) {
    tables_.removeIf([&](const auto &one) { return one.first == id; });
    tables_.prepend({id, table});
    if (tables_.size() > keptTables) tables_.removeLast();
}

// One after the other: while a slider moves, the same filter is asked for many times.
QCoro::Task<> CustomFilters::prepare(QString id) {
    return readings_.run([this, id] { return prepareNow(id); });
}

QCoro::Task<> CustomFilters::prepareNow(QString id) {
    const auto entry = std::find_if(entries_.begin(), entries_.end(), [&](auto &one) { return one.filter.id == id; });
    if (entry == entries_.end() || !entry->hasTable || unreadable_.contains(id)) co_return;
    if (const ColorTable *known = table(id)) {
        // Moves it to the front; the copy outlives the removal in keepTable().
        keepTable(id, ColorTable(*known));
        co_return;
    }
    // A copy, because entries_ may be replaced by an import or removal while the worker reads.
    const Filter filter = entry->filter;
    try {
        auto reading = async::inWorker([file = path(filter), ending = endingOf(filter)] {
            return *readFilterFile(ending, readSmallFile(file)).table;
        });
        const ColorTable table = co_await reading;
        keepTable(id, table);
        // Only after a real reading: a table that was already there is no news.
        emit changed();
    } catch (const std::exception &error) {
        // Remembered as long as this object lives, so a moving slider neither tries nor logs it
        // again.
        unreadable_ << id;
        report("LUT 恢复失败 " + filter.subtitle + ": " + Problem::of(error).logged());
    }
}

QCoro::Task<QByteArray> CustomFilters::source(QString id) const {
    const auto filter = std::find_if(filters_.begin(), filters_.end(), [&](auto &one) { return one.id == id; });
    // An unknown id gives no path and ends in the same problem as a missing file.
    const QString file = filter == filters_.end() ? QString() : path(*filter);
    if (!QFile::exists(file)) throw Problem("自定义滤镜源文件缺失，请重新导入", "filter_gone");
    auto reading = async::inWorker([file] { return readSmallFile(file); });
    const QByteArray content = co_await reading;
    co_return content;
}
