/*
 * Checks a typed number of seconds and writes it with its switch to the configuration. save()
 * validates and sets saving_, saveNow() waits for the write, and tell() reports each outcome,
 * refused input included.
 */
#include "console_screens/flow_timing_model.h"

#include <QPointer>

FlowTimingModel::FlowTimingModel(AppConfig &config, const LocaleService &locale, NoticeService &notices)
    : config_(config), locale_(locale), notices_(notices) {
    connect(&config_, &AppConfig::changed, this, &FlowTimingModel::changed);
}

void FlowTimingModel::save(Step step, bool enabled, const QString &seconds) {
    if (saving_) return;
    bool isNumber = false;
    const int typed = seconds.trimmed().toInt(&isNumber);
    // Text such as " 45 " passes as 45, while "0", "601" and "2.5" are refused. The check holds
    // even when enabled is false.
    if (!isNumber || typed < 1 || typed > 600) return tell("flow_seconds_error", NoticeService::Problem);
    saving_ = true;
    emit changed();
    async::detach(this, saveNow(step, enabled, typed), [this](const Problem &) {
        saving_ = false;
        tell("flow_save_failed", NoticeService::Problem);
    });
}

QCoro::Task<> FlowTimingModel::saveNow(Step step, bool enabled, qint64 seconds) {
    // Made before the wait, while the model still exists. Afterwards members may be touched only
    // if self is not null.
    const QPointer self = this;
    auto saving = config_.change([=](Settings &settings) {
        (step == Review ? settings.reviewAutoAdvance : settings.composeAutoReturn) = enabled;
        (step == Review ? settings.reviewAutoAdvanceSeconds : settings.composeAutoReturnSeconds) = seconds;
    });
    const bool saved = co_await saving;
    if (!self) co_return;
    // Has to precede tell(), which emits changed() for it.
    saving_ = false;
    if (saved)
        tell("flow_saved", NoticeService::Success);
    else
        tell("flow_save_failed", NoticeService::Problem);
}

void FlowTimingModel::tell(const QString &key, NoticeService::Tone tone) {
    emit changed();
    notices_.show(locale_.text(key), tone, std::chrono::seconds(4));
}
