/*
 * Settings are read from the store once, brought up to date, and from then on changed through one
 * chain. A change is made on a copy, its difference is written, and only a successful write
 * replaces the settings in memory. Listeners then hear of it through notifyChanged(), which spaces
 * the signals out.
 */
#include "core/app_config.h"

#include "core/factory_cloud.h"
#include "core/server_address.h"

using namespace std::chrono_literals;

// Once for each booth: whoever chooses otherwise later keeps that.
static QCoro::Task<> changeOnce(PreferencesStore &store, Settings &settings, QString mark, void (*edit)(Settings &)) {
    // The mark's presence counts, not its value. It is written together with the edit, and also
    // when the edit altered nothing.
    if (store.contains(mark)) co_return;
    const Settings before = settings;
    edit(settings);
    PreferencesStore::Changes changes = settingsDifference(before, settings);
    changes[mark] = true;
    co_await store.writeAll(changes);
}

AppConfig::AppConfig(PreferencesStore &store) : store_(store) {
    notification_.setSingleShot(true);
    connect(&notification_, &QTimer::timeout, this, [this] {
        sinceNotification_.start();
        emit changed();
    });
}

QCoro::Task<> AppConfig::load() {
    return loading_.run([this] { return loadNow(); });
}

QCoro::Task<> AppConfig::loadNow() {
    co_await store_.load();
    const QString obsolete = "cfg.ossAccessKeySecretEnc"; // the booth holds no key of the storage any more
    if (store_.contains(obsolete)) co_await store_.removeKey(obsolete);
    settings_ = readSettings(store_, [](const QString &line) { qWarning().noquote() << line; });

    auto renaming = changeOnce(store_, settings_, "cfg.naturalVoicePackMigrated", [](Settings &settings) {
        if (settings.voicePack == "classic") settings.voicePack = "natural";
    });
    co_await renaming;
    auto sharing = changeOnce(store_, settings_, "cfg.cloudPresetApplied", applyFactoryCloud);
    co_await sharing;
    // Not change(): that waits for load(), which is running right here, so it would wait for
    // itself.
    auto cleaning = changeNow([](Settings &settings) {
        settings.vendorApiBase = canonicalServerAddress(settings.vendorApiBase);
        settings.vendorPublicBase = canonicalServerAddress(settings.vendorPublicBase);
        if (!isValidApiBase(settings.vendorApiBase)) settings.vendorApiBase.clear();
    });
    co_await cleaning;
    // Needed even if the cleaning changed nothing, since the values were just read.
    notifyChanged();
}

QCoro::Task<bool> AppConfig::change(std::function<void(Settings &)> edit) {
    co_await load(); // or the defaults would be saved over what it reads
    auto changing = changes_.run([this, edit] { return changeNow(edit); });
    co_return co_await changing;
}

QCoro::Task<bool> AppConfig::changeNow(std::function<void(Settings &)> edit) {
    Settings after = settings_;
    edit(after);
    const PreferencesStore::Changes changes = settingsDifference(settings_, after);
    if (changes.isEmpty()) co_return true;
    const bool saved = co_await store_.writeAll(changes);
    if (!saved) co_return false;
    // Only now, so that a failed write leaves the old values in place.
    settings_ = after;
    notifyChanged();
    co_return true;
}

void AppConfig::notifyChanged() {
    constexpr auto pause = 120ms;
    // A call at 0 ms signals at once, one at 50 ms sets the timer for 170 ms, and one at 100 ms is
    // covered by it. A call at 130 ms signals at once again and stops the timer, or a second
    // signal would follow 40 ms later.
    if (!sinceNotification_.isValid() || sinceNotification_.hasExpired(pause.count())) {
        notification_.stop();
        sinceNotification_.start();
        emit changed();
    } else if (!notification_.isActive()) {
        notification_.start(pause);
    }
}
