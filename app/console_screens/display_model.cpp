#include "console_screens/display_model.h"

using namespace std::chrono_literals;

DisplayModel::DisplayModel(ScreenLayoutService &layout, PreviewDisplaySettings &preview, const LocaleService &locale,
                           NoticeService &notices)
    : layout_(layout), preview_(preview), locale_(locale), notices_(notices) {
    connect(&layout_, &ScreenLayoutService::changed, this, &DisplayModel::changed);
    connect(&preview_, &PreviewDisplaySettings::changed, this, &DisplayModel::changed);
}

void DisplayModel::choosePortrait(bool portrait) {
    if (portrait == isPortrait()) return;
    async::detach(
        this, saveLayout(portrait ? ScreenLayout::portrait : ScreenLayout::landscape),
        [this](const Problem &) { notices_.show(locale_.text("layout_save_error"), NoticeService::Problem, 4s); });
}

QCoro::Task<> DisplayModel::saveLayout(ScreenLayout layout) {
    const LocaleService &locale = locale_; // the page may be closed when it is saved
    NoticeService &notices = notices_;
    auto saving = layout_.setLayout(layout);
    co_await saving;
    const QString done =
        layout == ScreenLayout::portrait ? locale.text("layout_saved_portrait") : locale.text("layout_saved_landscape");
    notices.show(done, NoticeService::Success, 4s);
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
