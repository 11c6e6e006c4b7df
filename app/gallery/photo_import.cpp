#include "gallery/photo_import.h"

using namespace std::chrono_literals;

void PhotoImport::start(ImportOrder order) {
    total_ += int(order.sheets.size());
    emit changed();
    const auto inTurn = [this, order] { return run(order); };
    async::detach(this, runs_.run(inTurn),
                  [](const Problem &problem) { qWarning().noquote() << "[导入]" << problem.logged(); });
}

QCoro::Task<> PhotoImport::run(ImportOrder order) {
    using Ordered = GalleryPrinting::Ordered;
    int stored = 0;
    bool isWaiting = false;
    QString problem;
    for (const ImportSheet &sheet : order.sheets) {
        try {
            const ImportArchive::Import import{order.eventId, sheet.print, sheet.photos, order.templateId};
            auto storing = archive_.store(import);
            const QString path = co_await storing;
            Ordered ordered = Ordered::Yes;
            if (order.copies > 0) {
                const GalleryPrinting::Order prints{path,         order.eventId,    order.templateId, order.printers,
                                                    order.copies, "导入照片待打印", "import"};
                auto printing = printing_.print(prints);
                ordered = co_await printing;
            }
            stored += ordered != Ordered::No;
            isWaiting |= ordered == Ordered::Waiting;
        } catch (const std::exception &error) {
            qWarning().noquote() << "[导入] ⚠️ 写入拍摄记录失败:" << error.what();
            problem = Problem::of(error).text();
        }
        ++done_;
        emit changed();
    }
    if (done_ == total_) done_ = total_ = 0;
    emit changed();

    const int wished = int(order.sheets.size());
    const QString count = QStringLiteral("%1 / %2").arg(stored).arg(wished);
    const QString reason = problem.isEmpty() ? QString() : "：" + problem;
    const QString printed = wished > 1 ? "批量导入完成：成功 " + count + " 组"
                                       : QStringLiteral("已提交打印：%1 ×%2 → %3")
                                             .arg(order.subject, QString::number(order.copies),
                                                  order.copies > 0 ? order.printers.first().displayName : QString());
    if (stored < wished)
        notices_.show("导入未完成，成功 " + count + " 组" + reason, NoticeService::Problem, 15s);
    else if (order.copies > 0)
        notices_.show(printed + (isWaiting ? "，打印机就绪后自动打印" : ""),
                      isWaiting ? NoticeService::Info : NoticeService::Success, 6s);
    else if (wished == 1)
        notices_.success("已导入相册：" + order.subject + "（未打印）");
    else
        notices_.success("已导入相册 " + count + " 组（未打印）");
}
