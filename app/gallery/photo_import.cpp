/*
 * Stores the sheets of an import in their event one by one, prints them from there if copies are
 * wished, and sums up the result in a message at the end. import() counts the sheets and queues
 * run(), which gathers an Outcome for tellEnd(). The counters done_ and total_ are shared by the
 * queued orders, so the progress covers them together.
 */
#include "gallery/photo_import.h"

using namespace std::chrono_literals;

// For callers that don't wait: what escapes the import is logged, while failures of single sheets
// are caught in run() and told to the operator.
void PhotoImport::start(ImportOrder order, NoticeService::Answer answer) {
    async::detach(this, import(order, answer),
                  [](const Problem &problem) { qWarning().noquote() << "[导入]" << problem.logged(); });
}

QCoro::Task<> PhotoImport::import(ImportOrder order, NoticeService::Answer answer) {
    // Counted before its turn comes: 3 sheets queued behind an order of 5 make the total 8 at
    // once.
    total_ += int(order.sheets.size());
    emit changed();
    const auto inTurn = [this, order, answer] { return run(order, answer); };
    auto importing = runs_.run(inTurn);
    co_await importing;
}

// The order comes by value, so the temporary folder with its prints lives at least as long as this
// runs, and the event filled in below concerns this copy alone.
QCoro::Task<> PhotoImport::run(ImportOrder order, NoticeService::Answer answer) {
    Outcome outcome;
    for (const ImportSheet &sheet : order.sheets) {
        // Still empty when an error is caught, it tells that storing failed; otherwise the print
        // is in the event and the printing failed.
        QString path;
        try {
            // Asked until it succeeds once; the sheets after that go into the same event.
            if (order.eventId.isEmpty()) {
                auto finding = archive_.eventOfToday();
                const EventManifest today = co_await finding;
                order.eventId = today.eventId;
            }
            const QJsonObject design = withPlacement(order.design, {sheet.framings, order.layer});
            const ImportArchive::Import import{order.eventId, sheet.print, sheet.photos, order.templateId,
                                               sheet.frames,  sheet.key,   order.marks,  design};
            auto storing = archive_.store(import);
            path = co_await storing;
            ++outcome.stored;
            if (order.copies > 0) {
                // Prints the stored file, not the one in the temporary folder.
                const GalleryPrinting::Order prints{path,         order.eventId,    order.templateId, order.printers,
                                                    order.copies, "导入照片待打印", "import"};
                auto submitting = printing_.submit(prints, answer);
                const GalleryPrinting::Ordered ordered = co_await submitting;
                // Relies on the order of the enum's values, as does the comparison with Yes in
                // tellEnd(); rearranging them would change the message.
                outcome.printing = std::max(outcome.printing, ordered);
                // Counts sheets, not copies: 2 sheets with 3 copies each make 2.
                ++outcome.printed;
            }
        } catch (const std::exception &error) {
            qWarning().noquote() << (path.isEmpty() ? "[导入] ⚠️ 写入拍摄记录失败:"
                                                    : "[导入] ⚠️ 打印失败:")
                                 << error.what();
            (path.isEmpty() ? outcome.problem : outcome.printProblem) = Problem::of(error).text();
        }
        // A failed sheet counts too, or the progress would not reach its total.
        ++done_;
        emit changed();
    }
    // Reset only when no other order waits: after 5 of 8 the counters go on.
    if (done_ == total_) done_ = total_ = 0;
    emit changed();

    tellEnd(order, outcome, answer);
}

// Shows one message, chosen by urgency: sheets not stored, then trouble with printing, then the
// order's own word, then the usual one.
void PhotoImport::tellEnd(const ImportOrder &order, const Outcome &outcome, const NoticeService::Answer &answer) {
    const PrintDesk &desk = printing_.desk();
    const int wished = int(order.sheets.size());
    QVariantMap values{{"done", outcome.stored}, {"total", wished}, {"name", order.subject}, {"copies", order.copies}};
    if (outcome.stored < wished) {
        // Each failure overwrites the one before, so the reason given is that of the last.
        values["reason"] = outcome.problem;
        QString text = desk.text("import_unfinished", values);
        if (!outcome.printProblem.isEmpty()) // of one that is stored
            text += "\n" + desk.text("gallery_not_printed", {{"reason", outcome.printProblem}});
        return answer.show(text, NoticeService::Problem, 15s);
    }
    if (!outcome.printProblem.isEmpty()) {
        if (outcome.printed == 0) return printing_.tellFailure(outcome.printProblem, answer);
        values["done"] = outcome.printed;
        values["reason"] = outcome.printProblem;
        return answer.show(desk.text("import_partly_printed", values), NoticeService::Problem, 15s);
    }
    if (!order.doneKey.isEmpty()) return answer.success(desk.text(order.doneKey));
    if (!order.printers.isEmpty()) values["printer"] = printing_.printerOf(order.printers);
    const bool isWaiting = outcome.printing > GalleryPrinting::Ordered::Yes;
    const QString what = order.copies == 0                                          ? "import_done"
                         : outcome.printing == GalleryPrinting::Ordered::NeedsStaff ? "import_staff"
                         : isWaiting                                                ? "import_held"
                                                                                    : "import_printed";
    // Three sheets printed without waiting give "import_printed_many" for 6 seconds; a single one
    // without printing gives "import_done" for 3.
    answer.show(desk.text(wished > 1 ? what + "_many" : what, values),
                isWaiting ? NoticeService::Info : NoticeService::Success, order.copies > 0 ? 6s : 3s);
}
