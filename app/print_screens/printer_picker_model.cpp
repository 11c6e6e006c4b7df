/*
 * Lets a coroutine wait until the operator picks a printer. ask() loads the profiles, refreshes
 * the printer list, pairs the real printers with their profiles and then waits on a future;
 * answer() fulfils it, be it from a choice, a cancel, a newer question or the destructor.
 */
#include "print_screens/printer_picker_model.h"

#include <QPointer>

QCoro::Task<std::optional<PrinterProfile>> PrinterPickerModel::ask(QString message) {
    const QPointer self = this;
    const NoticeService::Answer reply = desk_.notices.answer();
    QList<PrinterInfo> printers;
    try {
        co_await desk_.profiles.load();
        if (!self) co_return std::nullopt;
        co_await desk_.service.printers().refresh();
        if (!self) co_return std::nullopt;
        for (const PrinterInfo &printer : desk_.service.printers().printers())
            if (!printer.isVirtual()) printers << printer;
    } catch (const std::exception &error) {
        if (self) reply.problem(desk_.text("printer_picker_unread", {{"reason", Problem::of(error).text()}}));
        co_return std::nullopt;
    }
    if (printers.isEmpty()) {
        reply.problem(desk_.text("printer_picker_none"));
        co_return std::nullopt;
    }
    // The earlier question ends without a choice before its candidates are replaced.
    answer({}); // to whoever asked before
    candidates_.clear();
    for (const PrinterInfo &printer : printers)
        candidates_ << Candidate{printer, profileFor(printer, printers, desk_.profiles.profiles())};
    message_ = message;
    chosen_ = 0;
    answer_ = std::make_unique<QPromise<Answer>>();
    answer_->start();
    // Held in the coroutine itself, since answer() takes the promise out of the model.
    const QFuture<Answer> answered = answer_->future();
    emit changed();
    co_return co_await answered;
}

void PrinterPickerModel::answer(const Answer &profile) {
    // Emptied first, so isAsking() is already false when changed() is heard and a second answer
    // finds nothing to do.
    const auto asked = std::exchange(answer_, nullptr);
    if (!asked) return;
    emit changed();
    asked->addResult(profile);
    asked->finish();
}

QList<PickerEntry> PrinterPickerModel::entries() const {
    QList<PickerEntry> entries;
    // In the order of candidates_, so chosen_ is an index into both.
    for (const auto &[printer, profile] : candidates_)
        entries << PickerEntry{printer.name, printerStatusName(printer.status) +
                                                 (profile.id.isEmpty() ? "" : " · " + profile.displayName)};
    return entries;
}
