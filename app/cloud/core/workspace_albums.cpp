/*
 * Reads and changes the cloud albums of the workspace through VendorApi, with requests made as the
 * machine. list and open turn the server's JSON into albums by way of albumFrom; a photo from
 * there carries the key that remove wants and the path that picture reads. Nothing is kept here,
 * so after add or remove an album has to be opened again to show the change.
 */
#include "cloud/core/workspace_albums.h"

#include "base/json.h"

using namespace std::chrono_literals;

namespace {

const QString albumsPath = QStringLiteral("/api/store/workspace/albums");
const QString readingFailed = QStringLiteral("厂商云相册读取失败");

QString pathOf(const QString &eventId) {
    // An id with a slash, such as "a/b", becomes "a%2Fb" and so stays one segment of the path.
    return albumsPath + "/" + QString::fromLatin1(QUrl::toPercentEncoding(eventId));
}

WorkspaceAlbum albumFrom(const QJsonObject &record) {
    WorkspaceAlbum album{json::text(record, u"eventId"), json::text(record, u"eventName"),
                         int(json::integer(record, u"photoCount"))};
    for (const QJsonValue &entry : json::array(record, u"photos")) {
        if (!entry.isObject()) continue;
        const QJsonObject photo = entry.toObject();
        // The key may come as a number or as a string: 17 and "17" both give "17". Without a
        // previewUrl the photo's url takes its place.
        album.photos << WorkspaceAlbum::Photo{photo["key"].toVariant().toString(),
                                              json::text(photo, u"previewUrl", json::text(photo, u"url"))};
    }
    return album;
}

} // namespace

QCoro::Task<QList<WorkspaceAlbum>> WorkspaceAlbums::list() {
    QUrlQuery query;
    query.addQueryItem("view", "active");
    const VendorCall call{.path = albumsPath, .query = query, .failure = readingFailed};
    auto asking = api_.askAsMachine(call);
    const QJsonObject answer = co_await asking;
    QList<WorkspaceAlbum> albums;
    for (const QJsonValue &album : json::array(answer, u"albums"))
        if (album.isObject()) albums << albumFrom(album.toObject());
    co_return std::move(albums);
}

QCoro::Task<WorkspaceAlbum> WorkspaceAlbums::open(QString eventId) {
    const VendorCall call{.path = pathOf(eventId), .failure = readingFailed};
    auto asking = api_.askAsMachine(call);
    const QJsonObject answer = co_await asking;
    co_return albumFrom(answer);
}

QCoro::Task<> WorkspaceAlbums::remove(QString eventId, QStringList keys) {
    // Without keys no request goes out, and the task ends as a success.
    if (keys.isEmpty()) co_return;
    const VendorCall call{.method = "DELETE",
                          .path = pathOf(eventId) + "/photos",
                          .body = {{"keys", QJsonArray::fromStringList(keys)}},
                          .failure = "删除云端照片失败"};
    auto asking = api_.askAsMachine(call);
    co_await asking;
}

QCoro::Task<> WorkspaceAlbums::add(QString eventId, QByteArray image) {
    const VendorCall call{.method = "POST",
                          .path = pathOf(eventId) + "/photos",
                          .body = {{"data", QString::fromLatin1(image.toBase64())}},
                          .limit = 45s,
                          .failure = "上传云端照片失败"};
    auto asking = api_.askAsMachine(call);
    co_await asking;
}

QCoro::Task<QByteArray> WorkspaceAlbums::picture(WorkspaceAlbum::Photo photo) {
    return api_.readAsMachine(photo.picture);
}
