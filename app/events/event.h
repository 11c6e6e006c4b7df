#pragma once

#include <QDateTime>
#include <QJsonObject>
#include <QStringList>
#include <optional>

enum class EventStatus { Upcoming, Ongoing, Completed, Cancelled };
QString eventStatusKey(EventStatus status); // "ongoing": in files
std::optional<EventStatus> eventStatusFromKey(const QString &key);

// Guests can be served. An event that is no longer open has ended or was cancelled.
inline bool isOpen(EventStatus status) { return status == EventStatus::Upcoming || status == EventStatus::Ongoing; }

// What guests see before they start, as the event's host wants it.
struct WelcomeConfig {
    QString backgroundImagePath;
    QString titleZh = QStringLiteral("时光机");
    QString titleEn = QStringLiteral("TIME MACHINE");
    QString sloganZh = QStringLiteral("轻触开始    欢乐自拍");
    QString buttonLabel = QStringLiteral("开始拍摄");
    QString buttonLabelEn = QStringLiteral("START PHOTO SESSION");
    bool showQuickStartChip = true, showAutoPrintChip = true, showOfflineChip = true;
    bool remoteControlEnabled = false, remotePrintEnabled = false;

    bool operator==(const WelcomeConfig &) const = default;
};

// A wedding, a party: the occasion that the booth is rented for. An empty text is none.
struct Event {
    QString id;
    QString name;
    QString type; // "wedding" and so on, as the editor offers them
    QString subtitle;
    QDateTime date;
    QString location;
    EventStatus status = EventStatus::Upcoming;
    QStringList templateIds; // in the operator's order
    QString activeTemplateId;
    WelcomeConfig welcome;

    // Deliveries of a photographer beside the booth.
    QStringList photographerTemplateIds;
    QString photographerRetouchMode = QStringLiteral("off"); // or "local", "thirdParty"
    QString thirdPartyRetouchApp, thirdPartyRetouchInDir, thirdPartyRetouchOutDir;

    QString negativeFolder;
    QString compositeFolder;
    QString folderMark; // behind the name of the photos' folder here, if another booth has made the event
    qint64 shotCount = 0;
    qint64 printedCount = 0;

    // The operator's diary.
    QString note;
    std::optional<QDateTime> start, end; // no start: nobody has planned when guests come
    std::optional<double> depositAmount, finalPaymentAmount, pendingAmount;
    QString amountNote;
    QStringList equipmentList;
    QString equipmentNote;

    QDateTime createdAt;
    std::optional<qint64> updatedAt; // ms since the epoch; the newer copy of two booths wins
    std::optional<qint64> statusAt;  // the same for its last start or end; earlier releases don't tell it

    bool operator==(const Event &) const = default;
};

// The order of lists.
inline bool isLaterEvent(const Event &event, const Event &other) { return event.date > other.date; }

// When guests come: what the calendar goes by.
inline QDateTime scheduleTime(const Event &event) { return event.start.value_or(event.date); }

// None also for a party "18:00 ~ 02:00" whose end was given the day of its begin.
inline std::optional<QDateTime> scheduleEnd(const Event &event) {
    return event.end && *event.end > scheduleTime(event) ? event.end : std::nullopt;
}

QJsonObject toJson(const Event &event);

// Nothing if a value has the wrong type: then the record is kept as it is and not shown.
std::optional<Event> eventFromJson(const QJsonObject &object);

// What the maker's server gets and sends. Folders, welcome texts and photographer settings are this booth's own: they
// stay as they are.
QJsonObject toCloudJson(const Event &event);
std::optional<Event> withCloudJson(Event event, const QJsonObject &object);

// For the machine's schedule on the server.
QJsonObject toScheduleJson(const Event &event);
