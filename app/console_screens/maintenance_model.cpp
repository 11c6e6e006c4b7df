/*
 * Runs the factory reset once at a time and shows a notice at its end.
 */
#include "console_screens/maintenance_model.h"

#include <QPointer>

void MaintenanceModel::reset() {
    // Sets the flag and asks for its old value in one go, so a second press during a reset does
    // nothing.
    if (std::exchange(resetting_, true)) return;
    emit changed();
    async::detach(this, resetNow(), [this](const Problem &problem) {
        qWarning().noquote() << "[设置] 恢复出厂设置未完成:" << problem.logged();
        end("reset_incomplete", NoticeService::Problem);
    });
}

QCoro::Task<> MaintenanceModel::resetNow() {
    const QPointer self = this;
    auto resetting = factoryReset_.run();
    co_await resetting;
    // Reached only if the reset threw nothing. An exception goes to the handler in reset(), which
    // ends with the other notice.
    if (self) end("reset_done", NoticeService::Success);
}

void MaintenanceModel::end(const QString &noticeKey, NoticeService::Tone tone) {
    resetting_ = false;
    emit changed();
    notices_.show(locale_.text(noticeKey), tone, std::chrono::seconds(4));
}
