/*
 * Shows one printer's paper from the shared ledger and sends counts back to it. The pair of
 * printer id and chosen_ picks the entry, which is looked up anew at each read, so no copy can go
 * stale. calibrate() and add() hand the ledger's task to save(), which waits for it and tells the
 * user the outcome. For a DS620 a further model reads the paper from the printer and sets chosen_.
 */
#include "print_screens/paper/paper_stock_model.h"

PaperStockModel::PaperStockModel(PaperLedger &ledger, const PrintDesk &desk, QString printerId, QString printerName)
    : ledger_(ledger), desk_(desk), printerId_(std::move(printerId)), printerName_(std::move(printerName)),
      chosen_("4x6") {
    connect(&ledger_, &PaperLedger::changed, this, &PaperStockModel::changed);
    if (isDs620Printer(printerId_, printerName_)) {
        chosen_ = "6x8";
        ds620_ = std::make_unique<Ds620Model>(ledger_, desk_, printerId_, printerName_);
        connect(ds620_.get(), &Ds620Model::paperRead, this, [this](const QString &media) {
            // What the printer reports as loaded overrides the choice made on the card.
            chosen_ = media;
            emit changed();
        });
    }
    async::detach(this, ledger_.load(), [](const Problem &) {}); // the card says it
}

PaperStock PaperStockModel::stock() const {
    const PaperStock *known = ledger_.book().find(printerId_, chosen_);
    // An entry nobody has counted yet yields a stock without remaining, which the card gets as -1.
    return known ? *known : PaperStock{.printerId = printerId_, .media = chosen_, .printerName = printerName_};
}

QStringList PaperStockModel::media() const {
    QStringList media = rollsOf(printerId_ + " " + printerName_);
    // Beside the usual rolls, kinds that the ledger already knows for this printer are offered,
    // each once. Ids are compared without regard to case.
    for (const auto &[key, stock] : ledger_.book().stocks())
        if (stock.printerId.trimmed().toLower() == printerId_.toLower() && !media.contains(stock.media))
            media << stock.media;
    return media;
}

QString PaperStockModel::sourceName(const PaperStock &stock) const {
    // A source ending in "hardware_estimate" does not end in "hardware", so estimates fall through
    // to the wording below.
    if (stock.source.endsWith("hardware"))
        return desk_.text("stock_from_device", {{"media", QString(stock.media).replace('x', "×")}});
    return desk_.text(stock.source.endsWith("hardware_estimate") ? "stock_since_device" : "stock_since_count");
}

QString PaperStockModel::source() const {
    const PaperStock known = stock();
    // Without a count there is nothing whose origin could be named, whatever else the entry holds.
    if (!known.remaining) return desk_.text("stock_no_source");
    const QDateTime time = known.lastCalibratedAt.toLocalTime();
    return desk_.text("stock_source",
                      {{"source", sourceName(known)},
                       {"time", time.isValid() ? time.toString("M/d HH:mm") : desk_.text("stock_never")}});
}

QString PaperStockModel::remark() const {
    const QString printer = printerId_ + " " + printerName_;
    return isQw410Printer(printer) ? desk_.text("stock_qw410") : isRx1Printer(printer) ? desk_.text("stock_rx1") : "";
}

bool PaperStockModel::canAdd() {
    // Tests whether a count exists, not whether it is above zero: a printer with 0 sheets left may
    // be refilled. It looks at the chosen kind of paper, and add() does not repeat the test.
    if (stock().remaining) return true;
    desk_.notices.info(desk_.text("stock_calibrate_first"));
    return false;
}

void PaperStockModel::calibrate(const QString &media, int sheets) {
    // The kind comes from the caller and may differ from chosen_.
    const PaperStock paper{.printerId = printerId_, .media = media, .printerName = printerName_};
    async::detach(this, save(ledger_.calibrate(paper, sheets), desk_.text("stock_calibrated")), [](const Problem &) {});
}

void PaperStockModel::add(const QString &media, int sheets) {
    const PaperStock paper{.printerId = printerId_, .media = media, .printerName = printerName_};
    async::detach(this, save(ledger_.add(paper, sheets), desk_.text("stock_added")), [](const Problem &) {});
}

// The task is taken by value, so it lives as long as this coroutine. After the wait only locals
// are used, which is why no weak pointer to the model is needed.
QCoro::Task<> PaperStockModel::save(QCoro::Task<> saving, QString done) {
    const PrintDesk desk = desk_;
    try {
        co_await saving;
        desk.notices.success(done);
    } catch (const std::exception &error) {
        desk.notices.problem(desk.text("stock_not_saved", {{"reason", Problem::of(error).text()}}));
    }
}
