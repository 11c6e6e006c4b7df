/*
 * Turns an event into JSON and back for this booth's records, the server's copy and the server's
 * schedule. The visit functions pair keys with fields, and a writer or a reader walks the same
 * list, so both directions agree. toEveryForm() lays the common base, to which toJson() and
 * toCloudJson() add their own keys. On the way back, eventFromJson() fills a whole event, while
 * withCloudJson() joins the server's values with what belongs to this booth.
 */
#include "events/event.h"

#include "base/stored_record.h"

namespace {

// In the order of EventStatus, whose value is the index: 1 is "ongoing". The words are stored in
// records, so changing one makes older records unreadable in that point, and a new status needs
// its word at the same place.
constexpr const char *statusKeys[] = {"upcoming", "ongoing", "completed", "cancelled"};

// Welcome is const while writing and not while reading, which lets one list serve both.
template <class Welcome, class Visitor>
void visitTexts(Welcome &welcome, Visitor &&visit) {
    visit("titleZh", welcome.titleZh);
    visit("titleEn", welcome.titleEn);
    visit("sloganZh", welcome.sloganZh);
    visit("buttonLabel", welcome.buttonLabel);
    visit("buttonLabelEn", welcome.buttonLabelEn);
    visit("showQuickStartChip", welcome.showQuickStartChip);
    visit("showAutoPrintChip", welcome.showAutoPrintChip);
    visit("showOfflineChip", welcome.showOfflineChip);
}

QJsonObject toJson(const WelcomeConfig &welcome) {
    QJsonObject object{{"remoteControlEnabled", welcome.remoteControlEnabled},
                       {"remotePrintEnabled", welcome.remotePrintEnabled}};
    visitTexts(welcome, RecordWriter(object));
    const NullTextWriter writeText(object);
    writeText("backgroundImagePath", welcome.backgroundImagePath);
    return object;
}

WelcomeConfig welcomeFromJson(const QJsonObject &object) {
    WelcomeConfig welcome;
    const RecordReader read(object);
    visitTexts(welcome, read);
    read("backgroundImagePath", welcome.backgroundImagePath);
    welcome.remoteControlEnabled = object["remoteControlEnabled"] == true; // only a plain true opens the booth
    welcome.remotePrintEnabled = object["remotePrintEnabled"] == true;
    return welcome;
}

// What every form of the record has, under the same keys.
template <class Record, class Visitor>
void visitShared(Record &event, Visitor &&visit) {
    visit("name", event.name);
    visit("date", event.date);
    visit("templateIds", event.templateIds);
    visit("createdAt", event.createdAt);
    visit("startDateTime", event.start);
    visit("endDateTime", event.end);
    visit("depositAmount", event.depositAmount);
    visit("finalPaymentAmount", event.finalPaymentAmount);
    visit("pendingAmount", event.pendingAmount);
    visit("equipmentList", event.equipmentList);
}

// The same, for texts that are null while they are empty.
template <class Record, class Visitor>
void visitSharedTexts(Record &event, Visitor &&visit) {
    visit("subtitle", event.subtitle);
    visit("location", event.location);
    visit("activeTemplateId", event.activeTemplateId);
    visit("note", event.note);
    visit("amountNote", event.amountNote);
    visit("equipmentNote", event.equipmentNote);
}

// Folders and counts: those of another booth mean nothing here.
template <class Record, class Visitor>
void visitOwn(Record &event, Visitor &&visit) {
    // Also written for the server by toEveryForm(), but withCloudJson() doesn't read them, so a
    // record from there can't replace this booth's values.
    visit("negativeFolder", event.negativeFolder);
    visit("shotCount", event.shotCount);
    visit("printedCount", event.printedCount);
}

template <class Record, class Visitor>
void visitPhotographer(Record &event, Visitor &&visit) {
    // Used by toJson() and eventFromJson() but not by toEveryForm(), which keeps these settings
    // out of the server's form.
    visit("photographerTemplateIds", event.photographerTemplateIds);
    visit("photographerRetouchMode", event.photographerRetouchMode);
}

template <class Record, class Visitor>
void visitPhotographerTexts(Record &event, Visitor &&visit) {
    visit("thirdPartyRetouchApp", event.thirdPartyRetouchApp);
    visit("thirdPartyRetouchInDir", event.thirdPartyRetouchInDir);
    visit("thirdPartyRetouchOutDir", event.thirdPartyRetouchOutDir);
}

QJsonObject toEveryForm(const Event &event) {
    QJsonObject object{{"status", eventStatusKey(event.status)}};
    visitShared(event, RecordWriter(object));
    visitOwn(event, RecordWriter(object));
    const NullTextWriter writeText(object);
    visitSharedTexts(event, writeText);
    writeText("compositeFolder", event.compositeFolder);
    return object;
}

void readShared(Event &event, const RecordReader &read) {
    visitShared(event, read);
    visitSharedTexts(event, read);
    for (QDateTime *time : {&event.date, &event.createdAt}) // others may write them in UTC
        *time = time->toLocalTime();
    // Start and end may be missing; present ones are turned like the dates. The moment stays the
    // same: 02:00 UTC becomes 10:00 in a zone eight hours ahead.
    for (auto *time : {&event.start, &event.end})
        if (*time) *time = (*time)->toLocalTime();
    QString status;
    read("status", status);
    event.status = eventStatusFromKey(status).value_or(EventStatus::Upcoming); // a newer release may have more of them
}

} // namespace

QString eventStatusKey(EventStatus status) { return statusKeys[int(status)]; }

std::optional<EventStatus> eventStatusFromKey(const QString &key) {
    for (int i = 0; i < int(std::size(statusKeys)); ++i)
        if (key == statusKeys[i]) return EventStatus(i);
    return {};
}

QJsonObject toJson(const Event &event) {
    QJsonObject object = toEveryForm(event);
    const RecordWriter write(object);
    write("id", event.id);
    write("updatedAtMs", event.updatedAt);
    // Left out while unknown, so that a status without a time isn't taken for one that was changed
    // at time 0.
    if (event.statusAt) write("statusAtMs", event.statusAt);
    visitPhotographer(event, write);
    const NullTextWriter writeText(object);
    visitPhotographerTexts(event, writeText);
    writeText("eventType", event.type);
    if (!event.folderMark.isEmpty()) write("folderMark", event.folderMark);
    object["welcomeConfig"] = toJson(event.welcome);
    return object;
}

std::optional<Event> eventFromJson(const QJsonObject &object) {
    Event event;
    event.name = "Untitled Event";
    event.date = event.createdAt = QDateTime::currentDateTime();
    try {
        const RecordReader read(object);
        readShared(event, read);
        visitOwn(event, read);
        visitPhotographer(event, read);
        visitPhotographerTexts(event, read);
        read("id", event.id);
        read("eventType", event.type);
        read("folderMark", event.folderMark);
        read("compositeFolder", event.compositeFolder);
        read("updatedAtMs", event.updatedAt);
        read("statusAtMs", event.statusAt);
        // Absent or null leaves the default welcome and an object is read; anything else, such as
        // a text or a number, refuses the whole record.
        const QJsonValue welcome = object["welcomeConfig"];
        if (welcome.isObject())
            event.welcome = welcomeFromJson(welcome.toObject());
        else if (!welcome.isUndefined() && !welcome.isNull())
            return {};
    } catch (const Problem &) {
        return {};
    }
    return event;
}

QJsonObject toCloudJson(const Event &event) {
    QJsonObject object = toEveryForm(event);
    const RecordWriter write(object);
    // The server's keys differ from those in toJson(): eventId, updatedAt and statusAt here, id,
    // updatedAtMs and statusAtMs there. Mixing them up would lose the id and the times.
    write("eventId", event.id);
    write("updatedAt", event.updatedAt);
    if (event.statusAt) write("statusAt", event.statusAt);
    return object;
}

std::optional<Event> withCloudJson(Event event, const QJsonObject &object) {
    // A field that the server has emptied is empty here too.
    Event fresh;
    // Seeds for a record that lacks these dates: the local ones, or the present time if those
    // aren't valid.
    fresh.date = event.date.isValid() ? event.date : QDateTime::currentDateTime();
    fresh.createdAt = event.createdAt.isValid() ? event.createdAt : QDateTime::currentDateTime();
    fresh.id = event.id;
    try {
        const RecordReader read(object);
        readShared(fresh, read);
        read("eventId", fresh.id);
        read("updatedAt", fresh.updatedAt);
        read("statusAt", fresh.statusAt);
    } catch (const Problem &) {
        return {};
    }
    // A record of another event must not overwrite this one. If the id here is empty, the server's
    // is taken.
    if (!event.id.isEmpty() && fresh.id != event.id) return {};
    // The local time is kept for an unchanged status alone. Ongoing since 5000 here and ongoing
    // without a time there gives 5000; completed without a time there gives none, as 5000 belongs
    // to the start.
    if (!fresh.statusAt && fresh.status == event.status) fresh.statusAt = event.statusAt; // an earlier release's word
    // Since fresh began empty, what isn't taken from the server must be carried over by hand. A
    // new field of Event that belongs to this booth needs a line here, or it falls back to its
    // default with each record from the server.
    fresh.type = event.type;
    fresh.welcome = event.welcome;
    fresh.photographerTemplateIds = event.photographerTemplateIds;
    fresh.photographerRetouchMode = event.photographerRetouchMode;
    fresh.thirdPartyRetouchApp = event.thirdPartyRetouchApp;
    fresh.thirdPartyRetouchInDir = event.thirdPartyRetouchInDir;
    fresh.thirdPartyRetouchOutDir = event.thirdPartyRetouchOutDir;
    fresh.negativeFolder = event.negativeFolder;
    fresh.compositeFolder = event.compositeFolder;
    fresh.folderMark = event.folderMark;
    fresh.shotCount = event.shotCount;
    fresh.printedCount = event.printedCount;
    return fresh;
}

QJsonObject toScheduleJson(const Event &event) {
    QJsonObject object;
    const RecordWriter write(object);
    write("eventId", event.id);
    write("name", event.name);
    // Without a planned start the event's date is sent: a date of 1 May, 10:00 then becomes the
    // start.
    write("startDateTime", scheduleTime(event));
    write("endDateTime", event.end);
    write("depositAmount", event.depositAmount);
    write("finalPaymentAmount", event.finalPaymentAmount);
    write("pendingAmount", event.pendingAmount);
    const NullTextWriter writeText(object);
    writeText("amountNote", event.amountNote);
    writeText("equipmentNote", event.equipmentNote);
    return object;
}
