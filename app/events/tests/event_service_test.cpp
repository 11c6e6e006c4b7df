/*
 * Checks how event records are parsed, kept, merged between booths and given their folders. Most
 * service tests work on a Booth in a temporary folder and wait for one task after another. Tearing
 * the booth down and building a new one on the same folder shows what really reached the disk.
 * Merges rest on two things: the updatedAt stamp of a record and the time of a deletion, and the
 * later one decides. Errors are compared by their text, where an empty text means success.
 */
#include "base/json.h"
#include "events/event_paths.h"
#include "photos/tests/booth.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// The result is dereferenced unchecked, so the literals given here must parse as JSON objects.
// Broken values belong inside a valid object.
QJsonObject stored(const char *text) { return *json::parseObject(text); }

// The folder is declared before the booth because members are destroyed in reverse order: the
// booth is gone before its directory is deleted.
struct EventServiceTest : testing::Test {
    QTemporaryDir folder;
    std::unique_ptr<Booth> booth = std::make_unique<Booth>(folder.path());

    void restart() {
        // The old booth must be destroyed first. Assigning the new one directly would construct it
        // while the old one still worked on the same folder.
        booth.reset();
        booth = std::make_unique<Booth>(folder.path());
    }
    EventService &events() { return booth->events; }
};

// Gives the text of the exception that ended the task, or an empty string when it ended without
// one. Tests can so compare success and failure alike.
std::string errorOf(QCoro::Task<> task) {
    try {
        async::wait(std::move(task));
    } catch (const std::exception &error) {
        return error.what();
    }
    return {};
}

} // namespace

TEST(Event, ReadsWhatEarlierReleasesWrote) {
    // An object without fields still gives an event, filled with defaults. Compare the loop below,
    // where a field of the wrong type gives none.
    const Event empty = *eventFromJson({});
    EXPECT_EQ(empty.name, "Untitled Event");
    EXPECT_EQ(empty.photographerRetouchMode, "off");
    EXPECT_EQ(empty.welcome, WelcomeConfig());
    EXPECT_TRUE(empty.date.isValid());

    // These values are odd but tolerated: an unknown status becomes Upcoming, 3.9 is cut to 3,
    // "soon" leaves the start empty, and the string "true" doesn't switch remote printing on. The
    // six decimals of the date do no harm.
    const Event event = *eventFromJson(stored(R"({"id": "evt-1", "status": "archived", "shotCount": 3.9,
        "startDateTime": "soon", "date": "2024-08-15T10:20:30.123456", "welcomeConfig": {"remotePrintEnabled": "true"}})"));
    EXPECT_EQ(event.status, EventStatus::Upcoming);
    EXPECT_EQ(event.shotCount, 3);
    EXPECT_FALSE(event.start);
    EXPECT_EQ(event.date.date(), QDate(2024, 8, 15));
    EXPECT_FALSE(event.welcome.remotePrintEnabled);

    // Here the wrong JSON type refuses the whole record, even one level down as in titleZh. So 3.9
    // shots are accepted above, but "3" as a string is not.
    for (const char *bad : {R"({"shotCount": "3"})", R"({"templateIds": [1]})", R"({"welcomeConfig": []})",
                            R"({"name": 7})", R"({"welcomeConfig": {"titleZh": 1}})"})
        EXPECT_FALSE(eventFromJson(stored(bad))) << bad;
}

TEST(Event, TakesOnlyTheTravellingFieldsFromTheCloud) {
    Event own;
    own.id = "evt-1";
    own.name = "婚礼";
    own.note = "旧";
    own.date = own.createdAt = QDateTime::fromSecsSinceEpoch(1'700'000'000);
    own.start = own.date;
    own.depositAmount = 500.5;
    own.welcome.titleZh = "我们结婚了";
    own.negativeFolder = "/photos";
    own.shotCount = 7;
    own.updatedAt = 5;
    // The full form must lose nothing, the local folder and the counts included.
    EXPECT_EQ(eventFromJson(toJson(own)), own);

    QJsonObject cloud = toCloudJson(own);
    // A record's own cloud form, laid over it, changes nothing: fields that don't travel are taken
    // from the record on this booth.
    EXPECT_EQ(withCloudJson(own, cloud), own);
    cloud["name"] = "生日";
    // A null clears the note. It must not be read as a missing field, which would leave the old
    // text standing.
    cloud["note"] = QJsonValue();
    cloud["negativeFolder"] = "/etc";
    // The same instant, but written in UTC. After the merge it must be in local time again and
    // still compare equal.
    cloud["startDateTime"] = own.start->toUTC().toString(Qt::ISODate);
    const Event merged = *withCloudJson(own, cloud);
    EXPECT_EQ(merged.name, "生日");
    EXPECT_EQ(merged.note, "");
    EXPECT_EQ(merged.start->timeSpec(), Qt::LocalTime);
    EXPECT_EQ(merged.start, own.start);
    EXPECT_EQ(merged.welcome.titleZh, "我们结婚了");
    EXPECT_EQ(merged.negativeFolder, "/photos");
    // The cloud record now names another event, so it is refused as a whole instead of being mixed
    // into this one.
    cloud["eventId"] = "evt-2";
    EXPECT_FALSE(withCloudJson(own, cloud));
}

TEST_F(EventServiceTest, KeepsEventsOverARestart) {
    const Event first = booth->add("小满的婚礼"), second = booth->add("a/b c");
    EXPECT_NE(first.id, second.id);
    // The slash and the space in "a/b c" both become underscores, so the name stays one folder
    // level: a_b_c.
    EXPECT_EQ(second.negativeFolder, folder.path() + "/snapkiosk_events/a_b_c/negatives");
    EXPECT_EQ(second.compositeFolder, folder.path() + "/snapkiosk_events/a_b_c/composite");
    async::wait(events().activate(first.id));
    async::wait(events().edit(first.id, [](Event &event) { event.location = "杭州"; }));
    events().countShot(first.id);
    events().setPrintedCount(first.id, 4);
    // The counts are changed by plain calls. This is the call that is waited for, so that they are
    // written before the restart below.
    async::wait(events().saveCounts());
    const QDateTime started = events().startedAt();

    restart();
    ASSERT_EQ(events().events().size(), 2);
    EXPECT_EQ(events().events()[0].id, second.id); // the newest first
    // An ASSERT, since the lines below dereference the active event.
    ASSERT_TRUE(events().activeEvent());
    EXPECT_EQ(events().activeEvent()->location, "杭州");
    EXPECT_EQ(events().activeEvent()->printedCount, 4);
    EXPECT_EQ(events().activeEvent()->status, EventStatus::Ongoing);
    EXPECT_TRUE(started.isValid());
    // The start of the running event is restored from disk and not set anew when the booth comes
    // up.
    EXPECT_EQ(events().startedAt(), started);
}

TEST_F(EventServiceTest, ADeletedEventStaysAwayUntilItIsRestored) {
    const Event event = booth->add("婚礼");
    async::wait(events().activate(event.id));
    async::wait(events().remove(event.id));
    // A merge takes the others' events first and then their deletions, as id and time. This one is
    // far later than the booth's own deletion and must replace it, or the stamp expected after the
    // restore would be lower.
    async::wait(events().merge({{}, {{event.id, 5'000'000'000'000}}})); // by a booth whose clock runs ahead
    restart();
    EXPECT_TRUE(events().isDeleted(event.id));
    EXPECT_FALSE(events().activeEvent());
    // Deleting twice is an error and doesn't pass silently. Restoring twice is treated the same
    // way below.
    EXPECT_EQ(errorOf(events().remove(event.id)), "活动不存在或已删除");

    async::wait(events().restore(event));
    EXPECT_EQ(errorOf(events().restore(event)), "活动已经恢复");
    restart();
    EXPECT_FALSE(events().isDeleted(event.id));
    // The stamp is the known deletion time plus one, 5'000'000'000'000 + 1, and not this booth's
    // clock, which is behind it.
    EXPECT_EQ(events().find(event.id)->updatedAt, 5'000'000'000'001); // so no other booth deletes it again
    // The event was active when it was deleted, but a restore doesn't make it active again.
    EXPECT_FALSE(events().activeEvent());
}

TEST_F(EventServiceTest, TheNewerWordOfTwoBoothsCounts) {
    async::wait(events().activate(booth->add("婚礼").id));
    async::wait(events().edit(events().activeEvent()->id, [](Event &event) { event.name = "小满的婚礼"; }));
    const Event event = *events().activeEvent();
    int changes = 0;
    QObject::connect(&events(), &EventService::changed, [&] { ++changes; });
    const auto merge = [this](const SharedEvents &others) { return async::wait(events().merge(others)); };
    // Builds what another booth would send. The age is subtracted from the stamp: 1 is older than
    // our record, 0 the same moment, -1 newer. The folder "/etc" is set so that the checks below
    // would notice if a folder were ever taken from there.
    const auto told = [](Event event, const QString &name, qint64 age) {
        event.name = name;
        event.updatedAt = *event.updatedAt - age;
        event.negativeFolder = "/etc";
        return toCloudJson(event);
    };
    Event other = event;
    other.id = "evt-1";

    // An older record loses, and one of the same age loses too. Nothing changes, so no signal may
    // be sent either.
    EXPECT_FALSE(merge({{told(event, "旧名", 1), told(event, "同时", 0)}, {}}));
    EXPECT_EQ(changes, 0);
    // One newer record of a known event and one event that is new here. The known one keeps its
    // folder, the new one gets a folder below this booth's own.
    EXPECT_TRUE(merge({{told(event, "新名", -1), told(other, "别处的活动", 0)}, {}}));
    EXPECT_EQ(events().activeEvent()->name, "新名");
    EXPECT_EQ(events().activeEvent()->negativeFolder, event.negativeFolder);
    EXPECT_TRUE(events().find("evt-1")->negativeFolder.startsWith(folder.path()));

    const qint64 edited = *events().activeEvent()->updatedAt;
    // This deletion is one older than the edit, so the event stays. The merge still answers true
    // although nothing here was deleted.
    EXPECT_TRUE(merge({{}, {{event.id, edited - 1}}})); // they must hear of the edit
    EXPECT_TRUE(events().activeEvent());
    // At the same stamp a deletion wins over the record, while an edit at the same stamp did not.
    // The id evt-2 is unknown here, but its deletion is remembered for the next merge.
    EXPECT_TRUE(merge({{}, {{event.id, edited}, {"evt-2", 7}}}));
    EXPECT_FALSE(events().activeEvent());
    other.id = "evt-2";
    other.updatedAt = 7;
    // Nothing gets through: the first record is not past the deletion at the edited stamp, the
    // second has stamp 7 and was deleted at 7, and a deletion at 6 is older than the one already
    // known.
    EXPECT_FALSE(merge({{told(event, "迟到", -1), told(other, "早已删除", 0)}, {{"evt-2", 6}}}));
    // An id that would lead out of a folder is refused, whatever its stamp.
    other.id = "../evt";
    EXPECT_FALSE(merge({{told(other, "危险", 0)}, {}}));
    EXPECT_EQ(events().events().size(), 1);

    // Nine past the old stamp is later than the deletion, so this record brings the event back.
    EXPECT_TRUE(merge({{told(event, "在别处恢复", -9)}, {}}));
    EXPECT_EQ(events().find(event.id)->name, "在别处恢复");
    EXPECT_EQ(events().find(event.id)->negativeFolder, event.negativeFolder); // as the bin knows it
    EXPECT_FALSE(events().isDeleted(event.id));
}

// Whoever hands over one party's photos would hand over the other's.
TEST_F(EventServiceTest, NoEventGetsTheFolderOfADeletedOne) {
    // With photos the name's folder stays taken after the deletion: the second event must get
    // another one and the restored event has its old one back. Without photos the second event
    // gets the freed folder, and then it is the restored event that must move.
    for (const bool hasPhotos : {true, false}) {
        const QString name = hasPhotos ? "婚礼" : "生日";
        const Event first = booth->add(name);
        if (hasPhotos) {
            QDir().mkpath(first.negativeFolder);
            events().countShot(first.id);
        }
        async::wait(events().remove(first.id));
        const Event second = booth->add(name);
        EXPECT_EQ(second.negativeFolder == first.negativeFolder, !hasPhotos);
        QDir().mkpath(second.negativeFolder);
        async::wait(events().restore(first));
        EXPECT_NE(events().find(first.id)->negativeFolder, second.negativeFolder);
        EXPECT_NE(events().find(first.id)->compositeFolder, second.compositeFolder);
        EXPECT_EQ(events().find(first.id)->negativeFolder == first.negativeFolder, hasPhotos);
        for (const QString &id : {first.id, second.id}) { // the usual one again
            const QString own = events().find(id)->negativeFolder;
            // An empty folder asks for the usual one. It must be the path the event already has,
            // not a further one chosen because this one is in use.
            async::wait(events().edit(id, [](Event &event) { event.negativeFolder.clear(); }));
            EXPECT_EQ(events().find(id)->negativeFolder, own);
        }
    }
}

TEST(EventPaths, LieInTheHomeFolderUnlessTheyAreWhole) {
    // The last part of the path is replaced by "composite". A path that doesn't begin at the root
    // is taken from the home folder, a slash at the end makes no difference, and an empty path
    // stays empty.
    const std::pair<const char *, QString> cases[] = {{"~/婚礼/底片", QDir::homePath() + "/婚礼/composite"},
                                                      {"婚礼/底片/", QDir::homePath() + "/婚礼/composite"},
                                                      {"/media/disk/底片", "/media/disk/composite"},
                                                      {"", ""}};
    for (const auto &[typed, composites] : cases)
        EXPECT_EQ(compositeFolderOf({.negativeFolder = typed}), composites) << typed;
}

TEST_F(EventServiceTest, AnEndedEventIsNoLongerTheGuests) {
    const Event event = booth->add("婚礼"), other = booth->add("生日");
    async::wait(events().activate(event.id));
    // The status alone doesn't make an event active: two are ongoing now, but the guests stay with
    // the activated one.
    async::wait(events().setStatus(other.id, EventStatus::Ongoing));
    EXPECT_EQ(events().activeEvent()->id, event.id);
    async::wait(events().setStatus(event.id, EventStatus::Completed));
    EXPECT_FALSE(events().activeEvent());
    EXPECT_EQ(errorOf(events().setStatus("evt-9", EventStatus::Ongoing)), "活动不存在或已删除");
    EXPECT_EQ(errorOf(events().edit("evt-9", [](Event &) {})), "活动不存在或已删除");
}

TEST_F(EventServiceTest, CountsAreNoEdits) {
    const Event event = booth->add("婚礼");
    events().setPrintedCount(event.id, 4);
    async::wait(events().edit(event.id, [&](Event &present) {
        // This also writes back the printed count from before it was set to 4. The edit must keep
        // the present count, or prints would be forgotten whenever somebody saves an open form.
        present = event; // an editor that still holds the old record
        present.name = "新名";
    }));
    const Event edited = *events().find(event.id);
    EXPECT_EQ(edited.printedCount, 4);
    // Both signals write into one list, so a single comparison shows that countShot sent its id
    // once, that saveCounts sent nothing, and that neither counted as a change of the event.
    QStringList told;
    QObject::connect(&events(), &EventService::changed, [&] { told << "changed"; });
    QObject::connect(&events(), &EventService::countsChanged, [&](const QString &id) { told << id; });
    events().countShot(event.id);
    async::wait(events().saveCounts());
    // If counting moved the stamp, this booth's record would win merges over real edits made
    // elsewhere.
    EXPECT_EQ(events().find(event.id)->updatedAt, edited.updatedAt);
    EXPECT_EQ(told, QStringList{event.id});
}

TEST_F(EventServiceTest, OneDamagedRecordTakesNoOtherAway) {
    const Event event = booth->add("婚礼");
    QStringList records = *booth->preferences.readTextList("kio_events");
    // One record whose id is no string, and one example event. Of the three records one is left,
    // and the problem text counts one: the example is left out without being called damaged.
    records << "{\"id\": 7}"
            << R"({"id": "evt-002", "name": "示例"})";
    async::wait(booth->preferences.writeTextList("kio_events", records));
    restart();
    EXPECT_EQ(events().events().size(), 1); // without the example of an old release
    EXPECT_TRUE(events().problem().startsWith("1 "));
    booth->add("生日");
    // Adding an event writes the list again. The unreadable text must be carried along unchanged,
    // at the end, instead of being dropped by that write.
    EXPECT_EQ(booth->preferences.readTextList("kio_events")->last(), "{\"id\": 7}");
}

TEST_F(EventServiceTest, FollowsFoldersOnlyWhereTheFilesWent) {
    Event event;
    event.negativeFolder = "/old/Documents/snapkiosk_events/婚礼/negatives";
    // The path from snapkiosk_events on is looked up below the given folder. While nothing lies
    // there the event keeps its old path.
    EXPECT_FALSE(followMovedFolders(event, folder.path()));
    QDir().mkpath(folder.filePath("snapkiosk_events/婚礼/negatives"));
    EXPECT_TRUE(followMovedFolders(event, folder.path()));
    EXPECT_EQ(event.negativeFolder, folder.filePath("snapkiosk_events/婚礼/negatives"));
}

TEST(EventService, TellsThatItsFileWasDamaged) {
    const QTemporaryDir folder;
    // A file full of x has no SQLite header, so it can't be opened as a database. Loading must get
    // over that without an exception and report it as a problem.
    replaceFile(folder.filePath("preferences.sqlite"), QByteArray(8192, 'x'));
    PreferencesStore preferences(folder.filePath("preferences.sqlite"));
    EventService events(preferences, folder.path());
    async::wait(events.load());
    EXPECT_TRUE(events.problem().contains("已损坏")) << events.problem().toStdString();
}

TEST(EventService, ChangesNothingBeforeItCouldRead) {
    const QTemporaryDir folder;
    PreferencesStore preferences(folder.filePath("preferences.sqlite"));
    // The key of the active event holds a bool where an id is expected, so reading it fails
    // although the file itself is whole.
    async::wait(preferences.writeBool("kio_active_event", true)); // no event's id
    EventService events(preferences, folder.path());
    EXPECT_NE(errorOf(events.load()), "");
    // After a failed load a change must fail as well. Otherwise the empty list in memory could be
    // saved over events that are still in the file.
    EXPECT_NE(errorOf(events.activate("evt-1")), "");
    EXPECT_TRUE(events.events().isEmpty());
}
