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
    int stored = 0;
    QString problem;
    for (const ImportSheet &sheet : order.sheets) {
        try {
            const ImportArchive::Import import{order.eventId, sheet.print, sheet.photos, order.templateId};
            auto storing = archive_.store(import);
            const QString path = co_await storing;
            bool isOrdered = true;
            if (order.copies > 0) {
                const GalleryPrinting::Order prints{path,         order.eventId,    order.templateId, order.printers,
                                                    order.copies, "导入照片待打印", "import"};
                auto printing = printing_.print(prints);
                isOrdered = co_await printing;
            }
            stored += isOrdered;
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
    if (stored < wished)
        notices_.show("导入未完成，成功 " + count + " 组" + reason, NoticeService::Problem, 15s);
    else if (order.copies > 0)
        notices_.success("导入并打印完成：" + count + " 组");
    else if (wished == 1)
        notices_.success("已导入相册：" + order.title + "（未打印）");
    else
        notices_.success("已导入相册 " + count + " 组（未打印）");
}
