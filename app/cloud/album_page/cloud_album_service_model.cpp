#include "cloud/album_page/cloud_album_service_model.h"

#include "pictures/qr_code.h"
#include "platform/system_open/system_open.h"

#include <QClipboard>
#include <QGuiApplication>

using namespace std::chrono_literals;

CloudAlbumServiceModel::CloudAlbumServiceModel(const Services &services)
    : services_(services), cloud_(services.cloud),
      blessings_(services.blessings, services.album, services.cloud.events) {
    const auto changesSoon = [this] {
        if (!soon_.isActive()) soon_.start();
    };
    soon_.setSingleShot(true);
    soon_.setInterval(300ms); // a look at all events and uploads takes a while
    connect(&soon_, &QTimer::timeout, this, &CloudAlbumServiceModel::updateEvents);
    connect(&services_.album, &CloudAlbum::changed, this, &CloudAlbumServiceModel::update);
    connect(&services_.album, &CloudAlbum::changed, this, changesSoon);
    connect(&services_.cloud.uploads, &CloudUpload::changed, this, changesSoon);
    connect(&services_.cloud.config, &AppConfig::changed, this, &CloudAlbumServiceModel::changed);
    update();
    updateEvents();
    if (isRunning()) refresh();
}

void CloudAlbumServiceModel::update() {
    const CloudAlbum &album = services_.album;
    QStringList links;
    for (const AlbumAddressOption &option :
         albumAddressOptions({}, {publicUrl(), album.lanAddresses(), album.port()}, {}))
        links << option.address;
    if (links != links_) {
        links_ = links;
        code_ = links.isEmpty() ? QImage() : qrCode(links.first(), QrStrength::Screen);
    }
    emit changed();
}

void CloudAlbumServiceModel::updateEvents() {
    constexpr int mostEvents = 20;
    QHash<QString, UploadTally> uploads; // by event; photos of none by their session
    UploadTally *tally = nullptr;
    QString counted; // an event's photos mostly follow each other
    for (const UploadTaskRef &task : services_.cloud.uploads.tasks()) {
        const QString &id = task->eventId.isEmpty() ? task->batch : task->eventId;
        if (!tally || id != counted) tally = &uploads[counted = id];
        tally->add(*task);
    }
    const QList<PhotoKind> kinds = services_.album.sharedKinds();
    events_.clear();
    photoCount_ = 0;
    for (const AlbumEvent &event : services_.album.events()) {
        const int photos = event.count(kinds);
        photoCount_ += photos;
        if (events_.size() == mostEvents) continue;
        const QString &id = event.event.eventId;
        const Event *const known = services_.cloud.events.find(id);
        events_ << SharedEvent{known ? known->name : event.event.eventName, event.date.toString("yyyy-MM-dd HH:mm"),
                               photos, uploads.value(id.isEmpty() ? event.key : id).summary(), event};
    }
    emit eventsChanged();
}

QString CloudAlbumServiceModel::publicUrl() const {
    const Event *const running = services_.today.event();
    const QString &address = services_.album.publicUrl();
    return running && !address.isEmpty() ? address + eventAlbumPath(running->id) : QString();
}

QString CloudAlbumServiceModel::tunnel() const {
    switch (services_.album.tunnelStatus()) {
    case TunnelStatus::Off:
        break;
    case TunnelStatus::Preparing:
    case TunnelStatus::Starting:
        return "opening";
    case TunnelStatus::On:
        return "on";
    case TunnelStatus::Error:
        return "error";
    }
    return "off";
}

QString CloudAlbumServiceModel::tunnelMessage() const {
    const auto &[key, number] = services_.album.tunnelMessage();
    return key.isEmpty() ? key : services_.cloud.locale.text(key, {{"number", number}});
}

QList<ShownVisit> CloudAlbumServiceModel::visits() const {
    QList<ShownVisit> visits;
    for (const AlbumVisit &visit : services_.album.accessLog())
        visits << ShownVisit{visit.client, visit.time.toString("HH:mm:ss"), visit.text};
    return visits;
}

void CloudAlbumServiceModel::switchRunning() { start(isRunning() ? services_.album.stop() : services_.album.start()); }

void CloudAlbumServiceModel::refresh() {
    async::detach(&services_.album, services_.album.rescan(), [](const Problem &) {});
}

void CloudAlbumServiceModel::choosePort(int port) { start(changePort(port)); }

QCoro::Task<> CloudAlbumServiceModel::changePort(int port) {
    CloudAlbum &album = services_.album;
    auto changing = change([port](Settings &settings) { settings.cloudPort = port; });
    co_await changing;
    if (album.isRunning()) co_await album.restart();
}

void CloudAlbumServiceModel::switchStartsItself(bool on) {
    start(change([on](Settings &settings) { settings.cloudAutoStart = on; }));
}

void CloudAlbumServiceModel::switchOriginals(bool on) {
    start(change([on](Settings &settings) { settings.cloudShareOriginals = on; }));
}

void CloudAlbumServiceModel::switchPublic(bool on) {
    start(changePublic(on), services_.cloud.locale.text("album_check_network"));
}

QCoro::Task<> CloudAlbumServiceModel::changePublic(bool on) {
    CloudAlbum &album = services_.album;
    auto changing = change([on](Settings &settings) { settings.cloudPublic = on; });
    co_await changing;
    if (on)
        co_await album.startTunnel();
    else
        album.stopTunnel();
}

QCoro::Task<> CloudAlbumServiceModel::change(std::function<void(Settings &)> edit) {
    const QString failure = services_.cloud.locale.text("flow_save_failed");
    auto saving = services_.cloud.config.change(edit);
    const bool isSaved = co_await saving;
    if (!isSaved) throw Problem(failure);
}

void CloudAlbumServiceModel::copy(const QString &link) {
    QGuiApplication::clipboard()->setText(link);
    services_.cloud.notices.show(services_.cloud.locale.text("album_link_copied"), NoticeService::Success, 1s);
}

void CloudAlbumServiceModel::open(const QString &link) { system_open::openAddress(QUrl(link)); }

void CloudAlbumServiceModel::showCode(const SharedEvent &shown) {
    const QString &id = shown.event.event.eventId;
    auto showing = id.isEmpty() ? services_.codes.showSession({}, shown.event.key) : services_.codes.showEvent(id);
    async::detach(&services_.codes, std::move(showing), [](const Problem &) {});
}

void CloudAlbumServiceModel::openAlbum(const SharedEvent &shown) {
    const EventAlbumModel::Services services{services_.album,        services_.folders,      services_.composites,
                                             services_.printing,     services_.cloud.events, services_.cloud.uploads,
                                             services_.cloud.locale, services_.cloud.notices};
    album_ = std::make_unique<EventAlbumModel>(services, shown.event, shown.name.isEmpty() ? shown.time : shown.name);
    emit albumChanged();
}

void CloudAlbumServiceModel::closeAlbum() {
    if (!album_) return;
    EventAlbumModel *const closed = album_.release();
    emit albumChanged();
    closed->deleteLater(); // after its dialog
    refresh();
}

void CloudAlbumServiceModel::openBlessingCode(const SharedEvent &shown) {
    const BlessingCodesModel::Subject subject{shown.event.event.eventId, shown.name,
                                              "晴岚映像_视频祝福二维码_" + shown.event.key,
                                              [say = services_.say] { say("videoQrcode"); }};
    blessingCode_ = std::make_unique<BlessingCodesModel>(
        BlessingCodesModel::Services{services_.blessings, services_.cloud.locale, services_.cloud.notices}, subject);
    emit blessingCodeChanged();
}

void CloudAlbumServiceModel::closeBlessingCode() {
    if (!blessingCode_) return;
    BlessingCodesModel *const closed = blessingCode_.release();
    emit blessingCodeChanged();
    closed->deleteLater(); // after its dialog
}
