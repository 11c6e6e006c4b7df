/*
 * Fetches an event's blessing entry from the server and offers what follows from it: the guests'
 * code, table codes, pictures of both and pages to open. load() has to succeed first, since making
 * and saving do nothing while guestUrl() is empty. Each long step runs as a coroutine under its
 * own flag, loading_, making_ or saving_, and making and saving shut each other out. A failure
 * comes back to the handler given to async::detach, which clears the flag and reports the problem.
 */
#include "cloud/blessings/blessing_codes_model.h"

#include "cloud/codes/qr_export.h"
#include "pictures/qr_code.h"
#include "platform/system_open/system_open.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPointer>

using namespace std::chrono_literals;

BlessingCodesModel::BlessingCodesModel(const Services &services, Subject subject)
    : services_(services), subject_(std::move(subject)) {}

void BlessingCodesModel::load() {
    if (loading_) return;
    // Without an event id there is nothing to ask for: the problem is set, loading_ stays false
    // and the server is left alone.
    problem_ = subject_.eventId.isEmpty() ? text("blessing_no_event") : QString();
    loading_ = problem_.isEmpty();
    emit changed();
    if (!loading_) return;
    async::detach(this, loadNow(), [this](const Problem &problem) {
        const bool isRefused = VendorApi::refusalStatus(problem) != 0; // the server says why
        problem_ = isRefused ? problem.text() : text("blessing_unreachable");
        loading_ = false;
        emit changed();
    });
}

void BlessingCodesModel::retry() {
    services_.videos.retryNow();
    load();
}

QCoro::Task<> BlessingCodesModel::loadNow() {
    const QPointer self = this;
    const QString name = subject_.eventName.isEmpty() ? text("blessing_event") : subject_.eventName;
    auto asking = services_.videos.entry(subject_.eventId, name);
    const BlessingEntry entry = co_await asking;
    if (!self) co_return;
    // Taken before code_ is replaced: announce() is called when a code appears where there was
    // none, and not at each reload.
    const bool isNew = code_.isNull();
    entry_ = entry;
    code_ = entry.guests.isEmpty() ? QImage() : qrCode(guestUrl(), QrStrength::Screen);
    if (code_.isNull()) problem_ = text("blessing_not_made");
    loading_ = false;
    emit changed();
    if (isNew && !code_.isNull()) subject_.announce();
}

void BlessingCodesModel::makeTableCodes(const QString &count, const QString &prefix) {
    // Text that is not a number becomes 0 in toInt() and so fails the range check as well.
    const int number = count.trimmed().toInt();
    if (number < 1 || number > BlessingVideos::mostCodes) return fail(text("blessing_tables_range"));
    if (guestUrl().isEmpty() || making_ || saving_) return;
    making_ = true;
    emit changed();
    async::detach(this, makeNow(number, prefix.trimmed()), [this](const Problem &problem) {
        // A refusal is the server's own answer. After any other failure the request may still have
        // arrived, so the wording leaves it open, and the retry() below fetches the count that the
        // server has.
        const bool isRefused = VendorApi::refusalStatus(problem) != 0;
        making_ = false;
        fail(text(isRefused ? "blessing_tables_not_made" : "blessing_tables_maybe_made"));
        retry(); // whoever made them again would have twice as many
    });
}

QCoro::Task<> BlessingCodesModel::makeNow(int count, QString prefix) {
    const QPointer self = this;
    auto making = services_.videos.makeTableCodes(subject_.eventId, count, prefix);
    const BlessingVideos::MadeCodes codes = co_await making;
    if (!self) co_return;
    making_ = false;
    entry_.tableCodes = codes.all;
    emit changed();
    services_.notices.success(text("blessing_tables_made", {{"made", codes.made}, {"all", codes.all}}));
}

void BlessingCodesModel::saveTableCodes() {
    if (guestUrl().isEmpty() || making_ || saving_) return;
    saving_ = true;
    emit changed();
    async::detach(this, saveTablesNow(), [this](const Problem &problem) {
        saving_ = false;
        emit changed();
        fail(problem.text());
    });
}

QCoro::Task<> BlessingCodesModel::saveTablesNow() {
    const QPointer self = this;
    const Services services = services_; // pictures that are being saved are told of, even when the page has gone
    auto asking = services.videos.tableCodes(subject_.eventId);
    QList<TableCode> tables;
    try {
        tables = co_await asking;
    } catch (const Problem &problem) {
        // The model may be gone at this point, so the wording comes from the copied services and
        // not from text().
        throw Problem(services.locale.text("blessing_tables_unread"), problem.code());
    }
    if (!self) co_return;
    if (tables.isEmpty()) throw Problem(text("blessing_tables_none"));
    QList<NamedCode> codes;
    // A table without a name is told apart by its code: code "K7" gives "桌码_K7".
    for (const TableCode &table : tables)
        codes << NamedCode{"桌码_" + (table.table.isEmpty() ? table.code : table.table),
                           table.address.toString(QUrl::FullyEncoded)};
    // With the event's own code: in a folder that an earlier wedding of the same name has left, some tables would lead
    // to that couple.
    const QString name = eventName().isEmpty() ? "活动" : eventName();
    auto saving = saveQrPngs("祝福视频桌码_" + name + '_' + shortCode(), codes);
    SavedCodes saved;
    try {
        saved = co_await saving;
    } catch (const Problem &problem) {
        throw Problem(services.locale.text("blessing_tables_not_saved", {{"reason", problem.text()}}));
    }
    // Fewer pictures than codes are still announced with their folder, but in the style of a
    // problem.
    const bool isWhole = saved.count == codes.size();
    services.notices.show(
        services.locale.text("blessing_tables_saved", {{"count", saved.count}, {"folder", saved.folder}}),
        isWhole ? NoticeService::Success : NoticeService::Problem, 4s);
    // self is looked at only now, because the notice above is due even without the model.
    if (self) {
        saving_ = false;
        emit changed();
    }
    co_await system_open::revealFile(saved.folder);
}

void BlessingCodesModel::saveCode() {
    if (!guestUrl().isEmpty()) handOutQrPng(subject_.fileName, guestUrl(), services_.locale, services_.notices);
}

void BlessingCodesModel::copy(const QString &link, const QString &notice) {
    if (link.isEmpty()) return;
    QGuiApplication::clipboard()->setText(link);
    services_.notices.success(notice);
}

void BlessingCodesModel::openWall() { system_open::openAddress(entry_.wall); }
void BlessingCodesModel::openPrintPage() { system_open::openAddress(entry_.print); }
