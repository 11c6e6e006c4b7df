#include "console_screens/display_model.h"

using namespace std::chrono_literals;

DisplayModel::DisplayModel(PreviewDisplaySettings &preview, const LocaleService &locale, NoticeService &notices)
    : preview_(preview), locale_(locale), notices_(notices) {
    connect(&preview_, &PreviewDisplaySettings::changed, this, &DisplayModel::changed);
}

void DisplayModel::choosePreviewScale(int scale) {
    async::detach(this, preview_.setScale(PreviewDisplaySettings::Scale(scale)),
                  [this](const Problem &) { showPreviewProblem(); });
}

void DisplayModel::choosePreviewRotation(int rotation) {
    async::detach(this, preview_.setRotation(PreviewDisplaySettings::Rotation(rotation)),
                  [this](const Problem &) { showPreviewProblem(); });
}

void DisplayModel::showPreviewProblem() {
    notices_.show(locale_.text("preview_save_failed"), NoticeService::Problem, 4s);
}
