#include "print_screens/binding/template_test_print_model.h"

#include "base/files.h"
#include "base/worker.h"

#include <QPointer>
#include <QUrl>

namespace {

QString lengths(const QSizeF &size) {
    return QString("%1 × %2 mm").arg(size.width(), 0, 'f', 1).arg(size.height(), 0, 'f', 1);
}

QString orientationName(int orientation) {
    return orientation == 4 ? "横向" : orientation == 5 ? "反向横向" : orientation == 6 ? "反向纵向" : "纵向";
}

} // namespace

TemplateTestPrintModel::TemplateTestPrintModel(PrinterService &service, PrinterProfileService &profiles,
                                               Template design, QString picture)
    : service_(service), profiles_(profiles), design_(std::move(design)), file_(std::move(picture)),
      picture_(QUrl::fromLocalFile(file_)), sizeMm_(design_.sizeMm) {
    connect(&service_.printers(), &PrinterList::changed, this, &TemplateTestPrintModel::changed);
}

QCoro::Task<> TemplateTestPrintModel::load() {
    auto routing = profiles_.routeProfiles(design_.id, design_.boundProfileIds, design_.sizeMm / 25.4);
    bound_ = co_await routing;
    emit changed();
}

QStringList TemplateTestPrintModel::printers() const {
    QStringList names;
    for (const PrinterProfile &profile : bound_)
        names << profile.displayName + (isReady(profile) ? "" : " · 待连接/就绪");
    return names;
}

bool TemplateTestPrintModel::isReady(const PrinterProfile &profile) const {
    for (const PrinterInfo &printer : service_.printers().printers())
        if (printerKey(printer.id) == printerKey(profile.printerId)) return printer.canPrint();
    return false;
}

QString TemplateTestPrintModel::details() const {
    if (bound_.isEmpty()) return {};
    const PrinterProfile &chosen = profile();
    QString details = QString("%1 · %2 · 缩放 %3%\n边距 上%4 下%5 左%6 右%7 mm")
                          .arg(chosen.printerName, chosen.paperSize)
                          .arg(chosen.scalePercent)
                          .arg(chosen.marginTop)
                          .arg(chosen.marginBottom)
                          .arg(chosen.marginLeft)
                          .arg(chosen.marginRight);
    if (const auto paper = chosen.paperOfDriver())
        details +=
            "\n驱动纸张：" + lengths({paper->widthMm, paper->heightMm}) + " · " + orientationName(paper->orientation);
    return details;
}

void TemplateTestPrintModel::print() {
    if (bound_.isEmpty() || std::exchange(confirmed_, true)) return;
    async::detach(this, printNow(),
                  [this](const Problem &problem) { emit ended("模板测试未提交：" + problem.text(), false); });
}

QCoro::Task<> TemplateTestPrintModel::printNow() {
    const QPointer self = this;
    const PrinterProfile chosen = profile();
    const QString file = file_;
    const auto read = [file] { return readFile(file); };
    PrintRequest request;
    request.image = co_await async::inWorker(read);
    if (!self) co_return;
    if (request.image.isEmpty()) throw Problem("模板测试图为空");
    auto routing = profiles_.routeProfiles(design_.id, design_.boundProfileIds,
                                           design_.sizeMm / 25.4); // it may have changed meanwhile
    const QList<PrinterProfile> bound = co_await routing;
    if (!self) co_return;
    const bool isBound = std::any_of(bound.begin(), bound.end(), [&](const PrinterProfile &profile) {
        return profile.id == chosen.id && profile.printerId == chosen.printerId;
    });
    if (!isBound) throw Problem("打印绑定已改变，请重新测试");
    if (!chosen.hasRealPrinter()) throw Problem("请选择实体打印机的打印配置");
    request.profiles = {chosen};
    request.profiles.first().copies = 1;
    request.templateName = "模板测试 · " + design_.name;
    request.twoStrips = design_.twoStrips;
    request.sessionRef = testPageRef;
    auto submitting = service_.submitPrint(request);
    const SubmissionReceipt receipt = co_await submitting;
    if (self)
        emit ended("1 份模板测试已加入打印队列；未连接时在待打印中等待：" + chosen.displayName + "（" + receipt.jobId +
                       "）",
                   true);
}
