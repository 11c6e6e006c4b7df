#include "photographer/job_store.h"

#include "base/background.h"
#include "base/json.h"

#include <QDir>

namespace {

using OpenJobs = QSet<QString>;

QString recordOf(const QString &folder) { return folder + "/job.json"; }

// With a film in it a record has a megabyte, and the phase stands near its end.
bool isOpenJob(const QString &folder) {
    QFile file(recordOf(folder));
    if (!file.open(QFile::ReadOnly)) return false;
    file.seek(std::max(0LL, file.size() - (16 << 10)));
    QByteArray text = file.readAll();
    const QByteArray phase = "\"phase\":\"";
    if (!text.contains(phase)) {
        file.seek(0);
        text = file.readAll();
    }
    const QByteArray rest = text.mid(text.lastIndexOf(phase) + phase.size());
    return !rest.startsWith("done\"") && !rest.startsWith("needs_print_review\"");
}

OpenJobs findOpenJobs(const QString &folder) {
    OpenJobs found;
    for (const QString &key : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        if (isOpenJob(folder + "/" + key)) found << key;
    return found;
}

LedgerFile<OpenJobs>::Form formOf(const QString &folder) {
    return {.read = [](const QByteArray &content) -> std::optional<OpenJobs> {
                const auto keys = json::parseArray(content);
                if (!keys) return {};
                OpenJobs open;
                for (const QJsonValue &key : *keys)
                    open << key.toString();
                return open;
            },
            .write =
                [](const OpenJobs &open) {
                    return json::compact(QJsonArray::fromStringList(QStringList(open.begin(), open.end())));
                },
            .apply =
                [](OpenJobs &open, const QJsonObject &change) {
                    const QString key = json::text(change, u"key");
                    if (json::flag(change, u"open"))
                        open << key;
                    else
                        open.remove(key);
                },
            .rebuild = [folder](const QString &) { return findOpenJobs(folder); }};
}

} // namespace

JobStore::JobStore(QString folder)
    : folder_(std::move(folder)),
      ledger_(std::make_shared<LedgerFile<OpenJobs>>(folder_ + "/open.json", formOf(folder_))) {}

QCoro::Task<> JobStore::clearIncoming() {
    const auto clear = [folder = incomingFolder()] { QDir(folder).removeRecursively(); };
    auto clearing = async::inBackground(clear);
    co_await clearing;
}

QCoro::Task<std::optional<JobDocument>> JobStore::read(QString key) {
    const auto work = [folder = folderOf(key)]() -> std::optional<JobDocument> {
        if (!QFile::exists(recordOf(folder))) return {};
        const auto object = json::parseObject(readFile(recordOf(folder)));
        if (!object) throw Problem("摄影师任务记录无法读取", "unreadable_record", folder);
        return jobDocumentFromJson(*object);
    };
    auto reading = async::inBackground(work);
    co_return co_await reading;
}

// A crash between the two leaves a job that is noted as open without being so, never one that nobody finds.
QCoro::Task<> JobStore::save(JobDocument document) {
    const QString key = document.key;
    if (!document.isOver() && !known_.contains(key)) {
        auto noting = note(key, true);
        co_await noting;
    }
    const auto write = [folder = folderOf(key), document] {
        QDir().mkpath(folder);
        replaceFile(recordOf(folder), json::compact(toJson(document)));
    };
    auto writing = async::inBackground(write);
    co_await writing;
    if (!document.isOver()) co_return;
    auto noting = note(key, false);
    co_await noting;
}

QCoro::Task<> JobStore::note(QString key, bool isOpen) {
    const auto prepare = [folder = folder_] { QDir().mkpath(folder); };
    if (known_.isEmpty()) co_await async::inBackground(prepare);
    auto noting = ledger_.append({{"key", key}, {"open", isOpen}});
    co_await noting;
    if (isOpen)
        known_ << key;
    else
        known_.remove(key);
    co_await ledger_.fold();
}

QCoro::Task<QStringList> JobStore::open() {
    const auto found = std::make_shared<QStringList>();
    const auto read = [found, folder = folder_](LedgerFile<OpenJobs> &ledger) {
        QDir().mkpath(folder);
        const OpenJobs &open = ledger.read();
        *found = QStringList(open.begin(), open.end());
    };
    auto reading = ledger_.inTurn(read);
    co_await reading;
    known_ = OpenJobs(found->begin(), found->end());
    co_return QStringList(*found);
}

QCoro::Task<> JobStore::forget(QString key) { return note(key, false); }
