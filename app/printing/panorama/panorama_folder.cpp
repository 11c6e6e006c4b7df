/*
 * Keeps one panorama's files in a folder named after its job id, and reads back how it stands.
 * create lays down the picture and the request, write replaces the status, and note adds a line to
 * the event log. status prefers the status file and falls back on that log, so a lost or damaged
 * status can still be recovered.
 */
#include "printing/panorama/panorama_folder.h"

#include "base/files.h"
#include "base/json.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>

namespace {

const QString idStart = "dnp-ds620:";

QString now() { return QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs); }

// Broken JSON and an unknown state both give nothing, so that status can go on to an older record.
std::optional<PanoramaStatus> readStatus(const QByteArray &text) {
    const auto object = json::parseObject(text);
    try {
        if (object) return PanoramaStatus::fromJson(*object);
    } catch (const Problem &) {
    }
    return {};
}

} // namespace

// The process id tells apart two booths in the same millisecond, the sequence two jobs of one
// process. Digits and dashes alone follow the prefix, as the constructor demands.
QString PanoramaFolder::newJobId() {
    static int sequence = 0;
    return QStringLiteral("%1%2-%3-%4")
        .arg(idStart)
        .arg(QDateTime::currentMSecsSinceEpoch() * 1000)
        .arg(QCoreApplication::applicationPid())
        .arg(sequence++);
}

PanoramaFolder::PanoramaFolder(const QString &root, const QString &jobId) {
    // The rest of the id becomes a folder name: with no slash or dot allowed, it cannot lead out
    // of root.
    static const QRegularExpression name("\\A[a-zA-Z0-9_-]{1,100}\\z");
    if (!jobId.startsWith(idStart) || !name.match(jobId.mid(idStart.size())).hasMatch())
        throw Problem("无效的 DS620 任务编号");
    path_ = root + "/" + jobId.mid(idStart.size());
}

void PanoramaFolder::create(const QByteArray &picture, QJsonObject request) const {
    if (!QDir().mkpath(path_)) throw Problem("全景任务目录不可用");
    request["sourceSha256"] =
        QString::fromLatin1(QCryptographicHash::hash(picture, QCryptographicHash::Sha256).toHex());
    request["createdAt"] = now();
    replaceFile(this->picture(), picture);
    replaceFile(path_ + "/request.json", json::compact(request));
}

void PanoramaFolder::write(const PanoramaStatus &status) const {
    replaceFile(path_ + "/status.json", json::compact(status.toJson()));
}

void PanoramaFolder::note(QJsonObject event) const {
    event["at"] = now();
    QFile events(path_ + "/events.jsonl");
    // A log that cannot be opened is passed over without an error.
    if (events.open(QIODevice::Append)) events.write(json::compact(event) + "\n");
}

void PanoramaFolder::cancel() const { replaceFile(cancelFile(), "cancel"); }

QJsonObject PanoramaFolder::request() const {
    return json::parseObject(readFile(path_ + "/request.json")).value_or(QJsonObject());
}

std::optional<PanoramaStatus> PanoramaFolder::status() const {
    if (const auto status = readStatus(readFile(path_ + "/status.json"))) return status;
    const QList<QByteArray> events = readFile(path_ + "/events.jsonl").split('\n');
    // From the newest back: a line cut short or without a known state is skipped.
    for (auto event = events.rbegin(); event != events.rend(); ++event)
        if (const auto status = readStatus(*event)) return status;
    return {};
}
