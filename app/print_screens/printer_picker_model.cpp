#include "print_screens/printer_picker_model.h"

#include "printing/test_page.h"

#include <QPointer>

QCoro::Task<std::optional<PrinterProfile>> PrinterPickerModel::ask(QString message) {
    const QPointer self = this;
    QList<PrinterInfo> printers;
    try {
        co_await profiles_.load();
        if (!self) co_return std::nullopt;
        co_await printers_.refresh();
        if (!self) co_return std::nullopt;
        for (const PrinterInfo &printer : printers_.printers())
            if (!printer.isVirtual()) printers << printer;
    } catch (const std::exception &error) {
        if (self) notices_.problem("读取打印机列表失败：" + Problem::of(error).text());
        co_return std::nullopt;
    }
    if (printers.isEmpty()) {
        notices_.problem("未检测到可用打印机，请先在系统设置中连接打印机");
        co_return std::nullopt;
    }
    answer({}); // to whoever asked before
    candidates_.clear();
    for (const PrinterInfo &printer : printers)
        candidates_ << Candidate{printer, profileFor(printer, profiles_.profiles())};
    message_ = message;
    chosen_ = 0;
    answer_ = std::make_unique<QPromise<Answer>>();
    answer_->start();
    const QFuture<Answer> answered = answer_->future();
    emit changed();
    co_return co_await answered;
}

void PrinterPickerModel::answer(const Answer &profile) {
    const auto asked = std::exchange(answer_, nullptr);
    if (!asked) return;
    emit changed();
    asked->addResult(profile);
    asked->finish();
}

QList<PickerEntry> PrinterPickerModel::entries() const {
    QList<PickerEntry> entries;
    for (const auto &[printer, profile] : candidates_)
        entries << PickerEntry{printer.name, printerStatusName(printer.status) +
                                                 (profile.id.isEmpty() ? "" : " · " + profile.displayName)};
    return entries;
}
