/*
 * Registers the support page and hands its model a callback, so diagnostics and log are gathered
 * when the model calls it, not when the page opens.
 */
#include "shell/application/support.h"

#include "cloud/feedback/diagnostics.h"
#include "cloud/feedback/feedback_model.h"
#include "core/log_report.h"

// The coroutine's frame keeps just these pointers, so the three rooms must outlive a report still
// being gathered.
static QCoro::Task<QString> gatherLogs(Core *core, AccountRoom *account, BeautyRoom *beauty) {
    // Awaited first, so that both latest() values below are read after the wait.
    const bool retouches = co_await beauty->service.isReady();
    const RetouchState retouching{retouches, beauty->live.latest(), beauty->service.latest()};
    const QString diagnostics = diagnosticsOf(core->config.settings(), retouching, account->api.machineId());
    auto building = buildLogReport(core->log, diagnostics);
    co_return co_await building;
}

SupportRoom::SupportRoom(Core &core, AccountRoom &account, BeautyRoom &beauty) {
    core.routes.setPage("/support", "Cloud/feedback/FeedbackPage", [&](PageHandle &) {
        return std::make_unique<FeedbackModel>(account.account, account.api, core.locale, core.navigator,
                                               [&] { return gatherLogs(&core, &account, &beauty); });
    });
}
