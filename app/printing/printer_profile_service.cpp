/*
 * Keeps the printer profiles in memory and stores them as one JSON text in the preferences. Every
 * change goes through mutate(): it loads, edits a copy, writes it, and only then replaces
 * `profiles_` and emits changed(). Readers therefore never see a change that couldn't be saved.
 * Records that can't be read are left out of the profiles but written back with each save. The
 * lookups at the end work on the list in memory and need a finished load().
 */
#include "printing/printer_profile_service.h"

#include "base/json.h"
#include "base/problem.h"

#include <QSet>
#include <QUuid>

namespace {

const QString listKey = "printer_profiles";

QString newProfileId() { return "pp-" + QUuid::createUuid().toString(QUuid::WithoutBraces); }

template <class Condition>
std::optional<PrinterProfile> firstOf(const QList<PrinterProfile> &profiles, Condition condition) {
    const auto found = std::find_if(profiles.begin(), profiles.end(), condition);
    return found == profiles.end() ? std::nullopt : std::optional(*found);
}

} // namespace

QCoro::Task<> PrinterProfileService::load() {
    return loading_.run([this] { return loadNow(); });
}

QCoro::Task<> PrinterProfileService::loadNow() {
    co_await preferences_.load();
    const QString text = preferences_.readText(listKey).value_or(QString());
    const auto stored = json::parseArray(text.toUtf8());
    QList<PrinterProfile> profiles;
    QJsonArray unreadable;
    bool migrated = false;
    for (const QJsonValue &record : stored.value_or(QJsonArray())) {
        try {
            // Caught just below, so an entry that is no object is kept with the unreadable ones.
            if (!record.isObject()) throw Problem("no record");
            PrinterProfile profile = PrinterProfile::fromJson(record.toObject());
            if (profile.printMode == "2x6x2") { // strips are a template's matter now
                profile.printMode = "standard";
                migrated = true;
            }
            profiles << profile;
        } catch (const std::exception &error) {
            qWarning().noquote() << "[PrinterProfileService] 加载失败:" << error.what();
            unreadable << record;
        }
    }
    // Must be set before written() is called below, which appends these records; otherwise saving
    // a migration would drop them.
    unreadable_ = unreadable;

    PreferencesStore::Changes changes;
    const QString aside = listKey + QDateTime::currentDateTime().toString(".'damaged'-yyyyMMdd-HHmmss");
    if (!stored) {
        profiles = builtInProfiles(QDateTime::currentDateTime());
        // The text that couldn't be parsed moves to a key of its own, in the same write that puts
        // the built-in profiles in its place. With no text there is nothing to keep.
        if (!text.isEmpty()) changes[aside] = text;
    }
    if (!stored || migrated) changes[listKey] = written(profiles);
    const bool saved = changes.isEmpty() || co_await preferences_.writeAll(changes);
    // A failed write matters only if the list had to be replaced. After a mere migration the
    // stored records are still readable, so the booth goes on with the converted ones in memory.
    if (!saved && !stored) throw Problem("打印配置写入失败，请检查磁盘后重试");
    profiles_ = profiles;
    if (changes.contains(aside)) emit damageFound(aside);
    emit changed();
}

QString PrinterProfileService::written(const QList<PrinterProfile> &profiles) const {
    QJsonArray list;
    for (const PrinterProfile &profile : profiles)
        list << profile.toJson();
    // They go behind the readable ones, so a damaged record from the middle of the list ends up
    // last.
    for (const QJsonValue &record : unreadable_)
        list << record;
    return QString::fromUtf8(json::compact(list));
}

QCoro::Task<> PrinterProfileService::mutate(std::function<void(QList<PrinterProfile> &)> edit) {
    // Edits must not overlap: each copies `profiles_` before it waits for the write, so a second
    // one would start from the old list and undo the first.
    const auto inTurn = [this, edit] { return mutateNow(edit); };
    co_await changes_.run(inTurn);
}

QCoro::Task<> PrinterProfileService::mutateNow(std::function<void(QList<PrinterProfile> &)> edit) {
    co_await load();
    QList<PrinterProfile> profiles = profiles_;
    // An edit may throw, as the one in duplicate() does. Only the copy is touched by then, and
    // nothing is written.
    edit(profiles);
    const QString text = written(profiles);
    const bool saved = co_await preferences_.writeText(listKey, text);
    if (!saved) throw Problem("打印配置写入失败，请检查磁盘后重试");
    profiles_ = profiles;
    emit changed();
}

QCoro::Task<PrinterProfile> PrinterProfileService::create(QString displayName, QString printerId, QString printerName) {
    PrinterProfile profile;
    profile.id = newProfileId();
    profile.displayName = displayName;
    profile.printerId = printerId;
    profile.printerName = printerName;
    profile.followDriverPaper = !isVirtualPrinter(printerId);
    profile.createdAt = profile.updatedAt = QDateTime::currentDateTime();
    const std::function<void(QList<PrinterProfile> &)> append = [profile](auto &profiles) { profiles << profile; };
    co_await mutate(append);
    co_return profile;
}

QCoro::Task<PrinterProfile> PrinterProfileService::duplicate(QString id) {
    // Shared with the edit, which runs later inside mutate(), so that the finished copy gets back
    // out to the caller.
    const auto copy = std::make_shared<PrinterProfile>();
    const std::function<void(QList<PrinterProfile> &)> append = [copy, id](QList<PrinterProfile> &profiles) {
        // Looked up during the edit and not before, so that it copies the profile as earlier
        // changes left it.
        const auto original = firstOf(profiles, [&](const PrinterProfile &profile) { return profile.id == id; });
        if (!original) throw Problem("Profile " + id + " 不存在");
        *copy = *original;
        copy->id = newProfileId();
        copy->displayName += " 副本";
        copy->isDefault = false;
        copy->createdAt = copy->updatedAt = QDateTime::currentDateTime();
        profiles << *copy;
    };
    co_await mutate(append);
    co_return *copy;
}

QCoro::Task<> PrinterProfileService::update(PrinterProfile changed) {
    const std::function<void(QList<PrinterProfile> &)> replace = [changed](QList<PrinterProfile> &profiles) {
        // With an unknown id nothing may change; without this check, a `changed` marked as default
        // would take the mark from all others.
        const bool known = std::any_of(profiles.begin(), profiles.end(),
                                       [&](const PrinterProfile &profile) { return profile.id == changed.id; });
        for (PrinterProfile &profile : profiles) {
            // Clears the mark everywhere, the changed profile included, which gets it back by the
            // assignment below. So at most one default is left after a profile is made the
            // default.
            if (known && changed.isDefault) profile.isDefault = false;
            if (profile.id != changed.id) continue;
            profile = changed;
            profile.updatedAt = QDateTime::currentDateTime();
        }
    };
    co_await mutate(replace);
}

QCoro::Task<> PrinterProfileService::remove(QString id) {
    const std::function<void(QList<PrinterProfile> &)> erase = [id](QList<PrinterProfile> &profiles) {
        profiles.removeIf([&](const PrinterProfile &profile) { return profile.id == id; });
    };
    co_await mutate(erase);
}

QStringList PrinterProfileService::bindableIds() const {
    QStringList ids;
    for (const PrinterProfile &profile : profiles_)
        if (profile.hasRealPrinter()) ids << profile.id;
    return ids;
}

QStringList PrinterProfileService::boundIds(const Template &design) const {
    QStringList ids = effectivePrinterProfileIds(design);
    ids.removeIf([this](const QString &id) {
        // An id whose profile is gone stays in the list, so the caller can tell a lost binding
        // from none. Only ids of known profiles without a real printer are dropped.
        const auto profile = byId(id);
        return profile && !profile->hasRealPrinter();
    });
    return ids;
}

std::optional<PrinterProfile> PrinterProfileService::byId(const QString &id) const {
    return firstOf(profiles_, [&](const PrinterProfile &profile) { return profile.id == id; });
}

std::optional<PrinterProfile> PrinterProfileService::byTemplateId(const QString &templateId) const {
    return firstOf(profiles_, [&](const PrinterProfile &profile) {
        // Without the check for empty, asking with no template would find the first profile that
        // names none.
        return !templateId.isEmpty() && profile.templateId == templateId;
    });
}

std::optional<PrinterProfile> PrinterProfileService::defaultProfile() const {
    const auto marked = firstOf(profiles_, [](const PrinterProfile &profile) { return profile.isDefault; });
    // With no mark, for example after the default was removed, the last profile stands in; the
    // answer is empty only if there are no profiles.
    return marked || profiles_.isEmpty() ? marked : profiles_.last();
}

int PrinterProfileService::printDpi(const QString &templateId, const QStringList &boundProfileIds) const {
    QList<PrinterProfile> used;
    for (const QString &id : boundProfileIds)
        if (const auto profile = byId(id)) used << *profile;
    // Reached also if all bound ids are gone. Then the profile that names the template counts, or
    // else the default.
    if (used.isEmpty()) {
        const auto bound = byTemplateId(templateId);
        if (const auto profile = bound ? bound : defaultProfile()) used << *profile;
    }
    int dpi = 0;
    // The most demanding profile decides: with 300 and 600 bound, the answer is 600. It stays 0 if
    // none states a resolution.
    for (const PrinterProfile &profile : used)
        dpi = std::max(dpi, profileDpi(profile.ppdOverrides, profile.windowsDevmodeB64, profile.outputDpi));
    return dpi;
}
