/*
 * Counts the paper in each printer, and computes every change as a JSON object before anything is
 * altered. booking compares finished prints with what their records have contributed so far and
 * takes only the difference; calibration, addition and review describe what a person has counted,
 * loaded or looked at. None of these touches the book: the result has to go through apply. Changes
 * carry final numbers instead of differences, so applying one twice does no harm. The saved file
 * has the same form, and loading it is one apply on an empty book.
 */
#include "printing/paper/paper_book.h"

#include "base/json.h"
#include "base/stored_record.h"
#include "printing/inside/strip_sheet.h"

using namespace Qt::StringLiterals;

namespace {

// A missing or null number stays unknown, which is not the same as 0: an unknown remaining must
// not look like an empty printer.
std::optional<int> numberIn(const QJsonObject &object, QStringView key) {
    const QJsonValue value = object[key];
    return value.isDouble() ? std::optional(int(value.toDouble())) : std::nullopt;
}

// Unknown numbers and empty texts are written as null, which fromJson reads back as unknown or
// empty.
QJsonValue valueOf(const std::optional<int> &number) { return number ? QJsonValue(*number) : QJsonValue(); }
QJsonValue valueOf(const QString &text) { return text.isEmpty() ? QJsonValue() : QJsonValue(text); }

} // namespace

PaperStock PaperStock::fromJson(const QJsonObject &object) {
    PaperStock stock;
    stock.printerId = json::text(object, u"printerId");
    stock.media = json::text(object, u"media");
    // Both make up the key of a stock, so it cannot be stored without them. Missing counts of
    // consumed and uncertain units start at 0.
    if (stock.printerId.isEmpty() || stock.media.isEmpty()) throw Problem("相纸信息无效");
    stock.printerName = object["printerName"_L1].toString();
    stock.remaining = numberIn(object, u"remaining");
    stock.confirmedConsumed = numberIn(object, u"confirmedConsumed").value_or(0);
    stock.uncertainUnits = numberIn(object, u"uncertainUnits").value_or(0);
    stock.deviceCounterL = numberIn(object, u"deviceCounterL");
    stock.source = object["source"_L1].toString("manual");
    stock.lastCalibratedAt = QDateTime::fromString(object["lastCalibratedAt"_L1].toString(), Qt::ISODateWithMs);
    return stock;
}

QJsonObject PaperStock::toJson() const {
    return {{"printerId", printerId},
            {"media", media},
            {"printerName", valueOf(printerName)},
            {"remaining", valueOf(remaining)},
            {"confirmedConsumed", confirmedConsumed},
            {"uncertainUnits", uncertainUnits},
            {"deviceCounterL", valueOf(deviceCounterL)},
            {"source", source},
            {"lastCalibratedAt", valueOf(withOffset(lastCalibratedAt).toString(Qt::ISODateWithMs))}};
}

// Panoramas and strips have a fixed paper, whatever size the profile names. For other prints the
// roll found from the driver's paper goes before the profile's own size, so that different sizes
// cut from one roll share one count.
QString mediaOf(const PrinterProfile &profile) {
    if (isPanoramaMode(profile.printMode)) return "6x8";
    if (profile.printMode == stripMode) return "4x6";
    const QString printer = profile.printerId + " " + profile.printerName;
    const QString roll = profile.driverPaper ? rollFor(*profile.driverPaper, printer) : QString();
    return roll.isEmpty() ? profile.paperSize : roll;
}

// Ids that differ only in case or outer spaces mean the same printer.
QString PaperBook::keyOf(const QString &printerId) { return printerId.trimmed().toLower(); }
QString PaperBook::keyOf(const QString &printerId, const QString &media) {
    // A JSON array keeps the two parts apart whatever characters they hold. The media is taken as
    // it is, case included.
    return QString::fromUtf8(json::compact(QJsonArray{keyOf(printerId), media}));
}

const PaperStock *PaperBook::find(const QString &printerId, const QString &media) const {
    const auto found = stocks_.find(keyOf(printerId, media));
    return found == stocks_.end() ? nullptr : &found->second;
}

// Nothing for prints that used no paper of ours, or still may. A booked record stays with its paper.
std::optional<PaperBook::Outcome> PaperBook::outcomeOf(const PrintJob &job, const QString &bookedOn) {
    if (job.remote || !job.submittedProfile || !job.finishedAt.isValid() || !job.isOver()) return {};
    const PrinterProfile &profile = *job.submittedProfile;
    // In units, not prints: 2 completed panoramas of 3 panels confirm 6. With bookedOn given, a
    // later change of the profile's paper cannot move the record to another stock.
    return Outcome{bookedOn.isEmpty() ? keyOf(effectivePrinterId(job), mediaOf(profile)) : bookedOn,
                   completedCount(job) * panelsPerPrint(profile.printMode), job.paperUncertainUnits};
}

std::optional<QJsonObject> PaperBook::booking(const std::vector<PrintJobRef> &jobs) const {
    // Working copies, so that several jobs on one paper add up while stocks_ stays untouched.
    std::map<QString, PaperStock> changed;
    QJsonObject outcomes, held;
    for (const PrintJobRef &job : jobs) {
        const QString record = recordKey(*job);
        // A record not booked yet gives an empty stock and zeros, so its whole outcome counts as
        // new.
        const Outcome before = outcomes_.value(record);
        auto outcome = outcomeOf(*job, before.stock);
        // The second job with the same record in one call is left out: it would be compared with
        // the same old outcome, and its paper taken twice.
        if (!outcome || before == *outcome || outcomes.contains(record)) continue;
        const QString printer = keyOf(effectivePrinterId(*job));
        const qint64 reviewed = json::integer(reviewed_, printer);
        // Only a print that finished after the last look holds the printer. Booking an older one
        // again does not bring back a hold that somebody has lifted.
        if (leavesDoubt(*job) && job->finishedAt.toMSecsSinceEpoch() > reviewed)
            held[printer] = job->outputMessage.isEmpty() ? "全景输出未确认，请核对出纸后恢复任务" : job->outputMessage;
        // What was once confirmed is never given back: 6 before and 4 now stays 6, and nothing
        // more is used.
        outcome->confirmed = std::max(outcome->confirmed, before.confirmed);

        if (!changed.contains(outcome->stock)) {
            const auto known = stocks_.find(outcome->stock);
            changed[outcome->stock] = known != stocks_.end() ? known->second
                                                             : PaperStock{.printerId = effectivePrinterId(*job),
                                                                          .media = mediaOf(*job->submittedProfile)};
        }
        PaperStock &stock = changed[outcome->stock];
        // Only the difference is taken. A record booked with 3 confirmed and 3 uncertain that now
        // has 6 and 0 uses 3 more: 100 remaining become 97, and the uncertain units fall by 3.
        const int used = outcome->confirmed - before.confirmed;
        // Paper of a print that finished before the count was already gone when somebody counted.
        // It still adds to confirmedConsumed, but must not lower remaining again.
        const bool isCounted = stock.lastCalibratedAt.isValid() && job->finishedAt <= stock.lastCalibratedAt;
        if (stock.remaining && !isCounted) stock.remaining = std::max(0, *stock.remaining - used);
        // The printer's own number is now one that we have reckoned on from. The longer name no
        // longer ends in "hardware", so the suffix is added once.
        if (used > 0 && stock.source.endsWith("hardware")) stock.source += "_estimate";
        stock.printerName = job->submittedProfile->printerName;
        stock.confirmedConsumed += used;
        stock.uncertainUnits = std::max(0, stock.uncertainUnits + outcome->uncertain - before.uncertain);
        outcomes[record] =
            QJsonObject{{"key", outcome->stock}, {"confirmed", outcome->confirmed}, {"uncertain", outcome->uncertain}};
    }
    if (outcomes.isEmpty()) return {};
    QJsonArray stocks;
    for (const auto &[key, stock] : changed)
        stocks << stock.toJson();
    return QJsonObject{{"stocks", stocks}, {"outcomes", outcomes}, {"blockedPrinters", held}};
}

QJsonObject PaperBook::review(const QString &printerId, const QDateTime &now) {
    const QString printer = keyOf(printerId);
    // The null makes apply lift the hold, and the time keeps prints that finished up to now from
    // setting it again.
    return {{"blockedPrinters", QJsonObject{{printer, QJsonValue()}}},
            {"reviewedAt", QJsonObject{{printer, now.toMSecsSinceEpoch()}}}};
}

QJsonObject PaperBook::calibration(PaperStock stock, int remaining, const QDateTime &now) const {
    if (remaining < 0 || stock.printerId.isEmpty() || stock.media.isEmpty()) throw Problem("相纸信息无效");
    // put replaces a stock as a whole, so the totals used so far are carried over; a new count
    // changes only what is left. Source and deviceCounterL are the caller's.
    if (const PaperStock *before = find(stock.printerId, stock.media)) {
        stock.confirmedConsumed = before->confirmedConsumed;
        stock.uncertainUnits = before->uncertainUnits;
        if (stock.printerName.isEmpty()) stock.printerName = before->printerName;
    }
    stock.remaining = remaining;
    stock.lastCalibratedAt = now;
    return {{"stocks", QJsonArray{stock.toJson()}}};
}

QJsonObject PaperBook::addition(PaperStock stock, int added, const QDateTime &now) const {
    if (added < 1) throw Problem("新增耗材数量必须大于 0");
    const PaperStock *before = find(stock.printerId, stock.media);
    // Without a known remaining there is nothing to add to. With 12 left, adding 100 calibrates to
    // 112.
    if (!before || !before->remaining) throw Problem("请先设置当前余量，再登记新增耗材");
    return calibration(std::move(stock), *before->remaining + added, now);
}

void PaperBook::apply(const QJsonObject &change) {
    // Each stock replaces the one with its key; stocks that the change does not name stay.
    for (const QJsonValue &stock : change["stocks"_L1].toArray())
        put(PaperStock::fromJson(stock.toObject()));
    putOutcomes(change["outcomes"_L1].toObject());
    const QJsonObject held = change["blockedPrinters"_L1].toObject(), reviewed = change["reviewedAt"_L1].toObject();
    // A text sets the hold with its reason, anything else lifts it.
    for (auto printer = held.begin(); printer != held.end(); ++printer)
        printer->isString() ? void(held_[printer.key()] = *printer) : held_.remove(printer.key());
    for (auto printer = reviewed.begin(); printer != reviewed.end(); ++printer)
        reviewed_[printer.key()] = *printer;
}

void PaperBook::putOutcomes(const QJsonObject &outcomes) {
    for (auto entry = outcomes.begin(); entry != outcomes.end(); ++entry) {
        const QJsonObject outcome = entry->toObject();
        // Replaces what the record had. These numbers are what booking subtracts next time, so
        // they must arrive together with the stocks reckoned from them.
        outcomes_[entry.key()] = {outcome["key"_L1].toString(), numberIn(outcome, u"confirmed").value_or(0),
                                  numberIn(outcome, u"uncertain").value_or(0)};
    }
}

std::optional<PaperBook> PaperBook::fromJson(const QByteArray &file) {
    const auto object = json::parseObject(file);
    if (!object) return {};
    try {
        PaperBook book;
        // One invalid stock gives up the whole book, so that a half-read one is never returned.
        book.apply(*object);
        return book;
    } catch (const std::exception &) {
        return {};
    }
}

QByteArray PaperBook::toJson() const {
    QJsonArray stocks;
    for (const auto &[key, stock] : stocks_)
        stocks << stock.toJson();
    QJsonObject outcomes;
    for (auto outcome = outcomes_.begin(); outcome != outcomes_.end(); ++outcome)
        outcomes[outcome.key()] =
            QJsonObject{{"key", outcome->stock}, {"confirmed", outcome->confirmed}, {"uncertain", outcome->uncertain}};
    // The names have to match those that apply reads, or that part is lost at the next load. apply
    // does not look at the version.
    return json::compact(QJsonObject{{"version", 1},
                                     {"blockedPrinters", held_},
                                     {"reviewedAt", reviewed_},
                                     {"stocks", stocks},
                                     {"outcomes", outcomes}});
}
