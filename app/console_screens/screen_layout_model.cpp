/*
 * Saves the orientation that was chosen on the page and tells how it went. save() raises the flag,
 * saveNow() waits for the layout service, and end() lowers the flag after success and failure
 * alike.
 */
#include "console_screens/screen_layout_model.h"

#include "platform/app_paths/app_paths.h"

#include <QPointer>

using namespace std::chrono_literals;

ScreenLayoutModel::ScreenLayoutModel(ScreenLayoutService &layout, const LocaleService &locale, NoticeService &notices,
                                     Navigator &navigator)
    : layout_(layout), locale_(locale), notices_(notices), navigator_(navigator), portrait_(isCurrentPortrait()) {
    connect(&layout_, &ScreenLayoutService::changed, this, &ScreenLayoutModel::changed);
}

QUrl ScreenLayoutModel::sample() const { return QUrl::fromLocalFile(AppPaths::shipped("assets/ai_styles/none.jpg")); }

void ScreenLayoutModel::save() {
    // exchange() gives back the old value, so a second press during a save does nothing.
    if (std::exchange(saving_, true)) return;
    emit changed();
    async::detach(this, saveNow(), [this](const Problem &) { end("layout_save_error", NoticeService::Problem); });
}

QCoro::Task<> ScreenLayoutModel::saveNow() {
    const QPointer self = this;
    // Copied, since the page can change portrait_ during the wait, and the notice must name what
    // was saved.
    const bool portrait = portrait_;
    auto saving = layout_.setLayout(portrait ? ScreenLayout::portrait : ScreenLayout::landscape);
    co_await saving;
    if (self) end(portrait ? "layout_saved_portrait" : "layout_saved_landscape", NoticeService::Success);
}

void ScreenLayoutModel::end(const QString &noticeKey, NoticeService::Tone tone) {
    saving_ = false;
    emit changed();
    notices_.show(locale_.text(noticeKey), tone, 4s);
}
