/*
 * Hands a chosen scale or rotation to the preview settings and shows a notice if saving fails.
 * Success needs no code of its own, as the settings' changed signal is passed on to QML.
 */
#include "console_screens/display_model.h"

using namespace std::chrono_literals;

DisplayModel::DisplayModel(PreviewDisplaySettings &preview, const LocaleService &locale, NoticeService &notices)
    : preview_(preview), locale_(locale), notices_(notices) {
    connect(&preview_, &PreviewDisplaySettings::changed, this, &DisplayModel::changed);
}

void DisplayModel::choosePreviewScale(int scale) {
    // The answer is taken from the notices when the choice is made and carried along in the
    // handler, not fetched once the failure is known.
    async::detach(this, preview_.setScale(PreviewDisplaySettings::Scale(scale)),
                  [this, answer = notices_.answer()](const Problem &) { tellUnsaved(answer); });
}

void DisplayModel::choosePreviewRotation(int rotation) {
    async::detach(this, preview_.setRotation(PreviewDisplaySettings::Rotation(rotation)),
                  [this, answer = notices_.answer()](const Problem &) { tellUnsaved(answer); });
}

void DisplayModel::tellUnsaved(const NoticeService::Answer &answer) const {
    answer.show(locale_.text("preview_save_failed"), NoticeService::Problem, 4s);
}
