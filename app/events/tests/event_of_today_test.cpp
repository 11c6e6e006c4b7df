#include "photos/tests/booth.h"

#include <QDir>
#include <QTemporaryDir>
#include <filesystem>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(EventOfToday, FollowsTheDaysThatNobodyHasPlanned) {
    const QTemporaryDir folder;
    Booth booth(folder.path());
    booth.setRoot(folder.filePath("photos"));
    const auto nameOf = [](int daysAgo) { return QDate::currentDate().addDays(-daysAgo).toString("yyyy-MM-dd 活动"); };
    const auto today = [&] { return async::wait(booth.today.find()); };
    const auto start = [&](const QString &name, int hoursAgo) {
        const Event event = booth.add(name);
        const QDateTime made = QDateTime::currentDateTime().addSecs(-hoursAgo * 3600);
        async::wait(booth.events.edit(event.id, [&](Event &event) { event.createdAt = made; }));
        async::wait(booth.events.activate(event.id));
        return event;
    };
    EXPECT_EQ(today().eventName, nameOf(0));
    EXPECT_EQ(today().eventId, booth.events.activeEvent()->id);

    const Event planned = start("婚礼", 100);
    EXPECT_EQ(today().eventId, planned.id) << "the operator ends it";

    // The party goes past midnight, here and at another booth.
    const Event earlier = start(nameOf(2), 60);
    const Event yesterday = start(nameOf(1), 30);
    const PhotoGroup guest = booth.start(yesterday);
    booth.save(guest, "photo");
    EXPECT_EQ(today().eventId, yesterday.id);
    std::filesystem::last_write_time((guest.folder + "/.batches").toStdU16String(),
                                     std::filesystem::file_time_type::clock::now() - 5h);
    booth.today.setLastPrint([](const QString &) { return QDateTime::currentDateTime().addSecs(-3600); });
    EXPECT_EQ(today().eventId, yesterday.id);
    booth.today.setLastPrint([](const QString &) { return QDateTime(); });
    booth.today.setIsShared([] { return true; });
    EXPECT_EQ(today().eventName, nameOf(0));
    EXPECT_EQ(booth.events.events().size(), 4) << "the one of today that was there";
    EXPECT_EQ(booth.events.activeEvent()->name, nameOf(0));
    EXPECT_EQ(booth.events.find(earlier.id)->status, EventStatus::Completed);
    EXPECT_EQ(booth.events.find(yesterday.id)->status, EventStatus::Ongoing) << "perhaps at a booth without a line";
    booth.today.setIsShared([] { return false; });
    async::wait(booth.events.activate(yesterday.id));
    EXPECT_EQ(today().eventName, nameOf(0));
    EXPECT_EQ(booth.events.find(yesterday.id)->status, EventStatus::Completed);
    async::wait(booth.events.choose(yesterday.id));
    EXPECT_EQ(today().eventId, yesterday.id) << "the operator goes on with it";
    async::wait(booth.events.activate(yesterday.id));
    EXPECT_EQ(today().eventName, nameOf(0)) << "nobody has chosen it";

    // Another store signs in, and the first one again: each one's guests have their own.
    const QString first = today().eventId;
    booth.today.setIsOurs([&](const QString &id) { return id != first; });
    const QString second = today().eventId;
    EXPECT_NE(second, first);
    EXPECT_EQ(today().eventId, second);
    EXPECT_EQ(booth.events.find(first)->status, EventStatus::Ongoing) << "it may go on at another booth";
    booth.today.setIsOurs([&](const QString &id) { return id == first; });
    EXPECT_EQ(today().eventId, first);
    async::wait(booth.events.activate(planned.id));
    EXPECT_EQ(today().eventId, planned.id) << "whoever signs in, the operator ends it";
}
