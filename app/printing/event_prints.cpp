#include "printing/event_prints.h"

QCoro::Task<> cancelWaitingPrints(PrinterService &service, QString eventId) {
    const PrintHistory &history = service.history().history();
    const auto records = history.of(PrintHistory::Subject::Event, eventId); // the last to print comes first
    for (const PrintJobRef &record : records) {
        const QString key = recordKey(*record);
        const bool isWaiting = service.waiting().contains(key) || service.obstacleOf(key) != Obstacle::None;
        if (!isWaiting || history.byKey(key)->isOver()) continue;
        try {
            co_await service.cancelJob(key);
        } catch (const std::exception &error) {
            qWarning().noquote() << "[PrinterService] 活动已删除，任务未能取消" << record->id + ":"
                                 << Problem::of(error).logged();
        }
    }
}
