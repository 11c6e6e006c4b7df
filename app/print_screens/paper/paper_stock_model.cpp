#include "print_screens/paper/paper_stock_model.h"

#include <QRegularExpression>

namespace {

bool isModel(const QString &printer, const char *pattern) {
    return QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption).match(printer).hasMatch();
}

// The rolls that a printer takes.
QStringList rollsOf(const QString &printer) {
    if (isModel(printer, R"((^|[^a-z0-9])(?:dnp[\s_-]*)?qw[\s_-]*410($|[^a-z0-9]))")) return {"4x6", "4.5x6", "4.5x8"};
    QStringList rolls{"4x6", "2x6", "Postcard", "5x7", "6x8", "5x5", "8x10", "A4"};
    if (isModel(printer, R"((^|[^a-z0-9])(?:dnp[\s_-]*)?(?:ds[\s_-]*)?rx[\s_-]*1($|[^a-z0-9]))")) rolls << "3.5x5";
    return rolls;
}

QString sourceName(const PaperStock &stock) {
    if (stock.source == "hardware") return "设备读取（" + QString(stock.media).replace('x', "×") + " 媒体计数）";
    return stock.source == "hardware_estimate" ? "设备读数后按任务估算" : "人工校准后按任务估算";
}

} // namespace

PaperStockModel::PaperStockModel(PaperLedger &ledger, NoticeService &notices, QString printerId, QString printerName)
    : ledger_(ledger), notices_(notices), printerId_(std::move(printerId)), printerName_(std::move(printerName)),
      chosen_("4x6") {
    connect(&ledger_, &PaperLedger::changed, this, &PaperStockModel::changed);
    async::detach(this, ledger_.load(), [](const Problem &) {}); // the card says it
}

PaperStock PaperStockModel::stock() const {
    const PaperStock *known = ledger_.book().find(printerId_, chosen_);
    return known ? *known : PaperStock{.printerId = printerId_, .media = chosen_, .printerName = printerName_};
}

QStringList PaperStockModel::media() const {
    QStringList media = rollsOf(printerId_ + " " + printerName_);
    for (const auto &[key, stock] : ledger_.book().stocks())
        if (stock.printerId.trimmed().toLower() == printerId_.toLower() && !media.contains(stock.media))
            media << stock.media;
    return media;
}

QString PaperStockModel::source() const {
    const PaperStock known = stock();
    if (!known.remaining) return "未设置实际余量；校准后按已确认出纸估算。";
    const QString time =
        known.lastCalibratedAt.isValid() ? known.lastCalibratedAt.toLocalTime().toString("M/d HH:mm") : "未校准";
    return "来源：" + sourceName(known) + " · 最近校准 " + time;
}

bool PaperStockModel::canAdd() {
    if (stock().remaining) return true;
    notices_.info("请先校准当前余量，再登记新增相纸");
    return false;
}

void PaperStockModel::calibrate(int sheets) {
    const PaperStock paper{.printerId = printerId_, .media = chosen_, .printerName = printerName_};
    async::detach(this, save(ledger_.calibrate(paper, sheets), "已校准相纸余量"), [](const Problem &) {});
}

void PaperStockModel::add(int sheets) {
    const PaperStock paper{.printerId = printerId_, .media = chosen_, .printerName = printerName_};
    async::detach(this, save(ledger_.add(paper, sheets), "已登记新增相纸"), [](const Problem &) {});
}

QCoro::Task<> PaperStockModel::save(QCoro::Task<> saving, QString done) {
    NoticeService &notices = notices_;
    try {
        co_await saving;
        notices.success(done);
    } catch (const std::exception &error) {
        notices.problem("相纸记录保存失败：" + Problem::of(error).text());
    }
}
