/*
 * Keeps the photographer tab current while uploads, retouching and syncing go on beside it. The
 * constructor starts reading the token and the inbox; the token's arrival, a change of the album
 * or another host lead to showAddress(), which renews the link and its QR code. Changes of the
 * pipeline and the sync are just passed on as changed(). Coroutines that touch the model after a
 * wait check a QPointer first, since the tab may have closed.
 */
#include "event_screens/photographer_tab_model.h"

#include "pictures/qr_code.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPointer>

using namespace std::chrono_literals;

PhotographerTabModel::PhotographerTabModel(const Services &services, const QString &eventId, const EventDraft &draft)
    : services_(services), eventId_(eventId), designs_(services.templates, draft.photographerTemplateIds),
      probe_(services.watcher, services.notices, services.locale) {
    probe_.setConfiguration(draft);
    connect(&services_.album, &CloudAlbum::changed, this, &PhotographerTabModel::showAddress);
    connect(&services_.pipeline, &PhotographerPipeline::statusChanged, this, &PhotographerTabModel::changed);
    connect(&services_.sync, &PhotographerSync::changed, this, &PhotographerTabModel::changed);
    // Looked up again when the watcher reports a change or disks come and go. A failure is silent
    // and leaves the last known inbox in place.
    const auto lookForInbox = [this] { async::detach(this, findInbox(), [](const Problem &) {}); };
    connect(&services_.watcher, &PhotographerWatcher::inboxChanged, this, lookForInbox);
    connect(&disks_, &PluggedDisks::changed, this, lookForInbox);
    lookForInbox();
    async::detach(this, readToken(), [](const Problem &) {});
}

void PhotographerTabModel::setDraft(const EventDraft &draft) {
    designs_.setChosen(draft.photographerTemplateIds);
    probe_.setConfiguration(draft);
}

QCoro::Task<> PhotographerTabModel::readToken() {
    const QPointer self = this;
    auto reading = services_.uploads.token();
    const QString token = co_await reading;
    if (!self) co_return;
    token_ = token;
    showAddress();
}

QCoro::Task<> PhotographerTabModel::findInbox() {
    const QPointer self = this;
    auto opening = services_.watcher.openInbox();
    const QString inbox = co_await opening;
    // Stores the new path and compares the old one with it, so changed() is sent just for a real
    // difference. The check of self must come first, as inbox_ is a member.
    if (!self || std::exchange(inbox_, inbox) == inbox) co_return;
    emit changed();
}

void PhotographerTabModel::setHost(const QString &host) {
    host_ = host;
    showAddress();
}

// Needs a running album, a network address and the token; until all three are there, it is empty
// and no code is drawn.
QString PhotographerTabModel::uploadAddress() const {
    const bool isReachable = services_.album.isRunning() && !host().isEmpty() && !token_.isEmpty();
    return isReachable ? QStringLiteral("http://%1:%2").arg(host()).arg(services_.album.port()) : QString();
}

void PhotographerTabModel::showAddress() {
    // Asks for the address first, because uploadLink() would still give "/?token=" without one,
    // and that would be drawn as a code.
    const QString link = uploadAddress().isEmpty() ? QString() : uploadLink();
    // The code is drawn anew only if the link differs from the drawn one, while changed() goes out
    // regardless, since the hosts or the token may have changed.
    if (std::exchange(drawn_, link) != link) code_ = link.isEmpty() ? QImage() : qrCode(link, QrStrength::Screen);
    emit changed();
}

// The flag bars a second start while one runs. start() clears it on success, the handler on
// failure; a new way out has to clear it too.
void PhotographerTabModel::startUploads() {
    if (isStarting_) return;
    isStarting_ = true;
    emit changed();
    async::detach(this, start(), [this](const Problem &problem) {
        isStarting_ = false;
        emit changed();
        services_.notices.show(problem.text(), NoticeService::Problem, 4s);
    });
}

QCoro::Task<> PhotographerTabModel::start() {
    const QPointer self = this;
    // Taken before the wait, so the network search can follow even if the model is gone by then.
    // Only the flag needs the model.
    CloudAlbum &album = services_.album;
    co_await album.start();
    album.searchNetwork();
    if (!self) co_return;
    isStarting_ = false;
    emit changed();
}

void PhotographerTabModel::copyUploadLink() { copy(uploadLink(), "photographer_address_copied"); }

void PhotographerTabModel::copyInbox() { copy(inbox_, "photographer_inbox_copied"); }

void PhotographerTabModel::copy(const QString &text, const QString &notice) {
    QGuiApplication::clipboard()->setText(text);
    services_.notices.show(services_.locale.text(notice), NoticeService::Success, 1s);
}

void PhotographerTabModel::retry() {
    async::detach(this, retryNow(), [this](const Problem &problem) {
        const QString text = services_.locale.text("photographer_retry_failed", {{"reason", problem.text()}});
        services_.notices.show(text, NoticeService::Problem, 4s);
    });
}

QCoro::Task<> PhotographerTabModel::retryNow() {
    PhotographerSync &sync = services_.sync; // the page may close meanwhile
    auto retrying = services_.pipeline.retry(eventId_);
    // The pipeline comes first: if its retry throws, the sync isn't retried, and the handler in
    // retry() shows the reason.
    co_await retrying;
    co_await sync.retry();
}
