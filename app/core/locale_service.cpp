/*
 * Turns a stored or chosen preference into one of three languages and loads its texts. load() and
 * choose() set the two fields behind displayLocale(), then show() reads the tables in a worker and
 * emits changed() once they are in place.
 */
#include "core/locale_service.h"

#include "base/worker.h"

#include <QLocale>
#include <QRegularExpression>

// "zh-Hant-HK" splits into zh, hant and hk and gives zh-TW; "en_GB" gives en-US. Other languages,
// and an empty tag, end at zh-CN.
QString displayLocaleFor(const QString &tag) {
    static const QRegularExpression separator("[-_]");
    const QStringList parts = tag.toLower().split(separator);
    if (parts.first() == "en") return "en-US";
    if (parts.first() != "zh") return "zh-CN";
    for (const char *traditional : {"hant", "tw", "hk", "mo"})
        if (parts.contains(traditional)) return "zh-TW";
    return "zh-CN";
}

QStringList fontsFor(const QString &displayLocale) {
    return {"Noto Sans", displayLocale == "zh-TW" ? "Noto Sans CJK TC" : "Noto Sans CJK SC"};
}

QCoro::Task<> LocaleService::load() {
    QString stored = "zh-CN";
    try {
        co_await store_.load();
        stored = store_.readText("app_locale").value_or(stored);
    } catch (const std::exception &error) {
        qWarning().noquote() << "[语言]" << error.what();
    }
    // Anything that doesn't look like a tag falls back to zh-CN. So does "system", whose language
    // displayLocale() asks for anew each time.
    static const QRegularExpression tag("^(zh|en)([-_][A-Za-z]{2,4}){0,2}$");
    followsSystem_ = stored == "system";
    chosen_ = tag.match(stored).hasMatch() ? displayLocaleFor(stored) : "zh-CN";
    co_await show();
}

QCoro::Task<> LocaleService::choose(QString preference) {
    const bool followsSystem = preference == "system";
    const QString chosen = followsSystem ? "zh-CN" : displayLocaleFor(preference);
    auto saving = store_.writeText("app_locale", followsSystem ? preference : chosen);
    const bool saved = co_await saving;
    if (!saved) throw std::runtime_error("Language preference could not be saved");
    // Changed only after saving, so a failure leaves both fields as they were.
    followsSystem_ = followsSystem;
    chosen_ = chosen;
    co_await show();
}

QString LocaleService::displayLocale() const {
    return followsSystem_ ? displayLocaleFor(QLocale::system().uiLanguages().value(0)) : chosen_;
}

QCoro::Task<> LocaleService::show() {
    const QString locale = displayLocale();
    const auto reading = async::inWorker([folder = folder_, locale] { return readTexts(folder, locale); });
    const QVariantMap table = co_await reading;
    // A slower reading for an earlier choice must not replace the texts of the later one.
    if (locale != displayLocale()) co_return; // chosen anew meanwhile
    texts_ = LocalizedTexts(table);
    emit changed();
}
