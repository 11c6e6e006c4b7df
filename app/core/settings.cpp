/*
 * Turns stored preferences into a Settings value, and two such values into the set of keys that
 * changed. Both directions walk the same list of keys and members, so they can't disagree about a
 * plain setting; the prefixes and upload kinds are handled separately as JSON texts. Reading
 * starts from the defaults, lets each key fail by itself and clamps the times at the end. Nothing
 * is written to the store here: the caller gets the changes.
 */
#include "core/settings.h"

#include "base/json.h"

#include <QRegularExpression>
#include <QSet>
#include <algorithm>

namespace {

// Every plain setting stands here once, with its key.
template <class Visit>
void eachPlain(Visit visit) {
    // The members differ in type, so a visitor must be generic. If a key is changed, the value
    // stored under the old one is no longer read and the setting falls back to its default.
    visit("cfg.countdownSeconds", &Settings::countdownSeconds);
    visit("cfg.reviewAutoAdvanceEnabled", &Settings::reviewAutoAdvance);
    visit("cfg.reviewAutoAdvanceSeconds", &Settings::reviewAutoAdvanceSeconds);
    visit("cfg.composeAutoReturnEnabled", &Settings::composeAutoReturn);
    visit("cfg.composeAutoReturnSeconds", &Settings::composeAutoReturnSeconds);
    visit("cfg.soundEnabled", &Settings::soundEnabled);
    visit("cfg.voiceEnabled", &Settings::voiceEnabled);
    visit("cfg.voicePack", &Settings::voicePack);
    visit("cfg.storageRoot", &Settings::storageRoot);
    visit("cfg.cloudAutoStart", &Settings::cloudAutoStart);
    visit("cfg.cloudPort", &Settings::cloudPort);
    visit("cfg.cloudShareOriginals", &Settings::cloudShareOriginals);
    visit("cfg.cloudPublic", &Settings::cloudPublic);
    visit("cfg.cloudLiveMode", &Settings::cloudLiveMode);
    visit("cfg.vendorCloudEnabled", &Settings::vendorCloudEnabled);
    visit("cfg.ossAccessKeyId", &Settings::ossAccessKeyId);
    visit("cfg.ossEndpoint", &Settings::ossEndpoint);
    visit("cfg.ossBucket", &Settings::ossBucket);
    visit("cfg.ossCdnDomain", &Settings::ossCdnDomain);
    visit("cfg.vendorApiBase", &Settings::vendorApiBase);
    visit("cfg.vendorPublicBase", &Settings::vendorPublicBase);
    visit("cfg.vendorStoreName", &Settings::vendorStoreName);
    visit("cfg.vendorStoreId", &Settings::vendorStoreId);
}

// These two are kept as JSON texts.
const char *const prefixesKey = "cfg.photoNumberPrefixes";
const char *const uploadKindsKey = "cfg.vendorUploadSubs";

template <class T>
std::optional<T> readAs(const PreferencesStore &store, const char *key) {
    // T follows from the member's type. A setting of a fourth type needs its own branch here, as
    // no other line returns a value.
    if constexpr (std::is_same_v<T, bool>) return store.readBool(key);
    if constexpr (std::is_same_v<T, qint64>) return store.readInt(key);
    if constexpr (std::is_same_v<T, QString>) return store.readText(key);
}

// The four prefixes are accepted or refused together: one that is malformed or repeated makes the
// result empty, and readSettings() then keeps all four defaults.
std::optional<PhotoNumberPrefixes> prefixesFromJson(const QString &text) {
    const auto object = json::parseObject(text.toUtf8());
    if (!object) return {};
    const PhotoNumberPrefixes prefixes{json::text(*object, u"desktop"), json::text(*object, u"photographer"),
                                       json::text(*object, u"cloud"), json::text(*object, u"composed")};
    return prefixes.isValid() ? std::optional(prefixes) : std::nullopt;
}

QString toJson(const PhotoNumberPrefixes &prefixes) {
    return json::compact(QJsonObject{{"desktop", prefixes.desktop},
                                     {"photographer", prefixes.photographer},
                                     {"cloud", prefixes.cloud},
                                     {"composed", prefixes.composed}});
}

} // namespace

bool PhotoNumberPrefixes::isValid() const {
    static const QRegularExpression valid(QStringLiteral("^[A-Z\\x{4e00}-\\x{9fff}_]{1,8}$"));
    // The set drops duplicates, so D, P, Y, D leaves three values and fails the count of four.
    const QSet<QString> values{desktop, photographer, cloud, composed};
    return values.size() == 4 && std::all_of(values.begin(), values.end(),
                                             [](const QString &value) { return valid.match(value).hasMatch(); });
}

Settings readSettings(const PreferencesStore &store, const std::function<void(const QString &)> &report) {
    Settings settings;
    // Only a value of the wrong type is caught and reported. The exception comes before the
    // assignment, so the member still has its default, and the next key is read as usual.
    const auto guarded = [&](const char *key, auto read) {
        try {
            read();
        } catch (const PreferenceTypeError &) {
            report(QStringLiteral("[AppConfig] 设置 %1 类型不符，使用默认值").arg(key));
        }
    };
    // An empty optional is no error: value_or() puts the default back without a report.
    eachPlain([&]<class T>(const char *key, T Settings::*member) {
        guarded(key, [&] { settings.*member = readAs<T>(store, key).value_or(settings.*member); });
    });
    guarded(prefixesKey, [&] {
        if (const auto text = store.readText(prefixesKey))
            settings.photoNumberPrefixes = prefixesFromJson(*text).value_or(settings.photoNumberPrefixes);
    });
    // Only a text that parses as an array replaces the default kinds. It is wrapped in an object
    // because json::texts() looks up a list by its name.
    guarded(uploadKindsKey, [&] {
        const auto kinds = json::parseArray(store.readText(uploadKindsKey).value_or("").toUtf8());
        if (kinds) settings.vendorUploadKinds = json::texts({{"kinds", *kinds}}, u"kinds");
    });
    // Stored numbers can be out of range, so 900 becomes 600 and -5 becomes 0. The countdown may
    // be 0, but the two automatic steps wait at least 1 second.
    settings.countdownSeconds = std::clamp<qint64>(settings.countdownSeconds, 0, 600);
    for (qint64 *seconds : {&settings.reviewAutoAdvanceSeconds, &settings.composeAutoReturnSeconds})
        *seconds = std::clamp<qint64>(*seconds, 1, 600);
    return settings;
}

PreferencesStore::Changes settingsDifference(const Settings &before, const Settings &after) {
    PreferencesStore::Changes changes;
    // Equal members leave no entry. If only cloudPort went from 8090 to 9000, the result is the
    // single entry cfg.cloudPort with 9000.
    eachPlain([&](const char *key, auto member) {
        if (before.*member != after.*member) changes[key] = after.*member;
    });
    // The prefixes share one key, so a change to one of them stores all four again.
    if (before.photoNumberPrefixes != after.photoNumberPrefixes)
        changes[prefixesKey] = toJson(after.photoNumberPrefixes);
    if (before.vendorUploadKinds != after.vendorUploadKinds)
        changes[uploadKindsKey] = QString(json::compact(QJsonArray::fromStringList(after.vendorUploadKinds)));
    return changes;
}
