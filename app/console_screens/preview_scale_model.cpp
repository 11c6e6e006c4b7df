/*
 * Passes a chosen preview scale on to the display settings and shows a notice if it can't be
 * saved.
 */
#include "console_screens/preview_scale_model.h"

using namespace std::chrono_literals;

PreviewScaleModel::PreviewScaleModel(PreviewDisplaySettings &display, const LocaleService &locale,
                                     NoticeService &notices)
    : display_(display), locale_(locale), notices_(notices) {
    connect(&display_, &PreviewDisplaySettings::changed, this, &PreviewScaleModel::changed);
}

void PreviewScaleModel::choose(int scale) {
    // Success is silent here; whatever the failure was, the operator reads one fixed message for
    // four seconds.
    async::detach(this, display_.setScale(PreviewDisplaySettings::Scale(scale)), [this](const QString &) {
        notices_.show(locale_.text("preview_save_failed", "预览设置未能保存，请重试"), NoticeService::Problem, 4s);
    });
}
