#include "print_screens/options/print_options_model.h"

#include "printing/test_page.h"
#include "printing/test_prints.h"

#include <QPointer>

namespace {

PrinterRow::Condition conditionOf(PrinterStatus status) {
    switch (status) {
    case PrinterStatus::Ready:
        return PrinterRow::Ready;
    case PrinterStatus::Printing:
        return PrinterRow::Busy;
    case PrinterStatus::Offline:
    case PrinterStatus::Error:
        return PrinterRow::Failing;
    default:
        return PrinterRow::Resting;
    }
}

QString kindOf(const PrinterInfo &printer) {
    if (printer.isVirtual()) return "仅保存到本地";
    QStringList kind{printer.manufacturer, printerTypeName(printer.type)};
    if (!printer.location.isEmpty()) kind << printer.location;
    return kind.join(" · ");
}

} // namespace

QList<PrinterRow> printerRows(const QList<PrinterInfo> &printers) {
    QList<PrinterRow> rows;
    for (const PrinterInfo &printer : printers) {
        PrinterRow row;
        row.name = printer.name;
        row.kind = kindOf(printer);
        row.status = printerStatusName(printer.status);
        row.condition = conditionOf(printer.status);
        rows << row;
    }
    return rows;
}

PrintOptionsModel::PrintOptionsModel(PrinterService &service, PrinterProfileService &profiles, NoticeService &notices)
    : service_(service), profiles_(profiles), notices_(notices) {
    connect(&service_.printers(), &PrinterList::changed, this, &PrintOptionsModel::keepChoices);
    connect(&profiles_, &PrinterProfileService::changed, this, &PrintOptionsModel::keepChoices);
    keepChoices();
}

// What is gone gives its place to the first one.
void PrintOptionsModel::keepChoices() {
    if (printerIndex() < 0) setPrinterIndex(0);
    if (profileIndex() < 0) profileId_ = profiles_.profiles().value(0).id;
    emit changed();
}

int PrintOptionsModel::printerIndex() const {
    const QList<PrinterInfo> &printers = service_.printers().printers();
    for (int i = 0; i < printers.size(); ++i)
        if (printers[i].id == printerId_) return i;
    return -1;
}

void PrintOptionsModel::setPrinterIndex(int index) {
    printerId_ = service_.printers().printers().value(index).id;
    emit changed();
}

QStringList PrintOptionsModel::profiles() const {
    QStringList names;
    for (const PrinterProfile &profile : profiles_.profiles())
        names << profile.displayName + " · " + profile.paperSize + " → " + profile.printerName;
    return names;
}

int PrintOptionsModel::profileIndex() const {
    for (int i = 0; i < profiles_.profiles().size(); ++i)
        if (profiles_.profiles()[i].id == profileId_) return i;
    return -1;
}

void PrintOptionsModel::setProfileIndex(int index) {
    profileId_ = profiles_.profiles().value(index).id;
    emit changed();
}

void PrintOptionsModel::printTestPage() {
    if (testing_) return;
    const int chosen = printerIndex();
    if (chosen < 0) return notices_.info("请先选择打印机");
    async::detach(this, test(service_.printers().printers()[chosen]), [](const Problem &) {});
}

QCoro::Task<> PrintOptionsModel::test(PrinterInfo printer) {
    const QPointer self = this;
    NoticeService &notices = notices_;
    testing_ = true;
    emit changed();
    notices.info("正在生成测试页并提交（" + printer.name + "）…");
    try {
        auto printing = printPrinterTestPage(service_, printer, copies_, paperSize_);
        const QString job = co_await printing;
        notices.success(printer.isVirtual()
                            ? "模拟打印完成（虚拟打印机）: " + job + " → 文件已保存到 prints/ 目录"
                            : "测试页已送到系统打印队列: " + job + " → 请检查「" + printer.name + "」是否出纸");
    } catch (const std::exception &error) {
        notices.problem("测试页打印失败: " + Problem::of(error).text());
    }
    if (!self) co_return;
    testing_ = false;
    emit changed();
}
