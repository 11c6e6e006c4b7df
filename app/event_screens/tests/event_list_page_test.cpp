/*
 * Uses the event list as a person does: creates, finds, ends, deletes, restores and edits events,
 * and checks the store, the notices and the route afterwards. The fixture's open() makes the model
 * and loads the page, so it comes before anything that needs an editor or a click. Events can also
 * be put straight into the store, where the page has to notice them. Saving and moving files go on
 * in the background, so the tests wait for a result before they read it.
 */
#include "base/files.h"
#include "event_screens/tests/event_booth.h"
#include "testing/page.h"
#include "testing/wait.h"
#include "ui/thumbnail_provider.h"

#include <QGuiApplication>
#include <QQmlEngine>
#include <QStyleHints>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>
#include <random>

namespace {

// The view stands last and is therefore destroyed first: the page goes before its model, and the
// model before the booth.
struct EventListPageTest : testing::Test {
    QTemporaryDir folder;
    EventBooth booth{folder.path()};
    EventService &events = booth.events;
    NoticeService &notices = booth.notices;
    std::unique_ptr<EventListModel> model;
    QQuickView view;

    // There is no model before this call. The provider has to be known to the engine before the
    // page loads, since images ask for it by name; the engine then owns it.
    void open(QSize size = {1280, 800}) {
        model = std::make_unique<EventListModel>(booth.list);
        view.engine()->addImageProvider(ThumbnailProvider::name, new ThumbnailProvider(folder.filePath("thumbnails")));
        ASSERT_TRUE(page::open(view, "EventScreens/EventListPage", *model, size));
    }
    void add(const QString &name, EventStatus status = EventStatus::Upcoming, const QString &location = {}) {
        Event wish;
        wish.name = name;
        wish.location = location;
        // The same month for all events, so that a search for "2024-05" finds them all.
        wish.date = QDateTime({2024, 5, 1}, {10, 0});
        wish.templateIds = QStringList{"tpl-001", "tpl-002"};
        booth.add(wish, status);
    }
    // Needs an open editor. The draft is a copy, so it has to be set again as a whole before the
    // model sees the change.
    void edit(const std::function<void(EventDraft &)> &type) {
        EventDraft draft = model->editor()->draft();
        type(draft);
        model->editor()->setDraft(draft);
    }
    bool hears(const QString &text) {
        return waitFor([&] { return notices.text() == text; });
    }
    // Chinese characters have no key of their own, so the text of the event carries them. They go
    // to the item that has the focus; click a field first.
    void type(const QString &text) {
        for (QChar c : text)
            QTest::sendKeyEvent(QTest::Click, &view, Qt::Key_unknown, c, {});
    }
};

} // namespace

TEST_F(EventListPageTest, APersonCreatesAndStartsAnEvent) {
    booth.navigator.setRoutes({"/dashboard", "/events"});
    // Starts in the other mode, so that the check for kiosk mode below shows what starting the
    // event did.
    booth.mode.set(AppMode::admin);
    open();
    EXPECT_TRUE(page::savePicture(view, "events_empty"));
    ASSERT_TRUE(page::click(view, "createEvent"));
    ASSERT_TRUE(page::click(view, "eventNameInput"));
    type("小满的婚礼");
    ASSERT_TRUE(page::click(view, "eventStart"));
    ASSERT_TRUE(page::click(view, "nextMonth"));
    EXPECT_TRUE(page::savePicture(view, "events_calendar"));
    // The editor proposes tomorrow, and the calendar has gone one month on from there. On 31 May
    // tomorrow is in June, so the page shows July.
    const QDate nextMonth = QDate::currentDate().addDays(1).addMonths(1);
    QDate party(nextMonth.year(), nextMonth.month(), 8);
    // Starting from the 8th, this ends on the 14th at the latest and stays within the month.
    while (party.dayOfWeek() != Qt::Wednesday) // in the middle, where the clock comes
        party = party.addDays(1);
    // The names of the days count months from 0: 8 July is "day-6-8".
    const auto day = page::placeOf(view, QStringLiteral("day-%1-%2").arg(party.month() - 1).arg(party.day()));
    const QObject *const hour = view.rootObject()->findChild<QObject *>("partHour");
    ASSERT_TRUE(day && hour);
    const QString before = hour->property("text").toString();
    QStyleHints &hints = *QGuiApplication::styleHints();
    const int interval = hints.mouseDoubleClickInterval();
    // Two taps within a minute now count as a double click, however slowly they come. The hints
    // belong to the whole application, so the old value is put back below.
    hints.setMouseDoubleClickInterval(60'000); // on a busy machine, too
    page::tap(view, *day);
    ASSERT_TRUE(page::placeOf(view, "clock"));
    // Taps the place kept from before, because the clock now covers the day. The hour must stay as
    // it was.
    page::tap(view, *day); // lands on the clock, and wasn't meant for it
    EXPECT_EQ(hour->property("text").toString(), before);
    hints.setMouseDoubleClickInterval(interval);
    EXPECT_TRUE(page::savePicture(view, "events_clock"));
    ASSERT_TRUE(page::click(view, "clock-18"));
    ASSERT_TRUE(page::click(view, "clock-30"));
    ASSERT_TRUE(page::click(view, "takeTime"));
    EXPECT_FALSE(model->editor()->canSave()); // guests need a template
    // The order of the taps matters: the template chosen first leads the list and becomes the
    // active one.
    ASSERT_TRUE(page::click(view, "choose-tpl-002"));
    ASSERT_TRUE(page::click(view, "choose-tpl-001"));
    EXPECT_TRUE(page::savePicture(view, "events_editor"));
    ASSERT_TRUE(page::click(view, "editorTab-2"));
    EXPECT_TRUE(page::placeOf(view, "blessingUnsaved")); // the server knows no event that nobody has saved
    EXPECT_TRUE(page::savePicture(view, "events_editor_blessings"));
    ASSERT_TRUE(page::click(view, "saveEvent"));
    // The editor goes away once the event is stored; before that the list may still be empty.
    ASSERT_TRUE(waitFor([&] { return !model->editor(); }));
    ASSERT_EQ(events.events().size(), 1);
    EXPECT_FALSE(events.activeEvent()); // it waits for its day
    const Event *const event = &events.events().first();
    EXPECT_EQ(event->name, "小满的婚礼");
    EXPECT_EQ(event->date, QDateTime(party, {18, 30}));
    EXPECT_EQ(event->templateIds, (QStringList{"tpl-002", "tpl-001"}));
    EXPECT_EQ(event->activeTemplateId, "tpl-002");
    ASSERT_TRUE(page::click(view, "start-" + event->id));
    EXPECT_TRUE(waitFor([&] { return booth.navigator.currentRoute() == "/dashboard"; }));
    EXPECT_TRUE(booth.mode.isKiosk());
    EXPECT_TRUE(events.activeEvent());
}

TEST_F(EventListPageTest, FindsAndEndsAnEvent) {
    add("林先生与陈女士的婚礼", EventStatus::Ongoing, "杭州西湖国宾馆");
    add("公司年会", EventStatus::Completed);
    add("豆豆的生日派对，名字很长很长很长很长很长很长很长很长很长很长很长很长", EventStatus::Upcoming, "上海");
    add("新品发布会");
    open();
    booth.folders.setProblem(EventFolders::Photos, "照片正保存到备用文件夹 /备用（磁盘已满）");
    EXPECT_TRUE(page::savePicture(view, "events_list"));

    const auto shows = [&](int count) { return waitFor([&] { return model->shown() == count; }); };
    // Finds all four by their date. The next search finds one by its place, with the spaces around
    // the word ignored.
    model->setQuery("2024-05");
    EXPECT_TRUE(shows(4));
    model->setQuery(" 西湖 ");
    EXPECT_TRUE(shows(1));
    model->setQuery("");
    // None of the four is cancelled, so the list is empty until the filters are cleared.
    ASSERT_TRUE(page::click(view, "event-filter-cancelled"));
    EXPECT_TRUE(shows(0));
    EXPECT_TRUE(page::savePicture(view, "events_no_match"));
    ASSERT_TRUE(page::click(view, "event-clear-filters"));
    EXPECT_TRUE(shows(4));

    // The newest event comes first, so the one added first is the last.
    const QString wedding = events.events().last().id;
    // Leaves one card, so that the menu to be tapped is in sight.
    model->setQuery("西湖");
    ASSERT_TRUE(page::click(view, "event-status-menu-" + wedding));
    EXPECT_TRUE(page::savePicture(view, "events_status"));
    ASSERT_TRUE(page::click(view, "event-set-status-completed"));
    EXPECT_EQ(events.find(wedding)->status, EventStatus::Ongoing); // not without a yes
    EXPECT_TRUE(page::savePicture(view, "events_end"));
    ASSERT_TRUE(page::click(view, "dialogConfirm"));
    EXPECT_TRUE(hears("「林先生与陈女士的婚礼」已设为已结束"));
    EXPECT_EQ(events.find(wedding)->status, EventStatus::Completed);
}

TEST_F(EventListPageTest, ADeletedEventComesBackFromTheBin) {
    add("小满的婚礼");
    add("公司年会");
    // The wedding was added first and so stands last; after it is restored it is expected at the
    // front.
    const QString wedding = events.events().last().id;
    open({1080, 1920});
    ASSERT_TRUE(page::click(view, "delete-" + wedding));
    EXPECT_TRUE(page::savePicture(view, "events_delete"));
    ASSERT_TRUE(page::click(view, "moveFiles"));
    ASSERT_TRUE(page::click(view, "deleteEvent"));
    EXPECT_TRUE(hears("活动已删除并从相册隐藏，照片已移入本软件回收站。"));
    EXPECT_EQ(model->shown(), 1);
    // A second removal of the same event has to be refused with a notice instead of making another
    // record in the bin.
    model->remove(wedding, true); // its files are in the bin, but not by this
    EXPECT_EQ(notices.text(), "活动不存在或已删除");
    ASSERT_TRUE(page::click(view, "openBin"));
    EXPECT_TRUE(page::savePicture(view, "events_bin"));
    ASSERT_TRUE(page::click(view, "restore-0"));
    EXPECT_TRUE(hears("活动与本地照片已恢复"));
    EXPECT_EQ(events.events().first().id, wedding);
    ASSERT_TRUE(page::click(view, "openBin"));
    EXPECT_TRUE(page::savePicture(view, "events_bin_empty"));
}

// Another booth adds, deletes and restores events while a menu is open here and files move: only what was tapped
// changes.
TEST_F(EventListPageTest, AMenuStaysWithItsEventWhateverOtherBoothsDo) {
    // The fixed seed gives the same row of random numbers in each run, so that a failure can be
    // repeated.
    std::mt19937 random(5);
    for (int i = 0; i < 4; ++i)
        add(QStringLiteral("婚礼 %1").arg(i));
    open();
    // What others have deleted, with its content, so that it can be brought back later.
    QMap<QString, Event> gone;
    // Sends one change as another booth would: it restores an event from gone, deletes one or adds
    // one. The second condition is drawn at random, so all three kinds come up in a mixed order.
    const auto changeElsewhere = [&] {
        SharedEvents word;
        const Event any = events.events()[qsizetype(random() % events.events().size())];
        // Newer than the event's own stamp even if that runs ahead of the clock; an older word
        // would lose against what is stored here.
        const qint64 later = nextStamp(any, QDateTime::currentMSecsSinceEpoch()) + 1000;
        if (!gone.isEmpty() && random() % 2) {
            Event event = gone.take(gone.firstKey());
            // A restored event has to be newer than its deletion, so it gets the deletion's stamp
            // plus one.
            event.updatedAt = events.deletedEvents()[event.id] + 1;
            word.events << toCloudJson(event);
        } else if (events.events().size() > 3 && random() % 2) {
            // Deletes only while more than three events are left, so this branch leaves at least
            // three to pick from.
            gone[any.id] = any;
            word.deleted[any.id] = later;
        } else {
            Event event = any;
            event.id = QStringLiteral("evt-other-%1").arg(random());
            event.name = "别处新建";
            event.updatedAt = later;
            word.events << toCloudJson(event);
        }
        async::wait(events.merge(word));
    };
    for (int step = 0; step < 12; ++step) {
        const QString tapped = events.events().first().id; // it lies in sight
        ASSERT_TRUE(page::click(view, "event-status-menu-" + tapped));
        // The menu is already open while these three changes arrive. They can move its event in
        // the list, or delete it.
        for (int change = 0; change < 3; ++change)
            changeElsewhere();
        // Taken after the changes and before the next tap, so that any other difference found
        // below comes from the tap.
        QMap<QString, EventStatus> expected;
        for (const Event &event : events.events())
            expected[event.id] = event.status;
        // The opposite of the present status, so that a tap that did nothing would be noticed. If
        // the event is gone, this value isn't used.
        const QString wish = expected.value(tapped) == EventStatus::Ongoing ? "upcoming" : "ongoing";
        if (expected.contains(tapped)) {
            ASSERT_TRUE(page::click(view, "event-set-status-" + wish));
            ASSERT_TRUE(waitFor([&] { return eventStatusKey(events.find(tapped)->status) == wish; }));
            expected[tapped] = events.find(tapped)->status;
        } else { // the menu has gone with it
            const QObject *const menu = view.rootObject()->findChild<QObject *>("eventStatuses");
            ASSERT_TRUE(menu && waitFor([&] { return !menu->property("visible").toBool(); }));
        }
        for (const Event &event : events.events())
            EXPECT_EQ(event.status, expected.value(event.id)) << step << event.name.toStdString();
        if (random() % 3 == 0 && events.find(tapped)) { // whose files move while the next one is tapped
            // Waits for the deletion but not for the files, so the next round begins while they
            // may still be moving.
            async::detach(&booth.bin, discarded(booth.bin.remove(tapped, true)), [](const Problem &) {});
            ASSERT_TRUE(waitFor([&] { return events.isDeleted(tapped); }));
        }
    }
    // Files may still be on their way, and the records are final only when all tasks have ended.
    ASSERT_TRUE(async::finishAll(std::chrono::seconds(60)));
    for (const RecycleRecord &record : async::wait(booth.bin.records()))
        EXPECT_FALSE(events.find(record.event.id) && record.holdsFiles());
}

TEST_F(EventListPageTest, DressesTheWelcomePage) {
    QImage photo(4000, 3000, QImage::Format_RGB32);
    photo.fill(QColor("#7a5548"));
    ASSERT_TRUE(photo.save(folder.filePath("couple.jpg")));
    // Has the name of a picture but the content of a text, so the name alone must not be enough.
    replaceFile(folder.filePath("text.png"), "no picture");
    add("小满的婚礼");
    const QString id = events.events().first().id;
    open({1920, 1080});
    model->edit(id);
    ASSERT_TRUE(page::click(view, "editorTab-1"));
    EXPECT_TRUE(page::savePicture(view, "events_welcome"));
    model->editor()->choosePicture(folder.filePath("text.png"));
    EXPECT_TRUE(waitFor([&] { return !model->editor()->isReadingPicture(); }));
    EXPECT_EQ(model->editor()->pictureProblem(), "无法识别这张图片，请使用 PNG、JPG 或 WebP");
    model->editor()->choosePicture(folder.filePath("couple.jpg"));
    EXPECT_TRUE(waitFor([&] { return model->editor()->pictureSize() == QSize(4000, 3000); }));
    edit([](EventDraft &draft) {
        draft.titleZh = "小满 & 阿哲";
        // A slogan of nothing but spaces counts as empty, and the usual slogan is expected in its
        // place after saving.
        draft.sloganZh = " ";
    });
    EXPECT_TRUE(page::savePicture(view, "events_welcome_picture"));

    // Meanwhile another booth has changed the place.
    async::wait(events.edit(id, [](Event &event) { event.location = "杭州"; }));
    ASSERT_TRUE(page::click(view, "saveEvent"));
    ASSERT_TRUE(waitFor([&] { return !model->editor(); }));
    const Event event = *events.find(id);
    // The draft still held the old place, but nobody edited it here, so saving must not write it
    // over the new one.
    EXPECT_EQ(event.location, "杭州");
    EXPECT_EQ(event.welcome.titleZh, "小满 & 阿哲");
    EXPECT_EQ(event.welcome.sloganZh, WelcomeConfig().sloganZh);
    // With the chosen file gone, the stored path can only exist if saving made a copy.
    QFile::remove(folder.filePath("couple.jpg"));
    EXPECT_TRUE(QFile::exists(event.welcome.backgroundImagePath));
}

TEST_F(EventListPageTest, KeepsWhatWasTypedWhenItCantBeSaved) {
    open();
    model->edit("");
    edit([](EventDraft &draft) {
        draft.name = "婚礼";
        draft.templateIds = QStringList{"tpl-001"};
        // Linux lets nobody make folders in /proc, not even root, so creating the event fails
        // there on any such machine.
        draft.folder = "/proc/婚礼/底片";
    });
    model->editor()->save();
    EXPECT_TRUE(hears("创建失败: 无法写入文件夹 /proc/婚礼/底片"));
    EXPECT_TRUE(events.events().isEmpty());
    // The editor is still open with its draft, and saving can be tried again.
    EXPECT_TRUE(model->editor()->canSave());

    add("小满的婚礼");
    const QString id = events.events().first().id;
    model->edit(id);
    // The event goes while its editor is open, so saving has nothing left to change. The typed
    // note has to stay in the draft.
    async::wait(events.remove(id));
    edit([](EventDraft &draft) { draft.amountNote = "明天"; });
    model->editor()->save();
    EXPECT_TRUE(hears("更新失败: 活动不存在或已删除"));
    EXPECT_EQ(model->editor()->draft().amountNote, "明天");
}

// The originals went to the couple's stick.
TEST_F(EventListPageTest, AnEmptiedFolderBecomesTheUsualOne) {
    open();
    add("婚礼");
    // A copy from before the change; it remembers the usual folder that is expected back at the
    // end.
    const Event event = events.events().first();
    async::wait(events.edit(event.id, [](Event &event) { event.negativeFolder = "/media/stick"; }));
    model->edit(event.id);
    edit([](EventDraft &draft) { draft.folder.clear(); });
    model->editor()->save();
    EXPECT_TRUE(waitFor([&] { return events.find(event.id)->negativeFolder == event.negativeFolder; }));
}

// The editor proposes tomorrow, and stores what it shows.
TEST_F(EventListPageTest, TellsWhoseTheNextGuestsAre) {
    open();
    // Creates one event by way of the editor. An empty id opens it for a new event, and months
    // moves the proposed start; 0 leaves it as it was.
    const auto make = [&](const QString &name, int months) {
        model->edit("");
        edit([&](EventDraft &draft) {
            draft.name = name;
            draft.start = draft.start.addMonths(months);
            draft.templateIds = QStringList{"tpl-001"};
        });
        // Read before the click, since the draft goes away with the editor.
        const QDateTime shown = model->editor()->draft().start;
        EXPECT_TRUE(page::click(view, "saveEvent"));
        EXPECT_TRUE(waitFor([&] { return !model->editor(); }));
        EXPECT_EQ(events.events().first().date, shown);
    };
    make("下月的婚礼", 1);
    EXPECT_FALSE(events.activeEvent());
    EXPECT_TRUE(hears("事件「下月的婚礼」已创建，" + events.events().first().date.toString("M/d HH:mm") + " 开始"));
    // The start is left as proposed, so this event becomes active at once. Those moved by a month
    // wait, and the third one must not take over from this one.
    make("今晚的派对", 0);
    EXPECT_TRUE(hears("事件「今晚的派对」已创建并激活 📸"));
    make("下月的年会", 1);
    EXPECT_EQ(events.activeEvent()->name, "今晚的派对");
    EXPECT_TRUE(notices.text().endsWith("；今天的照片仍归「今晚的派对」")) << notices.text().toStdString();
}

TEST_F(EventListPageTest, MayCloseWhileAnEventIsSaved) {
    open();
    model->edit("");
    edit([](EventDraft &draft) {
        draft.name = "婚礼";
        draft.templateIds = QStringList{"tpl-001"};
    });
    model->editor()->save();
    // The page goes before the model it is bound to. The save has begun by then and has to finish
    // without either of them.
    view.setSource({});
    model.reset();
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(5)));
    EXPECT_EQ(events.events().size(), 1);
    EXPECT_TRUE(events.activeEvent()); // nobody said that it is for another day
}
