/*
 * Runs the web server for the album and keeps the index of photos that it shows. Signals from the
 * archive and the events change the index at once, while scans of the folders build a new one in a
 * worker and swap it in. After either, a state with index, access and event names goes to the
 * site, which the server's answers share. Starting binds the port first and then sets off a scan
 * and, if the settings ask for it, the tunnel; stopping closes the tunnel first.
 */
#include "cloud/album/cloud_album.h"

#include "base/worker.h"

using namespace std::chrono_literals;

namespace {

// The values are positions in the list of doors given to HttpServer in startNow(), so both must
// keep the same order.
enum Door { Venue, Tunnel }; // in the server's list

void logProblem(const Problem &problem) { qWarning().noquote() << "[CloudAlbum]" << problem.logged(); }

} // namespace

CloudAlbum::CloudAlbum(const Services &services, const QString &thumbnailFolder, const QString &toolFolder)
    : services_(services), site_(std::make_shared<AlbumSite>(thumbnailFolder)), tunnel_(toolFolder) {
    connect(&lan_, &LanAddresses::changed, this, &CloudAlbum::changed);
    connect(&tunnel_, &PublicTunnel::changed, this, &CloudAlbum::changed);
    connect(&visits_, &QTimer::timeout, this, &CloudAlbum::followVisits);
    follow();
}

void CloudAlbum::follow() {
    connect(&services_.archive, &PhotoArchive::photoSaved, this, [this](const SavedPhoto &photo) {
        if (photo.kind == PhotoKind::Videos && !photo.path.endsWith(".mp4")) return; // a video's cover
        apply([photo](AlbumIndex &index) {
            index.add(photo.group.event, photo.group.folder, photo.group.batch, {photo.path, photo.kind});
        });
    });
    connect(&services_.archive, &PhotoArchive::photoRemoved, this,
            [this](const PhotoGroup &group, const FoundPhoto &photo) {
                site_->forgetSessions(photo.path);
                apply([event = group.event, photo](AlbumIndex &index) { index.remove(event, photo); });
            });
    connect(&services_.events, &EventService::eventDeleted, this, [this](const QString &eventId) {
        site_->forgetSessions();
        apply([eventId](AlbumIndex &index) { index.removeEvent(eventId); });
    });
    // The deletion took the event's photos out of the index, and the signal doesn't carry them, so
    // the disks have to be read again.
    connect(&services_.events, &EventService::eventReturned, this,
            [this] { async::detach(this, rescan(), logProblem); });
    connect(&services_.events, &EventService::changed, this, &CloudAlbum::show);
    connect(&services_.events, &EventService::activeEventChanged, this, &CloudAlbum::show);
    connect(&services_.config, &AppConfig::changed, this, &CloudAlbum::show);
}

AlbumAccess CloudAlbum::access() const { return {services_.config.settings().cloudShareOriginals}; }

// Changes the index now and, during a scan, also notes the change for scan() to repeat on its new
// index. It may run twice and much later, so it must hold its data by value and do no harm where
// the scan has already seen it.
void CloudAlbum::apply(const std::function<void(AlbumIndex &)> &change) {
    change(index_);
    if (scanning_.isRunning()) meanwhile_ << change;
    show();
}

void CloudAlbum::show() {
    AlbumSite::State state{index_, access(), {}};
    for (const Event &event : services_.events.events())
        state.eventNames[event.id] = event.name;
    site_->show(std::move(state));
    emit changed();
}

QCoro::Task<> CloudAlbum::rescan() {
    // Callers who wait here for the same scan then share the next one, since scanning_ runs one at
    // a time.
    co_await scanning_.settled(); // it may have missed what the caller has just changed
    auto scanning = scanning_.run([this] { return scan(); });
    co_await scanning;
}

QCoro::Task<> CloudAlbum::scan() {
    // Cleared before the first wait, so each change made from here on is kept for the new index.
    meanwhile_.clear();
    auto looking = services_.folders.album(albumKinds);
    EventFolders::Album album = co_await looking;
    // A large index is made, compared and destroyed in workers: each takes longer than a frame.
    const auto make = [album = std::move(album), before = index_]() -> std::optional<AlbumIndex> {
        AlbumIndex next(album.folders);
        for (const QString &root : album.missing)
            next.keep(before, root);
        return next == before ? std::nullopt : std::optional(next);
    };
    auto making = async::inWorker(make);
    std::optional<AlbumIndex> next = co_await making;
    sinceScan_.start();
    // Nothing differs from the copy, and changes made since then are already in index_, so there
    // is nothing to repeat.
    if (!next) co_return;
    for (const auto &change : std::as_const(meanwhile_))
        change(*next);
    std::swap(index_, *next);
    show();
    // After the swap next holds the old index; moving it into the task lets a worker destroy it.
    QThreadPool::globalInstance()->start([old = std::move(next)] {});
}

QCoro::Task<int> CloudAlbum::countPhotos(QString name) {
    // The thread holds the site by shared pointer, so a slow disk can't leave it with a destroyed
    // one.
    auto counting = async::inOwnThread([site = site_, name] { return site->countPhotos(name); });
    co_return co_await counting;
}

// They are only read here, a while later: no request waits for this thread or wakes it.
void CloudAlbum::followVisits() {
    // takeVisited() comes last, so it is asked only when a new scan may really start: five seconds
    // after the last one and with none running.
    if (sinceScan_.hasExpired(5000) && !scanning_.isRunning() && site_->takeVisited())
        async::detach(this, rescan(), logProblem);
    if (std::exchange(knownVisits_, site_->visitCount()) != knownVisits_) emit changed();
}

int CloudAlbum::port() const { return isRunning() ? server_->port(Venue) : int(services_.config.settings().cloudPort); }

QCoro::Task<> CloudAlbum::start() {
    return starting_.run([this] { return startNow(); });
}

QCoro::Task<> CloudAlbum::startNow() {
    if (isRunning()) co_return;
    co_await services_.config.load();
    lan_.refresh();
    const qint64 port = services_.config.settings().cloudPort;
    try {
        // An empty path must be ruled out, since every path starts with it. The service is copied
        // here, so a later setVenueService() takes effect at the next start.
        const auto isForService = [path = venueService_.path](const WebRequest &request) {
            return request.door == Venue && !path.isEmpty() && request.path.startsWith(path);
        };
        const auto receive = [isForService, receive = venueService_.receive](const WebRequest &request) {
            return isForService(request) ? receive(request) : nullptr;
        };
        // A request for the service's path that comes through the tunnel goes to the site like any
        // other from the internet.
        const auto answer = [isForService, service = venueService_.answer, site = site_](const WebRequest &request) {
            if (isForService(request)) return service(request);
            return site->answer(request.door == Venue ? AlbumDoor::Venue : AlbumDoor::Internet, request);
        };
        // If the port can't be bound, the constructor throws before server_ is set, so isRunning()
        // stays false and start() can be tried again.
        server_ = std::make_shared<HttpServer>(QList<HttpServer::Door>{{quint16(port)}, {0, true}}, answer, receive);
    } catch (const Problem &problem) {
        qWarning().noquote() << "[CloudAlbum] ❌ 端口绑定失败:" << problem.logged();
        throw Problem(QStringLiteral("端口 %1 被占用或无网络权限，请更换端口").arg(port), problem.code());
    }
    const QString address = lanAddresses().value(0);
    qInfo().noquote() << "[CloudAlbum] ✅ 已启动 端口=" + QString::number(this->port())
                      << "URL=" + (address.isEmpty() ? "null" : QString("http://%1:%2").arg(address).arg(this->port()));
    visits_.start(500ms);
    emit changed();
    // Phones are let in without waiting for the scan; until it ends they see the index as it
    // stands.
    async::detach(this, rescan(), logProblem);
    if (services_.config.settings().cloudPublic) tunnel_.open(server_->port(Tunnel));
}

QCoro::Task<> CloudAlbum::stop() {
    tunnel_.close();
    if (!isRunning()) co_return;
    visits_.stop();
    // Taking the server out of server_ makes isRunning() false at once. Its destruction happens in
    // another thread, which goes on by itself if it takes longer than the three seconds.
    auto end = [server = std::exchange(server_, nullptr)]() mutable { server.reset(); };
    emit changed();
    try { // the port is free at once, but a disk that hangs may keep an answer
        auto ending = async::withTimeout(async::inOwnThread(std::move(end)), 3s);
        co_await ending;
    } catch (const async::TimedOut &) {
    }
    qInfo() << "[CloudAlbum] 已停止";
}

// A changed port takes effect this way, as startNow() reads it anew. The tunnel comes back only if
// cloudPublic is set.
QCoro::Task<> CloudAlbum::restart() {
    co_await stop();
    co_await start();
}

QCoro::Task<> CloudAlbum::startTunnel() {
    co_await start();
    // If start() has already opened the tunnel, this does nothing while that opening is under way.
    tunnel_.open(server_->port(Tunnel));
}
