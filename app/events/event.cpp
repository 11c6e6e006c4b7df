#include "events/event.h"

#include "base/json.h"

#include <cmath>

namespace {

constexpr const char *statusKeys[] = {"upcoming", "ongoing", "completed", "cancelled"};
constexpr const char *statusLabels[] = {"待开始", "进行中", "已结束", "已取消"};

// Unknown names are upcoming: a newer release may have more of them.
EventStatus statusFromKey(const QString &key) {
    for (int i = 0; i < int(std::size(statusKeys)); ++i)
        if (key == statusKeys[i]) return EventStatus(i);
    return EventStatus::Upcoming;
}

QString toText(const QDateTime &time) { return time.toString(Qt::ISODateWithMs); }

QJsonValue orNull(const QString &text) { return text.isEmpty() ? QJsonValue() : QJsonValue(text); }
QJsonValue orNull(const std::optional<double> &number) { return number ? QJsonValue(*number) : QJsonValue(); }
QJsonValue orNull(const std::optional<qint64> &number) { return number ? QJsonValue(*number) : QJsonValue(); }
QJsonValue orNull(const std::optional<QDateTime> &time) { return time ? QJsonValue(toText(*time)) : QJsonValue(); }

// Takes over the values that are there. A value of another type makes the whole record unreadable.
class Reader {
public:
    explicit Reader(const QJsonObject &object) : object_(object) {}

    bool isGood() const { return isGood_; }

    void operator()(const char *key, QString &text) {
        if (const auto value = find(key, QJsonValue::String)) text = value->toString();
    }
    void operator()(const char *key, bool &flag) {
        if (const auto value = find(key, QJsonValue::Bool)) flag = value->toBool();
    }
    void operator()(const char *key, std::optional<double> &number) {
        if (const auto value = find(key, QJsonValue::Double)) number = value->toDouble();
    }
    void operator()(const char *key, qint64 &number) {
        std::optional<double> value;
        (*this)(key, value);
        if (value && std::abs(*value) < 9e15) number = qint64(*value);
    }
    void operator()(const char *key, std::optional<qint64> &number) {
        qint64 value = -1;
        (*this)(key, value);
        if (value >= 0) number = value;
    }
    void operator()(const char *key, QStringList &texts) {
        const auto value = find(key, QJsonValue::Array);
        if (!value) return;
        texts = json::texts(object_, QString::fromLatin1(key));
        if (texts.size() != value->toArray().size()) isGood_ = false;
    }
    void operator()(const char *key, QDateTime &time) {
        std::optional<QDateTime> value;
        (*this)(key, value);
        if (value) time = *value;
    }
    void operator()(const char *key, std::optional<QDateTime> &time) {
        QString text;
        (*this)(key, text);
        const QDateTime value = QDateTime::fromString(text, Qt::ISODateWithMs);
        if (value.isValid()) time = value;
    }
    std::optional<QJsonValue> find(const char *key, QJsonValue::Type type) {
        const QJsonValue value = object_[QLatin1String(key)];
        if (value.isUndefined() || value.isNull()) return {};
        if (value.type() == type) return value;
        isGood_ = false;
        return {};
    }

private:
    const QJsonObject &object_;
    bool isGood_ = true;
};

QJsonObject toJson(const WelcomeConfig &welcome) {
    return {{"remoteControlEnabled", welcome.remoteControlEnabled},
            {"remotePrintEnabled", welcome.remotePrintEnabled},
            {"backgroundImagePath", orNull(welcome.backgroundImagePath)},
            {"titleZh", welcome.titleZh},
            {"titleEn", welcome.titleEn},
            {"sloganZh", welcome.sloganZh},
            {"buttonLabel", welcome.buttonLabel},
            {"buttonLabelEn", welcome.buttonLabelEn},
            {"showQuickStartChip", welcome.showQuickStartChip},
            {"showAutoPrintChip", welcome.showAutoPrintChip},
            {"showOfflineChip", welcome.showOfflineChip}};
}

bool readWelcome(const QJsonObject &object, WelcomeConfig &welcome) {
    Reader read(object);
    read("backgroundImagePath", welcome.backgroundImagePath);
    read("titleZh", welcome.titleZh);
    read("titleEn", welcome.titleEn);
    read("sloganZh", welcome.sloganZh);
    read("buttonLabel", welcome.buttonLabel);
    read("buttonLabelEn", welcome.buttonLabelEn);
    read("showQuickStartChip", welcome.showQuickStartChip);
    read("showAutoPrintChip", welcome.showAutoPrintChip);
    read("showOfflineChip", welcome.showOfflineChip);
    welcome.remoteControlEnabled = json::flag(object, u"remoteControlEnabled"); // only a plain true opens the booth
    welcome.remotePrintEnabled = json::flag(object, u"remotePrintEnabled");
    return read.isGood();
}

// The fields that every form has, under the same keys.
QJsonObject commonFields(const Event &event) {
    return {{"name", event.name},
            {"subtitle", orNull(event.subtitle)},
            {"date", toText(event.date)},
            {"location", orNull(event.location)},
            {"status", eventStatusKey(event.status)},
            {"templateIds", QJsonArray::fromStringList(event.templateIds)},
            {"activeTemplateId", orNull(event.activeTemplateId)},
            {"negativeFolder", event.negativeFolder},
            {"compositeFolder", orNull(event.compositeFolder)},
            {"shotCount", event.shotCount},
            {"printedCount", event.printedCount},
            {"note", orNull(event.note)},
            {"createdAt", toText(event.createdAt)},
            {"startDateTime", orNull(event.start)},
            {"endDateTime", orNull(event.end)},
            {"depositAmount", orNull(event.depositAmount)},
            {"finalPaymentAmount", orNull(event.finalPaymentAmount)},
            {"pendingAmount", orNull(event.pendingAmount)},
            {"amountNote", orNull(event.amountNote)},
            {"equipmentList", QJsonArray::fromStringList(event.equipmentList)},
            {"equipmentNote", orNull(event.equipmentNote)}};
}

// Without folders and counts: those of another booth mean nothing here.
void readCommonFields(Reader &read, Event &event) {
    read("name", event.name);
    read("subtitle", event.subtitle);
    read("date", event.date);
    read("location", event.location);
    QString status;
    read("status", status);
    event.status = statusFromKey(status);
    read("templateIds", event.templateIds);
    read("activeTemplateId", event.activeTemplateId);
    read("note", event.note);
    read("createdAt", event.createdAt);
    read("startDateTime", event.start);
    read("endDateTime", event.end);
    read("depositAmount", event.depositAmount);
    read("finalPaymentAmount", event.finalPaymentAmount);
    read("pendingAmount", event.pendingAmount);
    read("amountNote", event.amountNote);
    read("equipmentList", event.equipmentList);
    read("equipmentNote", event.equipmentNote);
}

} // namespace

QString eventStatusKey(EventStatus status) { return statusKeys[int(status)]; }
QString eventStatusLabel(EventStatus status) { return QString::fromUtf8(statusLabels[int(status)]); }

QJsonObject toJson(const Event &event) {
    QJsonObject object = commonFields(event);
    object["id"] = event.id;
    object["photographerTemplateIds"] = QJsonArray::fromStringList(event.photographerTemplateIds);
    object["photographerRetouchMode"] = event.photographerRetouchMode;
    object["thirdPartyRetouchApp"] = orNull(event.thirdPartyRetouchApp);
    object["thirdPartyRetouchInDir"] = orNull(event.thirdPartyRetouchInDir);
    object["thirdPartyRetouchOutDir"] = orNull(event.thirdPartyRetouchOutDir);
    object["welcomeConfig"] = toJson(event.welcome);
    object["updatedAtMs"] = orNull(event.updatedAt);
    return object;
}

std::optional<Event> eventFromJson(const QJsonObject &object) {
    Event event;
    event.name = "Untitled Event";
    event.date = event.createdAt = QDateTime::currentDateTime();
    Reader read(object);
    readCommonFields(read, event);
    read("id", event.id);
    read("photographerTemplateIds", event.photographerTemplateIds);
    read("photographerRetouchMode", event.photographerRetouchMode);
    read("thirdPartyRetouchApp", event.thirdPartyRetouchApp);
    read("thirdPartyRetouchInDir", event.thirdPartyRetouchInDir);
    read("thirdPartyRetouchOutDir", event.thirdPartyRetouchOutDir);
    read("negativeFolder", event.negativeFolder);
    read("compositeFolder", event.compositeFolder);
    read("shotCount", event.shotCount);
    read("printedCount", event.printedCount);
    read("updatedAtMs", event.updatedAt);
    const auto welcome = read.find("welcomeConfig", QJsonValue::Object);
    const bool isWelcomeGood = !welcome || readWelcome(welcome->toObject(), event.welcome);
    return read.isGood() && isWelcomeGood ? std::optional(event) : std::nullopt;
}

QJsonObject toCloudJson(const Event &event) {
    QJsonObject object = commonFields(event);
    object["eventId"] = event.id;
    object["updatedAt"] = orNull(event.updatedAt);
    return object;
}

std::optional<Event> withCloudJson(Event event, const QJsonObject &object) {
    // A field that the server has emptied is empty here too.
    Event fresh;
    fresh.date = fresh.createdAt = QDateTime::currentDateTime();
    fresh.id = event.id;
    Reader read(object);
    readCommonFields(read, fresh);
    read("eventId", fresh.id);
    read("updatedAt", fresh.updatedAt);
    if (!read.isGood() || (!event.id.isEmpty() && fresh.id != event.id)) return {};
    fresh.welcome = event.welcome;
    fresh.photographerTemplateIds = event.photographerTemplateIds;
    fresh.photographerRetouchMode = event.photographerRetouchMode;
    fresh.thirdPartyRetouchApp = event.thirdPartyRetouchApp;
    fresh.thirdPartyRetouchInDir = event.thirdPartyRetouchInDir;
    fresh.thirdPartyRetouchOutDir = event.thirdPartyRetouchOutDir;
    fresh.negativeFolder = event.negativeFolder;
    fresh.compositeFolder = event.compositeFolder;
    fresh.shotCount = event.shotCount;
    fresh.printedCount = event.printedCount;
    return fresh;
}

QJsonObject toScheduleJson(const Event &event) {
    return {{"eventId", event.id},
            {"name", event.name},
            {"startDateTime", toText(event.start.value_or(event.date))},
            {"endDateTime", orNull(event.end)},
            {"depositAmount", orNull(event.depositAmount)},
            {"finalPaymentAmount", orNull(event.finalPaymentAmount)},
            {"pendingAmount", orNull(event.pendingAmount)},
            {"amountNote", orNull(event.amountNote)},
            {"equipmentNote", orNull(event.equipmentNote)}};
}
