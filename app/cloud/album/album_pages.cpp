/*
 * Puts the values for one page into a JSON object and hands it to the shared template
 * "album.html". The functions differ in what they fill in: "events" for the first page, "sessions"
 * for an event or a session, and nothing but "back" for an unknown address.
 */
#include "cloud/album/album_pages.h"

#include "cloud/album/web_page.h"

#include <QJsonArray>

namespace {

QString timeLabel(const QDateTime &time) { return time.toString("yyyy-MM-dd HH:mm"); }

// Told apart by position alone, so the order matters: kind, name, version.
QJsonArray json(const AlbumPhoto &photo) { return {photoKindKey(photo.kind), photo.name, photo.version}; }

QJsonObject json(const AlbumSession &session) {
    QJsonArray photos;
    for (const AlbumPhoto &photo : session.photos)
        photos << json(photo);
    return {{"id", session.id}, {"time", timeLabel(session.time)}, {"photos", photos}};
}

QByteArray albumPage(const QString &title, QJsonObject album) {
    // These are the routes that AlbumSite::route() answers, so both have to change together.
    album["thumbnails"] = "/t/";
    album["files"] = "/p/";
    album["archives"] = "/z/";
    // Made at the first call and then shared; C++ lets one thread initialise it while others wait.
    static const WebPage page("album.html");
    return page.with(title, album);
}

} // namespace

QByteArray albumHomePage(const QList<AlbumCard> &events) {
    // A cover carries its session in front, because the address of a thumbnail begins with it.
    QJsonArray cards;
    for (const AlbumCard &event : events)
        cards << QJsonObject{{"address", event.address},
                             {"name", event.name},
                             {"time", timeLabel(event.time)},
                             {"count", event.photoCount},
                             {"cover", QJsonArray{event.coverSession, json(event.cover)}}};
    return albumPage("晴岚映像 · 云相册", {{"events", cards}});
}

QByteArray albumEventPage(const QString &name, const QList<AlbumSession> &sessions, const QString &back,
                          const QString &archive) {
    QJsonArray listed;
    for (const AlbumSession &session : sessions)
        listed << json(session);
    // An event without a name still gets a heading.
    const QString title = name.isEmpty() ? "活动相册" : name;
    return albumPage(title + " · 云相册",
                     {{"isEvent", true}, {"title", title}, {"sessions", listed}, {"back", back}, {"archive", archive}});
}

QByteArray albumSessionPage(const QString &eventName, const AlbumSession &session, const QString &back) {
    const QString time = timeLabel(session.time);
    // Without an event's name the time alone is the heading. The session's id serves as the
    // archive's name too, since both lead to the same photos.
    return albumPage(time + " · 云相册", {{"title", eventName.isEmpty() ? time : eventName + " · " + time},
                                          {"sessions", QJsonArray{json(session)}},
                                          {"back", back},
                                          {"archive", session.id}});
}

QByteArray albumUnknownPage(const QString &back) { return albumPage("事件不存在", {{"back", back}}); }
