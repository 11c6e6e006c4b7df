/*
 * Puts a group's event.json into the storage and tells the server the number on its print.
 * ensure() keeps one async::Once for each pair of group and store, while send() does the work for
 * it and for announce(). The manifest is read from the disk in another thread, checked against the
 * events known here and the store in the settings, then claimed, completed and uploaded. The
 * number follows last, and a throw on the way ends the steps after it.
 */
#include "cloud/uploads/group_manifests.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"
#include "photos/photo_records.h"

#include <QDir>

namespace {

constexpr const char *numberFacts[] = {"source",       "desktopArchive",   "createdAt",    "sourceStamp",
                                       "photoId",      "photoNumber",      "sourceNumber", "compositeNumber",
                                       "originalName", "numberingVersion", "photoNumbers"};

// The nearest manifest above the photo, with what is known of its group's numbers.
QJsonObject readManifest(const BatchId &batch, const QString &photo) {
    // Looks in the photo's own folder and then in up to five above it. For announce() the path
    // already ends in event.json, so the first look is in the group's folder itself. If nothing is
    // found the result is an empty object, which has no eventId.
    QDir folder = QFileInfo(photo).dir();
    for (int level = 0; level < 5 && !folder.exists("event.json"); ++level)
        folder.setPath(QFileInfo(folder.path()).path());
    QJsonObject manifest = json::parseObject(readFile(folder.filePath("event.json"))).value_or(QJsonObject());
    const auto record = json::parseObject(readFile(batchRecordFile(folder.path(), batch)));
    if (!record) return manifest;
    for (const char *name : numberFacts)
        if (const QJsonValue fact = record->value(QLatin1String(name)); !fact.isUndefined() && !fact.isNull())
            manifest[QLatin1String(name)] = fact;
    return manifest;
}

} // namespace

QCoro::Task<> GroupManifests::ensure(BatchId batch, QString photo) {
    // The store is part of the key, so a group goes up again after another store has signed in.
    // References into a std::map stay valid while others insert, which matters because this one is
    // used across an await.
    async::Once &once = sent_[{batch, api_.storeId()}];
    auto sending = once.run([this, batch, photo] { return send(batch, photo); });
    co_await sending;
}

QCoro::Task<> GroupManifests::send(BatchId batch, QString photo) {
    auto reading = async::inOwnThread([batch, photo] { return readManifest(batch, photo); });
    QJsonObject manifest = co_await reading;
    const QString event = json::text(manifest, u"eventId"), owner = json::text(manifest, u"storeId");
    const Settings &settings = config_.settings();
    const Event *known = events_.find(event);
    // A manifest without a storeId is accepted as long as its event is known here; one that names
    // another store is not.
    const bool isOurs = known && (owner.isEmpty() || owner == settings.vendorStoreId);
    if (!isOurs) throw Problem("活动云相册归属尚未同步", "no_manifest");
    manifest["eventName"] = known->name; // the folder's is that of its first day

    // Claimed before the upload: if the claim throws, nothing of this group has been written yet.
    auto claiming = owners_.claim({event}, settings.vendorStoreId);
    co_await claiming;
    // Fills gaps and leaves what the manifest already says. Asking for a missing name creates it
    // as null, so the check covers both cases.
    const auto add = [&manifest](const char *name, const QString &value) {
        QJsonValueRef member = manifest[QLatin1String(name)];
        if (member.isNull() || member.isUndefined()) member = value;
    };
    add("storeId", settings.vendorStoreId);
    add("storeName", settings.vendorStoreName);
    add("machineId", api_.machineId());
    add("createdAt", batchLabel(batch));
    auto sending =
        storage_.put("events/" + batch + "/event.json", json::compact(manifest), "application/json; charset=utf-8");
    co_await sending;
    auto telling = tellNumber(batch, manifest);
    co_await telling;
    qInfo().noquote() << "[CloudUpload] 📄 event.json 已上传:" << batch;
}

// Photographers and guests know a photo by the number on its print; the server finds it by that. If it can't be asked,
// the manifest goes up once more; a server that doesn't want the number gets the photos all the same.
QCoro::Task<> GroupManifests::tellNumber(BatchId batch, QJsonObject manifest) {
    if (!manifest["sourceStamp"].isString() || !manifest["sourceNumber"].isString()) co_return;
    QJsonObject told{{"stamp", batch}};
    for (const char *name : {"eventId", "photoId", "photoNumber", "sourceNumber", "compositeNumber"})
        told[QLatin1String(name)] = manifest[QLatin1String(name)].toString();
    auto telling = api_.askAsMachine({.method = "POST",
                                      .path = "/api/machine/photographer-number",
                                      .body = told,
                                      .limit = std::chrono::seconds(20)});
    try {
        co_await telling;
    } catch (const Problem &problem) {
        // A status means that the server answered and said no, which asking again wouldn't change.
        // Without one the problem goes on to whoever awaits ensure() or announce().
        if (!VendorApi::refusalStatus(problem)) throw;
        qWarning().noquote() << "[CloudUpload] ⚠️ 照片编号同步失败:" << batch << problem.logged();
    }
}
