/*
 * Asks a DS620 for its paper and lets it go on after a hold, each as a background task with its
 * own flag against a second start. Results reach the user as notices, and a paper reading is also
 * passed on through paperRead. The tasks work with a copy of the desk, so a notice still appears
 * when the card has been closed meanwhile.
 */
#include "print_screens/paper/ds620_model.h"

#include "printing/panorama/ds620_care.h"

#include <QPointer>

Ds620Model::Ds620Model(PaperLedger &ledger, const PrintDesk &desk, QString printerId, QString printerName)
    : ledger_(ledger), desk_(desk), printerId_(std::move(printerId)), printerName_(std::move(printerName)) {
    // doubt() is not stored but asked of the service at each read, so the page needs this signal
    // to read it again.
    connect(&desk_.service, &PrinterService::printerHeld, this, &Ds620Model::changed);
}

void Ds620Model::readPaper(bool asked) {
    // The flag is set and tested in one step: while a reading runs, further calls are dropped.
    if (std::exchange(reading_, true)) return;
    emit changed();
    async::detach(this, readNow(asked), [](const Problem &) {});
}

QCoro::Task<> Ds620Model::readNow(bool asked) {
    const QPointer self = this;
    const PrintDesk desk = desk_;
    QString media;
    try {
        auto asking = readPaperOfDs620(desk.service, ledger_, printerId_, printerName_);
        const PaperReading reading = co_await asking;
        media = reading.media;
        // Only the notice gets the typographic sign, as in 6x8 to 6×8; media keeps the plain x,
        // since listeners use it as a key.
        const QString unit = QString(media).replace('x', "×");
        if (asked) desk.notices.success(desk.text("ds620_read", {{"count", *reading.remaining}, {"media", unit}}));
    } catch (const std::exception &error) {
        const Problem problem = Problem::of(error);
        // A busy printer is reported as information, not as a problem; a reading nobody asked for
        // stays silent in either case.
        if (asked && problem.code() == "busy")
            desk.notices.info(problem.text());
        else if (asked)
            desk.notices.problem(desk.text("ds620_unread", {{"reason", problem.text()}}));
    }
    if (!self) co_return;
    // Cleared before paperRead is emitted, so a listener already finds the model idle.
    reading_ = false;
    // media is still empty if the reading threw, and then the card keeps its choice.
    if (!media.isEmpty()) emit paperRead(media);
    emit changed();
}

void Ds620Model::resume() {
    if (std::exchange(resuming_, true)) return;
    emit changed();
    async::detach(this, resumeNow(), [](const Problem &) {});
}

QCoro::Task<> Ds620Model::resumeNow() {
    const QPointer self = this;
    const PrintDesk desk = desk_;
    try {
        auto resuming = resumeDs620(desk.service, ledger_, printerId_);
        co_await resuming;
        desk.notices.success(desk.text("ds620_resumed"));
    } catch (const std::exception &error) {
        desk.notices.problem(desk.text("ds620_held", {{"reason", Problem::of(error).text()}}));
    }
    if (!self) co_return;
    resuming_ = false;
    emit changed();
}

QString panoramaName(const PrintDesk &desk, const PrinterProfile &profile) {
    const PanoramaMode *mode = panoramaMode(profile.printMode);
    return mode ? desk.text("panorama_name", {{"paper", QString(mode->paperSize).replace('x', "×")}}) : QString();
}
