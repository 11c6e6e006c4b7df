/*
 * Keeps settings in an SQLite table, one row per key with the name of its type. The public calls
 * post their work to one queue and hand back a future, so the connection is used by one task at a
 * time. Opening has to come before writing, because writeNow looks up the connection that read()
 * left open under the name file_. When the file can't be used, opening falls back step by step: a
 * new file in place of a damaged one, then a temporary copy, then memory.
 */
#include "platform/preferences/preferences_database.h"

#include "base/files.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QPromise>
#include <QSqlDatabase>
#include <QSqlError>
#include <QSqlQuery>

namespace {

struct Row {
    QString type;
    QVariant value;
};

Row toRow(const Preference &preference) {
    struct {
        // A null QString would be bound as SQL NULL, so it is stored as empty text.
        Row operator()(const QString &text) { return {"text", text.isNull() ? QString("") : text}; }
        Row operator()(bool flag) { return {"bool", int(flag)}; }
        Row operator()(qint64 number) { return {"int", number}; }
        Row operator()(double number) { return {"double", number}; }
        Row operator()(const QStringList &texts) {
            return {"texts", QString::fromUtf8(QJsonDocument(QJsonArray::fromStringList(texts)).toJson())};
        }
    } form;
    return std::visit(form, preference);
}

std::optional<Preference> fromRow(const Row &row) {
    if (row.type == "text") return row.value.toString();
    if (row.type == "bool") return row.value.toBool();
    if (row.type == "int") return row.value.toLongLong();
    if (row.type == "double") return row.value.toDouble();
    // The bytes are the UTF-8 JSON that readAll casts to a BLOB.
    if (row.type == "texts") return QJsonDocument::fromJson(row.value.toByteArray()).toVariant().toStringList();
    // A row of an unknown type is left out of the values but stays in the table.
    return {};
}

void require(bool done, const QSqlError &error) {
    if (!done) throw std::runtime_error(error.text().toStdString());
}

QMap<QString, Preference> readAll(QSqlDatabase database) {
    QSqlQuery query(database);
    const auto execute = [&](const char *statement) {
        const bool done = query.exec(statement); // before its error is asked for
        require(done, query.lastError());
    };
    // One program owns the file. So SQLite needs no second file beside it, which a full disk would refuse: the booth
    // must still know its settings and events then.
    execute("PRAGMA locking_mode = EXCLUSIVE");
    // This is the first access to the file, so the locking mode has to be set before it: a file
    // already in WAL mode would otherwise need its shared memory here.
    execute("PRAGMA quick_check");
    if (!query.next() || query.value(0).toString() != "ok") throw std::runtime_error("quick_check");
    execute("PRAGMA journal_mode = WAL");
    // Syncs the log at each commit, so that a write reported as done also outlasts a power cut.
    execute("PRAGMA synchronous = FULL");
    execute("CREATE TABLE IF NOT EXISTS settings (key TEXT PRIMARY KEY, type TEXT NOT NULL, value) WITHOUT ROWID");
    // Lists may hold megabytes, which SQLite and Qt would turn into UTF-16 and back.
    execute("SELECT key, type, CASE type WHEN 'texts' THEN CAST(value AS BLOB) ELSE value END FROM settings");
    QMap<QString, Preference> values;
    while (query.next())
        if (const auto value = fromRow({query.value(1).toString(), query.value(2)}))
            values[query.value(0).toString()] = *value;
    return values;
}

// SQLite's own signs of a damaged file, told from a full disk or a missing right.
bool isDamaged(QSqlDatabase database) {
    QSqlQuery query(database);
    // The check can run and report faults in its rows, or fail itself; then the error code
    // decides.
    if (query.exec("PRAGMA quick_check")) return query.next() && query.value(0).toString() != "ok";
    // An extended code has the basic one in its low byte: 267 & 0xff is 11.
    const int kind = query.lastError().nativeErrorCode().toInt() & 0xff; // the rest says more
    return kind == 11 || kind == 26;
}

struct Failure {
    QString text;
    bool isDamage;
};

// Returns nothing on success and leaves the connection open for writeNow. On failure it closes the
// connection, and `values` stays as it was, since it is assigned only after readAll has finished.
std::optional<Failure> read(const QString &connection, const QString &file, QMap<QString, Preference> &values) {
    // Frees the name that an earlier attempt may have taken, for openNow calls this up to four
    // times with the same one.
    QSqlDatabase::removeDatabase(connection);
    QSqlDatabase database = QSqlDatabase::addDatabase("QSQLITE", connection);
    database.setDatabaseName(file);
    try {
        const bool isOpen = database.open();
        require(isOpen, database.lastError());
        values = readAll(database);
        return {};
    } catch (const std::exception &error) {
        // The damage check needs the connection, so it comes before close().
        const Failure failure{error.what(), isDamaged(database)};
        database.close();
        return failure;
    }
}

} // namespace

PreferencesDatabase::~PreferencesDatabase() {
    // Qt ties a connection to the thread that made it, so it is removed on the queue as well.
    queue_.run([this] { QSqlDatabase::removeDatabase(file_); });
}

QFuture<PreferencesDatabase::Content> PreferencesDatabase::open() {
    // A QPromise can't be copied; through the shared pointer, the task that fulfils it can be.
    const auto promise = std::make_shared<QPromise<Content>>();
    promise->start();
    queue_.post([this, promise] {
        try {
            promise->addResult(openNow());
        } catch (...) {
            promise->setException(std::current_exception());
        }
        promise->finish();
    });
    return promise->future();
}

PreferencesDatabase::Content PreferencesDatabase::openNow() {
    QDir().mkpath(QFileInfo(file_).path());
    Content content;
    std::optional<Failure> failure = read(file_, file_, content.values);
    if (failure && failure->isDamage) {
        content.damagedFile = setFileAside(file_);
        // These belong to the damaged file. Under the old name, SQLite could take the old log for
        // that of the new database.
        for (const char *ending : {"-wal", "-shm"})
            QFile::rename(file_ + ending, content.damagedFile + ending);
        failure = read(file_, file_, content.values);
    }
    if (!failure) return content;

    // A missing right or a read-only disk must not stop the booth: until it ends, it works with a copy.
    QFile file(file_);
    // If the file can be opened for writing, the trouble lies elsewhere and SQLite's own text is
    // told.
    content.problem = file.open(QFile::ReadWrite) ? failure->text : fileProblem(errno); // clearer than SQLite's words
    // The folder lives in a member, so the copy lasts as long as this object. The connection keeps
    // the name file_, and writeNow works on the copy without knowing it.
    const QString copy = copy_.emplace().filePath("preferences.sqlite");
    // The log may hold commits that have not reached the main file yet; without it the copy would
    // lack the latest settings. A copied file also takes over read-only permissions, which are
    // lifted here.
    for (const char *ending : {"", "-wal"}) {
        QFile::copy(file_ + ending, copy + ending);
        QFile::setPermissions(copy + ending, QFile::ReadOwner | QFile::WriteOwner);
    }
    if (read(file_, copy, content.values)) read(file_, ":memory:", content.values);
    return content;
}

QFuture<bool> PreferencesDatabase::write(PreferencesStore::Changes changes) {
    const auto promise = std::make_shared<QPromise<bool>>();
    promise->start();
    queue_.post([this, promise, changes = std::move(changes)] {
        promise->addResult(writeNow(changes));
        promise->finish();
    });
    return promise->future();
}

// Puts all changes into one transaction and stops at the first that fails. Without an open
// connection it returns false.
bool PreferencesDatabase::writeNow(const PreferencesStore::Changes &changes) {
    // With false, Qt doesn't try to open a closed connection by itself.
    QSqlDatabase database = QSqlDatabase::database(file_, false);
    if (!database.isOpen() || !database.transaction()) return false;
    QSqlQuery query(database);
    bool written = true;
    for (auto change = changes.begin(); written && change != changes.end(); ++change) {
        written = query.prepare(change.value() ? "INSERT OR REPLACE INTO settings VALUES (?, ?, ?)"
                                               : "DELETE FROM settings WHERE key = ?");
        // The key is the first placeholder in both statements; type and value follow only for an
        // insert.
        query.addBindValue(change.key());
        if (change.value()) {
            const Row row = toRow(*change.value());
            query.addBindValue(row.type);
            query.addBindValue(row.value);
        }
        written = written && query.exec();
    }
    if (written && database.commit()) return true;
    // If every statement went through, it was the commit that failed, and its error is with the
    // database. It is fetched before rollback() can replace it.
    const QSqlError problem = written ? database.lastError() : query.lastError();
    qWarning().noquote() << "[preferences] 设置未能保存:" << problem.text();
    database.rollback();
    return false;
}
