/*
 * Saves a chosen language, shows a notice of the outcome and names the language on display.
 * choose() filters out needless calls, save() does the waiting and handles its own errors.
 */
#include "console_screens/language_model.h"

#include <QPointer>

using namespace std::chrono_literals;

LanguageModel::LanguageModel(LocaleService &locale, NoticeService &notices) : locale_(locale), notices_(notices) {
    connect(&locale_, &LocaleService::changed, this, &LanguageModel::changed);
}

QString LanguageModel::shownLanguage() const {
    const QString locale = locale_.displayLocale();
    // Any locale other than the two named ones is shown as Simplified Chinese.
    return locale == "en-US" ? "English" : locale == "zh-TW" ? "繁體中文" : "简体中文";
}

void LanguageModel::choose(const QString &preference) {
    if (saving_ || preference == locale_.preference()) return;
    async::detach(this, save(preference), [](const Problem &) {});
}

// The preference is taken by value, because the caller's string may be gone before the wait ends.
QCoro::Task<> LanguageModel::save(QString preference) {
    const QPointer<LanguageModel> self = this;
    saving_ = true;
    emit changed();
    bool saved = true;
    // Caught here so that a failure also passes through the reset of saving_ below. The handler in
    // choose() therefore has nothing to report.
    try {
        co_await locale_.choose(preference);
    } catch (const std::exception &error) {
        qWarning().noquote() << "[语言]" << error.what();
        saved = false;
    }
    if (!self) co_return;
    saving_ = false;
    emit changed();
    if (saved)
        notices_.show(locale_.text("language_updated"), NoticeService::Success, 4s);
    else
        notices_.show(locale_.text("language_save_error"), NoticeService::Problem, 4s);
}
