/*
 * Answers the phones' requests from a state that doesn't change while a request runs. answer()
 * takes a pointer to it under the mutex, route() chooses by the start of the path, and AlbumAccess
 * decides what may be seen. Pages are kept until show() brings the next state, photos go out as
 * files and archives as streams. The mutex also guards the remembered sessions and the log; it is
 * released before a page is made or a photo's session is read from disk, because that work takes
 * it again.
 */
#include "cloud/album/album_site.h"

#include "cloud/album/album_pages.h"
#include "cloud/album/album_zip.h"
#include "cloud/album_summaries.h"
#include "cloud/core/object_storage.h"

#include <QRegularExpression>

namespace {

constexpr qsizetype mostVisits = 100;
constexpr long mostArchives = 30; // at a time: each reads its photos twice, from the disk that new ones go to

WebAnswer redirect(const QByteArray &address) { return {.status = 302, .headers = {{"Location", address}}}; }

// Small enough for a weak line, and the same for everybody who takes it.
WebAnswer page(const QByteArray &html, int status = 200) {
    return {.status = status,
            .headers = {{"Content-Type", "text/html; charset=utf-8"}, {"Cache-Control", "no-store"}},
            .body = html,
            .packed = gzip(html)};
}

QString extensionOf(const QString &name) {
    const qsizetype dot = name.lastIndexOf('.');
    return dot < 0 ? ".jpg" : name.mid(dot).toLower();
}

// The version is the file's time of change in milliseconds, written in base 36, so a file that is
// saved anew gets another one.
AlbumPhoto albumPhoto(PhotoKind kind, const QString &name, const QString &path) {
    return {kind, name, QString::number(QFileInfo(path).lastModified().toMSecsSinceEpoch(), 36)};
}

// From outside it leads nowhere: the first page would be another party's.
QString homeBehind(AlbumDoor door) { return door == AlbumDoor::Venue ? "/" : ""; }

WebAnswer unknown(AlbumDoor door, int status = 404) { return page(albumUnknownPage(homeBehind(door)), status); }

QString nameOf(const AlbumSite::State &state, const AlbumEvent &event) {
    return state.eventNames.value(event.event.eventId, event.event.eventName);
}

} // namespace

struct AlbumSite::SharedPhoto {
    AlbumPhoto photo;
    QString path;
    BatchId session;
};

// One lock for each page: whoever wants the same page waits for it to be made, while other pages
// go on.
struct AlbumSite::KeptPage {
    std::mutex making;
    std::optional<Page> page;
};

void AlbumSite::show(State state) {
    auto next = std::make_shared<const State>(std::move(state));
    const std::scoped_lock lock(mutex_);
    state_ = std::move(next);
    // The kept pages show the old state. Requests still running hold that state by their own
    // pointers and finish with it.
    pages_.clear();
}

WebAnswer AlbumSite::answer(AlbumDoor door, const WebRequest &request) {
    // The routes are three characters long: "/e/ev_01" leaves "ev_01". The request is held by
    // reference, so Asked mustn't outlive this call.
    Asked asked{{}, door, request, request.path.mid(3)};
    {
        const std::scoped_lock lock(mutex_);
        asked.state = state_;
    }
    try {
        return route(asked);
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CloudAlbum] 处理请求失败:" << error.what();
        return {.status = 500};
    }
}

WebAnswer AlbumSite::route(const Asked &asked) {
    const QByteArray &path = asked.request.path;
    if (path == "/" || path == "/index.html")
        return asked.door == AlbumDoor::Venue ? keptPage(asked, {}, [&] { return home(asked); }) : unknown(asked.door);
    if (path.startsWith("/a/")) return eventPage(asked);
    if (path.startsWith("/e/")) return placePage(asked);
    if (path.startsWith("/z/")) return archive(asked);
    if (path.startsWith("/t/")) return thumbnail(asked);
    if (path.startsWith("/p/")) return photo(asked);
    return {.status = 404};
}

// Hundreds of phones open the same page at once: it is made for the first one.
WebAnswer AlbumSite::keptPage(const Asked &asked, const QString &name, const std::function<Page()> &make) {
    isVisited_ = true;
    // The door is in the key because links back differ with it, and the route because /a/ and /e/
    // make different pages of one name: "venue/a/ev_01" and "venue/e/ev_01".
    const QString key = (asked.door == AlbumDoor::Venue ? "venue" : "internet") + asked.request.path.left(3) + name;
    auto kept = std::make_shared<KeptPage>();
    {
        const std::scoped_lock lock(mutex_);
        // If show() came in between, the page is made for this request alone, and nothing of the
        // old state gets among the new pages.
        if (state_ == asked.state) {
            auto &known = pages_[key];
            if (!known) known = kept;
            kept = known;
        }
    }
    const std::scoped_lock lock(kept->making);
    // If make() throws, the page stays empty and the next one who waits tries again. mutex_ must
    // be free here, since make() may lock it through sessionOf().
    if (!kept->page) kept->page = make();
    // Outside the check above, so that a kept page is logged for each phone that gets it.
    if (!kept->page->visit.isEmpty()) log(asked, kept->page->visit);
    if (kept->page->answer.status != 200) { // or whoever makes up addresses would fill the memory
        // Taken while `making` is held. The other way round, holding mutex_ and waiting for
        // `making`, could lock up both.
        const std::scoped_lock forgetting(mutex_);
        pages_.remove(key);
    }
    return kept->page->answer;
}

AlbumSite::Page AlbumSite::home(const Asked &asked) const {
    const QList<PhotoKind> kinds = asked.state->access.kinds();
    QList<AlbumCard> cards;
    for (const AlbumEvent &event : asked.state->index.events()) {
        const int count = event.count(kinds);
        // Also makes sure that the search below finds a kind and that its map has a first photo.
        if (count == 0) continue;
        const auto first = std::find_if(kinds.begin(), kinds.end(),
                                        [&](PhotoKind kind) { return !event.photos.value(kind).isEmpty(); });
        const QMap<QString, QString> photos = event.photos.value(*first);
        // Addresses here carry the event's key, not its id, which would open the event from
        // outside as well.
        cards << AlbumCard{"/e/" + QUrl::toPercentEncoding(event.key),
                           nameOf(*asked.state, event),
                           event.date,
                           count,
                           event.key,
                           albumPhoto(*first, photos.firstKey(), photos.first())};
    }
    return {page(albumHomePage(cards))};
}

WebAnswer AlbumSite::eventPage(const Asked &asked) {
    // "\z" is the very end of the text, whereas "$" would also let a line break follow.
    static const QRegularExpression form("\\A[A-Za-z0-9_-]{1,96}\\z");
    const QString id = QString::fromUtf8(QByteArray::fromPercentEncoding(asked.rest)).trimmed();
    if (!form.match(id).hasMatch()) return {.status = 400};
    const auto found = asked.state->access.place(asked.state->index, asked.door, id.toUtf8());
    // This route opens events by id alone. A folder's name that happens to fit the form counts as
    // having no photos.
    const bool hasPhotos = found.status == 200 && found.place.isById;
    // An event that the operator has named but that has no photos yet gets an empty page instead
    // of a 404, so its link can be handed out beforehand.
    if (!hasPhotos && !asked.state->eventNames.contains(id)) return unknown(asked.door);
    return keptPage(asked, id, [&] {
        if (!hasPhotos) return wholeEvent(asked, asked.state->eventNames[id], id, {});
        return wholeEvent(asked, nameOf(*asked.state, *found.place.event), id,
                          sessionsOf(*asked.state, found.place, id));
    });
}

AlbumSite::Page AlbumSite::wholeEvent(const Asked &asked, const QString &name, const QString &id,
                                      const QList<AlbumSession> &sessions, const QString &archive) const {
    Page made{page(albumEventPage(name, sessions, homeBehind(asked.door), archive))};
    qsizetype count = 0;
    for (const AlbumSession &session : sessions)
        count += session.photos.size();
    // An empty page leaves no line in the log, as keptPage() skips an empty visit.
    if (count > 0)
        made.visit =
            QString("活动页 %1 (%2, %3组, %4张)")
                .arg(name.isEmpty() ? "活动相册" : name, id, QString::number(sessions.size()), QString::number(count));
    return made;
}

WebAnswer AlbumSite::placePage(const Asked &asked) {
    const auto found = asked.state->access.place(asked.state->index, asked.door, asked.rest);
    if (found.status == 400) return {.status = 400};
    if (found.status != 200) return unknown(asked.door, found.status);
    // The key is the decoded address, so different encodings of one name share a page.
    return keptPage(asked, found.address, [&]() -> Page {
        const QList<AlbumSession> sessions = sessionsOf(*asked.state, found.place, found.address);
        const QString name = nameOf(*asked.state, *found.place.event);
        // The index may know the place though nothing in it is shared, such as an event with
        // originals alone while these are held back. As a 404 it isn't kept.
        if (sessions.isEmpty()) return {unknown(asked.door)};
        const QString &id = found.place.event->event.eventId;
        // From outside, the page above a session is its own event, reached by id.
        const QString above = asked.door == AlbumDoor::Venue ? homeBehind(asked.door) : eventAlbumPath(id);
        // Both cases come out of photosOf() as exactly one session, so first() is the whole of it.
        if (found.place.session || id.isEmpty()) return {page(albumSessionPage(name, sessions.first(), above))};
        return wholeEvent(asked, name, id, sessions, found.address);
    });
}

WebAnswer AlbumSite::archive(const Asked &asked) {
    const auto found = asked.state->access.place(asked.state->index, asked.door, asked.rest);
    if (found.status != 200) return {.status = found.status};
    // The copy is this request's share, and its stream keeps it until it is destroyed. With 30
    // others running the count is 32: the member, this one and those 30. That exceeds 31 and is
    // refused; with 29 others it is 31 and passes.
    const std::shared_ptr<void> running = archives_;
    if (running.use_count() > 1 + mostArchives) return {.status = 503, .headers = {{"Retry-After", "60"}}};
    QHash<PhotoKind, int> counts;
    QList<AlbumZip::Entry> entries;
    for (const SharedPhoto &shared : photosOf(*asked.state, found.place)) {
        // Counted for each kind on its own and padded to two digits: the third of a kind ends in
        // "_03", the hundredth in "_100".
        const int count = ++counts[shared.photo.kind];
        entries << AlbumZip::Entry{QString("%1_%2%3")
                                       .arg(photoKindKey(shared.photo.kind))
                                       .arg(count, 2, 10, QChar('0'))
                                       .arg(extensionOf(shared.photo.name)),
                                   shared.path};
    }
    const auto zip = std::make_shared<AlbumZip>(entries);
    if (zip->count() == 0) return {.status = 404};

    // A session's id can tell its time; where it can't, or for a whole event, the event's date
    // stands in.
    const QDateTime time = batchTime(found.place.session.value_or(BatchId())).value_or(found.place.event->date);
    // For clients that don't read the UTF-8 name. Anything but ASCII letters, digits and a few
    // signs becomes "_", quotes included, which would end the header's value early: "party 1"
    // gives "qinglan_party_1.zip".
    const QString plainName =
        QString("qinglan_%1.zip").arg(found.address).replace(QRegularExpression("[^\\w.~-]"), "_");
    const QString fullName = "晴岚映像_" + time.toString("yyyy-MM-dd_HHmm") + ".zip";
    log(asked, found.address + QString("/全部电子版.zip (%1张)").arg(entries.size()));
    // The archive is read piece by piece after this function has returned, so the stream holds
    // both the zip and the share that counts it.
    return {.headers = {{"Content-Type", "application/zip"},
                        {"Content-Disposition", "attachment; filename=\"" + plainName.toLatin1() +
                                                    "\"; filename*=UTF-8''" + QUrl::toPercentEncoding(fullName)}},
            .stream = [zip, running](char *place, qint64 room) { return zip->read(place, room); },
            .streamSize = zip->size()};
}

// Two booths' photos may have one name: who asks for a session's gets no other guest's.
AlbumAccess::Answer AlbumSite::findPhoto(const Asked &asked) {
    // The index finds a photo by event, kind and name, without regard to the session. So
    // "ev_01~s2/KIND/a.jpg" is found even if a.jpg was taken in s1, and the comparison below turns
    // it into a 404.
    const AlbumAccess::Answer found = asked.state->access.photo(asked.state->index, asked.door, asked.rest);
    const std::optional<BatchId> &session = found.place.session;
    const bool isOthers = found.status == 200 && session && sessionOf(found.photo.path) != *session;
    return isOthers ? AlbumAccess::Answer{404} : found;
}

WebAnswer AlbumSite::thumbnail(const Asked &asked) {
    const auto found = findPhoto(asked);
    if (found.status != 200) return {.status = found.status};
    const QString &path = found.photo.path;
    const bool isVideo = found.photo.kind == PhotoKind::Videos;
    // A video is shown by the picture beside it: "clip.mp4" by "clip.jpg".
    const QString cover = path.left(path.lastIndexOf('.')) + ".jpg";
    const QString picture = !isVideo ? thumbnails_.of(path) : QFile::exists(cover) ? thumbnails_.of(cover) : QString();
    // Without a small picture the phone gets the file itself. The rest is passed on still encoded,
    // as it has to be in a header.
    if (picture.isEmpty()) return redirect("/p/" + asked.rest);
    return {.headers = {{"Content-Type", "image/jpeg"}, {"Cache-Control", "max-age=86400"}}, .file = picture};
}

WebAnswer AlbumSite::photo(const Asked &asked) {
    const auto found = findPhoto(asked);
    if (found.status != 200) return {.status = found.status};
    log(asked, found.address);
    // Not stored by the phone, so that opening the photo again comes back here and is logged.
    return {.headers = {{"Content-Type", contentTypeOf(found.photo.path)}, {"Cache-Control", "no-store"}},
            .file = found.photo.path};
}

int AlbumSite::countPhotos(const QString &name) {
    // The lock ends before the photos are gathered: sessionOf() takes the same mutex, which can't
    // be locked twice by one thread.
    StatePointer state;
    {
        const std::scoped_lock lock(mutex_);
        state = state_;
    }
    const auto place = state->index.find(name);
    return place ? int(photosOf(*state, *place).size()) : 0;
}

QList<AlbumSite::SharedPhoto> AlbumSite::photosOf(const State &state, const AlbumPlace &place) {
    const bool isOneSession = place.event->event.eventId.isEmpty(); // as older releases kept them
    QList<SharedPhoto> photos;
    for (PhotoKind kind : state.access.kinds()) {
        const auto ofKind = place.event->photos.value(kind);
        for (auto photo = ofKind.begin(); photo != ofKind.end(); ++photo) {
            // An event without an id is one session under its key, so its photos needn't be looked
            // up on the disk.
            const BatchId session = isOneSession ? place.event->key : sessionOf(*photo);
            // No session lets all photos through, while an empty one matches those that belong to
            // none.
            if (!place.session || *place.session == session)
                photos << SharedPhoto{albumPhoto(kind, photo.key(), *photo), *photo, session};
        }
    }
    return photos;
}

// The newest first.
QList<AlbumSession> AlbumSite::sessionsOf(const State &state, const AlbumPlace &place, const QString &address) {
    QHash<BatchId, AlbumSession> found;
    for (const SharedPhoto &shared : photosOf(state, place)) {
        AlbumSession &session = found[shared.session];
        // The first photo of a session sets its id and time; the others are just added.
        if (session.photos.isEmpty()) {
            const bool isAll = !place.session && !place.event->event.eventId.isEmpty();
            // For a whole event, "ev_01" and session "s2" give "ev_01~s2", which
            // AlbumIndex::find() takes apart again. Otherwise the address already names this one
            // session.
            session.id = isAll ? address + "~" + shared.session : address;
            const QDateTime saved = QFileInfo(shared.path).lastModified();
            // The id's own time comes first, then that of the file, and the event's date if the
            // file is gone.
            session.time = batchTime(shared.session).value_or(saved.isValid() ? saved : place.event->date);
        }
        session.photos << shared.photo;
    }
    QList<AlbumSession> sessions = found.values();
    std::sort(sessions.begin(), sessions.end(), [](const AlbumSession &a, const AlbumSession &b) {
        // The id settles equal times, because a QHash gives its values in no fixed order.
        return std::pair(a.time, a.id) > std::pair(b.time, b.id);
    });
    return sessions;
}

BatchId AlbumSite::sessionOf(const QString &photo) {
    {
        const std::scoped_lock lock(mutex_);
        if (const auto known = sessions_.find(photo); known != sessions_.end()) return *known;
    }
    // Read without the lock, so a slow disk doesn't hold up other requests. Two threads may read
    // the same photo, and both then store what they found.
    const BatchId session = batchOfPhoto(photo).value_or(BatchId());
    // Not remembered, or the photo would count as one without a session when the disk is back. For
    // a file that exists, having no session is remembered like any other result.
    if (session.isEmpty() && !QFile::exists(photo)) return {}; // its disk was pulled
    const std::scoped_lock lock(mutex_);
    return sessions_[photo] = session;
}

// show() keeps what is remembered here, so a photo that moves to another session keeps the old one
// until this is called.
void AlbumSite::forgetSessions(const QString &photo) {
    const std::scoped_lock lock(mutex_);
    if (photo.isEmpty())
        sessions_.clear();
    else
        sessions_.remove(photo);
}

void AlbumSite::log(const Asked &asked, const QString &text) {
    const std::scoped_lock lock(mutex_);
    visits_.prepend({asked.request.client, QDateTime::currentDateTime(), text});
    // The 101st visit pushes out the oldest, while visitCount_ goes on counting.
    if (visits_.size() > mostVisits) visits_.removeLast();
    ++visitCount_;
}

QList<AlbumVisit> AlbumSite::visits() const {
    const std::scoped_lock lock(mutex_);
    return visits_;
}
