/*
 * Runs the dialog that shows the code to a session's or an event's photos. show() takes the
 * subject, waits for the album to start, opens the dialog and finishes when close() emits closed.
 * While it is open, changes of the album, the uploads and the live page lead to update(), which
 * rebuilds the options and redraws the code if its address differs; countPhotos() fetches a
 * session's count separately. The dialog also closes when the patience timer runs out or its page
 * is no longer topmost.
 */
#include "cloud/codes/album_qr_model.h"

#include "cloud/codes/qr_export.h"
#include "pictures/qr_code.h"

#include <QClipboard>
#include <QCoroSignal>
#include <QGuiApplication>

using namespace std::chrono_literals;

AlbumQrModel::AlbumQrModel(const Services &services) : services_(services) {
    const auto follow = [this] {
        if (isShown_) update();
    };
    connect(&services_.album, &CloudAlbum::changed, this, follow);
    connect(&services_.album, &CloudAlbum::changed, this, [this] {
        if (isShown_) async::detach(this, countPhotos(), [](const Problem &) {});
    });
    connect(&services_.uploads, &CloudUpload::changed, this, follow);
    connect(&services_.live, &LivePage::published, this, follow);
    connect(&services_.navigator, &Navigator::changed, this, [this] {
        if (!services_.navigator.isTopmost(page_)) close();
    });
    patience_.setSingleShot(true);
    connect(&patience_, &QTimer::timeout, this, &AlbumQrModel::close);
}

void AlbumQrModel::tellNone() { services_.printing.desk.notices.tellGuests("album_qr_none", NoticeService::Problem); }

QCoro::Task<> AlbumQrModel::show(QString eventId, BatchId batch, bool isVideo) {
    if (isShown_) co_return;
    if (eventId.isEmpty() && batch.isEmpty()) co_return tellNone();
    const auto &pages = services_.navigator.pages();
    // Remembered before the wait below, so that the check after it can tell whether this page is
    // still on top; 0 stands for no page.
    const int page = pages.isEmpty() ? 0 : pages.last().id;
    try {
        co_await services_.album.start();
    } catch (const Problem &problem) { // the cloud may still have the photos
        services_.printing.desk.notices.show(problem.text(), NoticeService::Problem, 4s);
    }
    // During the wait another call may have opened the dialog, or another page may have come on
    // top.
    if (isShown_ || !services_.navigator.isTopmost(page)) co_return;
    eventId_ = eventId;
    batch_ = batch;
    isVideo_ = isVideo;
    page_ = page;
    chosen_.clear();
    photos_ = 0;
    update();
    // With the album running the dialog opens even without an address, as one can still come in
    // through update().
    if (options_.isEmpty() && !services_.album.isRunning()) co_return tellNone();
    isShown_ = true;
    async::detach(this, countPhotos(), [](const Problem &) {});
    if (isForGuests()) patience_.start(services_.patience);
    emit changed(); // opens the dialog, which ends what is being said
    if (!isOfEvent() && !options_.isEmpty()) services_.say("qrcodeShow");
    co_await qCoro(this, &AlbumQrModel::closed);
}

void AlbumQrModel::close() {
    // Several triggers can call this; the exchange lets the first one through, so closed is
    // emitted once for each showing.
    if (!std::exchange(isShown_, false)) return;
    patience_.stop();
    closeCard();
    emit changed();
    emit closed();
}

// The server knows a session by its live page or its photos: before the first one its link would lead nowhere. Where
// photos wait for another store, guests get them in the venue only.
QUrl AlbumQrModel::cloudAddress() const {
    if (isVideo_) return {}; // they never go there
    const bool isOurs = services_.uploads.isOurs(eventId_);
    if (isOfEvent()) return isOurs ? services_.links.ofEvent(eventId_) : QUrl();
    if (isOurs && services_.live.isPublished(batch_)) return services_.links.ofSession(batch_);
    UploadTally tally;
    for (const UploadTaskRef &task : services_.uploads.tasksOf(batch_))
        tally.add(*task);
    const QString state = tally.summary().state;
    // One task done and one failed make "partial" and give a link; if all have failed, or there
    // are no tasks, there is none.
    return state == "success" || state == "partial" ? services_.links.ofSession(batch_) : QUrl();
}

void AlbumQrModel::update() {
    AlbumReach reach;
    if (services_.album.isRunning())
        reach = {services_.album.publicUrl(), services_.album.lanAddresses(), services_.album.port()};
    options_ = albumAddressOptions(cloudAddress(), reach,
                                   isOfEvent() ? eventAlbumPath(eventId_) : sessionAlbumPath(eventId_, batch_));
    // The choice is kept by address, as positions shift: a chosen venue address at 0 moves to 1
    // when the cloud's link appears, and selected_ follows it. Without a choice, or when its
    // address is gone, the first option is taken.
    const auto isChosen = [this](const AlbumAddressOption &option) { return option.address == chosen_; };
    const auto chosen = std::find_if(options_.begin(), options_.end(), isChosen);
    selected_ = chosen == options_.end() ? 0 : int(chosen - options_.begin());
    const QString address = options_.value(selected_).address;
    // An update that leaves the address as it was keeps the picture already drawn.
    if (std::exchange(drawn_, address) != address)
        code_ = address.isEmpty() ? QImage() : qrCode(address, QrStrength::Screen);
    emit changed();
}

QCoro::Task<> AlbumQrModel::countPhotos() {
    if (isOfEvent()) co_return;
    const BatchId batch = batch_;
    auto counting = services_.album.countPhotos(sessionAlbumName(eventId_, batch));
    const int photos = co_await counting;
    // The answer may belong to a session shown earlier; one for the present session is announced
    // only if the number differs.
    if (batch != batch_ || std::exchange(photos_, photos) == photos) co_return;
    emit changed();
}

void AlbumQrModel::select(int option) {
    chosen_ = options_.value(option).address;
    // start() without an interval begins the same waiting time anew, so choosing an option keeps
    // the dialog open for longer.
    if (patience_.isActive()) patience_.start();
    update();
}

QString AlbumQrModel::title() const {
    const Event *const event = services_.events.find(eventId_);
    const QString name = event ? event->name : QString();
    if (isOfEvent()) return text("album_qr_event", {{"event", name}});
    const auto time = batchTime(batch_); // none for a photo from elsewhere
    return text("album_qr_session", {{"time", time ? time->toString("yyyy-MM-dd HH:mm") : name}});
}

QString AlbumQrModel::subtitle() const {
    if (!isOfEvent()) return photos_ > 0 ? text("album_qr_scan_count", {{"photos", photos_}}) : text("album_qr_scan");
    // The album can list an event more than once; the first entry with photos of the shared kinds
    // gives the numbers.
    for (const AlbumEvent &event : services_.album.events()) {
        const int photos = event.event.eventId == eventId_ ? event.count(services_.album.sharedKinds()) : 0;
        if (photos > 0) return text("album_qr_counts", {{"shoots", event.sessions.size()}, {"photos", photos}});
    }
    return text("album_qr_no_photos");
}

QString AlbumQrModel::hint() const {
    if (isOfEvent()) return hasCloud() ? text("album_qr_keep") : text("album_qr_event_wifi");
    if (!isForGuests()) return hasCloud() ? QString() : text("album_qr_session_wifi");
    return options_.value(selected_).way == "venue" ? text("album_qr_wifi") : QString();
}

bool AlbumQrModel::isPreparing() const {
    const TunnelStatus status = services_.album.tunnelStatus();
    return status == TunnelStatus::Preparing || status == TunnelStatus::Starting;
}

void AlbumQrModel::copyAddress() {
    QGuiApplication::clipboard()->setText(options_.value(selected_).address);
    services_.printing.desk.notices.show(text("album_link_copied"), NoticeService::Success, 1s);
}

void AlbumQrModel::openCard() {
    const Event *const event = services_.events.find(eventId_);
    if (!event || !hasCloud()) return;
    // albumAddressOptions() puts the cloud's link first whenever there is one, so first() gives
    // the card that link and not an address of the booth.
    const EventCodePrintModel::Subject subject{event->id, event->name, event->templateIds,
                                               QUrl(options_.first().address)};
    card_ = std::make_unique<EventCodePrintModel>(services_.printing, subject);
    emit cardChanged();
}

void AlbumQrModel::closeCard() {
    if (!card_) return;
    EventCodePrintModel *const closed = card_.release();
    emit cardChanged();
    closed->deleteLater(); // after its dialog
}

void AlbumQrModel::saveCode() {
    const Event *const event = services_.events.find(eventId_);
    // An unknown event is named by its id, so that the file's name still tells which one it is.
    const QString name =
        isOfEvent() ? "晴岚映像_活动二维码_" + (event ? event->name : eventId_) : "晴岚映像_相册二维码_" + title();
    const PrintDesk &desk = services_.printing.desk;
    handOutQrPng(name, options_.value(selected_).address, desk.locale, desk.notices);
}
