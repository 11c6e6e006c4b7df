#include "print_screens/options/print_options_model.h"

#include "printing/printer_choice.h"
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

PrintOptionsModel::PrintOptionsModel(PrinterService &service, PrinterProfileService &profiles, NoticeService &notices,
                                     LatestPrint latestPrint)
    : service_(service), profiles_(profiles), notices_(notices), latestPrint_(std::move(latestPrint)) {
    connect(&service_.printers(), &PrinterList::changed, this, &PrintOptionsModel::keepChoices);
    connect(&profiles_, &PrinterProfileService::changed, this, &PrintOptionsModel::keepChoices);
    keepChoices();
}

// What is gone gives its place to the first one.
void PrintOptionsModel::keepChoices() {
    if (profileIndex() < 0) chooseSuitingProfile();
    if (printerIndex() < 0) {
        const auto profile = profiles_.byId(profileId_);
        setPrinterIndex(profile ? std::max(0, indexOf(profile->printerId)) : 0);
    }
    emit changed();
}

int PrintOptionsModel::indexOf(const QString &printerId) const {
    const QList<PrinterInfo> &printers = service_.printers().printers();
    for (int i = 0; i < printers.size(); ++i)
        if (printers[i].id == printerId) return i;
    return -1;
}

bool PrintOptionsModel::suits(const PrinterProfile &profile) const {
    return printerId_.isEmpty() || profile.printerId.isEmpty() || profile.printerId == printerId_;
}

void PrintOptionsModel::chooseSuitingProfile() {
    const QList<PrinterProfile> &profiles = profiles_.profiles();
    const auto suiting = std::find_if(profiles.begin(), profiles.end(), [this](const auto &one) { return suits(one); });
    profileId_ = suiting == profiles.end() ? QString() : suiting->id;
}

void PrintOptionsModel::setPrinterIndex(int index) {
    printerId_ = service_.printers().printers().value(index).id;
    const auto profile = profiles_.byId(profileId_);
    if (!profile || !suits(*profile)) chooseSuitingProfile();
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
    const PrinterProfile profile = profiles_.profiles().value(index);
    profileId_ = profile.id;
    if (indexOf(profile.printerId) >= 0) printerId_ = profile.printerId;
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

void PrintOptionsModel::printNow() {
    if (submitting_) return;
    const int chosen = printerIndex();
    if (chosen < 0) return notices_.info("请先选择打印机");
    const PrinterInfo printer = service_.printers().printers()[chosen];
    PrinterProfile profile = profiles_.byId(profileId_).value_or(profileFor(printer, profiles_.profiles()));
    if (profile.printerId.isEmpty()) {
        profile.printerId = printer.id;
        profile.printerName = printer.name;
    }
    if (!profile.hasRealPrinter())
        return notices_.info("该打印配置指向虚拟打印机（只保存文件、不出纸），请改选真实打印机后再打印");
    async::detach(this, print(profile), [](const Problem &) {});
}

QCoro::Task<> PrintOptionsModel::print(PrinterProfile profile) {
    const QPointer self = this;
    PrinterService &service = service_;
    NoticeService &notices = notices_;
    submitting_ = true;
    emit changed();
    try {
        PrintRequest request;
        request.profiles = {profile};
        request.templateName = "Untitled";
        auto colouring = latestPrint_();
        request.image = co_await colouring;
        auto printing = printAndWait(service, request);
        notices.success("打印任务已提交: " + co_await printing);
    } catch (const std::exception &error) {
        const Problem problem = Problem::of(error);
        if (problem.code() == "no_print")
            notices.info("当前没有可打印的照片");
        else
            notices.problem("打印失败: " + problem.text());
    }
    if (!self) co_return;
    submitting_ = false;
    emit changed();
}
