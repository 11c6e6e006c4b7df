/*
 * Tries the countdown, the notices and the QML controls. The countdown and the notices are called
 * directly, with times of a few milliseconds where something has to run out and an hour where it
 * must not. The controls stand in a real window and get keys, clicks and touches. Their QML
 * snippets keep what a control reports in properties of their own, such as `told` or `settled`,
 * and the tests read these back through the root item. Many steps build on the state that the step
 * before has left, so their order matters.
 */
#include "testing/page.h"
#include "testing/wait.h"
#include "ui/countdown_ticker.h"
#include "ui/notice_service.h"
#include "ui/typing.h"
#include "ui/unread_list.h"

#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(CountdownTicker, TellsEachSecondAndFinishesOnce) {
    CountdownTicker ticker(5ms);
    QList<int> old, ticks;
    int finished = 0;
    ticker.start(
        9, [&](int remaining) { old << remaining; }, [&] { ADD_FAILURE() << "was replaced"; });
    ticker.start(
        2, [&](int remaining) { ticks << remaining; }, [&] { ++finished; });
    EXPECT_TRUE(waitFor([&] { return finished == 1; }));
    // The first tick comes within start() itself: 9 is told before the second start replaces that
    // countdown, and nothing more of it may follow.
    EXPECT_EQ(old, QList<int>{9});
    EXPECT_EQ(ticks, (QList<int>{2, 1, 0}));
    // Seconds are held between 0 and 600: -3 tells 0 and leaves nothing running, 1000 tells 600.
    // No event is handled between start() and the checks, so just the first tick is seen. cancel()
    // keeps the long countdown from running on into what follows.
    for (const auto &[seconds, total] : {std::pair(-3, 0), std::pair(1000, 600)}) {
        ticks.clear();
        ticker.start(
            seconds, [&](int remaining) { ticks << remaining; }, [] { ADD_FAILURE(); });
        EXPECT_EQ(ticks, QList<int>{total});
        EXPECT_EQ(ticker.isRunning(), total > 0);
        ticker.cancel();
    }
}

TEST(NoticeService, ANewNoticeTakesThePlaceOfTheOld) {
    NoticeService notices;
    bool undone = false;
    notices.show("已删除", NoticeService::Success, 1h, {"撤销", [&] { undone = true; }});
    // Runs the action that came with the notice and takes the notice away.
    notices.act();
    EXPECT_TRUE(undone);
    EXPECT_EQ(notices.text(), "");
    notices.show("第一条", NoticeService::Info, 1ms);
    notices.show("第二条", NoticeService::Problem, 1h);
    // Longer than the 1 ms of the first notice: if its time still ran, it would clear the second
    // one here.
    QTest::qWait(5);
    EXPECT_EQ(notices.text(), "第二条");
}

TEST(NoticeService, TheOperatorsNoticesWaitWhileGuestsUseTheBooth) {
    NoticeService notices;
    QStringList shown;
    QObject::connect(&notices, &NoticeService::changed, [&] {
        if (!notices.text().isEmpty()) shown << notices.text();
    });
    // Good news that is on the screen when guests come is dropped: it is missing from the list
    // that is expected below. A problem comes back once they have left, as the end of this test
    // shows.
    notices.show("已删除", NoticeService::Success, 1h);
    notices.setGuestsPresent(true);
    EXPECT_EQ(notices.text(), ""); // not theirs
    for (const char *text : {"照片在备用文件夹 /a", "相机补传了 /b", "照片在备用文件夹 /a"})
        notices.show(text, NoticeService::Info, 5ms);
    notices.tellGuests("请联系工作人员", NoticeService::Info, 5ms);
    EXPECT_TRUE(waitFor([&] { return notices.text().isEmpty(); }));

    shown.clear();
    notices.setGuestsPresent(false);
    notices.show("语言已更新", NoticeService::Success, 5ms); // the answer to a tap comes at once
    EXPECT_TRUE(waitFor([&] { return notices.text().isEmpty(); }));
    // The text that was given twice waits once. The answer to the tap breaks into the first
    // notice, which is then shown again before the next has its turn.
    EXPECT_EQ(shown, (QStringList{"照片在备用文件夹 /a", "语言已更新", "照片在备用文件夹 /a", "相机补传了 /b"}));

    notices.show("磁盘已满", NoticeService::Problem, 1h);
    notices.setGuestsPresent(true);
    notices.setGuestsPresent(false);
    EXPECT_EQ(notices.text(), "磁盘已满"); // what is wrong must be read
}

TEST(NoticeService, AnswersWhoeverTappedWhileTheyAreThere) {
    NoticeService notices;
    notices.setGuestsPresent(true); // they run the open gallery themselves
    notices.setPage(1);
    // The answer belongs to the page that is open when it is taken, here 1. It reaches the guests
    // while that page stays; after setPage(2) the same object shows them nothing.
    const NoticeService::Answer answer = notices.answer();
    notices.info("相机已连接"); // news for the operator
    answer.problem("没有可用的打印机");
    EXPECT_EQ(notices.text(), "没有可用的打印机");
    notices.setPage(2); // of the next guests
    EXPECT_EQ(notices.text(), "");
    answer.success("已加印");
    EXPECT_EQ(notices.text(), "");
    notices.setGuestsPresent(false);
    // All three are kept for the operator, in the order in which they came: the problem although
    // guests have seen it, the news that had to wait, and the success that came too late for its
    // page. act() puts each away so that the next one follows.
    for (const char *text : {"没有可用的打印机", "相机已连接", "已加印"}) {
        EXPECT_EQ(notices.text(), text);
        notices.act();
    }
}

TEST(NoticeService, OfWhatStaysWrongOnlyTheLatestWordWaits) {
    NoticeService notices;
    notices.setGuestsPresent(true);
    // A later warning with the same key takes the place of the one that waits, and an empty text
    // withdraws it. So three words about photos leave one, and two about the printer leave none.
    for (const char *photos : {"1 张照片还未保存", "2 张照片还未保存", "3 张照片还未保存"})
        notices.warn("photos", photos);
    notices.warn("printer", "缺纸");
    notices.warn("printer", {}); // it has paper again
    notices.show("已删除", NoticeService::Info, 1h);
    notices.setGuestsPresent(false);
    EXPECT_EQ(notices.text(), "3 张照片还未保存");
    notices.act();
    EXPECT_EQ(notices.text(), "已删除");
}

TEST(UnreadList, NamesAllThatTheOperatorHasNotRead) {
    for (const bool areGuestsThere : {true, false}) {
        NoticeService notices;
        UnreadList photos(notices, "photos");
        notices.setGuestsPresent(areGuestsThere);
        for (const char *photo : {"IMG_1", "IMG_2", "IMG_3"})
            photos.add(photo);
        notices.setGuestsPresent(false);
        EXPECT_EQ(notices.text(), "IMG_1\nIMG_2\nIMG_3");
        // The names came on the screen as they were added if no guests were there. When that
        // notice has run out they count as read, so IMG_4 begins a new list instead of joining the
        // three.
        if (areGuestsThere) continue;
        ASSERT_TRUE(waitFor([&] { return notices.text().isEmpty(); })); // it has had its time
        photos.add("IMG_4");
        EXPECT_EQ(notices.text(), "IMG_4");
    }
}

namespace {

// Makes a control in a window of its own.
struct ControlTest : testing::Test {
    QQuickView view;
    // Puts the imports before the snippet, so a test writes the bare control. A further call in
    // the same test adds another item; the earlier ones stay in the window until they are deleted.
    QQuickItem *make(const QByteArray &qml) {
        view.engine()->addImportPath("qrc:/qt/qml");
        component = std::make_unique<QQmlComponent>(view.engine());
        component->setData("import QtQuick\nimport Kiosk.Ui\n" + qml,
                           {"qrc:/Control.qml"}); // its complaints fail tests
        auto *item = qobject_cast<QQuickItem *>(component->create());
        EXPECT_TRUE(item) << component->errorString().toStdString();
        // The visual parent brings the item into the scene; the QObject parent owns it, since what
        // create() returns belongs to the caller.
        item->setParentItem(view.contentItem());
        item->setParent(&view);
        view.resize(600, 400);
        view.show();
        return item;
    }
    // Declared after the view and so destroyed before it, as it was made with the view's engine.
    std::unique_ptr<QQmlComponent> component;
};

} // namespace

TEST_F(ControlTest, PercentFieldCommitsWithinItsLimitsAndShowsWhatWasTaken) {
    QQuickItem *field = make(R"(PercentField { objectName: "percent"; width: 300; value: taken
                                 property real taken: 50; property var told: []
                                 onChanged: value => { told.push(value); taken = Math.min(value, 80); } })");
    // The owner takes at most 80, and the field must show what the owner holds. 150 is told as 100
    // and shown as 80. 90 leaves the owner at 80, so the field has to drop its own text. 0.5 is
    // raised to 1. "abc" is told to nobody, and 1 comes back. 33.333 is told in full but shown
    // with two decimals.
    const struct {
        const char *typed, *shown;
    } cases[] = {{"150", "80"}, {"90", "80"}, {"0.5", "1"}, {"abc", "1"}, {"33.333", "33.33"}};
    for (const auto &[typed, shown] : cases) {
        ASSERT_TRUE(page::click(view, "percentInput"));
        QTest::keyClick(&view, Qt::Key_A, Qt::ControlModifier);
        for (const char *key = typed; *key; ++key)
            QTest::keyClick(&view, *key);
        QTest::keyClick(&view, Qt::Key_Return);
        EXPECT_EQ(field->findChild<QQuickItem *>("percentInput")->property("text"), shown) << typed;
    }
    ASSERT_TRUE(page::click(view, "percentInput"));
    // Nothing was typed, so nothing is told. Reading the field's text back would turn 33.333 into
    // 33.33.
    QTest::keyClick(&view, Qt::Key_Return); // only looked at: 33.333 stays
    addTypingHabits(view);
    ASSERT_TRUE(page::click(view, "percentInput"));
    QTest::keyClick(&view, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(&view, '7');
    // A click into the field that is being typed in commits nothing: still the four values from
    // the cases. The click at 500, 300 lies outside the field, which is 300 wide, and commits the
    // 7.
    ASSERT_TRUE(page::click(view, "percentInput"));
    EXPECT_EQ(field->property("told").toList().size(), 4); // still typing
    QTest::mouseClick(&view, Qt::LeftButton, {}, {500, 300});
    EXPECT_EQ(field->property("told").toList(), (QVariantList{100.0, 90.0, 1.0, 33.333, 7.0}));
}

TEST_F(ControlTest, ATextThatIsCutSettles) {
    // The wrapped label is tried at each whole height from 50 to 79, since a layout that never
    // settles may do so at just a few of them.
    for (int height = 50; height < 80; ++height) // a binding loop fails the test
        delete make("AppText { role: AppText.Label; width: 120; wrapMode: Text.Wrap; elide: Text.ElideRight\n"
                    "text: '第一行文字和第二行文字第一行文字和第二行文字'; height: " +
                    QByteArray::number(height) + "}");
}

TEST_F(ControlTest, SyncedTextFieldKeepsTheCaret) {
    QQuickItem *field = make(R"(SyncedTextField { value: "hello" })");
    auto *input = field->property("input").value<QQuickItem *>();
    input->setProperty("cursorPosition", 5);
    // The new text is shorter than the caret's place, so 5 comes down to 2, the end of "ab".
    field->setProperty("value", "ab");
    EXPECT_EQ(input->property("text"), "ab");
    EXPECT_EQ(input->property("cursorPosition"), 2);
}

TEST_F(ControlTest, TextsFillTheirPlaces) {
    QQuickItem *item = make(R"(Item { property string shown: Texts.get("shots", {shot: 2})
                                       property string title: Texts.get("title")
                                       Component.onCompleted: Texts.table = {title: "Booth", shots: "第 {shot} / {total} 张"} })");
    // The table is set when the item is complete, after the two properties were first read, so
    // they must follow the change. A placeholder without a value, here {total}, stays as it is
    // written.
    EXPECT_EQ(item->property("shown"), "第 2 / {total} 张");
    EXPECT_EQ(item->property("title"), "Booth");
}

TEST_F(ControlTest, KeysReachWhatFingersReach) {
    QQuickItem *item = make(R"(Item { property string option; property int tab: -1; property int yes; property int no
                                       OptionSelector { options: ["a", "b"]; value: "a"; onChosen: option => parent.option = option }
                                       TabStrip { y: 50; tabs: ["一", "二"]; onChosen: index => parent.tab = index }
                                       ConfirmDialog { objectName: "question"; onConfirmed: ++item.yes; onClosed: ++item.no }
                                       id: item })");
    addTypingHabits(view);
    // Key focus needs an active window; without it the Tabs would lead nowhere.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&view));
    const auto press = [this](Qt::Key key) { QTest::keyClick(&view, key); };
    // Two Tabs lead to the second option, which Space takes. The third goes on to the first tab of
    // the strip, which Return takes.
    press(Qt::Key_Tab);
    press(Qt::Key_Tab);
    press(Qt::Key_Space);
    EXPECT_EQ(item->property("option"), "b");
    press(Qt::Key_Tab);
    press(Qt::Key_Return);
    EXPECT_EQ(item->property("tab"), 0);

    auto *const question = item->findChild<QObject *>("question");
    // The counts add up over the three rounds, and `no` counts every closing, also the one after a
    // yes. Escape gives 0 and 1. Return confirms a plain question, which gives 1 and 2. With
    // danger set, Return closes without confirming, so `yes` stays at 1.
    for (const auto &[key, danger, yes, no] :
         {std::tuple(Qt::Key_Escape, false, 0, 1), {Qt::Key_Return, false, 1, 2}, {Qt::Key_Return, true, 1, 3}}) {
        question->setProperty("danger", danger);
        QMetaObject::invokeMethod(question, "open");
        ASSERT_TRUE(waitFor([&] { return question->property("opened").toBool(); }));
        press(key);
        EXPECT_TRUE(waitFor([&] { return item->property("no") == no; }));
        EXPECT_EQ(item->property("yes"), yes);
    }
}

TEST_F(ControlTest, ASliderTakesNoValueFromAFingerThatPassesOverIt) {
    QQuickItem *item = make(R"(Item { id: item; property real owned: 50; property int settled
                                      ValueSlider { objectName: "slider"; x: 100; y: 100; width: 312; height: 44; to: 100; stepSize: 1
                                                    value: item.owned; onMoved: item.owned = value; onSettled: ++item.settled } })");
    ASSERT_TRUE(page::placeOf(view, "slider"));
    auto *const finger = QTest::createTouchDevice();
    const auto drag = [&](QPoint from, QPoint by) {
        QTest::touchEvent(&view, finger).press(0, from, &view);
        // Moves in five steps, as a finger does, so that the slider can tell the direction before
        // the finger is lifted.
        for (int step = 1; step <= 5; ++step)
            QTest::touchEvent(&view, finger).move(0, from + by * step / 5, &view);
        QTest::touchEvent(&view, finger).release(0, from + by, &view);
    };
    drag({306, 110}, {10, 30}); // it ends over the slider, which is as high as a finger
    EXPECT_EQ(item->property("owned"), 50);
    EXPECT_EQ(item->property("settled"), 0);
    // 67 here and 33 below are what a track of 300 gives that begins 6 inside the slider: (306 -
    // 106) / 300 and (206 - 106) / 300, rounded to the step of 1.
    page::tap(view, {306, 120});
    EXPECT_EQ(item->property("owned"), 67);
    // More sideways than down, 100 against 90, so it counts as sliding. The finger ends at y 210,
    // far below the slider, and is followed all the same. The tap and this drag settle once each.
    drag({306, 120}, {-100, 90});
    EXPECT_EQ(item->property("owned"), 33);
    EXPECT_EQ(item->property("settled"), 2);
    // The owner's value must still come through after people have moved the slider. A binding that
    // the move had broken would leave it at 33.
    item->setProperty("owned", 80);
    auto *const slider = item->findChild<QObject *>("slider");
    EXPECT_EQ(slider->property("value"), 80);

    QTest::touchEvent(&view, finger).press(0, QPoint(350, 120), &view);
    QTest::touchEvent(&view, finger).move(0, QPoint(250, 120), &view);
    ASSERT_TRUE(waitFor([&] { return item->property("owned") != 80; }));
    slider->setProperty("enabled", false); // such as while a camera reads its settings
    EXPECT_EQ(item->property("settled"), 3) << "what was moved is let go";
    QTest::touchEvent(&view, finger).release(0, QPoint(250, 120), &view);
}

TEST_F(ControlTest, RowsThatHaveJustMovedTakeNoTap) {
    QQuickItem *item = make(R"(Item { property alias taking: rows.count
                                      ListModel { id: list; ListElement { name: "a" } ListElement { name: "b" } }
                                      SettledRows { id: rows; target: list }
                                      function come(row: int) { list.insert(row, {name: "new"}) }
                                      function go(row: int) { list.remove(row) } })");
    const auto taking = [&] { return item->property("taking").toDouble(); };
    EXPECT_EQ(taking(), qInf());
    // The number says how many rows at the top still take a tap. A row added at 2 leaves rows 0
    // and 1. Removing row 1 leaves one. The next row added at 2 doesn't raise that again, since
    // the lower rows have not settled yet. Infinity means that all of them take taps.
    for (const auto &[change, row, left] : {std::tuple{"come", 2, 2}, {"go", 1, 1}, {"come", 2, 1}}) {
        QMetaObject::invokeMethod(item, change, Q_ARG(int, row));
        EXPECT_EQ(taking(), left) << change << " " << row;
    }
    EXPECT_TRUE(waitFor([&] { return taking() == qInf(); }));
}

TEST_F(ControlTest, AnyColourCanBeChosen) {
    QQuickItem *item = make(R"(Item { id: item; property string taken
                                      ColorPickerDialog { objectName: "colours"; onChosen: colour => item.taken = colour } })");
    QMetaObject::invokeMethod(item->findChild<QObject *>("colours"), "ask", Q_ARG(QString, "#80FF6B35"));
    const auto shown = [this] { return page::placeOf(view, "colourTextInput").has_value(); };
    ASSERT_TRUE(shown());
    ASSERT_TRUE(page::click(view, "takeColour"));
    EXPECT_EQ(item->property("taken"), "#80FF6B35");
    // The first colour came back as it was given, with its alpha of 80. This time six small digits
    // are typed without a # and come back in capitals, with # and a full alpha of FF.
    QMetaObject::invokeMethod(item->findChild<QObject *>("colours"), "ask", Q_ARG(QString, "#FFFDF3"));
    ASSERT_TRUE(page::click(view, "colourTextInput"));
    QTest::keyClick(&view, Qt::Key_A, Qt::ControlModifier);
    for (const char key : {'1', 'e', '3', 'a', '5', 'f'})
        QTest::keyClick(&view, key);
    QTest::keyClick(&view, Qt::Key_Return);
    ASSERT_TRUE(page::click(view, "takeColour"));
    EXPECT_EQ(item->property("taken"), "#FF1E3A5F");
}

TEST_F(ControlTest, ABusyButtonKeepsTheFocusAndTakesNoKeys) {
    QQuickItem *button = make("AppButton { property int clicks; focus: true; onClicked: ++clicks }");
    ASSERT_TRUE(QTest::qWaitForWindowActive(&view));
    button->forceActiveFocus();
    // Busy comes first: Space must do nothing then, yet work in the second round without a new
    // forceActiveFocus(). Disabling the button instead would take the focus from it.
    for (const bool isBusy : {true, false}) {
        button->setProperty("busy", isBusy);
        QTest::keyClick(&view, Qt::Key_Space);
        EXPECT_EQ(button->property("clicks"), isBusy ? 0 : 1);
        EXPECT_TRUE(button->hasActiveFocus());
    }
}

TEST_F(ControlTest, DialogsAreAsSmallAsTheirPage) {
    QQuickItem *item = make(R"(LayoutScaler { width: 600; height: 400; portrait: true
                                              ConfirmDialog { objectName: "question"; title: "?" } })");
    auto *const question = item->findChild<QObject *>("question");
    QMetaObject::invokeMethod(question, "open");
    const auto place = page::placeOf(view, "dialogConfirm");
    ASSERT_TRUE(place);
    EXPECT_NEAR(question->property("scale").toReal(), 400.0 / 600, 0.01);
    // The window's middle is at x 300, and half the scaled width leads from there to the dialog's
    // right edge. A confirm button beyond that would mean a dialog that was made smaller but not
    // centred.
    EXPECT_LT(place->x(), 300 + 0.5 * 0.67 * question->property("width").toReal()); // and stand in its middle
}

TEST(ControlGallery, ShowsEveryControl) {
    for (const QString page : {"ControlGallery", "FrameGallery"}) {
        QQuickView view;
        QObject none;
        ASSERT_TRUE(page::open(view, "Ui/" + page, none));
        // The window has to be on the screen before its picture can be taken.
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&view));
        EXPECT_TRUE(page::savePicture(view, page));
    }
}

// What is freed is overwritten in tests: a layout that looked at it would crash.
TEST(LayoutRepeater, LeavesNoRowsThatAreGoneInItsLayout) {
    QQmlEngine engine;
    engine.addImportPath("qrc:/qt/qml");
    QQmlComponent component(&engine);
    component.setData(R"(import QtQuick; import QtQuick.Layouts; import Kiosk.Ui
                         ColumnLayout {
                             property int rows: 9
                             height: 20
                             LayoutRepeater { model: parent.rows; Item { Layout.fillWidth: true } }
                         })",
                      {});
    const std::unique_ptr<QObject> column(component.create());
    ASSERT_TRUE(column) << component.errorString().toStdString();
    column->setProperty("rows", 1);
    QCoreApplication::processEvents();
    // processEvents() leaves deferred deletions undone when no event loop is running, so those of
    // the eight rows that are gone are carried out here. The new width then makes the layout go
    // through its items again.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    column->setProperty("width", 50); // before a window draws it
    EXPECT_EQ(qobject_cast<QQuickItem *>(column.get())->childItems().first()->width(), 50);
}
